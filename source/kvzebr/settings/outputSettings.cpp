/*
 * Registers the settings classes of analog and digital outputs, and defines the helper that packs
 * words into bytes.
 */
#include "outputSettings.h"
#include "settingsForm.h"

namespace nKVOVR100 {
// Shifts by 24, 16, 8 and 0 bits, so 0x0A0B0C0D becomes 0A 0B 0C 0D on a host of either byte
// order.
void packWordsBigEndian(const tVector<u32>& words, tVector<u8>& bytes, i32& status) {
  words.checkAllocation(status);
  if (status < 0) return;
  bytes = {};
  bytes.resize(4 * words.size());
  // The loop writes through a raw pointer, so the room must be there first.
  bytes.checkAllocation(status);
  if (status < 0) return;
  u8* next = bytes.data();
  for (const u32 word : words)
    for (i32 shift = 24; shift >= 0; shift -= 8) *next++ = static_cast<u8>(word >> shift);
}
}

KV_REGISTER_CLASS(nKVOVR100::tAORefactorDACSettings);
KV_REGISTER_CLASS(nKVOVR100::tMultiAO_DACSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeAOScanlistSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDSA_AOTimingControllerSettings);
KV_REGISTER_CLASS(nKVOVR100::tAOImmedTransferSettings);
KV_REGISTER_CLASS(nKVOVR100::tOutputTimingControllerSettings);
KV_REGISTER_CLASS(nKVOVR100::tOutputDMATransferSettings);
KV_REGISTER_CLASS(nKVOVR100::tBRX_DMAAdaptorSettings);
