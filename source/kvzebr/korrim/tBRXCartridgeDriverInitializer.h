#pragma once
#include "names.h"

namespace nKVOVR100 {
// The host calls it to bring a module up, before the module gets its driver client. It leaves the EEPROM image where the experts find it.
class tBRXCartridgeDriverInitializer : public virtual nKVWAJ100::iDriverInitializer {
 public:
  void initialize(tDriverProxy& proxy, tStatus2& status) override;

 protected:
  virtual void autoCreateAccessory(const tNString& className, const tGUID& device, tStatus2& status);  // unless one is connected
};
}
