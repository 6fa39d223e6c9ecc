/*
 * Brings a module up in a fixed order: calibration from the EEPROM, module lines, default
 * accessory, channel LEDs. The product descriptor decides which of these apply. The EEPROM image
 * that is read for the calibration also serves the analog outputs, so it isn't read twice.
 */
#include "tBRXCartridgeDriverInitializer.h"
#include "deviceClients.h"
#include "moduleLines.h"
#include "nString.h"
#include "tBRXCartridgeAOInitializer.h"
#include "tBRXCartridgeCalKOJLoader.h"
#include "tControlTarget.h"
#include "tDeviceIdentity.h"
#include "tOrvelChannelLEDController.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDriverInitializer);

namespace nKVOVR100 {
// Gives the module's calibration to the host's configuration, from which experts scale, and to its outputs.
static void loadCalibration(const tDriverProxy& module, const tProductDescriptor& product, tStatus2& status) {
  const auto eeprom = createEEPROMManager(module, product, status);
  if (!eeprom) return;
  const tGUID device = module.getDeviceGUID(status);
  tVector<u8> image;
  // The option is set before the runtime opens.
  eeprom->setRuntimeOptions(kWithoutConnectionWatch, status);
  eeprom->openRuntime(status);
  tBRXCartridgeCalKOJLoader::load(device, "", *eeprom, product, image, status);
  {
    // Closing gets its own status, apart from that of loading. The inner scope ends it before the
    // outputs are started, which need just the image and not the open EEPROM.
    tLocalStatus own(status);
    eeprom->closeRuntime(own);
  }
  tBRXCartridgeAOInitializer(device, "", product, image).loadAnalogOutputCalibration(status);
}

void tBRXCartridgeDriverInitializer::initialize(tDriverProxy& proxy, tStatus2& status) {
  tControlTarget module(&proxy);
  const bool isSimulated = module.ask<i32>(kIsSimulated, std::tuple(), status) != 0;
  const tProductDescriptor* product = findProductDescriptor(module.ask<u32>(kGetProductNumber, std::tuple(), status), status);
  if (!product) return;
  const tGUID device = proxy.getDeviceGUID(status);
  // Simulated modules skip the EEPROM and the lines but still get their accessory and LEDs.
  if (!isSimulated) {
    if (product->calibration && product->eeprom) loadCalibration(proxy, *product, status);
    setUpModuleLines(device, "", status);
  }
  const char* accessory = product->channels ? product->channels->defaultAccessory : "";
  if (*accessory) autoCreateAccessory(accessory, device, status);
  if (!product->channelLEDs) return;
  tOrvelChannelLEDController leds;
  leds.initialize(proxy.getHostname(status), device, *product, status);
  leds.resetChannelLEDs(status);
}

// Connects the accessory of the given class name at the module's connector 0. An accessory that is
// already there stays, whatever its class.
void tBRXCartridgeDriverInitializer::autoCreateAccessory(const tNString& className, const tGUID& device, tStatus2& status) {
  using namespace nKVQY100;
  constexpr u32 kConnector = 0;
  tWString wanted;
  widenString(className, wanted, status);
  tVector<tGUID> classIDs;
  const tStorageReader reader(u"", status);  // nobody else connects one meanwhile
  const bool isConnected = !nStorageSessionAccessory::getConnectedAccessory(*reader, device, kConnector, status).isNull();
  if (isConnected || status.isFatal()) return;
  nStorageSessionAccessory::getSupportedClassIDs(*reader, device, kConnector, classIDs, status);
  for (const tGUID& classID : classIDs) {
    const tCIWString name = tCapabilitiesAccessor::getClassStringAttribute(tURL(), classID, nKVZODCF100::kClassAccessoryName, status);
    if (status.isFatal()) return;
    // Names are compared because the descriptor gives a name while storage works with class IDs.
    // The first supported class with that name is taken.
    if (name != wanted) continue;
    // The writer is opened only once a class has been found, so a search without success writes
    // nothing to storage.
    const tStorageWriter writer(u"", status);
    nStorageSessionAccessory::createAccessory(*writer, classID, device, kConnector, status);
    writer->save(status);
    return;
  }
  // Reached when none of the supported classes has the wanted name.
  status.setCode(kStatusUnexpected, "kvovru");
}
}
