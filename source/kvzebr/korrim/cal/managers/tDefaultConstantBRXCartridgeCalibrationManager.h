#pragma once
#include "tBRXCartridgeCalibrationManager.h"

namespace nKVOVR100 {
// While a calibration is open, the module's self-calibration table holds default constants, which a derived class writes. Unless the
// calibration is stored, the constants of the last external one come back: at the close, or at the latest when the manager ends. Where even
// that fails, the next bring-up warns of a wrong checksum.
class tDefaultConstantBRXCartridgeCalibrationManager : public tBRXCartridgeCalibrationManager {
 public:
  ~tDefaultConstantBRXCartridgeCalibrationManager() override;

  void openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) override;  // may fail and still give a handle
  void closeExternalCalibration(i32 action, u32& handle, tStatus2& status) override;               // with an error it only rolls back

 protected:
  virtual void writeDefaultConstants(tStatus2& status) = 0;  // the storage is ready for them

 private:
  void rollBack(tStatus2& status);
};
}
