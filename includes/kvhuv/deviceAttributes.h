#pragma once
#include "kvjok/tValue.h"

namespace nKVHUV100 {
// What a device is and can do, offered by its driver client.
class iDeviceAttributes : public virtual nKVVUX100::tObject {
 public:
  // `receiver` must have the attribute's type, else -89000. An attribute that the product doesn't answer: -200197.
  virtual void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, nKVJOXT100::tStatus2& status) = 0;
};
class iReadableDeviceAttributes : public virtual nKVVUX100::tObject {  // the same operation: one override serves both
 public:
  virtual void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, nKVJOXT100::tStatus2& status) = 0;
};
// The device attributes that can be set, too.
class iWriteableDeviceAttributes : public virtual iReadableDeviceAttributes {
 public:
  virtual void setAttribute(u32 attributeID, const tCIWString& channel, const nKVJOK100::iValue& value, nKVJOXT100::tStatus2& status) = 0;
  virtual void resetAttribute(u32 attributeID, const tCIWString& channel, nKVJOXT100::tStatus2& status) = 0;
};
}
