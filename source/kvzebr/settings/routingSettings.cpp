/*
 * Registers the settings classes for routes finished at run time.
 */
#include "routingSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXDeferredFilterRouteSettings);
KV_REGISTER_CLASS(nKVOVR100::tSyncPulseAndTriggerRoutingSettings);
