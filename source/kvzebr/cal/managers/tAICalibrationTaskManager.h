#pragma once
#include "tDeviceIdentity.h"
#include "tHiddenTask.h"

namespace nKVOVR100 {
struct tRawMeasurement {
  u32 positiveInput = 0, negativeInput = 0;  // multiplexer codes
  const tScaledDecimalRange& range;
  u32 timebaseDivisor = 0;
  u32 samplesPerChannel = 0;
  i32 coupling = kDC;  // or kAC
};

class tAICalibrationTaskManager {  // measures raw codes of a module, outside any task of its users
 public:
  tAICalibrationTaskManager(const tDeviceIdentity& module, const tWString& hostName) : module(module), hostName(hostName) {}

  void configureChannels(const tRawMeasurement& measurement, const tVector<u32>& channels, tStatus2& status);  // by their place in the product
  tVector<i32> readRaw(tStatus2& status);                                                                      // codes of all channels side by side
  tVector<f64> readChannelMeans(tStatus2& status);
  void destroyTask(tStatus2& status) { task.destroy(status); }  // runs whatever the status holds

 private:
  const char16_t* findChannel(const tRawMeasurement& measurement) const;
  void createChannel(const tRawMeasurement& measurement, u32 channel, tStatus2& status);
  void readSamples(i32* codes, tStatus2& status);
  void setAttributes(const tRawMeasurement& measurement, tStatus2& status);

  const tDeviceIdentity module;
  const tWString hostName;
  tHiddenTask task;
  u32 channelCount = 0, samplesPerChannel = 0;
};
}
