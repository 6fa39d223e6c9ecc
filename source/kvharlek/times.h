#pragma once
#include "kvgufu/clock.h"

namespace nKVHARLEK_1_0 {
__extension__ using i128 = __int128;
__extension__ using u128 = unsigned __int128;

class tFixed64x64 : public tJZTimeAbsolute {  // signed 64.64 fixed point; a count stands in the whole part
 public:
  constexpr tFixed64x64() = default;
  constexpr tFixed64x64(const tJZTimeAbsolute& time) : tJZTimeAbsolute(time) {}
  constexpr explicit tFixed64x64(i64 whole, u64 fraction = 0) : tJZTimeAbsolute{fraction, whole} {}
  constexpr explicit tFixed64x64(i128 bits) : tJZTimeAbsolute{static_cast<u64>(bits), static_cast<i64>(bits >> 64)} {}
  constexpr i128 getBits() const { return static_cast<i128>(static_cast<u128>(static_cast<i128>(seconds)) << 64 | fraction); }

  tFixed64x64 shiftRight(i32 bits) const { return shiftRightWithFill(bits, true); }    // negative: to the left
  tFixed64x64 shiftRightWithFill(i32 bits, bool isArithmetic) const;                   // false: zeros come in
  tFixed64x64& operator*=(const tFixed64x64& factor);                                  // half a unit rounds away from zero; drops high bits
  bool multiply(const tFixed64x64& factor);                                            // the same; false when bits were lost
  static tFixed64x64 divide(const tFixed64x64& dividend, const tFixed64x64& divisor);  // truncates toward zero; by zero gives 0
};

enum tTimeUnit : u32 {
  kAttoseconds = 0x36CAD7B7,
  kFemtoseconds = 0x36CAD7BA,
  kPicoseconds = 0x36CAD7BD,
  kNanoseconds = 0x36CAD7C0,
  kHundredNanoseconds = 0x36CAD7C2,
  kMicroseconds = 0x36CAD7C3,
  kMilliseconds = 0x36CAD7C6,
  kSeconds = 0x36CAD7C9,
  kMinutes = 0x36CAD7CB,
  kHours = 0x36CAD7CD,
  kDays = 0x36CAD7CF
};
enum tRoundingMode : i32 { kToNearestEven = 1, kTowardZero, kUpward, kDownward };
enum tTimeDirection : i32 { kToReference = 1, kFromReference };  // a count to seconds, a time of an epoch to one since 1904; and back
enum tEpoch : u32 { kSinceYear1 = 1, kSince1601 = 1601, kSince1904 = 1904, kSince1970 = 1970 };

// These run whatever the status holds, and keep an error that it has.
void roundFixed64x64ToInteger(tRoundingMode mode, const tFixed64x64& upperBound, const tFixed64x64& lowerBound, tFixed64x64& value, i32& status);
void convertFixed64x64TimeUnit(tTimeDirection direction, tTimeUnit unit, tFixed64x64& value, i32& status);
i64 convertFixed64x64ToCount(tFixed64x64 time, tTimeUnit unit, tRoundingMode mode, i32* status = nullptr);
void convertTimeEpoch(tTimeDirection direction, tEpoch epoch, tFixed64x64& time, i32& status);
tFixed64x64 makeTimeFromNanoseconds(i32 nanoseconds);  // a duration
tFixed64x64 makeAbsoluteTimeFromCount(i64 count, tEpoch epoch, tTimeUnit unit, i32* status = nullptr);
i64 convertAbsoluteTimeToEpochTicks(tFixed64x64 time, tEpoch epoch, tTimeUnit unit, tRoundingMode mode, i32* status = nullptr);

tJZTimeAbsolute fromNanoseconds(u64 nanoseconds, tEpoch epoch);
// The first tick that is not earlier than the time; before the epoch, or beyond 64 bits: -50175.
u64 toTicks(const tJZTimeAbsolute& time, tEpoch epoch, u64 nanosecondsPerTick, i32& status);
}
