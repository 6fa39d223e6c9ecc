#pragma once
#include "kvgufu/clock.h"

namespace nKVHARLEK_1_0 {
class tTimerDeadline {  // on the platform timer; never passes early
 public:
  tTimerDeadline(u32 timeoutMilliseconds, i32& status);
  bool isValid() const { return valid; }
  u64 getDuration() const { return duration; }  // in the timer's resolution unit
  bool hasPassed(i32& status) const { return timer.read(status) - start >= duration; }

 private:
  tTimerTimebaseEfficient timer;
  u64 start;
  u64 duration;
  bool valid;
};
}
