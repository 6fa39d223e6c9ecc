#include "attributeAnswers.h"
#include <gmock/gmock.h>
#include "askDevice.h"
#include "lackOfMemory.h"
#include "tAttributeReflector.h"
#include "tTestBank.h"
#include "tTestWorld.h"

using namespace nHostTest;
using testing::ElementsAre, testing::IsEmpty;

namespace {
class answersOfDevices : public testing::Test {
 protected:
  const tProductDescriptor& find(u32 productNumber) { return *findProductDescriptor(productNumber, status); }
  nKVHUV100::iDeviceAttributes& open(const tGUID& device, const tProductDescriptor& product) {
    reflector = std::make_unique<nKVOVR100::tAttributeReflector>();
    reflector->initialize("", device, product, status);
    return *reflector;
  }
  std::unique_ptr<nKVOVR100::tAttributeReflector> reflector;
  tStatus2 status;
};
}

TEST_F(answersOfDevices, tellTheRatesOfAnalogInputs) {
  const struct {
    u32 chassis, module;
    f64 rate, minimum;
    f64 clockRate, onDemandRate;
  } modules[] = {{0x7943, 0x7942, 100000, 625, 10000, 200},
                 {0x7945, 0x7944, 100000, 625, 10000, 200},
                 {0x7941, 0x7940, 80e6 / 941200, 100000 / 4294967295.0, 2, 2}};
  for (const auto& [chassisProduct, moduleProduct, rate, minimum, clockRate, onDemandRate] : modules) {
    tTestWorld world(chassisProduct, {moduleProduct});
    for (const bool isModule : {false, true}) {
      auto& device = isModule ? open(world.modules[0], find(moduleProduct)) : open(world.chassis, find(chassisProduct));
      for (const auto key : {kDeviceInputBasicRate, kDeviceInputSingleChannelRate, kDeviceInputMultiChannelRate})
        EXPECT_DOUBLE_EQ(ask(device, key, status), isModule ? rate : 80e6 / 3) << key.id;
      EXPECT_DOUBLE_EQ(ask(device, kDeviceInputMinimumRate, status), isModule ? minimum : 80e6 / 4294967295);
      EXPECT_THAT(ask(device, kDeviceTypicalInputClockRates, status), ElementsAre(isModule ? clockRate : 1000));
      EXPECT_EQ(ask(device, kDeviceTypicalInputRate, status), isModule ? onDemandRate : 500);
      EXPECT_EQ(ask(device, kDeviceInputBufferSize, status), 8188);
      EXPECT_EQ(ask(device, kDeviceIsOnDemandOnly, status), 0u);
      EXPECT_THAT(ask(device, kDevice9019, status), IsEmpty());
      EXPECT_EQ(ask(device, kDeviceInputResolution, status), 24);
      EXPECT_EQ(ask(device, kDeviceScanListSize, status), isModule ? 0u : 4095u);
      EXPECT_THAT(ask(device, kDeviceInputTriggers, status), ElementsAre(12491));
      EXPECT_THAT(ask(device, kDeviceInputSampleModes, status), ElementsAre(10178, 10123));
      EXPECT_THAT(ask(device, kDeviceInputTimingEngines, status), ElementsAre(2u));
      const auto mechanisms = ask(device, kDeviceInputTransferMechanisms, status);
      EXPECT_EQ(mechanisms, isModule ? tVector<i32>() : (tVector<i32>{10054, 10264}));
    }
  }
  EXPECT_EQ(status, 0);
}

TEST_F(answersOfDevices, tellTheRangesOfAnalogInputs) {
  constexpr i32 kNotAnswered = -200197, kNoTable = -50002;
  {
    tTestWorld world(0x7945, {0x7944});
    auto& chassis = open(world.chassis, find(0x7945));
    EXPECT_EQ(refuse(chassis, kDeviceVoltageRanges), kNoTable);
    for (const u32 ofModules : {12240u, 10639u, 10644u}) EXPECT_EQ(refuse(chassis, ofModules), kNotAnswered);
    auto& bank = open(world.modules[0], find(0x7944));
    EXPECT_THAT(ask(bank, kDeviceVoltageRanges, status), ElementsAre(-10, 10));
    EXPECT_THAT(ask(bank, kDeviceInternalChannels, status), ElementsAre(u"_external_channel"));
    EXPECT_THAT(ask(bank, kDeviceInputCouplings, status), ElementsAre(10050));
    EXPECT_EQ(ask(bank, kDeviceHasSeveralInputs, status), 1u);
    EXPECT_THAT(ask(bank, kDeviceInputTerminalConfigurations, status, u"AI0"), ElementsAre(10106));
    EXPECT_EQ(refuse(bank, kDeviceInputTerminalConfigurations, u"ai4"), kNotAnswered);
  }
  {
    tTestWorld world(0x7943, {0x7942});
    auto& bank = open(world.modules[0], find(0x7942));
    EXPECT_THAT(ask(bank, kDeviceExcitationVoltages, status), ElementsAre(3, 5, 10));
    EXPECT_EQ(refuse(bank, kDeviceExcitationCurrents), kNotAnswered);
    EXPECT_THAT(ask(bank, kDeviceBridgeRanges, status), ElementsAre(-0.038, 0.038));
  }
  tTestWorld world(0x7941, {0x7940});
  auto& bank = open(world.modules[0], find(0x7940));
  EXPECT_THAT(ask(bank, kDeviceInputRangeHighs, status, u"ai7"), ElementsAre(0.078125));
  EXPECT_THAT(ask(bank, kDeviceInputRangeLows, status, u"_cjtemp0"), ElementsAre(-2.5));
  EXPECT_EQ(status, 0);
}

// What no module of the family has: several ranges, of several quantities, wider than the converter can measure.
TEST_F(answersOfDevices, listRangesFromZeroOnFirst) {
  static constexpr tScaledDecimalRange kWide{{-10}, {10}}, kNarrow{{-200, -3}, {200, -3}}, kPositive{{0}, {5}};
  static constexpr tScaledDecimalRange kCurrents{{-20, -3, kCurrentQuantity}, {20, -3, kCurrentQuantity}};
  static constexpr const tScaledDecimalRange* kRangeList[] = {&kWide, &kCurrents, &kPositive, &kNarrow};
  static constexpr tInputRangeTable kRanges{kRangeList};
  static constexpr tCurrentRecord kCurrentInput{{{-0.02, 0.015}}};
  tFrontEndRecord frontEnd{.voltage = {{-8, 9}}, .current = &kCurrentInput, .ranges = &kRanges};
  tInputRecord input = *find(0x7944).analogInput;
  input.frontEnd = &frontEnd;
  tProductDescriptor product = find(0x7944);
  product.analogInput = &input;

  tTestWorld world(0x7945, {0x7944});
  auto& bank = open(world.modules[0], product);
  EXPECT_THAT(ask(bank, kDeviceVoltageRanges, status), ElementsAre(0, 5, -0.2, 0.2, -8, 9));
  EXPECT_THAT(ask(bank, kDeviceCurrentRanges, status), ElementsAre(-0.02, 0.015));
  EXPECT_EQ(status, 0);

  const tCIWString channel = u"ai0";
  tVector<f64> ranges, highs;  // a list that lacks a range is no answer
  EXPECT_EQ(sweepAllocations({.work =
                                  [&](tStatus2& own) {
                                    ranges = ask(bank, kDeviceVoltageRanges, own);
                                    highs = ask(bank, kDeviceInputRangeHighs, own, channel);
                                    checkAllocations(own, ranges, highs);
                                  },
                              .observe = [&] { return testing::PrintToString(ranges) + testing::PrintToString(highs); }}),
            "");
}

TEST_F(answersOfDevices, listFiltersAndExcitations) {
  static constexpr f64 kCutoffs[] = {50, 60};
  static constexpr tExcitationRecord kCurrent{tExcitationOrigin::kInternal, {4, -3, kCurrentQuantity}}, kVoltage{tExcitationOrigin::kInternal, {5}};
  static constexpr const tExcitationRecord* kExcitations[] = {&kCurrent, &kVoltage, &kNoExcitation};
  static constexpr tExcitationTable kTable{.current = &kCurrent, .voltage = &kVoltage, .excitations = kExcitations};
  tTestBank variant(tTestBank::kP4410);
  variant.frontEnd.excitation = &kTable;
  tTestWorld world(variant.getChassis(), {variant.getNumber()});
  auto& bank = open(world.modules[0], find(variant.getNumber()));
  EXPECT_THAT(ask(bank, kDeviceExcitationVoltages, status), ElementsAre(0, 5));
  EXPECT_THAT(ask(bank, kDeviceExcitationCurrents, status), ElementsAre(0, 0.004));
  EXPECT_EQ(refuse(bank, kDeviceFilterCutoffs), -200197);
  variant.frontEnd.filterCutoffs = kCutoffs;
  EXPECT_THAT(ask(bank, kDeviceFilterCutoffs, status), ElementsAre(50, 60));
  EXPECT_EQ(status, 0);
}

TEST_F(answersOfDevices, tellOfAnalogOutputs) {
  constexpr i32 kNotAnswered = -200197;
  static constexpr f64 kMagnitudes[] = {5, 10};
  static constexpr tLimits kCurrents{0, 0.02};
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
  tOutputRecord output = *tTestProducts::getModule().analogOutput;
  output.references = kMagnitudes;
  output.isUnipolar = true;
  output.currentRange = &kCurrents;
  output.supportsSinglePoint = true;
  tProductDescriptor product = tTestProducts::getModule();
  product.analogOutput = &output;
  auto& module = open(world.modules[0], product);
  EXPECT_THAT(ask(module, kDeviceOutputVoltageRanges, status), ElementsAre(0, 5, 0, 10, -5, 5, -10, 10));
  EXPECT_EQ(refuse(module, kDeviceOutputCurrentRanges), kNotAnswered);  // no channel puts out current
  EXPECT_THAT(ask(module, kDeviceOutputRangeMagnitudes, status), ElementsAre(5, 10));
  EXPECT_THAT(ask(module, kDeviceOutputTimingTypes, status), ElementsAre(10390, 10388));
  EXPECT_THAT(ask(module, kDeviceOutputSampleModes, status), ElementsAre(10178, 10123, 12522));
  EXPECT_THAT(ask(module, kDeviceOutputTriggers, status), ElementsAre(12491, 12489));
  EXPECT_THAT(ask(module, kDeviceOutputTransferMechanisms, status), ElementsAre(10264, 10204));
  EXPECT_THAT(ask(module, kDeviceOutputTerminalConfigurations, status, u"ao1"), ElementsAre(10083));
  EXPECT_EQ(refuse(module, kDeviceOutputTerminalConfigurations, u"ai0"), kNotAnswered);
  EXPECT_EQ(ask(module, kDeviceOutputCount, status), 4);
  EXPECT_EQ(ask(module, kDeviceOutputMinimum, status), -10);
  EXPECT_EQ(ask(module, kDeviceHasOutputClock, status), 1u);
  EXPECT_EQ(ask(module, kDeviceOutputResolution, status), 16);
  output.offsets = std::span(kMagnitudes).first(1);
  EXPECT_THAT(ask(module, kDeviceOutputOffsets, status), ElementsAre(5));
  static constexpr tTypicalRates kRates{.input = 100, .output = 700};
  product.typicalRates = &kRates;
  EXPECT_EQ(ask(module, kDeviceTypicalOutputRate, status), 700);
  static constexpr tUsage kCurrentOnly[] = {tUsage::kOutputCurrent};
  static constexpr tChannelRecord kCurrentOutputs[] = {{.name = u"ao0", .usages = kCurrentOnly}};
  static constexpr tChannelTable kChannels{.analogOutputs = kCurrentOutputs};
  product.channels = &kChannels;
  EXPECT_THAT(ask(module, kDeviceOutputCurrentRanges, status), ElementsAre(0, 0.02));
  EXPECT_EQ(refuse(module, kDeviceOutputVoltageRanges), kNotAnswered);

  const f64 timebase = product.timebases->rate;
  EXPECT_EQ(ask(module, kDeviceOutputRate, status), timebase / 800);
  EXPECT_EQ(ask(module, kDeviceOutputMinimumRate, status), 80e6 / 4294967295);
  output.sampleClockDivisor.minimum = 400;
  EXPECT_EQ(ask(module, kDeviceOutputMaximumRate, status), timebase / 400);
  output.sampleClockDivisor.minimum = output.clockDivisor = 0;
  for (const u32 clocked : {10647u, 12253u}) EXPECT_EQ(refuse(module, clocked), kNotAnswered);
  EXPECT_THAT(ask(module, kDeviceOutputTimingTypes, status), ElementsAre(10390));
  EXPECT_EQ(status, 0);
}

TEST_F(answersOfDevices, tellOfDigitalLines) {
  constexpr i32 kNotAnswered = -200197;
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
  static constexpr tPortRecord kUnclocked[] = {{.lineCount = 4}};
  tDigitalRecord digital = *tTestProducts::getModule().digital;
  digital.ports = kUnclocked;  // only the chassis has a clock, for its slot
  tProductDescriptor product = tTestProducts::getModule();
  product.digital = &digital;
  auto& module = open(world.modules[0], product);
  EXPECT_EQ(ask(module, kDeviceLineInputClocked, status, u"PORT0/line1"), 1u);
  EXPECT_EQ(ask(module, kDeviceLinesHaveClockedTiming, status, u"port0/line1"), 1u);
  EXPECT_EQ(refuse(module, kDeviceLineOutputClocked, u"port0/line4"), kNotAnswered);
  EXPECT_EQ(ask(module, kDeviceLineInputMaximumRate, status), 1e6);
  digital.maximumInputRate = -1;
  EXPECT_EQ(ask(module, kDeviceLineInputMaximumRate, status), 10e6);
  EXPECT_THAT(ask(module, kDeviceLineInputTriggers, status), ElementsAre(12489, 12490, 12491));
  EXPECT_THAT(ask(module, kDeviceLineOutputTriggers, status), ElementsAre(12489, 12491));
  EXPECT_THAT(ask(module, kDeviceLineOutputSampleModes, status, u"port0/line0"), ElementsAre(10178, 10123));
  EXPECT_EQ(ask(module, kDeviceLineInputHasSinglePoint, status, u"port0/line0"), 0u);

  product = tTestProducts::getChassis();
  auto& ports = open(world.chassis, product);
  setStoredValue(getDeviceClass(tTestProducts::kChassis), nKVZODCF100::kClassSupplier, tWString(u"nKVOVX100::tPhysicalChannelSupplier"));
  EXPECT_EQ(ask(ports, kDeviceLineInputCount, status, u"port0"), 4u);
  EXPECT_EQ(refuse(ports, kDeviceLineOutputCount, u"port0/line1"), kNotAnswered);
  tChannelTable channels = *product.channels;
  channels.lines = channels.lines.first(4);  // only the host knows the port
  product.channels = &channels;
  EXPECT_EQ(ask(open(world.chassis, product), kDeviceLineInputClocked, status, u"port0"), 1u);

  digital = *product.digital;
  digital.ports = kUnclocked;
  product.digital = &digital;
  auto& chassis = open(world.chassis, product);
  EXPECT_EQ(ask(chassis, kDeviceLineInputClocked, status, u"port0/line1"), 0u);
  for (const u32 clocked : {10632u, 10649u, 12256u}) EXPECT_EQ(refuse(chassis, clocked, u"port0/line1"), kNotAnswered);
  EXPECT_EQ(ask(chassis, kDeviceTypicalLineInputRate, status), 900);
  EXPECT_EQ(status, 0);
}
