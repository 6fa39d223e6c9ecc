#include "times.h"
#include "numbers.h"
#include <limits>

namespace nKVHARLEK_1_0 {
constexpr i128 kOne = i128{1} << 64;

static u128 magnitudeOf(i128 value) { return value < 0 ? -static_cast<u128>(value) : static_cast<u128>(value); }
static tFixed64x64 withSign(u128 magnitude, bool isNegative) { return tFixed64x64(static_cast<i128>(isNegative ? -magnitude : magnitude)); }

tFixed64x64 tFixed64x64::shiftRightWithFill(i32 bits, bool isArithmetic) const {
  const i128 value = getBits();
  const i128 fill = isArithmetic && value < 0 ? -1 : 0;
  if (bits < -127) return {};
  if (bits >= 128) return tFixed64x64(fill);
  if (bits <= 0) return tFixed64x64(static_cast<i128>(static_cast<u128>(value) << -bits));
  return tFixed64x64(static_cast<i128>(static_cast<u128>(value) >> bits | static_cast<u128>(fill) << (128 - bits)));
}

bool tFixed64x64::multiply(const tFixed64x64& factor) {
  const bool isNegative = (getBits() < 0) != (factor.getBits() < 0);
  const u128 a = magnitudeOf(getBits()), b = magnitudeOf(factor.getBits());
  const u64 aLow = static_cast<u64>(a), aHigh = static_cast<u64>(a >> 64), bLow = static_cast<u64>(b), bHigh = static_cast<u64>(b >> 64);
  const u128 lowest = u128{aLow} * bLow, cross1 = u128{aLow} * bHigh, cross2 = u128{aHigh} * bLow;
  const u128 middle = (lowest >> 64) + static_cast<u64>(cross1) + static_cast<u64>(cross2);  // worth 2^64 of the product's lowest bit
  const u128 high = u128{aHigh} * bHigh + (cross1 >> 64) + (cross2 >> 64) + (middle >> 64);
  const u128 truncated = high << 64 | static_cast<u64>(middle), rounded = truncated + (static_cast<u64>(lowest) >> 63);
  *this = withSign(rounded, isNegative);
  const u128 largest = (u128{1} << 127) - !isNegative;
  return high >> 64 == 0 && truncated <= largest && rounded <= largest;
}

tFixed64x64& tFixed64x64::operator*=(const tFixed64x64& factor) {
  multiply(factor);
  return *this;
}

static u128 divideUnsigned(u128 dividend, u128 divisor) {  // the quotient's whole part, then its fraction bit by bit
  u128 quotient = dividend / divisor, rest = dividend % divisor;
  for (int i = 0; i < 64; ++i) {
    const bool carry = rest >> 127;
    rest <<= 1;
    quotient <<= 1;
    if (!carry && rest < divisor) continue;
    rest -= divisor;
    quotient |= 1;
  }
  return quotient;
}

tFixed64x64 tFixed64x64::divide(const tFixed64x64& dividend, const tFixed64x64& divisor) {
  if (divisor.getBits() == 0) return {};
  return withSign(divideUnsigned(magnitudeOf(dividend.getBits()), magnitudeOf(divisor.getBits())),
                  (dividend.getBits() < 0) != (divisor.getBits() < 0));
}

void roundFixed64x64ToInteger(tRoundingMode mode, const tFixed64x64& upperBound, const tFixed64x64& lowerBound, tFixed64x64& value, i32& status) {
  const i128 original = value.getBits();
  const u128 magnitude = magnitudeOf(original);
  const u64 removed = static_cast<u64>(magnitude);
  u128 rounded = magnitude - removed;
  constexpr u64 kHalf = u64{1} << 63;
  switch (mode) {
    case kToNearestEven:
      if (removed > kHalf || (removed == kHalf && (rounded >> 64 & 1))) rounded += kOne;
      break;
    case kTowardZero:
      break;
    case kUpward:
      if (removed > 0 && original > 0) rounded += kOne;
      break;
    case kDownward:
      if (removed > 0 && original < 0) rounded += kOne;
      break;
    default:
      mergeStatus(status, kStatusNotSupportedValue);
  }
  value = withSign(rounded, original < 0);
  const bool hasOverflowed = rounded != 0 && (value.getBits() < 0) != (original < 0);
  if (hasOverflowed || value > upperBound || value < lowerBound) mergeStatus(status, kStatusOverflow);
}

struct tUnitRow {
  tTimeUnit unit;
  i64 factor;
  bool isPerSecond;  // else seconds for each
};
// clang-format off
constexpr tUnitRow kUnits[] = {
    {kAttoseconds,        1000000000000000000, true},
    {kFemtoseconds,       1000000000000000,    true},
    {kPicoseconds,        1000000000000,       true},
    {kNanoseconds,        1000000000,          true},
    {kHundredNanoseconds, 10000000,            true},
    {kMicroseconds,       1000000,             true},
    {kMilliseconds,       1000,                true},
    {kSeconds,            1,                   true},
    {kMinutes,            60,                  false},
    {kHours,              3600,                false},
    {kDays,               86400,               false}};
// clang-format on

void convertFixed64x64TimeUnit(tTimeDirection direction, tTimeUnit unit, tFixed64x64& value, i32& status) {
  for (const tUnitRow& row : kUnits) {
    if (row.unit != unit) continue;
    const tFixed64x64 factor(row.factor);
    if ((direction == kToReference) == row.isPerSecond)
      value = tFixed64x64::divide(value, factor);
    else if (!value.multiply(factor))
      mergeStatus(status, kStatusOverflow);
    return;
  }
  mergeStatus(status, kStatusNotSupportedValue);
}

i64 convertFixed64x64ToCount(tFixed64x64 time, tTimeUnit unit, tRoundingMode mode, i32* status) {
  i32 own = 0;
  i32& used = status ? *status : own;
  convertFixed64x64TimeUnit(kFromReference, unit, time, used);
  roundFixed64x64ToInteger(mode, tFixed64x64(std::numeric_limits<i64>::max()), tFixed64x64(std::numeric_limits<i64>::min()), time, used);
  return time.seconds;
}

struct tEpochRow {
  tEpoch epoch;
  i64 offset;  // seconds until 1904
};
constexpr tEpochRow kEpochs[] = {{kSinceYear1, 60052752000}, {kSince1601, 9561628800}, {kSince1904, 0}, {kSince1970, -kSecondsFrom1904To1970}};

void convertTimeEpoch(tTimeDirection direction, tEpoch epoch, tFixed64x64& time, i32& status) {
  for (const tEpochRow& row : kEpochs) {
    if (row.epoch != epoch) continue;
    if (__builtin_add_overflow(time.seconds, direction == kToReference ? -row.offset : row.offset, &time.seconds))
      mergeStatus(status, kStatusOverflow);
    return;
  }
  mergeStatus(status, kStatusNotSupportedValue);
}

tFixed64x64 makeTimeFromNanoseconds(i32 nanoseconds) {
  return tFixed64x64::divide(tFixed64x64(i64{nanoseconds}), tFixed64x64(i64{kNanosecondsPerSecond}));
}

tFixed64x64 makeAbsoluteTimeFromCount(i64 count, tEpoch epoch, tTimeUnit unit, i32* status) {
  i32 own = 0;
  i32& used = status ? *status : own;
  tFixed64x64 time(count);
  convertFixed64x64TimeUnit(kToReference, unit, time, used);
  convertTimeEpoch(kToReference, epoch, time, used);
  return time;
}

i64 convertAbsoluteTimeToEpochTicks(tFixed64x64 time, tEpoch epoch, tTimeUnit unit, tRoundingMode mode, i32* status) {
  i32 own = 0;
  i32& used = status ? *status : own;
  convertTimeEpoch(kFromReference, epoch, time, used);
  return convertFixed64x64ToCount(time, unit, mode, &used);
}

tJZTimeAbsolute fromNanoseconds(u64 nanoseconds, tEpoch epoch) {
  i32 neverOverflows = 0;
  tFixed64x64 time(static_cast<i64>(nanoseconds / kNanosecondsPerSecond),
                   static_cast<u64>((u128{nanoseconds % kNanosecondsPerSecond} << 64) / kNanosecondsPerSecond));
  convertTimeEpoch(kToReference, epoch, time, neverOverflows);
  return time;
}

u64 toTicks(const tJZTimeAbsolute& time, tEpoch epoch, u64 nanosecondsPerTick, i32& status) {
  if (status < 0) return 0;
  tFixed64x64 sinceEpoch = time;
  convertTimeEpoch(kFromReference, epoch, sinceEpoch, status);
  if (nanosecondsPerTick == 0) mergeStatus(status, kStatusUnexpected);
  if (sinceEpoch.seconds < 0) mergeStatus(status, kStatusOverflow);
  if (status < 0) return 0;
  const i64 withinSecond = convertFixed64x64ToCount(tFixed64x64(i64{0}, time.fraction), kNanoseconds, kToNearestEven);
  const u128 nanoseconds = static_cast<u128>(sinceEpoch.seconds) * kNanosecondsPerSecond + static_cast<u64>(withinSecond);
  const u128 ticks = (nanoseconds + nanosecondsPerTick - 1) / nanosecondsPerTick;
  if (ticks <= std::numeric_limits<u64>::max()) return static_cast<u64>(ticks);
  mergeStatus(status, kStatusOverflow);
  return 0;
}
}
