#pragma once
#include "tProductDescriptor.h"

namespace nKVOVR100 {
// Puts the outputs of a module at zero without a task. Products name the class that does it.
class iAORuntimeManager : public virtual tObject {
 public:
  virtual void initialize(const tNString& hostName, const tGUID& module, const tProductDescriptor& product, tStatus2& status) = 0;
  virtual void loadValues(u32 address, const tVector<u8>& image, tStatus2& status) = 0;  // from the constants there in the module's EEPROM
  virtual void start(tStatus2& status) = 0;
  virtual void writeOutputs(tStatus2& status) = 0;
  virtual void stop(tStatus2& status) = 0;
};
}
