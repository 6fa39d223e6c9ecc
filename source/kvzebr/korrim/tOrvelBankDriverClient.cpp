/*
 * Adds an LED controller to the module's driver client if the product has channel LEDs; otherwise
 * `leds` stays null and the base class answers alone.
 */
#include "tOrvelBankDriverClient.h"

KV_REGISTER_CLASS(nKVOVR100::tOrvelBankDriverClient);

namespace nKVOVR100 {
void tOrvelBankDriverClient::initialize(nKVWAJ120::tDriverProxy& newProxy, tStatus2& status) {
  tBRXCartridgeDriverClient::initialize(newProxy, status);
  // The base class must succeed first, since it fills `hostName` and `module`.
  if (status.isFatal() || !module.product->channelLEDs) return;
  leds.reset(newObject<tOrvelChannelLEDController>(status));
  if (leds) leds->initialize(hostName, module.device, *module.product, status);
}

void tOrvelBankDriverClient::reset(tStatus2& status) {
  tBRXCartridgeDriverClient::reset(status);
  // The LEDs follow the reset of the module itself.
  if (leds) leds->resetChannelLEDs(status);
}

tObject* tOrvelBankDriverClient::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool wantsLEDs = leds && wanted == nKVVUX100::classOf<nKVHUV100::iLEDController>();
  return wantsLEDs && !status.isFatal() ? leds.get() : tBRXCartridgeDriverClient::queryInterface(wanted, status);
}
}
