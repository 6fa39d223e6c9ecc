/*
 * Checks how the clocks of a simulated kP4420 bank follow from the sample rate, the converter's
 * modes and what the user sets. A test builds a tBankTask and may change the bank's records before
 * the first channel goes in. It then either sends the whole task through setClock and verify, or
 * pushes timing to the bank alone and calls analyzeBank. Results come back as attributes or from
 * the compiled scan and timing records. Tick counts are those of an 80 MHz timebase, so 80e6
 * divided by ticks is a rate.
 */
#include "tBankTask.h"

using namespace nHostTest;

TEST(simultaneousClock, theRateChoosesTheConverterMode) {
  const struct {
    f64 rate;  // 0: on demand
    i32 code, mode;
    u32 ticks;
  } kCases[] = {{1, 5, 10195, 44444480}, {5, 2, 14713, 11267600}, {8, 3, 14714, 9638480}, {100, 4, 14712, 941200}, {0, 5, 10195, 44444480}};
  // The slowest mode whose ticks fit into the sample period is chosen. At 5 Hz the period is
  // 16000000 ticks, which holds 11267600 but not 44444480; at 8 Hz it is 10000000, so 9638480 is
  // the next to fit. At 100 Hz it is 800000, too short even for 941200, yet the fastest mode is
  // taken without an error. On demand gets the slowest.
  for (const auto& [rate, code, mode, ticks] : kCases) {
    tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0:1");
    if (rate != 0) task.setClock(rate);
    EXPECT_EQ(task.get(kADCTimingMode), mode) << rate;
    ASSERT_EQ(task.takeError(), "0");
    EXPECT_EQ(task.getScan().adcTimingCode, code);
    EXPECT_EQ(task.getRecord().convertDivisor, ticks);
    EXPECT_EQ(task.getRecord().isOnDemand, rate == 0);
  }
}

TEST(simultaneousClock, routesTheSlotTimer) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0");
  task.setClock(5);
  EXPECT_THAT(task.commitRoutes(),
              IsSupersetOf({"/Dev1/Slot1/Timer > /Dev1/Slot1/Interrupt", "/Dev1/80MHzTimebase > /Dev1/Slot1/TimerTimebase",
                            "/Dev1/Slot1/Timer !> /Dev1/Slot1/ConvertPulse", "/Dev1/Slot1/ConvertPulse > /Dev1Bank1/ai/SampleClock",
                            "/Dev1/ai/SampleClock > /Dev1/Slot1/ActionBitZero"}));
  EXPECT_EQ(task.takeError(), "0");
  // The period is the bank's own: 11267600 ticks are 140.845 ms, here in whole milliseconds. The
  // task's 5 Hz would give 200.
  EXPECT_EQ(task.getRecord().samplePeriod, 141u);
}

TEST(simultaneousClock, convertsOnSoftwareOrOnTheSampleClockWhereTheBankWantsThat) {
  for (const auto& [source, route] : {std::pair(tTimerSource::kSoftware, "/Dev1/Software !> /Dev1/Slot1/ConvertPulse"),
                                      std::pair(tTimerSource::kSampleClock, "/Dev1/ai/SampleClock !> /Dev1/Slot1/ConvertPulse")}) {
    tBankTask task(tTestBank::kP4420);
    task.bank.timing.timerSource = source;
    task.add(u"Dev1Bank1/ai0");
    task.setClock(5);
    EXPECT_THAT(task.commitRoutes(), Contains(route)) << task.takeError();
  }
}

TEST(simultaneousClock, aTemperatureSensorSlowsEveryConversionOfOneModel) {
  // The sensor's ticks are added to those of the mode. 11267600 + 5000000 exceeds the 16000000
  // ticks that 5 Hz leaves, so the next mode must do, with 14638480. One code serves the whole
  // scan, so the voltage channel ai0 is slowed too.
  for (const auto& [usage, code, ticks] : {std::tuple(kVoltage, 2, 11267600), std::tuple(kThermocouple, 3, 9638480 + 5000000)}) {
    tBankTask task(tTestBank::kP4420);
    task.bank.input.model = 6;
    task.bank.converter.sensorTicks = 5000000;
    task.add(u"Dev1Bank1/ai0");
    task.add(u"Dev1Bank1/ai1", usage);
    task.setClock(5);
    ASSERT_EQ(task.verify(), 0) << task.takeError();
    EXPECT_EQ(task.getScan().adcTimingCode, code);
    EXPECT_EQ(task.getOfBank(kSlowRateLimit), 80e6 / ticks);
  }
}

TEST(simultaneousClock, scansInTheOrderOfTheInputs) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/_cjtemp0, Dev1Bank1/ai3, Dev1Bank1/ai1:2");
  ASSERT_EQ(task.verify(), 0);
  // The compiled scan is sorted by input number, not by the order in the task, and the last mark
  // has to follow the sorting.
  EXPECT_THAT(task.listInputs(), ElementsAre(1, 2, 3, 274));
  EXPECT_EQ(task.getScan().channels[2].isLast, 0u);
  EXPECT_EQ(task.getScan().channels[3].isLast, 1u);
}

TEST(simultaneousClock, withoutAutomaticTimingTheModeLimitsTheRate) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0:1");
  task.set(kADCTimingMode, 14714);
  task.set(kConversionOffset, 0.5, {u"Dev1Bank1/ai1"});
  task.push(kSampleTimingType, kSampleClock);
  ASSERT_EQ(task.analyzeBank(), 0);
  // With automatic timing the chosen mode leaves the maximum rate alone and shows up only in the
  // slow limit, 80e6 / 9638480 or about 8.3 Hz.
  EXPECT_EQ(task.getOfBank(kMaximumSampleRate), 80e6 / 781);
  EXPECT_EQ(task.getOfBank(kSlowRateLimit), 80e6 / 9638480);
  EXPECT_EQ(task.getClocks().getUserADCTimingCode(task.status), 3u);

  task.setOnBank(kAutomaticConvertTiming, 0);
  ASSERT_EQ(task.analyzeBank(), 0);
  // Now the same 9638480 ticks cap the sample rate itself, and the slow limit no longer binds.
  EXPECT_EQ(task.getOfBank(kMaximumSampleRate), 80e6 / 9638480);
  EXPECT_EQ(task.getOfBank(kSlowRateLimit), kLargest);
  // The offset is the mode's own, about 0.118 s, but a channel's user value takes precedence over
  // it.
  EXPECT_EQ(task.ofChannel(u"ai0", kConversionOffset).getRequestedValue(), 9473520 / 80e6);
  EXPECT_EQ(task.ofChannel(u"ai1", kConversionOffset).getRequestedValue(), 0.5);
}

TEST(simultaneousClock, warnsAboveWhatItsOwnPaceAllows) {
  tBankTask task(tTestBank::kP4420);
  task.bank.timing.automaticTimingDivisor = 800000;
  task.add(u"Dev1Bank1/ai0");
  task.push(kSampleTimingType, kSampleClock);
  task.push(kSampleRate, 100.0);
  EXPECT_EQ(task.analyzeBank(), 0);
  // 80e6 / 800000 is exactly 100 Hz, so 100 passes and 101 is the first whole rate to draw the
  // message.
  task.push(kSampleRate, 101.0);
  task.analyzeBank();
  EXPECT_THAT(task.takeError(), StartsWith("200053 43=property 4932, 83=101, 1="));
}

TEST(simultaneousClock, aChassisThatRepeatsNoSamplesGetsAModeThatKeepsUp) {
  tProductVariant chassis(0x7941, 0x7941);
  chassis.chassis.allowsSlowModules = false;
  const tAddedProduct added{chassis.product, chassis.defaults};
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0");
  // 50 Hz leaves 1600000 ticks, which only the mode of 941200 meets. 100 Hz leaves 800000, and
  // here that is an error, unlike on the default chassis.
  task.setClock(50);
  EXPECT_EQ(task.get(kADCTimingMode), 14712) << task.takeError();
  task.setClock(100);
  EXPECT_EQ(task.verify(), -200332);
}

TEST(simultaneousClock, withoutModesItGoesByTheTicksOfTheRecords) {
  static constexpr tChannelDelay kDelays[] = {{u"AI0", 400}};
  const struct {
    std::span<const tChannelDelay> delays;
    i32 timingType;
    f64 offset, maximumRate;
  } kCases[] = {
      {{}, kSampleClock, 1e-5, 1e5}, {{}, kOnDemand, 1e-5, 80e6 / 806}, {kDelays, kSampleClock, 5e-6, 2e5}, {kDelays, kOnDemand, 5e-6, 80e6 / 406}};
  // A delay listed for the channel replaces the converter's 800 ticks: 400 ticks are 5e-6 s and
  // allow 2e5 Hz. On demand adds six ticks, hence 806 and 406.
  for (const auto& [delays, timingType, offset, maximumRate] : kCases) {
    tBankTask task(tTestBank::kP4420);
    task.bank.converter = {.resolution = 24, .singleChannelTicks = 800, .channelDelays = delays};
    task.bank.timing.isAutomaticTimingOff = true;
    task.add(u"Dev1Bank1/ai0");
    task.push(kSampleTimingType, timingType);
    ASSERT_EQ(task.analyzeBank(), 0);
    EXPECT_NEAR(task.ofChannel(u"ai0", kConversionOffset).getRequestedValue(), offset, 1e-15);
    EXPECT_NEAR(task.getOfBank(kMaximumSampleRate), maximumRate, 1e-6);

    // At its own pace it would need a mode.
    task.setOnBank(kAutomaticConvertTiming, 1);
    EXPECT_EQ(task.analyzeBank(), -223749);
  }
}

TEST(simultaneousClock, aCustomModeGoesByTheIndexThatTheUserSet) {
  static constexpr tConversionMode kModeList[] = {{5, 8000, 7000}, {6, 4000, 3000}, {4, 2000, 1000}};
  static constexpr tConversionModes kModes{5, kModeList};
  static constexpr tDefault kWithCustom[] = {{kADCTimingMode, 16097, kOneOf<16097, 10137>}};
  tBankTask task(tTestBank::kP4420);
  task.bank.input.model = 20;
  task.bank.converter.modes = &kModes;
  task.bank.addChannelDefaults(kWithCustom);
  task.add(u"Dev1Bank1/ai0");
  task.set(kADCTimingCodeIndex, 2);
  // The user's 2 is kept but not in force while the mode is automatic. It takes effect once the
  // custom mode 10137 is set.
  EXPECT_EQ(task.get(kADCTimingCodeIndex), 1u);  // automatic, on demand
  task.set(kADCTimingMode, 10137);
  ASSERT_EQ(task.verify(), 0);
  // The index counts from 1, so 2 picks the second entry with code 6 and 4000 ticks. With three
  // entries, 0 and 4 lie just outside the range.
  EXPECT_EQ(task.getScan().adcTimingCode, 6);
  EXPECT_EQ(task.getRecord().convertDivisor, 4000u);

  for (const u32 index : {0, 4}) {
    task.set(kADCTimingCodeIndex, index);
    task.verify();
    EXPECT_THAT(task.takeError(), StartsWith("-223749"));
  }
}
