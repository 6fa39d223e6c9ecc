#pragma once
#include "tTaskStrategy.h"

namespace nKVQYAI100 {
// Finds the device and timing attributes of a task at its outermost device experts. Channel names pick the devices; none means all,
// also those without channels. Lists are appended to, in the order of the devices. Once a strategy stands, it answers for the timing
// of the task as a whole.
class tTaskAttributes {
 public:
  tTaskAttributes(tTaskChannels& channels, const tTaskStrategy& strategy) : channels(channels), strategy(strategy) {}
  void queryDevices(u32 id, const tVector<tCIWString>& channelNames, tVector<iAttribute*>& attributes, tStatus2& status) const;
  void queryTiming(u32 id, const tVector<tCIWString>& channelNames, tVector<iAttribute*>& attributes, tStatus2& status) const;

  template <class K>
  typename tAttributeKey<K>::tValue readTiming(tAttributeKey<K> key, tStatus2& status) const {  // of the first device that has it, else 0
    tVector<iAttribute*> found;
    queryTiming(key, {}, found, status);
    auto* attribute = found.empty() ? nullptr : nKVVIQ200::castToAttribute<typename tAttributeKey<K>::tValue>(found[0], status);
    return attribute ? attribute->getValue(status) : 0;
  }

 private:
  bool isPicked(const iDeviceExpert* outermost, const tVector<tCIWString>& channelNames, tStatus2& status) const;
  tTaskChannels& channels;
  const tTaskStrategy& strategy;
};
}
