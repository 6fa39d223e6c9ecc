#pragma once
#include "tProductDescriptor.h"

namespace nKVOVR100 {
// Turns the mean raw code of a temperature sensor into volts, for `tLM50CalibrationTemperature`, which doesn't own it.
class iCalibrationTemperatureDataScaler {
 public:
  virtual ~iCalibrationTemperatureDataScaler() = default;
  virtual f64 scale(f64 raw, tStatus2& status) = 0;
};

// Scales what a module's temperature sensor gives with the constants in the module's EEPROM, which it reads once.
class tTVRCartridgeTemperatureDataScaler : public iCalibrationTemperatureDataScaler {
 public:
  tTVRCartridgeTemperatureDataScaler(std::unique_ptr<tDriverProxy> module, const tProductDescriptor& product)
      : proxy(std::move(module)), product(product) {}
  f64 scale(f64 raw, tStatus2& status) override;

 private:
  void readConstants(tStatus2& status);

  std::unique_ptr<tDriverProxy> proxy;
  const tProductDescriptor& product;
  f64 gain = 0.0, offset = 0.0;  // gain 0: not read yet
};
}
