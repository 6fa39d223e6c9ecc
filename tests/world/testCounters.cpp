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
constexpr tDefault kChannel[] = {{kCounterUsage, kCountEdges},
                                 {kCounterMinimum, 1.0, kAnyNumber},
                                 {kCounterMaximum, 100.0, kAnyNumber},
                                 {kCounterTimebaseRate, 100e6, kAnyNumber},
                                 {kCounterReadingMode, kNone},
                                 {kCounterTransferMechanism, kNetworkDMA, kOneOf<kNetworkDMA, kPolled>},
                                 {kSyncUnlockBehavior, kIgnoreSync, kOneOf<kMonitorSync, kIgnoreSync>}};
constexpr tDefault kChassisChannel[] = {{kChannel}};
constexpr tDefault kModuleChannel[] = {{kChannel}};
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
  tAttributeDefaults& defaults = module.defaults;
  defaults.deviceCI = kModuleDevice;
  defaults.timingCI = kModuleTiming;
  defaults.channelCI = kModuleChannel;
  defaults.eventCounting = defaults.frequency = defaults.position = defaults.dutyCycle = defaults.pulseWidth = defaults.velocity = kMeasurement;
}
}
