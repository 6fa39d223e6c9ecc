#pragma once
#include "names.h"

namespace nKVOVR100 {
// The host calls it to bring a chassis up, before the chassis gets its driver client and before its modules come up.
class tBRXChassisDriverInitializer : public virtual nKVWAJ100::iDriverInitializer {
 public:
  void initialize(tDriverProxy& device, tStatus2& status) override;
};
}
