#include "tTimerDeadline.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
tTimerDeadline::tTimerDeadline(u32 timeoutMilliseconds, i32& status)
    : timer(status), timeout(timeoutMilliseconds), start(timer.read(status)), valid(status >= 0) {
  const u32 unit = timer.getResolutionUnit();
  const u64 resolution = timer.getResolution();
  const u64 wanted = convertTimerUnit(timeoutMilliseconds, kTimerMilliseconds, unit);
  const bool endsOnStep = unit < kTimerMilliseconds && wanted % resolution == 0;
  duration = std::max(wanted, wanted + resolution * (endsOnStep ? 2 : 1));  // which may overflow
}

u32 tTimerDeadline::getRemainingMilliseconds(i32& status) const {
  const u64 elapsed = convertTimerUnit(timer.read(status) - start, timer.getResolutionUnit(), kTimerMilliseconds);
  return elapsed < timeout ? static_cast<u32>(timeout - elapsed) : 0;
}
}
