#pragma once
#include "chassisAIClocks.h"
#include "controlOperations.h"
#include "digitalSettings.h"
#include "moduleSettings.h"
#include "syncOffers.h"
#include "tBRXCartridgeAITimingExpert.h"
#include "tChassisInputTimingExpert.h"
#include "tChassisTimeTriggerSubExpert.h"
#include <ranges>

namespace nKVOVX100 {
// The timing of a chassis's analog inputs, a member of its device expert. Delta-sigma modules make the sample clock themselves, from one
// timebase, and begin together on a sync pulse; all others take the clock of the chassis's timing engine.
// Its sources: the phases in the first, `_memory` for the per-channel mode, `_timebase` and `_syncPulse` for delta-sigma modules.
class tBRXChassisAITimingExpert : public tChassisInputTimingExpert, public virtual iModuleAcquisitionProvider, public virtual iRateFollower {
 public:
  tBRXChassisAITimingExpert();

  void addModuleTimingExpert(iTimingExpert& module, tStatus2& status) override;
  void prepareModules(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void analyzeAgain(tStatus2& status) override;
  void compileTiming(tStatus2& status) override;
  void describeStream(tInputStream& stream, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;
  void addLastCommitOperation(tControlOperationAdder& adder, tStatus2& status) const;  // once the subsystem is committed

  // What the analysis has found.
  bool isInPerChannelMode() const { return isPerChannelMode; }  // modules record into their own memory, and are read afterwards
  bool buffersPretriggerSamples(tStatus2& status) { return !isPerChannelMode && getPretriggerSamples(status) != 0; }
  bool transfersBeforeTiming(tStatus2& status) const;
  f64k getSelectedRate() const { return sampleClock.getSelectedRate(); }
  f64k getTimebaseRate() const { return timebase.getResolvedRate(); }

  void getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>& classNames, tStatus2& status) override;
  tModuleAcquisition getModuleAcquisition(tStatus2& status) override;

 private:
  enum tModuleKinds : u32 {  // bits
    kReferenceClocked = 1,   // delta-sigma, with a timebase that follows a reference clock
    kSelfClocked = 2,        // any other delta-sigma
    kDeltaSigma = kReferenceClocked | kSelfClocked,
    kChassisClocked = 4,  // multiplexed or simultaneous
    kAnyModule = kDeltaSigma | kChassisClocked
  };
  struct tModule {
    tBRXCartridgeAITimingExpert* timing;
    tModuleKinds kind;
    u32 channelCount = 0;  // as of the latest analysis; the host keeps a module whose channels are gone
  };
  struct tRoutingPair {  // for routes whose source the runtime asks of a timing engine or a generator of sync pulses:
    tRouting own;        // the chassis's, as for all that goes to its modules
    tRouting inUse;      // the one that the chassis follows, which may be another's
  };
  bool hasModules(u32 kinds) const;
  auto withChannels(u32 kinds) const {  // a range of their timing experts
    return groupedModules | std::views::filter([kinds](const tModule& one) { return (one.kind & kinds) && one.channelCount != 0; }) |
           std::views::transform(&tModule::timing);
  }
  tBRXCartridgeAITimingExpert* findFirstWithChannels(u32 kinds) const;  // null: none
  bool hasChannels(u32 kinds) const { return findFirstWithChannels(kinds); }

  const iAttributeHash& getKeys() const override;
  tChassisSampleClock& getSampleClock() override { return sampleClock; }
  void setUp(tStatus2& status) override;
  void setUpSyncPulse(tStatus2& status);
  iAttribute* getAvailableAttributePtr(u32 id, tStatus2& status) override;

  void analyze(bool selectsTriggers, tStatus2& status);
  void withdrawChoices(tStatus2& status);
  bool resolveSegment(tStatus2& status);  // true: the task spans both
  std::optional<u32> findAnalogTriggerSlot(tStatus2& status);
  void tellModulesTheTiming(tStatus2& status);
  void checkPauseSupport(tStatus2& status);
  void passOnTimebaseExports(tStatus2& status);
  void refuseTimestampsInPerChannelMode(tStatus2& status);
  void addCommittedParts(u32 code, tControlList& list);  // at commit and uncommit

  // The per-channel mode.
  struct tModeNeeds;
  void selectTransferMode(tStatus2& status);
  i32 chooseTransferMode(std::optional<i32> wanted, f64 scanRateLimit, tStatus2& status);
  f64 findScanRateLimit(tStatus2& status);
  void resolveRetriggering(tStatus2& status);
  void resolveTriggerCount(u32 maximum, tAttribute<u32>& count, tAttribute<u32>& repeats, tStatus2& status);

  // The timebase of delta-sigma modules.
  struct tTimebasePair;
  struct tSharedTimebase;
  tTimebasePair getTimebasePair();
  void resolveDSATiming(tStatus2& status);
  bool isInternalTimebaseSource(const tCIWString& source, tStatus2& status);
  tSharedTimebase chooseTimebaseByRate(const tTimebasePair& own, tStatus2& status);
  tSharedTimebase chooseTimebaseBySource(const tTimebasePair& own, tStatus2& status);
  void shareModuleTimebase(tStatus2& status);
  void shareChassisTimebase(tStatus2& status);
  void takeClockFromModule(const tCIWString& timebaseTerminal, f64 timebaseRate, bool checksSources, tStatus2& status);
  tCIWString getModuleTerminal(const tBRXCartridgeAITimingExpert& module, const tCIWString& name, tStatus2& status) const;

  // Their sync pulse.
  bool usesModuleTimer() const { return isPerChannelMode && hasChannels(kReferenceClocked); }
  bool hasTimedSyncPulse() const;
  void resolveSyncPulseSource(tStatus2& status);
  void chooseModuleTimer(tStatus2& status);
  tCIWString getTimerTerminal(const char* signal, tStatus2& status) const;
  void propagateExtraDelay(tStatus2& status);
  void aggregateSyncPulseDelays(tStatus2& status);
  void commitSyncPulseSettings(tStatus2& status);
  void routeSyncPulse(tStatus2& status);
  tRouteEnds describePulseImport(tStatus2& status);  // all but the source
  void commitTimedSyncPulse(tStatus2& status);
  void commitModuleTimer(tStatus2& status);

  tVector<tModule> groupedModules;  // in step with `modules`
  tRoutingPair engineRouting, pulseRouting;
  tRouting pulseTimeRouting;
  tBRXChassisAISampleTimebaseSubExpert timebase;
  tBRXChassisAISampleClockSubExpert sampleClock;
  tAttribute<i32> syncRole{kSyncRole};
  tAttribute<u32> segment{kSegment}, subsystemInUse{kSubsystemInUse};

  bool isPerChannelMode = false;
  tAttribute<u32> startRepeats{kRetriggerable}, referenceRepeats{kReferenceRetriggerable};
  u32 triggerCount = 0;
  f64 triggerWindow = kNoWindow, retriggerWindow = kNoWindow;  // s

  tBRXCartridgeAITimingExpert* timebaseModule = nullptr;  // makes the sample clock; null: no delta-sigma module does
  bool sharesOwnTimebase = false;
  tOwnChoice<f64> chosenTimebaseRate, chosenReferenceRate;

  tAttribute<i32> pulseType{kSyncPulseType};
  tAttribute<tCIWString> pulseSource{kSyncPulseSource}, pulseTerminal{kSyncPulseTerminal};
  tAttribute<tVector<tCIWString>> pulseExports{kSyncPulseExports};
  tAttribute<f64> minimumPulseDelay{kSyncPulseMinimumDelay}, pulseDelay{kSyncPulseDelay}, filterDelay{kFilterDelay}, extraDelay{kExtraSyncDelay};
  tAttribute<u32> ownGenerator{kOwnSyncPulseGenerator}, generatorInUse{kSyncPulseGeneratorInUse}, pulseCoordinatorID{kSyncPulseCoordinatorID};
  bool generatesPulse = false;
  i32 pulseLine = -1;        // -1: the runtime chooses
  tCIWString pulseLineName;  // in full; the attribute's value gives way to what the runtime tells
  u32 timerSlot = 0;         // from 0
  tSettingsManager<nKVOVR100::tBRXChassisSyncPulseGeneratorSettings> generator;
  tSettingsManager<nKVOVR100::tBRXCartridgeTimerSettings> timer;
  tSettingsManager<nKVOVR100::tSyncPulseAndTriggerRoutingSettings> timerRouting;
  tSettingsManager<nKVOVR100::tBRXMultiCartridgeChangeDetectionSettings> changeDetection;
  tChassisTimeTriggerSubExpert pulseTimeTrigger{kSyncPulseTimeKeys};
  tRouteSet pulseExportRoute, pulseSourceRoute, timerTimebaseRoute;
  std::optional<tUnknownSyncPulseDeferredRoutingRetrievalStrategy> pulseReadback;
};
}
