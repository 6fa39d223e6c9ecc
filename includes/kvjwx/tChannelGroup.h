#pragma once
#include "kvjwx/tDigChannelExpert.h"

namespace nKVJWX100 {
class tChannelGroup {  // all channels of a task on one device
 public:
  virtual ~tChannelGroup() = default;
  virtual void initialize(tDigDeviceCapabilities* newCapabilities, tVector<tDigChannelExpert*>* newChannels, tLineTree* newLineTree,
                          tStatus2& status) {
    if (status.isFatal()) return;
    capabilities = newCapabilities;
    channels = newChannels;
    lineTree = newLineTree;
  }
  // Compiles the channels, of which the first tells the direction. Gives each line its place in a sample: the ports in ascending
  // order, each with the bytes of all its lines.
  virtual void compile(tStatus2& status);
  virtual void setCoercedAndMarkVerified(tStatus2& status) {
    for (tDigChannelExpert* channel : *channels) channel->setCoercedAndMarkVerified(status);
  }
  void setInputStreamID(u32 id, tStatus2& status) {
    for (tDigChannelExpert* channel : *channels) channel->setInputPrimitiveID(id, status);
  }
  void setOutputStreamID(u32 id, tStatus2& status) {
    for (tDigChannelExpert* channel : *channels) channel->setOutputPrimitiveID(id, status);
  }
  tDirection getDirection() const { return direction; }

 protected:
  tDigDeviceCapabilities* capabilities = nullptr;
  tVector<tDigChannelExpert*>* channels = nullptr;  // the device expert's list
  tLineTree* lineTree = nullptr;
  tDirection direction = kInput;
};
}
