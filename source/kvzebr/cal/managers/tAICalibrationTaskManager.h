#pragma once
#include "tDeviceIdentity.h"
#include "tHiddenTask.h"

namespace nKVOVR100 {
struct tRawMeasurement {
  u32 positiveInput = 0, negativeInput = 0;  // multiplexer codes
  const tScaledDecimalRange& range;
  u32 timebaseDivisor = 0;
  u32 samplesPerChannel = 0;
  i32 coupling = kDC;    // or kAC
  bool isSigned = true;  // how means take the codes
};

// Measures raw codes of a module for calibration, outside any task of its users. Configure the channels, read, then `destroyTask`.
class iAIRuntimeManager : public virtual tObject {
 public:
  virtual void prepare(tStatus2& status) = 0;
  // Channels go by their place in the product.
  virtual void configureChannels(const tRawMeasurement& measurement, const tVector<u32>& channels, tStatus2& status) = 0;
  void configureChannel(const tRawMeasurement& measurement, u32 channel, tStatus2& status) { configureChannels(measurement, {channel}, status); }
  virtual u32 readRaw(void* codes, tStatus2& status) = 0;  // of all channels side by side; gives the samples read per channel
  virtual tVector<f64> readChannelMeans(tStatus2& status) = 0;
  virtual void destroyTask(tStatus2& status) = 0;                    // runs whatever the status holds
  virtual void setSampleWidth(u32 byteCount, tStatus2& status) = 0;  // of a code: 2, as at first, or 4
  virtual u32 getSampleWidth(const tStatus2& status) const = 0;
  virtual void* getSampleBuffer(const tStatus2& status) = 0;  // with the codes behind the latest means; null before the first configuration
  virtual void finish(tStatus2& status) = 0;
};

// The part of a raw measurement that doesn't depend on how it is taken: room for the codes of one reading, and their width.
class tBufferManagedAIRuntimeManager : public iAIRuntimeManager {
 public:
  tVector<f64> readChannelMeans(tStatus2& status) override;
  void setSampleWidth(u32 byteCount, tStatus2& status) override;
  u32 getSampleWidth(const tStatus2& status) const override { return status.isFatal() ? 0 : sampleWidth; }
  void* getSampleBuffer(const tStatus2& status) override { return status.isFatal() ? nullptr : buffer.data(); }

 protected:
  void resizeBuffer(const tRawMeasurement& measurement, const tVector<u32>& channels, tStatus2& status);

  u32 sampleWidth = sizeof(i16), samplesPerChannel = 0, channelCount = 0;

 private:
  bool isSigned = true;
  tVector<u8> buffer;  // for codes of either width
};

// Measures raw codes by a hidden task on the module. `tLM50CalibrationTemperature` reads its sensor with it.
class tAICalibrationTaskManager : public tBufferManagedAIRuntimeManager {
 public:
  tAICalibrationTaskManager(const tDeviceIdentity& module, const tWString& hostName) : module(module), hostName(hostName) {}

  void prepare(tStatus2&) override {}  // each reading commits the task and releases it
  void configureChannels(const tRawMeasurement& measurement, const tVector<u32>& channels, tStatus2& status) override;
  u32 readRaw(void* codes, tStatus2& status) override;
  void destroyTask(tStatus2& status) override { task.destroy(status); }
  void finish(tStatus2&) override {}
  f64 queryDevice223B(tStatus2& status) const;  // what the host keeps of the module under this number

 private:
  const char16_t* findChannel(const tRawMeasurement& measurement) const;
  void createChannel(const tRawMeasurement& measurement, u32 channel, tStatus2& status);
  void setAttributes(const tRawMeasurement& measurement, tStatus2& status);
  u32 readSamples(void* codes, tStatus2& status);

  const tDeviceIdentity module;
  const tWString hostName;
  tHiddenTask task;
};
}
