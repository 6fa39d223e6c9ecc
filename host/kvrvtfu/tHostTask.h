#pragma once
#include "hostChannels.h"
#include "kvgufu/sync.h"
#include "kvqyai/hostTest.h"
#include "kvtoq/iSynchronizationStrategy.h"
#include "taskTransfer.h"

#include <atomic>

namespace nKVQYAI100 {
using nKVVIQ200::iDeviceExpert;
using nKVVIQ200::tPhysicalChannelConfiguration;
using nKVVUX100::tGUID;

struct tTaskDevice {  // a device expert; parents stand before their children
  tGUID guid;
  tNString className;  // one device may have several experts
  iDeviceExpert* expert = nullptr;
  iDeviceExpert* parent = nullptr;  // null: an outermost device
};
struct tTaskChannel {
  tCIWString name;
  i32 type = 0;
  bool isHidden = false;
  tVector<tPhysicalChannelConfiguration> chain;  // from the lowest device up
  iDeviceExpert* lowestDevice = nullptr;         // null: a channel without an expert of the library
  iDeviceExpert* outermostDevice = nullptr;
  u32 plainOffset = 0;
  std::unique_ptr<tHostChannelExpert> expert;
};

void refuseAttribute(u32 id, tStatus2& status);  // -200452, with the ID

class tHostTask : public tTask,
                  public nKVTOQ100::iTaskDoneAccessor,
                  public nKVTOQ100::iChannelManager,
                  public nKVTOQ100::iRemoteTargetAccessor,
                  public nKVTOQ100::iSyncStrategyTaskFacade,
                  public nKVTOQ100::iControlOperationExecutor {
 public:
  tHostTask(const tWString& name, const tWString& target, tStatus2& status);
  ~tHostTask() override;

  void createChannels(const tWString& physicalChannels, i32 usageType, i32 channelType, bool isGrouped, tVector<tCIWString>& createdNames,
                      tStatus2& status);
  const std::vector<std::unique_ptr<tTaskChannel>>& getChannels() const { return channels; }
  const tTaskChannel* findChannel(const tCIWString& name, tStatus2& status) const;  // none: -200486
  void queryChannelAttributes(const tTaskChannel& channel, u32 id, tVector<iAttribute*>& attributes,
                              tStatus2& status) const;  // one for each of its lines
  void queryTimingAttributes(u32 id, const tVector<tCIWString>& channelNames, tVector<iAttribute*>& attributes, tStatus2& status);
  template <class K>
  typename tAttributeKey<K>::tValue readTiming(tAttributeKey<K> key, tStatus2& status);  // of the first device that has it, else 0
  void run(tStatus2& status);                                                            // start and stop, as the task's own transfers do it
  void endRun(tStatus2& status);
  void end(tStatus2& status) { lowerTo(kIdle, status); }
  void setNotVerified() { isVerified = false; }
  bool isRunning() const { return state == kRunning; }
  bool isEnded() const { return isAborted || !isRunning(); }
  tPlainDevice& getPlainDevice() { return plainDevice; }
  nHostTest::tTaskObject& getTaskObject() { return taskObject; }
  const std::vector<tTaskDevice>& getTaskDevices() const { return devices; }
  iSyncObject* getMutex() const { return mutex; }

  tObject* queryInterface(const tClass& wanted, tStatus2& status) override;
  void verify(tStatus2& status) override;
  void reserve(tStatus2& status) override;
  void commit(tStatus2& status) override;
  void start(tStatus2& status) override;
  void stop(tStatus2& status) override;
  void uncommit(tStatus2& status) override;
  void unreserve(tStatus2& status) override;
  void abort(tStatus2& status) override;
  tReader* getReader(tStatus2& status) override;
  tWriter* getWriter(tStatus2& status) override;
  tReaderValueCache& getReaderValueCache() override { return readerValueCache; }

  void waitUntilDone(f64 timeout, tStatus2& status) override;
  void getChannelNames(tVector<tCIWString>& names, tStatus2& status) override;
  void getChannelAttributes(const tVector<tCIWString>& names, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override;
  void getChannelsWithAttribute(u32 id, tVector<tCIWString>& names, tStatus2& status) override;
  void getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<tPhysicalChannelConfiguration>& configurations,
                                        tStatus2& status) override;
  u32 getTargetKind(tStatus2& status) override { return taskObject.isRemote(status); }
  void getTargetName(tWString& name, tStatus2& status) override;

  nKVQY100::iStorageSession* getStorageSession(tStatus2& status) override;
  const tVector<tGUID>& getDevices(tStatus2&) override { return outermostDevices; }
  void getDeviceExperts(tVector<nKVVIQ200::iDeviceExpertAccessor*>& experts, tStatus2& status) override;
  void getTimingExperts(tVector<nKVVIQ200::iTimingExpert*>& experts, tStatus2& status) override;
  u32 performControlOperations(const tVector<nKVWAJ100::tControlOperation>& operations, tStatus2& status) override;

 private:
  enum tState { kIdle, kReserved, kCommitted, kRunning };
  enum tPhase { kCommitPhase, kStartPhase, kStopPhase, kUncommitPhase };
  void note(const char* call) { noteTaskCall(number, call); }

  iChannelExpert* createChannel(const tCIWString& name, const tCIWString& deviceName, const tVector<tCIWString>& physicalNames, i32 channelType,
                                bool isHidden, tStatus2& status);
  iChannelExpert* createExperts(tTaskChannel& channel, const tGUID& device, const tCIWString& deviceName, const tVector<tCIWString>& physicalNames,
                                tStatus2& status);
  iDeviceExpert* needDeviceExpert(const nKVZODCF100::tPhysicalChannelRecord& record, iDeviceExpert* parent, tStatus2& status);
  void removeChannel(const tCIWString& name, tStatus2& status);
  void deleteDevicesFrom(std::size_t first, tStatus2& status);

  void raiseTo(tState wanted, tStatus2& status);
  void lowerTo(tState wanted, tStatus2& status);
  void analyzeAndCompile(tStatus2& status);
  void chooseStrategy(tStatus2& status);
  void reserveRuntime(tStatus2& status);
  void commitRuntime(tStatus2& status);
  void startDevices(tStatus2& status);
  void perform(tPhase phase, tStatus2& status);
  void performOfStrategy(tPhase phase, tStatus2& status);

  u32 number;
  nHostTest::tTaskObject taskObject;
  std::atomic<nKVWAJ110::iRuntime*> runtime = nullptr;  // for `abort`
  iSyncObject* mutex = nullptr;
  tOpenConfiguration configuration;
  nKVQY100::iStorageSession* session = nullptr;
  std::vector<tTaskDevice> devices;
  tVector<tGUID> outermostDevices;
  std::vector<std::unique_ptr<tTaskChannel>> channels;
  tPlainDevice plainDevice;
  nKVTOQ100::iSynchronizationStrategy* strategy = nullptr;
  std::size_t strategyDeviceCount = 0;
  tTaskReader reader;
  tTaskWriter writer;
  tReaderValueCache readerValueCache;
  tState state = kIdle;
  tState stateBeforeStart = kIdle;
  bool isVerified = false;
  std::atomic<bool> isAborted = false;
};

template <class K>
typename tAttributeKey<K>::tValue tHostTask::readTiming(tAttributeKey<K> key, tStatus2& status) {
  tVector<iAttribute*> found;
  queryTimingAttributes(key, {}, found, status);
  auto* attribute = found.empty() ? nullptr : nKVVIQ200::castToAttribute<typename tAttributeKey<K>::tValue>(found[0], status);
  return attribute ? attribute->getValue(status) : 0;
}
}
