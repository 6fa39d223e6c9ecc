/*
 * Registers four settings classes for a watchdog's timer, expiration states, converter codes and
 * kept messages.
 */
#include "watchdogSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXChassisWatchdogSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXChassisWatchdogTaskCreationSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeAO_DSAWatchdogSettings);
KV_REGISTER_CLASS(nKVOVR100::tBrindleMessagePersistenceSettings);
