#pragma once
#include "kvvux/streams.h"

namespace nKVWAJ100 {
// What one supervisor is to do. The kernel side gets it as the values that `writeExternal` writes, so their order and types are fixed.
class iPrimitiveSettings : public virtual nKVVUX100::iCloneableExternalizable {
 public:
  virtual void setRuntimePrimitiveID(u32 id, i32& status) = 0;
  virtual u32 getRuntimePrimitiveID(i32& status) const = 0;
};
class tPrimitiveSettings : public virtual iPrimitiveSettings {  // base of every settings class; `clone` is the class's own
 public:
  void setRuntimePrimitiveID(u32 id, i32& status) override {
    if (status >= 0) runtimePrimitiveID = id;
  }
  u32 getRuntimePrimitiveID(i32& status) const override { return status >= 0 ? runtimePrimitiveID : kAllOnes; }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override { writer.writeU32(runtimePrimitiveID, status); }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override {
    const u32 id = reader.readU32(status);
    if (status >= 0) runtimePrimitiveID = id;
  }

 private:
  u32 runtimePrimitiveID = kAllOnes;
};
}
