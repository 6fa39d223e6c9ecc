#pragma once
#include "channelRecords.h"

namespace nKVHARLEK_1_0 {
// Inputs of a multiplexer that are no terminals: ground, the sensor for the temperature of the board, the first cold-junction sensor.
inline constexpr u32 kAnalogGroundCode = 257, kBoardSensorCode = 264, kFirstSensorCode = 274;

struct tLimits {
  f64 minimum = 0, maximum = 0;
};
struct tTickLimits {
  u32 minimum = 0, maximum = kAllOnes;
};
struct tTriggerSupport {
  bool start = false, reference = false, pause = false;
};

// Excitation
enum class tExcitationOrigin : u32 { kUnset, kInternal, kExternal, kNone };
struct tExcitationRecord {
  tExcitationOrigin origin = tExcitationOrigin::kUnset;
  tScaledDecimal value;  // its quantity tells voltage from current
  i32 coupling = kDC;
};
inline constexpr tExcitationRecord kUnsetExcitation{}, kNoExcitation{tExcitationOrigin::kNone};
struct tExcitationExclusion {  // some channels lack an excitation
  enum tKey : u32 { kPositiveInput, kNegativeInput, kUsage } kind;
  const tExcitationRecord* excitation;
  u32 key;
};
struct tExcitationTable {
  const tExcitationRecord *current = nullptr, *voltage = nullptr;                // typical ones; unset: the module has none of the kind
  const tExcitationRecord *maximumCurrent = nullptr, *maximumVoltage = nullptr;  // unset: the largest that a channel may have
  const tExcitationRecord* defaultCurrent = nullptr;
  std::span<const tExcitationRecord* const> excitations;
  std::span<const tExcitationExclusion> exclusions;
  bool isPerChannel = false;
};

// Input ranges
struct tRangeConstraint {  // takes a range from the channels that have all its keys, or leaves them no other; keys that are not set fit any channel
  const tScaledDecimalRange* range = nullptr;
  bool leavesNoOther = false;
  u32 positiveInput = kAllOnes, negativeInput = kAllOnes;
  tWiring wiring = tWiring::kNone;
  tUsage usage = tUsage::kNone;
  tBridge bridge = tBridge::kNone;
  const tExcitationRecord* excitation = nullptr;
  const char16_t* internalChannel = nullptr;
  u32 auxiliaryKey = kAllOnes;
};
struct tInputRangeTable {
  std::span<const tScaledDecimalRange* const> ranges;
  std::span<const tRangeConstraint> constraints;
};

// Front end
struct tInputLimits : tLimits {                // of what the converter can measure
  const tScaledDecimalRange* range = nullptr;  // for which the module is calibrated
};
// What a product can measure as a current; the limits are in A.
struct tCurrentRecord : tInputLimits {
  f64 scale = 0;  // range units to A
  bool isMeasuredAsVoltage = false;
};
// What a product can measure as a resistance, and by which wirings; the limits are in Ohm.
struct tResistanceRecord : tInputLimits {
  u32 resistanceWirings = 0;  // bit n: kResistanceConfiguration n
  u32 rtdWirings = 0;         // the same, of resistance thermometers
};
// What a product can measure on a bridge; the limits are in V/V.
struct tBridgeRecord : tInputLimits {
  bool measuresQuarterBridgeResistance = false;
};
struct tInternalChannel {
  const char16_t* name;
  u32 positiveInput = kAllOnes, negativeInput = kAllOnes;  // both all ones: the channel's own
};
struct tFrontEndRecord {
  i32 kind = 0;                     // 4, 13: three-wire channels have excitation pins of their own
  bool isMultiplexed = false;       // one converter for all channels
  u32 scanListSize = 0;             // channels
  u32 differentialInputOffset = 8;  // from the positive to the negative input
  tInputLimits voltage;             // V
  const tCurrentRecord* current = nullptr;
  const tResistanceRecord* resistance = nullptr;
  const tBridgeRecord* bridge = nullptr;
  const tExcitationTable* excitation = nullptr;
  const tInputRangeTable* ranges = nullptr;
  std::span<const tInternalChannel> internalChannels;
  std::span<const f64> filterCutoffs;  // Hz
  f64 scanFilterRate = 0;              // Hz; its period delays filtered scans
  bool hasCommonFilter = false;        // all channels filter, or none
  i32 autoZeroCount = 0;               // 0: no auto-zero
};
}

// Names that calibration and the host's reports know.
namespace nKVOVRLP100 {
struct tDiscreteSampleRateCaps {  // the delay of a filter, in s
  struct tIncrement {
    i32 id;
    f64 increment;
  };
  struct tPairIncrement {
    u32 id;
    f64 increment, flaggedIncrement;
  };
  struct tEntry {
    const tScaledDecimalRange* range;
    f64 base;
    std::span<const tIncrement> increments;
    std::span<const tPairIncrement> pairIncrements;
  };
  std::span<const tEntry> entries;

  // Base of the range, and what the IDs add to it; the second increment of a pair only with the flag.
  static f64 lookupRate(const tDiscreteSampleRateCaps* caps, const tScaledDecimalRange& range, i32 id, u32 pairID, bool flag, tStatus2& status);
};
}

namespace nKVHARLEK_1_0 {
// Conversion
// What kADCTimingMode means to a module. The codes 6 and 7 are custom modes.
enum tADCTimingCode : u32 { kNoTimingCode, kAutomaticCode, kReject50HzCode, kReject60HzCode, kHighSpeedCode, kHighResolutionCode };
struct tConversionMode {
  u32 code = 0;   // tADCTimingCode
  u32 step = 0;   // ticks of a conversion; the oversampling factor where a reference clock times it
  u32 delay = 0;  // ticks until the sample is there
  f64 rate = 0;   // Hz, highest rate or filter cutoff; 0: none
};
struct tConversionModes {
  u32 defaultCode = 0;
  std::span<const tConversionMode> modes;
  u32 filterCount = 0;  // not 0: the mode also depends on rate and filter
};
struct tFilterRecord {  // of an oversampling factor
  f64 maximumRate = 0;  // Hz
  f64 sampleDelay = 0;  // sample periods
  const nKVOVRLP100::tDiscreteSampleRateCaps* delays = nullptr;
  f64 parityDelays[3] = {};  // ticks, for divisor 1, even and odd ones
  f64 divisorDelay = 0;
};
struct tOversamplingRecord {
  u32 factor = 0;
  f64 sampleDelay = 0;                     // of the converter, in sample periods
  f64 tickDelay = 0;                       // ticks on top of that
  f64 startDelay = 0;                      // ticks for each unit of the divisor
  std::span<const tFilterRecord> filters;  // ascending rates
};
struct tOversamplingTable {
  std::span<const tOversamplingRecord> records;  // ascending factors
  u32 divisorCount = 0;                          // divisors from 1
  std::span<const u32> divisors;                 // ascending; in place of the count
};
struct tChannelDelay {
  const char16_t* channel;
  u32 ticks;
};
struct tConverterRecord {
  u32 resolution = 0;   // bits
  u32 sampleWidth = 0;  // bytes; 0: by the resolution
  bool isLeftJustified = false, isOffsetCoded = false;
  u32 singleChannelTicks = 0;      // of a conversion in a scan with one channel
  u32 multiChannelTicks = 0;       // of a conversion in a scan with more
  std::span<const u32> scanTicks;  // of scans with 1, 2 and more channels
  u32 delayTicks = 0;              // from the convert pulse to the sample
  u32 settlingTicks = 0;           // the least delay behind a multiplexer
  u32 scanOverheadTicks = 0;
  u32 sensorTicks = 0;  // added to a conversion when the scan has temperature sensors
  const tConversionModes* modes = nullptr;
  std::span<const tChannelDelay> channelDelays;
};

// Timing
enum class tTimerSource : u32 { kSlotTimer = 1, kSoftware, kSampleClock };
struct tInputTimingRecord {
  tTickLimits sampleClockDivisor{1, kAllOnes};  // with oversampling: factor times divisor
  tTickLimits convertDivisor{1, kAllOnes};
  u32 defaultConvertDivisor = 1;
  tTickLimits convertDelay;
  u32 firstConvertTicks = 0;  // from the sample clock to the first conversion, in ticks of the base timebase
  tTickLimits startDelay;
  u32 defaultStartDelay = 0;
  u32 minimumSamples = 0;            // per channel of a finite task
  u32 maximumSamples = kAllOnes;     // the same
  u32 maximumPretriggerSamples = 0;  // on top of the maximum
  tTimerSource timerSource = tTimerSource::kSlotTimer;
  bool isAutomaticTimingOff = false;                 // unless the user wants it
  u32 automaticTimingDivisor = 1;                    // the timebase over this is its highest rate
  const tOversamplingTable* oversampling = nullptr;  // delta-sigma modules
};
struct tRetriggerRecord {  // the module's memory for one record after the other
  u32 memorySize = 0;      // 32-bit words
  u32 minimumSamples = 0;  // per channel
  u32 maximumTriggerCount = 0;
};
struct tScanDividerRecord {  // of a module that divides the chassis's scan period itself
  u32 conversionClocks = 0, gapClocks = 0;
  tTickLimits divider;
  f64 clockRate = 0;  // Hz
};
struct tAnalogTriggerRecord {
  u32 resolution = 0;           // bits of the comparator's codes
  f64 maximumHysteresis = 0;    // V
  f64 automaticHysteresis = 0;  // factor; 0: none
  tLimits internalRange;        // of the internal channels
  std::span<const char* const> internalChannels;
  bool hasAsymmetricRange = false;
  bool supportsACCoupling = false;
  bool supportsSourceLists = false;    // multi-edge
  bool hasChannelComparators = false;  // no trigger settings of the module then
  bool isInverted = false;
  const char* supervisor = "";
  u32 kind = 0;  // 22: only together with modules of the same kind
};

// Transfer
struct tInputBufferRecord {
  u32 size = 0;       // bytes
  u32 entrySize = 0;  // bytes
};
struct tInputTransferRecord {
  bool hasDMA = false, hasInterrupts = false, hasPolling = false;
  u32 dmaChannelCount = 0;
  bool hasTransfer8972 = false;  // kInputTransfer8972
};

// Modules that need rules which no table can hold. Those that are not of the family are named by such a rule.
enum tInputModel : i32 {
  kNoModel = 0,  // a chassis
  kModelWithFixedSettling = 2,
  kModelThatNeedsAC = 3,  // while it feeds a sensor with current; so do 13, 18 and 21
  kModelWithSupplyPins = 4,
  kModelWithSensorPerInput = 6,  // cold-junction sensors, which are slow
  kModelWithSensePins = 7,
  kModelWithSlowChannels = 8,      // and with a set of constants for each ADC timing mode
  kModelWithFrontEndSetting = 12,  // in all else like 8
  kModelWithStatus10761 = 13,
  kModelLimitedByAlternativeRate = 18,  // has that status too
  kModelTimedByStep = 20,
  kOtherModelThatNeedsAC = 21,
  kP4410Model = 23,
  kP4420Model = 24,
  kP4450Model = 25
};
constexpr bool hasSlowChannels(i32 model) { return model == kModelWithSlowChannels || model == kModelWithFrontEndSetting; }

// The analog input of a module or chassis, for its experts and its driver client. A null record: the product has nothing of the kind.
struct tInputRecord {
  u32 channelCount = 0;
  i32 model = kNoModel;  // tInputModel
  const tConverterRecord* converter = nullptr;
  const tFrontEndRecord* frontEnd = nullptr;
  const tInputTimingRecord* timing = nullptr;
  const tInputBufferRecord* buffer = nullptr;
  const tInputTransferRecord* transfer = nullptr;
  const tAnalogTriggerRecord* analogTrigger = nullptr;
  const tRetriggerRecord* retrigger = nullptr;
  const tScanDividerRecord* scanDivider = nullptr;
  f64 triggerWindowRate = 1.0;  // Hz, in which the module counts trigger windows
  tTriggerSupport triggers;
  bool isSlow = false;  // on a faster chassis its samples repeat
  bool supportsSinglePoint = false;
  bool supportsEndpoints = false;    // kPhysicalChannel may name the channel behind
  bool hasConverterProgram = false;  // the module's program drives the converter
  const char *converterSupervisor = "", *frontEndSupervisor = "", *subsystemSupervisor = "", *timingControllerSupervisor = "";
  const char* timingExpert = "";
  const char* selfTest = "";
};
}
