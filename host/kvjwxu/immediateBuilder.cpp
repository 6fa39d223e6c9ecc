#include "kvjwx/builders.h"
#include "tPrimitive.h"

namespace nKVJWX100 {
using nKVJWR110::tImmedDigSettings;

struct tImmedDigSettingsBuilder::tPort {
  std::unique_ptr<tImmedDigSettings> settings;
  tPrimitive primitive;
};

tImmedDigSettingsBuilder::tImmedDigSettingsBuilder() = default;
tImmedDigSettingsBuilder::~tImmedDigSettingsBuilder() = default;

void tImmedDigSettingsBuilder::initialize(nKVVIQ200::iTaskFacade* newTask, iDigControlProviderExpert* newHost,
                                          tDigDeviceCapabilities* newCapabilities, tLineTree* newLineTree, tChannelGroup* newChannelGroup,
                                          const tNString&, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  controlProviderHost = newHost;
  capabilities = newCapabilities;
  lineTree = newLineTree;
  channelGroup = newChannelGroup;
}

void tImmedDigSettingsBuilder::compile(tStatus2& status) {
  if (status.isFatal()) return;
  streamDirection = channelGroup->getDirection();
  tVector<u32> numbers, primitiveIDs;
  for (const auto& [number, subdevice] : lineTree->getSubdevices()) {
    if (subdevice->getLines().empty()) continue;
    if (!ports.contains(number)) tryAllocating(status, [&, key = number] { ports.emplace(key, std::make_unique<tPort>()); });
    if (status.isFatal()) return;
    tPort& port = *ports.at(number);
    if (!port.settings) port.settings.reset(_createNewSettings(status));
    if (status.isFatal()) return;

    tNString name;
    u32 flag = 0;
    const tNString supervisor =
        _populateIDAndAdditionalSettings(port.settings.get(), subdevice.get(), capabilities->getDeviceGUID(), name, flag, status);
    supervisor.checkAllocation(status);
    port.primitive.commit(*task, *port.settings, supervisor.empty() ? tNString(nKVJWR100::kImmedDigPrimName) : supervisor, status);
    subdevice->immediatePrimitiveID = port.primitive.getID();
    numbers.push_back(number);
    primitiveIDs.push_back(port.primitive.getID());
  }
  checkAllocations(status, numbers, primitiveIDs);
  if (!status.isFatal()) _setupControlProviderExpert(controlProviderHost, numbers, primitiveIDs, {}, status);
}

tNString tImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(tImmedDigSettings* settings, tSubdeviceNode* subdevice, nKVVUX100::tGUID device,
                                                                    tNString&, u32&, tStatus2& status) {
  if (status.isFatal()) return {};
  const auto port = static_cast<i32>(subdevice->getSubdeviceNumber());
  settings->identifier = nKVWAJ100::tGeneralIdentifier(device, nKVJWR100::kImmedDigPrimName, port, status);
  settings->lineMask = subdevice->getLineMask();
  settings->accessKind = 0;
  return nKVJWR100::kImmedDigPrimName;
}

void tImmedDigSettingsBuilder::_setupControlProviderExpert(iDigControlProviderExpert* host, const tVector<u32>&, const tVector<u32>& primitiveIDs,
                                                           const tVector<u32>&, tStatus2& status) {
  for (const u32 id : primitiveIDs) host->addCommitControlOperation({id, nKVWAJ100::kControlCommit}, kInFront, status);
}

void tImmedDigSettingsBuilder::removeSubdevice(tSubdeviceNode* subdevice, tStatus2& status) {
  const auto found = ports.find(subdevice->getSubdeviceNumber());
  if (found == ports.end()) return;
  found->second->primitive.withdraw(status);
  if (!status.isFatal()) ports.erase(found);
}

tImmedDigSettings* tImmedDigSettingsBuilder::getSettings(u32 subdevice) const {
  const auto found = ports.find(subdevice);
  return found == ports.end() ? nullptr : found->second->settings.get();
}
}
