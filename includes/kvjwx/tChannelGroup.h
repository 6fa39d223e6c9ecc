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
  virtual void compile(tStatus2& status) {  // compiles the channels; the first one tells the direction
    for (tDigChannelExpert* channel : *channels) channel->compile(status);
    if (!channels->empty()) direction = (*channels)[0]->getChannelType();
  }
  virtual void setCoercedAndMarkVerified(tStatus2& status) {
    for (tDigChannelExpert* channel : *channels) channel->setCoercedAndMarkVerified(status);
  }
  void setInputStreamID(u32 id, tStatus2& status) {
    for (tDigChannelExpert* channel : *channels) channel->setInputPrimitiveID(id, status);
  }
  void setOutputStreamID(u32 id, tStatus2& status) {
    for (tDigChannelExpert* channel : *channels) channel->setOutputPrimitiveID(id, status);
  }
  u32 getDirection() const { return direction; }

 protected:
  tDigDeviceCapabilities* capabilities = nullptr;
  tVector<tDigChannelExpert*>* channels = nullptr;  // the device expert's list
  tLineTree* lineTree = nullptr;
  u32 direction = 0;
};
}
