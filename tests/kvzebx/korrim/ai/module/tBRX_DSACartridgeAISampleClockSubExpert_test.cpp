/*
 * Checks how a bank derives its sample clock, delays and conversion mode from the wanted rate and
 * the timebase. Most tests describe a bank, push values as the chassis would, run the bank's
 * analysis alone and read back coerced values; others set user attributes and go through verify or
 * commit to reach the timing record and the routes. Changes to the bank's description are made
 * before channels are added. Pushed values and those set on the bank are kept apart, and repeated
 * analyses must start from the requested values, not from earlier results.
 */
#include "tBankTask.h"

using namespace nHostTest;

TEST(deltaSigmaClock, dividesTheChassisTimebaseAndTellsTheBank) {
  tBankTask task(tTestBank::kP4410, u"Dev1Bank1/ai0");
  task.setClock(30000);
  task.set(kInputMinimum, 0.0);
  task.set(kInputMaximum, 5.0);
  // 12.8e6 / 30000 is 426.7. The largest usable product not above it is 384, an oversampling of
  // 128 times a timer divisor of 3, which gives about 33333 Hz.
  EXPECT_DOUBLE_EQ(task.getTiming(kSampleRate), 12.8e6 / 384);
  EXPECT_EQ(task.getTiming(kSampleTimebaseDivisor), 384u);
  // The requested 0 to 5 is widened to the full range of the bank, and both limits read back
  // coerced.
  EXPECT_EQ(task.get(kInputMinimum), -10.0);
  EXPECT_EQ(task.get(kInputMaximum), 10.0);
  // The slope spreads a span of 21.002 over 16777215 steps, which is 2^24 - 1. The span is a
  // little wider than the nominal 20.
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(0.0, testing::DoubleEq(21.002 / 16777215)));
  ASSERT_EQ(task.takeError(), "0");

  const tTimingControllerRecord& record = task.getRecord();
  EXPECT_EQ(record.oversampling, 128u);
  EXPECT_EQ(record.timerDivisor, 3u);
  // One period of 12.8 MHz is 6.25 ticks of 80 MHz, rounded up to 7, and 78.125 ns, cut to 78 in
  // the next field.
  EXPECT_EQ(record.ticksPerTimebasePeriod, 7u);
  EXPECT_EQ(record.timebasePeriod, 78u);
  EXPECT_EQ(record.convertDelay, 2u);
  EXPECT_EQ(record.isTimerUsed, 1u);
  EXPECT_EQ(record.isOnDemand, 0u);
  EXPECT_EQ(record.triggerTimeout, -1);
  EXPECT_THAT(
      task.commitRoutes(),
      IsSupersetOf({"/Dev1/12.8MHzTimebase !> /Dev1/Slot1/ExportOversampleHF", "/Dev1/Slot1/ExportOversample > /Dev1Bank1/ai/SampleClockTimebase",
                    "/Dev1/ai/SampleClock > /Dev1/Slot1/ActionBitZero", "/Dev1/Slot1/Timer > /Dev1/Slot1/Interrupt",
                    "/Dev1/Slot1/ConvertPulse > /Dev1Bank1/SyncPulse", "/Dev1/80MHzTimebase > /Dev1/Slot1/TimerTimebase"}));
  EXPECT_EQ(task.takeError(), "0");
}

TEST(deltaSigmaClock, takesTheSlowestRateThatIsNotBelowTheWantedOne) {
  static constexpr u32 kListed[] = {2, 4};
  const struct {
    f64 wanted;
    std::span<const u32> divisors;
    u32 total;
  } kCases[] = {{100000, {}, 128}, {50000, {}, 256}, {20000, {}, 640},      {19999, {}, 640},
                {625, {}, 20480},  {102400, {}, 0},  {30000, kListed, 256}, {100000, kListed, 0}};
  for (const auto& [wanted, divisors, total] : kCases) {
    tBankTask task(tTestBank::kP4410);
    const tOversamplingTable table{task.bank.timing.oversampling->records, 5, divisors};
    // The bank keeps a pointer to a local table, so the table must outlive its use. It is declared
    // after the task and would be destroyed first, hence the explicit destroy at the end of the
    // loop.
    task.bank.timing.oversampling = &table;
    task.add(u"Dev1Bank1/ai0");
    task.push(kSampleRate, wanted);
    ASSERT_EQ(task.analyzeBank(), 0);
    EXPECT_EQ(task.getOfBank(kSampleTimebaseDivisor), total) << wanted;
    // When nothing fits, the wanted rate stays as it was and the divisor is 0.
    EXPECT_EQ(task.getOfBank(kSampleRate), total ? 12.8e6 / total : wanted);
    // The input delay is 0 exactly in the cases where no divisor was found.
    EXPECT_EQ(task.ofChannel(u"ai0", kInputDelay).getCoercedValue() == 0, total == 0);
    task.task.destroy(task.status);
  }
}

TEST(deltaSigmaClock, prefersTheHigherFactor) {
  tBankTask task(tTestBank::kP4410, u"Dev1Bank1/ai0");
  task.setClock(25000);
  ASSERT_EQ(task.verify(), 0);
  // A total of 512 could also be 256 * 2 or 128 * 4. The highest factor with the lowest divisor
  // wins.
  EXPECT_EQ(task.getRecord().oversampling, 512u);
  EXPECT_EQ(task.getRecord().timerDivisor, 1u);
}

TEST(deltaSigmaClock, keepsALowerMaximumAndForgetsWhatItMadeOfEarlierValues) {
  tBankTask task(tTestBank::kP4410, u"Dev1Bank1/ai0");
  task.push(kSampleRate, 25500.0);
  task.push(kMaximumSampleRate, 40000.0);
  ASSERT_EQ(task.analyzeBank(), 0);
  // A maximum is rounded the other way: 40000 needs 320, and 256 would give 50000, which is too
  // fast, so 384 is taken. The rate of 25500 goes up to the same 33333 Hz.
  EXPECT_DOUBLE_EQ(task.getOfBank(kMaximumSampleRate), 12.8e6 / 384);
  EXPECT_DOUBLE_EQ(task.getOfBank(kSampleRate), 12.8e6 / 384);

  task.push(kSampleTimebaseRate, 13.1072e6);
  ASSERT_EQ(task.analyzeBank(), 0);
  // Both results come from the requested 40000 and 25500. Starting from the earlier 33333 Hz would
  // give a maximum of 25600 and a rate of 34133 instead.
  EXPECT_DOUBLE_EQ(task.getOfBank(kMaximumSampleRate), 13.1072e6 / 384);
  EXPECT_EQ(task.getOfBank(kSampleRate), 25600.0);
}

TEST(deltaSigmaClock, tellsTheDelaysOfConvertersAndChannels) {
  tBankTask task(tTestBank::kP4410, u"Dev1Bank1/ai0:1");
  task.set(kInputDelayUnits, kSamplePeriods, {u"Dev1Bank1/ai1"});
  task.push(kSampleRate, 30000.0);
  task.push(kExtraSyncDelay, 1e-6);
  task.push(kSampleClockDelay, 1e-8);
  ASSERT_EQ(task.analyzeBank(), 0);

  // The converter's part has a fixed share of 5.5 timebase periods and a share of 133.40625 sample
  // periods that grows as the rate falls.
  const f64 rate = 12.8e6 / 384, converter = 5.5 / 12.8e6 + 133.40625 / rate;
  constexpr f64 kSettlingTicks = 1035;  // of 80 MHz: 3 times 55.23 of the timebase
  EXPECT_DOUBLE_EQ(task.getOfBank(kFilterDelay), converter + kSettlingTicks / 80e6);
  // The extra 80 ticks are the pushed sync delay of 1 us at 80 MHz.
  EXPECT_DOUBLE_EQ(task.getOfBank(kSyncPulseMinimumDelay), converter + (kSettlingTicks + 80) / 80e6);
  // 10 ns is 0.8 of a tick and becomes one whole tick of 12.5 ns.
  EXPECT_EQ(task.getOfBank(kSampleClockDelay), 1.25e-8);
  EXPECT_DOUBLE_EQ(task.ofChannel(u"ai0", kInputDelay).getCoercedValue(), converter + 36 / rate);
  // ai1 wants its delay in sample periods, so the same delay is multiplied by the rate.
  EXPECT_DOUBLE_EQ(task.ofChannel(u"ai1", kInputDelay).getCoercedValue(), converter * rate + 36);
  EXPECT_EQ(task.ofChannel(u"ai0", kConversionOffset).getRequestedValue(), 50 / 12.8e6);

  task.push(kExtraSyncDelay, 0.0131);
  task.analyzeBank();
  // The limit depends on the settling time: 0.013094 s and the 1035 ticks add up to about 0.013107
  // s.
  EXPECT_THAT(task.takeError(), StartsWith("-200077 36=property 12157, 115=0.013094"));
}

TEST(deltaSigmaClock, twoModelsHaveRulesOfTheirOwn) {
  // Returns one coerced value of a fresh bank. Model and alternative rate are changed before the
  // channel is added.
  const auto analyze = [](i32 model, f64 rate, tAttributeKey<f64> key) {
    tBankTask task(tTestBank::kP4410);
    task.bank.input.model = model;
    task.bank.timebases.alternativeRate = 6.5536e6;
    task.add(u"Dev1Bank1/ai0");
    task.push(kSampleRate, rate);
    EXPECT_EQ(task.analyzeBank(), 0);
    return task.getOfBank(key);
  };
  EXPECT_EQ(analyze(23, 1000, kMaximumSampleRate), 100000);
  // 51200 Hz would need a total of 250, so the next whole factor, 256, sets the maximum.
  EXPECT_EQ(analyze(18, 1000, kMaximumSampleRate), 50000);  // whole factors, and no more than 51200 Hz

  // At one rate it settles in 97 ticks of the timebase, which are 606 of the timer.
  EXPECT_DOUBLE_EQ(analyze(2, 50000, kFilterDelay), 5.5 / 12.8e6 + 133.40625 / 50000 + 606 / 80e6);
  // The shorter settling holds at 50000 Hz only; at 25000 Hz the two models agree.
  EXPECT_EQ(analyze(2, 25000, kFilterDelay), analyze(23, 25000, kFilterDelay));
}

TEST(deltaSigmaClock, refusesRecordsThatLackSomething) {
  static constexpr tChannelDelay kOtherChannel[] = {{u"ai3", 50}};
  static constexpr tOversamplingRecord kWithoutFilter[] = {{.factor = 4096}};
  static constexpr tOversamplingTable kEmpty{}, kUnfiltered{kWithoutFilter, 5};
  // Each case spoils one thing. An empty list of channel delays and a list that lacks the task's
  // ai0 give different errors, and so do a table without records and a record with nothing but its
  // factor.
  const std::pair<void (*)(tTestBank&), i32> kCases[] = {{[](tTestBank& bank) { bank.converter.channelDelays = {}; }, -50150},
                                                         {[](tTestBank& bank) { bank.converter.channelDelays = kOtherChannel; }, -213706},
                                                         {[](tTestBank& bank) { bank.timing.oversampling = &kEmpty; }, -50004},
                                                         {[](tTestBank& bank) { bank.timing.oversampling = &kUnfiltered; }, -50150}};
  for (const auto& [change, code] : kCases) {
    tBankTask task(tTestBank::kP4410);
    change(task.bank);
    task.add(u"Dev1Bank1/ai0");
    EXPECT_EQ(task.analyzeBank(), code);
  }
}

namespace {
// The bank's timebase as a chassis may set it, compiled after a verify has passed.
struct tTimebaseTask : tBankTask {
  tTimebaseTask() : tBankTask(tTestBank::kP4410, u"Dev1Bank1/ai0") {
    setClock(1000);
    verify();
  }
  // Compiles only the clocks and returns the first destination of each new route.
  std::vector<std::string> compile(const tCIWString& source, const tVector<tCIWString>& exports = {}) {
    push(kSampleTimebaseSource, source);
    push(kSampleTimebaseExports, exports);
    // Discards routes left over from verify or an earlier call, which would otherwise appear in
    // the result.
    takeCompiledRoutes();
    getClocks().compile(status);
    std::vector<std::string> destinations;
    for (const auto& route : takeCompiledRoutes()) destinations.emplace_back(toNarrow(route.destinations.front()));
    return destinations;
  }
};
}

TEST(deltaSigmaTimebase, exportsOnlyWhatComesFromOutsideAndOnlyByTwoLines) {
  tTimebaseTask task;
  // The empty name is skipped, and a line given without HF is turned into its HF variant because
  // the source is outside the bank.
  EXPECT_THAT(task.compile(u"/Dev1/12.8MHzTimebase", {u"/Dev1/port1line3", u"", u"/Dev1/port2line3HF"}), Contains("/Dev1/port1line3HF"));
  EXPECT_EQ(task.takeError(), "0");
  task.compile(u"/Dev1/12.8MHzTimebase", {u"/Dev1/PFI0"});
  EXPECT_EQ(task.takeError(), "-200452 166=property 6393");
  // The bank's own timebase can't be exported, even to a line that was accepted above.
  task.compile(u"/Dev1Bank1/ai/SampleClockTimebase", {u"/Dev1/port1line3"});
  EXPECT_EQ(task.takeError(), "-200452 166=property 6393");

  // Its own oscillator needs neither the fast line nor a way back.
  EXPECT_THAT(task.compile(u"/Dev1Bank1/ai/SampleClockTimebase"), Contains("/Dev1/Slot1/ExportOversample"));
  EXPECT_THAT(task.commitRoutes(), testing::Not(Contains(HasSubstr("> /Dev1Bank1/ai/SampleClockTimebase"))));
  EXPECT_EQ(task.takeError(), "0");
}

TEST(deltaSigmaTimebase, fastTerminalsNeedTenMegahertz) {
  tTimebaseTask task;
  task.push(kSampleTimebaseRate, 9.99e6);
  task.compile(u"/Dev1/12.8MHzTimebase");
  // The error carries the refused 9.99 MHz together with the range of 10 to 12.8 MHz.
  EXPECT_EQ(task.takeError(), "-200077 43=property 4867, 36=9990000, 115=12800000, 116=10000000");
}

TEST(referenceClock, filtersAndRateChooseTheMode) {
  constexpr i32 kAutomatic = 16097;
  const struct {
    f64 rate;
    std::optional<u32> isFiltered;
    std::optional<f64> cutoff;
    i32 mode, code;
    // An unset filter differs from one set to 0: at 1000 Hz the first gives code 5 and the second
    // code 4. With the filter on, the cutoff decides, so 1500 gives code 3 and 9000 gives code 4.
    u32 factor;
  } kCases[] = {{1000, {}, {}, kAutomatic, 5, 1024}, {25000, {}, {}, kAutomatic, 2, 512}, {1000, 0, {}, kAutomatic, 4, 128},
                {1000, 1, 1500, kAutomatic, 3, 256}, {1000, 1, 9000, kAutomatic, 4, 128}, {1000, {}, {}, kHighResolution, 5, 1024}};
  for (const auto& [rate, isFiltered, cutoff, mode, code, factor] : kCases) {
    tBankTask task(tTestBank::kReferenceClock, u"Dev1Bank1/ai0:1");
    task.setClock(rate);
    task.set(kADCTimingMode, mode);
    if (isFiltered) task.set(kFilterEnable, *isFiltered);
    if (cutoff) task.set(kFilterCutoff, *cutoff);
    ASSERT_EQ(task.verify(), 0) << task.takeError();
    EXPECT_EQ(task.getScan().adcTimingCode, code) << rate;
    EXPECT_EQ(task.getRecord().oversampling, factor);
    // Code 5 brings the filter with it even if the user left it unset; otherwise it is on only
    // when asked for.
    EXPECT_EQ(task.get(kFilterEnable), code == 5 || isFiltered == 1u);
  }
}

TEST(referenceClock, refusesFiltersThatContradictAndRecovers) {
  tBankTask task(tTestBank::kReferenceClock, u"Dev1Bank1/ai0:1");
  task.setClock(1000);
  task.set(kFilterEnable, 1);
  task.set(kFilterCutoff, 1000.0);
  task.set(kFilterCutoff, 2000.0, {u"Dev1Bank1/ai1"});
  task.verify();
  // The two channels ask for different cutoffs, and the error names the one that deviates. Setting
  // a common value on the same task must be enough to recover.
  EXPECT_THAT(task.takeError(), StartsWith("-200106 43=property 6147, 83=2000"));
  task.set(kFilterCutoff, 1000.0);
  ASSERT_EQ(task.verify(), 0);
  EXPECT_EQ(task.getScan().adcTimingCode, 2);

  task.set(kADCTimingMode, 10195);
  task.set(kFilterEnable, 0);
  task.verify();
  EXPECT_THAT(task.takeError(), StartsWith("-201298 166=property 6146"));
}

TEST(referenceClock, aChannelThatComesLaterGetsTheModeToo) {
  tBankTask task(tTestBank::kReferenceClock, u"Dev1Bank1/ai0");
  task.setClock(1000);
  task.verify();
  task.add(u"Dev1Bank1/ai1");
  // Reads the mode over both channels, so ai1 must have received what the earlier verify chose for
  // ai0.
  EXPECT_EQ(task.get(kADCTimingMode), 10195);
  EXPECT_EQ(task.takeError(), "0");
}

TEST(referenceClock, startsLaterBesideSlowerFilters) {
  tBankTask task(tTestBank::kReferenceClock, u"Dev1Bank1/ai0");
  task.push(kSampleRate, 12500.0);
  ASSERT_EQ(task.analyzeBank(), 0);
  const f64 own = 3200 / 80e6;
  EXPECT_DOUBLE_EQ(task.getOfBank(kFilterDelay), own);
  // The bank waits for a slower filter elsewhere. The two whole sample periods drop out, and the
  // remaining 99.5 ticks are rounded up to 100.
  task.push(kFilterDelay, own + 2 / 12500.0 + 99.5 / 80e6);
  ASSERT_EQ(task.analyzeBank(), 0);
  EXPECT_DOUBLE_EQ(task.getOfBank(kFilterDelay), own + 100 / 80e6);
}

TEST(referenceClock, cannotStartLaterThanItsTimerCounts) {
  tBankTask task(tTestBank::kReferenceClock, u"Dev1Bank1/ai0");
  const f64 wanted = 3200 / 80e6 + 0.0005;
  task.push(kSampleRate, 1250.0);
  task.push(kExtraSyncDelay, 0.013);  // alone it would fit
  // The start is delayed by 0.0005 s for the filter and 0.013 s for the sync, together 0.0135 s,
  // which is more than the timer can count.
  task.push(kFilterDelay, wanted);
  task.analyzeBank();
  EXPECT_THAT(task.takeError(), StartsWith("-201424"));
  task.setOnBank(kFilterDelay, wanted);
  task.analyzeBank();
  // With the filter delay set on the bank itself, the sync delay is blamed instead, and its limit
  // is what remains: about 0.013107 - 0.0005 s.
  EXPECT_THAT(task.takeError(), StartsWith("-200077 36=property 12157, 115=0.012607"));
}

TEST(referenceClock, needsAFactorForItsMode) {
  static constexpr tConversionMode kOddStep[] = {{4, 100, 400, 4000}};
  static constexpr tConversionModes kOddModes{4, kOddStep};
  // The cast gives both entries one type, without which the list of the loop can't be deduced.
  for (const tConversionModes* modes : {&kOddModes, static_cast<const tConversionModes*>(nullptr)}) {
    tBankTask task(tTestBank::kReferenceClock);
    task.bank.converter.modes = modes;
    task.add(u"Dev1Bank1/ai0");
    EXPECT_EQ(task.analyzeBank(), -50004);
  }
}

TEST(referenceClock, aBankWithItsOwnMemoryNeedsNoClockButATimeout) {
  static constexpr tRetriggerRecord kMemory{.memorySize = 1001, .minimumSamples = 2, .maximumTriggerCount = 100};
  tBankTask task(tTestBank::kReferenceClock);
  task.bank.input.retrigger = &kMemory;
  task.bank.input.triggerWindowRate = 4;
  task.add(u"Dev1Bank1/ai0");
  task.setClock(1250);
  task.setTiming(kSampleMode, kFinite);
  task.setTiming(kSamplesPerChannel, 125);
  task.setTiming(kStartTriggerType, kDigitalEdge);
  task.setTiming(kStartTriggerCount, 5);
  task.setTiming(kStartTriggerWindow, 2.0);
  const std::vector<std::string> routes = task.commitRoutes();
  ASSERT_EQ(task.takeError(), "0");
  EXPECT_THAT(routes, Contains("/Dev1/Low > /Dev1/Slot1/Interrupt"));
  // The samples stay in the bank's memory, so the chassis clock isn't routed to it and the
  // interrupt is tied low.
  EXPECT_THAT(routes, testing::Not(Contains(HasSubstr("ActionBitZero"))));

  const tTimingControllerRecord& record = task.getRecord();
  EXPECT_EQ(record.triggerCount, 5u);
  EXPECT_EQ(record.posttriggerSamples, 125u);
  // The window of 2.0 s at a rate of 4 makes 8 counts. The retrigger window wasn't set and stays
  // at -1.
  EXPECT_EQ(record.triggerWindow, 8);
  EXPECT_EQ(record.retriggerWindow, -1);
  // In milliseconds, the window of 2000, the 100 that 125 samples take at 1250 Hz, and 1 more.
  EXPECT_EQ(record.triggerTimeout, 2101);
}
