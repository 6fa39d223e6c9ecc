#pragma once
#include "kvhuv/deviceAttributes.h"

namespace nKVQRT5R100 {
struct tTimingEngineCapabilities {
  u32 counterCount;
  f64 counterTimebaseRate;                 // Hz
  const char* const* counterTerminals[6];  // name tables, each with one terminal for every counter from 0 to 7; the first two are null
};
extern const tTimingEngineCapabilities kDeviceTimingEngine;  // of the devices of the family: the product table points to it

class iQRT5CapsResolver : public virtual nKVVUX100::tObject {  // null without an error: a product without timing engine
 public:
  virtual const tTimingEngineCapabilities* getCapsByProductID(u32 unused, u32 productNumber, nKVJOXT100::tStatus2& status) = 0;
  virtual const tTimingEngineCapabilities* getCapsByProductName(const tNString& name, nKVJOXT100::tStatus2& status) = 0;
};
class tAttributeReflector : public nKVHUV100::iDeviceAttributes {  // counter attributes of a device
 public:
  virtual void initialize(const tTimingEngineCapabilities& timingEngine, nKVJOXT100::tStatus2& status);
  void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, nKVJOXT100::tStatus2& status) override;

 private:
  const tTimingEngineCapabilities* capabilities = nullptr;
};
}
