#include "testProducts.h"
#include "tDefault.h"

namespace nHostTest {
namespace {
const tProductDescriptor& find(u32 productNumber) {
  i32 status = 0;
  return *findProductDescriptor(productNumber, status);
}

// Channels
constexpr char kChassisOutput[] = "nKVOVX100::tBRXChassisAODeviceExpert", kModuleOutput[] = "nKVOVX100::tBRXCartridgeAODeviceExpert";
constexpr char kChassisCounter[] = "nKVOVX100::tBRXChassisCIDeviceExpert", kModuleCounter[] = "nKVOVX100::tBRXCartridgeCIDeviceExpert";
constexpr char kChassisLine[] = "nKVOVX100::tTessikChassisCDIODeviceExpert", kModuleLine[] = "nKVOVX100::tBRXCartridgeDIODeviceExpert";
constexpr tWiring kReferenced[] = {tWiring::kReferenced};
constexpr tUsage kOutputUsages[] = {tUsage::kOutputVoltage}, kLineUsages[] = {tUsage::kLineInput, tUsage::kLineOutput};
constexpr tUsage kCounterUsages[] = {tUsage::kCountEdges,     tUsage::kDutyCycle,       tUsage::kFrequency,
                                     tUsage::kPeriod,         tUsage::kPulseWidth,      tUsage::kAngularPosition,
                                     tUsage::kLinearPosition, tUsage::kAngularVelocity, tUsage::kLinearVelocity};

constexpr tChannelRecord makeOutput(const char16_t* name, u32 number, const char* expert, const char16_t* chassisChannel = nullptr) {
  return {.name = name, .positiveInput = number, .wirings = kReferenced, .usages = kOutputUsages, .expert = expert, .chassisChannel = chassisChannel};
}
constexpr tChannelRecord makeCounter(const char16_t* name, u32 number, const char* expert, const char16_t* chassisChannel = nullptr) {
  return {.name = name,
          .kind = tChannelKind::kCounter,
          .positiveInput = number,
          .usages = kCounterUsages,
          .expert = expert,
          .chassisChannel = chassisChannel};
}
constexpr tChannelRecord makeStatus(const char* expert, const char16_t* chassisChannel = nullptr) {
  return {.name = u"_ctrStatus", .kind = tChannelKind::kCounter, .isStatus = true, .expert = expert, .chassisChannel = chassisChannel};
}
constexpr tChannelRecord makeLine(const char16_t* name, u32 line, const char* expert) {
  return {.name = name, .kind = tChannelKind::kLine, .usages = kLineUsages, .expert = expert, .line = line};
}
constexpr tChannelRecord kChassisOutputs[] = {makeOutput(u"_ao0", 0, kChassisOutput), makeOutput(u"_ao1", 1, kChassisOutput),
                                              makeOutput(u"_ao2", 2, kChassisOutput), makeOutput(u"_ao3", 3, kChassisOutput)};
constexpr tChannelRecord kModuleOutputs[] = {makeOutput(u"ao0", 0, kModuleOutput, u"_ao0"), makeOutput(u"ao1", 1, kModuleOutput, u"_ao1"),
                                             makeOutput(u"ao2", 2, kModuleOutput, u"_ao2"), makeOutput(u"ao3", 3, kModuleOutput, u"_ao3")};
constexpr tChannelRecord kChassisCounters[] = {makeCounter(u"_ctr0", 0, kChassisCounter), makeCounter(u"_ctr1", 1, kChassisCounter),
                                               makeCounter(u"_ctr2", 2, kChassisCounter), makeCounter(u"_ctr3", 3, kChassisCounter),
                                               makeStatus(kChassisCounter)};
constexpr tChannelRecord kModuleCounters[] = {makeCounter(u"ctr0", 0, kModuleCounter, u"_ctr0"), makeCounter(u"ctr1", 1, kModuleCounter, u"_ctr1"),
                                              makeCounter(u"ctr2", 2, kModuleCounter, u"_ctr2"), makeCounter(u"ctr3", 3, kModuleCounter, u"_ctr3"),
                                              makeStatus(kModuleCounter, u"_ctrStatus")};
constexpr const char16_t* kLineNames[] = {u"port0/line0", u"port0/line1", u"port0/line2", u"port0/line3"};
constexpr tChannelRecord makePortChannel(const char* expert) {
  return {.name = u"port0", .kind = tChannelKind::kLine, .usages = kLineUsages, .expert = expert, .lineCount = 4, .lineNames = kLineNames};
}
constexpr tChannelRecord kChassisLines[] = {makeLine(kLineNames[0], 0, kChassisLine), makeLine(kLineNames[1], 1, kChassisLine),
                                            makeLine(kLineNames[2], 2, kChassisLine), makeLine(kLineNames[3], 3, kChassisLine),
                                            makePortChannel(kChassisLine)};
constexpr tChannelRecord kModuleLines[] = {makeLine(kLineNames[0], 0, kModuleLine), makeLine(kLineNames[1], 1, kModuleLine),
                                           makeLine(kLineNames[2], 2, kModuleLine), makeLine(kLineNames[3], 3, kModuleLine),
                                           makePortChannel(kModuleLine)};

// Analog output: 16 bits, +-10 V
constexpr f64 kReferences[] = {10}, kOffsets[] = {0};
constexpr tOutputRecord makeOutputRecord(const char* timingExpert) {
  return {.channelCount = 4,
          .resolution = 16,
          .coefficientSize = 2,
          .isBipolar = true,
          .bipolar = {-10, 10},
          .internal = {-10, 10},
          .references = kReferences,
          .offsets = kOffsets,
          .clockDivisor = 800,
          .sampleClockDivisor = {800, kAllOnes},
          .onDemandDivisor = 1600,
          .startDelay = {2, kAllOnes},
          .minimumSamples = 2,
          .blockSize = 16777216,
          .maximumBlockCount = 256,
          .canChangeRate = true,
          .triggers = {.start = true, .pause = true},
          .fifoSize = 8192,
          .transferBlockSize = 32,
          .regenerationChannelLimit = 16,
          .supportsOnboardRegeneration = true,
          .hasDMA = true,
          .prefersNetworkDMA = true,
          .settlingTime = 1,
          .converterSupervisor = "nKVOVR100::tTestConverterSupervisor",
          .timingControllerSupervisor = "nKVOVR100::tOutputTimingControllerSupervisor",
          .scanListSupervisor = "nKVOVR100::tTestScanListSupervisor",
          .transferSupervisor = "nKVOVR100::tTestTransferSupervisor",
          .immediateSupervisor = "nKVOVR100::tAOImmedTransferSupervisor",
          .immediateFactory = "nKVOVR100::tPolyWriteAOImmedTransferPrimitiveFactory",
          .timingExpert = timingExpert,
          .runtimeManager = "nKVOVR100::tBRXCartridgeAORuntimeManager"};
}
constexpr tOutputRecord kChassisOutputRecord = makeOutputRecord("nKVOVX100::tBRXChassisAOTimingExpert");
constexpr tOutputRecord kModuleOutputRecord = makeOutputRecord("nKVOVX100::tBRXCartridgeAO_ZEBTimingExpert");
constexpr tConstantFormat kOutputConstants{.gainType = 2, .offsetType = 2, .gainExponent = -9, .offsetExponent = -6};

// Counters
constexpr const char *kSources[] = {"PFI0", "PFI2", "PFI4", "PFI6"}, *kGates[] = {"PFI1", "PFI3", "PFI5", "PFI7"};
constexpr tCounterRecord makeCounterRecord(f64 timebaseRate, const char* timingExpert) {
  return {.counterCount = 4,
          .resolution = 32,
          .sampleWidth = 8,
          .timebaseRate = timebaseRate,
          .sampleClockDivisor = 80,
          .terminals = {kSources, kGates, kGates, kSources},
          .counterSupervisor = "nKVOVR100::tTestCounterSupervisor",
          .subsystemSupervisor = "nKVOVR100::tTestCounterSubsystemSupervisor",
          .timingControllerSupervisor = "nKVOVR100::tBRXCartridgeAITimingControllerSupervisor",
          .timingExpert = timingExpert};
}
constexpr tCounterRecord kChassisCounterRecord = makeCounterRecord(80e6, "nKVOVX100::tBRXChassisCITimingExpert");
constexpr tCounterRecord kModuleCounterRecord = makeCounterRecord(100e6, "nKVOVX100::tBRXCartridgeCITimingExpert");
constexpr tHighSpeedBusRecord kHighSpeedBus{.clockDivisor = 4, .laneCode = 1};

// Digital lines: a chassis has two ports of its own, then one for each slot.
constexpr tPortRecord makePort(tPortKind kind) {
  return {.supervisor = "nKVOVR100::tTestPortSupervisor", .kind = kind, .lineCount = 4, .width = 8, .isClocked = true, .isBuffered = true};
}
constexpr tPortRecord kChassisPorts[] = {makePort(tPortKind::kChassis), makePort(tPortKind::kChassis), makePort(tPortKind::kSlot),
                                         makePort(tPortKind::kSlot),    makePort(tPortKind::kSlot),    makePort(tPortKind::kSlot)};
constexpr tPortRecord kModulePorts[] = {makePort(tPortKind::kParallel)};
constexpr tLineFilterRecord kLineFilter{.kind = 1, .isPerLine = true};
constexpr tDigitalRecord kChassisDigital{.ports = kChassisPorts,
                                         .maximumInputRate = 10e6,
                                         .maximumOutputRate = 10e6,
                                         .maximumExternalRate = 20e6,
                                         .inputTriggers = {true, true, true},
                                         .outputTriggers = {.start = true, .pause = true},
                                         .inputBufferSize = 2047,
                                         .outputBufferSize = 2047,
                                         .sampleWidth = 1,
                                         .inputTransferSupervisor = "nKVOVR100::tTestLineInputSupervisor",
                                         .outputTransferSupervisor = "nKVOVR100::tTestLineOutputSupervisor"};
constexpr tDigitalRecord kModuleDigital{.ports = kModulePorts, .filter = &kLineFilter, .maximumInputRate = 1e6, .maximumOutputRate = 1e6};

// Defaults. Experts skip what they lack, so that one table serves several kinds.
constexpr tDefault kTiming[] = {{kSampleRate, 1000.0, kBetween<kSmallest, 100000.0>},
                                {kMaximumSampleRate, 100000.0},
                                {kSampleTimebaseRate, 80e6, kBetween<kSmallest, 80e6>},
                                {kSampleTimebaseDivisor, 80000, kBetween<1u, kAllOnes>},
                                {kSampleTimingType, kOnDemand, kOneOf<kOnDemand, kSampleClock, kChangeDetection>},
                                {kSampleMode, kContinuous, kOneOf<kFinite, kContinuous>},
                                {kSamplesPerChannel, 1000},
                                {kSampleClockSource, u"OnboardClock"},
                                {kSampleClockEdge, kRising, kOneOf<kRising, kFalling>},
                                {kSampleTimebaseSource, u"80MHzTimebase"},
                                {kSampleTimebaseEdge, kRising, kOneOf<kRising, kFalling>},
                                {kStartDelay, 4.0},
                                {kStartDelayUnits, kTicks, kOneOf<kTicks, kSeconds, kSamplePeriods>},
                                {kStartTriggerType, kNone, kOneOf<kNone, kDigitalEdge, kTime>},
                                {kStartTriggerEdge, kRising, kOneOf<kRising, kFalling>},
                                {kReferenceTriggerType, kNone, kOneOf<kNone, kDigitalEdge>},
                                {kReferenceTriggerEdge, kRising, kOneOf<kRising, kFalling>},
                                {kPauseTriggerType, kNone, kOneOf<kNone, kDigitalLevel>},
                                {kPauseTriggerLevel, kHigh, kOneOf<kHigh, kLow>},
                                {kArmStartType, kNone, kOneOf<kNone, kDigitalEdge, kTime>},
                                {kArmStartEdge, kRising, kOneOf<kRising, kFalling>},
                                {kSyncPulseType, kDigitalEdge, kOneOf<kDigitalEdge, kTime>},
                                {kSyncRole, kNotSynchronized},
                                {kTimingEngineInUse, kAllOnes},
                                {kRequestedTimingEngine, kAllOnes},
                                {kWatchdogInteraction, 1}};
constexpr tDefault kDevice[] = {{kInputBufferSize},
                                {kOutputBufferSize},
                                {kOverwriteMode, kDoNotOverwrite, kOneOf<kOverwrite, kDoNotOverwrite>},
                                {kRegenerationMode, kRegenerate, kOneOf<kRegenerate, kDoNotRegenerate>},
                                {kInputWaitMode, 12524},
                                {kOutputWaitMode, 12524}};
constexpr tDefault kOutputChannel[] = {{kOutputMinimum, -10.0, kAnyNumber},
                                       {kOutputMaximum, 10.0, kAnyNumber},
                                       {kOutputUsage, kVoltage, kOneOf<kVoltage>},
                                       {kOutputVoltageUnits, kVolts, kOneOf<kVolts>},
                                       {kDACRangeLow, -10.0, kAnyNumber},
                                       {kDACRangeHigh, 10.0, kAnyNumber},
                                       {kDACReferenceSource, kInternal, kOneOf<kInternal, kExternal>},
                                       {kDACReferenceValue, 10.0, kAnyNumber},
                                       {kDACOffsetSource, kInternal, kOneOf<kInternal, kExternal>},
                                       {kDACOffsetValue, 0.0, kAnyNumber},
                                       {kOutputResolution, 16.0, kAnyNumber},
                                       {kOutputTransferMechanism, kNetworkDMA, kOneOf<kNetworkDMA, kPolled>},
                                       {kSyncUnlockBehavior, kIgnoreSync, kOneOf<kMonitorSync, kIgnoreSync>}};
constexpr tDefault kCounterChannel[] = {{kCounterUsage, kCountEdges},
                                        {kCounterMinimum, 1.0, kAnyNumber},
                                        {kCounterMaximum, 100.0, kAnyNumber},
                                        {kCounterTimebaseRate, 100e6, kAnyNumber},
                                        {kCounterReadingMode, kNone},
                                        {kCounterTransferMechanism, kNetworkDMA, kOneOf<kNetworkDMA, kPolled>},
                                        {kSyncUnlockBehavior, kIgnoreSync, kOneOf<kMonitorSync, kIgnoreSync>}};
constexpr tDefault kMeasurement[] = {{kCountEdge, kRising, kOneOf<kRising, kFalling>},
                                     {kCountDirection, 10128},
                                     {kCountInitialValue},
                                     {kCountResetEdge, kRising, kOneOf<kRising, kFalling>},
                                     {kCountGateLevel, kHigh, kOneOf<kHigh, kLow>},
                                     {kFrequencyEdge, kRising, kOneOf<kRising, kFalling>},
                                     {kFrequencyUnits, kHertz},
                                     {kFrequencyMethod, 10105},
                                     {kFrequencyMeasurementTime, 0.001, kAnyNumber},
                                     {kFrequencyDivisor, 4},
                                     {kPeriodEdge, kRising, kOneOf<kRising, kFalling>},
                                     {kPeriodUnits, kSeconds},
                                     {kPeriodMethod, 10105},
                                     {kPeriodMeasurementTime, 0.001, kAnyNumber},
                                     {kPeriodDivisor, 4},
                                     {kPulseWidthEdge, kRising, kOneOf<kRising, kFalling>},
                                     {kPulseWidthUnits, kSeconds},
                                     {kDutyCycleEdge, kRising, kOneOf<kRising, kFalling>},
                                     {kEncoderType, 10090},
                                     {kZIndexEnable},
                                     {kZIndexPhase, 10040},
                                     {kPulsesPerRevolution, 24},
                                     {kAngleUnits, 10146},
                                     {kDistancePerPulse, 0.001, kAnyNumber},
                                     {kLengthUnits, 10219},
                                     {kVelocityEncoderType, 10090},
                                     {kVelocityPulsesPerRevolution, 24},
                                     {kAngularVelocityUnits, 16080},
                                     {kVelocityUnits, 15959},
                                     {kVelocityDistancePerPulse, 0.001, kAnyNumber},
                                     {kVelocityMeasurementTime, 0.001, kAnyNumber},
                                     {kVelocityDivisor, 4}};
constexpr tDefault kLineChannel[] = {{kDigitalInputTransferMechanism, kPolled},
                                     {kDigitalOutputTransferMechanism, kPolled},
                                     {kModuleFilterEnable},
                                     {kModuleFilterInterval, 0.0, kAnyNumber}};
}

const tProductDescriptor& tTestProducts::getChassis() {
  static const tChannelTable channels = [] {
    tChannelTable table = *find(0x7945).channels;
    table.analogOutputs = kChassisOutputs;
    table.lines = kChassisLines;
    table.counters = kChassisCounters;
    return table;
  }();
  static constexpr const char* modules[] = {"Test module"};
  static const tChassisRecord record = [] {
    tChassisRecord chassis = *find(0x7945).chassis;
    chassis.modules = modules;
    return chassis;
  }();
  static const tProductDescriptor product = [] {
    tProductDescriptor chassis = find(0x7945);
    chassis.chassis = &record;
    chassis.productNumber = kChassis;
    chassis.name = chassis.model = "Test chassis";
    chassis.channels = &channels;
    chassis.analogOutput = &kChassisOutputRecord;
    chassis.counters = &kChassisCounterRecord;
    chassis.digital = &kChassisDigital;
    return chassis;
  }();
  return product;
}

const tProductDescriptor& tTestProducts::getModule() {
  static const tChannelTable channels{.routableRegistrar = find(0x7944).channels->routableRegistrar,
                                      .analogOutputs = kModuleOutputs,
                                      .lines = kModuleLines,
                                      .counters = kModuleCounters};
  static const tProcessorRecord processor = [] {
    tProcessorRecord record = *find(0x7944).processor;
    record.highSpeedBus = &kHighSpeedBus;
    record.chassisProduct = kChassis;
    record.chassisModel = "Test chassis";
    return record;
  }();
  static const tCalibrationRecord calibration = [] {
    tCalibrationRecord record = *find(0x7944).calibration;
    record.retriever = "nKVOVX100::tBaseTVR_AOCalibrationDataRetriever";
    record.inputConstants = nullptr;
    record.outputConstants = &kOutputConstants;
    return record;
  }();
  static const tProductDescriptor product = [] {
    tProductDescriptor module = find(0x7944);
    module.productNumber = kModule;
    module.name = module.model = "Test module";
    module.channels = &channels;
    module.analogInput = nullptr;
    module.analogOutput = &kModuleOutputRecord;
    module.counters = &kModuleCounterRecord;
    module.digital = &kModuleDigital;
    module.processor = &processor;
    module.calibration = &calibration;
    return module;
  }();
  return product;
}

const tAttributeDefaults& tTestProducts::getDefaults() {
  static constexpr tAttributeDefaults defaults{.deviceAO = kDevice,
                                               .timingAO = kTiming,
                                               .channelAO = kOutputChannel,
                                               .deviceCI = kDevice,
                                               .timingCI = kTiming,
                                               .channelCI = kCounterChannel,
                                               .eventCounting = kMeasurement,
                                               .frequency = kMeasurement,
                                               .position = kMeasurement,
                                               .dutyCycle = kMeasurement,
                                               .pulseWidth = kMeasurement,
                                               .velocity = kMeasurement,
                                               .deviceDIO = kDevice,
                                               .channelDIO = kLineChannel,
                                               .deviceCDIO = kDevice,
                                               .inputTimingCDIO = kTiming,
                                               .outputTimingCDIO = kTiming,
                                               .channelCDIO = kLineChannel};
  return defaults;
}
}
