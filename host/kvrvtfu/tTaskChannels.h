#pragma once
#include "hostChannels.h"
#include "kvtoq/iTask.h"
#include "kvviq/hostTest.h"
#include "tWordsToAll.h"

namespace nKVQYAI100 {
using nKVVIQ200::iDeviceExpert;
using nKVVIQ200::tPhysicalChannelConfiguration;
using nKVVUX100::tGUID;

template <class T>
T* queryExpert(iDeviceExpert& expert, tStatus2& status) {  // null: not offered
  return nKVVUX100::objectCast<T>(expert.queryExpertInterface(nKVVUX100::classOf<T>(), status));
}
void refuseAttribute(u32 id, tStatus2& status);  // -200452, with the ID

struct tTaskDevice {  // a device expert; parents stand before their children
  tGUID guid;
  tNString className;  // one device may have several experts
  iDeviceExpert* expert = nullptr;
  iDeviceExpert* parent = nullptr;  // null: an outermost device
};
struct tTaskChannel {
  bool isInput() const;
  bool isOutput() const { return !isHidden && !isInput(); }
  void queryAttributes(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) const;  // appends one for each of its lines

  tCIWString name;
  i32 type = 0;
  bool isHidden = false;
  tVector<tPhysicalChannelConfiguration> chain;  // from the lowest device up
  iDeviceExpert* lowestDevice = nullptr;         // null: a channel without an expert of the library
  iDeviceExpert* outermostDevice = nullptr;
  u32 plainOffset = 0;
  std::unique_ptr<tHostChannelExpert> expert;
};

// Makes and owns the channels of a task and the device experts that serve them, also the hidden channels that experts ask the task
// object for. Parents know their children for good, so a module whose channels are gone can remain: experts pass it over.
class tTaskChannels : public nKVTOQ100::iChannelManager {
 public:
  tTaskChannels(u32 taskNumber, nHostTest::tTaskObject& taskObject, tStatus2& status);
  ~tTaskChannels() override;

  // All of them or none: a call that fails also drops the trees of device experts that it made.
  void create(const tWString& physicalChannels, i32 usageType, i32 channelType, bool isGrouped, tVector<tCIWString>& createdNames, tStatus2& status);
  void createWatchdog(const tCIWString& deviceName, tStatus2& status);  // of a new task, in place of channels
  iDeviceExpert* getWatchdog() const { return watchdog; }               // null: another kind of task

  const std::vector<std::unique_ptr<tTaskChannel>>& getAll() const { return channels; }
  const tTaskChannel* find(const tCIWString& name, tStatus2& status) const;  // none: -200486
  bool hasInputs() const;
  bool hasOutputs() const;
  bool canBeRead() const;  // it has inputs, or output lines, whose states the library reads back
  const std::vector<tTaskDevice>& getDevices() const { return devices; }
  const tVector<tGUID>& getOutermostDevices() const { return outermostDevices; }
  tPlainDevice& getPlainDevice() { return plainDevice; }
  tWordsToAll& getWordsToAll() { return wordsToAll; }
  u32 getRevision() const { return revision; }  // changes when a channel comes or goes

  void getChannelNames(tVector<tCIWString>& names, tStatus2& status) override;
  void getChannelAttributes(const tVector<tCIWString>& names, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override;
  void getChannelsWithAttribute(u32 id, tVector<tCIWString>& names, tStatus2& status) override;
  void getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<tPhysicalChannelConfiguration>& configurations,
                                        tStatus2& status) override;

 private:
  struct tCounts {
    std::size_t channels, devices;
  };
  tCounts count() const { return {channels.size(), devices.size()}; }
  void takeBack(const tCounts& before);
  void tellNewDevices(const tCounts& before, tStatus2& status);

  tTaskChannel* createChannel(const tCIWString& name, const tCIWString& deviceName, const tVector<tCIWString>& physicalNames, i32 channelType,
                              bool isHidden, tStatus2& status);
  iChannelExpert* createHiddenChannel(const nKVVIQ200::tLocalChannelSpecification& wanted, tStatus2& status);
  iChannelExpert* createExperts(tTaskChannel& channel, const tGUID& device, const tCIWString& deviceName, const tVector<tCIWString>& physicalNames,
                                tStatus2& status);
  iDeviceExpert* needDeviceExpert(const nKVZODCF100::tPhysicalChannelRecord& record, iDeviceExpert* parent, tStatus2& status);
  void removeChannel(const tCIWString& name, tStatus2& status);
  void disable(const tTaskChannel& channel, tStatus2& status);
  std::size_t findOutermost(std::size_t device) const;
  void deleteTreesFrom(std::size_t first);

  u32 taskNumber;
  nHostTest::tTaskObject& taskObject;
  tOpenConfiguration configuration;
  std::vector<tTaskDevice> devices;
  tVector<tGUID> outermostDevices;
  iDeviceExpert* watchdog = nullptr;  // among the devices
  std::vector<std::unique_ptr<tTaskChannel>> channels;
  tPlainDevice plainDevice;
  tWordsToAll wordsToAll;
  u32 revision = 0;
};
}
