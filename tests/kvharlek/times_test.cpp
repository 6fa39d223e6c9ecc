#include "times.h"
#include <gtest/gtest.h>
#include <algorithm>
#include <limits>

using namespace ::nKVHARLEK_1_0;

constexpr u64 kHalf = u64{1} << 63;
const tFixed64x64 kLargest(std::numeric_limits<i64>::max()), kSmallest(std::numeric_limits<i64>::min());
static tFixed64x64 half(i64 whole) { return tFixed64x64(whole, kHalf); }

TEST(tFixed64x64, shiftsBothWaysByAnyCount) {
  const tFixed64x64 one(i64{1}), minusOne(i64{-1});
  EXPECT_EQ(one.shiftRight(1), half(0));
  EXPECT_EQ(one.shiftRight(-3), tFixed64x64(i64{8}));
  EXPECT_EQ(one.shiftRight(-200), tFixed64x64());
  EXPECT_EQ(minusOne.shiftRight(200), tFixed64x64(-1, ~u64{0}));
  EXPECT_EQ(minusOne.shiftRight(1), half(-1));
  EXPECT_EQ(minusOne.shiftRightWithFill(64, false), tFixed64x64(0, ~u64{0}));
}

TEST(tFixed64x64, multipliesAndDivides) {
  tFixed64x64 product = half(0);
  product *= half(0);
  EXPECT_EQ(product, tFixed64x64(0, kHalf / 2));
  product = tFixed64x64(0, 1);
  product *= half(0);  // half a unit rounds away from zero
  EXPECT_EQ(product, tFixed64x64(0, 1));
  product = half(-2);  // -1.5
  product *= half(2);
  EXPECT_EQ(product, tFixed64x64(-4, kHalf / 2));  // -3.75
  EXPECT_EQ(tFixed64x64::divide(tFixed64x64(i64{-7}), tFixed64x64(i64{2})), half(-4));
  EXPECT_EQ(tFixed64x64::divide(tFixed64x64(i64{1}), tFixed64x64(i64{3})), tFixed64x64(0, 0x5555555555555555));
  EXPECT_EQ(tFixed64x64::divide(tFixed64x64(i64{1}), tFixed64x64()), tFixed64x64());
}

TEST(times, roundsInEachMode) {
  const struct {
    tFixed64x64 value;
    i64 nearest, towardZero, upward, downward;
  } kCases[] = {{half(2), 2, 2, 3, 2},
                {half(3), 4, 3, 4, 3},
                {half(-3), -2, -2, -2, -3},
                {tFixed64x64(-1, kHalf + kHalf / 2), 0, 0, 0, -1},  // -0.25
                {tFixed64x64(i64{5}), 5, 5, 5, 5}};
  for (const auto& one : kCases) {
    const i64 expected[] = {one.nearest, one.towardZero, one.upward, one.downward};
    for (i32 mode = 1; mode <= 4; ++mode) {
      tFixed64x64 value = one.value;
      i32 status = 0;
      roundFixed64x64ToInteger(tRoundingMode(mode), kLargest, kSmallest, value, status);
      EXPECT_EQ(value, tFixed64x64(expected[mode - 1])) << one.value.seconds << " in mode " << mode;
      EXPECT_EQ(status, 0);
    }
  }
  i32 status = 0;
  tFixed64x64 value = half(7);
  roundFixed64x64ToInteger(kUpward, tFixed64x64(i64{7}), tFixed64x64(i64{0}), value, status);
  EXPECT_EQ(status, kStatusOverflow);
  EXPECT_EQ(value.seconds, 8);
  value = tFixed64x64(std::numeric_limits<i64>::max(), ~u64{0});
  roundFixed64x64ToInteger(kToNearestEven, value, kSmallest, value, status = 0);
  EXPECT_EQ(status, kStatusOverflow);
  roundFixed64x64ToInteger(tRoundingMode(5), kLargest, kSmallest, value, status = 0);
  EXPECT_EQ(status, kStatusNotSupportedValue);
}

TEST(times, convertsEachUnit) {
  const struct {
    u32 unit;
    i64 seconds, count;
  } kCases[] = {{0x36CAD7B7, 9, 9000000000000000000},
                {0x36CAD7BA, 1, 1000000000000000},
                {0x36CAD7BD, 1, 1000000000000},
                {0x36CAD7C0, -3, -3000000000},
                {0x36CAD7C2, 1, 10000000},
                {0x36CAD7C3, 1, 1000000},
                {0x36CAD7C6, 1, 1000},
                {0x36CAD7C9, 42, 42},
                {0x36CAD7CB, 120, 2},
                {0x36CAD7CD, 7200, 2},
                {0x36CAD7CF, 86400, 1}};
  for (const auto& one : kCases) {
    i32 status = 0;
    EXPECT_EQ(convertFixed64x64ToCount(tFixed64x64(one.seconds), tTimeUnit(one.unit), kToNearestEven, &status), one.count);
    tFixed64x64 value(one.count);
    convertFixed64x64TimeUnit(kToReference, tTimeUnit(one.unit), value, status);
    EXPECT_EQ(value, tFixed64x64(one.seconds)) << std::hex << one.unit;
    EXPECT_EQ(status, 0);
  }
  i32 status = 0;
  tFixed64x64 value(i64{90});
  convertFixed64x64TimeUnit(kFromReference, kMinutes, value, status);
  EXPECT_EQ(value, half(1));
  EXPECT_EQ(convertFixed64x64ToCount(half(1), kMilliseconds, kToNearestEven), 1500);
  for (u32 unit = 0x36CAD7B6; unit <= 0x36CAD7D0; ++unit) {
    const bool isKnown = std::any_of(std::begin(kCases), std::end(kCases), [&](const auto& one) { return one.unit == unit; });
    convertFixed64x64TimeUnit(kFromReference, tTimeUnit(unit), value = half(0), status = 0);
    EXPECT_EQ(status, isKnown ? 0 : i32{kStatusNotSupportedValue}) << std::hex << unit;
  }
}

TEST(times, tellsOfEveryLostBit) {
  for (const i64 seconds : {10, 20, 100, -10, -20}) {
    i32 status = 0;
    convertFixed64x64ToCount(tFixed64x64(seconds), kAttoseconds, kTowardZero, &status);
    EXPECT_EQ(status, kStatusOverflow) << seconds;
  }
  i32 status = 200000;
  tFixed64x64 time = kLargest;
  convertTimeEpoch(kFromReference, kSinceYear1, time, status);
  EXPECT_EQ(status, kStatusOverflow);
  EXPECT_LT(time.seconds, 0);
}

TEST(times, countsFromEachEpoch) {
  const struct {
    tEpoch epoch;
    i64 seconds;
  } kCases[] = {{kSinceYear1, -60052752000}, {kSince1601, -9561628800}, {kSince1904, 0}, {kSince1970, 2082844800}};
  for (const auto& one : kCases) {
    i32 status = 0;
    EXPECT_EQ(makeAbsoluteTimeFromCount(0, one.epoch, kSeconds, &status), tFixed64x64(one.seconds));
    EXPECT_EQ(convertAbsoluteTimeToEpochTicks(tFixed64x64(one.seconds + 5), one.epoch, kSeconds, kTowardZero, &status), 5);
    EXPECT_EQ(fromNanoseconds(1500000000, one.epoch), half(one.seconds + 1));
    EXPECT_EQ(status, 0);
  }
  i32 status = -200000;
  tFixed64x64 time(i64{1});
  convertTimeEpoch(kToReference, tEpoch(2000), time, status);
  EXPECT_EQ(status, -200000);
  EXPECT_EQ(convertAbsoluteTimeToEpochTicks(time, tEpoch(2000), kSeconds, kTowardZero, &(status = 0)), 1);
  EXPECT_EQ(status, kStatusNotSupportedValue);
  EXPECT_EQ(makeTimeFromNanoseconds(-1500000000), half(-2));
}

TEST(times, findsTheTickThatIsNotEarlier) {
  i32 status = 0;
  constexpr u64 kDay = 1700000000;  // s since 1970
  const auto after = [](u64 nanoseconds) { return fromNanoseconds(kDay * 1000000000 + nanoseconds, kSince1970); };
  EXPECT_EQ(toTicks(after(0), kSince1970, 25, status), kDay * 40000000);
  EXPECT_EQ(toTicks(after(30), kSince1970, 25, status), kDay * 40000000 + 2);
  EXPECT_EQ(toTicks(after(999999999), kSince1970, 1, status), kDay * 1000000000 + 999999999);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(toTicks(tJZTimeAbsolute{0, 5}, kSince1970, 25, status), 0u);
  EXPECT_EQ(status, kStatusOverflow);
  EXPECT_EQ(toTicks(after(0), kSince1970, 0, status = 0), 0u);
  EXPECT_EQ(status, kStatusUnexpected);
  toTicks(kLargest, kSince1904, 1, status = 0);
  EXPECT_EQ(status, kStatusOverflow);
}
