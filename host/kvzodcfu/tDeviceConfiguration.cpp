/*
 * Answers questions about configured devices and their physical channels. Plain properties come
 * straight from the object table through look and readValue. Channels come from helper objects
 * whose class names the table holds: a supplier lists a device's channels, and a mapper passes a
 * chassis's channels on to its modules. listChannels keeps the lists in the cache if there is one.
 * Results are mostly built in local lists and handed over at the end, so that an error leaves the
 * caller's lists alone.
 */
#include <algorithm>
#include "kvjoxt/setNamedCode.h"
#include "kvzodcf/tZODConfiguration.h"

namespace nKVZODCF100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::newInstanceAs;
using nKVVUX100::tGUID;

namespace {
constexpr const char* kComponent = "kvzodcfu";
constexpr i32 kUnknownDevice = -200220;
constexpr i32 kUnknownChannel = -200170;

// Hands a device's entry to the step, under the table's lock.
template <class tStep>
void look(const tGUID& device, tStatus2& status, const tStep& step) {
  // After an earlier error the step doesn't run, so whatever it should fill stays empty.
  if (status.isFatal()) return;
  tObjectTable& table = tObjectTable::getInstance();
  // Steps may call look again, as getConnectedAccessoriesForDevice does through readValue, so this
  // has to be a lock that the same thread can take twice.
  const std::lock_guard guard(table.getLock());
  if (const tStoredObject* stored = table.find(device))
    step(*stored);
  else
    status.setCode(kUnknownDevice, kComponent);
}

template <class T>
T readValue(const tGUID& device, u32 id, tStatus2& status) {  // an empty one when there is none
  T result{};
  look(device, status, [&](const tStoredObject&) {
    const tStoredValue* value = tObjectTable::getInstance().findValue(device, id);
    // A missing value or one of another type leaves the empty result without an error; only an
    // unknown device is reported.
    if (const T* held = value ? std::get_if<T>(value) : nullptr) result = *held;
  });
  return result;
}

// The helper that the device's class names; null, without an error: it names none.
template <class T>
std::unique_ptr<T> createHelper(const tGUID& device, tStorageID id, tStatus2& status) {
  const tWString stored = readValue<tWString>(device, id, status);
  const tNString className = toNarrow(stored);
  // A text that ran out of memory could look empty and pass for a class without a helper, so this
  // check has to report it.
  checkAllocations(status, stored, className);
  return std::unique_ptr<T>(className.empty() ? nullptr : newInstanceAs<T>(className, status));
}

void checkRecords(const tVector<tPhysicalChannelRecord>& records, tStatus2& status) {
  records.checkAllocation(status);
  // The list can be complete while a text or list inside a record ran out of memory, so each
  // record is checked, too.
  for (const tPhysicalChannelRecord& record : records) checkAllocations(status, record.channelNames, record.expertClassName);
}

// Finds the first channel with this name or alias. The pointer leads into `channels`, so that list
// must outlive it and stay unchanged.
const tPhysicalChannelInfo* findChannel(const tVector<tPhysicalChannelInfo>& channels, const tCIWString& name) {
  for (const tPhysicalChannelInfo& channel : channels)
    if (channel.getName() == name || std::ranges::find(channel.getAliases(), name) != channel.getAliases().end()) return &channel;
  return nullptr;
}
const tPhysicalChannelInfo* needChannel(const tVector<tPhysicalChannelInfo>& channels, const tCIWString& name, tStatus2& status) {
  // After an earlier error the list may be incomplete, so it isn't searched.
  const tPhysicalChannelInfo* channel = status.isFatal() ? nullptr : findChannel(channels, name);
  if (!channel) status.setCode(kUnknownChannel, kComponent);
  return channel;
}
}

void tDeviceConfiguration::getDevices(tVector<tGUID>& devices, u32, tStatus2& status) const {
  if (status.isFatal()) return;
  tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(table.getLock());
  // `objects` is both the result of each search and the work still to do: children are appended
  // behind their parents' level. With roots A and B and a child C of A, the order is A, B, C.
  tVector<tGUID> found, objects;
  table.getChildren(tGUID(), objects);
  for (std::size_t i = 0; i < objects.size(); ++i) {
    // A copy, because getChildren appends to the same list and may move its entries.
    const tGUID object = objects[i];
    // The lock is held from the listing on, so a listed object still has its entry here.
    if (table.find(object)->storageClass != kStorageClassOther) found.push_back(object);
    table.getChildren(object, objects);
  }
  // The list of work is checked as well, since a short one would silently leave out devices.
  objects.checkAllocation(status);
  found.checkAllocation(status);
  if (!status.isFatal()) devices = std::move(found);
}

tGUID tDeviceConfiguration::getDeviceGuidByDeviceIdentifier(const tCIWString& name, tStatus2& status) const {
  if (status.isFatal()) return {};
  tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(table.getLock());
  if (const tStoredObject* stored = table.findByName(kStorageClassModule, name)) return stored->guid;
  // The name goes into the error, so that the user can see which one wasn't found.
  nKVJOXT100::setNamedCode(status, kUnknownDevice, kComponent, nKVJOXT100::kUsageDevice, name);
  return {};
}
tCIWString tDeviceConfiguration::getDeviceIdentifier(const tGUID& device, tStatus2& status) const {
  tCIWString name;
  look(device, status, [&](const tStoredObject& stored) { name = stored.name; });
  name.checkAllocation(status);
  return name;
}
u32 tDeviceConfiguration::getProductNumber(const tGUID& device, tStatus2& status) const {
  return static_cast<u32>(readValue<i64>(device, kPropertyProductNumber, status));
}
bool tDeviceConfiguration::getDevicePresentState(const tGUID& device, tStatus2& status) const {
  // A device without this property counts as absent.
  return readValue<i64>(device, kPropertyPresent, status) != 0;
}

void tDeviceConfiguration::getConnectedAccessoriesForDevice(const tGUID& device, tVector<tGUID>& accessories, tVector<tGUID>& accessorySides,
                                                            tStatus2& status) const {
  look(device, status, [&](const tStoredObject&) {
    tVector<tGUID> objects, found, sides;
    tObjectTable::getInstance().getChildren(tGUID(), objects);
    for (const tGUID& object : objects) {
      // An object that isn't part of a connection reads as a null GUID here and is passed over.
      if (readValue<tGUID>(object, kPropertyConnectedDevice, status) != device) continue;
      found.push_back(readValue<tGUID>(object, kPropertyAccessory, status));
      // Both lists grow together: the side at an index belongs to the accessory at the same index.
      sides.push_back(object);
    }
    for (const auto* list : {&objects, &found, &sides}) list->checkAllocation(status);
    // Reading the properties above may have failed, too; both of the caller's lists are then left
    // alone.
    if (status.isFatal()) return;
    accessories = std::move(found);
    accessorySides = std::move(sides);
  });
}

void tDeviceConfiguration::getPhysicalChannels(const tGUID& device, tVector<tPhysicalChannelInfo>& channels, tStatus2& status) const {
  const auto supplier = createHelper<iPhysicalChannelSupplier>(device, kClassSupplier, status);
  // A class that names no supplier isn't an error; `channels` then stays as it was passed in.
  if (supplier) supplier->getPhysicalChannels(device, channels, configuration, status);
  channels.checkAllocation(status);
}

// The list lies in the cache, or without one in `room`.
const tVector<tPhysicalChannelInfo>& tDeviceConfiguration::listChannels(const tGUID& device, tVector<tPhysicalChannelInfo>& room,
                                                                        tStatus2& status) const {
  if (cache)
    for (const auto& [listed, channels] : cache->lists)
      if (listed == device) return channels;
  getPhysicalChannels(device, room, status);
  // The list moves into the cache, which leaves `room` empty; the reference returned below must
  // then be the cached one.
  const bool isKept = cache && tryAllocating(status, [&] { cache->lists.emplace_front(device, std::move(room)); });
  return isKept ? cache->lists.front().second : room;
}

// Puts all named channels of one device into a single record and appends it to `components`. The
// names come without a device, hence the false below.
void tDeviceConfiguration::getComponentList(const tGUID& device, const tCIWString& channels, tVector<tPhysicalChannelRecord>& components,
                                            tStatus2& status) const {
  tVector<tCIWString> names;
  expandChannelNames(channels, false, names, status);
  // Must live as long as `known`, which refers to it when there is no cache.
  tVector<tPhysicalChannelInfo> room;
  const tVector<tPhysicalChannelInfo>& known = listChannels(device, room, status);
  tPhysicalChannelRecord record{device, {}, {}};
  for (const tCIWString& name : names) {
    const tPhysicalChannelInfo* channel = needChannel(known, name, status);
    // A single unknown name ends the call before anything is appended.
    if (!channel) return;
    // The first channel decides on the expert for the whole record.
    if (record.channelNames.empty()) record.expertClassName = channel->getExpert();
    const tVector<tCIWString>& lines = channel->getExpansionList();
    if (lines.empty())
      record.channelNames.push_back(channel->getName());
    else
      record.channelNames.insert(record.channelNames.end(), lines.begin(), lines.end());
  }
  record.channelNames.checkAllocation(status);
  // A text without names, such as one of commas alone, appends no record and isn't an error.
  if (status.isFatal() || record.channelNames.empty()) return;
  components.push_back(std::move(record));
  checkRecords(components, status);
}

void tDeviceConfiguration::getChannelRecords(const tPhysicalChannelRecord& channel, tVector<tPhysicalChannelRecord>& records,
                                             tStatus2& status) const {
  tVector<tPhysicalChannelRecord> found;
  // Null for a class without a mapper, whose channels then stay on the device itself. It is also
  // null after an error, but the status keeps that record from reaching the caller.
  const auto mapper = createHelper<iParentPhysicalChannelMapper>(channel.device, kClassMapper, status);
  if (mapper)
    mapper->getChildPhysicalChannels(configuration, channel, found, status);
  else
    found.push_back(channel);
  checkRecords(found, status);
  for (tPhysicalChannelRecord& record : found) {
    // Records that already name an expert are kept. The others get that of their first channel,
    // looked up on the record's own device, which may differ from the one asked about.
    if (!record.expertClassName.empty() || record.channelNames.empty()) continue;
    tVector<tPhysicalChannelInfo> room;
    const tVector<tPhysicalChannelInfo>& known = listChannels(record.device, room, status);
    if (const tPhysicalChannelInfo* one = needChannel(known, record.channelNames.front(), status)) record.expertClassName = one->getExpert();
  }
  checkRecords(found, status);
  // Up to here only the local list has changed, so an error leaves `records` as it was.
  if (status.isFatal()) return;
  records.insert(records.end(), found.begin(), found.end());
  checkRecords(records, status);
}

void tDeviceConfiguration::expandPortPhysicalChannel(const tGUID& device, const tCIWString& port, tVector<tCIWString>& lines,
                                                     tStatus2& status) const {
  tVector<tPhysicalChannelInfo> channels;
  getPhysicalChannels(device, channels, status);
  if (status.isFatal()) return;
  const tPhysicalChannelInfo* channel = findChannel(channels, port);
  // A port gives its lines. A channel without an expansion list, or a name that isn't known, comes
  // back as the only entry and without an error.
  lines = channel && !channel->getExpansionList().empty() ? channel->getExpansionList() : tVector<tCIWString>{port};
  lines.checkAllocation(status);
}

u32 tDeviceConfiguration::getNumLinesInPort(const tGUID& device, const tCIWString& port, tStatus2& status) const {
  tVector<tPhysicalChannelInfo> channels;
  getPhysicalChannels(device, channels, status);
  const tPhysicalChannelInfo* channel = findChannel(channels, port);
  // An unknown port gives 0 without an error, so 0 alone doesn't mean that the call failed.
  return status.isFatal() || !channel ? 0 : channel->lineCount;
}

void tDeviceConfiguration::getFilteredDevicePhysicalChannelsFromUsageType(const tGUID& device, i32 usageType, tVector<tCIWString>& channels,
                                                                          tStatus2& status) const {
  // An unknown device sets the status here, and the test below then ends the call.
  const tCIWString deviceName = getDeviceIdentifier(device, status);
  tVector<tPhysicalChannelInfo> known;
  getPhysicalChannels(device, known, status);
  if (status.isFatal()) return;
  tVector<tCIWString> found;
  // Suppliers' names lack the device, so it is put in front: "ai0" of "Dev1" becomes "Dev1/ai0".
  for (const tPhysicalChannelInfo& channel : known)
    if (std::ranges::find(channel.getUsageTypes(), usageType) != channel.getUsageTypes().end())
      found.push_back(deviceName + u"/" + channel.getName());
  found.checkAllocation(status);
  // Replaces the caller's list, even by an empty one if no channel has this usage type.
  if (!status.isFatal()) channels = std::move(found);
}
}
