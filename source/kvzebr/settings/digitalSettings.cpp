/*
 * Registers the settings classes of digital lines: direction, filters, change detection, first
 * output values, access on demand, and the DMA transfer and timing of inputs.
 */
#include "digitalSettings.h"
#include "settingsForm.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDIODirectionSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeLineFilterSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXMultiCartridgeChangeDetectionSettings);
KV_REGISTER_CLASS(nKVOVR100::tTessikChassisDOPrimingSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXChassisImmedDigSettings);
KV_REGISTER_CLASS(nKVOVR100::tQRT5ChangeDetectionSettings);
KV_REGISTER_CLASS(nKVOVR100::tQRT5InputDMATransferSettings);
KV_REGISTER_CLASS(nKVOVR100::tQRT5InputTimingControllerSettings);
