/*
 * Reports a loss of synchronization on a chassis that keeps time, both through latched attributes
 * worked out when they are queried and through a monitor primitive that joins the start and stop
 * of the task. `initialize` comes first and settles what the chassis and host can offer. `analyze`
 * then withdraws the request for monitoring from channels whose samples have no clock, and
 * `compile` commits the monitor if a channel still asks for it. Queries and compile share the
 * latched loss flags, so a loss found by an earlier query decides the state in which the monitor
 * begins.
 */
#include "tSyncWatch.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "tError.h"
#include "tSyncDomain.h"
#include <algorithm>

namespace nKVOVX100 {
namespace {
constexpr tSupervisorPlace kMonitorPlace{.supervisor = "nKVOVR100::tBRXChassisSyncMonitorSupervisor", .where = kInProcess};
}

void tSyncWatch::initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, std::initializer_list<tDirection> directions,
                            tZEBAttributeMap& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  keepsTime = chassis.carrier->chassis->timeSync;
  isSimulated = chassis.isSimulated;
  isRemote = newTask->isRemote(status);
  for (const tDirection direction : directions) {
    tLoss& loss = losses[direction];
    attributes.add(std::tie(loss.isLost, loss.channels), status);
    // On a remote host the attributes are still in the map, but `queryAttributePtr` passes over
    // them and can answer null.
    loss.isOffered = keepsTime && !isRemote;
  }
  if (keepsTime) monitor.initialize(newTask, chassis.device, kMonitorPlace, status);
}

void tSyncWatch::analyze(iTimingExpert& timing, const tBehaviors& channels, tStatus2& status, std::initializer_list<i32> unclockedTypes) {
  if (!keepsTime || isSimulated) return;
  const i32 timingType = readValue(timing, kSampleTimingType, status);
  channels.checkAllocation(status);
  if (status.isFatal()) return;

  // The task may have got a clock since the last analysis.
  for (tAttribute<i32>* behavior : channels)
    if (std::ranges::count(switchedOff, behavior)) restoreRequestedValues(status, *behavior);
  // Emptied before the return below, so that a clocked type leaves nothing marked as switched off
  // and a behavior no longer among the channels is forgotten.
  switchedOff = tBehaviors();
  if (!std::ranges::count(unclockedTypes, timingType)) return;

  for (tAttribute<i32>* behavior : channels) {
    if (behavior->getValue(status) != kMonitorSync) continue;
    // Only a value that the user set is a conflict. A kMonitorSync from elsewhere, such as a
    // default, is quietly coerced below.
    if (isSetByUser(*behavior))
      return tError(kErrorConflictingAttributes)
          .at(ownerFile, __LINE__)
          .property(kSyncUnlockBehavior, kUsageListedProperty)
          .enumeration(kSyncUnlockBehavior, kMonitorSync, kUsageConflictingValue)
          .property(kSampleTimingType, kUsageHeader)
          .enumeration(kSampleTimingType, timingType)
          .raise(status);
    switchedOff.push_back(behavior);
    switchedOff.checkAllocation(status);
    behavior->setCoercedValue(kIgnoreSync, status);  // only what is on the list can be switched on again
  }
}

void tSyncWatch::compile(iTimingExpert& timing, u32 watchedID, const tBehaviors& channels, std::optional<tDirection> direction, tStatus2& status) {
  channels.checkAllocation(status);
  if (status.isFatal()) return;
  // Cleared ahead of the next checks, so that a compile that no longer needs the monitor also
  // takes it out of the control operations.
  isMonitoring = false;
  const auto asksForMonitor = [&](tAttribute<i32>* behavior) { return behavior->getValue(status) == kMonitorSync; };
  if (!keepsTime || isSimulated || std::ranges::none_of(channels, asksForMonitor)) return;
  // There is no return here: the fatal status keeps `isMonitoring` false at the end.
  if (isRemote) tError(kStatusNotSupported).at(ownerFile, __LINE__).raise(status);

  auto& settings = monitor.getSettings();
  const bool isLost = direction && losses[*direction].isLost.getCoercedValue();
  settings.watchedID = watchedID;
  // With the domain started and an input loss already latched, kInput gives false here, while no
  // direction gives true, as the latch is then not looked at.
  settings.isCoherent = readValue(timing, kSyncDomainStarted, status) && !isLost;
  settings.syncDomainURI = readValue(timing, kSyncDomainURI, status);
  settings.syncDomainURI.checkAllocation(status);
  monitor.commit(status, kUpdateFlagSet);
  isMonitoring = !status.isFatal();
}

void tSyncWatch::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  if (isMonitoring && (code == nKVWAJ100::kControlStart || code == nKVWAJ100::kControlStop)) tControlList(adder, status).add(monitor, code);
}

bool tSyncWatch::answers(u32 id) {
  return id == kInputSyncLost.status || id == kInputSyncLost.channels || id == kOutputSyncLost.status || id == kOutputSyncLost.channels;
}

iAttribute* tSyncWatch::queryAttributePtr(u32 id, iTimingExpert& timing, const tVector<tCIWString>& channelNames, tStatus2& status) {
  for (tLoss& loss : losses) {
    if (status.isFatal() || !loss.isOffered) continue;
    if (id == loss.isLost.getID()) {
      const bool hasDefault = loss.isLost.getState() != nKVVIQ200::kStateConstructed;  // initializers reach it through this query
      // Only a value of 0 is worked out anew. Once it is 1 the domain is not asked again, so a
      // domain that recovers does not hide the loss.
      if (hasDefault && !isSimulated && !loss.isLost.getCoercedValue()) loss.isLost.setCoercedValue(!isInCoherentDomain(timing, status), status);
      return &loss.isLost;
    }
    if (id == loss.channels.getID()) {
      channelNames.checkAllocation(status);
      // This query does not look for a loss itself. The names are filled in only after a query of
      // `isLost` has latched one.
      if (loss.isLost.getCoercedValue()) loss.channels.setCoercedValue(channelNames, status);
      return &loss.channels;
    }
  }
  return nullptr;
}
}
