#pragma once
#include "kvgufu/clock.h"

namespace nKVHARLEK_1_0 {
class tTimerDeadline {  // on the platform timer; never passes early
 public:
  tTimerDeadline(u32 timeoutMilliseconds, i32& status);
  bool isValid() const { return valid; }
  u64 getDuration() const { return duration; }  // in the timer's resolution unit
  bool hasPassed(i32& status) const { return timer.read(status) - start >= duration; }
  u32 getRemainingMilliseconds(i32& status) const;  // of the time-out; 0 once it is over

 private:
  tTimerTimebaseEfficient timer;
  u32 timeout;
  u64 start;
  u64 duration;
  bool valid;
};
}
