#pragma once
#include "kvvux/tGUID.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVYIF100 {
struct tConnectionReestablishingRuntimeData {
  void checkStatus(i32&) const {}  // nothing here can fail to allocate
  nKVVUX100::tGUID device;         // the chassis
};
// Names the chassis whose lost connection the host's supervisor makes anew for a task.
class tConnectionReestablishingSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;  // GUID, base
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  tConnectionReestablishingRuntimeData runtimeData;
};
}
