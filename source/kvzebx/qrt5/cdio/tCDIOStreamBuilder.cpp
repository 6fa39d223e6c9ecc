/*
 * Ties a stream builder to its task, line tree and device, and works out for each port which lines
 * are watched for changes. The masks join two sources, both filled when the lines were selected:
 * the device node's lists for lines outside the task and the marks in the nodes of the task's own
 * lines.
 */
#include "tCDIOStreamBuilder.h"

#include "errorCodes.h"
#include "numbers.h"

namespace nKVOVX100 {
void tCDIOStreamBuilder::initialize(iTaskFacade* newTask, nKVJWX100::iDigControlProviderExpert*, nKVJWX100::tDigDeviceCapabilities* newCapabilities,
                                    nKVJWX100::tLineTree* newLineTree, nKVJWX100::tChannelGroup* newChannelGroup, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  lineTree = newLineTree;
  channelGroup = newChannelGroup;
  deviceNode = getCDIODeviceNode(*lineTree, status);
  capabilities = objectCast<tCDIODeviceCapabilities>(newCapabilities, status);
  if (capabilities && capabilities->getProductDescriptor(status) && !capabilities->digitalExtension)
    status.setCode(kErrorProductNotInTable, "kvovru");
  // The last step, so that `setUp` finds all members in place.
  if (!status.isFatal()) setUp(status);
}

tVector<tChangeMasks> tCDIOStreamBuilder::collectChangeMasks(tStatus2& status) const {
  const auto& ports = capabilities->getSubdeviceCapsList();
  // Indexed by port number, which relies on the last port in the list having the highest one. Gaps
  // and output-only ports keep empty masks.
  tVector<tChangeMasks> masks(ports.empty() ? 0 : ports.back().subdeviceNumber + 1);
  masks.checkAllocation(status);
  if (status.isFatal()) return {};

  for (const nKVJWX100::tSubdeviceCaps& port : ports) {
    if (port.direction == nKVJWX100::tSubdeviceCaps::kOutputOnly) continue;
    const u32 number = port.subdeviceNumber;
    const auto entryOf = [&](const tVector<u32>& list) { return number < list.size() ? list[number] : 0; };
    tChangeMasks& own = masks[number];
    own.first = entryOf(deviceNode->firstSetMasks);
    own.second = entryOf(deviceNode->secondSetMasks);
    own.outsideTask = own.first | own.second;

    const auto inTask = lineTree->getSubdevices().find(number);
    if (inTask == lineTree->getSubdevices().end()) continue;
    for (const auto& [lineNumber, node] : inTask->second->getLines()) {
      const tCDIOLineNode* line = castToCDIOLineNode(node.get(), status);
      if (line && line->firstSetSelected) own.first |= bitOf(lineNumber);
      if (line && line->secondSetSelected) own.second |= bitOf(lineNumber);
    }
  }
  return masks;
}

void withdrawAll(std::initializer_list<tPrimitiveRegistration*> managers, tStatus2& status) {
  for (tPrimitiveRegistration* manager : managers) {
    // Each manager reports to a status object of its own, and the loop goes on to the last one
    // whatever a single withdrawal reports.
    tLocalStatus own(status);
    manager->uncommit(own);
  }
}

void commitReader(tSettingsManager<nKVJWR100::tImmedDigStreamSettings>& reader, const tSubdeviceNode& port, u32 width, tStatus2& status) {
  nKVJWR100::tImmedDigStreamSettings& settings = reader.getSettings();
  settings.lineMask = port.getLineMask();
  settings.immediatePrimitiveID = port.immediatePrimitiveID;
  settings.width = width;
  settings.option = nKVJWR100::kReaderOption;
  reader.commit(status, kUpdateFlagSet);
}
}
