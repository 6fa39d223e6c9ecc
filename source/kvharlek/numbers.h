#pragma once
#include "names.h"
#include <cmath>
#include <compare>
#include <limits>

namespace nKVHARLEK_1_0 {
inline constexpr f64 kEqualityTolerance = 1e-7;  // volts, rates and ticks that lie nearer to each other count as equal
inline constexpr f64 kMillisecondsPerSecond = 1e3, kMicrosecondsPerSecond = 1e6;
inline constexpr u32 kNanosecondsPerSecond = 1000000000;
inline constexpr u32 kBitsPerByte = 8;

constexpr u32 bitOf(u32 index) { return 1u << index % 32; }  // of a slot, port or line in a mask; beyond 31 the bits come again

template <class T>
T saturateTo(f64 value) {  // toward zero; NaN gives 0
  if (std::isnan(value)) return 0;
  const f64 whole = std::trunc(value);
  if (whole <= static_cast<f64>(std::numeric_limits<T>::min())) return std::numeric_limits<T>::min();
  if (whole >= static_cast<f64>(std::numeric_limits<T>::max())) return std::numeric_limits<T>::max();
  return static_cast<T>(whole);
}
template <class T>
T truncateTo(f64 value) {  // toward zero, then the low bits; infinity and NaN give 0
  if (!std::isfinite(value)) return 0;
  const f64 low = std::fmod(std::trunc(value), 0x1p64);
  return static_cast<T>(low < 0 ? -static_cast<u64>(-low) : static_cast<u64>(low));
}

struct tScaledConstant {  // a calibration constant as an EEPROM holds it: a code and its power of ten
  i64 code = 0;
  i32 exponent = 0;
  bool isNegated = false;
  f64 toF64() const;
};

struct tTolerantF64 {  // equal to what lies nearer than the smaller tolerance; beside a plain number its own counts
  tTolerantF64(f64 value, f64 tolerance = std::numeric_limits<f64>::infinity()) : value(value), tolerance(tolerance) {}
  friend std::partial_ordering operator<=>(const tTolerantF64& a, const tTolerantF64& b) {
    const bool isWithin = std::fabs(a.value - b.value) < std::fmin(a.tolerance, b.tolerance);
    return isWithin ? std::partial_ordering::equivalent : a.value <=> b.value;
  }
  friend bool operator==(const tTolerantF64& a, const tTolerantF64& b) { return (a <=> b) == 0; }

  f64 value;
  f64 tolerance;
};

// To u32, limited to its range; NaN gives 0.
inline u32 roundToU32(f64 value) { return saturateTo<u32>(value + 0.5); }
inline u32 ceilToU32(f64 value) { return saturateTo<u32>(std::ceil(value)); }
inline u32 floorToU32(f64 value) { return saturateTo<u32>(std::floor(value)); }
inline u32 ceilToU32Tolerant(f64 value) { return ceilToU32(value - kEqualityTolerance); }
inline u32 floorToU32Tolerant(f64 value) { return floorToU32(value + kEqualityTolerance); }
inline u32 ceilToU32WithTolerance(const tTolerantF64& value) { return ceilToU32(value.value - value.tolerance); }
inline u32 floorToU32WithTolerance(const tTolerantF64& value) { return floorToU32(value.value + value.tolerance); }

// Rounds an interval, which starts at an offset, up to whole ticks of a timebase. Gives the rate that it then allows. All in s and Hz.
f64 roundUpIntervalToTimebase(f64 offset, f64 extraTime, f64& interval, f64 timebaseRate, f64 maximumRate);

template <class T>
f64 meanOfStrided(const T* samples, u32 count, u32 stride, const tStatus2& status) {  // of every stride-th sample; none: 0
  if (status.isFatal() || count == 0) return 0.0;
  f64 sum = 0.0;
  for (u64 i = 0; i < count; ++i) sum += samples[i * stride];
  return sum / count;
}
}
