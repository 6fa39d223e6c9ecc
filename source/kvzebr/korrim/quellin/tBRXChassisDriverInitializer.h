#pragma once
#include "names.h"

namespace nKVOVR100 {
class tBRXChassisDriverInitializer : public virtual nKVWAJ100::iDriverInitializer {  // brings a chassis up
 public:
  void initialize(tDriverProxy& device, tStatus2& status) override;
};
}
