#pragma once
#include "calibrationStrategies.h"

namespace nKVOVR100 {
// The temperature of a calibration on a module that can't measure it: the user enters it, as the only sample.
class tNoTempSensorStrategy : public iCalDataPostProcessor, public iCalConstantCommittalStrategy {
 public:
  void process(const tCalibrationContext& context, const tChannelSamples& samples, tStatus2& status) override;  // a refused one changes nothing
  void commit(u32 kind, iCalibrationStorage& storage, tStatus2& status) override;                               // none entered: nothing
  void clear() { temperature.reset(); }

 private:
  std::optional<f64> temperature;  // degrees Celsius
};
}
