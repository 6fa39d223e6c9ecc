/*
 * Checks the terminal names that a channel reports for its wiring and what an accessory on the
 * module changes about names, scaling tables and defaults. listTerminals joins the wiring
 * attributes that have a value into one string, so a comparison shows missing terminals as well as
 * wrong ones. Bank tables and accessories are set up before the channels are added, and the tests
 * on tables of cases build a new task for each case. The last test makes the accessory fail while
 * a channel is created and checks that the bank is left as it was.
 */
#include "channelReadings.h"
#include "kvvux/tClass.h"

using namespace nHostTest;

namespace {
constexpr u32 kQ614 = 0x77B7, kQ617 = 0x753E, kTQM12 = 0x7184, kPKJ60 = 0x44A, kVKA430 = 0x4E7;

std::string listTerminals(tChannelTask& task, const tWString& input) {  // those that the channel has, and that have a name
  iChannelExpert* channel = getTaskObject(*task.task.get()).getChannelExpert(tWString(u"Dev1Bank1/") + input, task.status);
  std::string list;
  for (const u32 id : {8649, 8650, 8654, 8655, 8657, 8658, 8659, 8660, 8677, 8853, 10676, 10677}) {
    // Without a channel there are no attributes to ask for; the loop then passes idly and the
    // error in the status becomes the result.
    auto* terminal = channel ? attributeOf(*channel, tAttributeKey<tCIWString>{id}, task.status) : nullptr;
    if (terminal && !terminal->getCoercedValue().empty())
      list += (list.empty() ? "" : " ") + std::to_string(id) + "=" + toNarrow(terminal->getCoercedValue()).c_str();
  }
  // An error replaces the list, so a failed comparison prints its cause.
  return task.status.isFatal() ? takeReport(task) : list;
}

struct tAccessoryTask : tChannelTask {
  // The accessory is plugged in while the task has no channels yet, so that those added later find
  // it.
  tAccessoryTask(tTestBank::tKind kind, u32 accessory) : tChannelTask(kind) { addAccessory(accessory, world.modules[0]); }
};
}

TEST(wiring, namesThePinsOfTheFamilysBanks) {
  {
    tChannelTask task(tTestBank::kP4420, u"Dev1Bank1/ai2, Dev1Bank1/_cjtemp0");
    EXPECT_EQ(listTerminals(task, u"ai2"), "8654=20 8655=17");
    // A terminal on the ground reads AIGND, a slash and a number instead of a plain pin.
    EXPECT_EQ(listTerminals(task, u"_cjtemp0"), "8654=10 8655=AIGND/274");
  }
  tChannelTask task(tTestBank::kP4450, u"Dev1Bank1/ai3", kStrainGage);
  EXPECT_EQ(listTerminals(task, u"ai3"), "8654=0 8853=CH3");
}

TEST(wiring, keepsTheNamesThatItHasTold) {
  tChannelTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai1:2");
  EXPECT_EQ(listTerminals(task, u"ai1"), "8654=36 8655=33");
  task.set(kTerminalConfiguration, kReferenced);
  // ai1 has been asked for its names before and keeps pin 33, although its negative side is now
  // the ground. ai2 is asked for the first time after the change and shows it.
  EXPECT_EQ(listTerminals(task, u"ai1"), "8654=36 8655=33");
  EXPECT_EQ(listTerminals(task, u"ai2"), "8654=20 8655=AIGND/2");
}

TEST(wiring, followsConnectorAndModel) {
  // A row holds an input number, a name and a pin. Input 0 is on pin 1 and input 8 on pin 0; rows
  // 400 and 420 supply 8659=40 and 8660=42. Row 5 serves the current input, which is named DMM AHI
  // instead of DMM VHI. The table is static because the bank refers to it beyond this statement.
  static constexpr tPinRecord kPins[] = {{0, u"DMM VHI", 1}, {5, u"DMM AHI", 5}, {8, u"DMM LO", 0}, {400, u"", 40},
                                         {420, u"", 42},     {440, u"", 44},     {446, u"", 46}};
  const struct {
    const char *connector, *name;
    i32 model, frontEndKind, usage;
    const char* terminals;
  } cases[] = {
      {"", "", 1, 0, kVoltage, "8654=1 8655=0 8659=40 8660=42 8853=DMM VHI"},
      {"37PinDSub", "", 4, 0, kVoltage, "8654=1 8655=0 8659=40 8660=42 8853=DMM VHI 10676=10 10677=29"},
      {"", "", 1, 4, kRTD, "8655=0 8659=1 8660=42 8853=DMM LO"},
      {"", "KV Q623", 1, 13, kRTD, "8655=AIGND/0 8659=1 8660=42"},
      {"KV-Q651", "", 1, 0, kVoltage, "8654=CH0/1 8655=CH0/0 8659=CH0/40 8660=CH0/42 8853=DMM VHI 10676=EX+ 10677=EX-"},
      {"Quillo", "", 1, 0, kVoltage, "8650=Quillo 8654=DMM VHI 8655=DMM LO"},
      {"Quillo", "", 1, 0, kCurrent, "8650=Quillo 8654=DMM AHI 8655=DMM LO"},
      {"DoubleRingLug", "", 1, 0, kVoltage, "8654=AI- 8655=AI+"},
  };
  // The connector decides the form of the names: bare pins, pins behind a CH0/ prefix, the names
  // from the table of pins, or fixed ones such as AI+ that ignore the table.
  for (const auto& [connector, name, model, frontEndKind, usage, terminals] : cases) {
    tChannelTask task(tTestBank::kMultiplexed);
    task.bank.channels.pins = kPins;
    task.bank.channels.connector = connector;
    task.bank.product.model = name;
    task.bank.input.model = model;
    task.bank.frontEnd.kind = frontEndKind;
    task.add(u"Dev1Bank1/ai0", usage);
    // With three wires the input's pin 1 is listed under 8659, and 8654 is absent.
    if (usage == kRTD) task.set(kResistanceConfiguration, 3);
    EXPECT_EQ(listTerminals(task, u"ai0"), terminals) << connector << name;
  }
}

TEST(wiring, ofBridgesDependsOnTheirConfiguration) {
  // Row 446 is the one behind 8677=46 of the full bridge. The pin of input 8 moves from 8655 to
  // 8660 when the half bridge is configured.
  static constexpr tPinRecord kPins[] = {{0, u"", 1}, {8, u"", 8}, {400, u"", 40}, {440, u"", 44}, {446, u"", 46}};
  // Mantissa and exponent: 500 with -3 is 0.5, so this is a ratio from -0.5 to 0.5.
  static constexpr tScaledDecimalRange kHalfRange{{-500, -3, kRatioQuantity}, {500, -3, kRatioQuantity}};
  static constexpr const tScaledDecimalRange* kList[] = {&kHalfRange};
  static constexpr tInputRangeTable kRanges{kList};
  const struct {
    const char *connector, *name;
    i32 model, configuration;
    const char* terminals;
  } cases[] = {{"", "", 7, kFullBridge, "8654=1 8655=8 8659=40 8677=46"},
               {"KV-Q651", "", 25, kQuarterBridge, "8650=KV-Q651_qtr 8654=CH0/IN+ 8659=CH0/EX+ 8677=CH0/QTR"},
               {"", "KV Q632", 25, kHalfBridge, "8649=Half Bridge NoSC 8654=1 8659=40 8660=8"},
               {"", "KV Q632", 25, kFullBridge, "8649=Full Bridge NoSC"}};  // it has no such mode
  for (const auto& [connector, name, model, configuration, terminals] : cases) {
    tChannelTask task(tTestBank::kP4450);
    task.bank.channels.pins = kPins;
    task.bank.channels.connector = connector;
    task.bank.product.model = name;
    task.bank.input.model = model;
    task.bank.frontEnd.ranges = &kRanges;
    task.bank.calibration.wordFormat = -1;
    task.add(u"Dev1Bank1/ai0", kBridge);
    task.set(kBridgeConfiguration, configuration);
    // Runs the analysis of the channels directly, without asking for a verify, before the
    // terminals are read.
    task.getDevice().analyzeChannels(task.status);
    EXPECT_EQ(listTerminals(task, u"ai0"), terminals) << connector << name;
  }
}

TEST(accessory, aTerminalBlockRenamesThePinsAndTheSamplesPass) {
  tAccessoryTask task(tTestBank::kP4420, kQ614);
  task.add(u"Dev1Bank1/ai0, Dev1Bank1/_cjtemp0");
  // The names of the block, CH0+ and CH0-, replace pin numbers. The sensor loses its positive
  // terminal, pin 10 on the bare bank, and keeps its ground.
  EXPECT_EQ(listTerminals(task, u"ai0"), "8650=TB-Q614 8654=CH0+ 8655=CH0-");
  EXPECT_EQ(listTerminals(task, u"_cjtemp0"), "8650=TB-Q614 8655=AIGND/274");
  // One code for each channel of the scan. 1000 codes are about 9.3 uV, exactly the scaling of the
  // bank without an accessory.
  EXPECT_DOUBLE_EQ(readCodes(task, {1000, 0}), 1000 * 0.15625 / 16777215);

  // What the accessory doesn't set is the bank's.
  const tInputTask::tChannels input{u"Dev1Bank1/ai0"};
  EXPECT_EQ(task.get(kColdJunctionChannel, input), u"_cjtemp1");
  EXPECT_EQ(task.get(kAccessoryScaling, input), kNoScaling);
  EXPECT_THAT(task.get(kAccessoryValues, input), IsEmpty());
  EXPECT_EQ(takeReport(task), "0");
}

TEST(accessory, leavesQuestionsAboutTheDeviceToItsBank) {
  tChannelTask task(tTestBank::kP4420);
  const tGUID accessory = addAccessory(kQ614, task.world.modules[0]);
  task.add(u"Dev1Bank1/ai0");
  auto& block = *getDeviceExpert(*task.task.get(), accessory);
  iAttribute* ofBank = task.getDevice().queryDeviceAttributePtr(kFrontEndSettingsID, task.status);
  ASSERT_TRUE(ofBank);
  // The same pointer, not merely an equal value: the accessory passes the question on to the bank,
  // with a name or without one.
  EXPECT_EQ(block.queryDeviceAttributePtr(kFrontEndSettingsID, task.status), ofBank);
  EXPECT_EQ(block.queryDeviceAttributePtr(kFrontEndSettingsID, u"any name", task.status), ofBank);
  EXPECT_EQ(queryInterface<iCapsProvider>(block, task.status)->getCaps(), &task.bank.product);
}

TEST(accessory, givesTheTableOfItsSensor) {
  tAccessoryTask task(tTestBank::kP4420, kQ617);
  task.add(u"Dev1Bank1/_cjtemp1");
  EXPECT_EQ(task.get(kAccessoryScaling), kTableScaling);
  EXPECT_EQ(task.get(kSensorClass), u"nKVOVX100::nTVRQ617CJTempSensor::tSensorChannelARI");
  const tVector<f64> degrees = task.get(kAccessoryTemperatures), volts = task.get(kAccessoryValues);
  // One entry for each degree from -55 to 150, which makes 150 + 55 + 1 = 206. Index 80 is
  // therefore 25 degrees.
  ASSERT_EQ(std::tuple(degrees.size(), volts.size()), std::tuple(206u, 206u));
  EXPECT_EQ(std::tuple(degrees[0], degrees[80], volts[80], degrees[205]), std::tuple(-55, 25, 0.833333, 150));
}

TEST(accessory, runsTheRangeInitializerOfItsChannelIfThereIsOne) {
  struct tInitializer : nKVVIQ200::iAttributeRangeInitializer {
    void initializeAttributeRanges(iAttributeProvider& channel, tStatus2& status) override {
      tDefault(kColdJunctionChannel, u"own").apply(channel, status);
    }
  };
  // Registers the class under the name that the accessory looks up for this channel. It is
  // declared before the task, so it is still there when the channel is added and is destroyed
  // after the task.
  const nKVVUX100::tClassImplementation registered("nKVOVX100::tTB_Q614AIChanCJC1ARI", &nKVVUX100::createInstance<tInitializer>,
                                                   &nKVVUX100::destroyInstance, nKVVUX100::typeTokenOf<tInitializer>());
  tAccessoryTask task(tTestBank::kP4420, kQ614);
  task.add(u"Dev1Bank1/ai4");
  // The initializer's default wins over the cold junction channel that would come from the bank.
  EXPECT_EQ(task.get(kColdJunctionChannel), u"own");
}

TEST(accessory, withoutATableOfPinsKeepsThemAndKnowsItsGrounds) {
  static constexpr tPinRecord kPins[] = {{9, u"", 33}};
  const std::pair<u32, const char*> cases[] = {
      {kTQM12, "8650=TQM-12 8654=33 8655=29"}, {kPKJ60, "8650=PKJ-60 8654=33 8655=32"}, {kVKA430, "8654=33 8655=AIGND/9"}};
  for (const auto& [accessory, terminals] : cases) {
    tAccessoryTask task(tTestBank::kMultiplexed, accessory);
    // A copy of the bank's first input, moved to input 9; the bank then sees a list of just this
    // one.
    tChannelRecord input = task.bank.channels.analogInputs[0];
    input.positiveInput = 9;
    task.bank.channels.analogInputs = {&input, 1};
    task.bank.channels.pins = kPins;
    task.add(u"Dev1Bank1/ai0");
    task.set(kTerminalConfiguration, kReferenced);
    // Pin 33 comes from the row of input 9 in each case. The first two accessories have a ground
    // pin of their own, 29 and 32; the third has none, so the ground is shown as AIGND with the
    // input number.
    EXPECT_EQ(listTerminals(task, u"ai0"), terminals);
  }
}

TEST(accessory, aChannelThatItRefusesIsGoneFromTheBank) {
  tChannelTask task(tTestBank::kP4420);
  const tGUID accessory = addAccessory(kQ614, task.world.modules[0]);
  task.add(u"Dev1Bank1/ai0");
  const tCIWString name = u"second";
  // The places lead from the accessory's ai1 through the module's ai1 to the chassis's _ai1. The
  // bank's share of the channel must be undone when the accessory refuses its own.
  const tVector<nKVVIQ200::tPhysicalChannelConfiguration> place{
      {accessory, {u"ai1"}}, {task.world.modules[0], {u"ai1"}, u"Dev1Bank1"}, {task.world.chassis, {u"_ai1"}}};
  failStorage(accessory, nKVZODCF100::kPropertyProductNumber, kResultStorageGone);
  EXPECT_FALSE(getDeviceExpert(*task.task.get(), accessory)->createChannel(name, nKVVIQ200::tPhysicalChannelConfigurationItr(place), task.status));
  EXPECT_THAT(takeReport(task), StartsWith("-50401"));
  // The product number can be read again, so the next attempt must succeed.
  failStorage(accessory, nKVZODCF100::kPropertyProductNumber, 0);
  task.add(u"Dev1Bank1/ai1");
  EXPECT_EQ(task.verify(), 0);
  // Inputs 0 and 1 once each: a leftover of the refused channel would show up as a further entry.
  EXPECT_THAT(task.listInputs(), ElementsAre(0, 1));
}
