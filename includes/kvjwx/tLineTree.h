#pragma once
#include <map>
#include <memory>
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVJWX100 {
using nKVJOXT100::tStatus2;
class tSubdeviceNode;

// One line in use, shared by all channels that have it. The tree owns it.
class tLineNode : public virtual nKVVUX100::tObject {
 public:
  tLineNode(u32 lineNumber, tSubdeviceNode* subdevice, tStatus2&) : lineNumber(lineNumber), subdevice(subdevice) {}
  u32 getLineNumber() const { return lineNumber; }
  tSubdeviceNode* getSubdeviceNode() const { return subdevice; }
  const tCIWString& getName() const { return name; }  // "port0/line3"
  void setName(const tCIWString& value, tStatus2& status) {
    if (status.isFatal()) return;
    name = value;
    if (name.allocationFailed()) status.setCode(kStatusNoMemory, "kvovru", "includes/kvjwx/tLineNode", 0);
  }
  u32 streamBitOffset = 0;  // of its bit in a sample
  u32 userCount = 0;        // line infos of channels that point to it

 private:
  u32 lineNumber;
  tSubdeviceNode* subdevice;
  tCIWString name;
};
class tSubdeviceNode {  // a port
 public:
  explicit tSubdeviceNode(u32 number) : number(number) {}
  u32 getSubdeviceNumber() const { return number; }
  const std::map<u32, std::unique_ptr<tLineNode>>& getLines() const { return lines; }  // by line number
  u32 getLineMask() const {                                                            // bit n: line n is used
    u32 mask = 0;
    for (const auto& line : lines) mask |= 1u << (line.first % 32);
    return mask;
  }
  u32 byteCount = 0;                    // in a sample, for all of its lines, used or not; set by the channel group
  u32 immediatePrimitiveID = kAllOnes;  // set by the immediate settings builder
  u32 streamByteOffsets[4] = {};        // of the bytes that hold lines 0, 8, 16 and 24 on

 private:
  friend class tLineTree;
  u32 number;
  std::map<u32, std::unique_ptr<tLineNode>> lines;
};
class tDeviceNode : public virtual nKVVUX100::tObject {  // values for the device as a whole
 public:
  explicit tDeviceNode(tStatus2&) {}
  u32 byteCounter = 0;
};

// The lines that a task uses on one device, by port. Lines may come and go while somebody walks it: only an iterator to the removed
// line becomes invalid. A port without lines stays until `removeUnusedSubdevices`.
class tLineTree : public virtual nKVVUX100::tObject {
 public:
  const std::map<u32, std::unique_ptr<tSubdeviceNode>>& getSubdevices() const { return subdevices; }  // by number
  tDeviceNode* getDeviceNodeRef(tStatus2& status);                                                    // made when first asked for
  tLineNode* find(u32 subdevice, u32 line) const;                                                     // null: not in the tree
  tLineNode* findOrInsert(u32 subdevice, u32 line, tStatus2& status);
  void removeLine(tLineNode* line);                                                    // unless a channel still uses it; null allowed
  void getUnusedSubdevices(tVector<tSubdeviceNode*>& unused, tStatus2& status) const;  // without lines; appends
  void removeUnusedSubdevices(tStatus2& status);

 protected:
  virtual tDeviceNode* _createDeviceNode(tStatus2& status) { return newObject<tDeviceNode>(status, status); }
  virtual tLineNode* _createLineNode(u32 lineNumber, tSubdeviceNode* subdevice, tStatus2& status) {
    return newObject<tLineNode>(status, lineNumber, subdevice, status);
  }

 private:
  std::map<u32, std::unique_ptr<tSubdeviceNode>> subdevices;
  std::unique_ptr<tDeviceNode> deviceNode;
};
}
