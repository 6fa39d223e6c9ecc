/*
 * Checks how the constants in a simulated module's EEPROM become the calibration words of a
 * channel's front-end record and the polynomial that scales its codes, and how two calibrations
 * measure an offset and write it to the channels. A test sets up the bank, stores constants, adds
 * channels, and then reads records through recordOf, which verifies first, or attributes through
 * get. Calibrations are made by class name, and takeReport takes their errors out of the task's
 * status. The fixture for lead offsets feeds codes that depend on the front-end settings recorded
 * last, so its recorder and its samples belong together.
 */
#include <bit>
#include "channelReadings.h"
#include "kvgufu/windows.h"
#include "kvwez/nulling.h"
#include "lackOfMemory.h"
#include "tAICalibrationDataRetrievers.h"
#include "tTimerDeadline.h"

using namespace nHostTest;

namespace {
// The highest 24-bit code, 2^24 - 1. A range of -0.078125 to 0.078125 V spans 0.15625 V, so one
// code is 0.15625 / 16777215, about 9.3 nV.
constexpr f64 kSteps = 16777215;
constexpr char kFrontEnd[] = "nKVOVR100::tBRXCartridgeAIScanningFrontEndSupervisor";

void storeConstants(tChannelTask& task, const tVector<tSimulatedConstants>& pairs, u32 constantSize) {  // of the self-calibration
  const tVector<u8> data = makeCalibrationData(pairs, constantSize);
  // The data is the second of two areas of equal size. The first is passed blank, so words taken
  // from the wrong area would not match what the tests expect.
  task.world.setEEPROM(task.world.modules[0], makeEEPROMImage(task.bank.getNumber(), tVector<u8>(data.size()), data));
}

// T is the interface of the calibration and className the implementation behind it. The instance
// is a temporary that is gone before the report is taken, so what a test sees is what the
// calibration left in the task and its status.
template <class T>
std::string perform(const char* className, tChannelTask& task, const tInputTask::tChannels& channels) {
  tNamedInstance<T>().select(
      className, [&](T& calibration, tStatus2& own) { calibration.perform(task.task.get(), channels, own); }, task.status);
  return takeReport(task);
}
std::string nullBridges(tChannelTask& task, const tInputTask::tChannels& channels) {
  return perform<nKVWEZ100::iBridgeNullCalibration>("nKVOVX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration", task, channels);
}

struct leadOffsetNulling : testing::Test, tChannelTask {  // the leads of the first channel drop 2.5 mV, those of the second 5 mV
  leadOffsetNulling() : tChannelTask(tTestBank::kMultiplexed) {
    bank.input.model = 12;
    add(u"Dev1Bank1/ai0:2", kThermocouple);
    // The lambda keeps a pointer to the fixture and asks its recorder at each sample, so settings
    // must have been recorded before the first sample is made; findSettings is dereferenced
    // unchecked.
    giveCodes(*this, [this](u32 place) {
      const u32 hasCurrent = recorder.findSettings<tAIScanningFrontEndSettings>(kFrontEnd)->scan.channels[0].frontEndSetting;
      // At place 0 this gives 0.01 V, code 1073742, without the current and 0.0125 V, code
      // 1342177, with it. The constant 0.01 V has to cancel out in the nulling.
      return static_cast<i32>(std::lround((0.01 + hasCurrent * 0.0025 * (place + 1)) * kSteps / 0.15625));
    });
  }
  std::string nullLeads(const tChannels& channels) {
    std::string result =
        perform<nKVWEZ110::iThermocoupleLeadOffsetNullingCalibration>("nKVOVX100::tThermocoupleLeadOffsetNullingCalibration", *this, channels);
    // The one task left is the fixture's own; one that the calibration forgot to remove would
    // raise the count.
    EXPECT_EQ(getTaskCount(), 1u);
    return result;
  }
  f64 offsetOf(const tWString& input) { return get(kLeadOffsetVoltage, {tWString(u"Dev1Bank1/") + input}); }
  tManualClock clock;
  tRecorder recorder;
};
}

TEST(calibrationWords, areThoseOfTheChannelsSelfCalibration) {
  tChannelTask task(tTestBank::kP4420);
  tVector<tSimulatedConstants> pairs(10, {8388608, 5592405});
  // Pair 1 goes to _cjtemp1 and pair 2 to ai2, while ai3 gets the filler. 16777215 fills all three
  // bytes of a constant, so a sign extension of the word would show.
  pairs[1] = {11, 12};
  pairs[2] = {16777215, 22};
  storeConstants(task, pairs, 3);
  task.add(u"Dev1Bank1/ai2:3, Dev1Bank1/_cjtemp1");
  EXPECT_THAT(recordOf(task).calibrationWords, ElementsAre(16777215, 22));
  EXPECT_THAT(recordOf(task, 1).calibrationWords, ElementsAre(8388608, 5592405));
  EXPECT_THAT(recordOf(task, 2).calibrationWords, ElementsAre(11, 12));
  // The nominal words equal the filler but not ai2's stored pair, so the first channel shows which
  // of the two it got.
  task.set(kNominalConstants, 1);
  EXPECT_THAT(recordOf(task).calibrationWords, ElementsAre(8388608, 5592405));

  task.bank.constants.kind = 2;  // has no constants for its sensor
  // The bank is changed behind the task's back; setting an attribute has the next verify work out
  // the words anew.
  task.set(kInputMaximum, 0.07);
  EXPECT_THAT(recordOf(task, 2).calibrationWords, IsEmpty());
}

TEST(calibrationWords, areTheChannelsOwnBehindAnAccessory) {
  constexpr u32 kQ614 = 0x77B7;
  // Only the first entry spells out its tuple. The type of the list is deduced from it, and the
  // other braces convert to that type.
  for (const auto& [kind, pairCount, constantSize] : {std::tuple(tTestBank::kP4410, 4, 4), {tTestBank::kP4420, 10, 3}}) {
    tChannelTask task(kind);
    if (kind == tTestBank::kP4420) addAccessory(kQ614, task.world.modules[0]);  // the other bank has an expert for its plugs anyway
    tVector<tSimulatedConstants> pairs(pairCount, {1, 2});
    pairs[3] = {31, 32};
    storeConstants(task, pairs, constantSize);
    task.add(u"Dev1Bank1/ai3");
    EXPECT_THAT(recordOf(task).calibrationWords, ElementsAre(31, 32)) << kind;
  }
}

TEST(calibrationWords, keepAll32BitsAndAreZerosOnASimulatedDevice) {
  for (const bool isSimulated : {false, true}) {
    tChannelTask task(tTestBank::kP4410);
    // As unsigned 32-bit words, -5 is 0xFFFFFFFB. Both constants have their top bit set, so a word
    // cut to 24 bits would fail.
    storeConstants(task, tVector<tSimulatedConstants>(4, {-5, 0xF0000001}), 4);
    setStoredValue(task.world.modules[0], nKVZODCF100::kPropertySimulated, i64{isSimulated});
    task.add(u"Dev1Bank1/ai3");
    EXPECT_THAT(recordOf(task).calibrationWords, ElementsAre(isSimulated ? 0 : 0xFFFFFFFB, isSimulated ? 0 : 0xF0000001));
    // The slope is the same in both passes: the stored words go into the record and don't enter
    // the polynomial of this bank.
    EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(0, DoubleEq(21.002 / kSteps)));
  }
}

TEST(calibrationWords, areZerosWhereNoRetrieverIsNamed) {
  tChannelTask task(tTestBank::kP4410);
  task.bank.calibration.retriever = "";
  task.add(u"Dev1Bank1/ai0");
  // The record still has two words here, unlike the empty list of the bank without calibration.
  EXPECT_THAT(recordOf(task).calibrationWords, ElementsAre(0, 0));
}

TEST(calibrationPolynomial, isIdealWithoutStoredData) {
  tChannelTask task(tTestBank::kWithoutCalibration, u"Dev1Bank1/ai0");
  // The ideal slope counts 8388607 codes on either side of zero, hence 20 V over 16777214 and not
  // over 16777215.
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(0, 20.0 / 16777214));
  EXPECT_THAT(recordOf(task).calibrationWords, IsEmpty());
  // In a left-justified sample of 4 bytes the 24-bit code sits 8 bits higher, so one step of the
  // sample is worth 1/256 of a code.
  task.bank.converter.sampleWidth = 4;
  task.bank.converter.isLeftJustified = true;
  task.set(kInputMaximum, 1);
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(0, 20.0 / 16777214 / 256));
}

TEST(calibrationPolynomial, comesFromAStoredLine) {
  tChannelTask task(tTestBank::kLinearConstants);
  storeConstants(task, {{0, 0}, {100, 1200000}, {0, 0}, {0, 0}}, 4);
  task.add(u"Dev1Bank1/ai1");
  // The first word counts in thousandths and is subtracted, the second in units of 1e-12: 100
  // gives -0.1 and 1200000 gives 1.2e-6.
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(DoubleEq(-0.1), DoubleEq(1.2e-6)));
  task.bank.converter.isOffsetCoded = true;
  task.set(kInputMaximum, 1);
  // With offset coding, code 8388608 stands for zero. Moving the zero there takes 8388608 *
  // 1.2e-6, about 10.07, off the constant term and leaves the slope alone.
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(DoubleEq(-0.1 - 8388608 * 1.2e-6), DoubleEq(1.2e-6)));

  static constexpr nKVOVRLP100::tCalRanges kNoRanges;
  // The bank holds the address of the table, which is why the table is static. A range without
  // calibration data is refused instead of being scaled by some default.
  task.bank.calibration.ranges = &kNoRanges;
  task.set(kInputMaximum, 2);
  EXPECT_EQ(refusal(task), "-50150 0=Dev1Bank1/ai1");
}

TEST(calibrationPolynomial, comesFromAStoredPolynomialAndTheLineOfTheRange) {
  tChannelTask task(tTestBank::kPolynomialConstants);
  // Two float coefficients travel in one pair of integers, bit for bit, the one of the higher
  // power first.
  const auto terms = [](f32 higher, f32 lower) { return tSimulatedConstants{std::bit_cast<i32>(higher), std::bit_cast<u32>(lower)}; };
  storeConstants(task, {terms(0.125, 0.25), terms(2, 8), {100, 1000000}}, 4);
  task.add(u"Dev1Bank1/ai1");
  // The stored polynomial is 0.125x^3 + 0.25x^2 + 2x + 8. The line of the range, slope 1e-6 and
  // offset -0.1, is applied to its result, so each coefficient is multiplied by 1e-6 and the
  // constant term becomes 8e-6 - 0.1.
  EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(DoubleEq(8e-6 - 0.1), DoubleEq(2e-6), DoubleEq(0.25e-6), DoubleEq(0.125e-6)));

  auto* channel =
      queryChainToParent<iBRXAIChannelQueries>(getTaskObject(*task.task.get()).getChannelExpert(u"Dev1Bank1/ai1", task.status), task.status);
  ASSERT_TRUE(channel);
  tVector<f64> line;
  // Asks the retriever for the line alone, without the polynomial. The cast is to a reference, so
  // a retriever of another class throws here.
  dynamic_cast<tTVR_MCalCalibrationDataRetriever&>(*channel->getCalibrationDataRetriever())
      .appendRangeCalibrationData(line, {{-10}, {10}}, task.status);
  EXPECT_THAT(line, ElementsAre(DoubleEq(-0.1), DoubleEq(1e-6)));
}

TEST(calibrationPolynomial, ofOneProductsThermocouplesCanBeTurnedOver) {
  constexpr char16_t kParameters[] = u"SYSTEM\\CurrentControlSet\\Services\\kvovrk\\Parameters";
  tChannelTask task(tTestBank::kP4420, u"Dev1Bank1/ai0", kThermocouple);
  task.bank.product.productNumber = 0x77AB;
  for (const auto& [isEnabled, usage, sign] : {std::tuple(0u, kThermocouple, 1), {1u, kVoltage, 1}, {1u, kThermocouple, -1}}) {
    // The registry value is written before the usage is set, so that the polynomial read
    // afterwards is worked out with it. The sign turns only when the switch is on and the channel
    // measures a thermocouple.
    setRegistryDword(kParameters, u"EnableQ614TCMeasurementInversion", isEnabled);
    task.set(kInputUsage, usage);
    EXPECT_THAT(task.get(kCalibrationPolynomial), ElementsAre(0, DoubleEq(sign * 0.15625 / kSteps)));
  }
  // The registry doesn't belong to the task, so a value left in it would reach the tests that
  // follow.
  clearRegistry();
}

TEST(coldJunctionConstants, comeFromTheBankOfATaskThatIsNotRunning) {
  tChannelTask task(tTestBank::kColdJunctionConstants, u"Dev1Bank1/_cjtemp0");
  setLimits(task, -1, 1);
  task.run(&iTask::reserve);
  // Three little-endian 32-bit integers: 1, then 0xFFFFFFFE which is -2, then 0x100 which is 256.
  task.world.hardware.setReply(kFrontEnd, 4105, tVector<u8>{1, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF, 0, 1, 0, 0});
  // Made after the reservation, so that the one request counted below is that of the get.
  tRecorder recorder;
  EXPECT_THAT(task.get(kSelfCalibrationConstants), ElementsAre(1, -2, 256));
  ASSERT_EQ(recorder.getRequests().size(), 1u);
  EXPECT_THAT(recorder.getRequests()[0].request, ElementsAre(0, 0));

  task.world.hardware.failRequest(kFrontEnd, 4105, -50405);
  task.get(kSelfCalibrationConstants);
  EXPECT_THAT(takeReport(task), StartsWith("-50405"));
  // While the task runs, get is refused, but the value that was read last stays available as the
  // coerced one.
  task.run(&iTask::start);
  task.get(kSelfCalibrationConstants);
  EXPECT_THAT(takeReport(task), StartsWith("-200479"));
  EXPECT_THAT(task.ofChannel(u"_cjtemp0", kSelfCalibrationConstants).getCoercedValue(), ElementsAre(1, -2, 256));
  task.run(&iTask::stop);
  EXPECT_THAT(task.get(kSelfCalibrationConstants), ElementsAre(1, -2, 256));
}

TEST(bridgeNulling, rewritesOnlyQuarterBridges) {
  const tInputTask::tChannels all{u"Dev1Bank1/ai0", u"Dev1Bank1/ai1", u"Dev1Bank1/ai2"};
  tChannelTask task(tTestBank::kP4450, u"Dev1Bank1/ai0:2", kStrainGage);
  task.set(kBridgeConfiguration, kQuarterBridge, {all[1], all[2]});
  task.set(kExcitationActualValue, 3.3, {all[2]});
  task.verify();
  EXPECT_EQ(nullBridges(task, all), "0");
  // A quarter bridge gets half its excitation: 3 V gives 1.5 on ai1, and the actual value of 3.3 V
  // gives 1.65 on ai2. ai0 is no quarter bridge and keeps 0.
  for (const auto& [place, volts] : {std::pair(0, 0.0), {1, 1.5}, {2, 1.65}}) EXPECT_EQ(task.get(kBridgeInitialVoltage, {all[place]}), volts);

  // Supplies the actual excitation from a variable whenever the attribute is retrieved, so the
  // signal below can change it in the middle of a measurement.
  struct : nKVVIQ200::iAttributeRetrievalStrategy {
    void retrieve(nKVVIQ200::iAttribute& attribute, tStatus2& status) override {
      static_cast<tAttribute<f64>&>(attribute).setCoercedValue(volts, status);
    }
    f64 volts = 3;
  } excitation;
  task.set(kExcitationActualValue, excitation.volts, {all[1]});
  task.ofChannel(u"ai1", kExcitationActualValue).setRetrievalStrategy(&excitation);
  task.world.hardware.getModule(task.world.modules[0]).inputs[1].signal = [&](f64) { return excitation.volts = 0; };  // fails while it is measured
  EXPECT_EQ(nullBridges(task, all), "-201182");
  // The 1.65 of the first run is gone as well: after the failure on ai1 the coerced value of ai2
  // is 0.
  EXPECT_EQ(task.ofChannel(u"ai2", kBridgeInitialVoltage).getCoercedValue(), 0);
}

TEST_F(leadOffsetNulling, storesTheDifferenceOfTwoSettledReadings) {
  // Must be made before the nulling, since it has passed afterwards only if enough time went by in
  // between.
  const tTimerDeadline twoWaits(12000, status);
  // The list is out of order, differs in case and names a channel that the task lacks; none of
  // that is an error.
  EXPECT_EQ(nullLeads({u"Dev1Bank1/ai2", u"other", u"dev1bank1/AI0"}), "0");
  // Each of the two readings is rounded by at most half a code, so the difference is off by at
  // most one, 9.3e-9 V, which the tolerance of 1e-8 just covers.
  EXPECT_NEAR(offsetOf(u"ai0"), 0.0025, 1e-8);
  EXPECT_EQ(offsetOf(u"ai1"), 0);
  // 0.005 V is the drop at place 1, so the nulling scans ai0 and ai2 alone and in the task's
  // order. With ai1 in the scan, ai2 would be at place 2 and drop 0.0075 V.
  EXPECT_NEAR(offsetOf(u"ai2"), 0.005, 1e-8);
  EXPECT_TRUE(twoWaits.hasPassed(status));
  EXPECT_EQ(recorder.findSettings<tAIScanningFrontEndSettings>(kFrontEnd)->scan.adcTimingCode, 5);
}

TEST_F(leadOffsetNulling, survivesLackOfMemory) {
  const tChannels channels{u"Dev1Bank1/ai1"};
  tNamedInstance<nKVWEZ110::iThermocoupleLeadOffsetNullingCalibration> nulling;
  nulling.select(
      "nKVOVX100::tThermocoupleLeadOffsetNullingCalibration", [](auto&, tStatus2&) {}, status);
  const auto prepare = [&] { set(kLeadOffsetVoltage, 0), verify(); };
  i32 code = 0;  // falls from reading to reading; the recorder may miss settings while memory is short
  giveCodes(*this, [&](u32) { return code -= 1000; });
  const auto work = [&](tStatus2& own) {
    // The offset depends on how many codes were handed out, so each attempt starts from the same
    // one.
    code = 0;
    nulling.get()->perform(task.get(), channels, own);
  };
  const auto observe = [&] { return testing::PrintToString(std::pair(offsetOf(u"ai1"), getTaskCount())); };
  EXPECT_EQ(sweepAllocations({.prepare = prepare, .work = work, .observe = observe, .stride = 211}), "");
}

TEST_F(leadOffsetNulling, storesNothingWhenSomethingIsWrong) {
  bank.input.model = 24;  // flags its channels
  const tChannels two{u"Dev1Bank1/ai0", u"Dev1Bank1/ai1"};
  EXPECT_EQ(nullLeads({}), "-200087");
  // A channel named twice is refused, and the error names the duplicate.
  EXPECT_EQ(nullLeads({two[1], two[0], two[1]}), "-200003 [31], 69=Dev1Bank1/ai1");
  // A 1 in the last byte alone flags ai1; the 1 in the first byte, used further down, adds ai0. A
  // single channel is named under 69, several as a list under 408.
  world.hardware.setReply(kFrontEnd, 431, tVector<u8>{0, 0, 0, 0, 1});
  EXPECT_EQ(nullLeads(two), "-201372 69=Dev1Bank1/ai1");
  world.hardware.setReply(kFrontEnd, 431, tVector<u8>{1, 0, 0, 0, 1});
  EXPECT_EQ(nullLeads(two), "-201372 408=Dev1Bank1/ai0, Dev1Bank1/ai1");
  world.hardware.failRequest(kFrontEnd, 431, -50405);
  EXPECT_THAT(nullLeads(two), StartsWith("-50405"));
  world.hardware.getChassis(world.chassis).hasLostSamples = true;
  EXPECT_THAT(nullLeads(two), StartsWith("-"));
  // After all these failures the offset is still the 0 it started with.
  EXPECT_EQ(get(kLeadOffsetVoltage), 0);
}
