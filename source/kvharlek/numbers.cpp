/*
 * Converts calibration constants to floating point and fits intervals to the ticks of a timebase.
 */
#include "numbers.h"

namespace nKVHARLEK_1_0 {
f64 tScaledConstant::toF64() const {
  f64 scale = 1.0, power = 10.0;
  // Squares power for each bit of the exponent: 3 is binary 11, so scale becomes 10 * 100 = 1000.
  for (u32 rest = exponent < 0 ? -static_cast<u32>(exponent) : exponent; rest > 0; rest >>= 1, power *= power)
    if (rest & 1) scale *= power;
  if (exponent < 0) scale = 1.0 / scale;
  return static_cast<f64>(code) * (isNegated ? -scale : scale);
}

f64 roundUpIntervalToTimebase(f64 offset, f64 extraTime, f64& interval, f64 timebaseRate, f64 maximumRate) {
  // The tolerance keeps 3.00000001 ticks at 3 instead of 4, while 2.5 become 3.
  const f64 ticks = std::ceil((offset + interval) * timebaseRate - kEqualityTolerance);
  interval = ticks / timebaseRate - offset;
  return std::fmin(1.0 / (interval + extraTime), maximumRate);
}
}
