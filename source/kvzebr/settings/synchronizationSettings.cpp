/*
 * Registers the settings classes that deal with synchronization, so that they can be made by name
 * and read from a stream. tTimeCoordinatorRecord is not among them, since it travels only as a
 * member of the two user mode coordinators' settings.
 */
#include "synchronizationSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXChassisSyncMonitorSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXChassisSyncPulseGeneratorSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeSyncPulseSettings);
KV_REGISTER_CLASS(nKVOVR100::tBrindleBRXCartridgeSyncPulseChangeDetectionSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXSyncConnectionSettings);
KV_REGISTER_CLASS(nKVOVR100::tEmptySettings);
KV_REGISTER_CLASS(nKVOVR100::tChassisCorratTimeTriggerSettings);
KV_REGISTER_CLASS(nKVOVR100::tChassisCorratTimestampSettings);
KV_REGISTER_CLASS(nKVOVR100::tTimestampCorrelationSettings);
KV_REGISTER_CLASS(nKVOVR100::tUserModeTimeTriggerCoordinatorSettings);
KV_REGISTER_CLASS(nKVOVR100::tUserModeTimeSyncPulseCoordinatorSettings);
