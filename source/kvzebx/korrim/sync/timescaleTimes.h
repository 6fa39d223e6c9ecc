#pragma once
#include "numbers.h"
#include "tSyncDomainCoordinator.h"
#include "times.h"

// Between the host's absolute times and those of the sync-domain service. All in integers: an f64 has no room for the nanoseconds.
namespace nKVOVX100 {
inline constexpr i32 kErrorStartTimePassed = -209840;

constexpr tEpoch epochOf(i32 timescale) { return timescale == kDeviceTimescale ? kSince1970 : kSince1601; }
constexpr tTimescaleTime splitNanoseconds(u128 nanoseconds) {
  return {static_cast<u64>(nanoseconds / kNanosecondsPerSecond), static_cast<u32>(nanoseconds % kNanosecondsPerSecond)};
}
constexpr u128 countNanoseconds(tTimescaleTime time) { return u128{time.seconds} * kNanosecondsPerSecond + time.nanoseconds; }

tTimescaleTime toTimescaleTime(const tJZTimeAbsolute& time, tEpoch epoch, tStatus2& status);  // the nearest nanosecond; before the epoch: -50175
tJZTimeAbsolute toAbsoluteTime(tTimescaleTime time, tEpoch epoch);
// The first tick that is not earlier. The nanoseconds may exceed a second. A period of 0: -50150.
u64 countTicks(tTimescaleTime time, u32 tickPeriod, tStatus2& status);

u64 ceilToNanoseconds(f64 seconds);
// Delta-sigma filters need `settling` ns between their sync pulse and the start; else -209841.
void checkSettlingTime(const tJZTimeAbsolute& pulse, const tJZTimeAbsolute& start, u64 settling, tStatus2& status);
}
