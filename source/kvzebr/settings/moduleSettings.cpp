/*
 * Registers the settings classes that drive a module, so that the host can make them by name and
 * read their streams. Their `tSettings` methods are templates whose bodies stand in
 * `settingsForm.h`, so this source file includes it beside the class definitions.
 */
#include "moduleSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeProcessorSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeMiscSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeFIFOSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeHSISettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeSPISettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeTimerSettings);
KV_REGISTER_CLASS(nKVOVR100::tBrindleBatchSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeActionBitSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDataMemorySettings);
KV_REGISTER_CLASS(nKVOVR100::tEEPROMSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeRemovalSettings);
KV_REGISTER_CLASS(nKVOVR100::tOrvelChannelLEDSettings);
KV_REGISTER_CLASS(nKVOVR100::tTEDSSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDetectionSettings);
KV_REGISTER_CLASS(nKVOVR100::tBufferCoordinatorSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeBaseEEPROMSettings);
KV_REGISTER_CLASS(nKVOVR100::tPYLoKSettings);
