#include "kernel/kvsimulated.h"
#include "kernel/simulatedProducts.h"
#include "kernel/tSimulatedHardware.h"
#include "kvgufu/text.h"

using namespace nHostTest;

static bool isNameTaken(const tCIWString& name) {
  return nKVZODCF100::tObjectTable::getInstance().findByName(nKVZODCF100::kStorageClassModule, name);
}

int32_t addSimulatedDevice(const char* name, uint32_t productNumber, tJZGUID* device) {
  constexpr i32 kErrorUnknownDevice = -200220, kErrorNameGivenTwice = -200003;
  if (!name) return kStatusNullReference;
  const tSimulatedProduct* product = findSimulatedProduct(&tSimulatedProduct::deviceNumber, productNumber);
  if (!product) return kErrorUnknownDevice;
  i32 status = 0;
  tryAllocating(status, [&] {
    const tCIWString deviceName = toWide(name);
    bool isTaken = isNameTaken(deviceName);
    for (u32 slot = 1; slot <= product->bankCount; ++slot) isTaken |= isNameTaken(makeBankName(deviceName, slot));
    if (isTaken) {
      status = kErrorNameGivenTwice;
      return;
    }
    static auto& hardware = *new tSimulatedHardware;  // never ends: the library's sessions may end after it would
    const tJZGUID added = hardware.addDevice(deviceName, productNumber).device.getValue();
    if (device) *device = added;
  });
  return status;
}
