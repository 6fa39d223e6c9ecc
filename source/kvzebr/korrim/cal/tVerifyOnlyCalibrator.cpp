#include "tBaseBRXCartridgeCalibrator.h"

namespace nKVOVR100 {
// For a module that can be verified but not adjusted: a calibration leaves only its date and the entered temperature.
class tVerifyOnlyCalibrator : public tBaseBRXCartridgeCalibrator,
                              public nKVWEZ110::iCalibrationDataPointStrategy,
                              public iCalContextCompilationStrategy {
 public:
  void getDataPoints(const tCalibrationContext&, tValuePtr&, tStatus2& status) override { status.setCode(kErrorCalibrationNotPossible, "kvovru"); }
  void compile(tCalibrationContext&, tStatus2& status) override { status.setCode(kErrorCalibrationNotPossible, "kvovru"); }
};
}

KV_REGISTER_CLASS(nKVOVR100::tVerifyOnlyCalibrator);
