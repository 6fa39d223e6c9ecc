/*
 * Checks how a module's input channel turns the attributes that a user sets into a range, limits,
 * an excitation, input numbers and codes in the front-end record, and which error names the cause
 * when no choice is left. A test changes attributes or the simulated bank and then either reads a
 * record, which verifies first, or takes the error of a refused verify. Most tests use one task
 * for a chain of steps, so a step starts from the attributes the earlier ones left, and a refusal
 * must not prevent recovery. Readings with known codes confirm that the scaling fits the chosen
 * range.
 */
#include "tBRXCartridgeAIChannelExpert.h"
#include "channelReadings.h"
#include "lackOfMemory.h"

using namespace nHostTest;

namespace {
constexpr f64 kSteps = 16777215;
const tInputTask::tChannels kFirst{u"Dev1Bank1/ai0"}, kSecond{u"Dev1Bank1/ai1"};

std::pair<f64, f64> limitsOf(tInputTask& task) { return {task.get(kInputMinimum), task.get(kInputMaximum)}; }
std::pair<f64, f64> rangeOf(tInputTask& task) { return {task.get(kInputRangeLow), task.get(kInputRangeHigh)}; }
auto isAround(f64 limit) { return testing::Pair(DoubleEq(-limit), DoubleEq(limit)); }

// Internal excitations of both kinds that all channels share, and none; "ai3" lacks the strongest current.
constexpr tExcitationRecord kVolt{tExcitationOrigin::kInternal, {1}}, kWeak{tExcitationOrigin::kInternal, {1, -3, kCurrentQuantity}},
    kUsual{tExcitationOrigin::kInternal, {2, -3, kCurrentQuantity}}, kStrong{tExcitationOrigin::kInternal, {4, -3, kCurrentQuantity}};
constexpr const tExcitationRecord* kExcitationList[] = {&kVolt, &kWeak, &kUsual, &kStrong, &kNoExcitation};
// The number is the positive input that the exclusion holds for; other inputs keep the current.
constexpr tExcitationExclusion kExclusions[] = {{tExcitationExclusion::kPositiveInput, &kStrong, 3}};
constexpr tExcitationTable kExcitations{.maximumCurrent = &kStrong,
                                        .defaultCurrent = &kUsual,
                                        .excitations = kExcitationList,
                                        .exclusions = kExclusions};
constexpr tDefault kAnyExcitation[] = {{kExcitationSource, kNone, kOneOf<kNone, kInternal, kExternal>}};

struct tExcitedTask : tChannelTask {
  // The table and the defaults go into the bank first, because the channels are added right here
  // and take their attributes from it.
  explicit tExcitedTask(const tWString& channels) : tChannelTask(tTestBank::kMultiplexed) {
    bank.frontEnd.excitation = &kExcitations;
    bank.addChannelDefaults(kAnyExcitation);
    add(channels);
  }
  // Without a list of channels the three attributes are set on the whole task, and with one they
  // override it for those channels.
  void excite(i32 quantity, f64 value, const tChannels& channels = {}) {
    set(kExcitationSource, kInternal, channels);
    set(kExcitationVoltageOrCurrent, quantity, channels);
    set(kExcitationValue, value, channels);
  }
};

struct tGroundableTask : tChannelTask {  // two bridges on a bank that can switch them to its ground
  tGroundableTask() : tChannelTask(tTestBank::kP4450) {
    static constexpr tInternalChannel kInputs[] = {{u"_external_channel"}, {u"_aignd_vs_aignd", 257, 257}};
    static constexpr const char16_t* kNames[] = {u"_external_channel", u"_aignd_vs_aignd"};
    // The 2 is the number of names and has to grow with the list above.
    static constexpr nKVVIQ200::tDiscreteRangeFlyweight<tCIWString> kChoice{kNames, 2, 0, 0};
    static constexpr tDefault kRows[] = {{kInternalChannel, u"_external_channel", kChoice}};
    bank.frontEnd.internalChannels = kInputs;
    bank.addChannelDefaults(kRows);
    add(u"Dev1Bank1/ai0:1", kBridge);
    // Widens the permitted couplings, so that a test can ask for the ground and for AC and learn
    // what verify says to it.
    for (const auto* input : {u"ai0", u"ai1"}) ofChannel(input, kCoupling).setRange(kOneOf<kDC, kAC, kGround>, status);
  }
};
}

TEST(inputRange, aThermocoupleInputHasTheNarrowOne) {
  tChannelTask task(tTestBank::kP4420, u"Dev1Bank1/ai2");
  setLimits(task, -0.05, 0.05);
  // Limits of 0.05 V are widened to those of the range that covers them; the limits read back are
  // the range's, not the user's.
  EXPECT_THAT(rangeOf(task), isAround(0.078125));
  EXPECT_THAT(limitsOf(task), isAround(0.078125));
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(0, DoubleEq(0.15625 / kSteps)));
  EXPECT_EQ(task.get(kInputRawFormat), 6);
  const auto& record = recordOf(task);
  // The negative input is 8 above the positive one: 2 and 10. The maximum is kept as a decimal,
  // with the mantissa 78125 for 0.078125 V.
  EXPECT_EQ(std::tuple(record.positiveInput, record.negativeInput, record.multiplexerSelect, record.maximum.mantissa), std::tuple(2, 10, 2u, 78125));
  EXPECT_EQ(std::tuple(record.usageRow, record.bridgeConfiguration, record.excitation.kind), std::tuple(8, 4, 3));
  EXPECT_DOUBLE_EQ(readCodes(task, {-1000}), -1000 * 0.15625 / kSteps);

  setLimits(task, -1, 1);
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-200077 166=property 6110, 36=-1, 152=-0.078125, 153=0.078125\n*0=Dev1Bank1/ai2"));
  setLimits(task, 0.01, 0.01);
  // Equal limits are refused: the minimum, 6110, has to lie below the maximum, 6109.
  EXPECT_EQ(refusal(task), "-200082 43=property 6110, 83=0.01, 43=property 6109, 83=0.01\n0=Dev1Bank1/ai2");
  task.set(kInputRangeHigh, 1);
  EXPECT_EQ(refusal(task), "-200077 43=property 6165, 36=1, 19=0.078125\n0=Dev1Bank1/ai2");
  // 0.07 is no end of a range, so the range that covers it is taken.
  task.set(kInputRangeHigh, 0.07);
  EXPECT_THAT(rangeOf(task), isAround(0.078125));
  task.set(kInputRangeHigh, 0.005);
  // The minimum is still 0.01 from above, and a range that ends at 0.005 can't contain it.
  EXPECT_THAT(refusal(task), StartsWith("-200082 43=property 6110, 83=0.01, 43=property 6165, 83=0.005"));
}

TEST(inputRange, theNarrowestThatCoversTheLimitsWinsAndBipolarOnesWinATie) {
  static constexpr tScaledDecimalRange kUpTo2{{0}, {2}}, kAround1{{-1}, {1}}, kAround2{{-2}, {2}};
  static constexpr const tScaledDecimalRange* kList[] = {&kUpTo2, &kAround1, &kAround2};
  static constexpr tInputRangeTable kRanges{kList};
  tChannelTask task(tTestBank::kMultiplexed);
  task.bank.frontEnd.ranges = &kRanges;
  task.bank.converter.resolution = 16;
  task.add(u"Dev1Bank1/ai0");
  const struct {
    std::pair<f64, f64> limits, range;
    // From 0 to 1, the ranges 0 to 2 and -1 to 1 are both 2 V wide and the bipolar one wins. From
    // 0 to 1.5 the latter is too small, and 0 to 2 beats the 4 V of -2 to 2. An excess of 5e-8
    // over a limit is tolerated. With 16 bits, the unipolar range has format 3 and the bipolar
    // ones have 4.
    i32 format;
  } cases[] = {{{0, 1}, {-1, 1}, 4}, {{0, 1.5}, {0, 2}, 3}, {{-1.5, 0}, {-2, 2}, 4}, {{-1.00000005, 1}, {-1, 1}, 4}};
  for (const auto& [limits, range, format] : cases) {
    setLimits(task, limits.first, limits.second);
    EXPECT_EQ(rangeOf(task), range) << limits.first << " to " << limits.second;
    EXPECT_EQ(task.get(kInputRawFormat), format);
    // The limit of the range is that of the widest one in the table, whichever range is chosen.
    EXPECT_EQ(task.get(kInputRangeLimitHigh), 2);
  }

  // A single value follows new limits before the next verify.
  auto* scaler =
      queryChainToParent<nKVVIQ200::iChannelExpertScaler>(getTaskObject(*task.task.get()).getChannelExpert(kFirst[0], task.status), task.status);
  ASSERT_TRUE(scaler);
  for (const auto& [limit, code] : {std::pair(2, 8192), {1, 16384}}) {
    setLimits(task, -limit, limit);
    // Half a volt is a quarter of 2 V and half of 1 V, so of 32768 codes it gets 8192 and then
    // 16384.
    EXPECT_EQ(scaler->scaleValue(0.5, 0, kFromEndToHere, 0, nullptr, task.status), code);
  }
}

TEST(inputRange, whenNoneIsLeftTheErrorNamesTheCause) {
  static constexpr tScaledDecimalRange kSmall{{-1}, {1}}, kLarge{{-2}, {2}};
  static constexpr const tScaledDecimalRange* kList[] = {&kSmall, &kLarge};
  // Each row rules out one range under one condition. A condition that rules out both, such as the
  // 1 V excitation or the referenced wiring, is the one that the error names.
  static constexpr tRangeConstraint kConstraints[] = {
      {.range = &kSmall, .excitation = &kVolt},           {.range = &kLarge, .excitation = &kVolt},
      {.range = &kLarge, .excitation = &kWeak},           {.range = &kSmall, .wiring = tWiring::kReferenced},
      {.range = &kLarge, .wiring = tWiring::kReferenced}, {.range = &kLarge, .wiring = tWiring::kNonreferenced},
      {.range = &kSmall, .usage = tUsage::kThermocouple}, {.range = &kLarge, .usage = tUsage::kThermocouple}};
  static constexpr tInputRangeTable kRanges{kList, kConstraints};
  tExcitedTask task(u"Dev1Bank1/ai0");
  task.bank.frontEnd.ranges = &kRanges;
  task.excite(kVoltage, 1);
  EXPECT_EQ(refusal(task), "-200077 43=property 6133, 36=1, 19=0.001\n0=Dev1Bank1/ai0");
  // 1 mA rules out only the large range, so the small one is left until the wiring takes it away
  // too.
  task.excite(kCurrent, 0.001);
  task.set(kTerminalConfiguration, kReferenced);
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-200077 43=property 4247, 36=.*10083, 19=.*10078.*0=Dev1Bank1/ai0"));
  task.set(kTerminalConfiguration, kNonreferenced);
  // The nonreferenced wiring and the current both rule out the large range, and the small one
  // remains.
  EXPECT_EQ(refusal(task), "0");
  task.set(kInputUsage, kThermocouple);
  // A thermocouple rules out both ranges, and this cause is reported by the general error without
  // a property.
  EXPECT_THAT(refusal(task), StartsWith("-50150"));
}

TEST(inputRange, scalesSingleValuesWithinItsLimits) {
  tChannelTask task(tTestBank::kP4410, u"Dev1Bank1/ai0");
  setLimits(task, 0, 5);
  // The limits of 0 and 5 V are replaced by those of the range, -10 and 10 V.
  EXPECT_THAT(limitsOf(task), isAround(10));
  auto* channel = queryChainToParent<iBRXAIChannelQueries>(getTaskObject(*task.task.get()).getChannelExpert(kFirst[0], task.status), task.status);
  auto* scaler = queryChainToParent<nKVVIQ200::iChannelExpertScaler>(channel, task.status);
  ASSERT_TRUE(scaler);
  EXPECT_EQ(channel->getScaling(task.status).maximum, 10);
  u32 inverted = 0;
  // 0x400000 is half of 0x800000, the number of codes on one side of zero, and so gives half of 10
  // V.
  EXPECT_EQ(scaler->scaleValue(0x400000, 0, kFromHereToEnd, 0, &inverted, task.status), 5);
  // With 1 as the fourth argument a value beyond the range is cut to its end, in either direction.
  EXPECT_EQ(scaler->scaleValue(1e8, 0, kFromHereToEnd, 1, &inverted, task.status), 10);
  EXPECT_EQ(scaler->scaleValue(-11, 0, kFromEndToHere, 1, &inverted, task.status), -0x800000);
  EXPECT_EQ(inverted, 0u);
  // With 0 as the fourth argument the same value is an error.
  scaler->scaleValue(-11, 0, kFromEndToHere, 0, &inverted, task.status);
  EXPECT_EQ(takeReport(task), "-200077 0=Dev1Bank1/ai0");
}

TEST(bridgeInput, followsItsExcitation) {
  tChannelTask task(tTestBank::kP4450, u"Dev1Bank1/ai0", kVoltageWithExcitation);
  task.set(kExcitationValue, 3.3);
  // The bank has 3, 5 and 10 V, and a value in between is rounded down: 3.3 becomes 3.
  EXPECT_EQ(task.get(kExcitationValue), 3);
  // The range is a ratio of 0.038 to the excitation, so at 3 V the limits are 0.114 V.
  EXPECT_THAT(limitsOf(task), isAround(0.114));
  EXPECT_DOUBLE_EQ(readCodes(task, {1}), 3 * 0.076 / kSteps);

  // An excess of 5e-8 over the highest voltage still counts as 10 V, unlike the 10.1 V of a later
  // test.
  task.set(kExcitationValue, 10.00000005);
  EXPECT_THAT(limitsOf(task), isAround(0.38));
  EXPECT_THAT(rangeOf(task), isAround(0.038));
  EXPECT_DOUBLE_EQ(readCodes(task, {1}), 10 * 0.076 / kSteps);
  EXPECT_EQ(std::tuple(recordOf(task).excitation.kind, recordOf(task).excitation.value.mantissa), std::tuple(1, 10));

  // Limits that were fine at 10 V are not at 3 V; what the user has measured counts for more than either.
  setLimits(task, -0.3, 0.3);
  task.verify();
  // At 3 V the largest signal is 0.114 V, less than the 0.3 V that was accepted at 10 V, where
  // 0.38 V fit.
  task.set(kExcitationValue, 3);
  EXPECT_THAT(refusal(task), StartsWith("-200077 166=property 6110"));
  task.set(kExcitationActualValue, 8);
  // 8 * 0.038 = 0.304 V, which holds the 0.3 V again although the nominal excitation is still 3 V.
  EXPECT_THAT(limitsOf(task), isAround(0.304));
  EXPECT_DOUBLE_EQ(readCodes(task, {1}), 8 * 0.076 / kSteps);
}

TEST(bridgeInput, comparesItsLimitsOnlyInOneUnit) {  // those of the range are in V/V
  tChannelTask task(tTestBank::kP4450, u"Dev1Bank1/ai0", kVoltageWithExcitation);
  task.set(kExcitationValue, 10);
  setLimits(task, 0.05, 0.2);
  // As a bare number 0.038 is below the minimum of 0.05, but one is in V/V and the other in V. At
  // 10 V the maximum of 0.2 V is a ratio of 0.02 and fits.
  task.set(kInputRangeHigh, 0.038);
  EXPECT_EQ(refusal(task), "0");
  EXPECT_THAT(rangeOf(task), isAround(0.038));
  // Both ends of the range share a unit, so here the comparison applies and equal ends are
  // refused.
  task.set(kInputRangeLow, 0.038);
  EXPECT_THAT(refusal(task), StartsWith("-200082 43=property 6166, 83=0.038, 43=property 6165, 83=0.038"));
}

TEST(bridgeInput, refusesWhatTheBankCannotDoAndRecovers) {
  tChannelTask task(tTestBank::kP4450, u"Dev1Bank1/ai0", kStrainGage);
  // 10.1 is above the highest choice, and the others have no choice at or below them to be rounded
  // down to.
  for (const f64 volts : {10.1, 2.9, 0.0, -3.0}) {
    task.set(kExcitationValue, volts);
    EXPECT_THAT(refusal(task), testing::MatchesRegex("-200077 43=property 6133, 36=[-.0-9]*, 19=3.*5.*10\n0=Dev1Bank1/ai0")) << volts;
  }
  task.set(kExcitationValue, 10);
  task.set(kBridgeConfiguration, kQuarterBridge);
  // Neither setting is wrong by itself: the completion with 350 ohms doesn't go with 10 V, and the
  // error names both. At 5 V it is accepted.
  EXPECT_EQ(refusal(task), "-201298 166=property 6124, 83=350, 86=property 6133, 83=10\n0=Dev1Bank1/ai0");
  task.set(kExcitationValue, 5);
  EXPECT_EQ(std::tuple(recordOf(task).bridgeConfiguration, recordOf(task).quarterBridgeCompletion), std::tuple(2, 2u));
  EXPECT_DOUBLE_EQ(readCodes(task, {1}), 5 * 0.076 / kSteps);

  task.set(kExcitationVoltageOrCurrent, kCurrent);
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 6134"));
  task.set(kExcitationVoltageOrCurrent, kVoltage);
  task.set(kExcitationIdleBehavior, 12526);
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 12472"));
  task.set(kBridgeUsedForScaling, 0);
  // The idle behavior that was refused above is still set, so this error comes before that one.
  EXPECT_THAT(refusal(task), StartsWith("-201127"));
}

TEST(bridgeInput, aGroundedFirstChannelLeavesTheOthersTheirInputs) {
  tGroundableTask task;
  task.set(kCoupling, kGround, kFirst);
  ASSERT_EQ(refusal(task), "0");
  // 257 is the ground input. It takes the place of ai0's own input, while ai1 keeps input 1.
  EXPECT_THAT(task.listInputs(), ElementsAre(257, 1));
}

TEST(bridgeInput, groundCouplingAndTheGroundInputGoTogether) {
  tGroundableTask task;
  task.set(kCoupling, kGround, kSecond);
  // A new excitation asks for a new verify, which must work with the ground input that the
  // previous one put in.
  for (const f64 volts : {3, 5}) {  // the second verify finds what the first did
    task.set(kExcitationValue, volts);
    EXPECT_EQ(std::tuple(recordOf(task, 1).isGroundCoupled, recordOf(task, 1).positiveInput), std::tuple(1u, 257));
    EXPECT_EQ(recordOf(task).isGroundCoupled, 0u);
  }
  task.set(kCoupling, kAC, kSecond);
  EXPECT_THAT(refusal(task), StartsWith("-201498 43=property 100"));
  task.set(kCoupling, kDC, kSecond);
  // The name is compared without regard to case. It is refused while ai1 has a different internal
  // channel and accepted as soon as both have the same.
  task.set(kInternalChannel, u"_AIGND_vs_aignd", kFirst);
  EXPECT_THAT(refusal(task), StartsWith("-200573 43=property 8600, 83=_"));
  task.set(kInternalChannel, u"_aignd_vs_aignd", kSecond);
  // DC was set by hand on ai1 and contradicts the ground input. The coupling of ai0 was never set,
  // so it simply follows to the ground.
  EXPECT_EQ(refusal(task), "-201125 0=Dev1Bank1/ai1");
  EXPECT_EQ(task.ofChannel(u"ai0", kCoupling).getCoercedValue(), kGround);
}

TEST(bridgeInput, softwareCompletesAQuarterBridgeFromItsResistance) {
  // The gage is measured in ohms, from 0 to 390, and the voltage of the bridge is computed from
  // that.
  static constexpr tScaledDecimalRange kOhms{{0, 0, kResistanceQuantity}, {390, 0, kResistanceQuantity}};
  static constexpr const tScaledDecimalRange* kList[] = {&kOhms};
  static constexpr tInputRangeTable kRanges{kList};
  static constexpr tBridgeRecord kGage{{{-0.038, 0.038}}, true};
  tChannelTask task(tTestBank::kP4450);
  static constexpr nKVOVRLP100::tDiscreteSampleRateCaps::tEntry kDelay[] = {{&kOhms, 0.0}};  // the clock needs one for each range
  static constexpr nKVOVRLP100::tDiscreteSampleRateCaps kDelays{kDelay};
  static constexpr tFilterRecord kFilters[] = {{.maximumRate = 102400, .delays = &kDelays}};
  static constexpr tOversamplingRecord kFactors[] = {{.factor = 4096, .filters = kFilters}};
  static constexpr tOversamplingTable kOversampling{.records = kFactors, .divisorCount = 5};
  // Has to be in place before the channel is added, since add sets a sample clock where the bank
  // has such a table.
  task.bank.timing.oversampling = &kOversampling;
  task.bank.frontEnd.bridge = &kGage;
  task.bank.frontEnd.ranges = &kRanges;
  task.add(u"Dev1Bank1/ai0", kStrainGage);
  task.set(kBridgeConfiguration, kQuarterBridge);
  setLimits(task, -0.05, 0.05);
  EXPECT_EQ(rangeOf(task), std::pair(0.0, 390.0));
  // The bridge voltage is 3 V * (350 / (350 + R) - 0.5). It falls as R rises, so the lower limit
  // comes from 390 ohms, about -0.081 V, and the upper one from 0 ohms, 1.5 V.
  EXPECT_THAT(limitsOf(task), testing::Pair(DoubleEq(3 * (350.0 / 740 - 0.5)), 1.5));
  // The division by 39 has no remainder. The code is 15/39 of the span, which is 150 ohms of 390,
  // and 350 / 500 - 0.5 = 0.2 gives 0.6 V.
  EXPECT_NEAR(readCodes(task, {16777215 / 39 * 15}), 3 * (350.0 / 500 - 0.5), 1e-5);
}

TEST(excitation, roundsDownButCurrentsFromTheDefaultOnUp) {
  tExcitedTask task(u"Dev1Bank1/ai0");
  EXPECT_EQ(recordOf(task).excitation.kind, 3);
  // The default is 2 mA. Below it 1.5 mA goes down to 1 mA, above it 2.1 mA goes up to 4 mA, and 0
  // is the choice of no excitation.
  for (const auto& [wanted, given] : {std::pair(0.0015, 0.001), {0.002, 0.002}, {0.0021, 0.004}, {0.0, 0.0}}) {
    task.excite(kCurrent, wanted);
    EXPECT_DOUBLE_EQ(task.get(kExcitationValue), given) << wanted;
  }
  task.set(kExcitationIdleBehavior, 12526);
  EXPECT_EQ(recordOf(task).excitationIdleBehavior, 12526);
  task.excite(kCurrent, 0.005);
  // Above the strongest current there is nothing to round up to, so the error lists what there is.
  EXPECT_THAT(refusal(task), testing::ContainsRegex("-200077 43=property 6133, 36=0.005, 19=0.*0.001.*0.002.*0.004"));
  task.set(kExcitationSource, kExternal);
  // The attribute permits an external source, but the table has no such excitation and verify
  // refuses it.
  EXPECT_THAT(refusal(task), testing::ContainsRegex("-200077 43=property 6132, 36=.*10167, 19=.*10200.*10230"));

  task.excite(kCurrent, 0.002);
  task.bank.input.model = 13;
  EXPECT_THAT(refusal(task), StartsWith("-201172 [86]\n166=property 6132"));
}

TEST(excitation, aMicrophoneGetsACurrentUnlessItsChannelLacksIt) {
  // Takes the default current of 2 mA away from microphones. The other row holds for the negative
  // input 257 and must not affect ai0.
  static constexpr tExcitationExclusion kLacking[] = {{tExcitationExclusion::kUsage, &kUsual, static_cast<u32>(tUsage::kMicrophone)},
                                                      {tExcitationExclusion::kNegativeInput, &kStrong, 257}};  // of another channel
  constexpr i32 kMicrophoneUsage = 10354;
  // A copy that can be changed. It is declared before the task because the bank refers to it.
  tExcitationTable table = kExcitations;
  table.exclusions = kLacking;
  tExcitedTask task(u"Dev1Bank1/ai0");
  task.bank.frontEnd.excitation = &table;
  task.ofChannel(u"ai0", kInputUsage).setRange(kOneOf<kVoltage, kMicrophoneUsage>, task.status);
  task.set(kExcitationSource, kInternal);
  task.set(kInputUsage, kMicrophoneUsage);
  setLimits(task, -0.01, 0.01);
  task.set(kExcitationValue, 0.002);
  // 2 mA would fit exactly but is excluded for this usage, so the value goes up to the next
  // current, 4 mA.
  EXPECT_DOUBLE_EQ(task.get(kExcitationValue), 0.004) << task.takeError();

  task.set(kInputUsage, kVoltage);
  task.set(kExcitationValue, 1);
  // The quantity was never set by the test; it follows the usage, from a current for the
  // microphone to a voltage here.
  EXPECT_EQ(task.get(kExcitationVoltageOrCurrent), kVoltage) << task.takeError();
}

TEST(excitation, thatIsSharedMustComeOutTheSameOnAllChannels) {
  tExcitedTask task(u"Dev1Bank1/ai0, Dev1Bank1/ai3");
  // ai0 goes up from 3 mA to 4 mA. ai3 lacks that current, so the two come out different and the
  // error names ai3.
  task.excite(kCurrent, 0.003);
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-200257 .86.\n166=property 6132, [^\n]*\n166=property 6133, 83=0.003\n0=Dev1Bank1/ai3"));
  task.excite(kVoltage, 1, kFirst);
  EXPECT_THAT(refusal(task), HasSubstr("166=property 6134"));
  task.excite(kCurrent, 0.002, kFirst);
  // ai3 still asks for 3 mA and ends at 2 mA, since 4 mA is excluded for it. That agrees with the
  // 2 mA of ai0, so what counts is the result, not the wish.
  EXPECT_EQ(recordOf(task, 1).excitation.value.mantissa, 2);
}

TEST(multiplexedInput, choosesItsInputsByTerminalConfigurationAndInternalChannel) {
  tChannelTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai5");
  const auto inputs = [&] { return std::tuple(recordOf(task).positiveInput, recordOf(task).negativeInput, recordOf(task).multiplexerSelect); };
  // Differential: input 5 with 5 + 8 = 13. With an offset of 16 further down, the negative input
  // becomes 21.
  EXPECT_EQ(inputs(), std::tuple(5, 13, 5u));
  task.bank.frontEnd.scanListSize = 16;
  task.bank.frontEnd.differentialInputOffset = 16;
  task.set(kTerminalConfiguration, kDifferential);
  EXPECT_EQ(inputs(), std::tuple(5, 21, 0u));
  task.bank.product.model = "KV Q623";
  task.set(kInputMaximum, 1);
  // This model turns the differential wiring that was set above into a referenced one, and the
  // negative input becomes the ground, 257.
  EXPECT_EQ(task.get(kTerminalConfiguration), kReferenced);
  EXPECT_EQ(inputs(), std::tuple(5, 257, 0u));
  task.set(kInternalChannel, u"_calref_vs_aignd");
  // An internal channel replaces both inputs of the physical channel.
  EXPECT_EQ(inputs(), std::tuple(258, 257, 0u));
  task.set(kPhysicalChannel, u"Dev1Bank1/ai4");
  EXPECT_THAT(refusal(task), StartsWith("-200452 43=property 6389"));
}

TEST(multiplexedInput, measuresResistanceAndCurrentInTheirOwnRanges) {
  tChannelTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai0", kResistance);
  setLimits(task, 100, 200);
  task.set(kResistanceConfiguration, 3);
  // Two and four wires are offered but not three, so the value is refused and not rounded.
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-200077 43=property 6273, 36=[^,]*3, 19=[^3]*2[^3]*4\n0=Dev1Bank1/ai0"));
  task.set(kResistanceConfiguration, 4);
  EXPECT_EQ(recordOf(task).resistanceCode, 4);
  EXPECT_EQ(rangeOf(task), std::pair(0.0, 10000.0));

  task.set(kInputUsage, kCurrent);
  setLimits(task, 0.004, 0.02);
  EXPECT_THAT(rangeOf(task), isAround(0.02));
  // The four wires are still set, but a current input doesn't put them in its record, and the
  // attribute can no longer be read.
  EXPECT_EQ(recordOf(task).resistanceCode, 0);
  task.get(kResistanceConfiguration);
  EXPECT_THAT(takeReport(task), StartsWith("-200452"));
}

TEST(multiplexedInput, filtersAtTheListedCutoffs) {
  tChannelTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai0:1");
  task.set(kFilterEnable, 1);
  task.set(kFilterCutoff, 60);
  EXPECT_THAT(refusal(task), StartsWith("-50256"));
  for (const i32 model : {23, 25}) {
    task.bank.input.model = model;
    // 0.23 and then 0.25: a new value in each pass, so that the changed model takes effect at the
    // next verify.
    task.set(kInputMaximum, model / 100.0);
    EXPECT_EQ(std::tuple(recordOf(task).isFiltered, recordOf(task).filterCode), std::tuple(1u, 8u));
  }
  task.set(kFilterCutoff, 61, kSecond);
  // Cutoffs are not rounded: 61 is refused although 60 and 100 are in the list.
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-200077 43=property 6147, 36=61, 19=50.*60.*100\n0=Dev1Bank1/ai1"));
  task.set(kFilterEnable, 0, kSecond);
  // With its filter off, the cutoff of 61 that is still set on ai1 does no harm.
  EXPECT_EQ(recordOf(task, 1).filterCode, 0u);
  task.bank.frontEnd.hasCommonFilter = true;
  task.set(kFilterCutoff, 50);
  // The filter is now shared by the channels, so one that is on and one that is off exclude each
  // other.
  EXPECT_THAT(refusal(task), StartsWith("-200106 43=property 6146"));
}

TEST(autoZero, subtractsTheGroundThatAHiddenChannelMeasures) {
  tChannelTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai0:2");
  task.set(kAutoZeroMode, kEverySample, {kFirst[0], u"Dev1Bank1/ai2"});
  EXPECT_EQ(task.get(kGroundReferenceChannel, kFirst), u"_Dev1Bank1/_aignd_vs_aignd");
  // The hidden channel comes first in the scan. Place 0 is the ground, place 1 is ai0 with its
  // subtraction, and place 2 is ai1, which has none.
  EXPECT_EQ(std::tuple(recordOf(task).autoZeroCode, recordOf(task, 1).autoZeroCode, recordOf(task, 2).autoZeroCode), std::tuple(0u, 2u, 0u));
  // Four codes for three channels, because the ground is scanned too: 1100 - 100 leaves 1000 codes
  // for ai0.
  EXPECT_NEAR(readCodes(task, {100, 1100, 0, 0}), 1000 * 0.15625 / kSteps, 1e-15);

  task.set(kAutoZeroMode, kOnce, kSecond);
  // Channels with auto zero must agree on the mode: once on ai1 doesn't go with every sample on
  // the other two.
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-201098 .86.\n166=property 5984, 83=.*10164\n166=property 5984, 83=.*10244\n0=Dev1Bank1/ai1"));
  task.set(kAutoZeroMode, kNone);
  // The hidden channel is gone, so three codes suffice and the first one belongs to ai0 again,
  // with nothing subtracted.
  EXPECT_DOUBLE_EQ(readCodes(task, {1100, 0, 0}), 1100 * 0.15625 / kSteps);
}

TEST(autoZero, isNotForSensorsNorForAReferenceThatTheUserNames) {
  tChannelTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai0, Dev1Bank1/_cjtemp0");
  task.set(kAutoZeroMode, kOnce, {u"Dev1Bank1/_cjtemp0"});
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 5984"));
  task.set(kAutoZeroMode, kNone);
  task.set(kGroundReferenceChannel, u"mine", kFirst);
  task.set(kAutoZeroMode, kOnce, kFirst);
  // The scan has just the two channels of the task, since no hidden one is made for a reference
  // that the user has named. The task has no channel called mine, and that shows when it runs.
  readCodes(task, {0, 0});
  EXPECT_THAT(takeReport(task), StartsWith("-50150"));
}

TEST(moduleInputChannel, agreesWithTheOthersOfItsScan) {
  tChannelTask task(tTestBank::kMultiplexed);
  task.bank.input.model = 12;
  task.add(u"Dev1Bank1/ai0:1, Dev1Bank1/_cjtemp1");
  task.set(kADCTimingMode, 14712, kSecond);
  // The timing mode belongs to the whole scan: it is refused on one channel and accepted once all
  // have it.
  EXPECT_THAT(refusal(task), StartsWith("-200106 43=property 10745"));
  task.set(kADCTimingMode, 14712);
  task.set(kFrontEndSetting, 1, kFirst);
  EXPECT_EQ(refusal(task), "-200106 43=property 12146, 83=0\n0=Dev1Bank1/ai1");
  task.set(kFrontEndSetting, 1, kSecond);
  EXPECT_EQ(recordOf(task, 2).frontEndSetting, 1u);  // the sensor goes along

  task.bank.input.model = 6;
  task.set(kInputUsage, kThermocouple, kFirst);
  // With this model the sensor in the scan calls for thermocouples. ai1 still measures something
  // else, so it is the channel that the error names, along with the sensor.
  EXPECT_THAT(refusal(task), testing::MatchesRegex("-201187 0=Dev1Bank1/ai1, 238=.*10322\n148=Dev1Bank1/_cjtemp1"));
  task.set(kInputUsage, kThermocouple, kSecond);
  EXPECT_EQ(refusal(task), "0");
}

// Tries a fixed list of attribute numbers and keeps those that the channel has. Lists are compared
// in order, so both must be ascending, and a new option goes unnoticed until its number is in the
// list that is tried.
TEST(moduleInputChannel, offersOnlyTheOptionsOfItsBank) {
  const struct {
    tTestBank::tKind kind;
    i32 usage;
    std::vector<u32> offered;
  } cases[] = {{tTestBank::kP4410, kCurrent, {6130, 10748, 12269}},
               {tTestBank::kP4420, kThermocouple, {10745, 10748}},
               {tTestBank::kP4450, kBridge, {135, 6133, 8677, 10748, 12269}},
               {tTestBank::kP4450, kStrainGage, {135, 2434, 6133, 8677, 10748, 12269}},
               {tTestBank::kReferenceClock, kVoltage, {6147, 10745, 10748, 12269}},
               {tTestBank::kHighSpeedBus, kVoltage, {10748, 12269, 12567}},
               {tTestBank::kWithoutCalibration, kVoltage, {12269}}};
  for (const auto& [kind, usage, offered] : cases) {
    tChannelTask task(kind, u"Dev1Bank1/ai0", usage);
    iChannelExpert* channel = getTaskObject(*task.task.get()).getChannelExpert(kFirst[0], task.status);
    ASSERT_TRUE(channel) << takeReport(task);
    std::vector<u32> found;
    for (const u32 id : {135, 2434, 6130, 6133, 6147, 6273, 8677, 10676, 10745, 10748, 10760, 12139, 12146, 12269, 12567})
      if (channel->queryChannelAttributePtr(id, task.status)) found.push_back(id);
    EXPECT_EQ(found, offered) << kind;
  }
}

TEST(moduleInputChannel, survivesLackOfMemory) {
  const struct {
    tTestBank::tKind kind;
    i32 usage;
    u32 accessory;
  } cases[] = {{tTestBank::kP4450, kStrainGage, 0}, {tTestBank::kP4420, kThermocouple, 0x77B7}, {tTestBank::kMultiplexed, kVoltage, 0}};
  // The bank and its accessory are made outside the sweep, so allocations fail while the task is
  // built and verified and not while its world is.
  for (const auto& [kind, usage, accessory] : cases) {
    tBankWorld one(kind);
    if (accessory) addAccessory(accessory, one.world.modules[0]);
    // Empty between attempts, so that each one builds a whole new task on the same bank.
    std::optional<tInputTask> task;
    tCIWString terminal;
    const auto work = [&, kind = kind, usage = usage](tStatus2& status) {
      task.emplace(u"Dev1Bank1/ai1", usage);
      // Set by hand, because this plain task lacks the step of tChannelTask that adds a clock.
      task->setClock(1000);
      if (kind == tTestBank::kMultiplexed) task->set(kAutoZeroMode, kOnce);
      terminal = task->get(kWiringPositiveTerminal);
      // Passes on the task's own errors, as the sweep looks at the status it was given.
      status.merge(task->status);
    };
    const auto observe = [&] {
      // The last place is the channel itself even when auto zero puts a hidden one in front of it.
      const auto& scan = task->findSettings<tAIScanningFrontEndSettings>()->scan.channels;
      return testing::PrintToString(
          std::tuple(scan.size(), scan.back().calibrationWords, task->get(kCalibrationPolynomial), toNarrow(terminal).c_str()[0]));
    };
    EXPECT_EQ(sweepAllocations({.work = work, .observe = observe, .cleanUp = [&] { task.reset(); }, .stride = 89}), "") << kind;
  }
}
