#include "tLM50CalibrationTemperature.h"
#include "tAICalibrationTaskManager.h"
#include "errorCodes.h"

KV_REGISTER_CLASS(nKVOVR100::tLM50CalibrationTemperature);

namespace nKVOVR100 {
f64 tLM50CalibrationTemperature::measureRawMean(tStatus2& status) const {
  constexpr u32 kSampleCount = 1000;
  const tInputRecord* input = module.product->analogInput;
  if (!input || !input->converter || !input->frontEnd || !input->frontEnd->ranges || input->frontEnd->ranges->ranges.empty())
    status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return 0.0;
  tAICalibrationTaskManager sensor(module, hostName);
  sensor.setSampleWidth(sizeof(i32), status);
  sensor.configureChannel({.positiveInput = kAnalogGroundCode,
                           .negativeInput = kBoardSensorCode,
                           .range = *input->frontEnd->ranges->ranges.front(),
                           .timebaseDivisor = input->converter->singleChannelTicks,
                           .samplesPerChannel = kSampleCount},
                          0, status);
  const tVector<f64> means = sensor.readChannelMeans(status);
  sensor.destroyTask(status);
  return status.isFatal() ? 0.0 : means.front();
}

f64 tLM50CalibrationTemperature::getTemperature(tStatus2& status) {
  constexpr f64 kVoltsAtZero = 0.5, kDegreesPerVolt = 100.0;
  if (!module.product || !scaler) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal() || module.isSimulated) return 0.0;
  if (!module.product->calibration || !module.product->calibration->hasBoardSensor) status.setCode(kErrorNoTemperature, "kvovru");
  const f64 raw = measureRawMean(status);
  const f64 voltage = scaler->scale(raw, status);
  return status.isFatal() ? 0.0 : (voltage - kVoltsAtZero) * kDegreesPerVolt;
}
}
