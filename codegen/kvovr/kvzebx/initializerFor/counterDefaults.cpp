/*
 * Holds the defaults and allowed values of counter tasks as constant tables and applies them. For
 * devices, timing and channels there are two sets, where the Merrow set is the common one with
 * additions. A measurement consists of a common table and a list of modes; applyDefaults applies
 * the common table, picks a mode by its number, sets its terminals by name for the chosen counter
 * and then applies the mode's own table. The frequency output has separate, smaller tables and its
 * own two functions, which check the product's description first.
 */
#include "counterDefaults.h"
#include "commonDefaults.h"
#include "lookups.h"

namespace nKVHARLEK_1_0 {
namespace {
constexpr u32 kCounterCount = 8;        // names in each table
// Just above the smallest normal f64, about 2.225e-308, so as a lower limit it excludes 0 and
// hardly anything else.
constexpr f64 kAlmostZero = 2.23e-308;  // keeps a rate positive
constexpr const auto& kFlags = kOneOf<1u, 0>;
constexpr const auto& kTimes = kOneOf<kSeconds, kTicks, kCustom>;
constexpr const auto& kMechanisms = kOneOf<kPolled, kDMA, kNetworkDMA>;

// clang-format off
template <tFilterKeys tKeys>
constexpr tDefault kFilter[] = {
    {tKeys.enable, 0, kFlags},
    {tKeys.minimumPulseWidth, 0.0, kAnyNumber},
    {tKeys.timebaseSource, u"80MHzTimebase"},
    {tKeys.timebaseRate, 80e6, kBetween<kAlmostZero, 80e6>},
    {tKeys.secondEnable, 0, kFlags},
};

// Devices.
constexpr tDefault kDevice[] = {
    {kInputBufferSize, 1000},
    {kInputOnboardBufferSize, 255, kBetween<u64{0}, 255>},
    {kOutputBufferSize, 1000},
    {kOutputOnboardBufferSize, 127, kOnly<u64{127}>},
    {kOverwriteMode, kDoNotOverwrite, kOneOf<kDoNotOverwrite, kOverwrite>},
    {kInputWaitMode, kWaitForInterrupt, kOneOf<kWaitForInterrupt, kWaitByPolling, kWaitByYielding, kWaitWithTime>},
    {kInputWaitTime, 0.001, kWaitTimes},
    {kRegenerationMode, kRegenerate, kOneOf<kRegenerate, kDoNotRegenerate>},
    {kOutputWaitMode, kWaitWithTime, kOneOf<kWaitByPolling, kWaitByYielding, kWaitWithTime>},
    {kOutputWaitTime, 0.001, kWaitTimes},
    {kDevice8985, 0, kOnly<0u>},
};
// The common device table with four entries more; these give just a key, without a value or a
// range.
constexpr tDefault kMerrowDevice[] = {
    {kInputSyncLost.status},
    {kInputSyncLost.channels},
    {kOutputSyncLost.status},
    {kOutputSyncLost.channels},
    {kDevice},
};

// Timing.
constexpr tDefault kTiming[] = {
    {kSampleTimingType, kOnDemand, kOneOf<kOnDemand, kSampleClock, kUnclocked>},
    {kSampleMode, kFinite, kOneOf<kFinite, kContinuous>},
    {kSamplesPerChannel, 1000},
    {kTiming5911},
    {kTiming5967, 10307, kOneOf<kPulse, 10307>},
    {kTiming5912, 10095, kOneOf<10095, 10096>},
    {kTiming6250, kLow, kOneOf<kLow, kHigh>},
    {kSampleClockExports},
    {kTiming8814},
    {kReferenceTimebaseRate, 0.0, kAnyNumber},
    {kReferenceTimebaseSource, u"None"},
    {kSampleRate, 0.0, kBetween<0.0, 80e6>},
    {kSampleClockSource},
    {kSampleClockEdge, kRising, kEdges},
    {kSampleTimebaseRate, 0.0, kBetween<0.0, 80e6>},
    {kSampleTimebaseSource},
    {kSampleTimebaseEdge, kRising, kEdges},
    {kSignalID, kAllOnes},
    {kSignalKind, kSampleClockSignal, kOneOf<kSampleClockSignal, kSampleCompleteSignal, 12494>},
    {kFilter<kSampleClockFilter>},
    {kInputTransferBlockSize},
    {kOutputTransferBlockSize},
    {kTiming9554},
    {kTiming9555},
    {kTiming10593, 14615, kOneOf<14615, 14616>},
    {kTiming12028, 15862, kOneOf<15862, 15863>},
    {kTiming12029, 14615, kOneOf<14615, 14616>},
    {kTiming8941, 100},
    {kTiming8942},
    {kTiming8943, kWaitForInterrupt, kOneOf<kWaitForInterrupt, kWaitByPolling, kWaitByYielding>},
    {kTiming8986, kWaitForInterrupt, kOneOf<kWaitForInterrupt, kWaitByPolling>},
};
// The allowed trigger types are a parameter because the two sets differ in them; start trigger and
// arm start share one list.
template <const auto& tTriggerTypes>
constexpr tDefault kTriggers[] = {
    {kStartTriggerType, kNone, tTriggerTypes},
    {kStartTriggerSource},
    {kStartTriggerEdge, kRising, kEdges},
    {kRetriggerable, 0, kFlags},
    {kFilter<kStartTriggerFilter>},
    {kPauseTriggerType, kNone, kOneOf<kNone, kDigitalLevel>},
    {kPauseTriggerSource, u"Low"},
    {kPauseTriggerLevel, kHigh, kOneOf<kLow, kHigh>},
    {kFilter<kPauseTriggerFilter>},
    {kArmStartType, kNone, tTriggerTypes},
    {kArmStartSource, u"PFI0"},
    {kArmStartEdge, kRising, kEdges},
    {kFilter<kArmStartFilter>},
    {kTiming12160, kNone, kOnly<kNone>},
};
// Without kTime among the trigger types, so the table has no attributes for times or timestamps
// either.
constexpr tDefault kTessikTiming[] = {{kTiming}, {kTriggers<kOneOf<kNone, kDigitalEdge>>}};
// Allows triggers by time, and therefore adds the times, their timescales and the timestamps. It
// has its own selection instead of kTimeSynchronization, which also contains sync pulse and
// reference trigger.
constexpr tDefault kMerrowTiming[] = {
    {kArmStartTimescale, kHostTimescale, kTimescales},
    {kArmStartTime},
    {kStartTriggerTimescale, kHostTimescale, kTimescales},
    {kStartTriggerTime},
    {kTimestamp<kArmStartTimestampEnable, kArmStartTimestamp, kArmStartTimestampTimescale>},
    {kTimestamp<kSampleClockTimestampEnable, kSampleClockTimestamp, kSampleClockTimestampTimescale>},
    {kTimestamp<kStartTriggerTimestampEnable, kStartTriggerTimestamp, kStartTriggerTimestampTimescale>},
    {kResetCorrelator},
    {kSyncDomainStarted},
    {kSyncDomainURI},
    {kDeviceTimescaleURI},
    {kSystemTimescaleURI},
    {kTriggers<kOneOf<kNone, kDigitalEdge, kTime>>},
    {kTiming},
};

// Channels.
constexpr tDefault kChannel[] = {
    {kChannelType, kCounterInput, kOneOf<kCounterInput, kCounterOutput>},
    {kCounterUsage, kCountEdges, kOneOf<kFrequency, kPeriod, kPulseWidth, kSemiPeriod, kTwoEdgeSeparation, kPulseFrequencyInput, kPulseTimeInput,
                                        kPulseTicksInput, kAngularPosition, kLinearPosition, kCountEdges>},
    {kCounterOutputUsage, kPulseOutputFrequency, kOneOf<kPulseOutputFrequency, kPulseOutputTime, kPulseOutputTicks>},
    {kChannel6438},
    {kDevice11976, 0, kOnly<0u>},
};
// One entry more than the common channel table.
constexpr tDefault kMerrowChannel[] = {
    {kSyncUnlockBehavior, kMonitorSync, kOneOf<kMonitorSync, kIgnoreSync>},
    {kChannel},
};

// Measurements: first what many of them share.
constexpr tDefault kInput[] = {
    {kCounterMaximum, 125e6, kAnyNumber},
    {kCounterMinimum, 0.0, kAnyNumber},
    {kCounterTransferMechanism, kPolled, kMechanisms},
    {kCounterTransferCondition, kScanByScan, kOnly<kScanByScan>},
    {kCounter11986, 0, kOnly<0u>},
    {kCounter328, 0, kOnly<0u>},
    {kCounter329, kLow, kOnly<kLow>},
    {kCounter336, 0, kOnly<0u>},
    {kCounter8761, 1, kOneOf<1u, 2, 8>},
    {kCounterBulkTransferCount, 4, kBetween<1u, 16>},
    {kCounterBulkTransferSize, 32768, kInSteps<1024, 524288, 512>},
};
// For measurements that count a timebase: kInput and the timebase's source, edge, rate and filter.
// The default rate of 80e6 fits the default source and is also the upper limit.
constexpr tDefault kTimedInput[] = {
    {kInput},
    {kCounterTimebaseSource, u"80MHzTimebase"},
    {kCounterTimebaseEdge, kRising, kEdges},
    {kCounterTimebaseRate, 80e6, kBetween<0.0, 80e6>},
    {kCounter8620, 1, kOnly<1u>},
    {kFilter<kCounterTimebaseFilter>},
};
// Stands by itself, without kInput, since outputs have their own keys even for the same settings.
// Unlike kTimedInput, it excludes a timebase rate of 0. The default block of 32768 fits the steps:
// it lies 62 times 512 above 1024.
constexpr tDefault kOutput[] = {
    {kCounterOutputTimebaseSource, u"80MHzTimebase"},
    {kCounterOutputTimebaseEdge, kRising, kEdges},
    {kCounterOutputTimebaseRate, 80e6, kBetween<kAlmostZero, 80e6>},
    {kCounterOutput661, 0, kBetween<0u, 255>},
    {kCounterOutputTransferMechanism, kPolled, kMechanisms},
    {kCounterOutputTransferCondition, kOutputWithAnyRoom, kOnly<kOutputWithAnyRoom>},
    {kCounterOutput11987, 0, kOnly<0u>},
    {kCounterOutput11979, 0, kFlags},
    {kCounterOutput11977, 0, kFlags},
    {kCounterOutput659, 0, kOnly<0u>},
    {kCounterOutput660, kLow, kOnly<kLow>},
    {kCounterOutput8813, 1, kOneOf<1u, 2, 8>},
    {kFilter<kCounterOutputTimebaseFilter>},
    {kCounterOutputBulkTransferCount, 4, kBetween<1u, 16>},
    {kCounterOutputBulkTransferSize, 32768, kInSteps<1024, 524288, 512>},
};

// Goes with kInput and not kTimedInput, hence its own kCounter8620 entry, which kInput lacks.
// Initial and reset value may take the full range of u32.
constexpr tDefault kEventCounting[] = {
    {kCountDirection, kCountUp, kOneOf<kCountUp, kCountDown, kCountByTerminal>},
    {kCountInitialValue, 0, kBetween<0u, kAllOnes>},
    {kCountEdge, kRising, kEdges},
    {kCounter8620, 1, kOnly<1u>},
    {kFilter<kCountDirectionInput.filter>},
    {kFilter<kCountInput.filter>},
    {kCountResetEnable, 0, kFlags},
    {kCountResetValue, 0, kBetween<0u, kAllOnes>},
    {kCountResetEdge, kRising, kEdges},
    {kFilter<kCountResetInput.filter>},
};

// Has the same layout as kFrequencyMeasurement, but with keys of its own; a change to one probably
// concerns the other.
constexpr tDefault kPeriodMeasurement[] = {
    {kPeriodUnits, kSeconds, kTimes},
    {kPeriodEdge, kRising, kEdges},
    {kPeriodMethod, kOneCounterMethod, kOneOf<kOneCounterMethod, kHighFrequencyMethod, kLargeRangeMethod>},
    {kPeriodMeasurementTime, 0.001, kBetween<1e-7, kInfinity>},
    {kPeriodDivisor, 4, kBetween<4u, kAllOnes>},
    {kFilter<kPeriodInput.filter>},
    {kCounter11985, 1, kFlags},
};
// Hertz takes the place of seconds among the units; the ranges are those of the period.
constexpr tDefault kFrequencyMeasurement[] = {
    {kFrequencyUnits, kHertz, kOneOf<kHertz, kTicks, kCustom>},
    {kFrequencyEdge, kRising, kEdges},
    {kFrequencyMethod, kOneCounterMethod, kOneOf<kOneCounterMethod, kHighFrequencyMethod, kLargeRangeMethod>},
    {kFrequencyMeasurementTime, 0.001, kBetween<1e-7, kInfinity>},
    {kFrequencyDivisor, 4, kBetween<4u, kAllOnes>},
    {kFilter<kFrequencyInput.filter>},
    {kCounter11984, 1, kFlags},
};
// Has no method, measurement time or divisor, unlike period and frequency.
constexpr tDefault kPulseWidthMeasurement[] = {
    {kPulseWidthUnits, kSeconds, kTimes},
    {kPulseWidthEdge, kRising, kEdges},
    {kFilter<kPulseWidthInput.filter>},
};
constexpr tDefault kSemiPeriodMeasurement[] = {
    {kSemiPeriodUnits, kSeconds, kTimes},
    {kSemiPeriodEdge, kRising, kEdges},
    {kFilter<kSemiPeriodFilter>},
};
// Both edges have their own filter and start as rising; their terminals come from
// kTwoEdgeTerminals.
constexpr tDefault kTwoEdgeMeasurement[] = {
    {kTwoEdgeUnits, kSeconds, kTimes},
    {kTwoEdgeFirstEdge, kRising, kEdges},
    {kTwoEdgeSecondEdge, kRising, kEdges},
    {kFilter<kTwoEdgeFirstFilter>},
    {kFilter<kTwoEdgeSecondFilter>},
};

// What both kinds of encoders share. The three inputs have a filter each, and the Z index is off
// by default.
constexpr tDefault kEncoder[] = {
    {kEncoderType, kDecodeX4, kOneOf<kDecodeX1, kDecodeX2, kDecodeX4, kDecodeTwoPulse>},
    {kZIndexEnable, 0, kFlags},
    {kZIndexValue, 0.0, kBetween<-kInfinity, kInfinity>},
    {kZIndexPhase, kAHighBHigh, kOneOf<kAHighBHigh, kAHighBLow, kALowBHigh, kALowBLow>},
    {kFilter<kEncoderAInput.filter>},
    {kFilter<kEncoderBInput.filter>},
    {kFilter<kEncoderZInput.filter>},
};
// The distance per pulse starts at kAlmostZero, so that 0 is not allowed, while the initial
// position may be negative.
constexpr tDefault kLinearEncoder[] = {
    {kEncoder},
    {kLengthUnits, 10219, kOneOf<10219, 10379, kTicks, kCustom>},
    {kInitialPosition, 0.0, kBetween<-kInfinity, kInfinity>},
    {kDistancePerPulse, 1.0, kBetween<kAlmostZero, kInfinity>},
};
// Pulses are whole here and start at 1, so 0 is excluded without kAlmostZero.
constexpr tDefault kAngularEncoder[] = {
    {kEncoder},
    {kAngleUnits, 10146, kOneOf<10146, 10273, kTicks, kCustom>},
    {kInitialAngle, 0.0, kBetween<-kInfinity, kInfinity>},
    {kPulsesPerRevolution, 24, kBetween<1u, kAllOnes>},
};

// Ticks are plain counts: there is no entry for units, as the two tables below have.
constexpr tDefault kInputTicks[] = {{kPulseTicksEdge, kRising, kEdges}, {kFilter<kPulseTicksFilter>}};
constexpr tDefault kInputTimes[] = {
    {kPulseTimeUnits, kSeconds, kOnly<kSeconds>},
    {kPulseTimeEdge, kRising, kEdges},
    {kFilter<kPulseTimeFilter>},
};
constexpr tDefault kInputFrequency[] = {
    {kPulseFrequencyUnits, kHertz, kOnly<kHertz>},
    {kPulseFrequencyEdge, kRising, kEdges},
    {kFilter<kPulseFrequencyFilter>},
};

// A table of one entry, so that the three output tables can include it like any other block.
constexpr tDefault kIdleLevel[] = {{kPulseIdleLevel, kLow, kOneOf<kLow, kHigh>}};
constexpr tDefault kOutputEnd[] = {{kCounterOutput6414, 0, kOnly<0u>}, {kCounterOutput8959, 0, kOnly<0u>}};
// Both parts of a pulse take at least 2 ticks. The defaults make a period of 20000 ticks, which at
// the default timebase of 80 MHz is 250 us.
constexpr tDefault kOutputTicks[] = {
    {kIdleLevel},
    {kPulseFirstTicks, 10000, kBetween<2u, kAllOnes>},
    {kPulseSecondTicks, 10000, kBetween<2u, kAllOnes>},
    {kPulseInitialDelayTicks, 0, kBetween<0u, kAllOnes>},
    {kOutputEnd},
};
// The defaults make a period of 0.0005 + 0.0005 = 0.001 s, the same pulse as the 1000 Hz and the
// duty cycle of 0.5 in kOutputFrequency.
constexpr tDefault kOutputTimes[] = {
    {kIdleLevel},
    {kPulseOutputTimeUnits, kSeconds, kOnly<kSeconds>},
    {kPulseFirstTime, 0.0005, kBetween<0.0, kInfinity>},
    {kPulseSecondTime, 0.0005, kBetween<0.0, kInfinity>},
    {kPulseTimeInitialDelay, 0.0, kBetween<0.0, kInfinity>},
    {kOutputEnd},
};
// The limits of the duty cycle lie equally far from 0 and from 1, so neither part of the pulse can
// vanish. The frequency must be above 0 and may reach 25e6.
constexpr tDefault kOutputFrequency[] = {
    {kIdleLevel},
    {kPulseOutputFrequencyUnits, kHertz, kOnly<kHertz>},
    {kPulseFrequency, 1000.0, kBetween<kAlmostZero, 25e6>},
    {kPulseDutyCycle, 0.5, kBetween<1.1920929665620903e-07, 0.9999998807907033>},
    {kPulseInitialDelay, 0.0, kBetween<0.0, kInfinity>},
    {kOutputEnd},
};

// The frequency output.
constexpr tDefault kFrequencyOutputChannel[] = {
    {kChannelType, kCounterOutput, kOnly<kCounterOutput>},
    {kChannel6438},
    {kCounterOutputUsage, kPulseOutputFrequency, kOnly<kPulseOutputFrequency>},
    {kPulseOutputTerminal},
    {kPulseIdleLevel, kLow, kOnly<kLow>},
    {kPulseOutputFrequencyUnits, kHertz, kOnly<kHertz>},
    {kPulseFrequency, 20e6, kBetween<0.0, 20e6>},
    {kPulseDutyCycle, 0.5, kOnly<0.5>},
    {kPulseInitialDelay, 0.0, kOnly<0.0>},
};
// Timing type and sample mode are fixed; just the number of samples is left open. Also serves as
// the first part of kFrequencyOutputTiming.
constexpr tDefault kReducedFrequencyOutputTiming[] = {
    {kSampleTimingType, kUnclocked, kOnly<kUnclocked>},
    {kSampleMode, kContinuous, kOnly<kContinuous>},
    {kSamplesPerChannel, 1000},
};
constexpr tDefault kFrequencyOutputTiming[] = {
    {kReducedFrequencyOutputTiming},
    {kTiming8814},
    {kReferenceTimebaseRate, 0.0, kAnyNumber},
    {kReferenceTimebaseSource, u"None"},
};
// clang-format on

// Tables of terminal names.
enum tNames : u32 { kGates = 2, kSources, kOutputs, kAuxiliaries };
// Makes a list of one terminal, since a mode takes a list. The table's number is an index into
// names.counterTerminals: kGates is 2, so kSources is 3, kOutputs 4 and kAuxiliaries 5. Reordering
// the enumerators would give terminals the names of another table.
template <const auto& tKey, tNames tTable>
constexpr tCounterTerminal kTerminal[] = {{tKey, tTable}};
// Takes its names from the same three tables as the encoders: what is counted uses kSources as A
// does, the direction kAuxiliaries as B does, and the reset kGates as Z does.
constexpr tCounterTerminal kCountTerminals[] = {
    {kCountInput.terminal, kSources},
    {kCountDirectionInput.terminal, kAuxiliaries},
    {kCountResetInput.terminal, kGates},
};
constexpr tCounterTerminal kEncoderTerminals[] = {
    {kEncoderAInput.terminal, kSources},
    {kEncoderBInput.terminal, kAuxiliaries},
    {kEncoderZInput.terminal, kGates},
};
constexpr tCounterTerminal kTwoEdgeTerminals[] = {
    {kTwoEdgeAuxiliaryTerminal, kAuxiliaries},
    {kTwoEdgeGateTerminal, kGates},
};

// A list of one mode, so the mode's number has to be 1.
constexpr tCounterMode kCountEdgesModes[] = {{kCountTerminals, kEventCounting}};
constexpr tCounterMode kPeriodModes[] = {{kTerminal<kPeriodInput.terminal, kGates>, kPeriodMeasurement}};
constexpr tCounterMode kFrequencyModes[] = {
    {kTerminal<kFrequencyInput.terminal, kGates>, kFrequencyMeasurement},
};
constexpr tCounterMode kPulseWidthModes[] = {
    {kTerminal<kPulseWidthInput.terminal, kGates>, kPulseWidthMeasurement},
};
constexpr tCounterMode kSemiPeriodModes[] = {
    {kTerminal<kSemiPeriodTerminal, kGates>, kSemiPeriodMeasurement},
};
constexpr tCounterMode kTwoEdgeModes[] = {{kTwoEdgeTerminals, kTwoEdgeMeasurement}};
constexpr tCounterMode kLinearEncoderModes[] = {{kEncoderTerminals, kLinearEncoder}};
constexpr tCounterMode kAngularEncoderModes[] = {{kEncoderTerminals, kAngularEncoder}};
// The position is the mode's number: 1 for ticks, 2 for times, 3 for frequency. Whoever fills
// tCounterChoice relies on this order.
constexpr tCounterMode kInputPulseModes[] = {
    {kTerminal<kPulseTicksTerminal, kGates>, kInputTicks},
    {kTerminal<kPulseTimeTerminal, kGates>, kInputTimes},
    {kTerminal<kPulseFrequencyTerminal, kGates>, kInputFrequency},
};
// In the same order as kInputPulseModes. All three set the same terminal, so the mode changes just
// the attributes of the pulse.
constexpr tCounterMode kOutputPulseModes[] = {
    {kTerminal<kPulseOutputTerminal, kOutputs>, kOutputTicks},
    {kTerminal<kPulseOutputTerminal, kOutputs>, kOutputTimes},
    {kTerminal<kPulseOutputTerminal, kOutputs>, kOutputFrequency},
};
}

constexpr tCounterDefaults kTessikCounters{kDevice, kTessikTiming, kChannel};
constexpr tCounterDefaults kMerrowCounters{kMerrowDevice, kMerrowTiming, kMerrowChannel};

// Counting edges and the two encoders below use kInput, without a timebase; the other inputs use
// kTimedInput.
constexpr tCounterMeasurement kCountEdgesDefaults{kInput, kCountEdgesModes};
constexpr tCounterMeasurement kPeriodDefaults{kTimedInput, kPeriodModes};
constexpr tCounterMeasurement kFrequencyDefaults{kTimedInput, kFrequencyModes};
constexpr tCounterMeasurement kPulseWidthDefaults{kTimedInput, kPulseWidthModes};
constexpr tCounterMeasurement kSemiPeriodDefaults{kTimedInput, kSemiPeriodModes};
constexpr tCounterMeasurement kTwoEdgeSeparationDefaults{kTimedInput, kTwoEdgeModes};
constexpr tCounterMeasurement kLinearEncoderDefaults{kInput, kLinearEncoderModes};
constexpr tCounterMeasurement kAngularEncoderDefaults{kInput, kAngularEncoderModes};
constexpr tCounterMeasurement kInputPulseDefaults{kTimedInput, kInputPulseModes};
// The one measurement here that starts from kOutput.
constexpr tCounterMeasurement kOutputPulseDefaults{kOutput, kOutputPulseModes};

// Modes are numbered from 1. With kOutputPulseDefaults, mode 3 takes entry 2, the frequency, and
// mode 4 is an error.
void applyDefaults(const tCounterMeasurement& measurement, tCounterChoice choice, const nKVQRT5X100::tCounterNames& names,
                   iAttributeProvider& channel, tStatus2& status) {
  applyDefaults(measurement.common, channel, status);
  // One test covers both ends: mode 0 wraps round to a huge number and so fails like a mode beyond
  // the last. The common defaults have been applied by then and stay.
  if (choice.mode - 1 >= measurement.modes.size()) status.setCode(kStatusUnexpected, "kvovru");
  // Has to come before the access to modes, which a wrong number would take out of bounds. A
  // failure in the common defaults ends here as well.
  if (status.isFatal()) return;
  const tCounterMode& mode = measurement.modes[choice.mode - 1];
  // Each terminal names its table; the counter's number selects the name in it. A mode with three
  // terminals, such as counting edges, thus gets three names for the same counter.
  for (const tCounterTerminal& terminal : mode.terminals)
    setStringAttributeFromNameTable(choice.counter, terminal.key, {names.counterTerminals[terminal.names], kCounterCount}, channel, status);
  applyDefaults(mode.defaults, channel, status);
}

void applyFrequencyOutputChannelDefaults(const nKVQRT5X100::tFrequencyOutput* output, iAttributeProvider& channel, tStatus2& status) {
  // The pointer is tested before its member, so a product without a frequency output ends in an
  // error and not in a crash.
  if (!output || !output->terminalName) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  applyDefaults(kFrequencyOutputChannel, channel, status);
  // There is just one frequency output, so its name is passed as a table of length 1, with index
  // 0. It comes after the defaults, which list the terminal without a text.
  setStringAttributeFromNameTable(0, kPulseOutputTerminal, {&output->terminalName, 1}, channel, status);
}

void applyFrequencyOutputTimingDefaults(const nKVQRT5X100::tFrequencyOutput* output, iAttributeProvider& timing, tStatus2& status) {
  // Needs the timing part but not the terminal's name, which the channel function checks.
  if (!output || !output->timing) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  // The flag chooses between the three reduced entries and the same three with kTiming8814 and the
  // reference timebase.
  if (output->timing->hasTiming)
    applyDefaults(kFrequencyOutputTiming, timing, status);
  else
    applyDefaults(kReducedFrequencyOutputTiming, timing, status);
}
}
