/*
 * Checks the clocks of a bank whose channels share one converter and are therefore measured one
 * after another. The channel count divides the time that a sample leaves, so it enters into the
 * choice of mode, the rates and each channel's place in the scan. The first tests deal with modes
 * and places, the later ones with the convert clock: its limits, its recovery from a refused value
 * and its routes.
 */
#include "tBankTask.h"

using namespace nHostTest;

namespace {
constexpr f64 kStep = 941200, kTimebase = 80e6;  // of the fastest mode

struct tMultiplexedTask : tBankTask {
  explicit tMultiplexedTask(const tWString& channels = u"Dev1Bank1/ai0:3") : tBankTask(tTestBank::kMultiplexed, channels) {}
  // Turns the bank's own pace off, so that the mode's ticks decide the convert divisor and the
  // maximum rate.
  void followChassisClock() {
    push(kSampleTimingType, kSampleClock);
    setOnBank(kAutomaticConvertTiming, 0);
  }
};
}

TEST(multiplexedClock, allChannelsGetTheModeThatTheRateLeavesEach) {
  static constexpr tConversionMode kWithCustom[] = {{5, 44444444, 44279484}, {2, 11267600, 11102640}, {6, 9638480, 9473520}, {4, 941200, 776240}};
  static constexpr tConversionModes kModes{4, kWithCustom};  // only then the channels show the index
  tBankTask task(tTestBank::kMultiplexed);
  task.bank.converter.modes = &kModes;
  task.add(u"Dev1Bank1/ai0:3");
  task.setClock(1000);
  EXPECT_EQ(task.get(kADCTimingMode), 14712);
  EXPECT_EQ(task.get(kADCTimingCodeIndex), 4u);
  // Four channels share the period: 80e6 / 1.5 / 4 is about 13333333 ticks, enough for 11267600.
  // Without the division 53333333 ticks would remain and the slowest mode would be chosen. At 1000
  // Hz just 20000 ticks are left, so the fastest mode is taken.
  task.setClock(1.5);
  EXPECT_EQ(task.get(kADCTimingCodeIndex), 2u);
  task.setTiming(kSampleTimingType, kOnDemand);
  EXPECT_EQ(task.get(kADCTimingMode), 10195);
  EXPECT_EQ(task.getOfBank(kReachableSampleRate), kInfinity);
  EXPECT_EQ(task.takeError(), "0");
}

TEST(multiplexedClock, placesTheChannelsInTheScan) {
  tMultiplexedTask task(u"Dev1Bank1/ai0:2");
  task.set(kConversionOffset, 0.5, {u"Dev1Bank1/ai1"});
  task.followChassisClock();
  task.push(kExtraConvertTime, 1.01e-6);
  ASSERT_EQ(task.analyzeBank(), 0);

  // The extra time of 1.01e-6 s is 80.8 ticks and becomes 81. It lengthens every place in the
  // scan, and the scan begins after a delay of 2 ticks.
  const f64 period = (kStep + 81) / kTimebase, delay = 2 / kTimebase;
  EXPECT_EQ(task.getOfBank(kConvertDivisor), kStep + 81);
  EXPECT_EQ(task.getOfBank(kExtraConvertTime), 81 / kTimebase);
  // The maximum leaves the extra time out, while the reachable rate includes it. Both are divided
  // by the three channels.
  EXPECT_DOUBLE_EQ(task.getOfBank(kMaximumSampleRate), kTimebase / kStep / 3);
  EXPECT_DOUBLE_EQ(task.getOfBank(kReachableSampleRate), 1 / period / 3);
  EXPECT_DOUBLE_EQ(task.ofChannel(u"ai0", kConversionOffset).getRequestedValue(), 776240 / kTimebase + delay);
  EXPECT_EQ(task.ofChannel(u"ai1", kConversionOffset).getRequestedValue(), 0.5);
  EXPECT_DOUBLE_EQ(task.ofChannel(u"ai2", kConversionTime).getCoercedValue(), 2 * period + delay);
}

TEST(multiplexedClock, aGroundThatIsMeasuredOnceTakesNoTime) {
  // A ground measured for every sample takes a place ahead of ai0. That moves its conversion from
  // 2 to 941202 ticks and halves the maximum rate.
  for (const auto& [mode, placesBefore] : {std::pair(kOnce, 0), std::pair(kEverySample, 1)}) {
    tMultiplexedTask task(u"Dev1Bank1/ai0");
    task.set(kAutoZeroMode, mode);
    task.followChassisClock();
    ASSERT_EQ(task.analyzeBank(), 0);
    EXPECT_DOUBLE_EQ(task.ofChannel(u"ai0", kConversionTime).getCoercedValue(), (placesBefore * kStep + 2) / kTimebase);
    EXPECT_DOUBLE_EQ(task.getOfBank(kMaximumSampleRate), kTimebase / kStep / (1 + placesBefore));
  }
}

TEST(convertClock, refusesWhatTheConverterCannotDo) {
  // Errors are compared by their beginning, so 84.99 stands for 80e6 / 941200. The divisor meets
  // two limits: 799 is below 800 and is told so, while 941199 clears that one and fails at the
  // mode's 941200. A delay of 1 is too small in ticks but too large in seconds, where the limit of
  // 0.000819 is about 65500 ticks.
  const std::pair<void (*)(tBankTask&), const char*> kCases[] = {
      {[](tBankTask& task) { task.setOnBank(kConvertDivisor, 799); }, "-200335 166=property 4917, 83=799\n116=800"},
      {[](tBankTask& task) { task.setOnBank(kConvertDivisor, 941199); }, "-200335 166=property 4917, 83=941199\n115=941200"},
      {[](tBankTask& task) { task.setOnBank(kModuleConvertRate, 2e5); }, "-200335 166=property 6216, 83=200000\n115=84.99"},
      {[](tBankTask& task) { task.setOnBank(kModuleConvertRate, 0.5); }, "200018"},
      {[](tBankTask& task) { task.setOnBank(kConvertClockDelay, 1.0); }, "-200336 166=property 4887, 83=1\n116=2"},
      {[](tBankTask& task) { task.setOnBank(kConvertClockDelayUnits, kSeconds), task.setOnBank(kConvertClockDelay, 1.0); },
       "-200337 166=property 4887, 83=1\n115=0.000819"},
      {[](tBankTask& task) { task.setOnBank(kConvertClockSource, u"/Dev1/PFI0"); },
       "-200077 166=property 5378, 83=\"/Dev1/PFI0\"\n19=\"\"; \"OnboardClock\"; \"/Dev1/Slot1/Timer\""},
      {[](tBankTask& task) { task.setOnBank(kConvertClockSource, u"onboardclock"); }, "0"},
      {[](tBankTask& task) { task.setOnBank(kConvertClockSource, u"/Dev1/Slot1/Timer"); }, "0"}};
  for (const auto& [change, error] : kCases) {
    tMultiplexedTask task;
    task.push(kSampleTimingType, kSampleClock);
    change(task);
    task.analyzeBank();
    EXPECT_THAT(task.takeError(), StartsWith(error));
  }
}

TEST(convertClock, aMendedDivisorReachesTheBank) {
  tMultiplexedTask task;
  task.setClock(10);
  task.setOnBank(kConvertDivisor, 799);
  task.verify();
  EXPECT_THAT(task.takeError(), StartsWith("-200335"));
  // 1000000 ticks satisfy the mode's 941200 and also fit the 2000000 that 10 Hz leaves each of
  // four channels.
  task.setOnBank(kConvertDivisor, 1000000);
  task.setOnBank(kConvertClockDelayUnits, kSeconds);
  task.setOnBank(kConvertClockDelay, 1.015e-6);
  EXPECT_THAT(task.commitRoutes(),
              IsSupersetOf({"/Dev1/80MHzTimebase > /Dev1/Slot1/TimerTimebase", "/Dev1/Slot1/Timer > /Dev1/Slot1/ConvertPulse",
                            "/Dev1/Slot1/ConvertPulse > /Dev1Bank1/ai/ConvertClock", "/Dev1/Slot1/Timer > /Dev1/Slot1/Interrupt"}));
  ASSERT_EQ(task.takeError(), "0");
  EXPECT_EQ(task.getRecord().convertDivisor, 1000000u);
  // 1.015e-6 s are 81.2 ticks, cut to 81. Four conversions of 1000000 ticks take 50 ms, the period
  // below.
  EXPECT_EQ(task.getRecord().convertDelay, 81u);
  EXPECT_EQ(task.getRecord().samplePeriod, 50u);
}

TEST(convertClock, slowModelsGiveEachChannelAHundredHertz) {
  tBankTask task(tTestBank::kMultiplexed);
  task.bank.input.model = 12;
  task.bank.converter.modes = nullptr;
  task.add(u"Dev1Bank1/ai0:3");
  ASSERT_EQ(task.analyzeBank(), 0);
  // Four channels at 100 Hz need 400 conversions a second, and 80e6 / 400 gives the divisor of
  // 200000.
  EXPECT_EQ(task.getOfBank(kMaximumConvertRate), 400.0);
  EXPECT_EQ(task.getOfBank(kConvertDivisor), 200000u);
}
