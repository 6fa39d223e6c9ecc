#include "tBaseZEBCalibrationManager.h"

namespace nKVOVR100 {
// The calibration manager of a simulated module. It takes the calls that the product would take, and measures and keeps nothing.
class tSimulatedCalibrationManager : public tBaseZEBCalibrationManager {
 public:
  void openExternalCalibration(const tWString&, u32& callersHandle, tStatus2& status) override {  // there is no password
    requireExternalCalibration(status);
    if (handle.isOpen()) status.setCode(kErrorCalibrationIsOpen, "kvovru");
    handle.open(this, callersHandle, status);
  }
  void closeExternalCalibration(i32, u32& callersHandle, tStatus2& status) override {
    if (callersHandle != handle.get()) status.setCode(kErrorWrongCalibrationHandle, "kvovru");
    if (!requireRecord(status)) return;
    handle.close(callersHandle, status);
    requireExternalCalibration(status);
  }
  void changeExternalCalibrationPassword(const tWString&, const tWString& newPassword, tStatus2& status) override {
    if (!requireRecord(status)) return;
    const bool hasShortField = product->eeprom && product->eeprom->kind == kStoredEEPROM;
    if (newPassword.size() > (hasShortField ? kPasswordLength : kPasswordLength + 1)) status.setCode(kErrorPasswordTooLong, "kvovru");
  }
  void restoreExternalCalibrationConstants(tStatus2& status) override { requireExternalCalibration(status); }

  tJZTimeAbsolute getCalibrationDateAndTime(u32, tStatus2&) override { return {}; }
  f64 getCalibrationTemperature(u32, tStatus2&) override { return 0.0; }
  tWString getCalibrationInfoText(tStatus2&) override { return {}; }
  void setCalibrationInfoText(const tWString&, tStatus2&) override {}
  u32 getCalibrationInfoTextMaxLength(tStatus2& status) override { return status.isFatal() ? 0 : kTextLength; }
  u32 getCalibrationInterval(tStatus2& status) override { return requireRecord(status) ? product->calibration->interval : 0; }

  void setSetupContext(const tCalibrationContext&, tStatus2& status) override {
    if (requireExternalCalibration(status) && !product->calibration->hasSetup) status.setCode(kErrorCalibrationNotPossible, "kvovru");
  }
  void collectData(const tCalibrationContext& context, tStatus2& status) override {
    const i32 kind = context.getValue(kAcquisitionKind, status);
    if (kind == kTemperatureEntry || !requireExternalCalibration(status)) return;
    if (!isForThisDevice(context, status) || (kind != kAdjustPoint && kind != kDataPoint)) status.setCode(kErrorCalibrationNotPossible, "kvovru");
    runDataPointMeasurement(0.0, status);
  }
  void getDataPoints(const tCalibrationContext& context, tValuePtr& points, tStatus2& status) override {
    if (!isForThisDevice(context, status))
      status.setCode(kErrorCalibrationNotPossible, "kvovru");
    else if (product->calibration->hasIntegerPoints)
      giveDataPoints<i32>(std::array{0}, points, status);
    else
      giveDataPoints<f64>(std::array{0.0}, points, status);
  }

 private:
  void setupDevice(const tGUID&, const tProductDescriptor&, tDriverProxy&, tStatus2&) override {}  // the product is all that it needs
  void runDataPointMeasurement(f64, tStatus2& status) override { requireExternalCalibration(status); }

  bool requireExternalCalibration(tStatus2& status) const {
    if (requireRecord(status) && !product->calibration->hasExternalCalibration) status.setCode(kErrorCalibrationNotPossible, "kvovru");
    return !status.isFatal();
  }

  static constexpr u32 kTextLength = 4;
  tCalibrationHandle handle;
};
}

KV_REGISTER_CLASS(nKVOVR100::tSimulatedCalibrationManager);
