/*
 * Lets a task choose its own start time and, where it has one, the time of the sync pulse before
 * it. `initialize` has to come before `commit`, because the settings written there carry the
 * primitive IDs of the kernel side and of the start. The control operations then address the start
 * ahead of the pulse, both at commit and just before the start.
 */
#include "tTimeCoordinators.h"

#include "controlOperations.h"

namespace nKVOVX100 {
namespace {
constexpr tSupervisorPlace kKernelPlace{.supervisor = "nKVOVR100::tKernelModeTimeTriggerCoordinatorSupervisor"};
constexpr tSupervisorPlace kStartPlace{.supervisor = "nKVOVR100::tUserModeTimeTriggerCoordinatorSupervisor", .where = kInProcess};
constexpr tSupervisorPlace kPulsePlace{.supervisor = "nKVOVR100::tUserModeTimeSyncPulseCoordinatorSupervisor", .where = kInProcess};
constexpr u64 kSecondsToGetReady = 3;
}

void tTimeCoordinators::initialize(iSettingsHost* host, tStatus2& status) {
  if (hasSyncPulse) kernelPulse.initialize(host, {}, kKernelPlace, status);
  kernelStart.initialize(host, {}, kKernelPlace, status);
  if (hasSyncPulse) pulse.initialize(host, {}, kPulsePlace, status);
  start.initialize(host, {}, kStartPlace, status);
}

void tTimeCoordinators::commit(const tWString& timescaleURI, u32 tickPeriod, tTimescaleTime lead, tStatus2& status) {
  if (status.isFatal()) return;
  // The start counts from now and the pulse counts back from the start. With a lead of 2 s the
  // start gets 3 + 2 = 5 s and the pulse gets 2 s, so the pulse comes after 3 s and the start
  // after 5 s.
  start.getSettings().coordinator = {getStartID(), timescaleURI, lead.seconds + kSecondsToGetReady, lead.nanoseconds, tickPeriod};
  pulse.getSettings().coordinator = {getSyncPulseID(), timescaleURI, lead.seconds, lead.nanoseconds, tickPeriod};
  pulse.getSettings().timeTriggerCoordinatorID = start.getPrimitiveID();
  checkAllocations(status, start.getSettings().coordinator.timescaleURI, pulse.getSettings().coordinator.timescaleURI);
  for (tPrimitiveRegistration* manager : std::initializer_list<tPrimitiveRegistration*>{&start, &pulse, &kernelStart, &kernelPulse})
    manager->commit(status, kUpdateFlagSet);  // those of a pulse that the task lacks are not initialized, and do nothing
}

void tTimeCoordinators::addOperation(u32 code, nKVTOQ100::tControlOperationList& list, tStatus2& status) const {
  std::unique_ptr<nKVTOQ100::tWAJControlOperation> operation(newObject<nKVTOQ100::tWAJControlOperation>(status, status));
  if (status.isFatal()) return;
  tControlList(*operation, status).add(start, code).add(pulse, code);  // the pulse goes by the time of the start
  list.add(operation.get(), status);
  // The list owns the operation only once `add` has succeeded. Until then the unique_ptr does, and
  // deletes it on failure.
  if (!status.isFatal()) static_cast<void>(operation.release());
}

void tTimeCoordinators::enumerateControlOperations(nKVTOQ100::tControlOperationList& commitList, nKVTOQ100::tControlOperationList& startList,
                                                   tStatus2& status) const {
  addOperation(nKVWAJ100::kControlCommit, commitList, status);
  addOperation(nKVWAJ100::kControlPreStart, startList, status);
}
}
