/*
 * Turns an error status into text for the user: a line with the code and its general text, then an
 * indented line for each item of its description. explainError labels an item by its usage and
 * lets it write its values through a tUserTranslator. That translator puts names in place of
 * device GUIDs, attribute IDs and enum values, and hands whatever it cannot name to its base
 * class. Its words come from two constant tables, kNames and kSignalSettings, so a new setting or
 * value usually needs just a new entry there.
 */
#include "kvqyai/errorText.h"

#include <algorithm>

#include "kvjoxt/hardwareErrors.h"
#include "kvjoxt/tPlainTranslator.h"
#include "kvrvta/tAttributeID.h"
#include "kvwaj/drivers.h"

namespace nKVQYAI100 {
using namespace nKVJOXT100;
using namespace nKVRVTA100;

namespace {
// Keeps three sets of numbers apart: usages of report items, attribute IDs and enum values. The
// same number may occur in more than one set with another meaning, so a search has to name the
// kind as well.
enum tKind { kItem, kAttribute, kValue };
struct tName {
  tKind kind;
  // Unsigned for all kinds. Enum values are i32 and are cast to u32 for the search, which keeps
  // their bits, so a negative value can still be found.
  u32 number;
  // Narrow text. The translator widens it when it adds it to the line.
  const char* text;
};
// The order matters only if a kind and number occur twice: the first entry wins. Different numbers
// may share a text, as the three usages for channels do. Labels of items should have at most 14
// characters, the width of their column in explainError; "You asked for" has 13. Names of
// attributes and values follow a label on the same line and so begin in lower case, unless they
// are abbreviations. A value has one text for all attributes, so it must read well with each of
// them.
constexpr tName kNames[] = {{kItem, kUsageChannelName, "Channel"},
                            {kItem, kUsagePhysicalChannel, "Channel"},
                            {kItem, kUsageNamedChannel, "Channel"},
                            {kItem, kUsageDevice, "Device"},
                            {kItem, kUsageSourceTerminal, "Terminal"},
                            {kItem, kUsageResource, "Hardware"},
                            {kItem, kUsageProperty, "Setting"},
                            {kItem, kUsageListedProperty, "Setting"},
                            {kItem, kUsageHeader, "Setting"},
                            {kItem, kUsageConflictingValue, "Its value"},
                            {kItem, kUsageValue, "Its value"},
                            {kItem, kUsageRequestedValue, "You asked for"},
                            {kItem, kUsageAllowedValues, "It can be"},
                            {kItem, kUsageValidSources, "It can be"},
                            {kItem, kUsageMinimum, "At least"},
                            {kItem, kUsageScaledMinimum, "At least"},
                            {kItem, kUsageMinimumSamples, "At least"},
                            {kItem, kUsageMaximum, "At most"},
                            {kItem, kUsageScaledMaximum, "At most"},

                            {kAttribute, kSampleRate, "sample rate"},
                            {kAttribute, kSampleMode, "sample mode"},
                            {kAttribute, kSampleTimingType, "sample timing"},
                            {kAttribute, kSamplesPerChannel, "samples per channel"},
                            {kAttribute, kInputBufferSize, "size of the buffer"},
                            {kAttribute, kOutputBufferSize, "size of the buffer"},
                            {kAttribute, kPretriggerSamples, "samples before the reference trigger"},
                            {kAttribute, kSyncPulseSource, "source of the sync pulse"},
                            {kAttribute, kSampleTimebaseRate, "rate of the sample timebase"},
                            {kAttribute, kSampleTimebaseDivisor, "divisor of the sample timebase"},
                            {kAttribute, kReferenceTimebaseSource, "source of the reference timebase"},
                            {kAttribute, kReferenceTimebaseRate, "rate of the reference timebase"},
                            {kAttribute, kExportedSampleClockBehavior, "form of the exported sample clock"},
                            {kAttribute, kSyncPulseType, "sync pulse"},
                            {kAttribute, kSyncPulseTimescale, "timescale of the sync pulse"},
                            {kAttribute, kStartTriggerType, "start trigger"},
                            {kAttribute, kReferenceTriggerType, "reference trigger"},
                            {kAttribute, kPauseTriggerType, "pause trigger"},
                            {kAttribute, kArmStartType, "arm-start trigger"},
                            {kAttribute, kStartDelay, "delay after the start trigger"},
                            {kAttribute, kStartDelayUnits, "units of the delay after the start trigger"},
                            {kAttribute, kChannelType, "type of the channel"},
                            {kAttribute, kInputUsage, "what the channel measures"},
                            {kAttribute, kCounterUsage, "what the counter measures"},
                            {kAttribute, kCounterOutputUsage, "what the counter sends"},
                            {kAttribute, kCountDirection, "direction of the count"},
                            {kAttribute, kCountEdge, "edge that is counted"},
                            {kAttribute, kCountResetEdge, "edge that resets the count"},
                            {kAttribute, kCounterTimebaseEdge, "edge of the counter timebase"},
                            {kAttribute, kCounterOutputTimebaseEdge, "edge of the counter timebase"},
                            {kAttribute, kPulseIdleLevel, "level between pulses"},
                            {kAttribute, kPulseOutputTimeUnits, "units of the times of pulses"},
                            {kAttribute, kPulseOutputFrequencyUnits, "units of the frequency of pulses"},
                            {kAttribute, kInputMinimum, "lowest value to measure"},
                            {kAttribute, kInputMaximum, "highest value to measure"},
                            {kAttribute, kInputVoltageUnits, "units of the voltage"},
                            {kAttribute, kTerminalConfiguration, "terminal configuration"},
                            {kAttribute, kCoupling, "coupling"},
                            {kAttribute, kADCTimingMode, "ADC timing mode"},
                            {kAttribute, kAutoZeroMode, "auto-zero mode"},
                            {kAttribute, kInputDelayUnits, "units of the delay of the input"},
                            {kAttribute, kCurrentShuntLocation, "place of the current shunt"},
                            {kAttribute, kBridgeConfiguration, "bridge configuration"},
                            {kAttribute, kBridgeResistance, "resistance of the bridge"},
                            {kAttribute, kExcitationSource, "source of the excitation"},
                            {kAttribute, kExcitationValue, "excitation"},
                            {kAttribute, kExcitationDCorAC, "kind of excitation"},
                            {kAttribute, kSyncUnlockBehavior, "loss of the common time"},
                            {kAttribute, kInputTransferMechanism, "transfer mechanism"},
                            {kAttribute, kCounterTransferMechanism, "transfer mechanism"},
                            {kAttribute, kCounterOutputTransferMechanism, "transfer mechanism"},
                            {kAttribute, kInputWaitMode, "way to wait for samples"},
                            {kAttribute, kOutputWaitMode, "way to wait for room"},
                            {kAttribute, kOverwriteMode, "unread samples in a full buffer"},
                            {kAttribute, kRegenerationMode, "samples that were sent already"},
                            {kAttribute, kWatchdogTimeout, "time-out of the watchdog"},

                            {kValue, kNone, "none"},
                            {kValue, kFinite, "finite"},
                            {kValue, kContinuous, "continuous"},
                            {kValue, kSinglePoint, "single point"},
                            {kValue, kSampleClock, "sample clock"},
                            {kValue, kOnDemand, "on demand"},
                            {kValue, kUnclocked, "unclocked"},
                            {kValue, kChangeDetection, "change detection"},
                            {kValue, kDigitalEdge, "digital edge"},
                            {kValue, kAnalogEdge, "analog edge"},
                            {kValue, kAnalogMultiEdge, "analog edges of several channels"},
                            {kValue, kAnalogWindow, "analog window"},
                            {kValue, kDigitalLevel, "digital level"},
                            {kValue, kAnalogLevel, "analog level"},
                            {kValue, kTime, "time"},
                            {kValue, kHostTimescale, "time of the host"},
                            {kValue, kDeviceTimescale, "time of the device"},
                            {kValue, kPulse, "pulse"},
                            {kValue, kLevel, "level"},
                            {kValue, kRising, "rising"},
                            {kValue, kFalling, "falling"},
                            {kValue, kHigh, "high"},
                            {kValue, kLow, "low"},
                            {kValue, kAboveLevel, "above the level"},
                            {kValue, kBelowLevel, "below the level"},
                            {kValue, kEnteringWindow, "entering the window"},
                            {kValue, kLeavingWindow, "leaving the window"},
                            {kValue, kInsideWindow, "inside the window"},
                            {kValue, kOutsideWindow, "outside the window"},
                            {kValue, kAC, "AC"},
                            {kValue, kDC, "DC"},
                            {kValue, kGround, "ground"},
                            {kValue, kDifferential, "differential"},
                            {kValue, kPseudodifferential, "pseudodifferential"},
                            {kValue, kReferenced, "referenced single-ended"},
                            {kValue, kNonreferenced, "nonreferenced single-ended"},
                            {kValue, kAutomaticADCTimingMode, "automatic"},
                            {kValue, kHighResolution, "high resolution"},
                            {kValue, kReject50Hz, "rejection of 50 Hz"},
                            {kValue, kReject60Hz, "rejection of 60 Hz"},
                            {kValue, kHighSpeed, "high speed"},
                            {kValue, kCustomADCTimingMode, "custom"},
                            {kValue, kEverySample, "at every sample"},
                            {kValue, kOnce, "once"},
                            {kValue, kSamplePeriods, "sample periods"},
                            {kValue, kTicks, "ticks"},
                            {kValue, kSeconds, "seconds"},
                            {kValue, kHertz, "hertz"},
                            {kValue, kVolts, "volts"},
                            {kValue, kAnalogInput, "analog input"},
                            {kValue, kCounterInput, "counter input"},
                            {kValue, kCounterOutput, "counter output"},
                            {kValue, kCountEdges, "edges"},
                            {kValue, kFrequency, "frequency"},
                            {kValue, kPeriod, "period"},
                            {kValue, kPulseWidth, "pulse width"},
                            {kValue, kSemiPeriod, "semi-period"},
                            {kValue, kTwoEdgeSeparation, "time between two edges"},
                            {kValue, kPulseFrequencyInput, "frequency and duty cycle of pulses"},
                            {kValue, kPulseTimeInput, "times of pulses"},
                            {kValue, kPulseTicksInput, "ticks of pulses"},
                            {kValue, kAngularPosition, "angle"},
                            {kValue, kLinearPosition, "position"},
                            {kValue, kPulseOutputFrequency, "pulses by frequency"},
                            {kValue, kPulseOutputTime, "pulses by time"},
                            {kValue, kPulseOutputTicks, "pulses by ticks"},
                            {kValue, kCountUp, "up"},
                            {kValue, kCountDown, "down"},
                            {kValue, kCountByTerminal, "by a terminal"},
                            {kValue, kVoltage, "voltage"},
                            {kValue, kCurrent, "current"},
                            {kValue, kVoltageWithExcitation, "voltage with excitation"},
                            {kValue, kResistance, "resistance"},
                            {kValue, kThermocouple, "thermocouple"},
                            {kValue, kRTD, "resistance thermometer"},
                            {kValue, kThermistor, "thermistor"},
                            {kValue, kStrainGage, "strain gauge"},
                            {kValue, kBridge, "bridge"},
                            {kValue, kForceBridge, "force by a bridge"},
                            {kValue, kPressureBridge, "pressure by a bridge"},
                            {kValue, kTorqueBridge, "torque by a bridge"},
                            {kValue, kFullBridge, "full bridge"},
                            {kValue, kHalfBridge, "half bridge"},
                            {kValue, kQuarterBridge, "quarter bridge"},
                            {kValue, kInternal, "internal"},
                            {kValue, kExternal, "external"},
                            {kValue, kMonitorSync, "reported"},
                            {kValue, kIgnoreSync, "ignored"},
                            {kValue, kNetworkDMA, "DMA over the network"},
                            {kValue, kDMA, "DMA"},
                            {kValue, kInterrupts, "interrupts"},
                            {kValue, kPolled, "polling"},
                            {kValue, kWaitForInterrupt, "for an interrupt"},
                            {kValue, kWaitByPolling, "by polling"},
                            {kValue, kWaitByYielding, "by yielding"},
                            {kValue, kWaitWithTime, "by sleeping"},
                            {kValue, kOverwrite, "overwritten"},
                            {kValue, kDoNotOverwrite, "kept"},
                            {kValue, kRegenerate, "sent again"},
                            {kValue, kDoNotRegenerate, "not sent again"}};

// Goes through the table from the front and needs both kind and number to match. For kValue and
// kRising it gives "rising"; the same number asked for as kAttribute would not find that entry.
const char* findName(tKind kind, u32 number) {  // null: the host has none
  const auto* found = std::ranges::find_if(kNames, [&](const tName& name) { return name.kind == kind && name.number == number; });
  // Null, not an empty text, tells the callers to use their own fallback: a numbered label in
  // explainError, the second table or the base class in the translator.
  return found == std::end(kNames) ? nullptr : found->text;
}

// What triggers and clocks have in common: "edge of the start trigger". 0: this one lacks it.
constexpr const char* kSignals[] = {"start trigger", "reference trigger", "pause trigger", "arm-start trigger", "sample clock", "sample timebase"};
// One row of the table below: a property and the attribute that holds it for each signal. Together
// they save an entry in kNames for every pair of the two.
struct tSignalSetting {
  const char* text;
  // The position is the meaning: ids[i] belongs to kSignals[i], so a new signal must go to the end
  // of kSignals, or all rows have to move with it. A row with fewer IDs is filled up with 0 by the
  // language.
  tAttributeID ids[std::size(kSignals)];
};
// A gap in the middle needs a written 0, as for the pause trigger in the row "edge"; without it,
// kArmStartEdge would slide into the third place and be called the edge of the pause trigger. Gaps
// at the end can be left out. Several rows may have the same text, because a trigger has separate
// attributes for its digital, analog and window forms, and one row has room for only one ID per
// signal.
constexpr tSignalSetting kSignalSettings[] = {
    {"source", {kStartTriggerSource, kReferenceTriggerSource, kPauseTriggerSource, kArmStartSource, kSampleClockSource, kSampleTimebaseSource}},
    {"source", {kStartAnalogSource, kReferenceAnalogSource, kPauseAnalogSource}},
    {"source", {kStartWindowSource, kReferenceWindowSource, kPauseWindowSource}},
    {"sources", {kStartMultiEdgeSources, kReferenceMultiEdgeSources}},
    {"edge", {kStartTriggerEdge, kReferenceTriggerEdge, 0, kArmStartEdge, kSampleClockEdge, kSampleTimebaseEdge}},
    {"slope", {kStartAnalogSlope, kReferenceAnalogSlope}},
    {"slopes", {kStartMultiEdgeSlopes, kReferenceMultiEdgeSlopes}},
    {"condition", {kStartWindowCondition, kReferenceWindowCondition, kPauseWindowCondition}},
    {"condition", {0, 0, kPauseAnalogCondition}},
    {"level", {kStartAnalogLevel, kReferenceAnalogLevel, kPauseAnalogLevel}},
    {"level", {0, 0, kPauseTriggerLevel}},
    {"levels", {kStartMultiEdgeLevels, kReferenceMultiEdgeLevels}},
    {"hysteresis", {kStartAnalogHysteresis, kReferenceAnalogHysteresis, kPauseAnalogHysteresis}},
    {"hystereses", {kStartMultiEdgeHystereses, kReferenceMultiEdgeHystereses}},
    {"lower limit", {kStartWindowBottom, kReferenceWindowBottom, kPauseWindowBottom}},
    {"upper limit", {kStartWindowTop, kReferenceWindowTop, kPauseWindowTop}},
    {"coupling", {kStartAnalogCoupling, kReferenceAnalogCoupling, kPauseAnalogCoupling}},
    {"coupling", {kStartWindowCoupling, kReferenceWindowCoupling, kPauseWindowCoupling}},
    {"couplings", {kStartMultiEdgeCouplings, kReferenceMultiEdgeCouplings}},
    {"time", {kStartTriggerTime, 0, 0, kArmStartTime}},
    {"timescale", {kStartTriggerTimescale, 0, 0, kArmStartTimescale}},
    {"destinations", {kStartTriggerExports, kReferenceTriggerExports, kPauseTriggerExports, 0, kSampleClockExports, kSampleTimebaseExports}},
    {"filter",
     {kStartTriggerFilter.enable, kReferenceTriggerFilter.enable, kPauseTriggerFilter.enable, kArmStartFilter.enable, kSampleClockFilter.enable}},
    {"shortest pulse",
     {kStartTriggerFilter.minimumPulseWidth, kReferenceTriggerFilter.minimumPulseWidth, kPauseTriggerFilter.minimumPulseWidth,
      kArmStartFilter.minimumPulseWidth, kSampleClockFilter.minimumPulseWidth}},
    {"timescale of the timestamp",
     {kStartTriggerTimestampTimescale, kReferenceTriggerTimestampTimescale, 0, kArmStartTimestampTimescale, kSampleClockTimestampTimescale}},
    {"timestamp", {kStartTriggerTimestampEnable, kReferenceTriggerTimestampEnable, 0, kArmStartTimestampEnable, kSampleClockTimestampEnable}}};

// Searches row by row and builds the phrase from the row's text and the column's signal.
// kReferenceTriggerEdge stands second in the row "edge", so it gives "edge of the reference
// trigger".
tWString describeSignalSetting(u32 id) {  // "": no such
  // The test for 0 inside keeps the gaps from matching. Without it, an ID of 0 would be found in
  // the fourth place of the second row, which has just three IDs, and come out as "source of the
  // arm-start trigger".
  for (const tSignalSetting& setting : kSignalSettings)
    for (std::size_t signal = 0; signal < std::size(kSignals); ++signal)
      if (id != 0 && setting.ids[signal] == id) return formatWide("%s of the %s", setting.text, kSignals[signal]);
  return {};
}

// Writes values as the user knows them.
class tUserTranslator : public tPlainTranslator {
 public:
  using tPlainTranslator::format;
  // Writes the name of a device in place of its GUID. The using declaration above is needed: this
  // override would otherwise hide the other format overloads of the base class, and the name is
  // written by one of them.
  void format(const nKVVUX100::tGUID& device, tWString& text, i32& status) override {
    // A device that cannot be found is no error for the caller: it is noted here and leads to the
    // fallback, while the caller's status stays free of it.
    tStatus2 own;
    nKVWAJ120::tDeviceIdentifier identifier;
    // The GUID must be in the identifier before the query, which looks the device up by it and
    // completes the same object.
    identifier.setDeviceGUID(device, own);
    nKVWAJ120::tDeviceIdentifierManager::queryDeviceIdentifierByDeviceGUID(identifier, own);
    // If the lookup fails, for example because the device is no longer known, the base class
    // writes the GUID itself, so the line is not left without a value.
    own.isFatal() ? tPlainTranslator::format(device, text, status) : format(identifier.getDeviceName(own), text, status);
  }
  // Tries the single names first, then the settings that signals share. kStartTriggerType is found
  // in kNames as "start trigger"; kStartTriggerEdge is not there and becomes "edge of the start
  // trigger".
  void formatProperty(u32 id, tWString& text, i32& status) override {
    const char* name = findName(kAttribute, id);
    const tWString found = name ? toWide(name) : describeSignalSetting(id);
    // Appends, as explainError has already put the label into text. The cast to void gives both
    // branches of the conditional the same type.
    found.empty() ? tPlainTranslator::formatProperty(id, text, status) : void(text += found);
  }
  // The lookup does without the attribute's ID, which only the base class gets. So kRising reads
  // "rising" for a trigger as well as for a clock.
  void formatEnumValue(u32 id, i32 value, tWString& text, i32& status) override {
    const char* name = findName(kValue, static_cast<u32>(value));
    name ? void(text += toWide(name)) : tPlainTranslator::formatEnumValue(id, value, text, status);
  }
};
}

// When tRange refuses a value for a continuous range, the text has five lines: the error, then
// "Setting", "You asked for", "At least" and "At most", each with its value. An error from
// refuseAttribute has two, the second with "Setting".
tNString explainError(const tStatus2& status) {
  tWString text = formatWide("Error %d: %s\n", status.getCode(), getStatusText(status.getCode()));
  // Can be null for a status that has just a code. The loop tests for this, and the text then ends
  // after its first line.
  const tStatus2Description* report = status.getDescription();
  tUserTranslator translator;
  // Takes the errors of writing the items. It is not looked at afterwards, as a text with a gap
  // still tells the user more than none.
  i32 own = 0;
  // i counts the headings and empty lines, too, so item and usage have to be read with the same i.
  for (u32 i = 0; report && i < report->getReportItemCount(); ++i) {
    const iReportable* item = report->getReportItem(i);
    if (!item) continue;  // headings and empty lines only part the items
    const u32 usage = report->getReportItemUsage(i);
    // A usage without an entry is shown by its number, such as "Item 12", so that no value stands
    // without a label.
    const char* name = findName(kItem, usage);
    // Fills the label up to 14 characters: "Device" gets 8 spaces, and one more parts it from the
    // value, so values begin below each other after 17 characters. A longer label is not cut but
    // moves its value to the right. The narrow temporary lives until the end of the whole
    // statement, so the pointer from c_str() is still good when formatWide reads it.
    text += formatWide("  %-14s ", name ? name : toNarrow(formatWide("Item %u", usage)).c_str());
    // The item knows the type of its values and calls the matching function of the translator,
    // which is how the overrides above come into play. It adds to the line that the label began.
    item->toString(translator, text, own);
    text += u"\n";
  }
  // Narrowed once at the end, as the translator and the items all write wide text.
  return toNarrow(text);
}
}
