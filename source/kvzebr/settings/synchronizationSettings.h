#pragma once
#include "settingsRecords.h"

// Ticks and tick periods (ns) are those of the chassis.
namespace nKVOVR100 {
struct tBRXChassisSyncMonitorSettings : tSettings<tBRXChassisSyncMonitorSettings> {
  static auto fields(auto& s) { return tieFields(s.watchedID, s.syncDomainURI, s.isCoherent); }
  u32 watchedID = kAllOnes;  // hears of a lost synchronization
  tWString syncDomainURI;
  u32 isCoherent = 1;  // 0: lost from the start
};

struct tBRXChassisSyncPulseGeneratorSettings : tSettings<tBRXChassisSyncPulseGeneratorSettings> {
  static auto fields(auto& s) { return tieFields(s.isEnabled, s.segment, s.identifier, s.isLineDeferred, s.delay); }
  u32 isEnabled = 0, segment = 0;
  tGeneralIdentifier identifier;
  u32 isLineDeferred = 1;
  u32 delay = 0;  // ms
};

struct tBRXCartridgeSyncPulseSettings : tSettings<tBRXCartridgeSyncPulseSettings> {  // nobody in the library fills it
  static auto fields(auto& s) { return tieFields(s.words, s.identifier); }
  std::array<u32, 2> words{};
  tGeneralIdentifier identifier;
};

struct tBrindleBRXCartridgeSyncPulseChangeDetectionSettings : tSettings<tBrindleBRXCartridgeSyncPulseChangeDetectionSettings> {
  static auto fields(auto& s) { return tieFields(s.slotMask, s.identifier, s.transferID); }
  u32 slotMask = 0;
  tGeneralIdentifier identifier;
  u32 transferID = kAllOnes;
};

struct tBRXSyncConnectionSettings : tSettings<tBRXSyncConnectionSettings> {  // cables between the synchronization ports of chassis
  static auto fields(auto& s) { return tieFields(s.devices, s.ports, s.devicePorts); }
  tVector<tGUID> devices;  // at the other end; null GUID: none
  tVector<u32> ports, devicePorts;
};

struct tEmptySettings : tSettings<tEmptySettings> {  // for primitives that need nothing but their ID
  static auto fields(auto&) { return tieFields(); }
};

struct tChassisCorratTimeTriggerSettings : tSettings<tChassisCorratTimeTriggerSettings> {
  static auto fields(auto& s) { return tieFields(s.time, s.identifier, s.device, s.coordinatorID); }
  u64 time = 0;  // ticks
  tGeneralIdentifier identifier;
  tGUID device;
  u32 coordinatorID = kAllOnes;  // that sets the time instead
};

struct tChassisCorratTimestampSettings : tSettings<tChassisCorratTimestampSettings> {
  static auto fields(auto& s) { return tieFields(s.reserved, s.identifier, s.tickPeriod); }
  u64 reserved = 0;
  tGeneralIdentifier identifier;
  u32 tickPeriod = 0;
};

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
struct tUserModeTimeTriggerCoordinatorSettings : tSettings<tUserModeTimeTriggerCoordinatorSettings> {
  static auto fields(auto& s) { return tieFields(s.coordinator); }
  tTimeCoordinatorRecord coordinator;
};
struct tUserModeTimeSyncPulseCoordinatorSettings : tSettings<tUserModeTimeSyncPulseCoordinatorSettings> {
  static auto fields(auto& s) { return tieFields(s.coordinator, s.timeTriggerCoordinatorID); }
  tTimeCoordinatorRecord coordinator;
  u32 timeTriggerCoordinatorID = kAllOnes;  // the pulse comes its delay before that trigger
};
}
