#include "tNoTempSensorStrategy.h"

namespace nKVOVR100 {
void tNoTempSensorStrategy::process(const tCalibrationContext&, const tChannelSamples& samples, tStatus2& status) {
  constexpr i32 kErrorTemperatureOutOfRange = -200113;
  constexpr f64 kLowest = -128.0, kHighest = 127.0;  // it is stored in one byte
  if (samples.empty() || samples.front().empty()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  const f64 entered = samples.front().front();
  if (entered >= kLowest && entered <= kHighest)
    temperature = entered;
  else
    status.setCode(kErrorTemperatureOutOfRange, "kvovru");
}

void tNoTempSensorStrategy::commit(u32, iCalibrationStorage& storage, tStatus2& status) {
  if (status.isFatal() || !temperature) return;
  tCalibrationContext field;  // the storage takes it for the kind that it is set to
  field.setValue(kExternalCalibrationTemperature, *temperature, status);
  storage.writeCalibrationValue(field, tValue<f64>(*temperature), status);
}
}
