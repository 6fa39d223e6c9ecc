#include "tHostTask.h"
#include "kvgufu/iThread.h"
#include "kvqyai/utilities.h"

#include <algorithm>
#include <mutex>

namespace nKVQYAI100 {
using namespace nKVRVTA100;
using nKVJOXT100::tLocalStatus;
using nKVVIQ200::iControlProviderExpert;
using nKVVIQ200::iTimingExpert;
using nKVVUX100::classOf;
using nKVVUX100::objectCast;
using nKVZODCF100::tPhysicalChannelRecord;

namespace {
constexpr const char* kComponent = "kvrvtfu";
constexpr i32 kNameGivenTwice = -200003, kUnknownPhysicalChannel = -200170, kUnknownDevice = -200220, kOtherDevice = -200648;
constexpr i32 kNotInTask = -200486, kNoAttribute = -200452, kRuntimeCannotReserve = -88708, kDeviceNotUsable = -200324;

struct tTaskCalls {
  std::mutex lock;
  tVector<tNString> calls;
  u32 lastNumber = 0;
  u32 taskCount = 0;
};
tTaskCalls& getCalls() {
  static tTaskCalls& calls = *new tTaskCalls;
  return calls;
}
u32 addTask() {
  const std::lock_guard guard(getCalls().lock);
  ++getCalls().taskCount;
  return ++getCalls().lastNumber;
}

struct tUsageKey {
  i32 channelType;
  u32 key;
};
constexpr tUsageKey kUsageKeys[] = {{kAnalogInput, kInputUsage},
                                    {kAnalogOutput, kOutputUsage},
                                    {kCounterInput, kCounterUsage},
                                    {kCounterOutput, kCounterOutputUsage}};

bool isInput(const std::unique_ptr<tTaskChannel>& channel) {
  return channel->type == kAnalogInput || channel->type == kCounterInput || channel->type == kDigitalInput;
}
bool isOutput(const std::unique_ptr<tTaskChannel>& channel) { return !channel->isHidden && !isInput(channel); }

class tOwnedOperations : public nKVTOQ100::tControlOperationList {
 public:
  void add(nKVTOQ100::iControlOperation* const& operation, tStatus2& status) override {
    if (!status.isFatal()) operations.emplace_back(operation);
  }
  std::vector<std::unique_ptr<nKVTOQ100::iControlOperation>> operations;
};
}

void noteTaskCall(u32 taskNumber, const tNString& call) {
  const std::lock_guard guard(getCalls().lock);
  getCalls().calls.push_back(formatText("%u ", taskNumber) + call);
}

tHostTask::tHostTask(const tWString& name, const tWString& target, tStatus2& status)
    : number(addTask()), taskObject(target), configuration(status), plainDevice(number, &taskObject), reader(*this, number), writer(*this) {
  taskObject.name = name.empty() ? formatWide("%u", number) : name;
  taskObject.channelMaker = [this](const nKVVIQ200::tLocalChannelSpecification& wanted, tStatus2& status) {
    return createChannel(wanted.name, wanted.endpointDevice, wanted.physicalChannelNames, 0, true, status);
  };
  taskObject.channelDisabler = [this](const tCIWString& channel, tStatus2& status) { removeChannel(channel, status); };
  mutex = syncOpen(tSyncParameters(), status);
  note("create");
}

tHostTask::~tHostTask() {
  note("destroy");
  tStatus2 own;  // the way down has told its errors
  taskObject.channelMaker = nullptr;
  taskObject.channelDisabler = nullptr;
  nKVVUX100::deleteObject(strategy, own);
  deleteDevicesFrom(0, own);
  nKVQY100::tStorageSessionBuilderAndBroker::releaseSession(session, own);
  syncClose(mutex);
  const std::lock_guard guard(getCalls().lock);
  --getCalls().taskCount;
}

// Channels

void tHostTask::createChannels(const tWString& physicalChannels, i32 usageType, i32 channelType, bool isGrouped, tVector<tCIWString>& createdNames,
                               tStatus2& status) {
  struct tWanted {
    tCIWString name, device;
    tVector<tCIWString> physicalNames;
  };
  note((tNString("channel ") + toNarrow(physicalChannels) + formatText(" %d %d", usageType, channelType)).c_str());
  tVector<tCIWString> names, created;
  std::vector<tWanted> wanted;
  parseColonSyntaxStringToVectorW(physicalChannels, names, status);
  for (const tCIWString& name : names) {
    tCIWString device, channel;
    parseNameToComponentsW(name, device, channel, status);
    if (!isGrouped || wanted.empty()) wanted.push_back({isGrouped ? tCIWString(physicalChannels) : name, device, {}});
    if (wanted.back().device != device) status.setCode(kOtherDevice, kComponent);
    wanted.back().physicalNames.push_back(channel);
  }
  const std::size_t countBefore = channels.size();
  for (const tWanted& one : wanted) {
    iChannelExpert* expert = createChannel(one.name, one.device, one.physicalNames, channelType, false, status);
    for (const tUsageKey& usage : kUsageKeys) {
      iAttribute* attribute = expert && usage.channelType == channelType ? expert->queryChannelAttributePtr(usage.key, status) : nullptr;
      if (!attribute) continue;
      if (auto* typed = nKVVIQ200::castToAttribute<i32>(attribute, status)) typed->setAndCommit(nKVVIQ200::kStateUser, usageType, status);
    }
    created.push_back(one.name);
  }
  created.checkAllocation(status);
  if (!status.isFatal()) createdNames.insert(createdNames.end(), created.begin(), created.end());
  tLocalStatus own(status);
  while (status.isFatal() && channels.size() > countBefore) removeChannel(tCIWString(channels.back()->name), own);
}

iChannelExpert* tHostTask::createChannel(const tCIWString& name, const tCIWString& deviceName, const tVector<tCIWString>& physicalNames,
                                         i32 channelType, bool isHidden, tStatus2& status) {
  if (taskObject.hasChannel(name, status)) status.setCode(kNameGivenTwice, kComponent);
  const tGUID device = configuration.getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(deviceName, status);
  if (status.isFatal()) return nullptr;
  auto channel = std::make_unique<tTaskChannel>();
  channel->name = name;
  channel->type = channelType;
  channel->isHidden = isHidden;
  iChannelExpert* libraryExpert = nullptr;
  const bool isPlain = std::all_of(physicalNames.begin(), physicalNames.end(), [&](const auto& one) { return isPlainChannel(device, one); });
  if (!isPlain) libraryExpert = createExperts(*channel, device, deviceName, physicalNames, status);
  if (status.isFatal()) return nullptr;

  channel->expert = std::make_unique<tHostChannelExpert>(channelType, libraryExpert, tHostAttributes(number, &taskObject));
  if (libraryExpert) {
    libraryExpert->setChildChannelExpert(*channel->expert, status);
  } else {
    tVector<tCIWString> fullNames;
    for (const tCIWString& one : physicalNames) fullNames.push_back(deviceName + u"/" + one);
    channel->expert->setPhysicalChannels(channelType, fullNames, status);
    channel->chain = {tPhysicalChannelConfiguration(device, physicalNames, deviceName)};
    channel->plainOffset = plainDevice.addChannel(channelType, *channel->expert);
  }
  isVerified = false;
  if (!isHidden) taskObject.setChannelExpert(name, channel->expert.get());
  channels.push_back(std::move(channel));
  return channels.back()->expert.get();
}

iChannelExpert* tHostTask::createExperts(tTaskChannel& channel, const tGUID& device, const tCIWString& deviceName,
                                         const tVector<tCIWString>& physicalNames, tStatus2& status) {
  tPhysicalChannelRecord place;
  for (const tCIWString& name : physicalNames) {
    tVector<tPhysicalChannelRecord> components;
    configuration.getDeviceConfiguration().getComponentList(device, name, components, status);
    for (tPhysicalChannelRecord& one : components) {
      one.channelNames.insert(one.channelNames.begin(), place.channelNames.begin(), place.channelNames.end());
      place = std::move(one);
    }
  }
  if (status == kUnknownPhysicalChannel) status.clear().setCode(kUnknownDevice, kComponent);
  tVector<tPhysicalChannelRecord> records;
  configuration.getDeviceConfiguration().getChannelRecords(place, records, status);

  const std::size_t countBefore = devices.size();
  for (const tPhysicalChannelRecord& record : records) {
    channel.lowestDevice = needDeviceExpert(record, channel.lowestDevice, status);
    if (!channel.outermostDevice) channel.outermostDevice = channel.lowestDevice;
    channel.chain.insert(channel.chain.begin(),
                         tPhysicalChannelConfiguration(record.device, record.channelNames, record.device == device ? deviceName : u""));
  }
  iChannelExpert* expert = nullptr;
  if (!status.isFatal() && channel.lowestDevice)
    expert = channel.lowestDevice->createChannel(channel.name, nKVVIQ200::tPhysicalChannelConfigurationItr(channel.chain), status);
  if (!expert) status.setCode(kStatusNoInterface, kComponent);
  tLocalStatus own(status);
  // Parents know their children for good: only a whole new tree can go again.
  if (status.isFatal() && devices.size() > countBefore && !devices[countBefore].parent) deleteDevicesFrom(countBefore, own);
  return status.isFatal() ? nullptr : expert;
}

iDeviceExpert* tHostTask::needDeviceExpert(const tPhysicalChannelRecord& record, iDeviceExpert* parent, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  for (const tTaskDevice& one : devices)
    if (one.guid == record.device && one.className == record.expertClassName && one.parent == parent) return one.expert;
  IkojObjectEZPtr object;
  if (const IkojStorageEZPtr storage = configuration.getStorage(status))
    mergeStatus(status, statusFromResult(storage->openObject(record.device, object)));
  auto* expert = nKVVUX100::newInstanceAs<iDeviceExpert>(record.expertClassName, status);
  if (!expert) return nullptr;
  expert->initialize(&taskObject, object, status);
  if (status.isFatal()) {
    tLocalStatus own(status);
    nKVVUX100::deleteObject(expert, own);
    return nullptr;
  }
  if (parent) {
    expert->setParentExpert(parent, status);
    parent->addChildExpert(expert, status);
  } else {
    outermostDevices.push_back(record.device);
  }
  devices.push_back({record.device, record.expertClassName, expert, parent});
  return expert;
}

void tHostTask::removeChannel(const tCIWString& name, tStatus2& status) {
  const auto place = std::find_if(channels.begin(), channels.end(), [&](const auto& one) { return one->name == name; });
  if (place == channels.end()) return;
  const std::unique_ptr<tTaskChannel> channel = std::move(*place);
  channels.erase(place);
  isVerified = false;
  taskObject.setChannelExpert(channel->name, nullptr);
  if (channel->lowestDevice)
    channel->lowestDevice->disableChannel(channel->name, status);
  else
    plainDevice.removeChannel(*channel->expert);
}

void tHostTask::deleteDevicesFrom(std::size_t first, tStatus2& status) {
  for (; devices.size() > first; devices.pop_back()) {
    if (!devices.back().parent) outermostDevices.pop_back();
    nKVVUX100::deleteObject(devices.back().expert, status);
  }
}

const tTaskChannel* tHostTask::findChannel(const tCIWString& name, tStatus2& status) const {
  if (status.isFatal()) return nullptr;
  for (const auto& one : channels)
    if (one->name == name) return one.get();
  status.setCode(kNotInTask, kComponent);
  return nullptr;
}

// Steps

void tHostTask::verify(tStatus2& status) {
  note("verify");
  raiseTo(kIdle, status);
}
void tHostTask::reserve(tStatus2& status) {
  note("reserve");
  raiseTo(kReserved, status);
}
void tHostTask::commit(tStatus2& status) {
  note("commit");
  raiseTo(kCommitted, status);
}
void tHostTask::start(tStatus2& status) {
  note("start");
  run(status);
}
void tHostTask::stop(tStatus2& status) {
  note("stop");
  if (!status.isFatal()) endRun(status);
}
void tHostTask::uncommit(tStatus2& status) {
  note("uncommit");
  if (!status.isFatal()) lowerTo(kReserved, status);
}
void tHostTask::unreserve(tStatus2& status) {
  note("unreserve");
  if (!status.isFatal()) lowerTo(kIdle, status);
}
void tHostTask::abort(tStatus2& status) {
  note("abort");
  if (status.isFatal()) return;
  isAborted = true;
  if (nKVWAJ110::iRuntime* present = runtime) present->abort(status);
}

void tHostTask::run(tStatus2& status) {
  if (state == kRunning) return;
  stateBeforeStart = state;
  raiseTo(kRunning, status);
}
void tHostTask::endRun(tStatus2& status) {
  if (state == kRunning) lowerTo(stateBeforeStart, status);
}

void tHostTask::raiseTo(tState wanted, tStatus2& status) {
  if (status.isFatal() || state == kRunning) return;
  const tState before = state;
  if (!isVerified) {  // what has changed reaches the runtime from below only
    lowerTo(kIdle, status);
    analyzeAndCompile(status);
  }
  while (!status.isFatal() && state < std::max(wanted, before)) {
    if (state == kIdle)
      reserveRuntime(status);
    else if (state == kReserved)
      commitRuntime(status);
    else
      startDevices(status);
    if (!status.isFatal()) state = static_cast<tState>(state + 1);
  }
  tLocalStatus own(status);
  if (status.isFatal()) lowerTo(before, own);
}

void tHostTask::lowerTo(tState wanted, tStatus2& status) {
  for (; state > wanted; state = static_cast<tState>(state - 1)) {
    tLocalStatus own(status), ownOfRuntime(status);
    if (state == kRunning) perform(kStopPhase, own);
    if (state == kCommitted) perform(kUncommitPhase, own);
    if (state == kCommitted && runtime) runtime.load()->uncommit(ownOfRuntime);
    if (state == kReserved && runtime) runtime.load()->unreserve(ownOfRuntime);
    if (state == kReserved) taskObject.setReserved(false);
  }
}

void tHostTask::analyzeAndCompile(tStatus2& status) {
  for (std::size_t i = devices.size(); i-- > 0;) devices[i].expert->analyzeChannels(status);
  chooseStrategy(status);
  if (strategy) strategy->analyzeTiming(status);
  for (const tTaskDevice& device : devices)
    if (!device.parent) device.expert->analyzeTiming(status);
  if (strategy) strategy->compile(status);
  for (const tTaskDevice& device : devices) device.expert->compile(status);
  isVerified = !status.isFatal();
}

void tHostTask::chooseStrategy(tStatus2& status) {
  if (status.isFatal() || strategyDeviceCount == outermostDevices.size()) return;
  nKVVUX100::deleteObject(std::exchange(strategy, nullptr), status);
  strategyDeviceCount = 0;
  std::vector<nKVVIQ200::tItemList<tNString>> names;
  for (const tTaskDevice& device : devices) {
    if (device.parent) continue;
    auto* supported =
        objectCast<nKVVIQ200::iSupportedSyncStrategies>(device.expert->queryExpertInterface(classOf<nKVVIQ200::iSupportedSyncStrategies>(), status));
    names.emplace_back();
    if (supported) supported->getSupportedSyncStrategies(names.back(), status);
  }
  if (names.size() < 2) return;
  for (const tNString& name : names[0].items) {
    const auto lists = [&](const auto& one) { return std::find(one.items.begin(), one.items.end(), name) != one.items.end(); };
    if (status.isFatal() || !std::all_of(names.begin(), names.end(), lists)) continue;
    tStatus2 own;  // a name that nobody serves is passed over
    strategy = nKVVUX100::newInstanceAs<nKVTOQ100::iSynchronizationStrategy>(name, own);
    if (strategy) strategy->initialize(this, own);
    if (strategy && strategy->accepts(own) && !own.isFatal()) {
      strategyDeviceCount = outermostDevices.size();
      return;
    }
    nKVVUX100::deleteObject(std::exchange(strategy, nullptr), status);
  }
  status.setCode(kStatusNotSupported, kComponent);
}

void tHostTask::reserveRuntime(tStatus2& status) {
  taskObject.setReserved(true);
  if (!devices.empty()) {
    runtime = taskObject.getRuntime(status);
    taskObject.applyChanges(status);
    if (!status.isFatal()) runtime.load()->reserve(status);
  }
  if (status.isFatal()) taskObject.setReserved(false);
}

void tHostTask::commitRuntime(tStatus2& status) {
  nKVWAJ110::iRuntime* present = runtime;
  if (!present) return;
  present->commit(status);
  if (status == kRuntimeCannotReserve) status.clear().setCode(kDeviceNotUsable, kComponent);
  if (status.isFatal()) return;
  perform(kCommitPhase, status);
  if (!status.isFatal()) return;
  tStatus2 own;  // the first error counts
  perform(kUncommitPhase, own);
  present->uncommit(own.clear());
}

void tHostTask::startDevices(tStatus2& status) {
  isAborted = false;
  plainDevice.start();
  perform(kStartPhase, status);
  if (std::any_of(channels.begin(), channels.end(), isInput)) reader.open(status);
  if (std::any_of(channels.begin(), channels.end(), isOutput)) writer.open(status);
  tStatus2 own;  // the first error counts
  if (status.isFatal()) perform(kStopPhase, own);
}

void tHostTask::perform(tPhase phase, tStatus2& status) {
  static constexpr void (iControlProviderExpert::*kLists[])(nKVVIQ200::tControlOperationAdder&, tStatus2&) = {
      &iControlProviderExpert::addCommitControlOperations, &iControlProviderExpert::addStartControlOperations,
      &iControlProviderExpert::addStopControlOperations, &iControlProviderExpert::addUncommitControlOperations};
  const bool isWayUp = phase == kCommitPhase || phase == kStartPhase;
  if (phase == kStartPhase) performOfStrategy(phase, status);
  for (const tTaskDevice& device : devices) {
    if (device.parent || (isWayUp && status.isFatal())) continue;
    tLocalStatus own(status);
    nKVVIQ200::tItemList<nKVWAJ100::tControlOperation> list;
    auto* provider = objectCast<iControlProviderExpert>(device.expert->queryExpertInterface(classOf<iControlProviderExpert>(), own));
    if (provider) (provider->*kLists[phase])(list, own);
    performControlOperations(list.items, own);
  }
  tLocalStatus own(status);
  if (phase != kStartPhase && !(isWayUp && status.isFatal())) performOfStrategy(phase, own);
}

void tHostTask::performOfStrategy(tPhase phase, tStatus2& status) {
  if (!strategy) return;
  tOwnedOperations lists[4];
  strategy->enumerateControlOperations(lists[kCommitPhase], lists[kStartPhase], lists[kStopPhase], lists[kUncommitPhase], status);
  for (const auto& operation : lists[phase].operations)
    if (!status.isFatal()) operation->perform(*this, status);
}

u32 tHostTask::performControlOperations(const tVector<nKVWAJ100::tControlOperation>& operations, tStatus2& status) {
  nKVWAJ110::iRuntime* present = runtime;
  if (status.isFatal() || !present) return 0;
  present->performControlOperations(operations, status);
  if (!status.isFatal()) return 1;
  tStatus2 own;  // the first error counts
  present->discardControlOperations(own);
  return 0;
}

// Interfaces

tObject* tHostTask::queryInterface(const tClass& wanted, tStatus2& status) {
  const tClass offered[] = {classOf<iTaskDoneAccessor>(), classOf<iChannelManager>(), classOf<iRemoteTargetAccessor>()};
  return !status.isFatal() && std::find(std::begin(offered), std::end(offered), wanted) != std::end(offered) ? this : nullptr;
}
tReader* tHostTask::getReader(tStatus2&) { return std::any_of(channels.begin(), channels.end(), isInput) ? &reader : nullptr; }
tWriter* tHostTask::getWriter(tStatus2&) { return std::any_of(channels.begin(), channels.end(), isOutput) ? &writer : nullptr; }

void tHostTask::waitUntilDone(f64 timeout, tStatus2& status) {
  const auto isDone = [&] {
    if (isEnded()) return true;
    if (std::any_of(channels.begin(), channels.end(), isInput)) return reader.hasAllSamples(status);
    return devices.empty() || readTiming(kSampleMode, status) == kFinite;
  };
  const tJZTimeAbsolute start = tGUFSysInfo::getTime();
  while (!status.isFatal() && !isDone()) {
    const tJZTimeAbsolute now = tGUFSysInfo::getTime();
    const f64 elapsed = static_cast<f64>(now.seconds - start.seconds) + (static_cast<f64>(now.fraction) - static_cast<f64>(start.fraction)) * 0x1p-64;
    if (timeout >= 0.0 && elapsed >= timeout)
      status.setCode(kStatusUnexpected, kComponent);
    else
      tThreadUtility::sleep(1);
  }
}

void tHostTask::getChannelNames(tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  for (const auto& one : channels)
    if (!one->isHidden) names.push_back(one->name);
  names.checkAllocation(status);
}
void tHostTask::getChannelAttributes(const tVector<tCIWString>& names, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  for (const tCIWString& name : names) {
    const std::size_t countBefore = attributes.size();
    if (const tTaskChannel* channel = findChannel(name, status)) queryChannelAttributes(*channel, id, attributes, status);
    if (attributes.size() == countBefore) refuseAttribute(id, status);
  }
}
void tHostTask::getChannelsWithAttribute(u32 id, tVector<tCIWString>& names, tStatus2& status) {
  for (const auto& one : channels) {
    tVector<iAttribute*> attributes;
    if (!one->isHidden) queryChannelAttributes(*one, id, attributes, status);
    if (!attributes.empty()) names.push_back(one->name);
  }
  names.checkAllocation(status);
}
void tHostTask::getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<tPhysicalChannelConfiguration>& configurations,
                                                 tStatus2& status) {
  for (const tCIWString& name : names)
    if (const tTaskChannel* channel = findChannel(name, status)) configurations.push_back(channel->chain[0]);
  configurations.checkAllocation(status);
}
void tHostTask::getTargetName(tWString& name, tStatus2& status) {
  if (!status.isFatal()) taskObject.getHostName(name);
}

nKVQY100::iStorageSession* tHostTask::getStorageSession(tStatus2& status) {
  tWString host;
  if (!session) session = nKVQY100::tStorageSessionBuilderAndBroker::getSession(nKVQY100::tURL(taskObject.getHostName(host)), status);
  return session;
}
void tHostTask::getDeviceExperts(tVector<nKVVIQ200::iDeviceExpertAccessor*>& experts, tStatus2& status) {
  if (status.isFatal()) return;
  for (const tTaskDevice& device : devices)
    if (!device.parent) experts.push_back(device.expert);
  experts.checkAllocation(status);
}
void tHostTask::getTimingExperts(tVector<iTimingExpert*>& experts, tStatus2& status) {
  if (status.isFatal()) return;
  for (const tTaskDevice& device : devices)
    if (!device.parent) experts.push_back(objectCast<iTimingExpert>(device.expert->queryExpertInterface(classOf<iTimingExpert>(), status), status));
  experts.checkAllocation(status);
}

void tHostTask::queryChannelAttributes(const tTaskChannel& channel, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) const {
  if (status.isFatal()) return;
  using nKVVIQ200::iChannelExpertMultiAttributeAccessor;
  const std::size_t countBefore = attributes.size();
  auto* lines = objectCast<iChannelExpertMultiAttributeAccessor>(
      channel.expert->queryChannelExpertInterfaceChainToParent(classOf<iChannelExpertMultiAttributeAccessor>(), status));
  if (lines) lines->queryChannelAttributePtr(id, attributes, status);
  if (attributes.size() == countBefore)
    if (iAttribute* attribute = channel.expert->queryChannelAttributePtr(id, status)) attributes.push_back(attribute);
  attributes.checkAllocation(status);
}

void tHostTask::queryTimingAttributes(u32 id, const tVector<tCIWString>& channelNames, tVector<iAttribute*>& attributes, tStatus2& status) {
  const auto addOf = [&](const iDeviceExpert* device, iTimingExpert* timing) {
    const auto isNamed = [&](const auto& channel) {
      return channel->outermostDevice == device &&
             (channelNames.empty() || std::find(channelNames.begin(), channelNames.end(), channel->name) != channelNames.end());
    };
    if (!timing || std::none_of(channels.begin(), channels.end(), isNamed)) return;
    if (iAttribute* attribute = timing->queryTimingAttributePtr(id, status)) attributes.push_back(attribute);
  };
  for (const tTaskDevice& device : devices)
    if (!device.parent) addOf(device.expert, objectCast<iTimingExpert>(device.expert->queryExpertInterface(classOf<iTimingExpert>(), status)));
  addOf(nullptr, &plainDevice);
  attributes.checkAllocation(status);
}

// The task API

const tWString tConstCache::emptyStrW;

void MAPICreateTask(tTask*& task, const tWString& name, const tWString&, const tWString&, iTaskRegistrar*, const tWString& targetURL,
                    tStatus2& status) {
  tHostTask* created = newObject<tHostTask>(status, name, targetURL, status);
  if (status.isFatal())
    delete created;
  else
    task = created;
}
void MAPICreateChannel(tTask* task, const tWString&, const tWString& physicalChannels, i32 usageType, i32 channelType, i32 lineGrouping,
                       const tWString&, tVector<tCIWString>& createdNames, tStatus2& status) {
  if (auto* own = objectCast<tHostTask>(task, status))
    own->createChannels(physicalChannels, usageType, channelType, lineGrouping == 1, createdNames, status);
}
void MAPIDestroyTask(tTask* task, iTaskRegistrar*, tStatus2& status) {
  auto* own = objectCast<tHostTask>(task);
  if (!own) return;
  tLocalStatus ownStatus(status);
  own->end(ownStatus);
  delete own;
}
}

namespace nHostTest {
using nKVQYAI100::tHostTask, nKVQYAI100::getCalls;

tTaskObject& getTaskObject(nKVQYAI100::tTask& task) { return dynamic_cast<tHostTask&>(task).getTaskObject(); }
nKVVIQ200::iDeviceExpert* getDeviceExpert(nKVQYAI100::tTask& task, const nKVVUX100::tGUID& device) {
  for (const auto& one : dynamic_cast<tHostTask&>(task).getTaskDevices())
    if (one.guid == device) return one.expert;
  return nullptr;
}
u32 getTaskCount() {
  const std::lock_guard guard(getCalls().lock);
  return getCalls().taskCount;
}
tVector<tNString> takeTaskCalls() {
  const std::lock_guard guard(getCalls().lock);
  if (getCalls().taskCount == 0) getCalls().lastNumber = 0;
  return std::exchange(getCalls().calls, {});
}
}
