/*
 * Registers the settings classes of counter input, for modules and the chassis.
 */
#include "counterInputSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeCICounterSettings);
KV_REGISTER_CLASS(nKVOVR100::tCISubsystemSettings);
KV_REGISTER_CLASS(nKVOVR100::tKorrimCISubsystemSettings);
