#include "kvjwx/tLineTree.h"

namespace nKVJWX100 {
tDeviceNode* tLineTree::getDeviceNodeRef(tStatus2& status) {
  if (!deviceNode) deviceNode.reset(_createDeviceNode(status));
  return deviceNode.get();
}

tLineNode* tLineTree::find(u32 subdevice, u32 line) const {
  const auto port = subdevices.find(subdevice);
  if (port == subdevices.end()) return nullptr;
  const auto found = port->second->lines.find(line);
  return found == port->second->lines.end() ? nullptr : found->second.get();
}

tLineNode* tLineTree::findOrInsert(u32 subdevice, u32 line, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (tLineNode* found = find(subdevice, line)) return found;
  if (!subdevices.contains(subdevice)) tryAllocating(status, [&] { subdevices.emplace(subdevice, std::make_unique<tSubdeviceNode>(subdevice)); });
  if (status.isFatal()) return nullptr;
  tSubdeviceNode& port = *subdevices.at(subdevice);
  std::unique_ptr<tLineNode> node(_createLineNode(line, &port, status));
  tLineNode* made = node.get();
  return tryAllocating(status, [&] { port.lines.emplace(line, std::move(node)); }) ? made : nullptr;
}

void tLineTree::removeLine(tLineNode* line) {
  if (line && line->userCount == 0) line->getSubdeviceNode()->lines.erase(line->getLineNumber());
}

void tLineTree::getUnusedSubdevices(tVector<tSubdeviceNode*>& unused, tStatus2& status) const {
  if (status.isFatal()) return;
  for (const auto& [number, port] : subdevices)
    if (port->lines.empty()) unused.push_back(port.get());
  unused.checkAllocation(status);
}

void tLineTree::removeUnusedSubdevices(tStatus2& status) {
  if (!status.isFatal()) std::erase_if(subdevices, [](const auto& port) { return port.second->lines.empty(); });
}
}
