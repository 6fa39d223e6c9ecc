#pragma once
#include "kvjwr/digitalSettings.h"
#include "settingsRecords.h"

namespace nKVOVR100 {
// Which lines of a parallel module are read, driven or left floating. Filled by its direction sub-expert, and in `moduleLines.cpp`.
struct tBRXCartridgeDIODirectionSettings : tSettings<tBRXCartridgeDIODirectionSettings> {
  static auto fields(auto& s) {
    return tieFields(s.reserved, s.miscID, s.processorID, s.identifier, s.inputMask, s.outputMask, s.tristateMask, s.undrivenMask, s.drivenMask,
                     s.userCode, s.user, s.isUnbuffered, s.device, s.hasWatchdog);
  }
  u32 reserved = 0;
  u32 miscID = kAllOnes, processorID = kAllOnes;
  tGeneralIdentifier identifier;
  u32 inputMask = 0, outputMask = 0, tristateMask = 0;
  u32 undrivenMask = 0;  // input or tristate
  u32 drivenMask = 0;    // output and not tristate
  i32 userCode = 0;      // who works with the module: the description of a settings manager
  tWString user;
  u32 isUnbuffered = 0;  // kLinesMayBeBuffered is 0
  tGUID device;          // in a task the chassis; the module when it is brought up
  u32 hasWatchdog = 0;
};

// Sets the digital filter on the lines of a module. `tModuleLineFilters` fills it.
struct tBRXCartridgeLineFilterSettings : tSettings<tBRXCartridgeLineFilterSettings> {
  static auto fields(auto& s) { return tieFields(s.filter, s.identifier); }
  u32 filter = 0;  // half the interval, less 1
  tGeneralIdentifier identifier;
};

// Joins the change detection of all modules of a chassis; the supervisor tells of an overflow. Filled for digital inputs, and for sync pulses.
struct tBRXMultiCartridgeChangeDetectionSettings : tSettings<tBRXMultiCartridgeChangeDetectionSettings> {
  static auto fields(auto& s) {
    return tieFields(s.isPolled, s.sampleWidth, s.isFinite, s.samplesPerChannel, s.hasSegments, s.reserved, s.identifier, s.targetID, s.moduleIDs,
                     s.readerID, s.isEnabled);
  }
  u32 isPolled = 0;     // 1: programmed I/O in place of DMA
  u32 sampleWidth = 0;  // bytes, of all lanes
  u32 isFinite = 0;
  u64 samplesPerChannel = 0;
  u32 hasSegments = 0, reserved = 0;
  tGeneralIdentifier identifier;
  u32 targetID = kAllOnes;
  tVector<u32> moduleIDs;
  u32 readerID = kAllOnes;  // combines the lanes
  u32 isEnabled = 1;
};

// Has the chassis put the first values of a clocked digital output in place. `tTessikChassisDOPrimingSubExpert` fills it.
struct tTessikChassisDOPrimingSettings : tSettings<tTessikChassisDOPrimingSettings> {
  static auto fields(auto& s) { return tieFields(s.streamID, s.timingID, s.isOutput, s.isEnabled, s.laneMask, s.mode, s.lineMasks, s.identifier); }
  u32 streamID = kAllOnes, timingID = kAllOnes;
  u32 isOutput = 0, isEnabled = 0, laneMask = 0, mode = 0;
  tVector<u32> lineMasks;
  tGeneralIdentifier identifier;
};

struct tPortLineMask {
  static auto fields(auto& r) { return tieFields(r.port, r.lineMask); }
  u32 port = 0;  // within its module
  u32 lineMask = 0;
};
// Lines of a module that are read or written on demand: the host's settings for that, with the way to the module. Above all
// `tBRXChassisCDIOImmedDigSettingsBuilder` fills it.
struct tBRXChassisImmedDigSettings : tSettings<tBRXChassisImmedDigSettings, nKVJWR110::tImmedDigSettings> {
  static auto fields(auto& s) {
    return tieFields(s.ports, s.user, s.userCode, s.primingValue, s.filterInterval, s.filterCounts, s.busID, s.serialPrimitive, s.isOnDemand,
                     s.direction, s.chassis);
  }
  tVector<tPortLineMask> ports;
  tWString user;  // who works with the module: the description of a settings manager
  i32 userCode = 0;
  u32 primingValue = 0;  // kDigitalRegenerateOnboard of an output
  u32 filterInterval = 0;
  tVector<u32> filterCounts;
  u32 busID = 0;
  tGeneralIdentifier serialPrimitive;
  u32 isOnDemand = 1, direction = 0;
  tChassisLayoutRecord chassis;
};

// Which lines of one lane are watched for changes. `tChangeDetectionLanes` fills it.
struct tQRT5ChangeDetectionSettings : tSettings<tQRT5ChangeDetectionSettings> {
  static auto fields(auto& s) {
    return tieFields(s.reserved0, s.reserved1, s.reserved2, s.firstMask, s.secondMask, s.reserved3, s.reserved4, s.reserved5, s.identifier,
                     s.reserved6);
  }
  u32 reserved0 = 0;
  i32 reserved1 = 0;
  u32 reserved2 = 0, firstMask = 0, secondMask = 0;
  std::array<u16, 2> reserved3{};
  std::array<u32, 2> reserved4{};
  u64 reserved5 = 0;
  tGeneralIdentifier identifier;
  std::array<u32, 3> reserved6{kAllOnes, kAllOnes, kAllOnes};
};

// Ties the DMA stream of a digital input to its timing. `tQRT5CDIOInputStreamSettingsBuilder` fills it.
struct tQRT5InputDMATransferSettings : tSettings<tQRT5InputDMATransferSettings> {
  static auto fields(auto& s) {
    return tieFields(s.acquisitionMode, s.isRetriggered, s.transferID, s.timingID, s.identifier, s.sampleWidth, s.hasWatchdog);
  }
  i32 acquisitionMode = kCountedAcquisition;
  u32 isRetriggered = 0;
  u32 transferID = kAllOnes, timingID = kAllOnes;
  tGeneralIdentifier identifier;
  u32 sampleWidth = kAllOnes;  // bytes
  u32 hasWatchdog = 0;
};

// Clock, counts and triggers of a digital input on the timing engine. `tQRT5CDIOInputTimingExpert` fills it.
struct tQRT5InputTimingControllerSettings : tSettings<tQRT5InputTimingControllerSettings> {
  static auto fields(auto& s) {
    return tieFields(s.reserved0, s.reserved1, s.reserved2, s.isPausable, s.posttriggerSamples, s.acquisitionMode, s.pretriggerSamples,
                     s.isRetriggered, s.startDelay, s.divisor, s.reserved3, s.reserved4, s.reserved5, s.transferCondition, s.reserved6,
                     s.transferCount, s.reserved7, s.reserved8, s.reserved9, s.segment, s.spansSegments, s.identifier, s.hasSignal, s.signalID,
                     s.reserved10, s.reserved11);
  }
  std::array<i32, 2> reserved0{};
  std::array<u32, 3> reserved1{};
  u32 reserved2 = 1;  // 0 in tasks
  i32 isPausable = 0;
  u32 posttriggerSamples = 0;
  i32 acquisitionMode = 0;  // tAcquisitionCode
  u32 pretriggerSamples = 0, isRetriggered = 0;
  u32 startDelay = 0;  // ticks
  u32 divisor = 0;     // of the sample timebase
  u32 reserved3 = 1;   // 0 in tasks
  i32 reserved4 = 0;
  std::array<u32, 3> reserved5{};
  i32 transferCondition = 0;
  u32 reserved6 = 4, transferCount = 0;
  std::array<u32, 4> reserved7{};
  u64 reserved8 = 0;
  u32 reserved9 = 0;
  u32 segment = 0, spansSegments = 0;
  tGeneralIdentifier identifier;
  u32 hasSignal = 0, signalID = kAllOnes;
  std::array<u32, 5> reserved10{};
  u32 reserved11 = kAllOnes;
};
}
