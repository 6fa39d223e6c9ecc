#pragma once
#include "inputTimingSettings.h"

namespace nKVOVR100 {
struct tExcitationSettingRecord {
  static auto fields(auto& r) { return tieFields(r.kind, r.value); }
  i32 kind = 0;
  tScaledDecimalRecord value;
};

struct tAIFrontEndChannelRecord {  // one channel of a scan
  static auto fields(auto& r) {
    return tieFields(r.isLast, r.reserved0, r.input104, r.minimum, r.maximum, r.negativeInput, r.positiveInput, r.isACCoupled, r.multiplexerSelect,
                     r.filterCode, r.autoZeroCode, r.slotIndex, r.bridgeConfiguration, r.bridge148, r.isGroundCoupled, r.frontEndSetting,
                     r.excitation, r.usageRow, r.resistanceCode, r.excitationIdleBehavior, r.isFiltered, r.quarterBridgeCompletion, r.isOfChassis,
                     r.reserved1, r.calibrationWords);
  }
  u32 isLast = 0, reserved0 = 0, input104 = 0;
  tScaledDecimalRecord minimum, maximum;  // of the input range
  i32 negativeInput = 0;                  // multiplexer code
  i32 positiveInput = 0;                  // the same
  i32 isACCoupled = 0;
  u32 multiplexerSelect = 0;
  u32 filterCode = 0, autoZeroCode = 0;
  u32 slotIndex = 0;            // in the bank's scan only
  i32 bridgeConfiguration = 4;  // 4: none
  u32 bridge148 = 0, isGroundCoupled = 0, frontEndSetting = 0;
  tExcitationSettingRecord excitation;
  i32 usageRow = 0;  // 44: none
  i32 resistanceCode = 0;
  tVector<u32> calibrationWords;
  i32 excitationIdleBehavior = kIdleHeld;
  u32 isFiltered = 0, quarterBridgeCompletion = 0;
  i32 isOfChassis = 0;
  u32 reserved1 = 0;
};

struct tAIFrontEndChannelList {  // a scan
  static auto fields(auto& r) { return tieFields(r.channels, r.adcTimingCode, r.converterDelay, r.isSlow, r.timingDivider, r.isOrdinary); }
  tVector<tAIFrontEndChannelRecord> channels;  // in scan order
  i32 adcTimingCode = 0;
  u32 converterDelay = 0;  // ns
  u32 isSlow = 0;          // 1: a slow module that converts for each sample
  u32 timingDivider = 8;
  u32 isOrdinary = 0;  // no calibration runs
};

// How the front end of a module is set for each channel of the scan. The digitizer sub-expert fills it; the supervisor also tells which channels are
// flagged.
struct tAIScanningFrontEndSettings : tSettings<tAIScanningFrontEndSettings> {
  static auto fields(auto& s) {
    return tieFields(s.scan, s.identifier, s.reserved, s.hasNoOversampling, s.hasPoweredSensors, s.module, s.poweredSensorID);
  }
  tAIFrontEndChannelList scan;
  tGeneralIdentifier identifier;
  u32 reserved = 0, hasNoOversampling = 1, hasPoweredSensors = 0;
  tModulePrimitivesRecord module;
  u32 poweredSensorID = kAllOnes;
};

// Takes the converter of an input module for a task. The digitizer sub-expert fills it.
struct tAI_ADCSettings : tSettings<tAI_ADCSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier, s.miscID); }
  tGeneralIdentifier identifier;
  u32 miscID = kAllOnes;
};

// Gives access to the sensors that a module powers: the supervisor enables, reads and writes them by channel. Filled by the digitizer sub-expert
// and, without a task, by the writable device attributes.
struct tAIPoweredSensorSettings : tSettings<tAIPoweredSensorSettings> {
  static auto fields(auto& s) { return tieFields(s.identifier, s.isPowered, s.reserved); }
  tGeneralIdentifier identifier;
  i32 isPowered = 1;
  u32 reserved = kAllOnes;
};

// How the samples of an analog input travel.
struct tSubsystemHeaderRecord {
  static auto fields(auto& r) { return tieFields(r.transferKind, r.segment, r.transfersScans); }
  i32 transferKind = -1;  // 0 polled, 5 DMA
  u32 segment = 0;
  u32 transfersScans = 1;  // 0: channel by channel
};

// Takes the analog input of a module for one task. The module's device expert fills it.
struct tAISubsystemSettings : tSettings<tAISubsystemSettings> {
  static auto fields(auto& s) { return tieFields(s.header, s.identifier, s.inputSubsystem, s.reserved); }
  tSubsystemHeaderRecord header;
  tGeneralIdentifier identifier;
  tGeneralIdentifier inputSubsystem;  // shared with the module's counters
  u32 reserved = 1;
};

struct tKorrimAISubsystemRecord {
  static auto fields(auto& r) {
    return tieFields(r.header, r.control, r.scan, r.timing, r.transferSize, r.taskSegmentAdaptor, r.otherSegmentAdaptor, r.hasEndpointBuffer,
                     r.endpointBufferSize, r.slotMask);
  }
  tSubsystemHeaderRecord header;
  tSubsystemControlRecord control;
  tAIFrontEndChannelList scan;
  tTimingControllerRecord timing;
  u32 transferSize = 0;
  tDMAAdaptorRecord taskSegmentAdaptor, otherSegmentAdaptor;
  u32 hasEndpointBuffer = 0, endpointBufferSize = 32;
  u32 slotMask = 0;  // of the modules in the task
};

// A whole analog acquisition: scan, timing and transfer. The chassis's device expert fills it; the supervisor runs it and tells which timing engine
// it took.
struct tKorrimAISubsystemSettings : tSettings<tKorrimAISubsystemSettings> {
  static auto fields(auto& s) { return tieFields(s.subsystem, s.bank); }
  tKorrimAISubsystemRecord subsystem;
  tKorrimSubsystemResourceRecord bank;
};

// Sets the comparator of a module, with its levels as codes. `tBRXCartridgeAnalogTriggerSubExpert` fills it.
struct tAnalogTriggerSettings : tSettings<tAnalogTriggerSettings> {
  static auto fields(auto& s) {
    return tieFields(s.isEnabled, s.comparatorMode, s.upperCode, s.lowerCode, s.isACCoupled, s.reserved, s.module, s.identifier);
  }
  i32 isEnabled = 0;
  i32 comparatorMode = 0;  // 0 below a level, 1 above, 2 window, 3 above with hysteresis, 4 below with hysteresis
  u32 upperCode = 0, lowerCode = 0;
  i32 isACCoupled = 0;
  u32 reserved = 0;
  tModulePrimitivesRecord module;
  tGeneralIdentifier identifier;
};
}
