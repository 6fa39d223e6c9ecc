#include <gtest/gtest.h>

#include "errorCodes.h"
#include "tProductDescriptor.h"
#include "tTestAttributes.h"

namespace {
using tKind = std::span<const tDefault> tAttributeDefaults::*;

i32 apply(u32 productNumber, tKind kind, iAttributeProvider& expert) {
  tProductDescriptor product;
  product.productNumber = productNumber;
  tStatus2 status;
  applyDefaults(product, kind, expert, status);
  return status;
}

TEST(productDefaults, differFromModuleToModule) {
  struct tModule {
    u32 productNumber;
    f64 highestRate, maximum, rangeHigh;
    i32 timingType, bridge, adcTiming;
    const char16_t* channel;
  };
  for (const tModule& module : {tModule{0x7940, 102432.77848911652, 0.078125, 0.078125, kOnDemand, kNoBridge, 16097, u""},
                                tModule{0x7942, 102400.0, 0.114, 0.038, kSampleClock, kFullBridge, 10195, u"_external_channel"},
                                tModule{0x7944, 102400.0, 10.0, 10.0, kSampleClock, kNoBridge, 10195, u"_external_channel"}}) {
    SCOPED_TRACE(module.productNumber);
    tTestAttributes timing(kSampleRate, kSampleTimingType, kTimingControllerSettingsID);
    ASSERT_EQ(apply(module.productNumber, &tAttributeDefaults::timingAI, timing), 0);
    EXPECT_EQ(timing[kSampleRate].getCoercedValue(), 1000.0);
    EXPECT_TRUE(timing.accepts(kSampleRate, module.highestRate));
    EXPECT_FALSE(timing.accepts(kSampleRate, module.highestRate + 1));
    EXPECT_EQ(timing.accepts(kSampleRate, 499.0), module.timingType == kOnDemand);
    EXPECT_EQ(timing[kSampleTimingType].getCoercedValue(), module.timingType);
    EXPECT_EQ(timing[kTimingControllerSettingsID].getCoercedValue(), kAllOnes);

    tTestAttributes channel(kInputMaximum, kInputRangeHigh, kBridgeConfiguration, kADCTimingMode, kInternalChannel);
    ASSERT_EQ(apply(module.productNumber, &tAttributeDefaults::channelAI, channel), 0);
    EXPECT_EQ(channel[kInputMaximum].getCoercedValue(), module.maximum);
    EXPECT_EQ(channel[kInputRangeHigh].getCoercedValue(), module.rangeHigh);
    EXPECT_EQ(channel.accepts(kInputRangeHigh, 5.0), module.productNumber != 0x7944);
    EXPECT_EQ(channel[kBridgeConfiguration].getCoercedValue(), module.bridge);
    EXPECT_EQ(channel[kADCTimingMode].getCoercedValue(), module.adcTiming);
    EXPECT_EQ(channel[kInternalChannel].getCoercedValue(), module.channel);

    EXPECT_EQ(apply(module.productNumber, &tAttributeDefaults::deviceWatchdog, channel), kErrorProductNotInTable);
  }
}

TEST(productDefaults, areTheSameForAllChassis) {
  for (const u32 productNumber : {0x7941u, 0x7943u, 0x7945u}) {
    SCOPED_TRACE(productNumber);
    tTestAttributes expert(kSampleTimebaseSource, kSampleRate, kStartTriggerType, kSampleClockTimestampEnable, kStartTriggerCoordinatorID,
                           kWatchdogTimeout, kInputWaitMode, kInputTransferMechanism);
    for (const tKind kind :
         {&tAttributeDefaults::timingAI, &tAttributeDefaults::deviceAI, &tAttributeDefaults::channelAI, &tAttributeDefaults::deviceWatchdog})
      ASSERT_EQ(apply(productNumber, kind, expert), 0);
    EXPECT_EQ(expert[kSampleTimebaseSource].getCoercedValue(), u"80MHzTimebase");
    EXPECT_FALSE(expert.accepts(kSampleRate, 26666667.0));
    EXPECT_TRUE(expert.accepts(kStartTriggerType, kAnalogMultiEdge));
    EXPECT_EQ(expert[kSampleClockTimestampEnable].getCoercedValue(), 1u);
    EXPECT_EQ(expert[kStartTriggerCoordinatorID].getCoercedValue(), kAllOnes);
    EXPECT_EQ(expert[kWatchdogTimeout].getCoercedValue(), -1.0);
    EXPECT_EQ(expert[kInputWaitMode].getCoercedValue(), 12524);
    EXPECT_EQ(expert[kInputTransferMechanism].getCoercedValue(), kPolled);
    EXPECT_EQ(apply(productNumber, &tAttributeDefaults::channelAO, expert), kErrorProductNotInTable);
  }
}

TEST(productDefaults, ofAnAddedProductStandInFront) {
  static constexpr tDefault rows[] = {{kSampleRate, 7.0}};
  tTestAttributes expert(kSampleRate);
  tProductDescriptor product;
  product.productNumber = 0x7944;
  {
    const tAddedProduct added(product, {.timingAI = rows});
    EXPECT_EQ(apply(0x7944, &tAttributeDefaults::timingAI, expert), 0);
    EXPECT_EQ(expert[kSampleRate].getCoercedValue(), 7.0);
  }
  {
    const nHostTest::tFailAllocations none;  // numbers need no memory
    EXPECT_EQ(apply(0x7944, &tAttributeDefaults::timingAI, expert), 0);
    EXPECT_EQ(none.getFailureCount(), 0u);
  }
  EXPECT_EQ(expert[kSampleRate].getCoercedValue(), 1000.0);
  EXPECT_EQ(apply(0x7946, &tAttributeDefaults::timingAI, expert), kErrorProductNotInTable);
}
}
