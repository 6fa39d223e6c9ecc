#include "tTimeSyncStrategy.h"
#include "terminalNames.h"

namespace nKVOVX100 {
// For devices whose converters run from a sample clock: each has its own, and all start at one time.
class tBRXTimeSyncStrategy : public tTimeSyncStrategy {
 public:
  explicit tBRXTimeSyncStrategy(tReach reach = kByTimeAlone) : tTimeSyncStrategy(tConverters::kClocked, reach) {}
  void compile(tStatus2& status) override { commitTimeCoordinators(needDevices(status), {}, status); }

 private:
  bool hasIncompatibleClock(const tDeviceGroup& group, tStatus2& status) override;
  void shareTiming(const tGroups& groups, tStatus2& status) override;
  void shareSignals(const tGroups& groups, tStatus2& status);
};

// Devices that keep no time take the master's sample clock and start trigger.
class tBRXHybridTimeSyncStrategy : public tBRXTimeSyncStrategy {
 public:
  tBRXHybridTimeSyncStrategy() : tBRXTimeSyncStrategy(kHybrid) {}
};

bool tBRXTimeSyncStrategy::hasIncompatibleClock(const tDeviceGroup& group, tStatus2& status) {
  for (const auto key : {kSampleClockSource, kSampleTimebaseSource}) {
    const auto* source = attributeOf(group.master(), key, status);
    if (!source) return false;
    if (isSetByUser(source) && !namesOnboardClock(source->getRequestedValue())) return true;
  }
  return false;
}

void tBRXTimeSyncStrategy::shareTiming(const tGroups& groups, tStatus2& status) {
  if (!rules) {
    status.setCode(kStatusUnexpected, "kvovru");
    return;
  }
  checkChannelAttributeConsistent(rules->transferID, status);
  shareTimeTriggers(groups.byTime, status);
  if (isStartTimeGiven) {
    const tJZTimeAbsolute start = readRequestedValue(groups.byTime.master(), kStartTriggerTime, status);
    for (iTimingExpert* slave : groups.byTime.slaves()) setAsExpert(*slave, kStartTriggerTime, start, status);
  }
  if (reach == kHybrid)
    shareSignals(groups, status);
  else if (rules->hasReferenceTrigger)
    _distributePreTriggerSamples(getTaskAttributes(), groups.all.experts, status);
}

void tBRXTimeSyncStrategy::shareSignals(const tGroups& groups, tStatus2& status) {
  shareClocks(*rules, groups.bySignals, status);
  shareTriggers(*rules, {}, groups.bySignals, status);

  // The master waits for its wires, so the other devices that start by time must wait as long.
  const f64 delay = readValue(groups.byTime.master(), kStartDelay, status);
  for (iTimingExpert* slave : groups.byTime.slaves()) {
    setAsUser(*slave, kStartDelayUnits, kTicks, status);
    setAsUser(*slave, kStartDelay, delay, status);
  }
}
}
KV_REGISTER_CLASS(nKVOVX100::tBRXTimeSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRXHybridTimeSyncStrategy);
