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
  identity.isSimulated = storage->isSimulated(device, status);
  identity.product = identity.carrier = readProduct(device, storage, status);
  if (status.isFatal() || identity.product->chassis) return identity;

  identity.parent = storage->getParent(device, status);
  identity.carrier = readProduct(identity.parent, storage, status);
  identity.slotIndex = storage->getAttributeU32(device, nKVZODCF100::kSlotNumber, status) - 1;
  if (!status.isFatal() && (!identity.carrier->chassis || identity.slotIndex >= identity.carrier->chassis->slotCount))
    status.setCode(kStatusUnexpected, "kvovru");
  return identity;
}

tDeviceIdentity identifyDevice(const IkojObjectEZPtr& object, tStatus2& status) {
  if (!object) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return {};
  tGUID device;
  IkojStorageEZPtr storage;
  tWString url;
  status.setCode(statusFromResult(object->getGUID(device)), "kvovru");
  status.setCode(statusFromResult(object->getStorage(storage)), "kvovru");
  if (storage) status.setCode(statusFromResult(storage->getURL(url)), "kvovru");
  return identifyDevice(device, url, status);
}
}
