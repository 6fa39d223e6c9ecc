#pragma once
#include "controlOperations.h"
#include "digitalSettings.h"
#include "tCDIOTimingExpert.h"

namespace nKVOVX100 {
// The timing of input lines. Beyond that of outputs it has a reference trigger, and change detection, whose event takes the clock's place.
class tQRT5CDIOInputTimingExpert : public tCDIOTimingExpert, private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  tQRT5CDIOInputTimingExpert();
  void setSegment(u32 newSegment, tStatus2& status) override;
  void setSpansSegments(bool isSpanning, tStatus2& status) override;
  u32 getPretriggerSamples(tStatus2& status) { return referenceTrigger.getPretriggerSamples(status); }  // 0 without a reference trigger

  // The device expert judges these.
  tAttribute<tVector<tCIWString>> firstLines{kChangeDetectionLines1}, secondLines{kChangeDetectionLines2};
  tAttribute<u32> readsBack{kReadBack}, signalID{kSignalID};
  nKVVIQ200::tAttributeEnum<tSignal> signalKind{kSignalKind};

 private:
  tPrimitiveRegistration& getController() override { return controller; }
  void setUp(tStatus2& status) override;
  void reserveFilterLines(tStatus2& status) override;
  void chooseTiming(tStatus2& status) override;
  void compileReferenceTrigger(tStatus2& status) override;
  void compileOwnSignals(tStatus2& status) override;
  void fillSettings(u64 bufferSize, tStatus2& status) override;
  void addRouteOperations(u32 code, tControlList& list) override;
  void retrieve(iAttribute& attribute, tStatus2& status) override;  // of the overflow

  void routeChangesFromOtherSegment(tStatus2& status);

  tSettingsManager<nKVOVR100::tQRT5InputTimingControllerSettings> controller;
  tAttribute<u32> hasOverflowed{kChangeDetectionOverflow};
  tAttribute<f64> signalTime{kSignalTime};
  tReferenceTriggerExpert referenceTrigger;
  tOutputRouteExpert changeDetectionExport{kChangeDetectionExports};
  tRouteSet segmentRoutes;
};
}
