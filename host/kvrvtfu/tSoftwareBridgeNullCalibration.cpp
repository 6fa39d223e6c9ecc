#include "kvviq/tAttribute.h"
#include "kvwez/nulling.h"

namespace nKVWEZ100 {
void tSoftwareBridgeNullCalibration::perform(nKVTOQ100::iTask* task, const tVector<tCIWString>& channels, nKVJOXT100::tStatus2& status) {
  using nKVTOQ100::iChannelManager;
  nKVVUX100::tObject* offered = task && !status.isFatal() ? task->queryInterface(nKVVUX100::classOf<iChannelManager>(), status) : nullptr;
  auto* manager = nKVVUX100::objectCast<iChannelManager>(offered, status);
  tVector<nKVVIQ200::iAttribute*> attributes;
  if (manager) manager->getChannelAttributes(channels, nKVRVTA100::kBridgeInitialVoltage, attributes, status);
  for (nKVVIQ200::iAttribute* attribute : attributes)
    if (auto* voltage = nKVVIQ200::castToAttribute<f64>(attribute, status)) voltage->setAndCommit(nKVVIQ200::kStateExpert, 0.0, status);
}
}
KV_REGISTER_CLASS(nKVWEZ100::tSoftwareBridgeNullCalibration);
