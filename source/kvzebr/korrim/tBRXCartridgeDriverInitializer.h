#pragma once
#include "names.h"

namespace nKVOVR100 {
class tBRXCartridgeDriverInitializer : public virtual nKVWAJ100::iDriverInitializer {  // brings a module up, before it gets its driver client
 public:
  void initialize(tDriverProxy& proxy, tStatus2& status) override;

 protected:
  virtual void autoCreateAccessory(const tNString& className, const tGUID& device, tStatus2& status);  // unless one is connected
};
}
