#pragma once
#include "tCalibrationTaskFacade.h"

namespace nKVWEZPR4TUH100 {
// The task through which a calibration sets up analog inputs and reads them. Procedures and the data suppliers of calibrators own one.
class tAITaskFacade : public tCalibrationTaskFacade {
 public:
  void configure(const tCalibrationContext& context, tStatus2& status) override;
  void addChannels(const tWString& physicalChannels, i32 usage, tStatus2& status) override {
    addChannelsOfType(physicalChannels, usage, kAnalogInput, status);
  }

  // Both give a list for each of the channel names. Fewer samples than were asked for: -200697, and none are given.
  void readRawSamples(tVector<tVector<f64>>& samples, u64 samplesPerChannel, tStatus2& status);
  void readScaledSamples(tVector<tVector<f64>>& samples, u64 samplesPerChannel, tStatus2& status);

 private:
  void setChannelsToRead(tStatus2& status);
  template <class T>
  void readChannelBlocks(nKVQYRL100::iScaler::tScaledDataFormat format, tVector<tVector<f64>>& samples, u64 samplesPerChannel, tStatus2& status);

  f64 readTimeout = 10.0;  // s
};
}
