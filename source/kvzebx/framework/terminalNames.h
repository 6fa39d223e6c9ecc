#pragma once
#include "kvgufu/text.h"

// Names of terminals, as all experts and the host write them. Routes accept them in any letter case.
namespace nKVHARLEK_1_0 {
namespace nTerminals {
using tName = std::u16string_view;

// Timebases and reference clocks
inline constexpr tName k100kHzTimebase = u"100kHzTimebase", k20MHzTimebase = u"20MHzTimebase", k80MHzTimebase = u"80MHzTimebase";
inline constexpr tName k100MHzTimebase = u"100MHzTimebase", k10MHzRefClock = u"10MHzRefClock", k20MHzRefClock = u"20MHzRefClock";
inline constexpr tName kMasterTimebase = u"MasterTimebase", kMasterTimebaseDiv200 = u"MasterTimebaseDiv200", kRefClock = u"RefClock";
inline constexpr tName kRefClockRate = u"RefClockRate", kPXIClk10 = u"PXI_Clk10", kSharedSampleClockTimebase = u"SharedSampleClockTimebase";
// Timebases of modules whose converters oversample; the suffix means a terminal's twin for such fast signals
inline constexpr tName k10MHzTimebase = u"10MHzTimebase", k10_24MHzTimebase = u"10.24MHzTimebase", k12_288MHzTimebase = u"12.288MHzTimebase";
inline constexpr tName k12_8MHzTimebase = u"12.8MHzTimebase", k13_1072MHzTimebase = u"13.1072MHzTimebase", kFastSuffix = u"HF";

// In place of a terminal; "-" stands in errors for a value that nobody knows
inline constexpr tName kOnboardClock = u"OnboardClock", kSoftware = u"Software", kHigh = u"High", kLow = u"Low", kNone = u"None", kUnknown = u"-";

// Lines and events
inline constexpr tName kPort0Line3 = u"port0line3", kPort1Line3 = u"port1line3", kPort2Line3 = u"port2line3", kPFI7 = u"PFI7";
inline constexpr tName kAPFI0 = u"APFI0", kAPFI1 = u"APFI1", kFrequencyOutput = u"FrequencyOutput", kAIHoldComplete = u"AIHoldComplete";
inline constexpr tName kAnalogComparisonEvent = u"AnalogComparisonEvent", kChangeDetectionEvent = u"ChangeDetectionEvent";
inline constexpr tName kSyncPulse = u"SyncPulse", kTimeTrigger = u"TimeTrigger", kTimestamp = u"Timestamp";
// The runtime puts a number in place of "?"
inline constexpr tName kAnySyncPulse = u"SyncPulse?", kAnyTimeTrigger = u"TimeTrigger?", kAnyTimestamp = u"Timestamp?";

// Signals of subsystems; those of timing engines stand below
inline constexpr tName kAIConvertClock = u"ai/ConvertClock", kAIConvertClockTimebase = u"ai/ConvertClockTimebase", kAIReadClock = u"ai/ReadClock";
inline constexpr tName kAIReadClockTimebase = u"ai/ReadClockTimebase", kAIHoldCompleteEvent = u"ai/HoldCompleteEvent";
inline constexpr tName kAISafeStartTrigger = u"ai/SafeStartTrigger";
inline constexpr tName kAOSampleClock = u"ao/SampleClock", kAOSampleClockTimebase = u"ao/SampleClockTimebase", kAOStartTrigger = u"ao/StartTrigger";
inline constexpr tName kAOSampleClockTimebaseHF = u"ao/SampleClockTimebaseHF", kAOPauseTrigger = u"ao/PauseTrigger";
inline constexpr tName kCISampleClock = u"ci/SampleClock", kCIArmStartTrigger = u"ci/armStartTrigger";
inline constexpr tName kDISampleClock = u"di/SampleClock", kDISampleClockTimebase = u"di/SampleClockTimebase", kDIStartTrigger = u"di/StartTrigger";
inline constexpr tName kDIReferenceTrigger = u"di/ReferenceTrigger", kDIPauseTrigger = u"di/PauseTrigger";
inline constexpr tName kDOSampleClock = u"do/SampleClock", kDOSampleClockTimebase = u"do/SampleClockTimebase", kDOStartTrigger = u"do/StartTrigger";
inline constexpr tName kDOPauseTrigger = u"do/PauseTrigger";

// Internal channels and terminals
inline constexpr tName kExternalChannel = u"_external_channel", kColdJunction = u"_cjtemp", kCounterStatus = u"_ctrStatus";
inline constexpr tName kGround = u"_aignd_vs_aignd", kGround0 = u"_aignd_vs_aignd0", kGround1 = u"_aignd_vs_aignd1";
inline constexpr tName kReferenceToGround = u"_calref_vs_aignd", kSourceToGround = u"_calSrcHi_vs_aignd", kGroundToSource = u"_aignd_vs_calSrcHi";
inline constexpr tName kReferenceToSource = u"_calref_vs_calSrcHi", kSourceToSource = u"_calSrcHi_vs_calSrcHi";
inline constexpr tName kPositiveToSource = u"_aipos_vs_calSrcHi", kNegativeToSource = u"_aineg_vs_calSrcHi";
inline constexpr tName kPXITrigger0 = u"_ploqPxiTrig0", kPXITrigger1 = u"_ploqPxiTrig1";
}

// Signals of the timing engines 0 and 1, of the one for analog inputs, and of one that the runtime chooses.
inline constexpr std::u16string_view kTimingEngineNames[] = {u"te0", u"te1", u"ai", u"?"};
// clang-format off
inline constexpr std::u16string_view kTimingEngineSignalTerminals[][std::size(kTimingEngineNames)] = {
    {u"te0/SampleClock", u"te1/SampleClock", u"ai/SampleClock", u"?/SampleClock"},
    {u"te0/SampleClockTimebase", u"te1/SampleClockTimebase", u"ai/SampleClockTimebase", u"?/SampleClockTimebase"},
    {u"te0/SampleClockTimebaseHF", u"te1/SampleClockTimebaseHF", u"ai/SampleClockTimebaseHF", u"?/SampleClockTimebaseHF"},
    {u"te0/StartTrigger", u"te1/StartTrigger", u"ai/StartTrigger", u"?/StartTrigger"},
    {u"te0/PauseTrigger", u"te1/PauseTrigger", u"ai/PauseTrigger", u"?/PauseTrigger"},
    {u"te0/ReferenceTrigger", u"te1/ReferenceTrigger", u"ai/ReferenceTrigger", u"?/ReferenceTrigger"},
    {u"te0/SampleEnd", u"te1/SampleEnd", u"ai/SampleEnd", u"?/SampleEnd"},
    {u"te0/SampleStop", u"te1/SampleStop", u"ai/SampleStop", u"?/SampleStop"},
    {u"te0/SamplePulse", u"te1/SamplePulse", u"ai/SamplePulse", u"?/SamplePulse"},
    {u"te0/SampleStart", u"te1/SampleStart", u"ai/SampleStart", u"?/SampleStart"},
    {u"te0/ScanInProgress", u"te1/ScanInProgress", u"ai/ScanInProgress", u"?/ScanInProgress"}};
// clang-format on

inline constexpr std::u16string_view kSyncPulseTerminals[] = {u"SyncPulse0", u"SyncPulse1"};
inline constexpr std::u16string_view kTimeTriggerTerminals[] = {u"TimeTrigger0", u"TimeTrigger1", u"TimeTrigger2", u"TimeTrigger3",
                                                                u"TimeTrigger4", u"TimeTrigger5", u"TimeTrigger6", u"TimeTrigger7"};
inline constexpr std::u16string_view kTimestampTerminals[] = {u"Timestamp0", u"Timestamp1", u"Timestamp2", u"Timestamp3"};

// Groups of terminals that a filtered route may pass; "" for any way
inline constexpr char kFilterableInternalTriggerGroup[] = "FilterableInternalTrigger", kNoPassthroughGroup[] = "";
inline constexpr const char* kSegmentFilterableInternalTriggerGroups[] = {"Segment1FilterableInternalTrigger", "Segment2FilterableInternalTrigger"};
inline constexpr char kFilterableUserTerminalGroup[] = "FilterableUserTerminal";

// Where the timing hardware has two segments, each has its own terminals with one of these words,
inline constexpr std::u16string_view kSegmentedTerminalKeywords[] = {
    u"ReferenceTrigger", u"SampleClock",    u"SampleClockTimebase", u"SampleStart",  u"SampleEnd",
    u"SamplePulse",      u"ScanInProgress", u"StartTrigger",        u"PauseTrigger", u"Export_PFI",
    u"Import_PFIVOKP",   u"WEKP",           u"InternalTrigger",     u"CustomFilter", u"Slot",
    u"SyncPulse",        u"SampleStop",     u"ChangeDetectionEvent"};
// and a task that spans both needs these in either.
inline constexpr std::u16string_view kCrossSegmentSignalKeywords[] = {u"SyncPulse", u"SampleClock", u"PauseTrigger", u"ReferenceTrigger",
                                                                      u"StartTrigger"};

inline bool containsTerminalWord(std::u16string_view name, std::u16string_view word) {  // in any letter case
  return findCaseInsensitiveW(name.data(), name.size(), 0, word.data(), word.size()) >= 0;
}

inline bool namesOnboardClock(const tCIWString& source) { return source.empty() || source == nTerminals::kOnboardClock; }
}
