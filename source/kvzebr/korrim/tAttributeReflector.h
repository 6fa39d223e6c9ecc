#pragma once
#include "attributeAnswers.h"
#include "kvqrt5r/timingEngine.h"

namespace nKVOVR100 {
// Answers the attributes of a chassis or module from its product record, those of counters through the host's timing engine.
class tAttributeReflector : public virtual nKVHUV100::iDeviceAttributes {
 public:
  void initialize(const tNString& hostName, const tGUID& newDevice, const tProductDescriptor& product, tStatus2& status);
  void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) override;

 private:
  bool usesTimingEngine(bool forOutput) const;

  tReflectedDevice device;  // without a product until `initialize` has succeeded
  nKVQRT5R100::tAttributeReflector timingEngine;
};
}
