#pragma once
#include "kvqy/storageSessions.h"
#include "kvzodcf/storageObjects.h"
#include "owned.h"
#include "tProductDescriptor.h"

namespace nKVHARLEK_1_0 {
// Access to the host's configuration as long as this lives. After an error its calls do nothing.
template <class T>
class tStorageAccess {
 public:
  tStorageAccess(const tWString& hostName, tStatus2& status)  // "": this host
      : session(nKVQY100::tStorageSessionBuilderAndBroker::getSession(nKVQY100::tURL(hostName), status)), access(open(session.get(), status)) {}
  T& operator*() const { return access; }
  T* operator->() const { return &access; }

 private:
  static T open(nKVQY100::iStorageSession* session, tStatus2& status) {
    if constexpr (std::is_const_v<T>)
      return T(session, status);
    else
      return T(session, 1, status);
  }
  const tHandle<&nKVQY100::tStorageSessionBuilderAndBroker::releaseSession> session;
  mutable std::remove_const_t<T> access;  // gives up its lock first
};
using tStorageReader = tStorageAccess<const nKVQY100::tStorageSessionReaderWithLock>;
using tStorageWriter = tStorageAccess<nKVQY100::tStorageSessionWriterWithLock>;  // what is not saved is taken back

// A property of a stored object by its `IkojObject::get...`; without an object -50004.
template <class T>
T getStorageProperty(const IkojObjectEZPtr& object, i32 (IkojObject::*get)(u32, T&), u32 propertyID, tStatus2& status) {
  T value{};
  if (!object) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return value;
  status.setCode(statusFromResult(((*object).*get)(propertyID, value)), "kvovru");
  if constexpr (tHasAllocationFlag<T>) value.checkAllocation(status);
  return value;
}
inline u32 getStorageObjectU32(const IkojObjectEZPtr& object, u32 propertyID, tStatus2& status) {
  return getStorageProperty(object, &IkojObject::getU32, propertyID, status);
}
inline tVector<IkojObjectEZPtr> getStorageObjectList(const IkojObjectEZPtr& object, u32 propertyID, tStatus2& status) {
  return getStorageProperty(object, &IkojObject::getObjectList, propertyID, status);
}

// Not in the product table: null and -223747.
const tProductDescriptor* readProduct(const tGUID& device, const tStorageReader& storage, tStatus2& status);

// Who a chassis or module is. Its device expert reads it from the configuration once and lends it to its parts.
struct tDeviceIdentity {
  tGUID device, parent;  // parent: null GUID for a chassis
  tCIWString name;
  u32 slotIndex = kAllOnes;  // of a module: from 0, and there is such a slot
  bool isSimulated = false;
  const tProductDescriptor *product = nullptr, *carrier = nullptr;  // carrier: the chassis, also for itself
};
struct tStoredPlace {
  tGUID device;
  tWString hostName;  // "": this host
};
tStoredPlace locateDevice(const IkojObjectEZPtr& object, tStatus2& status);
tDeviceIdentity identifyDevice(const IkojObjectEZPtr& object, tStatus2& status);
tDeviceIdentity identifyDevice(const tGUID& device, const tWString& hostName, tStatus2& status);
}
