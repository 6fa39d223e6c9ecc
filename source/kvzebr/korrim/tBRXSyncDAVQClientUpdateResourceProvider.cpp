/*
 * Forwards cable changes in the host's configuration to the devices. Added, modified and refreshed
 * objects all end in the same `sendConnections`, which reads the current cables from the
 * configuration and sends the complete list. Removed objects cause no message.
 */
#include "kvqy/iDAVQClientUpdateResourceProvider.h"
#include "tBRXSyncConnectionHelper.h"
#include "tDeviceIdentity.h"
#include "tHardwareConfigurationScope.h"
#include <algorithm>

namespace nKVOVR100 {
// The host's configuration calls it so that devices learn of changed cables between their synchronization ports.
class tBRXSyncDAVQClientUpdateResourceProvider : public nKVQY100::iDAVQClientUpdateResourceProvider {
 public:
  void addResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) override;
  void removeResources(const tVector<IkojObjectEZPtr>&, tStatus2&) override {}
  void modifyResources(const tVector<nKVQY100::tResourceModification>& modifications, tStatus2& status) override;
  void refreshResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) override { addResources(objects, status); }
};
}
KV_REGISTER_CLASS(nKVOVR100::tBRXSyncDAVQClientUpdateResourceProvider);

namespace nKVOVR100 {
using namespace nKVZODCF100;

static void sendConnections(const IkojObjectEZPtr& object) {
  tStatus2 own;  // whoever changes the configuration can't help it
  const auto [device, hostName] = locateDevice(object, own);
  tHardwareConfigurationScope configuration(hostName, own);
  IkojObjectEZPtr cabling;
  // The configuration can contain devices that aren't there; nothing is sent to them.
  if (!configuration->getDeviceConfiguration().getDevicePresentState(device, own)) return;
  // Objects without the synchronization capability end here, so callers may pass objects of all
  // kinds.
  if (!tZODConfiguration::getCapabilityByCLSID(object, kSyncCapability, cabling, own)) return;
  const tVector<tWString> cables = getStorageProperty(cabling, &IkojObject::getTextList, kPropertySyncConnections, own);
  tBRXSyncConnectionHelper::sendConnections(device, toNarrow(hostName), cables, own);
}

void tBRXSyncDAVQClientUpdateResourceProvider::addResources(const tVector<IkojObjectEZPtr>& objects, tStatus2& status) {
  // A fatal status on entry stops the whole call, but an error with one object stays in that
  // object's own status and doesn't keep the next ones from being sent.
  if (!status.isFatal()) std::ranges::for_each(objects, sendConnections);
}
void tBRXSyncDAVQClientUpdateResourceProvider::modifyResources(const tVector<nKVQY100::tResourceModification>& modifications, tStatus2& status) {
  // The projection picks the changed object out of each modification.
  if (!status.isFatal()) std::ranges::for_each(modifications, sendConnections, &nKVQY100::tResourceModification::object);
}
}
