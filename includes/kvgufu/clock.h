#pragma once
#include <compare>
#include "kvgufu/status.h"

struct tJZTimeAbsolute {  // signed 64.64 fixed-point seconds since 1904-01-01 00:00:00 UTC, low word first
  u64 fraction = 0;
  i64 seconds = 0;
  friend constexpr bool operator==(const tJZTimeAbsolute&, const tJZTimeAbsolute&) = default;
  friend constexpr std::strong_ordering operator<=>(const tJZTimeAbsolute& a, const tJZTimeAbsolute& b) {
    return a.seconds != b.seconds ? a.seconds <=> b.seconds : a.fraction <=> b.fraction;
  }
};
inline constexpr i64 kSecondsFrom1904To1970 = 2082844800;

constexpr u32 nanosecondsOf(const tJZTimeAbsolute& time) {  // within the second
  constexpr u64 kSecond = 1000000000;
  return static_cast<u32>(((time.fraction >> 32) * kSecond + ((time.fraction & 0xFFFFFFFFu) * kSecond >> 32)) >> 32);
}

// The host's wall clock, for dates of calibrations and times of triggers. Tests set it with tManualClock.
class tGUFSysInfo {
 public:
  static tJZTimeAbsolute getTime();  // the present time, to the nanosecond
};

// Units of the platform timer: 0 ps, 1 ns, 2 us, 3 ms, 4 s. Below 3 is finer than a millisecond.
inline constexpr u32 kTimerMilliseconds = 3;
u64 convertTimerUnit(u64 value, u32 fromUnit, u32 toUnit);  // truncates; saturates

class tTimerTimebaseEfficient {  // a free-running counter
 public:
  explicit tTimerTimebaseEfficient(i32& status);
  u64 read(i32& status) const;    // in the resolution unit
  u32 getResolutionUnit() const;  // 3
  u64 getResolution() const;      // step in that unit: 1
};

namespace nHostTest {
// While it exists, time moves only by `advance` and by sleeps of the thread that made it, which return at once.
// Other threads sleep a real millisecond at most.
class tManualClock {
 public:
  explicit tManualClock(tJZTimeAbsolute start = {0, 3800000000}, u32 resolutionUnit = kTimerMilliseconds, u64 resolution = 1);
  ~tManualClock();
  tManualClock(const tManualClock&) = delete;
  tManualClock& operator=(const tManualClock&) = delete;
  void advance(u32 milliseconds);
};
}
