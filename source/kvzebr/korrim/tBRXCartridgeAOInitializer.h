#pragma once
#include "tProductDescriptor.h"
#include "tZEBEEPROMRuntimeManager.h"

namespace nKVOVR100 {
// The manager that the product names, bound to the module's EEPROM but not yet open; null after an error.
std::unique_ptr<tZEBEEPROMRuntimeManager> createEEPROMManager(const tDriverProxy& module, const tProductDescriptor& product, tStatus2& status);

// Lets the outputs of a module settle at zero before it is used. The module's initializer and its driver client call it.
class tBRXCartridgeAOInitializer {
 public:
  tBRXCartridgeAOInitializer() = default;
  tBRXCartridgeAOInitializer(const tGUID& device, const tNString& hostName, const tProductDescriptor& product, const tVector<u8>& image)
      : device(device), hostName(hostName), product(&product), image(image) {}

  void readEEPROM(tDriverProxy& module, tStatus2& status);  // gives what the other constructor takes
  void loadAnalogOutputCalibration(tStatus2& status);       // without outputs or constants: nothing

 private:
  u32 findConstants(tStatus2& status) const;

  tGUID device;
  tNString hostName;
  const tProductDescriptor* product = nullptr;
  tVector<u8> image;
};
}
