/*
 * Holds one tree of device nodes for the process, with their properties as bytes in memory.
 * addDeviceNode fills it and clearDeviceTree empties it, and a single mutex guards both the node
 * list and the properties of the nodes. The tree owns the nodes: the pointers from getNodes and
 * addDeviceNode are valid until clearDeviceTree.
 */
#include "kvgufu/iDeviceTree.h"

#include <cstring>
#include <map>
#include <memory>
#include <mutex>

namespace {
std::mutex& getMutex() {
  static std::mutex& mutex = *new std::mutex;
  return mutex;
}

// A node with its properties in memory.
class tNode : public iDeviceNode {
 public:
  explicit tNode(u32 kind) : kind(kind) {}
  u32 getKind(i32& status) override { return status < 0 ? 0 : kind; }
  // A property that is not there gives false and leaves the status as it was.
  bool getProperty(u32 propertyID, tVector<u8>& value, i32& status) override {
    const std::lock_guard lock(getMutex());
    const auto found = properties.find(propertyID);
    if (status < 0 || found == properties.end()) return false;
    value = found->second;
    value.checkAllocation(status);
    return true;
  }
  // Copies the bytes and replaces an earlier value of the same ID.
  void setProperty(u32 propertyID, const void* value, u32 size, i32& status) override {
    const std::lock_guard lock(getMutex());
    const auto* bytes = static_cast<const u8*>(value);
    tryAllocating(status, [&] { properties[propertyID] = tVector<u8>(bytes, bytes + size); });
  }

 private:
  u32 kind;
  std::map<u32, tVector<u8>> properties;
};

// The process's one tree: it has the nodes that tests put into it.
class tTree : public iDeviceTree {
 public:
  void getNodes(u32 selector, tVector<iDeviceNode*>& found, i32& status) override {
    if (selector != kDeviceTreeAllNodes) mergeStatus(status, kStatusNotSupportedValue);
    if (status < 0) return;
    const std::lock_guard lock(getMutex());
    found.clear();
    for (const auto& node : nodes) found.push_back(node.get());
    found.checkAllocation(status);
  }
  std::vector<std::unique_ptr<tNode>> nodes;
};
tTree& getTree() {
  static tTree& tree = *new tTree;
  return tree;
}
}

iDeviceTree* iDeviceTree::getDeviceTree(i32& status) {
  const std::lock_guard lock(getMutex());
  // A tree without nodes is reported as no tree, with no error in the status.
  return status < 0 || getTree().nodes.empty() ? nullptr : &getTree();
}

namespace nHostTest {
iDeviceNode* addDeviceNode(const tJZGUID& device, u32 kind) {
  u8 block[24] = {};
  // The GUID goes behind 8 bytes that stay zero, which leaves room for 16 bytes.
  std::memcpy(block + 8, &device, sizeof device);
  auto node = std::make_unique<tNode>(kind);
  i32 status = 0;
  // Has to come before the lock below: setProperty takes the same mutex, which a thread cannot
  // lock twice.
  node->setProperty(kDeviceNodeGUID, block, sizeof block, status);
  const std::lock_guard lock(getMutex());
  return getTree().nodes.emplace_back(std::move(node)).get();
}
void clearDeviceTree() {
  const std::lock_guard lock(getMutex());
  getTree().nodes.clear();
}
}
