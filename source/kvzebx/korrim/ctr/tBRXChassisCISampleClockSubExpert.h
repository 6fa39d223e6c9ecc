#pragma once
#include "tChassisSampleClock.h"

// The sample clock of a chassis's counter inputs and its timebase: members of `tBRXChassisCITimingExpert`.
// Counters follow any rate up to their limit and have no timebase to offer, so there is less to decide than for analog inputs.
namespace nKVOVX100 {
// The timebase. Its rate may be unknown, when the signal comes from outside.
class tBRXChassisCISampleTimebaseSubExpert : public tChassisSampleTimebase {
 public:
  void resolveTimebase(tStatus2& status) override;
  f64k getKnownRate(tStatus2& status) const;  // as far as the user's settings tell it

 private:
  void useFastTerminals(tCIWString& from, tCIWString& to, tStatus2& status) override;
  bool isOfOtherDevice(tStatus2& status) const;  // its name then tells nothing of its rate
};

// The sample clock. The timing expert has it validate the channels and then fill the timing record.
class tBRXChassisCISampleClockSubExpert : public tChassisSampleClock {
 public:
  explicit tBRXChassisCISampleClockSubExpert(const tBRXChassisCISampleTimebaseSubExpert& timebase)
      : tChassisSampleClock({.firstEngine = kEngine0, .hasLinesInDelayReport = false}), counterTimebase(timebase) {}

  // The base's two steps. Errors that they raise themselves name this class's source, which callers rely on.
  void validate(i32 timingType, tChassisInputChannels& channels, tStatus2& status);  // also sorts the channels by their slots
  void compile(std::size_t channelCount, nKVOVR100::tTimingControllerRecord& record, tStatus2& status);

 private:
  f64k getTimebaseRate(tStatus2& status) override { return counterTimebase.getKnownRate(status); }
  void agreeWithModules(tSelection& selection, tStatus2& status) override;

  const tBRXChassisCISampleTimebaseSubExpert& counterTimebase;
};
}
