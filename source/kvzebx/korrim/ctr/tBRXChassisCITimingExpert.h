#pragma once
#include "tBRXChassisCISampleClockSubExpert.h"
#include "tBRXChassisArmStartTriggerSubExpert.h"
#include "tChassisInputTimingExpert.h"

namespace nKVOVX100 {
// The timing of a chassis's counter inputs: one sample clock, one arm start and the engine's triggers for the counters of all modules.
// A member of the chassis's device expert, which drives it. It offers no strategy, so a task has the counters of only one chassis.
class tBRXChassisCITimingExpert : public tChassisInputTimingExpert {
 public:
  tBRXChassisCITimingExpert() : tChassisInputTimingExpert(kTimestampRows) {}

  void analyzeTiming(tStatus2& status) override;
  void compileTiming(tStatus2& status) override;
  void getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>&, tStatus2&) override {}

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  static constexpr tTimestampRow kTimestampRows[] = {kArmStartTimestampRow, kSampleClockTimestampRow, kStartTimestampRow, kReferenceTimestampRow};

  const iAttributeHash& getKeys() const override;
  tChassisSampleClock& getSampleClock() override { return sampleClock; }
  void setUp(tStatus2& status) override;
  void findActiveModules(tStatus2& status);
  void chooseSegment(tStatus2& status);

  tCounterModules activeModules;  // those with channels, as last analyzed
  tRouting engineRouting;         // the modules add their routes, and commit it
  tBRXChassisCISampleTimebaseSubExpert timebase;
  tBRXChassisCISampleClockSubExpert sampleClock{timebase};
  tBRXChassisArmStartTriggerSubExpert armStart;
};
}
