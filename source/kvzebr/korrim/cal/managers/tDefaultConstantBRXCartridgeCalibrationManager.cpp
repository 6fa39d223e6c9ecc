#include "tDefaultConstantBRXCartridgeCalibrationManager.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVR100::tDefaultConstantBRXCartridgeCalibrationManager);

namespace nKVOVR100 {
tDefaultConstantBRXCartridgeCalibrationManager::~tDefaultConstantBRXCartridgeCalibrationManager() {
  tStatus2 dropped;  // nobody is left to hear of it
  rollBack(dropped);
}

void tDefaultConstantBRXCartridgeCalibrationManager::openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) {
  tBRXCartridgeCalibrationManager::openExternalCalibration(password, handle, status);
  if (status.isFatal()) return;
  const tOpenStorage opened(*storage, status);
  if (isExternalTableDamaged(opened)) return;  // then the self-calibration table has the only good constants
  const tStorageUpdate update(*storage, status);
  storage->setCalibrationKind(kSelfCalibration, status);
  if (status.isFatal()) return;
  eeprom.mayHoldDefaults = true;  // also when only some of them get there
  writeDefaultConstants(status);
  eeprom.tZEBEEPROMRuntimeManager::commitWrites(status);  // this one renews no checksum, so defaults that stay there show
}

void tDefaultConstantBRXCartridgeCalibrationManager::closeExternalCalibration(i32 action, u32& handle, tStatus2& status) {
  if (!status.isFatal()) tBRXCartridgeCalibrationManager::closeExternalCalibration(action, handle, status);
  if (action == kStoreCalibration && !status.isFatal()) eeprom.mayHoldDefaults = false;
  rollBack(status);
}

void tDefaultConstantBRXCartridgeCalibrationManager::rollBack(tStatus2& status) {
  if (!eeprom.mayHoldDefaults) return;
  tLocalStatus own(status);
  restoreExternalCalibrationConstants(own);
  eeprom.mayHoldDefaults = own.isFatal();  // the next close, or the manager's end, tries again
}
}
