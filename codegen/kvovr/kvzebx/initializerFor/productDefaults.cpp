/*
 * Holds the built-in attribute defaults of six products as constexpr tables and finds them by
 * product number. Small tables, many of them templates over keys, limits or texts, nest inside
 * larger ones, and kProducts ties a product number to its table for each kind of expert.
 * findDefaults asks the added products first and kProducts second; applyDefaults picks one list
 * from the result and runs its rows on the expert. A later row for the same attribute overwrites
 * an earlier one, so the order inside a table matters.
 */
#include "tDefault.h"
#include "bankRates.h"
#include "commonDefaults.h"
#include "errorCodes.h"
#include "tProductDescriptor.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
namespace {
// The rows store the address of a range, so these names are references to objects of static
// storage, not copies.
constexpr const auto& kSyncRoles = kOneOf<kClockMaster, kClockSlave, kNotSynchronized>;
// 500 years of 365 days: 500 * 365 * 86400 s = 15768e6 s.
constexpr const auto& kWindows = kBetween<-1.0, 15768e6>;  // s; -1: none, at most 500 years
// The first value fixes the type of the range: 0u makes it a range of u32, a plain 0 would make it
// one of i32.
constexpr const auto& kFlags = kOneOf<0u, 1>;

// clang-format off
// Devices: the analog inputs of a whole chassis.
template <tFilterKeys tKeys>
constexpr tDefault kFilter[] = {
    {tKeys.enable, 0, kFlags},
    {tKeys.secondEnable, 0, kFlags},
    {tKeys.minimumPulseWidth, 0.0, kAnyNumber},
    {tKeys.timebaseSource},
    {tKeys.timebaseRate, 0.0, kAnyNumber},
};
// Serves level and window triggers alike. For an edge the two levels are the level and its
// hysteresis, for a window its top and bottom. tFirst is both the default condition and one of the
// two allowed ones, so swapping the last two arguments changes the default: kRising, kFalling
// starts at kRising.
template <tAttributeKey<tCIWString> tSource, tAttributeKey<f64> tLevel, tAttributeKey<f64> tOtherLevel, tAttributeKey<i32> tCoupling,
          tAttributeKey<i32> tCondition, i32 tFirst, i32 tSecond>
constexpr tDefault kAnalogTrigger[] = {
    {tSource, u"APFI0"},
    {tCondition, tFirst, kOneOf<tFirst, tSecond>},
    {tLevel, 0.0, kAnyNumber},
    {tOtherLevel, 0.0, kAnyNumber},
    {tCoupling, kDC, kOneOf<kAC, kDC>},
};

// The clock rows agree with each other: 80e6 / 80000 gives the default rate of 1000.0, and 80e6 /
// 3, about 26.67e6, is the upper bound of both rate rows and the default maximum. Change them
// together. kRequestedTimingEngine starts at kAllOnes although its range admits only 2; a row
// writes its value before it sets the range.
constexpr tDefault kDeviceInputTiming[] = {
    {kSampleTimebaseDivisor, 80000, kBetween<1u, kAllOnes>},
    {kSampleTimebaseRate, 80e6, kBetween<kSmallest, 80e6>},
    {kSampleTimebaseSource, u"80MHzTimebase"},
    {kSampleTimebaseEdge, kRising, kEdges},
    {kSampleClockEdge, kRising, kEdges},
    {kFilter<kSampleClockFilter>},
    {kWatchdogInteraction, 1, kBetween<0u, 1>},
    {kSampleRate, 1000.0, kBetween<kSmallest, 80e6 / 3>},
    {kMaximumSampleRate, 80e6 / 3, kBetween<kSmallest, 80e6 / 3>},
    {kReferenceTimebaseSource},
    {kReferenceTimebaseRate, 0.0, kAnyNumber},

    {kStartTriggerType, kNone, kOneOf<kTime, kAnalogEdge, kAnalogMultiEdge, kAnalogWindow, kDigitalEdge, kNone>},
    {kStartDelay, 4.0, kAnyNumber},
    {kStartDelayUnits, kTicks, kOneOf<kSamplePeriods, kSeconds, kTicks>},
    {kStartTriggerSource, u"PFI0"},
    {kStartTriggerEdge, kRising, kEdges},
    {kStartTriggerExports},
    {kFilter<kStartTriggerFilter>},
    {kStartTriggerWindow, -1.0, kWindows},
    {kStartRetriggerWindow, -1.0, kWindows},
    {kStartTriggerCount, 0, kBetween<0u, kAllOnes>},
    {kAnalogTrigger<kStartAnalogSource, kStartAnalogLevel, kStartAnalogHysteresis, kStartAnalogCoupling,
                    kStartAnalogSlope, kRising, kFalling>},
    {kAnalogTrigger<kStartWindowSource, kStartWindowTop, kStartWindowBottom, kStartWindowCoupling,
                    kStartWindowCondition, kEnteringWindow, kLeavingWindow>},
    {kStartMultiEdgeSources, u"APFI0"},

    {kReferenceTriggerType, kNone, kOneOf<kAnalogEdge, kAnalogMultiEdge, kAnalogWindow, kDigitalEdge, kNone>},
    {kPretriggerSamples, 2, kBetween<2u, kAllOnes>},
    {kReferenceTriggerWindow, -1.0, kWindows},
    {kReferenceRetriggerWindow, -1.0, kWindows},
    {kReferenceTriggerCount, 0, kBetween<0u, kAllOnes>},
    {kReferenceTriggerSource, u"PFI1"},
    {kReferenceTriggerEdge, kRising, kEdges},
    {kReferenceTriggerExports},
    {kFilter<kReferenceTriggerFilter>},
    {kAnalogTrigger<kReferenceAnalogSource, kReferenceAnalogLevel, kReferenceAnalogHysteresis, kReferenceAnalogCoupling,
                    kReferenceAnalogSlope, kRising, kFalling>},
    {kAnalogTrigger<kReferenceWindowSource, kReferenceWindowTop, kReferenceWindowBottom, kReferenceWindowCoupling,
                    kReferenceWindowCondition, kEnteringWindow, kLeavingWindow>},
    {kReferenceMultiEdgeSources, u"APFI0"},

    {kPauseTriggerType, kNone, kOneOf<kAnalogLevel, kAnalogWindow, kDigitalLevel, kNone>},
    {kPauseTriggerSource, u"PFI1"},
    {kPauseTriggerLevel, kHigh, kOneOf<kHigh, kLow>},
    {kPauseTriggerExports},
    {kFilter<kPauseTriggerFilter>},
    {kAnalogTrigger<kPauseAnalogSource, kPauseAnalogLevel, kPauseAnalogHysteresis, kPauseAnalogCoupling,
                    kPauseAnalogCondition, kAboveLevel, kBelowLevel>},
    {kAnalogTrigger<kPauseWindowSource, kPauseWindowTop, kPauseWindowBottom, kPauseWindowCoupling,
                    kPauseWindowCondition, kInsideWindow, kOutsideWindow>},

    {kSyncRole, kNotSynchronized, kSyncRoles},
    {kTimeSynchronization},
    {kSyncPulseType, kNone, kOneOf<kNone, kDigitalEdge, kTime>},
    {kTimestamp<kSampleClockTimestampEnable, kSampleClockTimestamp, kSampleClockTimestampTimescale, 1>},

    {kSampleMode, kContinuous, kOneOf<kFinite, kContinuous>},
    {kSamplesPerChannel, 1000},
    {kSampleTimingType, kOnDemand},
    {kSampleClockSource, u"ai/SampleClockTimebase"},
    {kExportedSampleClockBehavior, kPulse, kOnly<kPulse>},
    {kSampleClockExports},
    {kSignalID, kAllOnes},
    {kSignalKind, kSampleCompleteSignal, kOneOf<kSampleCompleteSignal, kSampleClockSignal>},
    {kSignalTime, 0.0, kBetween<0.0, 1e6>},
    {kInputTransferBlockSize},
    {kSyncPulseSource},
    {kSyncPulseExports},
    {kSyncPulseMinimumDelay, 0.0, kAnyNumber},
    {kSyncPulseDelay, 0.0, kAnyNumber},
    {kFilterDelay, 0.0, kAnyNumber},
    {kExtraSyncDelay, 0.0, kAnyNumber},
    {kSampleTimebaseExports},
    {kRequestedTimingEngine, kAllOnes, kOnly<2u>},
    {kTimingEngineInUse, kAllOnes},
    {kSubsystemInUse, kAllOnes},
    {kOwnSubsystem, kAllOnes},
    {kSyncPulseGeneratorInUse, kAllOnes},
    {kOwnSyncPulseGenerator, kAllOnes},
    {kSegment, kAllOnes},
    {kConvertDelay, 0.0, kAnyNumber},
    {kConvertRate, 0.0, kAnyNumber},
};

// Many ranges here admit a single value, which pins the attribute to its default. The bulk
// transfer size moves in steps of 512 from 1024, and its default lies on that grid: 1024 + 62 *
// 512 = 32768.
constexpr tDefault kDeviceInputChannel[] = {
    {kChannel6438},
    {kChannelType, kAnalogInput, kOnly<kAnalogInput>},
    {kSampleWidth, 32, kOnly<32u>},
    {kDataJustification, 10279, kOnly<10279>},
    {kInputTransferMechanism, kPolled, kOneOf<kNetworkDMA, kPolled>},
    {kInputTransferConditionValue, 0, kOnly<0u>},
    {kInputTransferCondition, kScanByScan, kOneOf<kScanByScan, 10236, kInputWithBlock, 10238, kPerChannelMode>},
    {kPerChannelScanTime, 8e6, kBetween<2440.996537, 131764705.0>},
    {kInputBulkTransferSize, 32768, kInSteps<1024, 524288, 512>},
    {kInputBulkTransferCount, 0, kBetween<0u, 0>},
    {kInputTransfer8972, 256, kBetween<6u, 2047>},
    {kSyncUnlockBehavior, kMonitorSync, kOneOf<kMonitorSync, kIgnoreSync>},
    {kCountsInScan, 1},
    {kSlotNumber},
    {kConversionOffset, 0.0, kAnyNumber},
    {kInputRawFormat},
};

// A condition has two attributes, its status and the channels it concerns. The device table takes
// both through this pair; the bank table names the channels key alone.
template <tChannelStatusKeys tKeys>
constexpr tDefault kStatus[] = {{tKeys.status}, {tKeys.channels}};

// The lower bound of the onboard buffer is spelled u64{0} because it decides the value type of the
// whole range.
constexpr tDefault kDeviceInputDevice[] = {
    {kInputBufferSize},
    {kInputOnboardBufferSize, 2047, kBetween<u64{0}, 2047>},
    {kOverwriteMode, kDoNotOverwrite, kOneOf<kOverwrite, kDoNotOverwrite>},
    {kInputWaitMode, kWaitByPolling, kOneOf<kWaitForInterrupt, kWaitByPolling, kWaitByYielding, kWaitWithTime>},
    {kInputWaitTime, 0.001, kWaitTimes},
    {kStatus<kInputStatus10761>},
    {kStatus<kInputStatus10726>},
    {kStatus<kInputStatus12424>},
    {kStatus<kInputStatus12568>},
    {kStatus<kInputStatus10902>},
    {kStatus<kInputStatus10904>},
    {kStatus<kInputStatus12544>},
    {kStatus<kInputSyncLost>},
};

// Kept apart from kDeviceInputDevice because it goes into a list of its own, deviceWatchdog, which
// is applied separately.
constexpr tDefault kWatchdogDevice[] = {
    {kWatchdog12381, 0, kBetween<0u, 1>},
    {kWatchdogTimeout, -1.0, kAnyNumber},
    {kWatchdogExpired, 0, kBetween<0u, 1>},
    {kWatchdog8988, 1, kOnly<1u>},
};

// Banks: the modules of a device.
constexpr tDefault kBankInputDevice[] = {
    {kInputStatus10761.channels},
    {kInputStatus10726.channels},
    {kInputStatus12424.channels},
    {kInputStatus12568.channels},
    {kInputStatus10902.channels},
    {kInputStatus10904.channels},
    {kInputStatus12544.channels},
    {kADCSettingsID, kAllOnes},
    {kFrontEndSettingsID, kAllOnes},
};

// Must be the first row of a bank's timing table. It sets the settings ID to 0, and the table's
// last row sets it to kAllOnes. As the rows stop at a fatal status, an ID still at 0 means that
// the table was not finished. tMaximumRate is both the upper bound of the rate and the default of
// kMaximumSampleRate; the default rate of 1000.0 has to lie between the two arguments.
template <f64 tMinimumRate, f64 tMaximumRate>
constexpr tDefault kBankSampleClock[] = {
    {kTimingControllerSettingsID},  // 0 until the rest stands
    {kModuleChannelCount},
    {kSlowRateLimit, kLargest, kAnyNumber},
    {kSyncRole, kNotSynchronized, kSyncRoles},
    {kSampleClockEdge, kRising, kEdges},
    {kSampleRate, 1000.0, kBetween<tMinimumRate, tMaximumRate>},
    {kMaximumSampleRate, tMaximumRate, kAnyNumber},
    {kSampleClockSource, u"ai/SampleClockTimebase"},
};
// These banks sample by the clock alone, so the timing type has one allowed value. The settings ID
// has to stay the last row.
constexpr tDefault kDeltaSigmaBankTiming[] = {
    {kBankSampleClock<500.0, kHighestDeltaSigmaRate>},
    {kSyncPulseSource, u"/Chassis/SyncPulse"},
    {kSyncPulseMinimumDelay, 0.0, kAnyNumber},
    {kFilterDelay, 0.0, kAnyNumber},
    {kExtraSyncDelay, 0.0, kAnyNumber},
    {kSampleTimebaseEdge, kRising, kEdges},
    {kSampleTimingType, kSampleClock, kOnly<kSampleClock>},
    {kSampleTimebaseSource},
    {kSampleTimebaseRate, 12.8e6, kBetween<1e6, kFastDeltaSigmaTimebase>},
    {kSampleTimebaseExports},
    {kSampleTimebaseDivisor},
    {kMinimumSampleRate, 625.0, kOnly<625.0>},
    {kSampleClockDelay, 2.5e-8, kAnyNumber},
    {kTimingControllerSettingsID, kAllOnes},
};
// Unlike the delta-sigma banks, these start on demand and may be switched to the sample clock.
// kSmallest as the lower rate keeps 0 and negative rates out of the range. The settings ID again
// comes last.
constexpr tDefault kScanningBankTiming[] = {
    {kBankSampleClock<kSmallest, kHighestP4420Rate>},
    {kSampleTimingType, kOnDemand, kOneOf<kSampleClock, kOnDemand>},
    {kSampleClockDelay, 2.5e-8, kAnyNumber},
    {kAutomaticConvertTiming, 1},
    {kTimingControllerSettingsID, kAllOnes},
};

// tLimit gives only the defaults, -tLimit and tLimit; the ranges accept any finite number. The
// auto zero row commits its value if the attribute is observable, where the other rows merely set
// theirs.
template <f64 tLimit>
constexpr tDefault kLimits[] = {
    {kGroundReferenceChannel},
    {kAutoZeroMode, kNone, kOnly<kNone>, kTellObserver},
    {kInputMinimum, -tLimit, kAnyNumber},
    {kInputMaximum, tLimit, kAnyNumber},
    {kInputVoltageUnits, kVolts, kOnly<kVolts>},
};
// For products whose range may be changed: tHigh is just the starting point.
template <f64 tHigh>
constexpr tDefault kFreeRange[] = {
    {kInputRangeLow, -tHigh, kAnyNumber},
    {kInputRangeHigh, tHigh, kAnyNumber},
};
// For products with one range: with 10.0 the low end can only be -10.0 and the high end only 10.0.
// The 6 is the word that the range carries along.
template <f64 tHigh>
constexpr tDefault kFixedRange[] = {
    {kInputRangeLow, -tHigh, kOnly<-tHigh, 6>},
    {kInputRangeHigh, tHigh, kOnly<tHigh, 6>},
};
// tLimit pins the outer limits of the input range. In the three bank tables it is no smaller than
// the limit given to kLimits: 0.114 for 0.114, 10.501 for 10.0 and 2.5 for 0.078125.
template <f64 tLimit>
constexpr tDefault kConversion[] = {
    {kInputRangeLimitLow, -tLimit, kOnly<-tLimit>},
    {kInputRangeLimitHigh, tLimit, kOnly<tLimit>},
    {kInput104, 0, kOnly<0u>},
    {kFilterEnable, 0, kOnly<0u>},
    {kFilterCutoff, 0.0, kAnyNumber},
    {kInputResolutionUnits, 10109, kOnly<10109>},
    {kInputResolution, 24.0, kOnly<24.0>},
    {kInput6392},
    {kNominalConstants},
    {kAcquisitionKind},
    {kConversionTime, 0.0, kAnyNumber},
};
// The channel's name is a tLiteral because a string literal can't be a template argument. The copy
// in the template argument has static storage, so the pointer in the row and the one in kOnlyText
// stay valid. The source is pinned to tSource, while tValue is only a default.
template <tLiteral tChannel, i32 tSource, f64 tValue>
constexpr tDefault kExcitation[] = {
    {kInternalChannel, tChannel.text, kOnlyText<tChannel>},
    {kExcitationDCorAC, kDC, kOnly<kDC>},
    {kCurrentShuntResistance, 249.0, kAnyNumber},
    {kCurrentShuntLocation, kExternal, kOneOf<kInternal, kExternal>},
    {kExcitationSource, tSource, kOnly<tSource>},
    {kExcitationValue, tValue, kAnyNumber},
    {kExcitationVoltageOrCurrent, kVoltage},
    {kExcitationActualValue, 0.0, kAnyNumber},
    {kExcitationIdleBehavior, kIdleHeld},
    {kStrainGageBridgeType, 10183},
};
// Sets the same seven attributes as kVoltageInput. A bank's channel table includes one of the two,
// so an attribute added here needs a row there as well.
constexpr tDefault kBridgeInput[] = {
    {kBridgeConfiguration, kFullBridge, kOneOf<kFullBridge, kHalfBridge, kQuarterBridge>},
    {kBridgeResistance, 350.0, kOneOf<120.0, 350.0>},
    {kBridge148, 0, kFlags},
    {kShuntCalSelect, 12513, kOnly<12513>},
    {kNativeUnits, 14663, kOnly<14663>},
    {kBridgeUsedForScaling, 1, kOneOf<1u, 0>},
    {kResistanceConfiguration, 2},
};
// The counterpart of kBridgeInput for inputs without a bridge. The bridge resistance still gets
// 350.0, but with any number allowed instead of just 120.0 and 350.0.
constexpr tDefault kVoltageInput[] = {
    {kBridgeConfiguration, kNoBridge},
    {kBridgeResistance, 350.0, kAnyNumber},
    {kBridge148, 0, kOnly<0u>},
    {kShuntCalSelect, 12513, kOnly<12513>},
    {kNativeUnits, kVolts, kOnly<kVolts>},
    {kBridgeUsedForScaling},
    {kResistanceConfiguration, 2},
};
// The delay is 0.0 in seconds; a number written later is read in the units of the last row, which
// may also be sample periods.
constexpr tDefault kDelay[] = {
    {kADCTimingCodeIndex},
    {kFrontEndSetting},
    {kInputDelay, 0.0, kAnyNumber},
    {kInputDelayUnits, kSeconds, kOneOf<kSeconds, kSamplePeriods>},
};

// Each inner table counts as one row here and is run in full before the next: 5 + 2 + 11 + 10 + 7
// + 1 + 4, so 40 attributes from seven rows.
constexpr tDefault kP4450BankChannel[] = {
    {kLimits<0.114>}, {kFreeRange<0.038>}, {kConversion<0.114>}, {kExcitation<u"_external_channel", kInternal, 3.0>}, {kBridgeInput},
    {kADCTimingMode, kHighResolution}, {kDelay}};
// The timing mode has no range here, so the attribute keeps its own.
constexpr tDefault kP4410BankChannel[] = {
    {kLimits<10.0>}, {kFixedRange<10.0>}, {kConversion<10.501>}, {kExcitation<u"_external_channel", kExternal, 0.0>}, {kVoltageInput},
    {kADCTimingMode, kHighResolution}, {kDelay}};
// The only bank table that offers a choice of timing modes, with the automatic one as default.
constexpr tDefault kP4420BankChannel[] = {
    {kLimits<0.078125>}, {kFreeRange<0.078125>}, {kConversion<2.5>}, {kExcitation<u"", kExternal, 0.0>}, {kVoltageInput},
    {kADCTimingMode, kAutomaticADCTimingMode, kOneOf<kAutomaticADCTimingMode, kHighResolution, kReject50Hz, kReject60Hz, kHighSpeed>}, {kDelay}};
// clang-format on

constexpr tAttributeDefaults device(u32 productNumber) {
  // The lists go by position: device, timing, channel. The watchdog list is set by name, and only
  // for products built through this function.
  tAttributeDefaults defaults{productNumber, kDeviceInputDevice, kDeviceInputTiming, kDeviceInputChannel};
  defaults.deviceWatchdog = kWatchdogDevice;
  return defaults;
}
// A number should appear once, since the search returns the first match.
constexpr tAttributeDefaults kProducts[] = {
    {0x7942, kBankInputDevice, kDeltaSigmaBankTiming, kP4450BankChannel},
    device(0x7945),
    device(0x7943),
    device(0x7941),
    {0x7944, kBankInputDevice, kDeltaSigmaBankTiming, kP4410BankChannel},
    {0x7940, kBankInputDevice, kScanningBankTiming, kP4420BankChannel},
};
}

// Added products are walked from the latest back, so the newest one with a number hides older ones
// and the built-in entry. It does so as a whole: a list that it leaves empty is not filled from
// kProducts. The result points into the table or the added product and is not a copy.
const tAttributeDefaults* findDefaults(u32 productNumber) {
  for (const tAddedProduct* added = tAddedProduct::getLatest(); added; added = added->getPrevious())
    if (added->product.productNumber == productNumber) return &added->defaults;
  const auto* found = std::ranges::find(kProducts, productNumber, &tAttributeDefaults::productNumber);
  // std::ranges::find returns the end of the array for an unknown number; callers get null
  // instead.
  return found == std::end(kProducts) ? nullptr : found;
}

// kind is a pointer to member that selects the list, for example
// &tAttributeDefaults::deviceWatchdog, so one function serves all kinds of expert.
void applyDefaults(const tProductDescriptor& product, std::span<const tDefault> tAttributeDefaults::*kind, iAttributeProvider& expert,
                   tStatus2& status) {
  const tAttributeDefaults* defaults = findDefaults(product.productNumber);
  // An unknown product and a product without this kind of list give the same error. The null test
  // has to come first, as the second test reads through the pointer.
  if (!defaults || (defaults->*kind).empty())
    status.setCode(kErrorProductNotInTable, "kvovru");
  else
    applyDefaults(defaults->*kind, expert, status);
}
}
