// Digital lines of the test products: their channels, records and defaults.
#include "testKinds.h"

namespace nHostTest {
namespace {
constexpr char kChassisLine[] = "nKVOVX100::tTessikChassisCDIODeviceExpert", kModuleLine[] = "nKVOVX100::tBRXCartridgeDIODeviceExpert";
constexpr tUsage kLineUsages[] = {tUsage::kLineInput, tUsage::kLineOutput};
constexpr tChannelRecord makeLine(const char16_t* name, u32 line, const char* expert) {
  return {.name = name, .kind = tChannelKind::kLine, .usages = kLineUsages, .expert = expert, .line = line};
}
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

// A chassis has two ports of its own, then one for each slot.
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
constexpr tDefault kInputTiming[] = {{kTiming}};
constexpr tDefault kOutputTiming[] = {{kTiming}};
constexpr tDefault kDevice[] = {{kInputBufferSize},
                                {kOutputBufferSize},
                                {kOverwriteMode, kDoNotOverwrite, kOneOf<kOverwrite, kDoNotOverwrite>},
                                {kRegenerationMode, kRegenerate, kOneOf<kRegenerate, kDoNotRegenerate>},
                                {kInputWaitMode, 12524},
                                {kOutputWaitMode, 12524}};
constexpr tDefault kChassisDevice[] = {{kDevice}};
constexpr tDefault kModuleDevice[] = {{kDevice}};
constexpr tDefault kChannel[] = {{kDigitalInputTransferMechanism, kPolled},
                                 {kDigitalOutputTransferMechanism, kPolled},
                                 {kModuleFilterEnable},
                                 {kModuleFilterInterval, 0.0, kAnyNumber}};
constexpr tDefault kChassisChannel[] = {{kChannel}};
constexpr tDefault kModuleChannel[] = {{kChannel}};
}

void addLinesToChassis(tProductVariant& chassis) {
  chassis.channels.lines = kChassisLines;
  chassis.product.digital = &kChassisDigital;
  chassis.defaults.deviceCDIO = kChassisDevice;
  chassis.defaults.inputTimingCDIO = kInputTiming;
  chassis.defaults.outputTimingCDIO = kOutputTiming;
  chassis.defaults.channelCDIO = kChassisChannel;
}

void addLinesToModule(tProductVariant& module) {
  module.channels.lines = kModuleLines;
  module.product.digital = &kModuleDigital;
  module.defaults.deviceDIO = kModuleDevice;
  module.defaults.channelDIO = kModuleChannel;
}
}
