/*
 * Synchronizes the devices of a task through a shared time instead of shared trigger wires.
 * `accepts` screens the task first and sets up the sync domain last; `analyzeTiming` then divides
 * the devices into groups, leaves the sharing of timing to the derived strategy, and finishes with
 * the exported signals. `shareTimeTriggers` finds out whether the user gave a time, and
 * `commitTimeCoordinators` and `enumerateControlOperations` go by that result, so it has to run
 * before them. The domain outlives a single call and is used again while it is started.
 */
#include "tTimeSyncStrategy.h"
#include "tChassisTimeTriggerSubExpert.h"

namespace nKVOVX100 {
void tTimeSyncStrategy::initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) {
  tBRXBaseSyncStrategy::initialize(task, status);
  // A task without channel types keeps the default, kAnalogInput.
  if (const tVector<i32> types = readChannelTypes(status); !types.empty()) channelType = types.front();
  const tDeviceGroup group = listDevices(status);
  if (auto* provider = group.size() ? objectCast<iSyncStrategyTaskInfoProvider>(&group.master()) : nullptr)
    if (iTaskFacade* settingsHost = provider->getPrimitiveSettingsManager(status)) coordinators.initialize(settingsHost, status);
  rules = findSignalRules(channelType, converters);
  // A hybrid strategy can't serve its devices without a clock of their own unless there are signal
  // rules for this kind of task.
  if (reach == kHybrid && !rules) status.setCode(kStatusNotSupported, "kvovru");
}

tTimeSyncStrategy::tGroups tTimeSyncStrategy::divide(tDeviceGroup all, tStatus2& status) const {
  tGroups groups;
  for (u32 i = 0; i < all.size(); ++i) {
    const auto join = [&](tDeviceGroup& group) {
      group.devices.push_back(all.devices[i]);
      group.experts.push_back(all.experts[i]);
      checkAllocations(status, group.devices, group.experts);
    };
    // The master goes into both groups, as it leads by time and also supplies the signals. In a
    // hybrid task with master M, a device A that keeps time and a device B that doesn't, `byTime`
    // holds M and A, and `bySignals` holds M and B. With kByTimeAlone `bySignals` holds just the
    // master.
    const bool isByTime = i == kMaster || reach == kByTimeAlone || keepsTime(*all.experts[i], status);
    if (isByTime) join(groups.byTime);
    if (i == kMaster || !isByTime) join(groups.bySignals);
  }
  // Moved last, since the loop above still reads from `all`.
  groups.all = std::move(all);
  return groups;
}

tTimeSyncStrategy::tGroups tTimeSyncStrategy::needGroups(tStatus2& status) { return divide(needDevices(status), status); }

bool tTimeSyncStrategy::hasIncompatibleTriggers(const tDeviceGroup& group, tStatus2& status) {
  const auto isByWire = [&](tAttributeKey<i32> typeKey, bool mustBeOnAll) {
    u32 isNoneEverywhere = 1, isEqualEverywhere = 1;
    tVector<i32> types;
    _getTimingAttrInfo(group.experts, typeKey, kNone, isNoneEverywhere, isEqualEverywhere, types, status);
    // The order of the tests matters: `types` is read only when the call has succeeded and some
    // device has a trigger. For a start trigger it is enough that the first type is kTime, while a
    // reference trigger has to be equal on all devices too.
    return !status.isFatal() && !isNoneEverywhere && (types.front() != kTime || (mustBeOnAll && !isEqualEverywhere));
  };
  const bool isInput = channelType == kAnalogInput || channelType == kDigitalInput;
  return isByWire(kStartTriggerType, false) || (isInput && isByWire(kReferenceTriggerType, true));
}

bool tTimeSyncStrategy::setupSyncDomain(const tDeviceGroup& group, tStatus2& status) {
  if (readValue(group.master(), kNoSyncDomain, status) || status.isFatal()) return false;
  // The calls to the service have a status of their own, and `hasSucceeded` brings it together
  // with the caller's only at the end.
  tStatus2 service;
  if (!domain.isStarted()) {
    domain.create(hostName, group.devices[kMaster], service);
    if (domain.start(hostName, {group.devices.data(), group.size()}, service)) domain.createCorrelator(service);
    // A domain that was created but did not start, or that got no correlator, is ended here and
    // not left with the service.
    if (service.isFatal() || !domain.isStarted()) domain.end(service);
  }
  const bool isCoherent = domain.isCoherent(service);
  return hasSucceeded(service, status) && isCoherent;
}

u32 tTimeSyncStrategy::accepts(tStatus2& status) {
  restoreUserSettings(status);
  const tGroups groups = divide(listDevices(status), status);
  const tDeviceGroup& all = groups.all;
  if (status.isFatal() || all.size() == 0) return 0;
  if (reach == kHybrid && !keepsTime(all.master(), status)) return 0;
  if (converters == tConverters::kMixed && !hasAttribute(all.master(), kSyncPulseType, status)) return 0;
  // These refusals return without forbidding the domain, so they say nothing about whether another
  // strategy could use it.
  if (!fits(all, channelType, status) || hasIncompatibleTriggers(all, status) || hasIncompatibleClock(all, status) || status.isFatal()) return 0;

  // A hybrid strategy needs a second device that keeps time. If `byTime` holds only the master,
  // its size is 1 and the result is 0.
  if (setupSyncDomain(groups.byTime, status)) return reach == kByTimeAlone || groups.byTime.size() > 1;
  for (iTimingExpert* timing : all.experts) forbidSyncDomain(*timing, true, status);
  return 0;
}

void tTimeSyncStrategy::analyzeTiming(tStatus2& status) {
  tBRXMixedBaseSyncStrategy::analyzeTiming(status);
  const tGroups groups = needGroups(status);
  _errorIfOnDemandTiming(groups.all.experts, status);
  if (status.isFatal()) return;
  shareTiming(groups, status);
  distributeExportedSignals(hasSyncPulse() ? tExportKeys(kDeltaSigmaExports) : kAnalogInputExports, groups.all, status);
  finishAnalysis(groups.all, status);
}

void tTimeSyncStrategy::shareTimeTriggers(const tDeviceGroup& group, tStatus2& status) {
  iTimingExpert& master = group.master();
  const auto* startType = needAttribute(master, kStartTriggerType, status);
  isStartTimeGiven = isSetByUser(startType) && startType->getRequestedValue() == kTime;
  isSyncPulseTimeGiven =
      hasSyncPulse() && isSetByUser(attributeOf(master, kSyncPulseType, status)) && hasAttribute(master, kSyncPulseTimescale, status);

  // All devices get one timescale: that of a pulse time the user gave, else that of a given start
  // time, else the device timescale. If both are given they have to agree, as the pulse and the
  // start are placed on the same scale.
  i32 timescale = isStartTimeGiven ? readRequestedValue(master, kStartTriggerTimescale, status) : kDeviceTimescale;
  if (isSyncPulseTimeGiven) {
    const i32 ofPulse = readRequestedValue(master, kSyncPulseTimescale, status);
    if (isStartTimeGiven && ofPulse != timescale) status.setCode(kErrorTimescalesDiffer, "kvovru");
    timescale = ofPulse;
  }

  for (iTimingExpert* timing : group.experts) {
    // On the master a time from the user is left as it is. The other devices still get the type
    // and the timescale.
    if (hasSyncPulse() && !(isSyncPulseTimeGiven && timing == &master)) {
      offerAsExpert(*timing, kSyncPulseType, kTime, status);
      offerAsExpert(*timing, kSyncPulseTimescale, timescale, status);
    }
    if (!(isStartTimeGiven && timing == &master)) {
      setAsExpert(*timing, kStartTriggerType, kTime, status);
      setAsExpert(*timing, kStartTriggerTimescale, timescale, status);
    }
  }
  writeSyncDomain(group, true, status);
}

void tTimeSyncStrategy::commitTimeCoordinators(const tDeviceGroup& group, tTimescaleTime lead, tStatus2& status) {
  if (status.isFatal()) return;
  if (isTimeOpen()) {
    auto* provider = objectCast<iSyncStrategyTaskInfoProvider>(&group.master(), status);
    const tProductDescriptor* product = provider ? provider->getProductDescriptor(status) : nullptr;
    // The tick period comes from the time record of the master's chassis, so the coordinators
    // can't be committed without one.
    if (product && product->chassis && product->chassis->timeSync)
      coordinators.commit(domain.getDeviceTimescale(), product->chassis->timeSync->tickPeriod, lead, status);
    else
      status.setCode(kStatusNoInterface, "kvovru");
  }
  for (iTimingExpert* timing : group.experts) {
    // kAllOnes takes the place of an ID when the user gave a time. Writing it also replaces the ID
    // that an earlier commit may have left.
    setAsExpert(*timing, kStartTriggerCoordinatorID, isTimeOpen() ? coordinators.getStartID() : kAllOnes, status);
    if (hasSyncPulse()) setAsExpert(*timing, kSyncPulseCoordinatorID, isTimeOpen() ? coordinators.getSyncPulseID() : kAllOnes, status);
  }
}

void tTimeSyncStrategy::enumerateControlOperations(nKVTOQ100::tControlOperationList& commit, nKVTOQ100::tControlOperationList& start,
                                                   nKVTOQ100::tControlOperationList& stop, nKVTOQ100::tControlOperationList& uncommit,
                                                   tStatus2& status) {
  // The coordinators add nothing to the stop and uncommit lists. Their operations enter the other
  // two ahead of those of the base class.
  if (isTimeOpen()) coordinators.enumerateControlOperations(commit, start, status);
  tBaseSyncStrategy::enumerateControlOperations(commit, start, stop, uncommit, status);
}
}
