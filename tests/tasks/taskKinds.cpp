/*
 * Lists the kinds of tasks that the tests can build, each with its devices, channels, usual values
 * and topics, a topic being a group of choices that bear on each other. Topics are put together
 * from shared parts: clockedTopics goes into both inputTopics and outputTopics, and makeKinds adds
 * what is special to a module or a measurement. The order of values matters in the usual choices,
 * because tUserTask::setUp takes the first of each. getTaskKinds builds the list once and hands
 * out the same one ever after.
 */
#include "taskKinds.h"
#include "testLines.h"

namespace nHostTest {
namespace {
using tTopics = std::vector<tTopic>;
using tNames = tVector<tCIWString>;
constexpr i32 kAutomatic = 16097;
constexpr i32 kWithStatus = 16063, kOneCounter = 10105, kHighFrequency = 10157, kLargeRange = 10205;
constexpr i32 kPoll = 12524, kYield = 12525;
constexpr i32 kZeroVolts = 12526, kKeepValue = 12528;
// The fraction comes before the seconds. 1ull << 63 is half of a 64-bit range, so kLater also has
// a part of a second that must not get lost.
constexpr tJZTimeAbsolute kSoon{0, 3800001000}, kLater{1ull << 63, 3800002000};

// Appends without looking for repeats: bridges + bridges holds its topic twice, which doubles its
// share in the list. Some kinds below use this to give weight to what is special about them.
tTopics operator+(tTopics topics, const tTopics& more) {
  topics.insert(topics.end(), more.begin(), more.end());
  return topics;
}

// Drops a whole topic as soon as one of its choices has a listed ID. Leaving out
// kSampleTimebaseSource thus removes two topics of clockedTopics, and the timebase edge and rate
// go with them.
tTopics without(tTopics topics, std::initializer_list<u32> ids) {
  const auto isNamed = [&](const tChoice& choice) { return std::ranges::count(ids, choice.id) > 0; };
  std::erase_if(topics, [&](const tTopic& topic) { return std::ranges::any_of(topic, isNamed); });
  return topics;
}

// clang-format off
tTopic clockAt(std::initializer_list<f64> rates, i32 otherType = kOnDemand) {
  return {{kOnTiming, kSampleTimingType, {kSampleClock, otherType}}, {kOnTiming, kSampleRate, rates}};
}
// A filter matters only if something listens to the filtered terminal, so the topic also holds the
// choice of that user and its source. The 1 stands twice, which leaves the filter on in two of
// three entries.
tTopic filterOf(tChoice user, const tFilterKeys& keys, const tCIWString& terminal, tAttributeKey<tCIWString> source) {
  return {user, {kOnTiming, source, {terminal}}, {kOnTiming, keys.enable, {0, 1, 1}}, {kOnTiming, keys.minimumPulseWidth, {1e-4, 1e-3}}};
}

// `pin`: terminals of a digital signal without their number.
tTopics clockedTopics(const tCIWString& pin) {
  // From /Dev1/PFI this makes /Dev1/PFI0 and /Dev1/PFI1. With just two terminals, triggers, clocks
  // and exports often meet on the same one.
  const tCIWString pin0 = pin + u"0", pin1 = pin + u"1";
  // Not each value has to work: a source such as Nowhere is there to be refused. An empty tNames
  // stands for no export at all.
  return {
      {{kOnTiming, kSampleMode, {kContinuous, kFinite}}, {kOnTiming, kSamplesPerChannel, {1000, 10, 200000, 0}}},
      {{kOnTiming, kSampleClockSource, {u"OnboardClock", pin0, u"Nowhere"}}, {kOnTiming, kSampleClockEdge, {kRising, kFalling}}},
      {{kOnTiming, kSampleTimebaseSource, {u"OnboardClock", u"100kHzTimebase", u"20MHzTimebase", pin1}},
       {kOnTiming, kSampleTimebaseEdge, {kRising, kFalling}}},
      {{kOnTiming, kSampleTimebaseSource, {u"OnboardClock", pin1}}, {kOnTiming, kSampleTimebaseRate, {12.8e6, 80e6, 1e5}}},
      {{kOnTiming, kSampleClockExports, {tNames{}, tNames{pin1}}}, {kOnTiming, kStartTriggerExports, {tNames{}, tNames{pin0}}},
       {kOnTiming, kSampleTimebaseExports, {tNames{}, tNames{pin1}}}},
      {{kOnTiming, kStartTriggerType, {kNone, kDigitalEdge, kTime}}, {kOnTiming, kStartTriggerSource, {pin0, pin1}},
       {kOnTiming, kStartTriggerEdge, {kRising, kFalling}}, {kOnTiming, kStartTriggerTime, {kSoon, kLater}},
       {kOnTiming, kStartTriggerTimescale, {kHostTimescale, kDeviceTimescale}}},
      filterOf({kOnTiming, kStartTriggerType, {kNone, kDigitalEdge, kDigitalEdge}}, kStartTriggerFilter, pin0, kStartTriggerSource),
      {{kOnTiming, kStartDelay, {4, 100, 0.01}}, {kOnTiming, kStartDelayUnits, {kTicks, kSeconds, kSamplePeriods}}},
      {{kOnTiming, kPauseTriggerType, {kNone, kDigitalLevel}}, {kOnTiming, kPauseTriggerSource, {pin1, pin0}},
       {kOnTiming, kPauseTriggerLevel, {kHigh, kLow}}},
      {{kOnTiming, kStartTriggerTimestampEnable, {0, 1}}, {kOnTiming, kSampleClockTimestampEnable, {0, 1}},
       {kOnChannel, kSyncUnlockBehavior, {kIgnoreSync, kMonitorSync}}}};
}
// The key of the transfer mechanism is a parameter because analog, counter and digital inputs have
// one each.
tTopics inputTopics(const tCIWString& pin, tAttributeKey<tDataTransferActiveTransferMode> mechanism) {
  // A reference trigger belongs to a finite acquisition, so kFinite stands twice against one
  // kContinuous in its topic.
  return clockedTopics(pin) + tTopics{
      {{kOnTiming, kReferenceTriggerType, {kNone, kDigitalEdge}}, {kOnTiming, kReferenceTriggerSource, {pin + u"1"}},
       {kOnTiming, kPretriggerSamples, {2, 100}}, {kOnTiming, kSampleMode, {kFinite, kFinite, kContinuous}}},
      {tChoice(kOnChannel, mechanism, {kNetworkDMA, kPolled}).forAll(), {kOnDevice, kInputBufferSize, {4000, 0, 100}}},
      {{kOnDevice, kOverwriteMode, {kDoNotOverwrite, kOverwrite}}, {kOnDevice, kInputWaitMode, {kPoll, kYield, kWaitWithTime}}}};
}
// Analog and digital outputs have separate keys for the mechanism and for onboard regeneration, so
// both are passed in.
tTopics outputTopics(const tCIWString& pin, tAttributeKey<tDataTransferActiveTransferMode> mechanism, tAttributeKey<u32> onboard) {
  // Buffer size and regeneration are tried here in place of the reference trigger and the
  // overwrite mode of inputs.
  return clockedTopics(pin) + tTopics{
      {tChoice(kOnChannel, mechanism, {kNetworkDMA, kPolled}).forAll(), {kOnDevice, kOutputBufferSize, {4000, 0, 100}}},
      {{kOnDevice, kRegenerationMode, {kRegenerate, kDoNotRegenerate}}, tChoice(kOnChannel, onboard, {0, 1}).forAll(),
       {kOnDevice, kOutputWaitMode, {kPoll, kYield}}}};
}

std::vector<tTaskKind> makeKinds() {
  // The first number is the product of the device, and those in braces are its modules, one for
  // each bank. tTaskRig numbers devices and banks from 1 in this order, so Dev1Bank2 exists only
  // if the first device has two modules, and Dev2 only if the kind has a second device.
  const tTaskKind::tDevice p4410{0x7945, {0x7944, 0x7944}}, p4420{0x7941, {0x7940}}, p4450{0x7943, {0x7942, 0x7942}};
  // Puts chosen modules into the test chassis, for pairings that the fixed devices above do not
  // have.
  const auto chassisWith = [](tVector<u32> modules) { return tTaskKind::tDevice{tTestProducts::kChassis, modules}; };
  constexpr u32 kModule = tTestProducts::kModule, kDeltaSigma = tTestProducts::kDeltaSigmaModule;
  constexpr u32 kParallel = tLineProducts::kParallelModule, kSerial = tLineProducts::kSerialModule;

  // The usual rate is the first one, 1000 for fast kinds and 10 for slow ones; the others are for
  // later changes.
  const tTopic fast = clockAt({1000, 30000, 51200, 102400, 1e6}), slow = clockAt({10, 0.5, 90, 1000, 1e6});
  // The terminals are those of Dev1, so each kind that uses these topics needs a first device that
  // has them.
  const tTopics analog = inputTopics(u"/Dev1/PFI", kInputTransferMechanism) + tTopics{
      {{kOnChannel, kInputTransferCondition, {10241, kPerChannelMode}}, {kOnChannel, kInputDelayUnits, {kSeconds, kSamplePeriods}}},
      {{kOnTiming, kSyncPulseType, {kNone, kDigitalEdge, kTime}}, {kOnTiming, kSyncPulseTime, {kSoon}}, {kOnTiming, kSyncPulseDelay, {0.1, 0.0}}},
      {{kOnTiming, kSyncPulseType, {kNone, kDigitalEdge}}, {kOnTiming, kSyncPulseSource, {u"", u"/Dev1/PFI0"}},
       {kOnTiming, kSyncPulseExports, {tNames{}, tNames{u"/Dev1/PFI1"}}}}};
  // Where the history is meant to show: a strategy sets the devices' timebases as if it were the user.
  const tTopics together = without(analog, {kSampleTimebaseSource});
  // Minimum and maximum match by position: -0.07 goes with 0.07, and -20 with 20. Entries from
  // different positions, such as -1 and 0.01, give a lopsided range.
  const tTopics limits = {{{kOnChannel, kInputMinimum, {-0.01, -0.07, -1, -20}}, {kOnChannel, kInputMaximum, {0.01, 0.07, 1, 20}}},
                          {{kOnChannel, kInputMaximum, {0.01, 0.05}}, {kOnChannel, kInputRangeHigh, {10, 5}}}};
  // filtering below takes its first choice from modes[0][0], so the timing mode has to stay first
  // here.
  const tTopics modes = {{tChoice(kOnChannel, kADCTimingMode, {kAutomatic, kHighResolution, kHighSpeed, kReject50Hz}).forAll()}};
  // Configuration, resistance and excitation stand in one topic because they describe the same
  // bridge circuit.
  const tTopics bridges = {
      {{kOnChannel, kBridgeConfiguration, {kFullBridge, kHalfBridge, kQuarterBridge, kNoBridge}}, {kOnChannel, kBridgeResistance, {350, 120}},
       {kOnChannel, kExcitationValue, {3, 5, 7, 100}}, {kOnChannel, kBridge148, {0, 1}}}};
  // For a bank that serves its channels one after another: auto zero and filter, the pace of the
  // conversions, and what an input measures. The resistance configuration, 2 or 4 wires, is next
  // to the input usage because it matters only when resistance is measured.
  const tTopics multiplexing = {
      {{kOnChannel, kAutoZeroMode, {kNone, kOnce, kEverySample}}, {kOnChannel, kFilterCutoff, {50, 60, 100}}, {kOnChannel, kFilterEnable, {0, 1}}},
      {{kOnTiming, kConvertRate, {1000, 200}}, {kOnTiming, kConvertDelay, {1e-5, 1e-3}}},
      {{kOnChannel, kInputUsage, {kVoltage, kCurrent, kResistance}}, {kOnChannel, kResistanceConfiguration, {2, 4}}}};
  // Joins the timing mode with the filter settings in a single topic, so that changes to one are
  // tried together with the other.
  const tTopics filtering = {{modes[0][0], tChoice(kOnChannel, kFilterEnable, {0, 1}).forAll(), tChoice(kOnChannel, kFilterCutoff, {512, 2000}).forAll()}};
  // The analog sources are exactly the two channels of the comparators kind. If its channels
  // change, these names have to change with them.
  const tTopics comparing = {
      {{kOnTiming, kStartTriggerType, {kNone, kAnalogEdge, kAnalogWindow, kDigitalEdge}},
       {kOnTiming, kStartAnalogSource, {u"Dev1Bank1/ai0", u"Dev1Bank2/ai1"}}, {kOnTiming, kStartAnalogLevel, {1, -2.5, 50}},
       {kOnTiming, kStartAnalogHysteresis, {0, 0.1}}, {kOnTiming, kStartWindowSource, {u"Dev1Bank1/ai0"}}, {kOnTiming, kStartWindowTop, {2, 1}}},
      {{kOnTiming, kReferenceTriggerType, {kNone, kAnalogEdge}}, {kOnTiming, kReferenceAnalogSource, {u"Dev1Bank1/ai0", u"Dev1Bank2/ai1"}},
       {kOnTiming, kSampleMode, {kFinite}}}};

  // Terminals of the first bank itself, unlike /Dev1/PFI above, which are those of the device.
  const tCIWString pin = u"/Dev1Bank1/PFI";
  // The first limits, -10 and 10, are a matching pair; the -20 at the end has no partner among the
  // maxima. The second topic has smaller limits because there the reference value, 10 or 5,
  // changes along with them.
  const tTopics outputs = outputTopics(u"/Dev1/PFI", kOutputTransferMechanism, kRegenerateOnboard) + tTopics{
      {{kOnChannel, kOutputMinimum, {-10, -1, 0, -20}}, {kOnChannel, kOutputMaximum, {10, 1, 5}}, {kOnChannel, kOutputIdleBehavior, {kKeepValue, kZeroVolts}}},
      {{kOnChannel, kDACReferenceSource, {kInternal, kExternal}}, {kOnChannel, kDACReferenceValue, {10, 5}}, {kOnChannel, kOutputMaximum, {5, 1}},
       {kOnChannel, kOutputMinimum, {-5, -1}}},
      {{kOnTiming, kHardwareTimedOnDemand, {0, 1}}, {kOnTiming, kSyncPulseType, {kDigitalEdge, kTime}}, {kOnTiming, kSyncPulseTime, {kSoon}}}};
  // A topic of its own because both counters and engineCounters use it. One source is a terminal
  // of the device, the other one of the bank.
  const tTopic arming = {{kOnTiming, kArmStartType, {kNone, kDigitalEdge, kTime}}, {kOnTiming, kArmStartSource, {u"/Dev1/PFI0", pin + u"7"}},
                         {kOnTiming, kArmStartTime, {kSoon}}, {kOnTiming, kArmStartTimestampEnable, {0, 1}}};
  // Holds topics for counting edges, for frequency and for angular position, one for each usage
  // among the channels of the counters kind. A choice may therefore reach a channel that measures
  // something else.
  const tTopics counters = inputTopics(u"/Dev1/PFI", kCounterTransferMechanism) + tTopics{
      arming,
      {{kOnChannel, kCounterReadingMode, {kNone, kWithStatus}}, {kOnChannel, kCounterTimeout, {0, 0.1}}},
      {{kOnChannel, kCountDirection, {kCountUp, kCountDown, kCountByTerminal}}, {kOnChannel, kCountResetEnable, {0, 1}},
       {kOnChannel, kCountGateEnable, {0, 1}}, {kOnChannel, kCountInput.terminal, {pin + u"0", pin + u"2"}}},
      {{kOnChannel, kCountInput.filter.enable, {0, 1}}, {kOnChannel, kCountInput.filter.minimumPulseWidth, {1e-6, 1e-4}},
       {kOnChannel, kCountInput.configuration, {kDifferential, kReferenced}}, {kOnChannel, kSharedInputLevel, {4, 2.5}}},
      {{kOnChannel, kFrequencyMethod, {kOneCounter, kHighFrequency, kLargeRange}}, {kOnChannel, kFrequencyDivisor, {4, 100}},
       {kOnChannel, kCounterMinimum, {1, 50, 0.001}}, {kOnChannel, kCounterMaximum, {100, 1e5}}},
      {{kOnChannel, kZIndexEnable, {0, 1}}, {kOnChannel, kPulsesPerRevolution, {24, 1000}}, {kOnChannel, kInitialAngle, {0, 90}}}};
  // kChangeDetection stands twice against one kSampleClock. Both lines named for it belong to
  // channels that linesFor makes, line0 to the first and line1 of the second bank to the whole
  // port; the empty list asks for no line.
  const tTopics lineFilters = {
      {{kOnChannel, kModuleFilterEnable, {0, 1}}, {kOnChannel, kModuleFilterInterval, {1e-3, 15e-6}}, {kOnChannel, kModuleLineFilterWidth, {0, 1e-4}}},
      {{kOnTiming, kSampleTimingType, {kSampleClock, kChangeDetection, kChangeDetection}},
       {kOnTiming, kChangeDetectionLines1, {tNames{u"Dev1Bank1/port0/line0"}, tNames{u"Dev1Bank2/port0/line1"}, tNames{}}}}};
  // Input and output lines share the terminals of the device and differ in their keys for the
  // transfer.
  const tTopics lineInputs = inputTopics(u"/Dev1/PFI", kDigitalInputTransferMechanism);
  const tTopics lineOutputs = outputTopics(u"/Dev1/PFI", kDigitalOutputTransferMechanism, kDigitalRegenerateOnboard);
  // Goes up to 5e7, well beyond the 1e6 at which the analog kinds end.
  const tTopic lineClock = clockAt({1000, 30000, 1e6, 5e7});
  // Three shapes of a channel: a range of four lines, a whole port and a single line. The first
  // bank comes up again after the second, so the order of channels is not that of the banks.
  const auto linesFor = [](i32 usage) {
    return std::vector<tTaskKind::tChannel>{{u"Dev1Bank1/port0/line0:3", usage}, {u"Dev1Bank2/port0", usage}, {u"Dev1Bank1/port0/line6", usage}};
  };

  // Each entry has name, devices, channel type, channels, usual values and topics, and for some a
  // special bank that tTaskRig sets up. Several kinds list their channels out of hardware order,
  // as P4410 does with Dev1Bank2/ai1 first, so a mix-up of the two orders shows. The usual values
  // need not choose a clock: serialLineOutputs starts on demand, and engineCounters and the
  // watchdog set no timing type at all.
  return {
      {"P4410", {p4410}, kAnalogInput, {{u"Dev1Bank2/ai1"}, {u"Dev1Bank1/ai0"}, {u"Dev1Bank2/ai0"}}, fast, analog + limits},
      {"P4420", {p4420}, kAnalogInput, {{u"Dev1Bank1/ai1"}, {u"Dev1Bank1/ai4", kThermocouple}, {u"Dev1Bank1/_cjtemp1"}, {u"Dev1Bank1/ai0"}}, slow,
       analog + limits + modes + modes},
      {"P4450", {p4450}, kAnalogInput, {{u"Dev1Bank1/ai0", kStrainGage}, {u"Dev1Bank2/ai3", kBridge}, {u"Dev1Bank1/ai2", kStrainGage}}, fast,
       analog + limits + bridges + bridges},
      {"twoFastDevices", {p4410, p4450}, kAnalogInput, {{u"Dev1Bank1/ai0"}, {u"Dev2Bank1/ai1", kStrainGage}, {u"Dev1Bank2/ai0"}}, fast, together},
      {"twoSlowDevices", {p4420, p4420}, kAnalogInput, {{u"Dev1Bank1/ai0"}, {u"Dev2Bank1/ai1"}}, slow,
       without(together, {kSyncPulseDelay}) + modes},  // they have no sync pulse
      {"fastAndSlowDevice", {p4410, p4420}, kAnalogInput, {{u"Dev1Bank1/ai0"}, {u"Dev2Bank1/ai1"}}, fast, together + modes},
      {"threeDevices", {p4410, p4410, p4420}, kAnalogInput, {{u"Dev1Bank1/ai0"}, {u"Dev2Bank1/ai1"}, {u"Dev3Bank1/ai0"}}, fast, together},
      {"slowAndFastBank", {chassisWith({0x7940, 0x7944})}, kAnalogInput, {{u"Dev1Bank1/ai0"}, {u"Dev1Bank2/ai1"}}, fast, analog + modes},
      {"multiplexedBank", {p4420}, kAnalogInput, {{u"Dev1Bank1/ai1"}, {u"Dev1Bank1/ai0"}}, slow, analog + limits + multiplexing + multiplexing,
       tTestBank::kMultiplexed},
      {"referenceClockBank", {p4410}, kAnalogInput, {{u"Dev1Bank1/ai3"}, {u"Dev1Bank2/ai0"}}, fast, analog + filtering + filtering + filtering,
       tTestBank::kReferenceClock},
      {"comparators", {p4410}, kAnalogInput, {{u"Dev1Bank1/ai0"}, {u"Dev1Bank2/ai1"}}, fast, comparing, tTestBank::kSharedComparator},
      {"outputs", {chassisWith({kModule, kModule})}, kAnalogOutput, {{u"Dev1Bank2/ao1"}, {u"Dev1Bank1/ao0"}, {u"Dev1Bank2/ao0"}},
       clockAt({1000, 30000, 0.01, 1e6}), outputs},
      {"deltaSigmaOutputs", {chassisWith({kModule, kDeltaSigma})}, kAnalogOutput, {{u"Dev1Bank2/ao1"}, {u"Dev1Bank1/ao0"}},
       clockAt({10000, 25000, 51200, 1e6}), outputs},
      {"counters", {chassisWith({kModule, kModule})}, kCounterInput,
       {{u"Dev1Bank1/ctr0", kCountEdges}, {u"Dev1Bank2/ctr1", kFrequency}, {u"Dev1Bank1/ctr2", kAngularPosition}}, clockAt({1000, 10, 2e5}), counters},
      {"engineCounters", {p4420}, kCounterInput, {{u"Dev1/_ctr1", kCountEdges}, {u"Dev1/_ctr0", kCountEdges}},
       {{kOnChannel, kCountInitialValue, {7, 0}}},
       {arming, clockAt({1000, 10}), {{kOnChannel, kSyncUnlockBehavior, {kIgnoreSync, kMonitorSync}}}}},
      {"lineInputs", {chassisWith({kParallel, kParallel})}, kDigitalInput, linesFor(kLineInput), lineClock, lineInputs + lineFilters + lineFilters},
      {"serialLineInputs", {chassisWith({kSerial, kSerial})}, kDigitalInput, linesFor(kLineInput), lineClock, lineInputs + lineFilters},
      {"lineOutputs", {chassisWith({kParallel, kParallel})}, kDigitalOutput, linesFor(kLineOutput), lineClock,
       lineOutputs + tTopics{{{kOnChannel, kLineTristate, {0, 1}}}}},
      {"serialLineOutputs", {chassisWith({kSerial, kSerial})}, kDigitalOutput, linesFor(kLineOutput),
       {{kOnTiming, kSampleTimingType, {kOnDemand, kSampleClock}}}, lineOutputs},
      {"watchdog", {chassisWith({kModule, kDeltaSigma})}, tTaskKind::kWatchdog, {{u"Dev1Bank1/ao0"}, {u"Dev1Bank2/ao0:3"}, {u"Dev1Bank1/ao2"}},
       {{kOnDevice, kWatchdogTimeout, {1, -1, 0.01, 1e9}}, {kOnChannel, kWatchdogOutputType, {kVoltage, kNoChange}},
        {kOnChannel, kWatchdogOutputValue, {1, -2.5, 50}}},
       {{{kOnDevice, kWatchdog12381, {0, 1}}}}}};
}
// clang-format on
}

const std::vector<tTaskKind>& getTaskKinds() {
  // Built at the first call and kept until the program ends. A tTaskRig holds only a reference to
  // its kind, so the list must neither move nor change while tests run.
  static const std::vector<tTaskKind> kinds = makeKinds();
  return kinds;
}
}
