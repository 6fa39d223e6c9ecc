/*
 * Checks which converter settings, codes, routes and errors analog output channels produce on
 * simulated hardware. Many tests build a tOutputTask from channel names, set attributes, and then
 * verify the task or write a sample and take the written codes. tOutputRanges gives the module a
 * record with a choice of references and offsets, and its select() and check() turn each choice or
 * refusal into a text to compare. Taking a status or the codes also empties what was taken, so the
 * order of statements within a test matters.
 */
#include "attributeAccess.h"
#include "expertInterfaces.h"
#include "kvqyel/tTerminal.h"
#include "tScalingChannelExpert.h"
#include "tOutputTask.h"

using namespace nHostTest;

namespace {
constexpr char kChassisExpert[] = "nKVOVX100::tBRXChassisAODeviceExpert", kModuleExpert[] = "nKVOVX100::tBRXCartridgeAODeviceExpert";

struct tOutputChannels : testing::Test, tOutputWorld {};

TEST_F(tOutputChannels, WriteOnDemand) {
  tOutputTask output(u"Dev1Bank2/ao3");
  // The nominal scale is 32768 codes for 10 V, or 3276.8 per volt, so 5 V becomes 16384.
  output.write({5.0});
  EXPECT_EQ(output.takeStatus(), "0");
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(16384));
  // Each module has 32 converter addresses, so ao3 on the second module is 0x20 + 3.
  const tAODACChannelRecord converter = output.getConverter();
  EXPECT_EQ(std::tuple(converter.address, converter.referenceCode, converter.offsetCode, converter.timingMode), std::tuple(0x23, 0, 7, 0));
  EXPECT_EQ(output.get(kOutputTransferMechanism), kPolled);
  EXPECT_EQ(output.get(kPhysicalChannel), u"Dev1Bank2/ao3");
  // A task without a clock must not carry settings for a timing controller, a FIFO, a scan list or
  // DMA.
  EXPECT_FALSE(output.findSettings<tOutputTimingControllerSettings>() || output.findSettings<tBRXCartridgeFIFOSettings>() ||
               output.findSettings<tBRXCartridgeAOScanlistSettings>() || output.findSettings<tOutputDMATransferSettings>());

  output.run(&iTask::commit);
  EXPECT_THAT(listRoutes(), ElementsAre("Software -> /Dev1/Slot2/ConvertPulse inverted", "/Dev1/Slot2/ConvertPulse -> /Dev1/Slot2/Convert"));
  // NaN needs a case of its own because both comparisons of a plain range check are false for it.
  for (const f64 refused : {10.5, std::nan("")}) {
    output.write({refused});
    EXPECT_THAT(output.takeStatus(), StartsWith("-200077"));
  }
  // Both values must be refused before a code goes out. The first code was already taken above, so
  // anything found here would come from the loop.
  EXPECT_THAT(hardware.takeWrittenCodes(), IsEmpty());
}

TEST_F(tOutputChannels, AreScaledByTheSelfCalibration) {
  // Gives all four channels the same constants, for both of the ranges in the table.
  const auto table = [](i32 offset, u32 gain) { return makeCalibrationData(tVector<tSimulatedConstants>(4, {offset, gain}), 4, 2); };
  setEEPROM(modules[0], makeEEPROMImage(tTestProducts::kModule, table(0, 305176), table(10000, 312500)));
  tOutputTask output(u"Dev1Bank1/ao0");
  EXPECT_THAT(output.get(kOutputCalibrationCoefficients), ElementsAre(testing::DoubleEq(-32), testing::DoubleEq(3200)));
  // The second table, the self-calibration, wins over the first. Its gain of 312500 gives 1e9 /
  // 312500 = 3200 codes per volt and its offset gives -32 codes, so 5 V becomes 5 * 3200 - 32 =
  // 15968.
  output.write({5.0});
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(15968));

  // A simulated module falls back on the nominal coefficients, 0 and 32768 / 10.
  setStoredValue(modules[1], nKVZODCF100::kPropertySimulated, 1u);
  EXPECT_THAT(tOutputTask(u"Dev1Bank2/ao0").get(kOutputCalibrationCoefficients), ElementsAre(0, 3276.8));
}

TEST_F(tOutputChannels, TellTheStatusOfTheirConverters) {
  constexpr char kConverter[] = "nKVOVR100::tTestConverterSupervisor";
  // The reply holds one bit for each channel. 5 is binary 101, so ao0 and ao2 are reported and ao1
  // is not.
  hardware.setReply(kConverter, 259, 5);
  tOutputTask output(u"Dev1Bank1/ao0:2");
  output.run(&iTask::reserve);
  EXPECT_EQ(output.getOfDevice(kOutputStatus10730.status), 1u);
  EXPECT_THAT(output.getOfDevice(kOutputStatus10730.channels), ElementsAre(u"Dev1Bank1/ao0", u"Dev1Bank1/ao2"));
  EXPECT_EQ(output.getOfDevice(kOutputStatus10728.status), 0u);
  EXPECT_EQ(output.takeStatus(), "0");

  // A failing request has to reach the caller as its own error, while an attribute that the
  // channels don't support gives -200452.
  hardware.failRequest(kConverter, 259, -50405);
  output.getOfDevice(kOutputStatus10730.status);
  EXPECT_THAT(output.takeStatus(), StartsWith("-50405"));
  output.getOfDevice(kOutputStatus12475.status);
  EXPECT_THAT(output.takeStatus(), StartsWith("-200452"));
}

TEST_F(tOutputChannels, ThatCannotBeMadeLeaveTheTaskUsable) {
  // The recorder must exist before the write, or the requests of the write would be missed.
  const auto runAndRecord = [&](tOutputTask& output) {
    tRecorder recorder;
    output.write({1.0});
    EXPECT_EQ(output.takeStatus(), "0");
    return takeRequests(recorder);
  };
  tOutputTask plain(u"Dev1Bank1/ao0"), output(u"Dev1Bank1/ao0");
  // An image of zeros makes the second module fail, so that adding its channel breaks off halfway.
  setEEPROM(modules[1], tVector<u8>(1024));
  output.add(u"Dev1Bank2/ao0");  // the chassis has made its half by then
  // Clears the error as well, since the following write has to start from a good status.
  EXPECT_TRUE(std::exchange(output.status, {}).isFatal());
  EXPECT_EQ(runAndRecord(output), runAndRecord(plain));
  // The plain task has one converter, so a second settings object could only be a remnant of the
  // failed channel.
  EXPECT_FALSE(output.findSettings<tAORefactorDACSettings>(1));
}

TEST_F(tOutputChannels, AreCheckedBeforeTheChassisHearsOfThem) {
  auto* onChassis = openExpert<nKVVIQ200::iDeviceExpert>(kChassisExpert, chassis);
  auto* onModule = openExpert<nKVVIQ200::iDeviceExpert>(kModuleExpert, modules[0]);
  ASSERT_EQ(status, 0);
  // Calls the module's expert directly, without a task. Each call has a status of its own, so that
  // an expected error doesn't spoil the next call.
  const auto create = [&](const tCIWString& name, const tVector<tCIWString>& physical) {
    const tVector<nKVVIQ200::tPhysicalChannelConfiguration> chain{{modules[0], physical}, {chassis, {u"_ao1"}}};
    tStatus2 own;
    onModule->createChannel(name, nKVVIQ200::tPhysicalChannelConfigurationItr(chain), own);
    return own.getCode();
  };
  EXPECT_EQ(create(u"none", {}), -200170);
  EXPECT_EQ(create(u"unknown", {u"ao9"}), -200170);
  // Physical names are compared without regard to case: AO1 is found as ao1, and the second
  // channel then collides with it.
  EXPECT_EQ(create(u"first", {u"AO1"}), 0);
  EXPECT_EQ(create(u"second", {u"ao1"}), -200371);

  nKVVIQ200::tItemList<const nKVQYEL200::tTerminal*> terminals;
  tStatus2 early, empty;
  u32 changed = 0;
  // The chassis expert hasn't been given a channel, because create() goes to the module's expert
  // alone. Asking it for terminals at this point is an error.
  objectCast<nKVQYEL200::iTerminalProviderExpert>(onChassis)->addTerminals(terminals, changed, early);
  EXPECT_EQ(early, -50150);
  onModule->disableChannel(u"FIRST", status);
  onChassis->analyzeChannels(empty);
  EXPECT_EQ(empty, -200478);
}

TEST(outputExperts, RefuseProductsWithoutOutputs) {
  // Each product is paired with the module number just below it, and both experts are tried on
  // both devices. Neither may open on either.
  for (const u32 product : {0x7941, 0x7943, 0x7945}) {
    tTestWorld world(product, {product - 1});
    for (const char* expert : {kChassisExpert, kModuleExpert})
      for (const tGUID& device : {world.chassis, world.modules[0]}) {
        world.openExpert<nKVVIQ200::iDeviceExpert>(expert, device);
        EXPECT_EQ(std::exchange(world.status, {}), -223747);
        // A refused expert may not leave an ID in use in the task.
        EXPECT_EQ(world.task.getUsedIDCount(), 0u);
      }
  }
}

// A module with a choice of references and offsets
struct tOutputRanges : tOutputChannels {
  // The arrays are static because the record only refers to them. They have to outlive this
  // constructor.
  tOutputRanges() {
    static constexpr f64 kReferences[] = {10, 5, 2}, kOffsets[] = {0, 5};
    static constexpr const char* kTerminals[] = {"EXTREF", "ao1", "ao2"};
    record.references = kReferences;
    record.offsets = kOffsets;
    record.external = record.externalOffset = {-10, 10};
    record.referenceTerminals = kTerminals;
  }
  // Despite the cleared flag the choice may still be a bipolar range, as OfAUnipolarModule shows
  // for 0.5..1 V.
  void makeUnipolar() { record.isUnipolar = true, record.isBipolar = false; }

  using tValues = std::vector<std::pair<tAttributeKey<f64>, f64>>;
  // Attributes set here stay on the task, so a caller that passes the same task again keeps the
  // earlier fixed values unless it sets them anew.
  static std::string select(tOutputTask& output, tLimits wanted, const tValues& fixed = {}) {  // the choice, or the error
    output.set(kOutputMinimum, wanted.minimum);
    output.set(kOutputMaximum, wanted.maximum);
    for (const auto& [key, value] : fixed) output.set(key, value);
    if (output.run(&iTask::verify) != 0) return output.takeStatus();
    const tAODACChannelRecord converter = output.getConverter();
    return formatText("%s %g..%g, codes %d %d, values %g..%g", converter.isBipolar ? "bipolar" : "unipolar", output.get(kDACRangeLow),
                      output.get(kDACRangeHigh), converter.referenceCode, converter.offsetCode, output.get(kOutputMinimum),
                      output.get(kOutputMaximum))
        .c_str();
  }
  struct tCase {
    tLimits wanted;
    tValues fixed;
    const char* result;
  };
  // Takes a new task for each case, so that no case inherits attributes. Results are compared by
  // their beginning, which lets a case leave out the parts it isn't about.
  static void check(const std::vector<tCase>& cases) {
    for (const tCase& one : cases) {
      tOutputTask output(u"Dev1Bank1/ao2");
      EXPECT_THAT(select(output, one.wanted, one.fixed), StartsWith(one.result));
    }
  }

  tModuleVariant module;
  // Must be declared after the module that it refers to. Changes made through it in the middle of
  // a test take effect on the following verification.
  tOutputRecord& record = module.record;
};

TEST_F(tOutputRanges, OfABipolarModule) {
  // Without fixed values the smallest sufficient reference is taken: 3 V needs 5, as 2 is too
  // small. Fixed range ends need only be covered, so -4 is fine with a reference of 5 but -8 is
  // not. A limit beyond the chosen range is cut to it, as 8 becomes 5. With an offset the range
  // moves: reference 2 around offset 5 reaches from 3 to 7, which holds 4..6 but not 8..9 or 0..1.
  check({{{-3, 3}, {}, "bipolar -5..5, codes 1 7, values -3..3"},
         {{-11, 3}, {}, "-200077 166=4487, 36=-11"},
         {{3, -3}, {}, "-200082 43=4486, 25=-3, 43=4487, 25=3, 43=8789, 25=0"},
         {{-3, 3}, {{kDACReferenceValue, 4.2}}, "-200077 43=6194, 36=4.2, 19=10; 5; 2"},
         {{-3, 8}, {{kDACReferenceValue, 5}}, "bipolar -5..5, codes 1 7, values -3..5"},
         {{-3, 3}, {{kDACReferenceValue, 5}, {kDACRangeHigh, 8}}, "-200077 43=6190, 25=8, 43=6194, 25=5"},
         {{-3, 3}, {{kDACReferenceValue, 5}, {kDACRangeLow, -8}}, "-200077 43=6189, 25=-8, 43=6194, 25=5"},
         {{-3, 3}, {{kDACReferenceValue, 5}, {kDACRangeLow, -4}}, "bipolar -5..5, codes 1 7, values -3..3"},
         {{-1, 1}, {{kDACRangeLow, -1}}, "bipolar -10..10, codes 0 7"},  // the first that fits, not the narrowest
         {{-1, 1}, {{kDACRangeHigh, 12}}, "-200077 43=6194"},
         {{6, 8}, {{kDACReferenceValue, 5}}, "-200867 43=4487, 25=6, 43=4486, 25=8, 43=6194, 25=5"},
         {{-8, -6}, {{kDACReferenceValue, 5}}, "-200868"},
         {{8, 9}, {{kDACReferenceValue, 2}, {kDACOffsetValue, 5}}, "-200866"},
         {{0, 1}, {{kDACReferenceValue, 2}, {kDACRangeHigh, 2}, {kDACOffsetValue, 5}}, "-200871"},
         {{4, 6}, {{kDACReferenceValue, 2}, {kDACOffsetValue, 5}}, "bipolar -2..2, codes 5 1, values 4..6"},
         {{4, 6}, {{kDACOffsetValue, 5}}, "bipolar -10..10, codes 0 1, values 4..10"},  // it reaches beyond the module
         {{-8, 6}, {{kDACOffsetValue, 5}}, "-200870"},
         {{4, 6}, {{kDACOffsetValue, 3}}, "-200077 43=8789, 36=3, 19=0; 5"}});

  // Without the largest reference, the ends of the range that the user has set may not reach the limits.
  record.references = record.references.subspan(1);
  check({{{6, 8}, {{kDACRangeHigh, 4}}, "-200872 43=4487, 25=6, 43=4486, 25=8, 43=6190, 25=4"},
         {{-8, -6}, {{kDACRangeHigh, 4}, {kDACRangeLow, -3}}, "-200873 43=4487, 25=-8, 43=4486, 25=-6, 43=6190, 25=4, 43=6189, 25=-3"}});
  // Where the chosen range reaches beyond what the module can put out, the limits read back as the
  // module's ends. Here -5..5 exceeds -4..4 on both sides, so -3..3 becomes -4..4.
  record.internal = {-4, 4};
  check({{{-3, 3}, {}, "bipolar -5..5, codes 1 7, values -4..4"}});
}

TEST_F(tOutputRanges, OfAUnipolarModule) {
  makeUnipolar();
  // A range low of 0 forces a unipolar range, and a wanted -1 is then cut to 0. Without it a
  // negative limit leads to a bipolar range.
  check({{{0.5, 4}, {}, "unipolar 0..10, codes 0 7, values 0.5..4"},
         {{0.5, 1}, {}, "bipolar -2..2, codes 5 7"},
         {{0.5, 1}, {{kDACRangeLow, 0}}, "unipolar 0..10"},
         {{-1, 1}, {{kDACRangeLow, 0}}, "unipolar 0..2, codes 5 7, values 0..1"},  // none fits: the last
         {{0.5, 4}, {{kDACReferenceValue, 5}}, "unipolar 0..5, codes 1 7"},
         {{-1, 4}, {{kDACReferenceValue, 5}, {kDACRangeLow, 0}}, "unipolar 0..5, codes 1 7, values 0..4"},
         {{-1, 4}, {{kDACReferenceValue, 5}}, "bipolar -5..5, codes 1 7"},
         {{11, 12}, {}, "-200077"}});

  // No selection depends on the one before.
  tOutputTask output(u"Dev1Bank1/ao0");
  EXPECT_THAT(select(output, {6, 8}, {{kDACOffsetValue, 5}}), StartsWith("unipolar"));
  EXPECT_EQ(output.get(kOutputRawFormat), 3);
  // The offset of 5 is still set. A unipolar range would begin at 5 and miss 4, so only a bipolar
  // one fits.
  EXPECT_THAT(select(output, {4, 8}), StartsWith("bipolar"));
  EXPECT_THAT(select(output, {-1, 1}, {{kDACOffsetValue, 0}, {kDACRangeHigh, 5}, {kDACReferenceValue, 10}}), StartsWith("bipolar -10..10"));
  EXPECT_THAT(select(output, {-1, 1}, {{kDACReferenceValue, 5}}), StartsWith("bipolar -5..5"));
}

TEST_F(tOutputRanges, OfOddModules) {
  static constexpr tLimits kFixed{0, 8};
  makeUnipolar();
  // With a fixed range the references play no part: a range end set by the user must lie within
  // 0..8, though the range itself stays 0..8.
  record.fixedRange = &kFixed;
  check({{{1, 4}, {{kDACRangeHigh, 6}}, "unipolar 0..8, codes 0 7"},
         {{1, 4}, {{kDACRangeHigh, 9}}, "-200077 43=6190, 36=9, 19=8"},
         {{1, 4}, {{kDACRangeHigh, 6}, {kDACRangeLow, -1}}, "-200077 43=6189, 36=-1, 19=0"},
         {{1, 9}, {}, "-200077 166=4486"}});
  record.fixedRange = nullptr;
  // References of 5 and 2 can't reach 8, and the user has fixed nothing that the error could name.
  // The same error comes when there are no references at all.
  record.references = record.references.subspan(1);
  check({{{-8, 8}, {}, "-50150"}});
  record.references = {};
  check({{{-1, 1}, {}, "-50150"}});
}

TEST_F(tOutputRanges, WithAnExternalReference) {
  tOutputTask output(u"Dev1Bank1/ao2");
  output.set(kDACReferenceSource, kExternal);
  output.set(kDACReferenceTerminal, u"ao1");
  // An external reference has no value that could be looked up, so the user has to state it.
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200540 43=306, 83="));
  output.set(kDACReferenceValue, 10);

  // A terminal may be given with or without its device and in any case, but it reads back in full.
  // Channels have no leading slash, other terminals do.
  const std::tuple<const char16_t*, const char16_t*, i32> kAccepted[] = {{u"ao1", u"Dev1Bank1/ao1", 9},
                                                                         {u"Dev1Bank1/AO1", u"Dev1Bank1/ao1", 9},
                                                                         {u"extref", u"/Dev1Bank1/EXTREF", 2},
                                                                         {u"/Dev1Bank1/EXTREF", u"/Dev1Bank1/EXTREF", 2}};
  for (const auto& [given, read, code] : kAccepted) {
    output.set(kDACReferenceTerminal, given);
    EXPECT_EQ(output.get(kDACReferenceTerminal), read);
    EXPECT_EQ(output.getConverter().referenceCode, code);
  }
  output.write({10.0});  // has no code of its own
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(32767));

  // The record lists ao2, but a channel can't be its own reference. The line break in the expected
  // text makes sure that the list of choices ends before it.
  for (const char16_t* refused : {u"ao2", u"ao3", u"Dev1Bank2/ao1", u"/Dev1Bank2/EXTREF", u"/Nobody/EXTREF", u""}) {
    output.set(kDACReferenceTerminal, refused);
    EXPECT_THAT(output.takeVerdict(), testing::AllOf(StartsWith("-200077 43=8786"), HasSubstr("19=/Dev1Bank1/EXTREF; Dev1Bank1/ao1\n")));
  }
  output.set(kDACReferenceTerminal, u"ao1");
  output.set(kDACReferenceValue, 11);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200077 43=6194, 36=11, 115=10, 116=-10"));
}

TEST_F(tOutputRanges, WithAnExternalOffset) {
  tOutputTask output(u"Dev1Bank1/ao2");
  output.set(kDACOffsetSource, kExternal);
  output.set(kDACOffsetTerminal, u"EXTREF");
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200540 43=8787"));
  EXPECT_THAT(select(output, {1, 4}, {{kDACOffsetValue, 2.5}}), StartsWith("-200077 43=8788"));  // only a reference may come from there

  static constexpr const char* kTerminals[] = {"APFI0", "ao2"};
  // The task already exists, yet the new terminals apply to it, because the record is consulted
  // again.
  record.offsetTerminals = kTerminals;
  record.externalOffset = {-3, 3};
  output.set(kDACOffsetTerminal, u"ao2");
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200077 43=8788, 36=ao2, 19=/Dev1Bank1/APFI0\n"));
  output.set(kDACOffsetTerminal, u"APFI0");
  // The offset of 2.5 is left from the earlier selection. 2.5 plus or minus 2 is 0.5..4.5, so 5 is
  // cut to 4.5 and 1 stays.
  EXPECT_EQ(select(output, {1, 5}, {{kDACReferenceValue, 2}}), "bipolar -2..2, codes 5 3, values 1..4.5");
  EXPECT_THAT(select(output, {1, 5}, {{kDACOffsetValue, 4}}), StartsWith("-200077 43=8789, 36=4, 115=3, 116=-3"));

  // With terminals for an offset the errors point to one.
  check({{{-8, -6}, {{kDACReferenceValue, 5}}, "-200867"}});
}

TEST_F(tOutputRanges, EndAtTheLastCode) {
  static constexpr const char* kTerminals[] = {"APFI0"};
  record.offsetTerminals = kTerminals;
  struct tTopCase {
    u32 mode;
    i32 offsetSource;
    f64 maximum;
    u16 code;  // of the maximum, from a converter that spans +-5 V
  };
  // The first case names its type so that the type of the list can be deduced. Only the top code
  // is lowered from 16384 to 16383. 2.5 V stays at 8192, which shows that the slope is untouched.
  for (const tTopCase& one :
       {tTopCase{0, kInternal, 5, 16384}, {1, kInternal, 5, 16383}, {1, kInternal, 2.5, 8192}, {0, kExternal, 5, 16383}, {0, kExternal, 2.5, 8192}}) {
    record.topCodeMode = one.mode;
    tOutputTask output(u"Dev1Bank1/ao0");
    output.set(kDACOffsetSource, one.offsetSource);
    output.set(kDACOffsetTerminal, u"APFI0");
    EXPECT_THAT(select(output, {-5, one.maximum}, {{kDACReferenceValue, 5}, {kDACOffsetValue, 0}}), StartsWith("bipolar -5..5"));
    output.write({one.maximum});
    EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(one.code)) << one.mode << " " << one.offsetSource;
  }
  record.topCodeMode = 2;
  check({{{-5, 5}, {}, "-50003"}});
}

TEST_F(tOutputChannels, FollowTheFirstOnlyUntilItIsReset) {
  tOutputTask output(u"Dev1Bank1/ao0");
  output.set(kOutputTransferMechanism, kPolled);
  // The new channel takes over the mechanism of the first, or the two would disagree and the task
  // would not verify.
  output.add(u"Dev1Bank1/ao1");
  EXPECT_EQ(output.takeVerdict(), "0");

  // Resets each channel through its own expert, because the attribute is kept by channel and a
  // plain set would store a value instead of removing it.
  const auto reset = [&](const auto& key) {
    for (const char16_t* name : {u"Dev1Bank1/ao0", u"Dev1Bank1/ao1"})
      needAttribute(*getTaskObject(*output.task.get()).getChannelExpert(name, status), key, status)->resetToDefault(status);
  };
  reset(kOutputTransferMechanism);
  output.setClock(1000);
  EXPECT_EQ(output.get(kOutputTransferMechanism), kNetworkDMA);
  EXPECT_EQ(output.takeStatus(), "0");

  output.set(kRegenerateOnboard, 1);
  output.add(u"Dev1Bank1/ao2");
  // ao2 isn't among the channels that are reset, and the task must verify all the same.
  reset(kRegenerateOnboard);
  EXPECT_EQ(output.takeVerdict(), "0");
}

TEST_F(tOutputChannels, ScaleBetweenCodesAndVolts) {
  tOutputTask output(u"Dev1Bank1/ao0");
  iChannelExpert* channel = getTaskObject(*output.task.get()).getChannelExpert(u"Dev1Bank1/ao0", status);
  auto* scaler = queryChainToParent<nKVVIQ200::iChannelExpertScaler>(channel, status);
  ASSERT_TRUE(scaler);
  // The scaler doesn't clip: 10 V gives 32768, which is one more than the largest code a write
  // sends.
  EXPECT_EQ(scaler->scaleValue(32768, 0, nKVOVX100::kFromStartToHere, 0, nullptr, status), 10.0);
  EXPECT_EQ(scaler->scaleValue(10, 0, nKVOVX100::kFromHereToStart, 0, nullptr, status), 32768.0);

  output.get(kDACOffsetValue);  // the module has only one
  EXPECT_THAT(output.takeStatus(), StartsWith("-200452"));
}
}
