#include "tBRXChassisDriverInitializer.h"
#include "cartridgeDetection.h"
#include "deviceClients.h"

namespace nKVOVR100 {
void tBRXChassisDriverInitializer::initialize(tDriverProxy& device, tStatus2& status) {
  tControlTarget driver(&device);
  const bool isSimulated = driver.ask<u32>(kIsSimulated, std::tuple(), status) != 0;
  driver.send(kBringUp, std::tuple(), status);
  if (isSimulated) return;
  const bool isDetectionUsed = driver.ask<u32>(kLacksDetection, std::tuple(), status) == 0;
  if (isDetectionUsed) registerChassis(device.getDeviceGUID(status), status);
}

// The host calls it when it takes a chassis down: module detection then forgets the chassis.
class tBRXChassisDriverFinalizer : public virtual nKVWAJ120::iDriverFinalizer {
 public:
  void finalize(tDriverProxy& device, tStatus2& status) override { unregisterChassis(device.getDeviceGUID(status), status); }
};
}
KV_REGISTER_CLASS(nKVOVR100::tBRXChassisDriverInitializer);
KV_REGISTER_CLASS(nKVOVR100::tBRXChassisDriverFinalizer);
