/*
 * Tests the choice of a timebase for a product. keepDivisible() narrows the candidates to those
 * that reach a rate with a divisor in the given range, and getHighest() picks from what is left.
 * choose() weighs the rate and the terminal set by a user against each other and reports a
 * conflict when they don't agree. Each chooser is made with rules for tolerance, report form and
 * knowledge of other devices.
 */
#include "tTimebaseChooser.h"
#include <gtest/gtest.h>
#include "errorCodes.h"
#include "owned.h"
#include "tTestWorld.h"

namespace nKVHARLEK_1_0 {
namespace {
struct tTimebaseChooserTest : testing::Test {
  // Rate in MHz and terminal as the user sets them; 0 and null: not set.
  tTimebaseChoice choose(f64 rate, const char16_t* source) {
    tAttribute<f64> rateAttribute(kSampleTimebaseRate);
    tAttribute<tCIWString> sourceAttribute(kSampleTimebaseSource);
    // The defaults go in first, so an attribute that a row leaves out has a value, but none set by
    // the user.
    rateAttribute.setAllValues(80e6, status);
    sourceAttribute.setAllValues(u"80MHzTimebase", status);
    if (rate != 0) rateAttribute.setValue(1, rate * 1e6, status);
    // An empty name is set all the same; just null leaves the default.
    if (source) sourceAttribute.setValue(1, source, status);
    return timebases.choose(rateAttribute, sourceAttribute, status);
  }
  tStatus2 status;
  nHostTest::tTestWorld world{0x7945, {0x7944}};
  const tTerminals terminals = openTerminals(&world.task, status);
  tTimebaseChooser make(const tTimebaseRules& rules = {}) { return {*findProductDescriptor(0x7945, status), *terminals, world.chassis, rules}; }
  // Must stay last, since make() uses the status, the world and the terminals above.
  tTimebaseChooser timebases = make();
};

TEST_F(tTimebaseChooserTest, keepsWhatCanBeDividedToTheRate) {
  const struct {
    // Rate, smallest and largest divisor, expected timebase. For 2 MHz, 80 MHz would need 40,
    // above 16, while 20 MHz needs 10. For 30 MHz, 80 MHz gives no whole divisor, yet it remains
    // the answer: the choice doesn't run empty.
    f64 rate, minimum, maximum, highest;
  } rows[] = {{1000, 2, 4294967295.0, 80e6}, {30e6, 2, 4294967295.0, 80e6}, {5e6, 2, 16, 80e6}, {2e6, 2, 16, 20e6},
              {100e6, 1, 10, 80e6},          {0.001, 1, 1000, 100e3},       {10e6, 2, 2, 20e6}, {1e6, 2, 16, 80e6}};
  for (const auto& row : rows) {
    timebases.reset();
    timebases.keepDivisible(row.rate, row.minimum, row.maximum);
    EXPECT_EQ(timebases.getHighest().rate, row.highest) << row.rate;
  }
  for (const auto& [tolerance, highest] : {std::pair(0.0, 20e6), {kRateTolerance, 80e6}}) {
    timebases = make({.tolerance = tolerance});
    // 80e6 * 53.6872 is 4294976000, just above the largest divisor, so 80 MHz fits with the
    // tolerance alone. 20 MHz needs a quarter of that and fits without it.
    timebases.keepDivisible(1 / 53.6872, 2, 4294967295.0);
    EXPECT_EQ(timebases.getHighest().rate, highest);
  }
  timebases.reset();
  timebases.keepDivisible(f64k(), 1, 1);
  EXPECT_EQ(timebases.getHighest().rate, 80e6);
  timebases.keepDivisible(2e6, 2, 16);
  // This request would suit 80 MHz, which the line before removed; reset() would be needed to get
  // it back.
  timebases.keepDivisible(80e6, 1, 1);  // what has gone doesn't come back
  EXPECT_EQ(timebases.getHighest().terminal, u"20MHzTimebase");
}

TEST_F(tTimebaseChooserTest, takesWhatTheUserSet) {
  const struct {
    f64 rate;
    const char16_t* source;
    // Empty where neither the user nor the terminal tells the rate, as with PFI3 alone.
    std::optional<f64> chosenRate;
    const char16_t* chosen;
  } rows[] = {{0, nullptr, 80e6, u"80MHzTimebase"},
              {20, nullptr, 20e6, u"20MHzTimebase"},
              {20, u"OnboardClock", 20e6, u"20MHzTimebase"},
              {0, u"/Dev1/100kHzTimebase", 100e3, u"/Dev1/100kHzTimebase"},
              {0, u"12.8MHzTimebase", 12.8e6, u"12.8MHzTimebase"},
              {12.8, u"", 12.8e6, u"12.8MHzTimebase"},
              {0, u"/Dev1Bank1/12.8mhztimebase", 12.8e6, u"/Dev1Bank1/12.8MHzTimebase"},
              {0, u"/Dev1Bank1/20MHzTimebase", std::nullopt, u"/Dev1Bank1/20MHzTimebase"},
              {0, u"PFI3", std::nullopt, u"PFI3"},
              {7, u"PFI3", 7e6, u"PFI3"}};
  timebases = make({.knowsOtherDevices = true});
  for (const auto& row : rows) {
    const tTimebaseChoice choice = choose(row.rate, row.source);
    EXPECT_EQ(choice.terminal, row.chosen);
    EXPECT_EQ(choice.rate, row.chosenRate);
  }
  EXPECT_EQ(status, 0);
  // No timebase has 15 MHz.
  choose(15, nullptr);
  EXPECT_EQ(status, kErrorTimebaseConflict);
  EXPECT_TRUE(status.getDescription()->hasReportItem(kUsageListedProperty));
  for (const char16_t* source : {u"100kHzTimebase", u"/Dev1Bank1/12.8MHzTimebase"}) {
    // An error left from the round before would hide the outcome of this one.
    status.clear();
    choose(80, source);
    EXPECT_EQ(status, kErrorTimebaseConflict);
  }
  status.clear();
  timebases = make();
  // Without knowsOtherDevices the same terminal that gave 12.8 MHz above has no known rate.
  EXPECT_FALSE(choose(0, u"/Dev1Bank1/12.8MHzTimebase").rate);
}

TEST_F(tTimebaseChooserTest, reportsAConflictInTheFormOfItsUser) {
  // The conflict is the same in both rows. Rate and source each add a pair of items, so each form
  // repeats its pair, the first with a newline between.
  const std::pair<tConflictReport, std::vector<u32>> kForms[] = {{tConflictReport::kListedValues, {166, 83, kUsageNewline, 166, 83}},
                                                                 {tConflictReport::kConflictingAttributes, {43, 25, 43, 25}}};
  for (const auto& [report, expected] : kForms) {
    status.clear();
    timebases = make({.report = report});
    choose(80, u"100kHzTimebase");
    std::vector<u32> usages;
    for (u32 i = 0; i < status.getDescription()->getReportItemCount(); ++i) usages.push_back(status.getDescription()->getReportItemUsage(i));
    EXPECT_EQ(usages, expected);
  }
}
}
}
