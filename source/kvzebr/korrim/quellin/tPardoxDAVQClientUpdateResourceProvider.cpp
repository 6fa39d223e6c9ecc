#include "chassisReservation.h"
#include "kvqy/iDAVQClientUpdateResourceProvider.h"
#include "tDeviceIdentity.h"
#include <algorithm>
#include <cstdio>

namespace nKVOVR100 {
using namespace nKVZODCF100;

// Keeps the host's list of network chassis up to date. The host makes it by the name in the product table.
class tPardoxDAVQClientUpdateResourceProvider : public nKVQY100::iDAVQClientUpdateResourceProvider {
 public:
  void addResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) override;
  void removeResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) override;
  void modifyResources(const tVector<nKVQY100::tResourceModification>& modifications, tStatus2& status) override;
  void refreshResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) override { addResources(objects, status); }
};
}
KV_REGISTER_CLASS(nKVOVR100::tPardoxDAVQClientUpdateResourceProvider);

namespace nKVOVR100 {
using nKVYIF100::tChassisReserver;

static bool isReal(const IkojObjectEZPtr& object) {
  tStatus2 own;  // what can't be read is left alone
  return getStorageObjectU32(object, kPropertySimulated, own) == 0 && !own.isFatal();
}

static IkojObjectEZPtr getNetworkObject(const IkojObjectEZPtr& chassis, tStatus2& status) {
  IkojObjectEZPtr network = getStorageProperty(chassis, &IkojObject::getObject, kPropertyNetworkObject, status);
  if (!network) status.setCode(kStatusNullReference, "kvovru");
  return network;
}

struct tListedName {
  u32 productNumber;
  tWString chassisName;
};
static tListedName readListedName(const IkojObjectEZPtr& chassis, tStatus2& status) {
  tGUID guid, classID;
  status.setCode(statusFromResult(chassis->getGUID(guid)), "kvovru");
  status.setCode(statusFromResult(chassis->getClassGUID(classID)), "kvovru");
  const u32 productNumber = nKVQY100::tCapabilitiesAccessor::getClassU32Attribute(nKVQY100::tURL(), classID, kClassProductNumber, status);
  return {productNumber, formatWide("{%s}", guid.toString().c_str())};
}

static u32 readAddress(const IkojObjectEZPtr& network, tStatus2& status) {  // 10.1.2.3: 0x0302010A
  constexpr u32 kNetworkInterface = 15947;
  const auto children = getStorageObjectList(network, kPropertyNetworkChildren, status);
  const auto isInterface = [&](const IkojObjectEZPtr& child) { return getStorageObjectU32(child, kPropertyChildKind, status) == kNetworkInterface; };
  const auto found = std::ranges::find_if(children, isInterface);
  if (found == children.end()) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return 0;
  const tNString text = toNarrow(getStorageProperty(*found, &IkojObject::getText, kPropertyIPv4Address, status));
  u8 bytes[4];
  if (std::sscanf(text.c_str(), "%hhu.%hhu.%hhu.%hhu", &bytes[0], &bytes[1], &bytes[2], &bytes[3]) != 4) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? 0 : std::bit_cast<u32>(bytes);
}

static void addChassis(const IkojObjectEZPtr& chassis, const IkojObjectEZPtr& network, tStatus2& status) {
  const tListedName listed = readListedName(chassis, status);
  const u32 address = readAddress(network, status);
  const tWString text = getStorageProperty(chassis, &IkojObject::getText, kPropertyChassisText, status);
  const u32 value = getStorageObjectU32(network, kPropertyChassisValue, status);
  tChassisReserver::addChassis(listed.productNumber, listed.chassisName, address, text, value, status);
}
static void removeChassis(const IkojObjectEZPtr& chassis, tStatus2& status) {
  const tListedName listed = readListedName(chassis, status);
  tChassisReserver::removeChassis(listed.productNumber, listed.chassisName, status);
}

// Each chassis has statuses of its own: one that fails does not stop the others.

void tPardoxDAVQClientUpdateResourceProvider::addResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) {
  if (status.isFatal()) return;
  for (const IkojObjectEZPtr& chassis : objects) {
    if (!isReal(chassis)) continue;
    tLocalStatus linking(status);
    tStatus2 adding;
    if (const IkojObjectEZPtr network = getNetworkObject(chassis, linking)) addChassis(chassis, network, adding);
  }
}

void tPardoxDAVQClientUpdateResourceProvider::removeResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) {
  if (status.isFatal()) return;
  for (const IkojObjectEZPtr& chassis : objects) {
    tStatus2 removing;
    if (isReal(chassis)) removeChassis(chassis, removing);
  }
}

void tPardoxDAVQClientUpdateResourceProvider::modifyResources(const tVector<nKVQY100::tResourceModification>& modifications, tStatus2& status) {
  if (status.isFatal()) return;
  for (const auto& [chassis, changedProperties] : modifications) {
    if (std::ranges::count(changedProperties, u32{kPropertyReservationRequest}) == 0 || !isReal(chassis)) continue;
    tLocalStatus linking(status);
    const IkojObjectEZPtr network = getNetworkObject(chassis, linking);
    const u32 request = getStorageObjectU32(network, kPropertyReservationRequest, linking);
    if (request != kReserveRequested && request != kReleaseRequested) continue;
    tStatus2 removing, adding;
    removeChassis(chassis, removing);
    addChassis(chassis, network, adding);
  }
}
}
