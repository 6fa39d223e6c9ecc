#include "tTimerDeadline.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
tTimerDeadline::tTimerDeadline(u32 timeoutMilliseconds, i32& status) : timer(status), start(timer.read(status)), valid(status >= 0) {
  const u32 unit = timer.getResolutionUnit();
  const u64 resolution = timer.getResolution();
  const u64 timeout = convertTimerUnit(timeoutMilliseconds, kTimerMilliseconds, unit);
  const bool endsOnStep = unit < kTimerMilliseconds && timeout % resolution == 0;
  duration = std::max(timeout, timeout + resolution * (endsOnStep ? 2 : 1));  // which may overflow
}
}
