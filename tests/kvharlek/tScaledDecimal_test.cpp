/*
 * Numbers made of a mantissa and a power of ten are aligned, compared and joined into ranges. Two
 * numbers are brought to one exponent, which can overflow, so such calls take a status. Ranges are
 * then ordered by how well requested limits fill them. The status is a plain i32 that the tests
 * set back to 0 before the next failure.
 */
#include "tScaledDecimal.h"
#include <gtest/gtest.h>
#include <algorithm>

using namespace ::nKVHARLEK_1_0;

TEST(tScaledDecimal, alignsExponentsWithoutOverflow) {
  i32 status = 0;
  // The smaller exponent wins: 2 becomes 2000 * 10^-3, and a stays as it is.
  tScaledDecimal a{5, -3}, b{2, 0};
  alignScaledDecimalExponents(a, b, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(b.mantissa, 2000);
  EXPECT_EQ(b.exponent, -3);

  // Going from 6 to -15 takes a factor of 10^21, more than 64 bits hold, so the call fails and
  // leaves mega unchanged.
  tScaledDecimal mega{3, 6}, femto{1, -15};
  alignScaledDecimalExponents(mega, femto, status);
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_EQ(mega.mantissa, 3);
  EXPECT_EQ(mega.exponent, 6);
}

TEST(tScaledDecimal, comparesWithinOneKind) {
  i32 status = 0;
  // 1 and 1000 * 10^-3 are the same number, but the quantity has to match as well, and so does the
  // kind given beside it.
  const tScaledDecimal volt{1, 0, kVoltageQuantity}, thousandMillivolt{1000, -3, kVoltageQuantity}, ampere{1, 0, kCurrentQuantity};
  EXPECT_TRUE(equalKindAndScaledDecimal({7, volt}, {7, thousandMillivolt}, status));
  EXPECT_FALSE(equalKindAndScaledDecimal({7, volt}, {8, volt}, status));
  EXPECT_FALSE(equalKindAndScaledDecimal({7, volt}, {7, ampere}, status));
  EXPECT_TRUE(tScaledDecimalRange::areEqual({{-2500, -3}, {2500, -3}}, {{-2500000, -6}, {2500000, -6}}, status));
  EXPECT_EQ(status, 0);
  EXPECT_EQ((tScaledDecimal{7, -3}.toF64()), 0.007);
  EXPECT_EQ((tScaledDecimal{7, 1}.toF64()), 7.0);
}

TEST(tScaledDecimalRange, putsTheRangeLastThatIsFilledBest) {
  const tScaledDecimalRange ten{{-10}, {10}}, two{{-2}, {2}}, positive{{0}, {5}}, amperes{{-1, 0, kCurrentQuantity}, {1, 0, kCurrentQuantity}};
  const tRequestedLimits limits{-1.0, 1.0, kVoltageQuantity};
  const tScaledDecimalRange* ranges[] = {&positive, &amperes, &ten, &two};
  // The limits span 2, which fills ten to 2 / 20 = 0.1 and two to 2 / 4 = 0.5, so two comes later.
  // The range in amperes has the wrong quantity and goes to the front.
  std::stable_sort(std::begin(ranges), std::end(ranges), [&](auto* a, auto* b) { return lessScaledDecimalRange(limits, a, b); });
  EXPECT_EQ(ranges[0], &amperes);
  EXPECT_EQ(ranges[1], &ten);
  EXPECT_EQ(ranges[2], &two);
  EXPECT_EQ(ranges[3], &positive);
  EXPECT_FALSE(lessScaledDecimalRange(limits, nullptr, &ten));
}

TEST(tScaledDecimalRange, includesWhatLiesNearItsLimits) {
  i32 status = 0;
  const tScaledDecimalRange range{{0}, {10}};
  // 5e-8 above the maximum still counts as inside, 2e-7 below the minimum doesn't.
  EXPECT_TRUE(range.contains(10.00000005, status));
  EXPECT_FALSE(range.contains(-0.0000002, status));
  EXPECT_DOUBLE_EQ(range.getFractionCovered(2, 7, kVoltageQuantity, status), 0.5);
  // Limits in the wrong order are an error, not a negative share; a range with its minimum above
  // its maximum fails likewise.
  EXPECT_EQ(range.getFractionCovered(7, 2, kVoltageQuantity, status), 0.0);
  EXPECT_EQ(status, kStatusUnexpected);
  status = 0;
  EXPECT_EQ((tScaledDecimalRange{{5}, {1}}.getWidth(status)), 0.0);
  EXPECT_EQ(status, kStatusUnexpected);
}
