#pragma once
#include "tTVRCartridgeEEPROMRuntimeManager.h"

namespace nKVOVR100 {
// The EEPROM of a module that is reached through the module's processor, which runs a program for that. When calibration values were
// written, the end of the manager gives the image to the host's configuration.
class tBRXCartridgeEEPROMRuntimeManager : public tTVRCartridgeEEPROMRuntimeManager {
 public:
  ~tBRXCartridgeEEPROMRuntimeManager() override;

 protected:
  std::unique_ptr<tEEPROMRuntime> startRuntime(tStatus2& status) override;
  bool skipsLayout() const override;
};
}
