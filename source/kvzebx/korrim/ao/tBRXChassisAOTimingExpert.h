#pragma once
#include "tBRXChassisAOTimingSampleTimebaseSubExpert.h"
#include "tCommonTime.h"
#include "tOutputSyncPulse.h"
#include "triggerExperts.h"

namespace nKVOVX100 {
// The timing of an output task on a chassis: sample clock, triggers, timestamps, and what ties it to other devices. It also gives the
// timing experts of the modules their values. The chassis's device expert makes it by the name in the product's record, and calls
// its operations in the order in which they stand here.
class tBRXChassisAOTimingExpert : public virtual iTimingExpert,
                                  public virtual nKVVIQ200::iSupportedSyncStrategies,
                                  public virtual nKVVIQ200::iWaitForValidTimestamp,
                                  public virtual iSyncStrategyTaskInfoProvider {
 public:
  tBRXChassisAOTimingExpert();
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tStatus2& status);  // they outlive it
  void addModuleTimingExpert(tObject* module, tStatus2& status) { modules.add(module, status); }

  // While the channels are analyzed
  void takeBackChoices(tStatus2& status);  // of the verify before
  void setSegment(u32 segment, tStatus2& status);
  void setSpansSegments(bool isSpanning);

  void validateDSATiming(tStatus2& status);  // before the modules analyze their timing
  void analyzeTiming(tStatus2& status);      // after them

  i32 compileTiming(u32 channelCount, bool isBuffered, tStatus2& status);                                   // gives a tOutputTimingMode
  nKVOVR100::tOutputTimingControllerSettings& getControllerSettings() { return controller.getSettings(); }  // the transfer adds its share
  u32 getControllerID() const { return controller.getPrimitiveID(); }
  void commitSettings(tStatus2& status);

  // By the phase: kControlCommit, kControlPreStart, kControlStart, kControlStop, kControlPostStop, kControlUncommit.
  void addControlOperations(u32 phase, tControlOperationAdder& adder, tStatus2& status);

  using iTimingExpert::queryTimingAttributePtr;
  iAttribute* queryTimingAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override;
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { attributes.exportAttributes(writer, status); }
  void getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>& classNames, tStatus2& status) override;
  void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) override;
  iTaskFacade* getPrimitiveSettingsManager(tStatus2& status) override { return status.isFatal() ? nullptr : task; }
  const tProductDescriptor* getProductDescriptor(tStatus2& status) override { return status.isFatal() || !chassis ? nullptr : chassis->product; }

 private:
  const tOutputRecord& getRecord() const { return *chassis->product->analogOutput; }
  bool keepsTime() const { return chassis && chassis->product->chassis->timeSync; }
  void openFilters(u32 segment, tStatus2& status);

  void propagateToModules(tStatus2& status);
  void gatherModuleMaxima(tStatus2& status);
  void takeClockOfModule(const tDeviceIdentity& module, tStatus2& status);
  void checkModulesAgree(tStatus2& status);

  void decideOnHardwareTiming(tStatus2& status);
  void compileTimebase(tStatus2& status);
  void compileSampleClock(tStatus2& status);
  void checkRate(u32 channelCount, tStatus2& status);
  void offerRateChanges(u32 channelCount, tStatus2& status);
  void compileTriggers(tStatus2& status);
  void fillController(bool isBuffered, tStatus2& status);
  void compileFilterLines(tStatus2& status);

  iTaskFacade* task = nullptr;
  const tDeviceIdentity* chassis = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tZEBAttributeMap attributes;
  tOutputModuleList modules;

  tAttribute<f64> sampleRate{kSampleRate}, maximumRate{kMaximumSampleRate};
  tAttribute<tCIWString> sampleClockTerminal{kSampleClockTerminal};
  tAttribute<u64> samplesPerChannel{kSamplesPerChannel};
  nKVVIQ200::tAttributeEnum<tAcquisitionType> sampleMode{kSampleMode};
  nKVVIQ200::tAttributeEnum<tSampleTimingType> timingType{kSampleTimingType};
  tAttribute<u32> isClockedOnDemand{kHardwareTimedOnDemand}, allowsDefaultRate{kDefaultRateAllowed}, segment{kSegment};
  tAttribute<i32> syncRole{kSyncRole};
  // Only held here, for the watchdog, the transfer and the strategies
  tAttribute<u32> watchdogInteraction{kWatchdogInteraction}, pulseCoordinator{kSyncPulseCoordinatorID}, startCoordinator{kStartTriggerCoordinatorID};
  tAttribute<u64> transferBlockSize{kOutputTransferBlockSize};

  tCommonTime commonTime;
  tSettingsManager<nKVOVR100::tOutputTimingControllerSettings> controller;
  tFilterLines filterLines;
  u32 filterSegment = kAllOnes;  // whose lines these are

  tBRXChassisAOTimingSampleTimebaseSubExpert timebase;
  tEdgeInvertibleInputRouteExpert clockRoute{kSampleClockSource, kSampleClockEdge, true};
  tSignalFilter clockFilter{kSampleClockFilter};
  tOutputRouteExpert clockExports{kSampleClockExports};
  tUpdateRateCommittalStrategy changeRate;
  tStartTriggerExpert startTrigger;
  tPauseTriggerExpert pauseTrigger;
  tOutputSyncPulse syncPulse;

  // By the latest compile
  bool isHardwareTimed = false;
  bool isClockExternal = false;  // a delta-sigma module's clock doesn't count: its rate is known
};
}
