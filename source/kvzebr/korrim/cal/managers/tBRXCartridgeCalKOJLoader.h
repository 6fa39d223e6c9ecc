#pragma once
#include "tZEBEEPROMRuntimeManager.h"

namespace nKVOVR100 {
// Brings the configuration's copy of an EEPROM up to date, at a bring-up and after a calibration.
struct tBRXCartridgeCalKOJLoader {
  // Gives the image of a module's EEPROM to the host's configuration, from which experts scale, and to the caller. The manager is open.
  static void load(const tGUID& module, const tNString& hostName, tZEBEEPROMRuntimeManager& eeprom, const tProductDescriptor& product,
                   tVector<u8>& image, tStatus2& status);
};
}
