/*
 * Registers the settings class that carries an input task's timing.
 */
#include "inputTimingSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tInputTimingControllerSettings);
