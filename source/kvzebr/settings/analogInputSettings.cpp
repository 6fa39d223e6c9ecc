/*
 * Registers the settings classes of analog input, from a module's front end to whole acquisitions
 * and the comparator.
 */
#include "analogInputSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tAIScanningFrontEndSettings);
KV_REGISTER_CLASS(nKVOVR100::tAI_ADCSettings);
KV_REGISTER_CLASS(nKVOVR100::tAIPoweredSensorSettings);
KV_REGISTER_CLASS(nKVOVR100::tAISubsystemSettings);
KV_REGISTER_CLASS(nKVOVR100::tKorrimAISubsystemSettings);
KV_REGISTER_CLASS(nKVOVR100::tAnalogTriggerSettings);
