#pragma once
#include "kvviq/iAttribute.h"

namespace nKVVIQ200 {
// Owns the clocks and triggers of a device's share in a task; its device expert offers and owns it. Users reach only that of the outermost device.
// An attribute that it lacks is null, without an error.
class iTimingExpert : public virtual tObject {
 public:
  virtual iAttribute* queryTimingAttributePtr(tAttributeID id, const tCIWString& device, tStatus2& status) = 0;
  virtual iAttribute* queryTimingAttributePtr(tAttributeID id, tStatus2& status) = 0;
  virtual void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const = 0;
  // Attribute containers: counter and analog experts answer -50256, digital ones these defaults. The host uses none.
  virtual iAttribute* queryTimingAttributePtr(tAttributeID, u32 /*container*/, tStatus2&) { return nullptr; }
  virtual u32 createTimingAttributeContainer(tAttributeID, tStatus2&) { return 0; }
  virtual void destroyTimingAttributeContainer(tAttributeID, tStatus2&) {}
};
}
