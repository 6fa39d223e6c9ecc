#include "tBRXMixedBaseSyncStrategy.h"

namespace nKVOVX100 {
// Joins devices over wires: the first gives its clock and its triggers to the others. A row of `kSignalRules` tells how.
class tSignalSyncStrategy : public tBRXMixedBaseSyncStrategy {
 public:
  u32 accepts(tStatus2& status) override {
    restoreUserSettings(status);
    return fits(listDevices(status), rules.channelType, status);
  }
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;

 protected:
  tSignalSyncStrategy(i32 channelType, tConverters converters) : rules(*findSignalRules(channelType, converters)) {}

 private:
  const tSignalRules& rules;
};

void tSignalSyncStrategy::analyzeTiming(tStatus2& status) {
  tBRXBaseSyncStrategy::analyzeTiming(status);
  const tDeviceGroup group = needDevices(status);
  _errorIfOnDemandTiming(group.experts, status);
  if (status.isFatal()) return;
  if (rules.transferID) checkChannelAttributeConsistent(rules.transferID, status);
  if (rules.converters == tConverters::kClocked) findSyncSource(group.devices[kMaster], status);
  if (rules.converters == tConverters::kMixed) checkMasterMakesSyncPulse(group, status);
  if (status.isFatal()) return;

  prepareTimeSync(group, status);
  const tUserTriggers triggers = findUserTriggers(rules, group, status);
  if (rules.converters == tConverters::kClocked)
    shareClocks(rules, group, status);
  else
    shareTimebaseAndSyncPulse(rules, group, status);
  if (rules.converters == tConverters::kMixed) shareSampleClock(group, status);
  shareTriggers(rules, triggers, group, status);

  if (rules.sharesPretriggerSamples) _distributePreTriggerSamples(getTaskAttributes(), group.experts, status);
  if (rules.refusesPauseTrigger) _errorIfPauseTriggerConfigured(group.experts, status);
  distributeExportedSignals(rules.exports, group, status, rules.relaysTriggers ? kMaster : triggers.reference.deviceIndex);
  finishAnalysis(group, status);
}

void tSignalSyncStrategy::compile(tStatus2& status) {
  const tDeviceGroup group = needDevices(status);
  if (status.isFatal()) return;
  if (rules.converters == tConverters::kMixed) shareSampleRate(group, status);
  if (rules.converters != tConverters::kClocked) {
    alignSyncPulseDelays(group, status);
    alignFilterDelays(group, status);
  }
  repointAnalogTrigger(group, status);
}

// Binds the strategy to one type of channel and one kind of rule, so that the host can make it by a class name alone.
template <i32 tChannelType, tConverters tKind>
class tSignalStrategyFor : public tSignalSyncStrategy {
 public:
  tSignalStrategyFor() : tSignalSyncStrategy(tChannelType, tKind) {}
};
// The names by which devices ask for these strategies.
class tBRX_AISyncStrategy : public tSignalStrategyFor<kAnalogInput, tConverters::kClocked> {};
class tBRX_AI_DSASyncStrategy : public tSignalStrategyFor<kAnalogInput, tConverters::kDeltaSigma> {};
class tBRX_AIMixedSyncStrategy : public tSignalStrategyFor<kAnalogInput, tConverters::kMixed> {};
class tBRX_AOSyncStrategy : public tSignalStrategyFor<kAnalogOutput, tConverters::kClocked> {};
class tBRX_AO_DSASyncStrategy : public tSignalStrategyFor<kAnalogOutput, tConverters::kDeltaSigma> {};
class tBRX_AOMixedSyncStrategy : public tSignalStrategyFor<kAnalogOutput, tConverters::kMixed> {};
class tBRX_DISyncStrategy : public tSignalStrategyFor<kDigitalInput, tConverters::kClocked> {};
class tBRX_DOSyncStrategy : public tSignalStrategyFor<kDigitalOutput, tConverters::kClocked> {};
}
KV_REGISTER_CLASS(nKVOVX100::tBRX_AISyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_AI_DSASyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_AIMixedSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_AOSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_AO_DSASyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_AOMixedSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_DISyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_DOSyncStrategy);
