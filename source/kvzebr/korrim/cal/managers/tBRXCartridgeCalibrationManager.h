#pragma once
#include "owned.h"
#include "tBRXCartridgeEEPROMRuntimeManager.h"
#include "tBaseBRXCartridgeCalibrator.h"
#include "tStorageCalibrationManager.h"

namespace nKVOVR100 {
// Calibrates one module, with its EEPROM as storage and the calibrator that its product names. The module's driver client makes it.
// It checks the password, allows one calibration at a time, and hands the host the calibrator, which takes the points. At the close the calibrator
// stores the constants; the manager then renews the configuration's copy of the EEPROM, from which tasks scale.
class tBRXCartridgeCalibrationManager : public tStorageCalibrationManager {
 public:
  tBRXCartridgeCalibrationManager();

  void initialize(tDriverProxy* module, tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) override;
  void closeExternalCalibration(i32 action, u32& handle, tStatus2& status) override;  // runs whatever the status holds
  void selfCalibrate(tStatus2& status) override;
  u32 getCalibrationInfoTextMaxLength(tStatus2& status) override { return requireDevice(status) ? product->calibration->textLength : 0; }
  u32 getCalibrationInterval(tStatus2& status) override { return requireDevice(status) ? product->calibration->interval : 0; }

 protected:
  bool isExternalTableDamaged(const tOpenStorage&) const override { return eeprom.isExternalTableDamaged(); }

  const tProductDescriptor* product = nullptr;
  tBRXCartridgeEEPROMRuntimeManager eeprom;

 private:
  void publishConstants(tStatus2& status) override;
  void store(u32 kind, tStatus2& status);

  tGUID device;
  tNString hostName;
  tNamedInstance<tBaseBRXCartridgeCalibrator> calibrator;  // none: the product can't be calibrated
};
}
