#include "kernel/kvsimulated.h"
#include "kernel/simulatedProducts.h"
#include "kernel/tSimulatedHardware.h"
#include "kvgufu/text.h"

int32_t addSimulatedDevice(const char* name, uint32_t productNumber, tJZGUID* device) {
  constexpr i32 kErrorUnknownDevice = -200220;
  if (!name) return kStatusNullReference;
  if (!nHostTest::findSimulatedProduct(&nHostTest::tSimulatedProduct::deviceNumber, productNumber)) return kErrorUnknownDevice;
  i32 status = 0;
  tryAllocating(status, [&] {
    static auto& hardware = *new nHostTest::tSimulatedHardware;  // never ends: the library's sessions may end after it would
    const tJZGUID added = hardware.addDevice(toWide(name), productNumber).device.getValue();
    if (device) *device = added;
  });
  return status;
}
