#pragma once
#include "inputTimingSettings.h"

namespace nKVOVR100 {
struct tCounterTerminalRecord {  // an input of a counter
  static auto fields(auto& r) { return tieFields(r.terminalConfiguration, r.logicLevel, r.line, r.isInverted, r.filter, r.filterCount); }
  i32 terminalConfiguration = 0, logicLevel = 1, line = 0, isInverted = 0;
  i32 filter = 2;  // 1 on, 2 off
  u32 filterCount = 0;
};

// One counter. A module's record starts from all zeros, the chassis's from these values with `resetSelect` 0.
struct tCICounterRecord {
  static auto fields(auto& r) {
    return tieFields(r.isLast, r.reserved0, r.slotIndex, r.reserved1, r.mode, r.first, r.second, r.third, r.countDirection, r.directionFromSecond,
                     r.initialCount, r.isResetEnabled, r.resetTerminalConfiguration, r.resetLogicLevel, r.resetSelect, r.resetFilter,
                     r.resetFilterCount, r.resetEdge, r.resetValue, r.divisor, r.measurementTime, r.timeout, r.decoding, r.indexPhase,
                     r.isIndexEnabled, r.isDataMasked, r.isGateEnabled);
  }
  u32 isLast = 0, reserved0 = 0;
  u32 slotIndex = 0;  // in the chassis's list; in a module's the number of the counter
  u32 reserved1 = 0;
  i32 mode = 0;                                 // tCounterModeCode; counterCodes.h also names the codes of the other members
  tCounterTerminalRecord first, second, third;  // of an encoder A, Z and B
  i32 countDirection = 0, directionFromSecond = 0;
  u32 initialCount = 0, isResetEnabled = 0;
  i32 resetTerminalConfiguration = 0, resetLogicLevel = 1, resetSelect = 8, resetFilter = 2;
  u32 resetFilterCount = 0;
  i32 resetEdge = 0;  // 1 falling
  u32 resetValue = 0, divisor = 0;
  u32 measurementTime = 0, timeout = 0;  // ticks of the counter's timebase
  i32 decoding = 2;                      // 0, 1, 2: single, double, quadruple
  i32 indexPhase = 3;
  u32 isIndexEnabled = 0, isDataMasked = 0, isGateEnabled = 0;
};

// The counters of a module or chassis, with what they have in common.
struct tCICounterList {
  static auto fields(auto& r) {
    return tieFields(r.counters, r.sharedLevel, r.armStartSelect, r.isArmStartRising, r.armStartFilter, r.armStartFilterCount);
  }
  tVector<tCICounterRecord> counters;
  u32 sharedLevel = 0;     // V, with 11 bits of fraction
  u32 armStartSelect = 0;  // line of the module, 9 or 10: comes over the chassis
  u32 isArmStartRising = 0;
  i32 armStartFilter = 2;  // 1 on, 2 off
  u32 armStartFilterCount = 0;
};

// What each counter of a module measures. The module's device expert fills it with the records of its channels.
struct tBRXCartridgeCICounterSettings : tSettings<tBRXCartridgeCICounterSettings> {
  static auto fields(auto& s) { return tieFields(s.list, s.identifier, s.reserved, s.hasNoOversampling, s.module); }
  tCICounterList list;
  tGeneralIdentifier identifier;
  u32 reserved = 0, hasNoOversampling = 1;
  tModulePrimitivesRecord module;
};

// Takes the counter input of a module for one task. The module's device expert fills it.
struct tCISubsystemSettings : tSettings<tCISubsystemSettings> {
  static auto fields(auto& s) { return tieFields(s.transferKind, s.segment, s.identifier, s.inputSubsystem, s.reserved); }
  i32 transferKind = -1;  // 0 polled, 5 DMA
  u32 segment = 0;
  tGeneralIdentifier identifier;
  tGeneralIdentifier inputSubsystem;  // shared with the module's analog input
  u32 reserved = 1;
};

// Goes to the device as it stands here.
struct tCIControlRecord {
  static auto fields(auto& r) { return tieFields(r.reserved0, r.reserved1, r.reserved2, r.reserved3, r.reserved4); }
  u32 reserved0 = 0;
  u64 reserved1 = 0;
  std::array<u32, 4> reserved2{0, 100, 0, 0};
  i32 reserved3 = 1;
  std::array<u32, 3> reserved4{kAllOnes, 4, 0};
};

struct tKorrimCISubsystemRecord {
  static auto fields(auto& r) {
    return tieFields(r.transferKind, r.segment, r.control, r.list, r.timing, r.transferSize, r.otherSegmentAdaptor, r.counterControl,
                     r.taskSegmentAdaptor, r.hasEndpointBuffer, r.endpointBufferSize);
  }
  i32 transferKind = -1;
  u32 segment = 0;
  tSubsystemControlRecord control;
  tCICounterList list;
  tTimingControllerRecord timing;
  u32 transferSize = 0;
  tDMAAdaptorRecord otherSegmentAdaptor;
  tCIControlRecord counterControl;
  tDMAAdaptorRecord taskSegmentAdaptor;
  u32 hasEndpointBuffer = 0, endpointBufferSize = 32;
};

// A whole counter acquisition: counters, timing and transfer. The chassis's device expert fills it for the supervisor that runs it.
struct tKorrimCISubsystemSettings : tSettings<tKorrimCISubsystemSettings> {
  static auto fields(auto& s) { return tieFields(s.subsystem, s.bank); }
  tKorrimCISubsystemRecord subsystem;
  tKorrimSubsystemResourceRecord bank;
};
}
