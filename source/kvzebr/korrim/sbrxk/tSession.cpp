/*
 * Gives a session its runtime, its lock and a map of settings by ID. Lookups go through
 * `findChild`, which reports an unknown ID and gives null on an error, also on one that the status
 * held before, so that removal and the ID query then leave the map alone.
 */
#include "tSession.h"
#include <algorithm>

namespace nKVOVR100 {
constexpr i32 kErrorNoSuchChild = -229851;

tSession::tSession(tStatus2& status) : runtime("", status) {
  // Opened only when the runtime came up; otherwise the mutex stays null.
  if (!status.isFatal()) mutex.reset(syncOpen({}, status));
}

void tSession::lock(tStatus2& status) {
  if (!status.isFatal()) mutex->acquire(kAllOnes, status);
}

void tSession::forwardToRuntime(const tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                                nKVWAJ100::tFixedSizeControlParameterBlock* reply, tStatus2& status) {
  getRuntime()->performControlOperation(operation, request, reply, status);
}

bool tSession::eraseListEntries(tVector<tControlOperation>& list, u32 id, tStatus2& status) {
  if (status.isFatal()) return false;
  const std::size_t count = list.size();
  // `remove_if` moves the kept entries forward and `erase` cuts off the tail, so their order
  // stays.
  list.erase(std::remove_if(list.begin(), list.end(), [&](const tControlOperation& one) { return one.runtimePrimitiveID == id; }), list.end());
  return list.size() < count;
}

void tSession::addChild(u32 id, std::unique_ptr<iRuntimeSettingsManager> child, tStatus2& status) {
  // `try_emplace` leaves a present entry alone; a second child of the same ID is destroyed,
  // without an error.
  tryAllocating(status, [&] { children.try_emplace(id, std::move(child)); });
}

iRuntimeSettingsManager* tSession::findChild(u32 id, tStatus2& status) const {
  const auto found = children.find(id);
  if (found == children.end()) status.setCode(kErrorNoSuchChild, "kvovru");
  return status.isFatal() ? nullptr : found->second.get();
}

void tSession::removeChild(u32 id, tStatus2& status) {
  if (findChild(id, status)) children.erase(id);
}

u32 tSession::getChildOperationID(u32 id, tStatus2& status) const {
  const iRuntimeSettingsManager* child = findChild(id, status);
  return child ? child->getRuntimePrimitiveID(status) : kAllOnes;
}
}
