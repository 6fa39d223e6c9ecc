/*
 * Finds out what a chassis or module is by reading the stored configuration and looking up its
 * product number in the product table. A stored object is first turned into a GUID and host name,
 * which then lead to the actual reading. One reader serves all reads for a device, so they share a
 * session and its lock.
 */
#include "tDeviceIdentity.h"

namespace nKVHARLEK_1_0 {
const tProductDescriptor* readProduct(const tGUID& device, const tStorageReader& storage, tStatus2& status) {
  const tGUID classID = storage->getClassIDForObject(device, status);
  const u32 productNumber =
      nKVQY100::tCapabilitiesAccessor::getClassU32Attribute(storage->getHostURL(status), classID, nKVZODCF100::kClassProductNumber, status);
  return findProductDescriptor(productNumber, status);
}

tDeviceIdentity identifyDevice(const tGUID& device, const tWString& hostName, tStatus2& status) {
  const tStorageReader storage(hostName, status);
  tDeviceIdentity identity{.device = device};
  identity.name = storage->getName(device, status);
  identity.name.checkAllocation(status);
  identity.isSimulated = storage->isSimulated(device, status);
  identity.product = identity.carrier = readProduct(device, storage, status);
  // A chassis is done here: it is its own carrier, has no parent and keeps kAllOnes as slotIndex.
  // The status is tested first because the product is null after a failed lookup.
  if (status.isFatal() || identity.product->chassis) return identity;

  identity.parent = storage->getParent(device, status);
  identity.carrier = readProduct(identity.parent, storage, status);
  // Stored slots count from 1: 3 becomes 2, while a stored 0 wraps around to 4294967295 and fails
  // the slotCount check below.
  identity.slotIndex = storage->getAttributeU32(device, nKVZODCF100::kSlotNumber, status) - 1;
  if (!status.isFatal() && (!identity.carrier->chassis || identity.slotIndex >= identity.carrier->chassis->slotCount))
    status.setCode(kStatusUnexpected, "kvovru");
  return identity;
}

tStoredPlace locateDevice(const IkojObjectEZPtr& object, tStatus2& status) {
  tStoredPlace place;
  IkojStorageEZPtr storage;
  if (!object) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return place;
  status.setCode(statusFromResult(object->getGUID(place.device)), "kvovru");
  status.setCode(statusFromResult(object->getStorage(storage)), "kvovru");
  if (storage) status.setCode(statusFromResult(storage->getURL(place.hostName)), "kvovru");
  return place;
}

tDeviceIdentity identifyDevice(const IkojObjectEZPtr& object, tStatus2& status) {
  const tStoredPlace place = locateDevice(object, status);
  return status.isFatal() ? tDeviceIdentity() : identifyDevice(place.device, place.hostName, status);
}
}
