#pragma once
#include "attributeAccess.h"
#include "controlOperations.h"
#include "digitalErrors.h"
#include "expertInterfaces.h"
#include "lineModel.h"
#include "tCommonTime.h"
#include "tTimingExpert.h"
#include "timingStrategies.h"
#include "triggerExperts.h"

namespace nKVOVX100 {
struct tCDIOTimingTraits {  // what differs between the timing of input and of output lines
  const char* sourceFile;
  const iAttributeHash& keys;
  std::span<const tDefault> tAttributeDefaults::*defaults;
  std::u16string_view sampleClock, timebase, startTrigger, pauseTrigger;
  std::span<const tTimingTerminal> terminalAttributes;
  std::span<const tTimestampRow> timestamps;
  tAttributeKey<u64> blockSize;
  f64 tDigitalRecord::*maximumRate;  // with the onboard clock
  tUpdateRateCommittalStrategy::tRequestCode rateRequest;
  tSupervisorPlace controller;
  const char* syncStrategy;  // the one without absolute time
};

// The timing of digital lines on a timing engine: clock, start and pause trigger, timestamps and the sync domain. The device expert owns
// one for each direction, and compiles that of its task once it knows the buffer's size.
class tCDIOTimingExpert : public tTimingExpert,
                          public virtual nKVVIQ200::iSupportedSyncStrategies,
                          public virtual nKVVIQ200::iWaitForValidTimestamp,
                          public virtual iSyncStrategyTaskInfoProvider {
 public:
  // The capabilities are those of a product with lines. They, the terminals and the node outlive the expert.
  void initialize(iTaskFacade* newTask, iTerminalUtilities& newTerminals, const tCDIODeviceCapabilities& newCapabilities, tCDIODeviceNode& newNode,
                  tStatus2& status);
  void compile(u64 bufferSize, tStatus2& status);  // fills the device node too
  u32 getPrimitiveID() { return getController().getPrimitiveID(); }

  using tTimingExpert::queryTimingAttributePtr;
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override;
  void setSegment(u32 newSegment, tStatus2& status) override;
  void setSpansSegments(bool isSpanning, tStatus2& status) override;
  void prepareTriggers(tStatus2& status) override;

  // The stream's own operations stand between pre-start and start, and between stop and post-stop.
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

  void getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>& classNames, tStatus2& status) override;
  void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) override;
  iTaskFacade* getPrimitiveSettingsManager(tStatus2& status) override { return status.isFatal() ? nullptr : task; }
  const tProductDescriptor* getProductDescriptor(tStatus2& status) override { return status.isFatal() ? nullptr : identity.product; }

  nKVVIQ200::tAttributeEnum<tSampleTimingType> timingType{kSampleTimingType};
  nKVVIQ200::tAttributeEnum<tAcquisitionType> sampleMode{kSampleMode};
  tAttribute<u64> samplesPerChannel{kSamplesPerChannel};
  tAttribute<u64> transferBlockSize;

 protected:
  explicit tCDIOTimingExpert(const tCDIOTimingTraits& traits);
  virtual tPrimitiveRegistration& getController() = 0;
  virtual void setUp(tStatus2& status) = 0;  // before the defaults are applied
  virtual void reserveFilterLines(tStatus2& status);
  virtual void chooseTiming(tStatus2& status);  // sets `isHardwareTimed`
  virtual void compileReferenceTrigger(tStatus2&) {}
  virtual void compileOwnSignals(tStatus2&) {}                        // behind triggers and the clock's export
  virtual void fillSettings(u64 bufferSize, tStatus2& status) = 0;    // with a clock only; the node has the common values by then
  virtual void addRouteOperations(u32 code, tControlList& list) = 0;  // of triggers and exports

  void releaseTrigger(tTriggerExpert& trigger, tStatus2& status);  // of a task without a clock; one that is on: -200262
  void checkRetriggering(tStatus2& status);                        // needs a start trigger and a finite number of samples: -201320
  tError refuse(i32 code, std::source_location where = std::source_location::current()) const;
  bool keepsTime() const { return identity.product->chassis && identity.product->chassis->timeSync; }

  const tCDIOTimingTraits& traits;
  const tCDIODeviceCapabilities* capabilities = nullptr;
  tCDIODeviceNode* node = nullptr;
  bool isHardwareTimed = false, spansSegments = false;
  u32 startDelay = 0;  // ticks
  tAttribute<u32> isRetriggered{kRetriggerable};
  tCommonTime commonTime;
  tOutputRouteExpert sampleClockExport{kSampleClockExports};
  tStartTriggerExpert startTrigger;
  tPauseTriggerExpert pauseTrigger;

 private:
  f64 getMaximumOnboardRate() const { return capabilities->digitalExtension->*traits.maximumRate; }
  f64 getHighestRate() const;
  void keepRateAboveMinimum(tStatus2& status);
  void compileTimebase(tStatus2& status);
  void checkRateLimits(tStatus2& status);
  void compileRates(tStatus2& status);
  void compileTriggers(const tSampleClock& clock, tStatus2& status);
  void compileController(u64 bufferSize, tStatus2& status);
  bool startsByTime() const { return startTrigger.type.getCoercedValue() == kTime; }

  tAttribute<f64> maximumRate{kMaximumSampleRate};
  tAttribute<u32> watchdogInteraction{kWatchdogInteraction}, segmentInUse{kSegment}, coordinatorID{kStartTriggerCoordinatorID};
  tAttribute<tCIWString> timebaseTerminal{kSampleTimebaseTerminal};
  tUpdateRateCommittalStrategy updateRateStrategy;
};
}
