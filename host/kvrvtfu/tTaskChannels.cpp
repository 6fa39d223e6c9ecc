/*
 * Turns physical channel names into channels and builds the trees of device experts that serve
 * them. create parses the names, createChannel makes one channel with its experts and registers it
 * with the task object, and experts can come back through the task object's callbacks to ask for
 * hidden channels. Channels and devices are appended in order, so the counts taken before a call
 * tell takeBack what to remove when it fails. Removal goes the other way: channels first, while
 * their device experts still live, then the experts, children before parents.
 */
#include "tTaskChannels.h"
#include "kvjoxt/setNamedCode.h"
#include "kvqyai/utilities.h"

#include <algorithm>

namespace nKVQYAI100 {
using namespace nKVRVTA100;
using nKVJOXT100::kUsageChannelName, nKVJOXT100::setNamedCode;
using nKVJOXT100::tLocalStatus;
using nKVVUX100::classOf;
using nKVVUX100::objectCast;
using nKVZODCF100::tPhysicalChannelRecord;

namespace {
constexpr const char* kComponent = "kvrvtfu";
constexpr i32 kNameGivenTwice = -200003, kUnknownPhysicalChannel = -200170, kOtherDevice = -200648;
constexpr i32 kNotInTask = -200486, kNoAttribute = -200452, kTaskIsReserved = -200557;

struct tUsageKey {
  i32 channelType;
  u32 key;
};
// Digital types have no row, so the usage given for a line is not stored.
constexpr tUsageKey kUsageKeys[] = {{kAnalogInput, kInputUsage},
                                    {kAnalogOutput, kOutputUsage},
                                    {kCounterInput, kCounterUsage},
                                    {kCounterOutput, kCounterOutputUsage}};

template <class T>
void setForUser(const tTaskChannel& channel, u32 id, const T& value, tStatus2& status) {  // if the channel has the attribute
  tVector<iAttribute*> attributes;
  channel.queryAttributes(id, attributes, status);
  // A channel of several lines can yield several attributes; each gets the same value.
  for (iAttribute* attribute : attributes)
    if (auto* typed = nKVVIQ200::castToAttribute<T>(attribute, status)) typed->setAndCommit(nKVVIQ200::kStateUser, value, status);
}

// Failed allocations are remembered inside the strings and vectors, so the names in each link need
// their own check besides the chain.
void checkChain(const tVector<tPhysicalChannelConfiguration>& chain, tStatus2& status) {
  chain.checkAllocation(status);
  for (const tPhysicalChannelConfiguration& link : chain) checkAllocations(status, link.getPhysicalChannelNameVtrRef(), link.getEndpointDeviceName());
}

struct tMeasurementKey {  // its method, or else its first terminal
  i32 usage;
  u32 key;
};
// setPurpose asks for the key that belongs to the usage and drops the pointer; the asking is what
// counts. Several usages may share a key, as angular and linear position do. A usage without a row
// asks for nothing.
constexpr tMeasurementKey kMeasurementKeys[] = {{kFrequency, kFrequencyMethod},
                                                {kPeriod, kPeriodMethod},
                                                {kCountEdges, kCountInput.terminal},
                                                {kDutyCycle, kDutyCycleInput.terminal},
                                                {kPulseWidth, kPulseWidthInput.terminal},
                                                {kSemiPeriod, kSemiPeriodTerminal},
                                                {kTwoEdgeSeparation, kTwoEdgeAuxiliaryTerminal},
                                                {kPulseFrequencyInput, kPulseFrequencyTerminal},
                                                {kPulseTimeInput, kPulseTimeTerminal},
                                                {kPulseTicksInput, kPulseTicksTerminal},
                                                {kAngularPosition, kEncoderAInput.terminal},
                                                {kLinearPosition, kEncoderAInput.terminal},
                                                {kAngularVelocity, kVelocityAInput.terminal},
                                                {kLinearVelocity, kVelocityAInput.terminal}};

// Tells a new channel what the user made it for. One expert serves both directions of a counter or a line, so these learn their type first.
void setPurpose(const tTaskChannel& channel, i32 usageType, tStatus2& status) {
  const bool isAnalog = channel.type == kAnalogInput || channel.type == kAnalogOutput;
  if (channel.lowestDevice && !isAnalog) setForUser(channel, kChannelType, channel.type, status);
  // The front of the chain is the lowest device, so a line on a module gets the module's own
  // channel names, not those of the chassis.
  if (channel.lowestDevice && (channel.type == kDigitalInput || channel.type == kDigitalOutput))
    setForUser(channel, kPhysicalLines, channel.chain.front().getPhysicalChannelNameVtrRef(), status);
  for (const tUsageKey& usage : kUsageKeys)
    if (usage.channelType == channel.type) setForUser(channel, usage.key, usageType, status);
  if (channel.type != kCounterInput) return;
  // A counter's experts make what belongs to a measurement when they are first asked for it.
  for (const tMeasurementKey& measurement : kMeasurementKeys)
    if (measurement.usage == usageType && !status.isFatal()) channel.expert->queryChannelAttributePtr(measurement.key, status);
}
}

// The temporary attribute exists to put its ID into the description of the error.
void refuseAttribute(u32 id, tStatus2& status) { nKVVIQ200::tAttribute<u32>(id).setStatusAndDescription(kNoAttribute, status); }

bool tTaskChannel::isInput() const { return type == kAnalogInput || type == kCounterInput || type == kDigitalInput; }

void tTaskChannel::queryAttributes(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) const {
  if (status.isFatal()) return;
  using nKVVIQ200::iChannelExpertMultiAttributeAccessor;
  // The list may already hold attributes of other channels, so growth is what tells success. If it
  // held 2 and still holds 2 after the first query, the channel's expert is asked for a single
  // attribute. Nothing found is no error here; callers compare sizes themselves.
  const std::size_t countBefore = attributes.size();
  auto* lines = objectCast<iChannelExpertMultiAttributeAccessor>(
      expert->queryChannelExpertInterfaceChainToParent(classOf<iChannelExpertMultiAttributeAccessor>(), status));
  if (lines) lines->queryChannelAttributePtr(id, attributes, status);
  if (attributes.size() == countBefore)
    if (iAttribute* attribute = expert->queryChannelAttributePtr(id, status)) attributes.push_back(attribute);
  attributes.checkAllocation(status);
}

tTaskChannels::tTaskChannels(u32 taskNumber, nHostTest::tTaskObject& taskObject, tStatus2& status)
    : taskNumber(taskNumber), taskObject(taskObject), configuration(status), plainDevice(taskNumber, &taskObject) {
  plainDevice.checkAllocation(status);
  // Both callbacks capture this, so the object must stay at its address until the destructor
  // clears them.
  taskObject.channelMaker = [this](const auto& wanted, tStatus2& status) { return createHiddenChannel(wanted, status); };
  taskObject.channelDisabler = [this](const tCIWString& channel, tStatus2& status) { removeChannel(channel, status); };
}

tTaskChannels::~tTaskChannels() {
  // Cleared before the trees go, so that an ending expert can't call removeChannel while the
  // device list is being taken apart.
  taskObject.channelMaker = nullptr;
  taskObject.channelDisabler = nullptr;  // experts release their hidden channels while they end
  // Runs before the fields are destroyed, so the host experts in channels outlive the library
  // experts that were given them as children.
  deleteTreesFrom(0);
}

void tTaskChannels::create(const tWString& physicalChannels, i32 usageType, i32 channelType, bool isGrouped, tVector<tCIWString>& createdNames,
                           tStatus2& status) {
  struct tWanted {
    tCIWString name, device;
    tVector<tCIWString> physicalNames;
  };
  // Names are gathered here first, so the caller's list stays untouched when making the channels
  // fails.
  tVector<tCIWString> names, created;
  tVector<tWanted> wanted;
  parseColonSyntaxStringToVectorW(physicalChannels, names, status);
  if (names.empty()) setNamedCode(status, kUnknownPhysicalChannel, kComponent, kUsageChannelName, physicalChannels);
  for (const tCIWString& name : names) {
    tCIWString device, channel;
    parseNameToComponentsW(name, device, channel, status);
    if (device.empty() || channel.empty()) setNamedCode(status, kUnknownPhysicalChannel, kComponent, kUsageChannelName, name);
    // Two names in the string give two channels, or, if grouped, one channel that is called by the
    // whole string and holds both physical names.
    if (!isGrouped || wanted.empty()) wanted.push_back({isGrouped ? tCIWString(physicalChannels) : name, device, {}});
    wanted.checkAllocation(status);
    // Must come before the calls to back(), since a failed push_back can leave the list empty.
    // Nothing has been made yet, so there is nothing to take back.
    if (status.isFatal()) return;
    wanted.back().physicalNames.push_back(channel);
    checkAllocations(status, wanted.back().name, wanted.back().device, wanted.back().physicalNames);
    // Can differ for a grouped channel alone: its device is that of the first name, and later
    // names must lie on it too.
    if (wanted.back().device != device) setNamedCode(status, kOtherDevice, kComponent, kUsageChannelName, name);
  }
  if (taskObject.areAttributesLocked(status)) status.setCode(kTaskIsReserved, kComponent);  // before a module's experts join, which would stay
  const tCounts before = count();
  const nKVZODCF100::tDeviceConfiguration::tChannelCache cache(configuration.getDeviceConfiguration());
  for (const tWanted& one : wanted) {
    if (const tTaskChannel* channel = createChannel(one.name, one.device, one.physicalNames, channelType, false, status))
      setPurpose(*channel, usageType, status);
    created.push_back(one.name);
  }
  // Waits until the channels have been made, so new devices are told once per call and not once
  // per channel.
  tellNewDevices(before, status);
  created.checkAllocation(status);
  if (!status.isFatal()) createdNames.insert(createdNames.end(), created.begin(), created.end());
  createdNames.checkAllocation(status);
  if (status.isFatal()) takeBack(before);
}

void tTaskChannels::createWatchdog(const tCIWString& deviceName, tStatus2& status) {
  deviceName.checkAllocation(status);
  const tPhysicalChannelRecord record{.device = configuration.getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(deviceName, status),
                                      .channelNames = {},
                                      .expertClassName = "nKVOVX100::tBRXChassisWatchdogTimerDeviceExpert"};
  record.expertClassName.checkAllocation(status);
  // Null parent makes it an outermost device. After an error this leaves watchdog null.
  watchdog = needDeviceExpert(record, nullptr, status);
  // Raised although no channel came, so whoever compares revisions notices the new device too.
  ++revision;
}

void tTaskChannels::tellNewDevices(const tCounts& before, tStatus2& status) {
  const auto isOutermost = [](const tTaskDevice& device) { return !device.parent; };
  // A new module under a known chassis has a parent and triggers nothing. With 2 devices before
  // and a new outermost one at index 2, the first two go to noteLoaded and the third is handled by
  // the loop.
  if (std::any_of(devices.begin() + static_cast<std::ptrdiff_t>(before.devices), devices.end(), isOutermost))
    wordsToAll.noteLoaded(std::span(devices).first(before.devices), status);
  for (std::size_t i = before.devices; i < devices.size() && !status.isFatal(); ++i)
    if (!devices[i].parent) wordsToAll.repeat(*devices[i].expert, status);
}

void tTaskChannels::takeBack(const tCounts& before) {
  // The size is read anew each turn, because disabling a channel may let its expert release hidden
  // channels, which shortens the list further.
  while (channels.size() > before.channels) {
    tStatus2 own;  // the error that led here counts
    removeChannel(channels.back()->name, own);
  }
  // Comes after the channels, whose removal still calls these experts.
  deleteTreesFrom(before.devices);
}

tTaskChannel* tTaskChannels::createChannel(const tCIWString& name, const tCIWString& deviceName, const tVector<tCIWString>& physicalNames,
                                           i32 channelType, bool isHidden, tStatus2& status) {
  if (taskObject.hasChannel(name, status)) setNamedCode(status, kNameGivenTwice, kComponent, kUsageChannelName, name);
  const tGUID device = configuration.getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(deviceName, status);
  std::unique_ptr<tTaskChannel> channel(newObject<tTaskChannel>(status));
  if (!channel) return nullptr;
  channel->name = name;
  channel->name.checkAllocation(status);
  channel->type = channelType;
  channel->isHidden = isHidden;
  iChannelExpert* libraryExpert = nullptr;
  // One name that isn't plain is enough to send the whole channel to the library experts.
  const bool isPlain = std::all_of(physicalNames.begin(), physicalNames.end(), [&](const auto& one) { return isPlainChannel(device, one); });
  if (!isPlain) libraryExpert = createExperts(*channel, device, deviceName, physicalNames, status);
  // The channel is not registered anywhere yet. Device experts made on the way stay in the list
  // until the caller's takeBack.
  if (status.isFatal()) return nullptr;

  // For a plain channel libraryExpert is null; otherwise the new expert becomes its child below.
  channel->expert.reset(newObject<tHostChannelExpert>(status, channelType, libraryExpert, tHostAttributes(taskNumber, &taskObject)));
  if (channel->expert) channel->expert->getOwnAttributes().checkAllocation(status);
  if (!status.isFatal() && libraryExpert) {
    libraryExpert->setChildChannelExpert(*channel->expert, status);
  } else if (!status.isFatal()) {
    tVector<tCIWString> fullNames;
    for (const tCIWString& one : physicalNames) fullNames.push_back(deviceName + u"/" + one);
    channel->expert->setPhysicalChannels(channelType, fullNames, status);
    // A plain channel gets a chain of one link, so code that takes chain[0] works for both kinds.
    channel->chain = {tPhysicalChannelConfiguration(device, physicalNames, deviceName)};
    checkChain(channel->chain, status);
    channel->plainOffset = plainDevice.addChannel(channelType, *channel->expert, status);
  }
  ++revision;
  // Hidden channels are not registered by name, so the duplicate check above does not come from
  // this call for them.
  if (!isHidden && !status.isFatal()) taskObject.setChannelExpert(name, channel->expert.get(), &status);
  // If push_back finds no memory, the pointer has not been moved yet, so the lines below can still
  // use the channel.
  if (tryAllocating(status, [&] { channels.push_back(std::move(channel)); })) return channels.back().get();
  tStatus2 own;  // the error that led here counts
  // Undoes the registration before the channel, and with it the host expert, is destroyed on
  // return.
  disable(*channel, own);
  return nullptr;
}

// Called by experts through the task object, possibly in the middle of create. It takes its own
// counts, so a failure here removes what this call added and leaves the channels that create made
// earlier.
iChannelExpert* tTaskChannels::createHiddenChannel(const nKVVIQ200::tLocalChannelSpecification& wanted, tStatus2& status) {
  const tCounts before = count();
  const tTaskChannel* channel = createChannel(wanted.name, wanted.endpointDevice, wanted.physicalChannelNames, 0, true, status);
  if (!status.isFatal()) return channel->expert.get();
  takeBack(before);
  return nullptr;
}

iChannelExpert* tTaskChannels::createExperts(tTaskChannel& channel, const tGUID& device, const tCIWString& deviceName,
                                             const tVector<tCIWString>& physicalNames, tStatus2& status) {
  // Gathers the physical names into one record. For names a and b, the first turn leaves {a}; the
  // second puts {a} in front of {b}, so place ends as {a, b} in the order asked for.
  tPhysicalChannelRecord place;
  for (const tCIWString& name : physicalNames) {
    tVector<tPhysicalChannelRecord> components;
    configuration.getDeviceConfiguration().getComponentList(device, name, components, status);
    if (status == kUnknownPhysicalChannel) {
      // Sets the same code again, after clearing, so that the error carries the device name along
      // with the channel.
      setNamedCode(status.clear(), kUnknownPhysicalChannel, kComponent, kUsageChannelName, deviceName + u"/" + name);
      return nullptr;
    }
    for (tPhysicalChannelRecord& one : components) {
      one.channelNames.insert(one.channelNames.begin(), place.channelNames.begin(), place.channelNames.end());
      one.channelNames.checkAllocation(status);
      place = std::move(one);
    }
  }
  tVector<tPhysicalChannelRecord> records;
  configuration.getDeviceConfiguration().getChannelRecords(place, records, status);

  // Records run from the outermost device to the lowest: each expert becomes the parent of the
  // next, and the first is kept as outermostDevice.
  for (const tPhysicalChannelRecord& record : records) {
    channel.lowestDevice = needDeviceExpert(record, channel.lowestDevice, status);
    if (!channel.outermostDevice) channel.outermostDevice = channel.lowestDevice;
    // Inserting at the front turns the order round, so records for chassis and module give the
    // chain module, chassis. The user's device name goes to the link of the device asked for, the
    // others get none.
    channel.chain.insert(channel.chain.begin(),
                         tPhysicalChannelConfiguration(record.device, record.channelNames, record.device == device ? deviceName : u""));
  }
  checkChain(channel.chain, status);
  iChannelExpert* expert = nullptr;
  if (!status.isFatal() && channel.lowestDevice)
    expert = channel.lowestDevice->createChannel(channel.name, nKVVIQ200::tPhysicalChannelConfigurationItr(channel.chain), status);
  // An expert that returns null without an error must still fail the call, so callers get either
  // an expert or a fatal status.
  if (!expert) status.setCode(kStatusNoInterface, kComponent);
  return status.isFatal() ? nullptr : expert;
}

iDeviceExpert* tTaskChannels::needDeviceExpert(const tPhysicalChannelRecord& record, iDeviceExpert* parent, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // Reuses an expert if device, class and parent all match. The same device with another class or
  // under another parent gets an expert of its own.
  for (const tTaskDevice& one : devices)
    if (one.guid == record.device && one.className == record.expertClassName && one.parent == parent) return one.expert;
  IkojObjectEZPtr object;
  // Without storage, object stays empty and is passed on like that.
  if (const IkojStorageEZPtr storage = configuration.getStorage(status))
    mergeStatus(status, statusFromResult(storage->openObject(record.device, object)));
  tTaskDevice device{record.device, record.expertClassName, nullptr, parent};
  device.className.checkAllocation(status);
  tryAllocating(status, [&] { devices.reserve(devices.size() + 1); });  // once linked to its parent, an expert must stay
  auto* expert = device.expert = nKVVUX100::newInstanceAs<iDeviceExpert>(record.expertClassName, status);
  if (!expert) return nullptr;
  expert->initialize(&taskObject, object, status);
  if (parent) {
    expert->setParentExpert(parent, status);
    parent->addChildExpert(expert, status);
  } else if (!status.isFatal()) {
    // Keeps one entry for each device without a parent, in the same order as devices;
    // deleteTreesFrom relies on this.
    outermostDevices.push_back(record.device);
    outermostDevices.checkAllocation(status);
    // The failure is in the status by now; clearing the mark keeps it from failing later checks of
    // this list.
    outermostDevices.clearAllocationFailed();
  }
  if (status.isFatal()) {
    tLocalStatus own(status);
    nKVVUX100::deleteObject(expert, own);
    return nullptr;
  }
  // Can't run out of memory, thanks to the reserve above.
  devices.push_back(std::move(device));
  return expert;
}

void tTaskChannels::removeChannel(const tCIWString& name, tStatus2& status) {
  const auto place = std::find_if(channels.begin(), channels.end(), [&](const auto& one) { return one->name == name; });
  // An unknown name is no error, so a channel that is already gone can be removed again.
  if (place == channels.end()) return;
  // Taken out of the list before it is disabled, so a nested removal from an expert finds the list
  // in order and can't meet this channel again. The pointer keeps the host expert alive until
  // disable is done.
  const std::unique_ptr<tTaskChannel> channel = std::move(*place);
  channels.erase(place);
  ++revision;
  disable(*channel, status);
}

// Also copes with a half-made channel: one with neither device expert nor host expert is just
// taken off the task object.
void tTaskChannels::disable(const tTaskChannel& channel, tStatus2& status) {
  taskObject.setChannelExpert(channel.name, nullptr);
  if (channel.lowestDevice)
    channel.lowestDevice->disableChannel(channel.name, status);
  else if (channel.expert)
    plainDevice.removeChannel(*channel.expert);
}

// Climbs from parent to parent; for chassis at 0 and module at 1, it gives 0 for both. There is no
// check for a missing parent, so a parent must stay in the list as long as its children.
std::size_t tTaskChannels::findOutermost(std::size_t device) const {
  while (devices[device].parent) device = std::ranges::find(devices, devices[device].parent, &tTaskDevice::expert) - devices.begin();
  return device;
}

// Those whose outermost expert stands at `first` or behind it, children before their parents.
void tTaskChannels::deleteTreesFrom(std::size_t first) {
  // Going backwards, an erase moves just the entries already dealt with. The test before the
  // decrement lets the loop end properly when first is 0.
  for (std::size_t i = devices.size(); i-- > first;) {
    // With first at 2, a module at 3 below a chassis at 0 stays, because that chassis remains and
    // still knows it.
    if (findOutermost(i) < first) continue;
    // The last entry is the right one, since outermost devices are met here in the reverse of the
    // order in which they were added.
    if (!devices[i].parent) outermostDevices.pop_back();
    tStatus2 own;  // an expert's end has nothing to tell
    nKVVUX100::deleteObject(devices[i].expert, own);
    devices.erase(devices.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

const tTaskChannel* tTaskChannels::find(const tCIWString& name, tStatus2& status) const {
  // Keeps an earlier error from being mixed up with an unknown name. Hidden channels are found as
  // well.
  if (status.isFatal()) return nullptr;
  for (const auto& one : channels)
    if (one->name == name) return one.get();
  setNamedCode(status, kNotInTask, kComponent, kUsageChannelName, name);
  return nullptr;
}

bool tTaskChannels::hasInputs() const { return std::ranges::any_of(channels, &tTaskChannel::isInput); }
bool tTaskChannels::canBeRead() const {
  // Plain output lines have no lowestDevice and so don't make a task readable.
  return hasInputs() || std::ranges::any_of(channels, [](const auto& one) { return one->type == kDigitalOutput && one->lowestDevice; });
}
bool tTaskChannels::hasOutputs() const { return std::ranges::any_of(channels, &tTaskChannel::isOutput); }

void tTaskChannels::getChannelNames(tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  for (const auto& one : channels)
    if (!one->isHidden) names.push_back(one->name);
  names.checkAllocation(status);
}
void tTaskChannels::getChannelAttributes(const tVector<tCIWString>& names, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  for (const tCIWString& name : names) {
    // Counted anew for each name, so a channel without the attribute is noticed even if the ones
    // before it had it.
    const std::size_t countBefore = attributes.size();
    if (const tTaskChannel* channel = find(name, status)) channel->queryAttributes(id, attributes, status);
    if (attributes.size() == countBefore) refuseAttribute(id, status);
  }
}
void tTaskChannels::getChannelsWithAttribute(u32 id, tVector<tCIWString>& names, tStatus2& status) {
  for (const auto& one : channels) {
    // A fresh list for each channel, so that not being empty means this channel has the attribute.
    tVector<iAttribute*> attributes;
    if (!one->isHidden) one->queryAttributes(id, attributes, status);
    if (!attributes.empty()) names.push_back(one->name);
  }
  names.checkAllocation(status);
}
void tTaskChannels::getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<tPhysicalChannelConfiguration>& configurations,
                                                     tStatus2& status) {
  // The first link is that of the lowest device, which is the module and not the chassis when
  // there are both.
  for (const tCIWString& name : names)
    if (const tTaskChannel* channel = find(name, status)) configurations.push_back(channel->chain[0]);
  configurations.checkAllocation(status);
}
}
