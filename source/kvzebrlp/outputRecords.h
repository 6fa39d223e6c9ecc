#pragma once
#include "inputRecords.h"

namespace nKVHARLEK_1_0 {
// Analog output. No product of the family has any of these records.
struct tOutputDeltaSigmaRecord {
  u32 oversampling = 0;                // factor
  f64 sampleDelay = 0;                 // sample periods
  f64 tickDelay = 0;                   // ticks
  f64 channelSampleDelay = 0;          // sample periods
  f64 channelDelay = 0;                // s
  u32 divisorCount = 0;                // divisors from 1
  std::span<const u32> divisors;       // in place of the count
  f64 minimumRate = 0;                 // Hz
  const u32* configuration = nullptr;  // for the module's memory
  u32 actionBit = 0, memoryAddress = 0;
};
// The analog output of a module or chassis, for its experts and its driver client.
struct tOutputRecord {
  u32 channelCount = 0;
  u32 resolution = 0;       // bits: 16 or 24
  u32 coefficientSize = 0;  // bytes, in the EEPROM
  bool hasAdditionalConstant = false;

  // Ranges, in V
  bool isUnipolar = false, isBipolar = false;
  tLimits unipolar, bipolar;  // around the offset
  tLimits internal;           // of values, with an internal reference
  tLimits external;           // of values, with an external reference
  tLimits externalOffset;
  std::span<const f64> references, offsets;  // internal ones, in the order in which they are tried
  std::span<const char*const> referenceTerminals, offsetTerminals;
  bool hasExternalReference = false;
  u32 topCodeMode = 0;                    // 1: the range ends one step below its maximum
  const tLimits* fixedRange = nullptr;    // of the converter, whatever the reference
  const tLimits* currentRange = nullptr;  // A

  // Timing
  const tOutputDeltaSigmaRecord* deltaSigma = nullptr;  // only these modules have an idle behavior
  u32 clockDivisor = 0;                                 // for the highest rate of all channels; 0: no sample clock
  tTickLimits sampleClockDivisor{0, 0};                 // 0: not told
  const f64* minimumRate = nullptr;                     // Hz; null: by the divisors
  tTickLimits startDelay;
  u32 startDelayDivisor = 0;  // the fewest ticks that a timebase is chosen to give a start delay
  u32 minimumSamples = 0, blockSize = 0, maximumBlockCount = 0;
  bool canChangeRate = false;  // while the task runs
  bool supportsSinglePoint = false;
  tTriggerSupport triggers;

  // Transfer
  u32 fifoSize = 0;                  // samples
  u32 transferBlockSize = 0;         // samples
  u32 regenerationChannelLimit = 0;  // of onboard regeneration
  bool supportsOnboardRegeneration = false;
  bool hasDMA = false, prefersNetworkDMA = false;

  bool refusesChannels = false;
  bool hasChannelStatus = false, hasStatus12475 = false;
  u32 settlingTime = 0;  // ms, at bring-up
  const char *converterSupervisor = "", *timingControllerSupervisor = "", *scanListSupervisor = "", *transferSupervisor = "";
  const char *immediateSupervisor = "", *immediateFactory = "", *watchdogSupervisor = "";
  const char *timingExpert = "", *runtimeManager = "";
};

// Counters of a module
struct tCounterRecord {
  u32 counterCount = 0;  // 0: counters of the chassis count the module's lines
  u32 resolution = 0;    // bits
  u32 sampleWidth = 0;   // bytes
  f64 timebaseRate = 0;  // Hz
  u32 sampleClockDivisor = 0;
  std::span<const char* const> terminals[4];  // of counters on lines: each by channel
  const char *counterSupervisor = "", *subsystemSupervisor = "", *timingControllerSupervisor = "", *timingExpert = "";
};

// Digital lines
enum class tPortKind : u32 { kChassis, kSlot, kParallel, kSerial, kOther };  // of a chassis its own and that of a slot
enum class tPortDirection : u32 { kInput, kOutput, kBoth };
struct tPortRecord {
  const char* supervisor = "";  // of immediate reads and writes
  tPortKind kind = tPortKind::kParallel;
  tPortDirection direction = tPortDirection::kBoth;
  u32 lineCount = 0;
  u32 firstLine = 0;          // among all lines of the module
  u32 width = 0;              // bits
  bool isClocked = false;     // its lines can follow a sample clock
  bool isAccessible = false;  // channels can have its lines without a memory mapping
  u32 driveKind = 0;          // 3: a watchdog can take over the lines, if they are the eight of a parallel module
};
struct tLineFilterRecord {
  u32 kind = 0;  // 1: the module tells which channels it filters
  bool isPerLine = false;
};
// The digital lines of a module or chassis, for its experts and its driver client.
struct tDigitalRecord {
  std::span<const tPortRecord> ports;  // by number
  const tLineFilterRecord* filter = nullptr;
  f64 maximumInputRate = -1;     // Hz; negative: no limit
  f64 maximumOutputRate = -1;    // the same
  f64 maximumExternalRate = -1;  // the same, with a clock from outside
  tTriggerSupport inputTriggers, outputTriggers;
  bool supportsSinglePoint = false;
  bool hasSampleClockFilter = false;
  bool hasSegmentChannels = false;  // in the product's channel table, not the processor's record
  u32 inputBufferSize = 0;          // samples
  u32 outputBufferSize = 0;         // samples
  u32 sampleWidth = 0;              // bytes
  const char *inputTransferSupervisor = "", *outputTransferSupervisor = "";
};
}
