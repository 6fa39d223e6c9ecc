/*
 * Turns one physical channel into a list of records, each naming a device and the expert class
 * that serves the channel there. The channel's own record comes first; then the accessories
 * connected to the device are matched against the connector that carries the channel's positive
 * input. A match can add a connection expert, a cold-junction expert or both. Records are checked
 * for failed allocations on their way into the list, and after an error no more are added.
 */
#include "tChildAccessoriesPhysicalChannelMapper.h"
#include "accessoryTable.h"
#include "capabilityLookups.h"
#include "errorCodes.h"
#include "tDeviceIdentity.h"
#include "tError.h"

namespace nKVOVX100 {
using namespace nKVZODCF100;

namespace {
// A null object counts as an error even when the storage reported success, so null comes back only
// with kStatusNullReference raised.
IkojObjectEZPtr openObject(const IkojStorageEZPtr& storage, const tGUID& guid, tStatus2& status) {
  IkojObjectEZPtr object;
  if (storage && !status.isFatal()) status.setCode(statusFromResult(storage->openObject(guid, object)), "kvovru");
  if (!object) status.setCode(kStatusNullReference, "kvovru");
  return object;
}

// The name of the connector that has the channel's positive input; empty: the product has only one.
std::u16string_view findConnector(const tProductDescriptor& product, const tChannelRecord* channel, const tCIWString& name, tStatus2& status) {
  // A product without a pin list needs no match, so the empty name lets isAccessoryOnConnector
  // accept whatever is attached. A null channel skips this and ends in the error below.
  if (channel && product.channels->pins.empty()) return {};
  const tPinRecord* pin = channel ? findSortedRecord(product.channels->pins, static_cast<i32>(channel->positiveInput)) : nullptr;
  if (pin) return pin->name;
  tError(kErrorPhysicalChannelUnknown).value(name, kUsagePhysicalChannel).raise(status);
  return {};
}

bool isAccessoryOnConnector(std::u16string_view connector, const tGUID& accessorySide, const IkojStorageEZPtr& storage, tStatus2& status) {
  if (connector.empty()) return true;
  // The number is put into the spelling of the pin records: 1 becomes "Connector 1", which has to
  // equal the pin's connector name as a whole.
  const tWString own = formatWide("Connector %u", getStorageObjectU32(openObject(storage, accessorySide, status), kPropertyConnectorNumber, status));
  own.checkAllocation(status);
  return !status.isFatal() && own == connector;
}

// The first sensor that is not a plain one tells; without any the accessory's own is in use.
bool isColdJunctionSensorInUse(const tGUID& accessorySide, const IkojStorageEZPtr& storage, tStatus2& status) {
  for (const IkojObjectEZPtr& sensor : getStorageObjectList(openObject(storage, accessorySide, status), kPropertySensors, status)) {
    bool isPlain = false;
    // With a null sensor or a failed class test isPlain stays false, so the loop ends at this
    // sensor, with the error in status.
    status.setCode(sensor ? statusFromResult(sensor->isOfClass(1, kPlainSensorClass, isPlain)) : kStatusNullReference, "kvovru");
    if (!isPlain) return getStorageObjectU32(sensor, kPropertySensorValue, status) != 0;
  }
  return !status.isFatal();
}
}

void tChildAccessoriesPhysicalChannelMapper::getChildPhysicalChannels(tZODConfiguration& configuration, const tPhysicalChannelRecord& parent,
                                                                      tPhysicalChannelRecords& records, tStatus2& status) {
  // Added before the tests below, so a channel that isn't an analog input still comes back, alone.
  addChannelRecord(records, parent, 0, status);
  if (status.isFatal() || parent.channelNames.empty()) return;
  const tCIWString& name = parent.channelNames.front();
  // Letter case doesn't matter: "Dev1/AI0" passes as well as "Dev1/ai0".
  if (findCaseInsensitiveW(name.data(), name.size(), 0, u"ai", 2) < 0) return;

  const tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
  const u32 productNumber = devices.getProductNumber(parent.device, status);
  const tProductDescriptor* product = findProductDescriptor(productNumber, status);
  tVector<tGUID> accessories, sides;
  // The two lists run in parallel: sides[i] is the accessory's side of the connection, where the
  // connector number and the sensors are read, and accessories[i] gives the product number.
  devices.getConnectedAccessoriesForDevice(parent.device, accessories, sides, status);
  if (status.isFatal()) return;

  // A connection comes right behind the channel itself, and ends the search.
  constexpr std::size_t kBehindChannel = 1;
  if (!accessories.empty()) {
    const IkojStorageEZPtr storage = configuration.getStorage(status);
    const tChannelRecord* channel = findChannelDescriptorByName(*product, name, status);
    // A cold-junction channel gets no accessory records, not even the one at the end of this
    // method.
    if (channel && channel->channelClass == tChannelClass::kColdJunction) return;
    const std::u16string_view connector = findConnector(*product, channel, name, status);
    for (std::size_t i = 0; i < accessories.size() && !status.isFatal(); ++i) {
      const tAccessoryDescriptor* accessory = findAccessoryDescriptor(devices.getProductNumber(accessories[i], status), product, status);
      if (!accessory || !isAccessoryOnConnector(connector, sides[i], storage, status)) continue;
      // Insertion at position 1 puts the connection ahead of cold-junction records found earlier:
      // {channel, sensor} becomes {channel, connection, sensor}. That is right behind the channel
      // only if the list was empty on entry.
      if (accessory->isConnection) addChildRecord(records, accessories[i], parent, kConnectionExpert, kBehindChannel, status);
      // The cold-junction expert gets the side of the connection, since it reads both product
      // numbers from there; the connection expert above gets the accessory itself and reads its
      // product number directly.
      if (accessory->hasColdJunctionSensor() && isColdJunctionSensorInUse(sides[i], storage, status))
        addChildRecord(records, sides[i], parent, kColdJunctionExpert, 0, status);
      // Accessories that merely bring a sensor let the search go on; the first connection ends it
      // and also skips the fallback below.
      if (accessory->isConnection) return;
    }
  }
  // No connection was found. The module's own device takes the accessory's place, so the
  // connection expert looks for a descriptor under the module's product number.
  if (product->channels && product->channels->findsAccessoryByConnector)
    addChildRecord(records, parent.device, parent, kConnectionExpert, kBehindChannel, status);
}

void validateChannelRecord(const tPhysicalChannelRecord& record, tStatus2& status) {
  record.channelNames.checkAllocation(status);
  record.expertClassName.checkAllocation(status);
}

void addChannelRecord(tPhysicalChannelRecords& records, const tPhysicalChannelRecord& record, std::size_t position, tStatus2& status) {
  validateChannelRecord(record, status);
  if (status.isFatal()) return;
  const auto added = records.insert(position == 0 ? records.end() : records.begin() + static_cast<std::ptrdiff_t>(position), record);
  records.checkAllocation(status);
  // Copying into the list allocates again, so the stored copy is checked as well as the record
  // that came in.
  if (!status.isFatal()) validateChannelRecord(*added, status);
}

void addChildRecord(tPhysicalChannelRecords& records, const tGUID& device, const tPhysicalChannelRecord& parent, const char* expert,
                    std::size_t position, tStatus2& status) {
  // front() needs a parent with at least one channel name; getChildPhysicalChannels returns early
  // without one.
  addChannelRecord(records, {device, {parent.channelNames.front()}, expert}, position, status);
}
}
KV_REGISTER_CLASS(nKVOVX100::tChildAccessoriesPhysicalChannelMapper);
