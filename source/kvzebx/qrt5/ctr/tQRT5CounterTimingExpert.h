#pragma once
#include "kvqrt5x/counterExperts.h"
#include "tCommonTime.h"

namespace nKVOVX100 {
// The timing of the counters of a timing engine whose chassis keeps time. The host's base has clock and triggers; this adds a sync
// domain, a start and an arm start by time, and timestamps. `tQRT5CounterDeviceExpert` makes it, and only on such a chassis.
class tQRT5CounterTimingExpert : public nKVQRT5X100::tCounterTimingExpert, public virtual nKVVIQ200::iWaitForValidTimestamp {
 public:
  tQRT5CounterTimingExpert() = default;  // for creation by name; not to be used
  tQRT5CounterTimingExpert(nKVQRT5X100::tCounterDevice& counters, const tDeviceIdentity& chassis)
      : tCounterTimingExpert(counters), chassis(&chassis) {}

  void initialize(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;
  void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) override;
  void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) override;
  void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) override;
  void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) override;

  using tCounterTimingExpert::getAttributePtr;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;  // the base's queries end here
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) override;

 private:
  struct tTriggerByTime {
    tAttributeKey<i32> type;
    tChassisTimeTriggerSubExpert source;
    tTimeTriggerRouting& routing;
    tVector<tCIWString> destinations = {};  // on the counters
    bool isInUse = false;                   // by the latest analysis
  };
  static constexpr tTimestampRow kTimestampRows[] = {kSampleClockTimestampRow, kStartTimestampRow, kArmStartTimestampRow};

  void findDestinations(tStatus2& status);
  void checkTimestamps(tStatus2& status);
  void checkTriggerTimes(tStatus2& status);
  void compileTrigger(u32 route, tTriggerByTime& trigger, tStatus2& status);

  const tDeviceIdentity* chassis = nullptr;
  tZEBAttributeMap ownAttributes;
  tCommonTime commonTime{{.timestamps = kTimestampRows, .order = {.commitsRouteFirst = true, .uncommitsRouteFirst = false}, .canBeForbidden = false}};
  tTimeTriggerRouting armStartRouting;
  tTriggerByTime start{kStartTriggerType, tChassisTimeTriggerSubExpert(kStartTimeKeys), commonTime.startRouting};
  tTriggerByTime armStart{kArmStartType, tChassisTimeTriggerSubExpert(kArmStartTimeKeys), armStartRouting};
  tRouteSet routes;
};
}
