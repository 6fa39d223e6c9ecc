/*
 * Doubles are turned into integers, compared with a tolerance, scaled, rounded to a timebase and
 * averaged, with the edges of the types, NaN and infinity among the inputs. The f64k tests deal
 * with numbers that may be unknown: these pass through arithmetic and ranges without a word and
 * show as 0.0 with an error once a value is asked for. There the status has to be looked at
 * together with the result.
 */
#include "numbers.h"
#include "f64k.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

TEST(numbers, takesEveryDoubleIntoAnInteger) {
  constexpr f64 kNaN = std::numeric_limits<f64>::quiet_NaN(), kInfinity = std::numeric_limits<f64>::infinity();
  // saturateTo drops the fraction and stops at the limits of the type: -1.9 gives -1, and 0x1p64,
  // one more than the largest u64, gives that largest value. NaN gives 0.
  EXPECT_EQ(saturateTo<u32>(-1.5), 0u);
  EXPECT_EQ(saturateTo<u32>(4294967295.9), 4294967295u);
  EXPECT_EQ(saturateTo<i32>(-kInfinity), std::numeric_limits<i32>::min());
  EXPECT_EQ(saturateTo<u64>(0x1p64), std::numeric_limits<u64>::max());
  EXPECT_EQ(saturateTo<i64>(-1.9), -1);
  EXPECT_EQ(saturateTo<i16>(kNaN), 0);
  // truncateTo keeps the low bits instead: 258 is 256 + 2 and leaves 2 in a u8, and -1 leaves
  // 0xFFFF in a u16. NaN and infinity give 0.
  EXPECT_EQ(truncateTo<u8>(258.9), 2);
  EXPECT_EQ(truncateTo<u16>(-1.5), 0xFFFF);
  // Doubles from 2^64 on are 4096 apart, so this sum is exact.
  EXPECT_EQ(truncateTo<u64>(0x1p64 + 4096), 4096u);
  EXPECT_EQ(truncateTo<u32>(kNaN), 0u);
  EXPECT_EQ(truncateTo<u32>(-kInfinity), 0u);
}

TEST(numbers, roundsToU32) {
  // Halves go up, and results outside the range of u32 stop at its ends. Near 3 the tolerant forms
  // forgive 5e-8 but not 2e-7, so 3.00000005 stays 3 while 3.0000002 goes up to 4.
  const struct {
    u32 (*round)(f64);
    f64 value;
    u32 result;
  } kCases[] = {{roundToU32, -0.4, 0},
                {roundToU32, 2.5, 3},
                {roundToU32, 4294967295.6, ~0u},
                {ceilToU32, 2.1, 3},
                {ceilToU32, -5.0, 0},
                {floorToU32, 2.9, 2},
                {ceilToU32Tolerant, 3.00000005, 3},
                {ceilToU32Tolerant, 3.0000002, 4},
                {floorToU32Tolerant, 2.99999995, 3},
                {floorToU32Tolerant, 2.9999998, 2},
                {roundToU32, std::numeric_limits<f64>::quiet_NaN(), 0}};
  for (const auto& one : kCases) EXPECT_EQ(one.round(one.value), one.result) << one.value;
  EXPECT_EQ(ceilToU32WithTolerance({3.05, 0.1}), 3u);
  EXPECT_EQ(floorToU32WithTolerance({2.95, 0.1}), 3u);
}

TEST(numbers, comparesWithTheSmallerTolerance) {
  // The values differ by 5e-7, which lies within even the smaller tolerance of 1e-6.
  EXPECT_TRUE((tTolerantF64{1.0, 1e-6} == tTolerantF64{1.0000005, 1e-3}));
  const tTolerantF64 one{1.0, 0.5}, more{1.5, 0.5};  // a difference equal to the tolerance counts
  EXPECT_TRUE(one != more && one < more && more > one && one <= more && !(one >= more));
  EXPECT_TRUE(1.0 != more && more > 1.0 && 1.0 < more && more >= 1.0);
  // A plain number is compared by the tolerance of the other side: 1.2 and 0.9 both lie within 0.5
  // of 1.0, so they count as equal to it.
  EXPECT_TRUE(1.2 == one && !(1.2 > one) && one >= 1.2 && one <= 0.9);
  const tTolerantF64 none{std::numeric_limits<f64>::quiet_NaN(), 1.0};
  EXPECT_FALSE(none == 1.0 || none < 1.0 || none > 1.0 || none <= 1.0 || none >= 1.0);
}

TEST(numbers, scalesCalibrationConstants) {
  // The third field turns the sign: 100 * 10^-3 becomes -0.1.
  EXPECT_EQ((tScaledConstant{100, -3, true}.toF64()), -0.1);
  EXPECT_EQ((tScaledConstant{-25, 3}.toF64()), -25000.0);
  EXPECT_EQ((tScaledConstant{7}.toF64()), 7.0);
}

TEST(numbers, roundsAnIntervalUpToTheTimebase) {
  f64 interval = 1.2e-6;
  // 1.2e-6 is 1.2 periods of 1e6 and goes up to 2, which makes 2e-6; the result is the rate, 1 /
  // 2e-6 = 500000.
  EXPECT_DOUBLE_EQ(roundUpIntervalToTimebase(0, 0, interval, 1e6, 1e9), 500000.0);
  EXPECT_DOUBLE_EQ(interval, 2e-6);
  interval = 1.2e-6;
  // 1 / 1.5e-6 would be about 666667, but the result is held at the last argument, and interval
  // isn't stretched to match.
  EXPECT_DOUBLE_EQ(roundUpIntervalToTimebase(0.5e-6, 0.5e-6, interval, 1e6, 400000), 400000.0);
  EXPECT_DOUBLE_EQ(interval, 1.5e-6);
}

TEST(numbers, averagesEverySecondSample) {
  const i16 samples[] = {-3, 100, 6, 100, 0, 100};
  tStatus2 status;
  // A stride of 2 takes -3, 6 and 0, so the mean is 3 / 3 = 1.
  EXPECT_EQ(meanOfStrided(samples, 3, 2, status), 1.0);
  EXPECT_EQ(meanOfStrided(samples, 0, 2, status), 0.0);
  status.setCode(-1, "test");
  EXPECT_EQ(meanOfStrided(samples, 3, 2, status), 0.0);
}

TEST(f64k, tellsWhatIsNotKnown) {
  tStatus2 status;
  EXPECT_EQ((f64k(3) * f64k(2)).getValue(status), 6.0);
  EXPECT_EQ((f64k(3) / f64k()).getValue(status), 0.0);
  EXPECT_EQ(status, -213706);
  EXPECT_STREQ(status.getSourceFile(), "source/kvzebx/f64k");
  // Even a known number reads as 0.0 while the status holds an error.
  EXPECT_EQ(f64k(3).getValue(status), 0.0);

  status.clear();
  const tRange<f64k> volts{0, 10}, codes{100, 200}, open{1, {}};
  // 5 is halfway from 0 to 10 and maps to 100 + 0.5 * 100 = 150. The maximum of open is unknown,
  // so the mapping onto it below fails.
  EXPECT_EQ(mapValueBetweenRanges(5, volts, codes, status), 150.0);
  EXPECT_EQ(codes.getWidth(status), 100.0);
  EXPECT_TRUE((tRange<f64k>{2, 1}.isEmpty(status)));
  EXPECT_EQ(status, 0);
  EXPECT_EQ(mapValueBetweenRanges(5, volts, open, status), 0.0);
  EXPECT_EQ(status, -213706);
}

TEST(f64k, takesARangeFromScaledDecimals) {
  tStatus2 status;
  const tScaledDecimalRange range{{-250, -3}, {5, 3}};
  tRange<f64k> result;
  result.assignFromScaledDecimalRange(&range, status);
  EXPECT_EQ(result.getMinimum(status), -0.25);
  EXPECT_EQ(result.getMaximum(status), 5000.0);
  result.assignFromScaledDecimalRange(nullptr, status);
  EXPECT_EQ(status, kStatusNullReference);
}
