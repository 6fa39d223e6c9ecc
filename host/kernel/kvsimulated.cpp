#include "kernel/kvsimulated.h"
#include <algorithm>
#include "kernel/tSimulatedHardware.h"
#include "kvgufu/text.h"

int32_t addSimulatedDevice(const char* name, uint32_t productNumber, tJZGUID* device) {
  constexpr u32 kProducts[] = {0x7941, 0x7943, 0x7945};
  constexpr i32 kErrorUnknownDevice = -200220;
  if (!name) return kStatusNullReference;
  if (std::ranges::find(kProducts, productNumber) == std::end(kProducts)) return kErrorUnknownDevice;
  i32 status = 0;
  tryAllocating(status, [&] {
    static auto& hardware = *new nHostTest::tSimulatedHardware;  // never ends: the library's sessions may end after it would
    const tJZGUID added = hardware.addDevice(toWide(name), productNumber).device.getValue();
    if (device) *device = added;
  });
  return status;
}
