/*
 * Creates the initializers of counters and of the frequency output by class name and runs them on
 * a small set of attributes, with no device or task behind them. Each test calls the initializing
 * methods first, checks that the status is still 0, and then compares the coerced values. The
 * counter test runs the same calls on two classes and expects them to differ just where time and
 * synchronization are concerned.
 */
#include <gtest/gtest.h>
#include "../../../codegen/kvovr/kvzebx/initializerFor/tTestAttributes.h"
#include "kvqrt5x/counterInitializers.h"

using namespace nKVHARLEK_1_0;
using namespace nKVQRT5X100;
using nKVVIQ200::findAttribute;

namespace {
// The status is dropped, so a class that can't be created shows up as a null pointer; callers must
// test the result before using it.
template <class T>
std::unique_ptr<T> create(const char* name) {
  tStatus2 status;
  return std::unique_ptr<T>(nKVVUX100::newInstanceAs<T>(tNString("nKVOVX100::") + name, status));
}
}

TEST(counterInitializers, knowOfTimeOnlyInTheirMerrowForm) {
  for (const bool isMerrow : {false, true}) {
    const auto initializer = create<iCounterLEQInitializer>(isMerrow ? "tMerrowCounterLEQInitializer" : "tTessikCounterLEQInitializer");
    ASSERT_TRUE(initializer);
    tTestAttributes expert(kSyncUnlockBehavior, kArmStartType, kCountInput.terminal, kPulseTimeTerminal);
    tStatus2 status;
    initializer->initializeChannelAttributes(nullptr, nullptr, expert, status);
    initializer->initializeTimingAttributes(nullptr, expert, status);
    // The counter's number goes into the terminal's name: 7 here gives _Ctr7A, and 2 in the next
    // call gives _Ctr2Z.
    initializer->initializeEventCountingAttributes(7, nKVQRT5R100::kDeviceTimingEngine, expert, status);
    initializer->initializeInputPulseAttributes(2, 2, nKVQRT5R100::kDeviceTimingEngine, expert, status);
    ASSERT_EQ(status, 0);
    EXPECT_EQ(findAttribute(expert, kSyncUnlockBehavior, status)->getCoercedValue(), isMerrow ? kMonitorSync : 0);
    EXPECT_EQ(findAttribute(expert, kCountInput.terminal, status)->getCoercedValue(), u"_Ctr7A");
    EXPECT_EQ(findAttribute(expert, kPulseTimeTerminal, status)->getCoercedValue(), u"_Ctr2Z");
    // Start by time is refused when it is set, not at a later verify, if the initializer did not
    // allow that value.
    findAttribute(expert, kArmStartType, status)->setValue(nKVVIQ200::kStateUser, kTime, status);
    EXPECT_EQ(status, isMerrow ? 0 : -200077);
  }
}

TEST(counterInitializers, giveTheFrequencyOutputItsTerminalAndEitherTiming) {
  const auto initializer = create<iFREQOUTLEQInitializer>("tQRT5FREQOUT_LEQInitializer");
  ASSERT_TRUE(initializer);
  // The output is unclocked in both rounds; the flag decides whether the reference timebase gets
  // the source None.
  for (const u8 hasTiming : {0, 1}) {
    const tFrequencyOutputTiming timing{hasTiming};
    const tFrequencyOutput output{"FrequencyOutput", &timing};
    tTestAttributes expert(kPulseOutputTerminal, kSampleTimingType, kReferenceTimebaseSource);
    tStatus2 status;
    initializer->initializeDeviceAttributes(nullptr, expert, status);
    initializer->initializeChannelAttributes(&output, expert, status);
    initializer->initializeTimingAttributes(&output, expert, status);
    ASSERT_EQ(status, 0);
    EXPECT_EQ(findAttribute(expert, kPulseOutputTerminal, status)->getCoercedValue(), u"FrequencyOutput");
    EXPECT_EQ(findAttribute(expert, kSampleTimingType, status)->getCoercedValue(), kUnclocked);
    EXPECT_EQ(findAttribute(expert, kReferenceTimebaseSource, status)->getCoercedValue(), hasTiming ? u"None" : u"");
    // A missing output must end in an error status and not in a crash. This comes last because it
    // spoils the status.
    initializer->initializeTimingAttributes(nullptr, expert, status);
    EXPECT_EQ(status, kStatusNullReference);
  }
}
