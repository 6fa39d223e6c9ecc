#pragma once
#include "inputTransfers.h"
#include "routingSettings.h"
#include "tChassisSampleClock.h"
#include "tCommonTime.h"
#include "tTimingExpertWithoutContainers.h"
#include "timingStrategies.h"

namespace nKVOVX100 {
// Base of the timing experts of a chassis's analog and counter inputs: one engine of the chassis clocks and triggers all modules of the
// task. A member of the device expert, which drives it. It has what both kinds have, and the steps from which each makes its own order.
class tChassisInputTimingExpert : public tTimingExpertWithoutContainers,
                                  public virtual iBRXChassisInputTimingExpert,
                                  public virtual nKVVIQ200::iSupportedSyncStrategies,
                                  public virtual nKVVIQ200::iWaitForValidTimestamp,
                                  public virtual iSyncStrategyTaskInfoProvider {
 public:
  struct tOwner {  // of the device expert; all outlives this
    iTaskFacade* task;
    const tDeviceIdentity& chassis;
    iTerminalUtilities& terminals;
    tChassisInputChannels& channels;
    u32 subsystemID;
    tInputSubsystemFields fields;
  };

  // For the device expert, in this order.
  void initialize(const tOwner& newOwner, tStatus2& status);
  virtual void addModuleTimingExpert(iTimingExpert& module, tStatus2& status);
  virtual void prepareModules(tStatus2& status) { triggers.releaseSubExperts(status); }  // before they are analyzed
  virtual void analyzeTiming(tStatus2& status) = 0;
  virtual void compileTiming(tStatus2& status) = 0;
  virtual void describeStream(tInputStream& stream, tStatus2& status);  // all but the layout of a scan
  void commitFilterRoutes(tStatus2& status);                            // after the subsystem's settings; withdraws them when there are none
  // By kControlCommit, kControlPreStart, kControlStop, kControlPostStop and kControlUncommit.
  virtual void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) = 0;
  i32 getTimingType() const { return timingType.getCoercedValue(); }
  f64 getMaximumRate() { return getSampleClock().maximumRate.getCoercedValue(); }
  bool isSampleClockWithoutStartTrigger(tStatus2& status);

  // The chassis's own by ID or by its name. A module's need its name: -201126.
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) override;
  using tTimingExpertWithoutContainers::queryTimingAttributePtr;
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;

  u64 getTransferBlockSize(tStatus2& status) override { return blockSize.getValue(status); }
  bool isContinuous(tStatus2& status) override { return sampleMode.getValue(status) != kFinite; }
  u32 getTimingEngine(tStatus2&) override { return engineInUse.getRequestedValue(); }
  u32 getSegment(tStatus2&) override { return context.segment; }
  void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) override;
  iTaskFacade* getPrimitiveSettingsManager(tStatus2& status) override { return status.isFatal() ? nullptr : context.task; }
  const tProductDescriptor* getProductDescriptor(tStatus2& status) override { return status.isFatal() || !owner ? nullptr : owner->chassis.product; }

 protected:
  using tRouting = tSettingsManager<tDeferredRoutingSettings>;
  explicit tChassisInputTimingExpert(std::span<const tTimestampRow> timestampRows) : commonTime({.timestamps = timestampRows}) {}
  virtual const iAttributeHash& getKeys() const = 0;
  virtual tChassisSampleClock& getSampleClock() = 0;
  virtual void setUp(tStatus2& status) = 0;                                // its own parts, `initializeTriggers`, and the defaults
  virtual iAttribute* getAvailableAttributePtr(u32 id, tStatus2& status);  // null: this chassis or task doesn't have it
  const tChassisRecord& getChassisRecord() const { return *owner->chassis.product->chassis; }

  // Steps of `setUp`.
  void initializeEngineRouting(tRouting& routing, tStatus2& status);  // for routes that wait for the runtime's choice of the engine
  void initializeTriggers(tRouting& routing, bool hasAnalogTriggers, tStatus2& status);

  // Steps of `analyzeTiming`.
  u32 getModuleSlotMask(tStatus2& status) const;
  virtual void moveToSegment(u32 segment, bool isSpanning, tStatus2& status);  // only where the chassis has two
  void beginAnalysis(tStatus2& status);                                        // joins a sync domain, and takes the engine asked for
  void chooseTimingType(tStatus2& status);                                     // unless it is set: a clock when there is a rate
  void withdrawTimingType(tStatus2& status);                                   // what an earlier analysis chose
  void giveSampleClock(iTimingExpert& module, tStatus2& status);               // the engine's, on its rising edge
  void checkSampleCounts(tStatus2& status);
  void attachEngineReadback(bool includesTimebase, tStatus2& status);  // unless the user names the engine

  // Steps of `compileTiming`.
  void beginCompile(tStatus2& status);     // forgets the routes of the time trigger and the filters
  void compileTriggers(tStatus2& status);  // with their timestamps, and then the filter lines: all filtered signals come before
  void fillAcquisition(std::initializer_list<tRouting*> engineRoutings, tStatus2& status);
  void finishCompile(tStatus2& status);

  u32 getPretriggerSamples(tStatus2& status);  // 0 without a reference trigger

  std::optional<tOwner> owner;
  tZEBAttributeMap attributes;
  tVector<iTimingExpert*> modules;
  tChassisTimingContext context;
  tAttribute<u32> pretriggerSamples{kPretriggerSamples};
  tAttribute<u64> samplesPerChannel{kSamplesPerChannel};
  nKVVIQ200::tAttributeEnum<tAcquisitionType> sampleMode{kSampleMode};
  nKVVIQ200::tAttributeEnum<tSampleTimingType> timingType{kSampleTimingType};
  tCommonTime commonTime;
  tFilterLines filterLines;
  tSettingsManager<nKVOVR100::tBRXDeferredFilterRouteSettings> filterRoutes;
  tChassisTriggers triggers;

 private:
  tAttribute<u32> requestedEngine{kRequestedTimingEngine}, engineInUse{kTimingEngineInUse}, ownSubsystem{kOwnSubsystem};
  tAttribute<u32> watchdogInteraction{kWatchdogInteraction}, startCoordinatorID{kStartTriggerCoordinatorID}, signalID{kSignalID};
  nKVVIQ200::tAttributeEnum<tSignal> signalKind{kSignalKind};
  tAttribute<f64> signalTime{kSignalTime};
  tAttribute<u64> blockSize{kInputTransferBlockSize};
  tOwnChoice<i32> chosenTimingType;
  std::optional<tUnknownTimingEngineDeferredRoutingRetrievalStrategy> engineReadback;
};
}
