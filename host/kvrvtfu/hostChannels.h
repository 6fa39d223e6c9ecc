#pragma once
#include "kvqyel/expressions.h"
#include "kvqyrl/streams.h"
#include "kvviq/iChannelExpert.h"
#include "kvviq/iTimingExpert.h"
#include "kvviq/tAttribute.h"
#include "kvzodcf/tZODConfiguration.h"

#include <memory>
#include <vector>

namespace nKVQYAI100 {
using nKVJOXT100::tStatus2;
using nKVRVTA100::tAttributeKey;
using nKVVIQ200::iAttribute;
using nKVVIQ200::iChannelExpert;
using nKVVUX100::tClass;
using nKVVUX100::tObject;

struct tOpenConfiguration : nKVZODCF100::tZODConfiguration {
  explicit tOpenConfiguration(tStatus2& status) { initialize(u"", 0, status); }
};

class tHostAttributes {  // attributes that the host itself owns
 public:
  tHostAttributes(u32 taskNumber, nKVVIQ200::iAttributeOwner* owner) : taskNumber(taskNumber), owner(owner) {}
  template <class... K>
  void add(const tAttributeKey<K>&... keys) {
    (addOne<typename tAttributeKey<K>::tValue>(keys), ...);
  }
  nKVVIQ200::tAttributeBase* find(u32 id) const;
  template <class K>
  auto& get(tAttributeKey<K> key) const {  // only of those added
    return static_cast<nKVVIQ200::tAttribute<typename tAttributeKey<K>::tValue>&>(*find(key));
  }
  void exportAll(nKVVUX100::iObjectWriter& writer, tStatus2& status) const;
  void checkAllocation(i32& status) const { mergeStatus(status, additions); }  // before any `get`

 private:
  template <class T>
  void addOne(u32 id);
  u32 taskNumber;
  nKVVIQ200::iAttributeOwner* owner;
  std::vector<std::unique_ptr<nKVVIQ200::tAttributeBase>> attributes;
  i32 additions = 0;  // their status
};

// Stands for a channel: owns what belongs to the host, and asks the library's expert for the rest.
class tHostChannelExpert : public iChannelExpert {
 public:
  tHostChannelExpert(i32 channelType, iChannelExpert* parent, tHostAttributes own);  // no parent: a channel without an expert of the library
  void setChildChannelExpert(iChannelExpert&, tStatus2&) override {}                 // always the lowest
  iAttribute* queryChannelAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  tObject* queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status) override;
  tObject* queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  const tHostAttributes& getOwnAttributes() const { return own; }
  void setPhysicalChannels(i32 channelType, const tVector<tCIWString>& names, tStatus2& status);  // of a channel without parent

 private:
  tHostAttributes own;
  iChannelExpert* parent;
};

// Serves the channels of a task that have no expert of the library. A frame has one f64 for each.
class tPlainDevice : public nKVVIQ200::iTimingExpert, public nKVQYRL100::iInputStream {
 public:
  explicit tPlainDevice(u32 taskNumber, nKVVIQ200::iAttributeOwner* owner);
  void checkAllocation(i32& status) const { timing.checkAllocation(status); }
  u32 addChannel(i32 channelType, const tHostChannelExpert& expert, tStatus2& status);  // its byte offset in a frame
  void removeChannel(const tHostChannelExpert& expert) {
    std::erase_if(channels, [&](const tChannel& one) { return one.expert == &expert; });
  }
  u32 getFrameSize() const { return static_cast<u32>(channels.size() * sizeof(f64)); }
  void start();  // pulses go out at once
  u64 read(void* frames, u32 frameSize, u64 frameCount, f64 timeout, tStatus2& status) override;
  void write(const void* frames, u64 frameCount, tStatus2& status);

  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryTimingAttributePtr(id, status); }
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2&) override { return timing.find(id); }
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { timing.exportAll(writer, status); }

 private:
  struct tChannel {
    i32 type;
    const tHostChannelExpert* expert;
    u64 firstPulse = 0;
  };
  u32 taskNumber;
  tHostAttributes timing;
  std::vector<tChannel> channels;
  u64 framesRead = 0;  // since the start
};
nKVQYRL100::iScaler* createPlainScaler(u32 offset, bool isOutput, tStatus2& status);
bool isPlainChannel(const nKVVUX100::tGUID& device, const tCIWString& channel);
}
