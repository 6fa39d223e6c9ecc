// Counters of the test products: their channels, records and defaults.
#include "testKinds.h"

namespace nHostTest {
namespace {
constexpr char kChassisCounter[] = "nKVOVX100::tBRXChassisCIDeviceExpert", kModuleCounter[] = "nKVOVX100::tBRXCartridgeCIDeviceExpert";
constexpr tUsage kCounterUsages[] = {tUsage::kCountEdges,     tUsage::kDutyCycle,       tUsage::kFrequency,
                                     tUsage::kPeriod,         tUsage::kPulseWidth,      tUsage::kAngularPosition,
                                     tUsage::kLinearPosition, tUsage::kAngularVelocity, tUsage::kLinearVelocity};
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
constexpr tChannelRecord kChassisCounters[] = {makeCounter(u"_ctr0", 0, kChassisCounter), makeCounter(u"_ctr1", 1, kChassisCounter),
                                               makeCounter(u"_ctr2", 2, kChassisCounter), makeCounter(u"_ctr3", 3, kChassisCounter),
                                               makeStatus(kChassisCounter)};
constexpr tChannelRecord kModuleCounters[] = {makeCounter(u"ctr0", 0, kModuleCounter, u"_ctr0"), makeCounter(u"ctr1", 1, kModuleCounter, u"_ctr1"),
                                              makeCounter(u"ctr2", 2, kModuleCounter, u"_ctr2"), makeCounter(u"ctr3", 3, kModuleCounter, u"_ctr3"),
                                              makeStatus(kModuleCounter, u"_ctrStatus")};

constexpr const char *kSources[] = {"PFI0", "PFI2", "PFI4", "PFI6"}, *kGates[] = {"PFI1", "PFI3", "PFI5", "PFI7"};
constexpr tCounterRecord makeCounterRecord(f64 timebaseRate, const char* subsystemSupervisor, const char* timingExpert) {
  return {.counterCount = 4,
          .resolution = 32,
          .sampleWidth = 8,
          .timebaseRate = timebaseRate,
          .sampleClockDivisor = 80,
          .terminals = {kSources, kGates, kGates, kSources},
          .counterSupervisor = "nKVOVR100::tTestCounterSupervisor",
          .subsystemSupervisor = subsystemSupervisor,
          .timingControllerSupervisor = "nKVOVR100::tBRXCartridgeAITimingControllerSupervisor",
          .timingExpert = timingExpert};
}
constexpr tCounterRecord kChassisCounterRecord =
    makeCounterRecord(80e6, "nKVOVR100::tPardoxCISubsystemSupervisor", "nKVOVX100::tBRXChassisCITimingExpert");
constexpr tCounterRecord kModuleCounterRecord =
    makeCounterRecord(100e6, "nKVOVR100::tTestCounterSubsystemSupervisor", "nKVOVX100::tBRXCartridgeCITimingExpert");
constexpr tHighSpeedBusRecord kHighSpeedBus{.clockDivisor = 4, .laneCode = 1};

// Defaults. Every attribute has a row: one without would stay as it was constructed, which experts take for "set".
constexpr const auto& kFlags = kOneOf<0u, 1>;
// clang-format off
template <tFilterKeys tKeys>
constexpr tDefault kFilter[] = {
    {tKeys.enable, 0, kFlags}, {tKeys.minimumPulseWidth, 0.0, kAnyNumber}, {tKeys.timebaseSource, u"80MHzTimebase"},
    {tKeys.timebaseRate, 80e6}, {tKeys.secondEnable, 0, kFlags}};

constexpr tDefault kCommonTiming[] = {
    {kSampleRate, 1000.0, kBetween<0.0, 1e6>}, {kMaximumSampleRate, 100000.0},
    {kSampleTimingType, kOnDemand, kOneOf<kOnDemand, kSampleClock, kChangeDetection>},
    {kSampleClockSource, u"OnboardClock"}, {kSampleClockEdge, kRising, kEdges},
    {kArmStartSource}, {kArmStartEdge, kRising, kEdges}, {kFilter<kArmStartFilter>}};
constexpr tDefault kModuleTiming[] = {{kCommonTiming}, {kModuleChannelCount}, {kTimingControllerSettingsID, kAllOnes}, {kArmStartFromChassis}};
constexpr tDefault kChassisTiming[] = {
    {kCommonTiming},
    {kSampleMode, kContinuous, kOneOf<kFinite, kContinuous>}, {kSamplesPerChannel, 1000}, {kPretriggerSamples}, {kInputTransferBlockSize},
    {kSampleTimebaseSource, u"80MHzTimebase"}, {kSampleTimebaseRate, 80e6, kBetween<kSmallest, 80e6>}, {kSampleTimebaseEdge, kRising, kEdges},
    {kSampleTimebaseDivisor, 80000, kBetween<1u, kAllOnes>}, {kSampleTimebaseExports},
    {kSampleClockExports}, {kExportedSampleClockBehavior, kPulse, kOneOf<kPulse, kLevel>}, {kFilter<kSampleClockFilter>},
    {kStartDelay, 4.0}, {kStartDelayUnits, kTicks, kOneOf<kTicks, kSeconds, kSamplePeriods>}, {kConvertDelay, 0.0, kAnyNumber}, {kConvertRate, 0.0, kAnyNumber},
    {kStartTriggerType, kNone, kOneOf<kNone, kDigitalEdge, kTime>}, {kStartTriggerSource}, {kStartTriggerEdge, kRising, kEdges},
    {kStartTriggerExports}, {kFilter<kStartTriggerFilter>},
    {kReferenceTriggerType, kNone, kOneOf<kNone, kDigitalEdge>}, {kReferenceTriggerSource}, {kReferenceTriggerEdge, kRising, kEdges},
    {kReferenceTriggerExports}, {kFilter<kReferenceTriggerFilter>},
    {kPauseTriggerType, kNone, kOneOf<kNone, kDigitalLevel>}, {kPauseTriggerSource}, {kPauseTriggerLevel, kHigh, kOneOf<kHigh, kLow>},
    {kPauseTriggerExports}, {kFilter<kPauseTriggerFilter>},
    {kArmStartType, kNone, kOneOf<kNone, kDigitalEdge, kTime>},
    {kTimingEngineInUse, kAllOnes}, {kRequestedTimingEngine, kAllOnes}, {kWatchdogInteraction, 1},
    {kSignalID, kAllOnes}, {kSignalKind, kSampleClockSignal}, {kSignalTime},
    {kSynchronizationRows}};

constexpr tDefault kModuleDevice[] = {{kCounterSettingsID, kAllOnes}};
constexpr tDefault kChassisDevice[] = {
    {kInputBufferSize}, {kInputOnboardBufferSize}, {kOverwriteMode, kDoNotOverwrite, kOneOf<kOverwrite, kDoNotOverwrite>},
    {kInputWaitMode, kWaitByPolling, kOneOf<kWaitForInterrupt, kWaitByPolling, kWaitByYielding, kWaitWithTime>}, {kInputWaitTime, 0.001, kWaitTimes}, {kInputSyncLost.status}, {kInputSyncLost.channels}};

constexpr tDefault kModuleChannel[] = {
    {kCounterUsage, kCountEdges}, {kCounterMinimum, 1.0, kAnyNumber}, {kCounterMaximum, 100.0, kAnyNumber},
    {kCounterTimebaseRate, 100e6, kAnyNumber}, {kCounterTimeout, 0.0, kAnyNumber}, {kCounterReadingMode, kNone, kOneOf<kNone, 16063>},
    {kCounterMaskWidth, 32}, {kSharedInputLevel, 4.0, kAnyNumber}, {kGroundReferenceChannel}};
constexpr tDefault kChassisChannel[] = {
    {kChannelType, kCounterInput, kOnly<kCounterInput>}, {kChannel6438}, {kCountsInScan, 1}, {kSlotNumber}, {kConversionOffset},
    {kCounterRawSize, 8}, {kCounterTransferMechanism, kNetworkDMA, kOneOf<kNetworkDMA, kPolled>}, {kCounterTransferCondition, 10241},
    {kCounterBulkTransferSize, 32768}, {kCounterBulkTransferCount, 4}, {kCounter11986},
    {kSyncUnlockBehavior, kIgnoreSync, kOneOf<kMonitorSync, kIgnoreSync>}};

template <const tCounterInputKeys& tKeys>
constexpr tDefault kInput[] = {
    {tKeys.terminal}, {tKeys.configuration, kDifferential, kOneOf<kDifferential, kReferenced>}, {tKeys.logicLevel, kNone, kOneOf<kNone, 16064>},
    {tKeys.filter.enable, 0, kFlags}, {tKeys.filter.minimumPulseWidth, 0.0, kAnyNumber}};
constexpr tDefault kEventCounting[] = {
    {kInput<kCountInput>}, {kCountEdge, kRising, kEdges}, {kCountInitialValue}, {kInput<kCountDirectionInput>}, {kCountDirection, 10128},
    {kInput<kCountResetInput>}, {kCountResetEnable}, {kCountResetValue}, {kCountResetEdge, kRising, kEdges},
    {kInput<kCountGateInput>}, {kCountGateEnable}, {kCountGateLevel, kHigh, kOneOf<kHigh, kLow>}};
constexpr tDefault kFrequencyAndPeriod[] = {
    {kInput<kFrequencyInput>}, {kFrequencyEdge, kRising, kEdges}, {kFrequencyUnits, kHertz}, {kFrequencyMethod, 10105},
    {kFrequencyMeasurementTime, 0.001, kAnyNumber}, {kFrequencyDivisor, 4, kBetween<1u, kAllOnes>},
    {kInput<kPeriodInput>}, {kPeriodEdge, kRising, kEdges}, {kPeriodUnits, kSeconds}, {kPeriodMethod, 10105},
    {kPeriodMeasurementTime, 0.001, kAnyNumber}, {kPeriodDivisor, 4, kBetween<1u, kAllOnes>}};
constexpr tDefault kPulses[] = {
    {kInput<kPulseWidthInput>}, {kPulseWidthEdge, kRising, kEdges}, {kPulseWidthUnits, kSeconds},
    {kInput<kDutyCycleInput>}, {kDutyCycleEdge, kRising, kEdges}};
constexpr tDefault kPosition[] = {
    {kInput<kEncoderAInput>}, {kInput<kEncoderBInput>}, {kInput<kEncoderZInput>}, {kEncoderType, 10090},
    {kZIndexEnable}, {kZIndexValue}, {kZIndexPhase, 10040}, {kPulsesPerRevolution, 24}, {kAngleUnits, 10146}, {kInitialAngle},
    {kDistancePerPulse, 0.001, kAnyNumber}, {kLengthUnits, 10219}, {kInitialPosition}};
constexpr tDefault kVelocity[] = {
    {kInput<kVelocityAInput>}, {kInput<kVelocityBInput>}, {kVelocityEncoderType, 10090},
    {kVelocityPulsesPerRevolution, 24}, {kAngularVelocityUnits, 16080, kOnly<16080>},
    {kVelocityUnits, 15959}, {kVelocityDistancePerPulse, 0.001, kAnyNumber},
    {kVelocityMeasurementTime, 0.001, kAnyNumber}, {kVelocityDivisor, 4, kBetween<1u, kAllOnes>}};
// clang-format on
}

void addCountersToChassis(tProductVariant& chassis) {
  chassis.channels.counters = kChassisCounters;
  chassis.product.counters = &kChassisCounterRecord;
  chassis.defaults.deviceCI = kChassisDevice;
  chassis.defaults.timingCI = kChassisTiming;
  chassis.defaults.channelCI = kChassisChannel;
}

void addCountersToModule(tProductVariant& module) {
  module.channels.counters = kModuleCounters;
  module.product.counters = &kModuleCounterRecord;
  module.processor.highSpeedBus = &kHighSpeedBus;
  module.processor.fastBus = "nKVOVR100::tBRXCartridgeHSISupervisor";
  tAttributeDefaults& defaults = module.defaults;
  defaults.deviceCI = kModuleDevice;
  defaults.timingCI = kModuleTiming;
  defaults.channelCI = kModuleChannel;
  defaults.eventCounting = kEventCounting;
  defaults.frequency = kFrequencyAndPeriod;
  defaults.pulseWidth = defaults.dutyCycle = kPulses;
  defaults.position = kPosition;
  defaults.velocity = kVelocity;
}
}
