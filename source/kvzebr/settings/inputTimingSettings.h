#pragma once
#include "errorCodes.h"
#include "settingsRecords.h"

namespace nKVOVR100 {
struct tAnalogComparatorRecord {  // of one channel in a trigger on several edges
  static auto fields(auto& r) { return tieFields(r.multiplexerSelect, r.hysteresisCode, r.levelCode, r.slope, r.reserved); }
  u32 multiplexerSelect = 0, hysteresisCode = 0, levelCode = 0;
  i32 slope = nKVRVTA100::kRising, reserved = 0;
};

enum tSignalMode : i32 { kNoSignalMode, kSampleClockMode, kSampleCompleteMode };  // by kSignalKind

struct tTimingControllerRecord {  // clocks, triggers and counts of an input task; ticks are those of the device's base clock
  static auto fields(auto& r) {
    return tieFields(r.reserved0, r.comparators, r.isOnDemand, r.timebasePeriod, r.signalMode, r.reserved1, r.convertDelay, r.convertDivisor,
                     r.convertPeriod, r.isClocked, r.sampleDelay, r.sampleClockDivisor, r.isTimerUsed, r.ticksPerTimebasePeriod, r.startDelay,
                     r.reserved2, r.timerMode, r.reserved3, r.timerDivisor, r.oversampling, r.reserved4, r.acquisitionMode, r.pretriggerSamples,
                     r.posttriggerSamples, r.triggerCounts, r.samplePeriod, r.timingEngine, r.segment, r.spansSegments, r.triggerCount,
                     r.triggerWindow, r.retriggerWindow, r.signalTime, r.triggerTimeout, r.isClockedByReference, r.routeCodes);
  }
  u64 reserved0 = 0;
  tVector<tAnalogComparatorRecord> comparators;
  u32 isOnDemand = 1;
  u32 timebasePeriod = 0;  // ns
  i32 signalMode = kNoSignalMode;
  i32 reserved1 = 0;
  u32 convertDelay = 0;    // ticks from the sample clock to the first conversion
  u32 convertDivisor = 0;  // ticks from one conversion to the next; of a simultaneous module: what one takes
  u32 convertPeriod = 0;   // the same in us, when the scan has several channels
  u32 isClocked = 1;
  u32 sampleDelay = 0;         // ticks of the sample timebase from the start to the chassis's first sample clock
  u32 sampleClockDivisor = 0;  // of the sample timebase
  u32 isTimerUsed = 0;         // that of a delta-sigma module, like the next two
  u32 ticksPerTimebasePeriod = 0;
  u32 startDelay = 0;  // ticks of the timer
  u32 reserved2 = 0;
  i32 timerMode = 0;
  u32 reserved3 = 1;
  u32 timerDivisor = 0;  // with the oversampling: timebase periods in a sample
  u32 oversampling = 0;  // factor
  u32 reserved4 = 0;
  i32 acquisitionMode = kEndlessAcquisition;
  u32 pretriggerSamples = 0;   // per channel
  u32 posttriggerSamples = 0;  // per channel
  std::array<u32, 2> triggerCounts{};
  u32 samplePeriod = 0;  // ms
  u16 timingEngine = 0;
  u8 segment = 0;
  u32 spansSegments = 0;
  u32 triggerCount = 0;      // how many triggers the task takes
  i64 triggerWindow = -1;    // periods of `triggerWindowRate`; -1: none
  i64 retriggerWindow = -1;  // the same
  u32 signalTime = 0;        // ms in the lower 30 bits, with the highest bit
  i64 triggerTimeout = -1;   // ms
  u32 isClockedByReference = 0;
  std::array<i32, 24> routeCodes{0, -1, 0, 0, -1, -1, -1, 0, -1, -1, -1, 0, -1, 0, -1, 1, 0, -1, -1, -1, 0, -1, -1, -1};
};

// How a module clocks its analog or counter inputs. The module's timing expert fills it.
struct tInputTimingControllerSettings : tSettings<tInputTimingControllerSettings> {
  static auto fields(auto& s) { return tieFields(s.timing, s.identifier, s.reserved, s.module, s.hasNoOversampling); }
  tTimingControllerRecord timing;
  tGeneralIdentifier identifier;
  u32 reserved = kAllOnes;
  tModulePrimitivesRecord module;
  u32 hasNoOversampling = 1;
};

// Parts of the settings that hold a bank's whole analog or counter input.
struct tSubsystemControlRecord {
  static auto fields(auto& r) {
    return tieFields(r.sampleWidth, r.bytesPerScan, r.reserved0, r.reserved1, r.segment, r.spansSegments, r.overrunCode);
  }
  u32 sampleWidth = 1;   // bytes
  u32 bytesPerScan = 0;  // of all channels
  u32 reserved0 = 0;
  std::array<u32, 2> reserved1{kAllOnes, kAllOnes};
  u8 segment = 0;
  u32 spansSegments = 0;
  i32 overrunCode = kErrorSamplesLost;
};

struct tKorrimSubsystemResourceRecord {  // the bank's identity and the primitives that work with it
  static auto fields(auto& r) {
    return tieFields(r.identifier, r.inputSubsystem, r.startsWithSampleClock, r.taskSegmentAdaptor, r.otherSegmentAdaptor, r.endpointManager,
                     r.transferID, r.secondTransferID, r.isSimulated, r.signalID, r.timingIDs, r.frontEndIDs, r.converterIDs, r.hasWatchdog,
                     r.spansSegments, r.transfersBeforeTiming);
  }
  tGeneralIdentifier identifier;
  tGeneralIdentifier inputSubsystem;  // index: timing engine plus 1, 0 for the third
  u32 startsWithSampleClock = 1;      // no start trigger
  tGeneralIdentifier taskSegmentAdaptor, otherSegmentAdaptor, endpointManager;
  u32 transferID = kAllOnes, secondTransferID = kAllOnes;
  u32 isSimulated = 0, signalID = kAllOnes;
  tVector<u32> timingIDs, frontEndIDs, converterIDs;  // of the modules; counters have theirs among the front ends
  u32 hasWatchdog = 0;
  u32 spansSegments = 0;
  u32 transfersBeforeTiming = 0;
};
}
