#include "nGufTree.h"
#include <cstring>

namespace nKVHARLEK_1_0 {
constexpr const char* kSourceFile = "includes/kvharlek/qwp/nGufTree";

static bool isDevice(u32 kind) { return kind == deviceKind(" daq") || kind == deviceKind("daqx") || kind == deviceKind("user"); }

static tJZGUID readNodeGUID(iDeviceNode& node, tStatus2& status) {
  tJZGUID guid;
  constexpr std::size_t kOffset = 8;
  tVector<u8> block;
  const bool isThere = node.getProperty(kDeviceNodeGUID, block, status);
  block.checkAllocation(status);
  if (!isThere || block.size() < kOffset + sizeof(guid))
    status.setCode(kStatusMissing, "kvovru", kSourceFile, 141);
  else
    std::memcpy(&guid, block.data() + kOffset, sizeof(guid));
  return guid;
}

void nGufTree::findDeviceNodeByGUID(const tJZGUID& device, iDeviceNode*& node, tStatus2& status) {
  node = nullptr;
  if (status.isFatal()) return;
  tVector<iDeviceNode*> nodes;
  if (iDeviceTree* tree = iDeviceTree::getDeviceTree(status)) tree->getNodes(kDeviceTreeAllNodes, nodes, status);
  for (iDeviceNode* candidate : nodes) {
    tStatus2 own;  // a node that can't be read is none that is looked for
    if (candidate && isDevice(candidate->getKind(own)) && readNodeGUID(*candidate, own) == device && !own.isFatal()) {
      node = candidate;
      return;
    }
    if (own == kStatusNoMemory) status.merge(own);
    if (status.isFatal()) return;
  }
  status.setCode(kStatusNodeNotFound, "kvovru", kSourceFile, 214);
}
}
