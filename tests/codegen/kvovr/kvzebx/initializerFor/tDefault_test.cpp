#include "tDefault.h"

#include <gtest/gtest.h>

#include "tTestAttributes.h"

namespace {
constexpr tDefault kEdge[] = {{kSampleClockEdge, kRising, kOneOf<kRising, kFalling>}};
constexpr tDefault kRows[] = {{kSampleRate, 1000.0, kBetween<500.0, 102400.0>},
                              {kEdge},
                              {kRequestedTimingEngine, kAllOnes, kOnly<2u>},
                              {kSampleClockSource, u"OnboardClock", kOnlyText<u"OnboardClock">},
                              {kInputBulkTransferSize, 32768, kInSteps<1024, 524288, 512>},
                              {kSampleClockExports},
                              {kStartTriggerTime},
                              {kSamplesPerChannel, 1000}};

TEST(defaults, setValuesAndRangesOfEveryType) {
  tTestAttributes expert(kSampleRate, kSampleClockEdge, kRequestedTimingEngine, kSampleClockSource, kInputBulkTransferSize, kSampleClockExports,
                         kStartTriggerTime, kSamplesPerChannel);
  tStatus2 status;
  expert[kStartTriggerTime].setAllValues({1, 1}, status);
  expert[kSamplesPerChannel].setRange(kBetween<u64{2}, 5000>, status);
  applyDefaults(kRows, expert, status);
  ASSERT_EQ(status, 0);
  EXPECT_EQ(expert[kSampleRate].getState(), nKVVIQ200::kStateDefault);
  EXPECT_EQ(expert[kSampleRate].getRequestedValue(), 1000.0);
  EXPECT_EQ(expert[kSampleClockEdge].getCoercedValue(), kRising);
  EXPECT_EQ(expert[kRequestedTimingEngine].getCoercedValue(), kAllOnes);  // outside its range, on purpose
  EXPECT_EQ(expert[kSampleClockSource].getDefaultValue(), u"OnboardClock");
  EXPECT_EQ(expert[kSampleClockExports].getDefaultValue(), tVector<tCIWString>{u""});
  EXPECT_EQ(expert[kStartTriggerTime].getDefaultValue(), tJZTimeAbsolute());
  EXPECT_EQ(expert[kSamplesPerChannel].getCoercedValue(), 1000u);

  EXPECT_TRUE(expert.accepts(kSampleRate, 102400.0));
  EXPECT_FALSE(expert.accepts(kSampleRate, 499.0));
  EXPECT_FALSE(expert.accepts(kSampleClockEdge, kHigh));
  EXPECT_FALSE(expert.accepts(kRequestedTimingEngine, 1));
  EXPECT_FALSE(expert.accepts(kSampleClockSource, u"PFI0"));
  EXPECT_FALSE(expert.accepts(kInputBulkTransferSize, 512));
  EXPECT_FALSE(expert.accepts(kSamplesPerChannel, 1));  // a row without a range keeps the old one
}

TEST(defaults, skipWhatTheExpertLacksAndStopAtTheFirstError) {
  tTestAttributes expert(kSampleClockSource, kSamplesPerChannel);
  tStatus2 status;
  applyDefaults(kRows, expert, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(expert[kSamplesPerChannel].getCoercedValue(), 1000u);

  tTestAttributes other(kSampleClockSource, kSamplesPerChannel);
  {
    const nHostTest::tFailAllocations failure;
    applyDefaults(kRows, other, status);
  }
  EXPECT_EQ(status, kStatusNoMemory);
  EXPECT_EQ(other[kSamplesPerChannel].getState(), nKVVIQ200::kStateConstructed);
  other.lookupCount = 0;
  applyDefaults(kRows, other, status);
  EXPECT_EQ(other.lookupCount, 0u);
}

struct tObserver : nKVVIQ200::iAttributeObserver {
  void attributeChanged(const iAttribute& before, iAttribute& attribute, tStatus2& status) override {
    change = {dynamic_cast<const tAttribute<i32>&>(before).getCoercedValue(), dynamic_cast<tAttribute<i32>&>(attribute).getCoercedValue()};
    status.setCode(answer, "test");
  }
  std::pair<i32, i32> change;
  i32 answer = 0;
};

TEST(defaults, tellAnObserverThatCanRefuse) {
  constexpr tDefault rows[] = {{kAutoZeroMode, kNone, kOnly<kNone>, kTellObserver}};
  tTestAttributes expert(kAutoZeroMode);
  auto* mode = new nKVVIQ200::tAttributeObservable<i32>(kAutoZeroMode);
  expert.attributes[kAutoZeroMode].reset(mode);
  tObserver observer;
  mode->setObserver(&observer);
  observer.answer = -201098;
  tStatus2 status;
  applyDefaults(rows, expert, status);
  EXPECT_EQ(status, -201098);
  EXPECT_EQ(observer.change, std::pair(0, kNone));
  EXPECT_EQ(mode->getState(), nKVVIQ200::kStateConstructed);
  EXPECT_TRUE(expert.accepts(kAutoZeroMode, kOnce));  // no range yet

  observer.answer = 0;
  applyDefaults(rows, expert, status.clear());
  EXPECT_EQ(mode->getCoercedValue(), kNone);
  EXPECT_FALSE(expert.accepts(kAutoZeroMode, kOnce));
}
}
