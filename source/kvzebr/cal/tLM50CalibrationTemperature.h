#pragma once
#include "kvwez/iCalibrationManager.h"
#include "tDeviceIdentity.h"
#include "tTVRCartridgeTemperatureDataScaler.h"

namespace nKVOVR100 {
// Measures the temperature of a module that has an LM50 sensor. The module's driver client hands it out.
class tLM50CalibrationTemperature : public virtual nKVWEZ100::iCalibrationTemperature {
 public:
  tLM50CalibrationTemperature() = default;  // of no module: -50004
  tLM50CalibrationTemperature(const tDeviceIdentity& module, const tWString& hostName, iCalibrationTemperatureDataScaler& scaler)
      : module(module), hostName(hostName), scaler(&scaler) {}
  f64 getTemperature(tStatus2& status) override;  // of a simulated module 0

 private:
  f64 measureRawMean(tStatus2& status) const;

  tDeviceIdentity module;
  tWString hostName;
  iCalibrationTemperatureDataScaler* scaler = nullptr;  // gives V; not owned
};
}
