#pragma once
#include "kvgufu/tJZGUID.h"
#include "kvgufu/tVector.h"

constexpr u32 deviceKind(const char (&text)[5]) {  // four characters, the first in the top byte
  return u32{static_cast<u8>(text[0])} << 24 | u32{static_cast<u8>(text[1])} << 16 | u32{static_cast<u8>(text[2])} << 8 | static_cast<u8>(text[3]);
}
inline constexpr u32 kDeviceNodeAttribute = 3;  // u32; set from storage attribute 1586 when a network chassis comes up
inline constexpr u32 kDeviceNodeGUID = 18756;   // block of 24 bytes; the GUID in bytes 8 to 23
inline constexpr u32 kDeviceTreeAllNodes = 4;   // selector of getNodes

// One device as the operating system lists it, with its properties as bytes. Those who look for a device get it from the tree.
class iDeviceNode {
 public:
  virtual ~iDeviceNode() = default;
  virtual u32 getKind(i32& status) = 0;                                           // " daq", "daqx", "user" are devices
  virtual bool getProperty(u32 propertyID, tVector<u8>& value, i32& status) = 0;  // false: no such property
  virtual void setProperty(u32 propertyID, const void* value, u32 size, i32& status) = 0;
};
// The operating system's list of devices. A network device without a node there doesn't come up (-50202).
class iDeviceTree {
 public:
  virtual ~iDeviceTree() = default;
  static iDeviceTree* getDeviceTree(i32& status);                                      // null while the tree has no node
  virtual void getNodes(u32 selector, tVector<iDeviceNode*>& nodes, i32& status) = 0;  // nodes belong to the tree
};

namespace nHostTest {
iDeviceNode* addDeviceNode(const tJZGUID& device, u32 kind = deviceKind(" daq"));
void clearDeviceTree();
}
