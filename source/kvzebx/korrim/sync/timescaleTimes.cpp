/*
 * Converts between absolute times and seconds plus nanoseconds since a chosen epoch. Going out,
 * the fraction of a second is rounded to whole nanoseconds. Tick counts and the check of the
 * settling time build on these two conversions.
 */
#include "timescaleTimes.h"
#include "numbers.h"

namespace nKVOVX100 {
tTimescaleTime toTimescaleTime(const tJZTimeAbsolute& time, tEpoch epoch, tStatus2& status) {
  if (status.isFatal()) return {};
  tFixed64x64 sinceEpoch = time;
  convertTimeEpoch(kFromReference, epoch, sinceEpoch, status);
  // The seconds of the result are unsigned, so a negative count would wrap to a huge one if it got
  // past here.
  if (sinceEpoch.seconds < 0) status.setCode(kStatusOverflow, "kvovru");
  if (status.isFatal()) return {};
  const i64 withinSecond = convertFixed64x64ToCount(tFixed64x64(i64{0}, time.fraction), kNanoseconds, kToNearestEven);  // may be a full one
  // Counting and splitting again carries a fraction that was rounded up: 5 s and 1000000000 ns
  // become 6 s and 0 ns.
  return splitNanoseconds(countNanoseconds({static_cast<u64>(sinceEpoch.seconds), static_cast<u32>(withinSecond)}));
}

tJZTimeAbsolute toAbsoluteTime(tTimescaleTime time, tEpoch epoch) {
  tJZTimeAbsolute absolute = fromNanoseconds(time.nanoseconds, epoch);
  absolute.seconds = static_cast<i64>(static_cast<u64>(absolute.seconds) + time.seconds);
  return absolute;
}

u64 countTicks(tTimescaleTime time, u32 tickPeriod, tStatus2& status) {
  return toTicks(toAbsoluteTime(time, kSince1904), kSince1904, tickPeriod, status);
}

u64 ceilToNanoseconds(f64 seconds) { return saturateTo<u64>(std::ceil(seconds * kNanosecondsPerSecond)); }

void checkSettlingTime(const tJZTimeAbsolute& pulse, const tJZTimeAbsolute& start, u64 settling, tStatus2& status) {
  constexpr i32 kErrorStartTooSoonAfterSyncPulse = -209841;
  i128 lead = 0;
  if (start > pulse && __builtin_sub_overflow(tFixed64x64(start).getBits(), tFixed64x64(pulse).getBits(), &lead))
    status.setCode(kStatusOverflow, "kvovru");
  // A start at or before the pulse fails even if `settling` is 0.
  if (start <= pulse || countNanoseconds(toTimescaleTime(tFixed64x64(lead), kSince1904, status)) < settling)
    status.setCode(kErrorStartTooSoonAfterSyncPulse, "kvovru");
}
}
