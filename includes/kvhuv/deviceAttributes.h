#pragma once
#include "kvjok/tValue.h"

namespace nKVHUV100 {
class iDeviceAttributes : public virtual nKVVUX100::tObject {
 public:
  virtual void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, nKVJOXT100::tStatus2& status) = 0;
};
class iReadableDeviceAttributes : public virtual nKVVUX100::tObject {  // the same operation: one override serves both
 public:
  virtual void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, nKVJOXT100::tStatus2& status) = 0;
};
class iWriteableDeviceAttributes : public virtual iReadableDeviceAttributes {
 public:
  virtual void setAttribute(u32 attributeID, const tCIWString& channel, const nKVJOK100::iValue& value, nKVJOXT100::tStatus2& status) = 0;
  virtual void resetAttribute(u32 attributeID, const tCIWString& channel, nKVJOXT100::tStatus2& status) = 0;
};
}
