#include "tTestBank.h"
#include "commonDefaults.h"
#include "eepromFields.h"

namespace nHostTest {
namespace {
u32 getModel(tTestBank::tKind kind) {
  if (kind == tTestBank::kP4450) return 0x7942;
  return kind == tTestBank::kP4420 || kind == tTestBank::kMultiplexed || kind == tTestBank::kColdJunctionConstants ? 0x7940 : 0x7944;
}

// Multiplexed
constexpr tWiring kWirings[] = {tWiring::kDifferential, tWiring::kReferenced, tWiring::kNonreferenced};
constexpr tUsage kUsages[] = {tUsage::kVoltage, tUsage::kCurrent, tUsage::kResistance, tUsage::kRTD, tUsage::kThermocouple};
constexpr tChannelRecord makeInput(const char16_t* name, const char16_t* chassisChannel, u32 code) {
  return {.name = name,
          .positiveInput = code,
          .wirings = kWirings,
          .usages = kUsages,
          .couplesDC = true,
          .expert = "nKVOVX100::tBRXCartridgeAIDeviceExpert",
          .chassisChannel = chassisChannel};
}
constexpr tChannelRecord kInputs[] = {makeInput(u"ai0", u"_ai0", 0), makeInput(u"ai1", u"_ai1", 1), makeInput(u"ai2", u"_ai2", 2),
                                      makeInput(u"ai3", u"_ai3", 3), makeInput(u"ai4", u"_ai4", 4), makeInput(u"ai5", u"_ai5", 5),
                                      makeInput(u"ai6", u"_ai6", 6), makeInput(u"ai7", u"_ai7", 7)};
constexpr u32 kGroundInput = 257, kReferenceInput = 258;
constexpr tChannelRecord kInternalInputs[] = {[] {
  tChannelRecord ground = makeInput(u"_aignd_vs_aignd", u"_ai10", kGroundInput);
  ground.channelClass = tChannelClass::kInternal;
  ground.negativeInput = kGroundInput;
  return ground;
}()};
constexpr tInternalChannel kInternalChannels[] = {{u"_external_channel"},
                                                  {u"_aignd_vs_aignd", kGroundInput, kGroundInput},
                                                  {u"_calref_vs_aignd", kReferenceInput, kGroundInput}};
constexpr const char16_t* kInternalChannelNames[] = {u"_external_channel", u"_aignd_vs_aignd", u"_calref_vs_aignd"};
constexpr nKVVIQ200::tDiscreteRangeFlyweight<tCIWString> kInternalChannelRange{kInternalChannelNames, std::size(kInternalChannelNames), 0, 0};

constexpr tScaledDecimalRange kWideRange{{-2500, -3}, {2500, -3}}, kNarrowRange{{-78125, -6}, {78125, -6}};
constexpr tScaledDecimalRange kCurrentRange{{-20, -3, kCurrentQuantity}, {20, -3, kCurrentQuantity}};
constexpr tScaledDecimalRange kResistanceRange{{0, 0, kResistanceQuantity}, {10000, 0, kResistanceQuantity}};
constexpr const tScaledDecimalRange* kRangeList[] = {&kWideRange, &kNarrowRange, &kCurrentRange, &kResistanceRange};
constexpr tRangeConstraint kRangeConstraints[] = {{.range = &kCurrentRange, .leavesNoOther = true, .usage = tUsage::kCurrent},
                                                  {.range = &kResistanceRange, .leavesNoOther = true, .usage = tUsage::kResistance},
                                                  {.range = &kResistanceRange, .leavesNoOther = true, .usage = tUsage::kRTD},
                                                  {.range = &kCurrentRange, .usage = tUsage::kVoltage},
                                                  {.range = &kCurrentRange, .usage = tUsage::kThermocouple},
                                                  {.range = &kCurrentRange, .usage = tUsage::kBuiltInSensor}};
constexpr tInputRangeTable kRanges{.ranges = kRangeList, .constraints = kRangeConstraints};
constexpr tCurrentRecord kCurrentInput{{{-0.02, 0.02}, &kCurrentRange}, 1.0};
constexpr u32 kTwoOrFourWires = 1 << 2 | 1 << 4;
constexpr tResistanceRecord kResistanceInput{{{0, 10000}, &kResistanceRange}, kTwoOrFourWires, kTwoOrFourWires};
constexpr f64 kCutoffs[] = {50, 60, 100};

constexpr i32 k80MHz = 14636;
constexpr tDefault kMultiplexedTiming[] = {{kConvertTimebase, k80MHz, kOnly<k80MHz>},
                                           {kConvertClockEdge, kFalling, kEdges},
                                           {kConvertClockSource},
                                           {kConvertClockDelay, 0.0, kAnyNumber},
                                           {kConvertClockDelayUnits, kTicks, kOneOf<kTicks, kSeconds>},
                                           {kConvertDivisor},
                                           {kModuleConvertRate, 0.0, kAnyNumber},
                                           {kMaximumConvertRate, 0.0, kAnyNumber},
                                           {kExtraConvertTime, 0.0, kAnyNumber},
                                           {kReachableSampleRate, 0.0, kAnyNumber}};
constexpr tDefault kFilter[] = {{kFilterEnable, 0, kOneOf<0u, 1>}};
constexpr tDefault kMultiplexedChannel[] = {{kInputUsage, kVoltage, kOneOf<kVoltage, kCurrent, kResistance, kRTD, kThermocouple>},
                                            {kTerminalConfiguration, kDifferential, kOneOf<kDifferential, kReferenced, kNonreferenced>},
                                            {kCoupling, kDC, kOnly<kDC>},
                                            {kInternalChannel, u"_external_channel", kInternalChannelRange},
                                            {kAutoZeroMode, kNone, kOneOf<kNone, kOnce, kEverySample>, kTellObserver},
                                            {kFilter}};

// Reference clock: a mode's step is its oversampling factor
constexpr tConversionMode kFilterModeList[] = {{5, 1024, 3200, 512}, {2, 512, 1600, 1000}, {3, 256, 800, 2000}, {4, 128, 400, 4000}};
constexpr tConversionModes kFilterModes{.defaultCode = 4, .modes = kFilterModeList, .filterCount = std::size(kFilterModeList)};
constexpr tDefault kReferenceClockTiming[] = {{kReferenceTimebaseSource}, {kReferenceTimebaseRate, 12.8e6, kAnyNumber}};
constexpr tDefault kReferenceClockChannel[] = {{kADCTimingMode, 16097, kOneOf<16097, 10195, 14713, 14714, 14712>}, {kFilter}};

constexpr tHighSpeedBusRecord kFourLanes{.clockDivisor = 2, .laneCode = 3, .mode = 5, .options = 1};
constexpr tScanDividerRecord kScanDivider{.conversionClocks = 2, .gapClocks = 1, .divider = {2, 65535}, .clockRate = 160e6};

constexpr tPoweredSensorEntry kSupplies[] = {{.kind = 3, .voltage = {{5}, {24}}}};
constexpr tPoweredSensorRecord kSensorSupply{"nKVOVR100::tTestSensorSupervisor", "nKVOVX100::tOVP4410PoweredSensorExpertData", kSupplies};
}

tTestBank::tTestBank(tKind kind) : tProductVariant(getModel(kind), getModel(kind)) {
  product.analogInput = &input;
  product.timebases = &timebases;
  input.converter = &converter;
  input.frontEnd = &frontEnd;
  input.timing = &timing;
  calibration.inputConstants = &constants;
  added.emplace(product, defaults);

  switch (kind) {
    case kP4410:
    case kP4420:
    case kP4450:
      break;
    case kMultiplexed:
      makeMultiplexed();
      break;
    case kColdJunctionConstants:
      calibration.coldJunctionConstantCount = 3;
      break;
    case kReferenceClock:
      followReferenceClock();
      break;
    case kHighSpeedBus:
      processor.highSpeedBus = &kFourLanes;
      processor.fastBus = "nKVOVR100::tTestHighSpeedBusSupervisor";
      input.scanDivider = &kScanDivider;
      break;
    case kWithoutCalibration:
      product.calibration = nullptr;
      break;
    case kLinearConstants:
      scaleByConstants("nKVOVX100::tBaseTVR_AICalibrationDataRetriever");
      break;
    case kPolynomialConstants:
      scaleByConstants("nKVOVX100::tTVR_MCalCalibrationDataRetriever");
      constants.auxiliaryType = kF32;
      calibration.layout = 0x6D;  // by range
      break;
    case kPoweredSensors:
      product.poweredSensors = &kSensorSupply;
      break;
    case kSharedComparator:
      addComparator();
      input.triggers.pause = true;
      break;
    case kChannelComparators:
      addComparator();
      analogTrigger.hasChannelComparators = analogTrigger.supportsSourceLists = true;
      break;
  }
}

void tTestBank::addDefaults(std::span<const tDefault> rows, std::vector<tDefault>& own, std::span<const tDefault>& table) {
  if (own.empty()) own.assign(table.begin(), table.end());
  own.insert(own.end(), rows.begin(), rows.end());
  table = own;
  added.emplace(product, defaults);
}

void tTestBank::makeMultiplexed() {
  input.model = 1;
  channels.analogInputs = kInputs;
  channels.moreAnalogInputs = kInternalInputs;
  channels.defaultUsage = tUsage::kVoltage;
  frontEnd.isMultiplexed = true;
  frontEnd.current = &kCurrentInput;
  frontEnd.resistance = &kResistanceInput;
  frontEnd.ranges = &kRanges;
  frontEnd.internalChannels = kInternalChannels;
  frontEnd.filterCutoffs = kCutoffs;
  frontEnd.scanFilterRate = 1000;
  frontEnd.autoZeroCount = 1;
  converter.singleChannelTicks = converter.multiChannelTicks = 800;
  converter.scanTicks = {};
  timing.convertDivisor = {800, 80'000'000};
  timing.convertDelay = {2, 65535};
  calibration.wordFormat = -1;  // the EEPROM has no constants for the new channels and ranges
  addTimingDefaults(kMultiplexedTiming);
  addChannelDefaults(kMultiplexedChannel);
}

void tTestBank::followReferenceClock() {
  static const tOversamplingTable kManyDivisors{.records = timing.oversampling->records, .divisorCount = 20480};
  timebases.hasReferenceClock = true;
  timing.oversampling = &kManyDivisors;
  converter.modes = &kFilterModes;
  frontEnd.scanFilterRate = 1000;
  addTimingDefaults(kReferenceClockTiming);
  addChannelDefaults(kReferenceClockChannel);
}

void tTestBank::scaleByConstants(const char* retriever) {
  format = {frontEnd.voltage.range, {.offsetExponent = -3, .gainExponent = -12}};
  calibrationRanges = {calibration.ranges->limits, {&format, 1}};
  calibration.ranges = &calibrationRanges;
  calibration.retriever = retriever;
  calibration.wordFormat = 0;
}
}
