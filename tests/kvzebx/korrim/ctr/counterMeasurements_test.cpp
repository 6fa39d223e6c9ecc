// What a module's counters are told, and what their words become.
#include <gmock/gmock.h>
#include <numbers>
#include "counterCodes.h"
#include "counterInputSettings.h"
#include "tCounterTask.h"
#include "tDefault.h"

using namespace nKVOVX100;
using namespace nHostTest;
using nKVOVR100::tBRXCartridgeCICounterSettings, nKVOVR100::tCICounterRecord;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

namespace {
// The tests set properties on a counter task, then check either the compiled record or the start
// of the refusal's text. Times in the records are ticks of 10 ns, so 12500000 means 0.125 s.
class counterMeasurements : public testing::Test {
 protected:
  // Verifying comes first, so that the settings found reflect the latest set() calls. A failed
  // expectation doesn't end the test, and without settings a default record is returned; `counter`
  // must be an index within the list.
  static tCICounterRecord compile(tCounterTask& task, std::size_t counter = 0) {
    EXPECT_EQ(task.verify(), 0) << task.takeError();
    const auto* settings = task.findSettings<tBRXCartridgeCICounterSettings>();
    return settings ? settings->list.counters[counter] : tCICounterRecord();
  }
  // The comma fixes the order: verify() leaves its error in the task, then takeError() turns it
  // into text. The result of verify() can be dropped because the text begins with the error's
  // code.
  static std::string refusal(tCounterTask& task) { return task.verify(), task.takeError(); }
  f64 read(tCounterTask& task, std::vector<u32> words) {
    // The words have to be waiting before the task reads. If no value comes back, at(0) throws and
    // the test fails there.
    sendWords(world, std::move(words));
    const std::vector<f64> values = task.read();
    EXPECT_EQ(task.takeError(), "0");
    return values.at(0);
  }

  tTestWorld world{tTestProducts::kChassis, {tTestProducts::kModule, tTestProducts::kModule}};
};
}

TEST_F(counterMeasurements, turnWordsIntoValues) {
  struct tCase {
    i32 usage, mode;
    std::vector<u32> words;
    f64 value;
  };
  // Frequency and period get ticks, then periods: 200000 ticks over 100 periods are 2000 ticks
  // each, which is 2e-5 s or 50000 Hz. Duty cycle divides the first word by the sum of both, 250 /
  // 1000. An edge count is unsigned, but positions and the second word of a velocity are signed.
  // For angular velocity, 48 pulses in 1 s at 24 per turn are 2 turns a second, so 120 a minute;
  // for linear velocity, -1000 pulses of 0.001 in 0.5 s give -2.
  const tCase kCases[] = {{kCountEdges, 0, {0xFFFFFFFF}, 4294967295.0},
                          {kFrequency, 4, {200000, 100}, 50000},
                          {kPeriod, 5, {200000, 100}, 2e-5},
                          {kPulseWidth, 3, {2500}, 2.5e-5},
                          {kDutyCycle, 7, {250, 750}, 0.25},
                          {kAngularPosition, 1, {6}, 90},
                          {kLinearPosition, 1, {static_cast<u32>(-500)}, -0.5},
                          {kAngularVelocity, 9, {100000000, 48}, 120},
                          {kLinearVelocity, 9, {50000000, static_cast<u32>(-1000)}, -2}};
  for (const tCase& one : kCases) {
    tCounterTask task(u"Dev1Bank1/ctr1", one.usage);
    const tCICounterRecord record = compile(task);
    EXPECT_EQ(record.mode, one.mode);
    EXPECT_EQ(record.first.line, 2);
    EXPECT_DOUBLE_EQ(read(task, one.words), one.value) << one.usage;
  }
}

TEST_F(counterMeasurements, countEdgesWithDirectionResetAndGate) {
  tCounterTask task(u"Dev1Bank1/ctr0");
  EXPECT_EQ(compile(task).resetFilter, 0);  // what isn't used stays 0
  task.set(kCountEdge, kFalling);
  task.set(kCountInitialValue, 7);
  task.set(kCountDirection, kCountByTerminal);
  task.set(kCountDirectionInput.logicLevel, kPulledUp);
  task.set(kCountResetEnable, 1);
  task.set(kCountResetInput.terminal, u"Ctr2TerminalCount");
  task.set(kCountResetValue, 9);
  task.set(kCountResetEdge, kFalling);
  task.set(kCountResetInput.filter.enable, 1);
  task.set(kCountResetInput.filter.minimumPulseWidth, 1e-6);
  task.set(kCountGateEnable, 1);
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 12526"));  // a gate has no default terminal
  task.set(kCountGateInput.terminal, u"/Dev1Bank1/pfi3");
  task.set(kCountGateInput.configuration, kReferenced);
  task.set(kCountGateLevel, kLow);

  tCICounterRecord r = compile(task);
  const auto words = [](const nKVOVR100::tCounterTerminalRecord& input) {
    return std::vector<i32>{input.terminalConfiguration, input.logicLevel, input.line, input.isInverted, input.filter};
  };
  // The inputs are the counted signal, the direction and the gate, in this order. A falling edge
  // and a low gate level both end up as isInverted. The last word is 2 for an input in use with no
  // filter enabled, and 0 for one that isn't used, as the second input shows once the direction is
  // fixed below.
  EXPECT_THAT(words(r.first), ElementsAre(1, 1, 0, 1, 2));
  EXPECT_THAT(words(r.second), ElementsAre(1, 2, 1, 0, 2));
  EXPECT_THAT(words(r.third), ElementsAre(2, 1, 3, 1, 2));
  // An internal reset signal is chosen by number: 2 for the terminal count of counter 2, and 17
  // for the sample clock below. The filter's 1e-6 s becomes 13 steps of 80 ns, which is why the
  // property then reads 1.04e-6.
  EXPECT_THAT((std::vector<i64>{r.initialCount, r.directionFromSecond, r.isGateEnabled, r.isResetEnabled, r.resetSelect, r.resetEdge, r.resetValue,
                                r.resetFilter, r.resetFilterCount}),
              ElementsAre(7, 1, 1, 1, 2, 1, 9, 1, 13));
  EXPECT_DOUBLE_EQ(task.get(kCountResetInput.filter.minimumPulseWidth), 1.04e-6);

  task.set(kCountDirection, kCountDown);
  task.set(kCountResetInput.terminal, u"ci/SampleClock");
  r = compile(task);
  EXPECT_THAT((std::vector<i32>{r.countDirection, r.directionFromSecond, r.second.filter, r.resetSelect}), ElementsAre(1, 0, 0, 17));
}

TEST_F(counterMeasurements, takeOnlyTheLinesOfTheirModule) {
  tCounterTask task(u"Dev1Bank1/ctr0");
  // A line of the neighbouring module, a line of the chassis, another counter's output and an
  // empty name are all refused as the counted input, each with the channel named in the error.
  for (const char16_t* terminal : {u"PFI12", u"/Dev1Bank2/PFI1", u"/Dev1/PFI1", u"Ctr1TerminalCount", u""}) {
    task.set(kCountInput.terminal, terminal);
    EXPECT_THAT(refusal(task), testing::AllOf(StartsWith("-200077 43=property 6343, 83="), HasSubstr("0=\"Dev1Bank1/ctr0\"")));
  }
  // The reset's default terminal is PFI1 too. The conflict is found although one name is given in
  // full and the other isn't, so names are compared after they are resolved.
  task.set(kCountInput.terminal, u"PFI1");
  task.set(kCountResetEnable, 1);
  EXPECT_THAT(refusal(task), StartsWith("-201298 43=property 12209, 25=\"/Dev1Bank1/PFI1\", 43=property 6343, 25=\"PFI1\""));
  task.set(kCountDirection, kCountByTerminal);
  // Here verify() is called by itself, so that the source file can be read from the status before
  // takeError() is called. The direction's default terminal is now the one reported as being in
  // conflict.
  task.verify();
  EXPECT_STREQ(task.status.getSourceFile(), "source/kvzebx/korrim/ctr/tBRXEventCountingExpert");
  EXPECT_THAT(task.takeError(), StartsWith("-201298 43=property 8673"));
  task.set(kCountInput.terminal, u"PFI5");
  task.set(kCountResetInput.terminal, u"PFI10");
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 12209"));

  world.hardware.addChassis(u"PFI0Rig", tTestProducts::kChassis, {tTestProducts::kModule});
  tCounterTask other(u"PFI0RigBank1/ctr2");
  EXPECT_EQ(compile(other).first.line, 4);
}

TEST_F(counterMeasurements, averageAndTimeOutByTheExpectedRange) {
  tCounterTask task(u"Dev1Bank1/ctr0", kPeriod);
  const auto times = [&] {
    const tCICounterRecord r = compile(task);
    return std::vector<u32>{r.divisor, r.measurementTime, r.timeout};
  };
  // The longest period of 0.125 s gives the measurement time, and the timeout is half as long
  // again. A divisor of 8 stretches only the timeout, to 1.5 times 8 periods, or 1.5 s. With 4 s
  // of measurement the timeout becomes 6 s. A timeout of 1000 s exceeds 32 bits, so it stops at
  // 4294967295 ticks and reads back as 42.94967295 s.
  task.set(kCounterMinimum, 1e-6);
  task.set(kCounterMaximum, 0.125);
  EXPECT_THAT(times(), ElementsAre(100, 12500000, 18750000));  // on demand: one period of the slowest signal
  task.set(kPeriodDivisor, 8);
  EXPECT_THAT(times(), ElementsAre(8, 12500000, 150000000));
  task.set(kPeriodMeasurementTime, 4.0);
  EXPECT_THAT(times(), ElementsAre(8, 400000000, 600000000));
  task.set(kCounterTimeout, 1000.0);
  EXPECT_THAT(times(), ElementsAre(8, 400000000, kAllOnes));
  EXPECT_DOUBLE_EQ(task.get(kCounterTimeout), 42.94967295);
  task.set(kCounterMinimum, 1.0);
  EXPECT_THAT(refusal(task), StartsWith("-200082 43=property 6301, 83=1, 43=property 6300, 83=0.125"));

  // The range of a pulse width is in seconds but that of a duty cycle is in hertz, so there the
  // minimum of 8 Hz gives the longest period, again 0.125 s.
  for (const auto& [usage, minimum, maximum] : {std::tuple(kPulseWidth, 1e-6, 0.125), {kDutyCycle, 8.0, 1e6}}) {
    tCounterTask pulses(u"Dev1Bank1/ctr0", usage);
    pulses.set(kCounterMinimum, minimum);
    pulses.set(kCounterMaximum, maximum);
    EXPECT_EQ(compile(pulses).timeout, 18750000u) << usage;
  }
}

TEST_F(counterMeasurements, saturateWhereAMinimumOrARateIsZero) {
  tCounterTask task(u"Dev1Bank1/ctr0", kFrequency);
  // A slowest signal of 0 Hz has an endless period, so the measurement time goes to the largest
  // 32-bit value, while the timeout is 5 s. With a sample clock at rate 0 the divisor saturates as
  // well, at the 16-bit limit of 65535.
  task.set(kCounterMinimum, 0.0);
  tCICounterRecord r = compile(task);
  EXPECT_THAT((std::vector<u32>{r.divisor, r.measurementTime, r.timeout}), ElementsAre(1, kAllOnes, 500000000));
  task.setTiming(kSampleClockSource, u"PFI0");
  task.setClock(0);
  r = compile(task);
  EXPECT_THAT((std::vector<u32>{r.divisor, r.measurementTime}), ElementsAre(65535, kAllOnes));
}

TEST_F(counterMeasurements, followAnEncodersPosition) {
  tCounterTask task(u"Dev1Bank1/ctr0", kAngularPosition);
  task.set(kEncoderType, kDecodeX4);
  task.set(kPulsesPerRevolution, 1024);
  task.set(kInitialAngle, 90.0);
  tCICounterRecord r = compile(task);
  // X4 decoding counts 4 times per pulse, so a turn has 4096 counts and 90 degrees are 1024. The B
  // signal sits in the third input; the second stays 0 until the Z index is enabled.
  EXPECT_THAT((std::vector<i64>{r.initialCount, r.decoding, r.third.line, r.second.filter}), ElementsAre(1024, 2, 1, 0));
  EXPECT_EQ(read(task, {static_cast<u32>(-2048)}), -180);
  task.set(kPulsesPerRevolution, 512);
  EXPECT_EQ(read(task, {static_cast<u32>(-2048)}), -360);  // the scale follows

  task.set(kInitialAngle, -0.4);
  // The start is a whole number of pulses: -0.4 degrees is about -0.57 pulse, which becomes -1
  // pulse or -4 counts. Reading the property gives the angle really used, -360 / 512.
  EXPECT_EQ(compile(task).initialCount, static_cast<u32>(-4));
  EXPECT_EQ(task.get(kInitialAngle), -0.703125);
  task.set(kZIndexEnable, 1);
  EXPECT_THAT(refusal(task), StartsWith("-201298 43=property 8606, 25=\"/Dev1Bank1/PFI1\", 43=property 8607"));
  task.set(kEncoderZInput.terminal, u"PFI7");
  task.set(kZIndexPhase, kALowBHigh);
  task.set(kZIndexValue, 180.0);
  // Two-pulse decoding counts once per pulse, so 180 degrees are now 256 counts, half of 512.
  task.set(kEncoderType, kDecodeTwoPulse);
  r = compile(task);
  EXPECT_THAT((std::vector<i64>{r.mode, r.decoding, r.second.line, r.indexPhase, r.resetValue}), ElementsAre(2, 0, 7, 1, 256));

  // About 1.4e12 counts can't be held in 32 bits. This is refused instead of saturated, and the
  // error names both properties that lead to it.
  task.set(kInitialAngle, 1e12);
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 2165, 83=512, 43=property 2177, 83=1000000000000"));
  task.set(kInitialAngle, 5.9);
  // In ticks no scale applies: the start is cut to 5, and a word of 17 reads as 17.
  task.set(kAngleUnits, kTicks);
  EXPECT_EQ(compile(task).initialCount, 5u);
  EXPECT_EQ(read(task, {17}), 17);
}

TEST_F(counterMeasurements, followAnEncodersVelocity) {
  tCounterTask task(u"Dev1Bank1/ctr0", kAngularVelocity);
  task.set(kVelocityEncoderType, kDecodeX4);
  task.set(kVelocityPulsesPerRevolution, 500);
  task.set(kCounterMinimum, 60.0);
  task.set(kCounterMaximum, 6000.0);
  const tCICounterRecord r = compile(task);  // 500 Hz to 50 kHz
  // 60 turns a minute at 500 pulses are 500 Hz, whose period is 200000 ticks. The range is
  // reckoned in pulses, whereas the words hold X4 counts, so 2000 counts in 1 s make one turn.
  EXPECT_THAT((std::vector<u32>{r.divisor, r.measurementTime, r.timeout}), ElementsAre(5, 200000, 300000));
  EXPECT_DOUBLE_EQ(read(task, {100000000, 2000}), 60);
  task.set(kVelocityBInput.terminal, u"PFI0");
  EXPECT_THAT(refusal(task), StartsWith("-201298 43=property 8605, 25=\"/Dev1Bank1/PFI0\", 43=property 8606"));
}

TEST_F(counterMeasurements, takeOnlyTheExpectedRangeInOtherAngularUnits) {
  tCounterTask plain(u"Dev1Bank1/ctr0", kAngularVelocity);
  plain.set(kAngularVelocityUnits, kRadiansPerSecond);
  EXPECT_THAT(plain.takeError(), StartsWith("-200077"));

  tProductVariant module(tTestProducts::kModule, tTestProducts::kModule);
  std::vector<tDefault> rows(module.defaults.velocity.begin(), module.defaults.velocity.end());
  // The added row lets this module accept all three units, with revolutions per minute still the
  // default. The variant is registered before the tasks below are made.
  rows.push_back({kAngularVelocityUnits, kRevolutionsPerMinute, kOneOf<kRevolutionsPerMinute, kRadiansPerSecond, kDegreesPerSecond>});
  module.defaults.velocity = rows;
  const tAddedProduct added(module.product, module.defaults);
  for (const auto& [units, oneTurn] : {std::pair(kRadiansPerSecond, 2 * std::numbers::pi), {kDegreesPerSecond, 360}}) {
    tCounterTask task(u"Dev1Bank1/ctr0", kAngularVelocity);
    task.set(kAngularVelocityUnits, units);
    task.set(kVelocityPulsesPerRevolution, 512);
    task.set(kCounterMinimum, oneTurn);
    task.set(kCounterMaximum, 100 * oneTurn);
    const tCICounterRecord r = compile(task);  // 512 Hz to 51.2 kHz
    // The slowest signal of 512 Hz has a period of 195312.5 ticks, rounded up to 195313; the
    // timeout is rounded from 292968.75, not from 1.5 times the rounded period.
    EXPECT_THAT((std::vector<u32>{r.divisor, r.measurementTime, r.timeout}), ElementsAre(5, 195313, 292969));
    EXPECT_DOUBLE_EQ(read(task, {100000000, 512}), 60);  // one turn a second, in revolutions per minute
  }
}

TEST_F(counterMeasurements, refusePulsesWithoutASize) {
  // A zero is refused when the task is verified, and the same task must start once the value is 2,
  // so a refusal leaves nothing behind that blocks it.
  const auto expectRefusal = [](i32 usage, auto key) {
    tCounterTask task(u"Dev1Bank1/ctr0", usage);
    task.set(key, 0);
    EXPECT_THAT(refusal(task), StartsWith("-200077 43=property " + std::to_string(key.id)));
    task.set(key, 2);
    EXPECT_EQ(task.start(), 0);
  };
  expectRefusal(kAngularPosition, kPulsesPerRevolution);
  expectRefusal(kLinearPosition, kDistancePerPulse);
  expectRefusal(kAngularVelocity, kVelocityPulsesPerRevolution);
  expectRefusal(kLinearVelocity, kVelocityDistancePerPulse);
}

TEST_F(counterMeasurements, agreeOnWhatTheirModuleHasOnce) {
  tCounterTask task(u"Dev1Bank1/ctr0:1");
  const tCounterTask::tChannels first{u"Dev1Bank1/ctr0"}, second{u"Dev1Bank1/ctr1"};
  task.set(kSharedInputLevel, 2.5, first);
  task.set(kCountInput.configuration, kReferenced, first);
  // Only the last counter of the list is marked. The second counter isn't referenced yet, so its
  // different level of 4 does no harm, and the shared level comes from the first: 2.5 * 2048 =
  // 0x1400.
  EXPECT_EQ(compile(task).isLast, 0u);
  EXPECT_EQ(compile(task, 1).isLast, 1u);
  EXPECT_EQ(task.findSettings<tBRXCartridgeCICounterSettings>()->list.sharedLevel, 0x1400u);

  // Both counters may use PFI0 if they agree on how it is set up. Each step from here settles one
  // difference and brings in the next: configuration, shared level, logic level, filter. A set()
  // without channels applies to both counters, and at the end the task starts.
  task.set(kCountInput.terminal, u"PFI0", second);
  EXPECT_THAT(refusal(task), StartsWith("-201508 1="));
  task.set(kCountInput.configuration, kReferenced, second);
  EXPECT_THAT(refusal(task), StartsWith("-209807 43=property 12471, 83=2.5, 43=property 12471, 83=4"));
  task.set(kSharedInputLevel, 2.5);
  task.set(kCountInput.logicLevel, kPulledUp, second);
  EXPECT_THAT(refusal(task), StartsWith("-201509"));
  task.set(kCountInput.logicLevel, kPulledUp);
  task.set(kCountInput.filter.enable, 1, first);
  EXPECT_THAT(refusal(task), StartsWith("-201510"));
  task.set(kCountInput.filter.enable, 1);
  EXPECT_EQ(task.start(), 0);
}
