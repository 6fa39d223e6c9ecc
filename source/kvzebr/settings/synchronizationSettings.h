#pragma once
#include "settingsRecords.h"

// Ticks and tick periods (ns) are those of the chassis.
namespace nKVOVR100 {
// Which sync domain `tBRXChassisSyncMonitorSupervisor` watches during a task, and whom it tells of a loss. `tSyncWatch` fills it.
struct tBRXChassisSyncMonitorSettings : tSettings<tBRXChassisSyncMonitorSettings> {
  static auto fields(auto& s) { return tieFields(s.watchedID, s.syncDomainURI, s.isCoherent); }
  u32 watchedID = kAllOnes;  // hears of a lost synchronization
  tWString syncDomainURI;
  u32 isCoherent = 1;  // 0: lost from the start
};

// Takes a generator of the pulse that brings delta-sigma modules into step; the supervisor tells which one it took. Filled for the timing of analog
// inputs and outputs.
struct tBRXChassisSyncPulseGeneratorSettings : tSettings<tBRXChassisSyncPulseGeneratorSettings> {
  static auto fields(auto& s) { return tieFields(s.isEnabled, s.segment, s.identifier, s.isLineDeferred, s.delay); }
  u32 isEnabled = 0, segment = 0;
  tGeneralIdentifier identifier;
  u32 isLineDeferred = 1;
  u32 delay = 0;  // ms
};

// Nobody in the library fills it. It is registered so that the host can make it by name and read its stream.
struct tBRXCartridgeSyncPulseSettings : tSettings<tBRXCartridgeSyncPulseSettings> {
  static auto fields(auto& s) { return tieFields(s.words, s.identifier); }
  std::array<u32, 2> words{};
  tGeneralIdentifier identifier;
};

// The slots of output modules whose change detection serves the sync pulse. `tOutputSyncPulse` fills it.
struct tBrindleBRXCartridgeSyncPulseChangeDetectionSettings : tSettings<tBrindleBRXCartridgeSyncPulseChangeDetectionSettings> {
  static auto fields(auto& s) { return tieFields(s.slotMask, s.identifier, s.transferID); }
  u32 slotMask = 0;
  tGeneralIdentifier identifier;
  u32 transferID = kAllOnes;
};

// The cables between the synchronization ports of chassis. `tBRXSyncConnectionHelper` fills it and sends it to the device in a request.
struct tBRXSyncConnectionSettings : tSettings<tBRXSyncConnectionSettings> {
  static auto fields(auto& s) { return tieFields(s.devices, s.ports, s.devicePorts); }
  tVector<tGUID> devices;  // at the other end; null GUID: none
  tVector<u32> ports, devicePorts;
};

// For primitives that need nothing but their ID: the kernel side's coordinators of time triggers (`tTimeCoordinators`).
struct tEmptySettings : tSettings<tEmptySettings> {
  static auto fields(auto&) { return tieFields(); }
};

// Has the chassis give a trigger at a time; the supervisor tells which engine it took for that. `tChassisTimeTriggerSubExpert` fills it.
struct tChassisCorratTimeTriggerSettings : tSettings<tChassisCorratTimeTriggerSettings> {
  static auto fields(auto& s) { return tieFields(s.time, s.identifier, s.device, s.coordinatorID); }
  u64 time = 0;  // ticks
  tGeneralIdentifier identifier;
  tGUID device;
  u32 coordinatorID = kAllOnes;  // that sets the time instead
};

// Has the chassis note the time of a signal; the supervisor tells that time, and which engine it took. `tTimestampList` fills it.
struct tChassisCorratTimestampSettings : tSettings<tChassisCorratTimestampSettings> {
  static auto fields(auto& s) { return tieFields(s.reserved, s.identifier, s.tickPeriod); }
  u64 reserved = 0;
  tGeneralIdentifier identifier;
  u32 tickPeriod = 0;
};

// Tells `tTimestampCorrelationSupervisor` which timestamp to fetch and in which timescale the user wants it. `tTimestampList` fills it.
struct tTimestampCorrelationSettings : tSettings<tTimestampCorrelationSettings> {
  static auto fields(auto& s) { return tieFields(s.timestampID, s.deviceTimescaleURI, s.systemTimescaleURI, s.timescale, s.isUncorrelated); }
  u32 timestampID = kAllOnes;
  tWString deviceTimescaleURI, systemTimescaleURI;
  u32 timescale = nKVRVTA100::kDeviceTimescale;
  u32 isUncorrelated = 0;
};

struct tTimeCoordinatorRecord {  // sets a trigger some time ahead
  static auto fields(auto& r) { return tieFields(r.coordinatorID, r.timescaleURI, r.delaySeconds, r.delayNanoseconds, r.tickPeriod); }
  u32 coordinatorID = kAllOnes;  // on the kernel side
  tWString timescaleURI;
  u64 delaySeconds = 0;
  u32 delayNanoseconds = 0, tickPeriod = 0;
};
// For the supervisor in this process that chooses the time of a start where the user gave none. `tTimeCoordinators` fills it.
struct tUserModeTimeTriggerCoordinatorSettings : tSettings<tUserModeTimeTriggerCoordinatorSettings> {
  static auto fields(auto& s) { return tieFields(s.coordinator); }
  tTimeCoordinatorRecord coordinator;
};
// For the supervisor in this process that chooses the time of the sync pulse. `tTimeCoordinators` fills it.
struct tUserModeTimeSyncPulseCoordinatorSettings : tSettings<tUserModeTimeSyncPulseCoordinatorSettings> {
  static auto fields(auto& s) { return tieFields(s.coordinator, s.timeTriggerCoordinatorID); }
  tTimeCoordinatorRecord coordinator;
  u32 timeTriggerCoordinatorID = kAllOnes;  // the pulse comes its delay before that trigger
};
}
