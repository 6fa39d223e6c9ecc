#pragma once
#include "digitalSettings.h"
#include "tChassisTimeTriggerSubExpert.h"
#include "timingStrategies.h"

namespace nKVOVX100 {
// The pulse on which the delta-sigma modules of an output task start together: where it comes from, where the user exports it, and
// the settings that generate it and see that every module got it. A member of the chassis's timing expert, which compiles it only
// when the task has such modules.
class tOutputSyncPulse {
 public:
  // Adds its attributes to the map; `setStartValues` follows once the defaults are applied. Chassis, terminals and map outlive it.
  void initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& ownerAttributes,
                  tStatus2& status);
  void setStartValues(tStatus2& status);
  void setSegment(u32 newSegment);
  void setSpansSegments(bool isSpanning) { spansSegments = isSpanning; }

  // While the task is analyzed
  void takeBackChoices(tStatus2& status);
  void chooseTerminal(i32 syncRole, tStatus2& status);
  void setModuleDelay(f64 longest, tStatus2& status);  // s, from the pulse to a module's first sample
  const tCIWString& getChosenTerminal() const { return chosen; }
  f64 getCommonDelay() const { return commonDelay; }  // s, that every module is to have
  bool isByTime() const { return keepsTime() && type.getRequestedValue() == kTime; }

  // While it is compiled, in this order
  void clearRoutes(tStatus2& status);
  void compile(bool isDomainOwn, tStatus2& status);
  void commit(u32 slotMask, u32 transferID, tStatus2& status);
  void release(tStatus2& status);  // in place of the last two, when the task has no such module, or none any more

  // All phases but start and stop, which depend on the task's role and trigger.
  void addControlOperations(u32 phase, tControlOperationAdder& adder, tStatus2& status) const;

  tSettingsManager<tDeferredRoutingSettings> userRouting;  // takes the routes to the exports and to the modules
  tSettingsManager<nKVOVR100::tBrindleBRXCartridgeSyncPulseChangeDetectionSettings> detection;
  tChassisTimeTriggerSubExpert timeTrigger{kSyncPulseTimeKeys};

 private:
  enum tRoute : u32 { kFromSource, kToExports };

  bool keepsTime() const { return chassis->product->chassis->timeSync; }
  bool isSource(const tCIWString& name, tStatus2& status) const;
  bool isSourceOnboard(tStatus2& status) const;
  tCIWString expand(const tCIWString& name, tStatus2& status) const;
  tRouteEnds getRouteToTerminal(tStatus2& status) const;
  void compileExports(tStatus2& status);

  const tDeviceIdentity* chassis = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tZEBAttributeMap* attributes = nullptr;
  u32 segment = 0;
  bool spansSegments = false;

  tRouteSet routes;  // from the source to the pulse's terminal, and on to the exports
  tSettingsManager<tDeferredRoutingSettings> sourceRouting, timeRouting;
  tSettingsManager<nKVOVR100::tBRXChassisSyncPulseGeneratorSettings> generator;

  tAttribute<i32> type{kSyncPulseType};
  tAttribute<tCIWString> source{kSyncPulseSource}, terminal{kSyncPulseTerminal};
  tAttribute<tVector<tCIWString>> exports{kSyncPulseExports};
  tAttribute<f64> minimumDelay{kSyncPulseMinimumDelay}, moduleDelay{kFilterDelay}, extraDelay{kExtraSyncDelay}, delay{kSyncPulseDelay};
  tAttribute<u32> ownGenerator{kOwnSyncPulseGenerator}, generatorInUse{kSyncPulseGeneratorInUse};

  tCIWString chosen = nTerminals::kAnySyncPulse;
  u32 line = kAllOnes;      // of the chassis's sync pulses; all ones: the runtime chooses
  bool isGenerated = true;  // by this chassis
  f64 commonDelay = 0.0;
  std::optional<tUnknownSyncPulseDeferredRoutingRetrievalStrategy> askRuntime;
  tSettingsManager<nKVOVR100::tBRXMultiCartridgeChangeDetectionSettings> sharedDetection;  // keeps digital tasks off the detector
};
}
