// Analog outputs of the test products: their channels, records and defaults.
#include "testKinds.h"
#include "eepromFields.h"

namespace nHostTest {
namespace {
constexpr char kChassisOutput[] = "nKVOVX100::tBRXChassisAODeviceExpert", kModuleOutput[] = "nKVOVX100::tBRXCartridgeAODeviceExpert";
constexpr tWiring kReferenced[] = {tWiring::kReferenced};
constexpr tUsage kOutputUsages[] = {tUsage::kOutputVoltage};
constexpr tChannelRecord makeOutput(const char16_t* name, u32 number, const char* expert, const char16_t* chassisChannel = nullptr) {
  return {.name = name, .positiveInput = number, .wirings = kReferenced, .usages = kOutputUsages, .expert = expert, .chassisChannel = chassisChannel};
}
constexpr tChannelRecord kChassisOutputs[] = {makeOutput(u"_ao0", 0, kChassisOutput), makeOutput(u"_ao1", 1, kChassisOutput),
                                              makeOutput(u"_ao2", 2, kChassisOutput), makeOutput(u"_ao3", 3, kChassisOutput)};
constexpr tChannelRecord kModuleOutputs[] = {makeOutput(u"ao0", 0, kModuleOutput, u"_ao0"), makeOutput(u"ao1", 1, kModuleOutput, u"_ao1"),
                                             makeOutput(u"ao2", 2, kModuleOutput, u"_ao2"), makeOutput(u"ao3", 3, kModuleOutput, u"_ao3")};

// 16 bits, +-10 V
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
constexpr tConstantFormat kOutputConstants{.gainType = kU32, .offsetType = kI32, .gainExponent = -9, .offsetExponent = -6};

// Delta-sigma: 24 bits, +-10 V, on the timebases of a delta-sigma bank
constexpr u32 kDeltaSigmaDivisors[] = {1, 2, 4, 5, 8};
constexpr tOutputDeltaSigmaRecord kDeltaSigma{.oversampling = 256,
                                              .sampleDelay = 32,
                                              .tickDelay = 4,
                                              .channelSampleDelay = 2,
                                              .channelDelay = 1e-6,
                                              .divisors = kDeltaSigmaDivisors,
                                              .minimumRate = 1000};
constexpr tOutputRecord kDeltaSigmaOutputRecord = [] {
  tOutputRecord record = makeOutputRecord("nKVOVX100::tBRXCartridgeAO_DSATimingExpert");
  record.resolution = 24;
  record.coefficientSize = 3;
  record.deltaSigma = &kDeltaSigma;
  record.timingControllerSupervisor = "nKVOVR100::tTestDeltaSigmaTimingControllerSupervisor";
  record.watchdogSupervisor = "nKVOVR100::tTestOutputWatchdogSupervisor";
  record.runtimeManager = "nKVOVR100::tBRXCartridgeDSA_AORuntimeManager";
  return record;
}();

// Defaults. Experts skip what they lack; an attribute without a row stays as it was constructed.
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
                                {kWatchdogInteraction, 1},
                                {kSynchronizationRows}};
constexpr tDefault kChassisTiming[] = {{kTiming}};
constexpr tDefault kModuleTiming[] = {{kTiming}};
constexpr tDefault kDevice[] = {{kInputBufferSize},
                                {kOutputBufferSize},
                                {kOverwriteMode, kDoNotOverwrite, kOneOf<kOverwrite, kDoNotOverwrite>},
                                {kRegenerationMode, kRegenerate, kOneOf<kRegenerate, kDoNotRegenerate>},
                                {kInputWaitMode, 12524},
                                {kOutputWaitMode, 12524}};
constexpr tDefault kChassisDevice[] = {{kDevice}};
constexpr tDefault kModuleDevice[] = {{kDevice}};
constexpr tDefault kChannel[] = {{kOutputMinimum, -10.0, kAnyNumber},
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
constexpr tDefault kChassisChannel[] = {{kChannel}};
constexpr tDefault kModuleChannel[] = {{kChannel}};
}

void addOutputsToChassis(tProductVariant& chassis) {
  chassis.channels.analogOutputs = kChassisOutputs;
  chassis.product.analogOutput = &kChassisOutputRecord;
  chassis.defaults.deviceAO = kChassisDevice;
  chassis.defaults.timingAO = kChassisTiming;
  chassis.defaults.channelAO = kChassisChannel;
}

void addOutputsToModule(tProductVariant& module) {
  module.channels.analogOutputs = kModuleOutputs;
  module.product.analogOutput = &kModuleOutputRecord;
  module.calibration.retriever = "nKVOVX100::tBaseTVR_AOCalibrationDataRetriever";
  module.calibration.outputConstants = &kOutputConstants;
  module.defaults.deviceAO = kModuleDevice;
  module.defaults.timingAO = kModuleTiming;
  module.defaults.channelAO = kModuleChannel;
}

void addDeltaSigmaOutputsToModule(tProductVariant& module) {
  addOutputsToModule(module);
  module.product.analogOutput = &kDeltaSigmaOutputRecord;
  module.calibration.retriever = "nKVOVX100::tBaseTVR_AO_DSACalibrationDataRetriever";
}
}
