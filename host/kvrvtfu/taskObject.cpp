/*
 * Keeps a task's side of what its runtime knows: primitive settings, the IDs given out for them,
 * and the channels with their users. Changes to settings are only collected here; `applyChanges`
 * sends them to the runtime as one change list and marks them as delivered when that succeeds. The
 * runtime is made on first need by `getRuntime`. Hidden channels live as long as they have users:
 * `addHiddenChannel` makes or shares one, and `releaseChannelUser` removes it with its last user.
 */
#include <algorithm>
#include "kvviq/hostTest.h"
#include "kvviq/tAttribute.h"

namespace nHostTest {
using nKVJOXT100::tStatus2, nKVJOXT100::tLocalStatus, nKVVIQ200::iChannelExpert;
using nKVWAJ100::iPrimitiveSettings, nKVWAJ100::tEnvironmentID, nKVWAJ100::tFixedSizeControlParameterBlock;
using nKVWAJ100::tRuntimeSpecificationChangeListFactory;

namespace {
constexpr i32 kRuntimeNotAvailable = -200983;

std::unique_ptr<iPrimitiveSettings> copySettings(const iPrimitiveSettings& settings, tStatus2& status) {
  std::unique_ptr<nKVVUX100::iCloneable> copy(settings.clone(status));
  auto* result = nKVVUX100::objectCast<iPrimitiveSettings>(copy.get(), status);
  // The clone changes owner only if the cast succeeded; otherwise `copy` deletes it and the result
  // is null.
  if (result) static_cast<void>(copy.release());
  return std::unique_ptr<iPrimitiveSettings>(result);
}
template <class T>
void reserveRoom(std::vector<T>& list, std::size_t count) {
  // Takes double the room, so that adding one by one doesn't allocate each time: 5 wanted with a
  // capacity of 4 reserves 10.
  if (list.capacity() < count) list.reserve(2 * count);
}
auto findByID(const std::vector<std::unique_ptr<tTaskSettings>>& list, u32 runtimePrimitiveID) {
  return std::find_if(list.begin(), list.end(), [=](const auto& one) { return one->runtimePrimitiveID == runtimePrimitiveID; });
}
}

tTaskObject::~tTaskObject() {
  tStatus2 own;  // nobody is left to hear of an error
  nKVWAJ110::tRuntimeFactory::destroyRuntime(runtime, own);
}

u32 tTaskObject::getUsedIDCount() const { return static_cast<u32>(usedIDs.size()); }

nKVWAJ110::iRuntime* tTaskObject::getRuntime(tStatus2& status) {
  // As long as `runtime` is null, each call tries again to create it.
  if (!runtime) runtime = nKVWAJ110::tRuntimeFactory::createRuntime(toNarrow(hostName), status);
  return runtime;
}

void tTaskObject::applyChanges(tStatus2& status) {
  nKVWAJ110::iRuntime* target = getRuntime(status);
  auto* changes = tRuntimeSpecificationChangeListFactory::createChangeList(status);
  if (target && changes) {
    // Removals come before additions, because an ID may be in both lists: settings 7 that the
    // runtime has and that are then added anew become "remove 7, add 7".
    for (const auto& one : removedSettings) changes->removePrimitiveSettings(one->runtimePrimitiveID, one->environment, status);
    for (const auto& one : taskSettings) {
      // Settings that were updated before their first delivery go out as a plain addition, which
      // already has the latest copy.
      if (!one->isInRuntime)
        changes->addPrimitiveSettings(*one->settings, one->supervisorClassName, one->environment, status);
      else if (one->hasChanged)
        changes->updatePrimitiveSettings(*one->settings, one->environment, one->updateFlag, status);
    }
    target->applyChangeList(changes, status);
  }
  // After an error the lists and marks stay, so the next call sends the same changes again.
  if (!status.isFatal()) {
    removedSettings.clear();
    for (const auto& one : taskSettings) one->isInRuntime = true, one->hasChanged = false;
  }
  // The change list is destroyed behind an error as well, hence a status of its own.
  tLocalStatus own(status);
  tRuntimeSpecificationChangeListFactory::destroyChangeList(changes, own);
}

u32 tTaskObject::createRuntimePrimitiveID(tStatus2& status) {
  nKVWAJ110::iRuntime* owner = getRuntime(status);
  // Room comes first: once the runtime has given an ID, noting it can't fail, and no ID is left
  // that nobody would release.
  tryAllocating(status, [this] { reserveRoom(usedIDs, usedIDs.size() + 1); });
  const u32 id = status.isFatal() ? kAllOnes : owner->createRuntimePrimitiveID(status);
  if (status.isFatal()) return kAllOnes;
  usedIDs.push_back(id);
  return id;
}

void tTaskObject::releaseRuntimePrimitiveID(u32 runtimePrimitiveID, tStatus2& status) {
  const auto place = std::find(usedIDs.begin(), usedIDs.end(), runtimePrimitiveID);
  // An ID that isn't in use is ignored without an error.
  if (status.isFatal() || place == usedIDs.end()) return;
  usedIDs.erase(place);
  dropTaskSettings(runtimePrimitiveID, status);
  // An ID in `usedIDs` came from the runtime, so `runtime` is set here.
  runtime->releaseRuntimePrimitiveID(runtimePrimitiveID, status);
}

void tTaskObject::dropTaskSettings(u32 runtimePrimitiveID, tStatus2& status) {
  const auto place = findByID(taskSettings, runtimePrimitiveID);
  if (status.isFatal() || place == taskSettings.end()) return;
  const std::size_t index = place - taskSettings.begin();
  // Settings that the runtime has must wait in `removedSettings` for the next `applyChanges`;
  // others are simply forgotten. The push needs no memory, as `addPrimitiveSettings` has reserved
  // the room.
  if ((*place)->isInRuntime) removedSettings.push_back(std::move(taskSettings[index]));
  taskSettings.erase(place);
}

void tTaskObject::addPrimitiveSettings(const iPrimitiveSettings& settings, const tNString& supervisorClassName, const tEnvironmentID& environment,
                                       tStatus2& status) {
  std::unique_ptr<tTaskSettings> added(newObject<tTaskSettings>(status));
  if (!added) return;
  added->runtimePrimitiveID = settings.getRuntimePrimitiveID(status);
  added->supervisorClassName = supervisorClassName;
  added->supervisorClassName.checkAllocation(status);
  added->environment = environment;
  added->settings = copySettings(settings, status);
  added->environment.hostname.checkAllocation(status);
  tryAllocating(status, [&] {  // room for both, so that taking settings back never needs memory
    reserveRoom(taskSettings, taskSettings.size() + 1);
    // Each present entry may move to `removedSettings`: with 2 removed and 3 present, there is
    // room for 6, the new one included. A later drop only shifts an entry from one list to the
    // other, so the sum still fits.
    reserveRoom(removedSettings, removedSettings.size() + taskSettings.size() + 1);
  });
  // Keeps at most one entry for an ID. It comes after everything that may fail, so an error leaves
  // the earlier settings in place.
  dropTaskSettings(added->runtimePrimitiveID, status);
  if (!status.isFatal()) taskSettings.push_back(std::move(added));
}

void tTaskObject::removePrimitiveSettings(u32 runtimePrimitiveID, const tEnvironmentID&, tStatus2& status) {
  // The ID alone finds the entry; the removal is later sent with the environment that was stored
  // with it.
  dropTaskSettings(runtimePrimitiveID, status);
}

void tTaskObject::updatePrimitiveSettings(const iPrimitiveSettings& settings, const tEnvironmentID&, u32 updateFlag, tStatus2& status) {
  auto copy = copySettings(settings, status);
  const auto place = findByID(taskSettings, settings.getRuntimePrimitiveID(status));
  if (place == taskSettings.end()) status.setCode(kStatusUnexpected, "kvrvtfu");
  // Up to here nothing has changed, so a failed copy or an unknown ID leaves the old settings
  // valid.
  if (status.isFatal()) return;
  tTaskSettings& changed = **place;
  changed.settings = std::move(copy);
  // Two updates before the next `applyChanges` reach the runtime as one, with the later settings
  // and flag, while `updateCount` rises by two.
  changed.updateFlag = updateFlag;
  ++changed.updateCount;
  changed.hasChanged = true;
}

void tTaskObject::performControlOperation(const nKVWAJ100::tControlOperation& operation, tFixedSizeControlParameterBlock* request,
                                          tFixedSizeControlParameterBlock* reply, tStatus2& status) {
  if (status.isFatal()) return;
  // A handler takes the place of the runtime and is asked even if the task isn't reserved.
  if (controlHandler)
    controlHandler(operation, request, reply, status);
  else if (!isReserved)
    status.setCode(kRuntimeNotAvailable, "kvrvtfu");
  else if (nKVWAJ110::iRuntime* target = getRuntime(status))
    target->performControlOperation(operation, request, reply, status);
}

// The pointer leads into `channels`, so it holds only until a channel is added or erased.
tTaskObject::tChannel* tTaskObject::findChannel(const tCIWString& wanted) {
  const auto place = std::find_if(channels.begin(), channels.end(), [&](const tChannel& one) { return one.name == wanted; });
  return place == channels.end() ? nullptr : &*place;
}

void tTaskObject::setChannelExpert(const tCIWString& channel, iChannelExpert* expert, tStatus2* status) {
  tStatus2 untold;
  // A null expert removes the channel. For a known one only the expert changes; its users and
  // whether it is hidden stay.
  if (!expert)
    std::erase_if(channels, [&](const tChannel& one) { return one.name == channel; });
  else if (tChannel* known = findChannel(channel))
    known->expert = expert;
  else
    addChannel({channel, {}, expert, false}, status ? *status : untold);
}

tVector<tCIWString> tTaskObject::getChannelUsers(const tCIWString& channel) const {
  // The cast only makes up for `findChannel` not being const; nothing is changed.
  const tChannel* known = const_cast<tTaskObject*>(this)->findChannel(channel);
  return known ? known->users : tVector<tCIWString>();
}

iChannelExpert* tTaskObject::getChannelExpert(const tCIWString& channel, tStatus2& status) {
  const tChannel* known = status.isFatal() ? nullptr : findChannel(channel);
  return known ? known->expert : nullptr;
}

u32 tTaskObject::hasChannel(const tCIWString& channel, tStatus2& status) { return !status.isFatal() && findChannel(channel); }

void tTaskObject::addHiddenChannel(const nKVVIQ200::tLocalChannelSpecification& specification, const tCIWString& user, tStatus2& status) {
  if (status.isFatal()) return;
  // No pointer from this search is kept, since the maker may add channels and so move the list.
  if (!findChannel(specification.name)) {
    iChannelExpert* expert = channelMaker ? channelMaker(specification, status) : nullptr;  // may come back here for channels of its own
    nKVVIQ200::iAttribute* scanCount = expert ? expert->queryChannelAttributePtr(nKVRVTA100::kCountsInScan, status) : nullptr;
    if (scanCount)
      if (auto* typed = nKVVIQ200::castToAttribute<u32>(scanCount, status)) typed->setAllValues(0, status);
    // The channel is listed together with its first user, so it is never hidden and without users.
    if (!status.isFatal()) addChannel({specification.name, {user}, expert, true}, status);
    tStatus2 own;  // the error that led here counts
    // The expert exists but its channel didn't get into the list, so no later release would
    // disable it.
    if (status.isFatal() && expert && channelDisabler) channelDisabler(specification.name, own);
  }
  // Does something only for a channel that was known before; a new one already has this user.
  addChannelUser(specification.name, user, status);
}

void tTaskObject::addChannel(tChannel channel, tStatus2& status) {
  checkAllocations(status, channel.name, channel.users);
  tryAllocating(status, [&] { channels.push_back(std::move(channel)); });
}

void tTaskObject::addChannelUser(const tCIWString& channel, const tCIWString& user, tStatus2& status) {
  tChannel* known = status.isFatal() ? nullptr : findChannel(channel);
  if (!known || std::ranges::count(known->users, user) > 0) return;
  // Extends a copy, so that lack of memory leaves the present users as they are.
  tVector<tCIWString> users = known->users;
  users.push_back(user);
  users.checkAllocation(status);
  if (!status.isFatal()) known->users = std::move(users);
}

void tTaskObject::releaseChannelUser(const tCIWString& channel, const tCIWString& user, tStatus2& status) {
  tChannel* known = status.isFatal() ? nullptr : findChannel(channel);
  if (!known) return;
  const auto place = std::find(known->users.begin(), known->users.end(), user);
  if (place == known->users.end()) return;
  known->users.erase(place);
  // With users A and B, releasing A keeps a hidden channel and releasing B removes it. Other
  // channels stay even without users.
  if (!known->isHidden || !known->users.empty()) return;
  const tCIWString forgotten = std::move(known->name);  // the caller's text may be the expert's own
  // Erased before the disabler is called, so a call that comes back from there no longer finds the
  // channel. `known` must not be used from here on.
  channels.erase(channels.begin() + (known - channels.data()));
  if (channelDisabler) channelDisabler(forgotten, status);
}
}
