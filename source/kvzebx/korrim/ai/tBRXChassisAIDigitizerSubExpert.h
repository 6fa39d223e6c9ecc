#pragma once
#include "tBRXChassisAIChannelExpert.h"

namespace nKVOVX100 {
// The scan of a chassis's analog inputs: makes the channels, keeps them in order, and lays their samples out in a frame.
// A member of the chassis's device expert, which lends it the list.
class tBRXChassisAIDigitizerSubExpert {
 public:
  tBRXChassisAIDigitizerSubExpert(tChassisInputChannels& channels, const tDeviceIdentity& chassis) : channels(channels), chassis(chassis) {}

  iChannelExpert* createChannel(iTaskFacade* task, const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                iChannelExpert* parentChannel, tStatus2& status);
  void analyzeChannels(tStatus2& status);  // a hidden ground reference comes first

  struct tLayout {
    u32 sampleWidth = 0, bytesPerScan = 0;  // all samples take the bytes of the widest
  };
  // The steps of a compile, in their order.
  tScanTransfer computeScanState(tVector<nKVOVR100::tAIFrontEndChannelRecord>& records, tStatus2& status);
  tLayout computeSampleLayout(tStatus2& status);
  void placeChannels(u32 streamID, u32 sampleWidth, tStatus2& status);

 private:
  template <class tVisit>
  u32 walkFrame(u32 sampleWidth, const tVisit& visit, tStatus2& status);

  tChassisInputChannels& channels;
  const tDeviceIdentity& chassis;
};

// The list of an analog input task has no other channels.
inline tBRXChassisAIChannelExpert& asAnalog(tChassisInputChannelExpert& channel) { return static_cast<tBRXChassisAIChannelExpert&>(channel); }
}
