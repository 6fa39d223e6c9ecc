#pragma once
#include "tDeviceExpert.h"

namespace nKVOVX100 {
// A channel behind an accessory, as the child of the module's channel. It adds attributes, or puts its own in front of the module's.
class tAccessoryChannelExpert : public tChannelExpert {
 public:
  using tChannelExpert::queryChannelAttributePtr;
  using tChannelExpert::tChannelExpert;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }

 private:
  virtual iAttribute* queryOwnAttribute(u32 id, tStatus2& status) = 0;  // null: the parent answers
};

// What the experts of accessories have in common. The host makes one by name below the expert of a module, or of another accessory.
// It has no part in the acquisition, and leaves all questions about the device to that parent.
class tAccessoryDeviceExpert : public tDeviceExpert {
 public:
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* queryDeviceAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  void exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  void analyzeChannels(tStatus2&) override {}
  void analyzeTiming(tStatus2&) override {}
  void compile(tStatus2&) override {}

 protected:
  tDeviceIdentity identify(tStatus2&) override { return {}; }  // `product` is to be the module's
  void setUp(tStatus2&) override {}
  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }

  template <class T, class... A>
  iChannelExpert* addChannel(tStatus2& status, const tCIWString& name, const A&... arguments) {
    return channels.add(std::unique_ptr<T>(newObject<T>(status, name, task, arguments..., status)), name, status);
  }

 private:
  tChannelList<tAccessoryChannelExpert> channels;
};
}
