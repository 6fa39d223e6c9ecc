/*
 * Copies a module's whole EEPROM into the image property that the host's configuration keeps for
 * the module. The target is found first, so a module without a calibration capability fails before
 * the EEPROM is loaded. After that the image is read, written to the property and saved, and the
 * EEPROM update is ended.
 */
#include "tBRXCartridgeCalKOJLoader.h"
#include "errorCodes.h"
#include "nString.h"
#include "tDeviceIdentity.h"
#include "tHardwareConfigurationScope.h"

namespace nKVOVR100 {
using namespace nKVZODCF100;

static IkojByteSourceEZPtr openImage(tHardwareConfigurationScope& configuration, const tGUID& module, tStatus2& status) {
  const IkojObjectEZPtr object = configuration.openObject(module, status);
  IkojObjectEZPtr capability;
  if (!tZODConfiguration::getCapabilityByCLSID(object, kCalibrationCapability, capability, status)) status.setCode(kErrorNoCalibration, "kvovru");
  IkojByteSourceEZPtr image = getStorageProperty(capability, &IkojObject::getByteSource, kPropertyEEPROMImage, status);
  if (!image) status.setCode(kErrorNoCalibration, "kvovru");
  return image;
}

void tBRXCartridgeCalKOJLoader::load(const tGUID& module, const tNString& hostName, tZEBEEPROMRuntimeManager& eeprom,
                                     const tProductDescriptor& product, tVector<u8>& image, tStatus2& status) {
  if (status.isFatal()) return;
  tWString wideName;
  convertToWideString(hostName, wideName, status);
  const tStorageWriter lock(wideName, status);  // nobody else changes the configuration meanwhile
  // Declared after `lock`, so it is destroyed first and its revert still happens under the lock.
  tHardwareConfigurationScope configuration(wideName, status);
  const IkojByteSourceEZPtr stored = openImage(configuration, module, status);
  if (!product.eeprom || product.eeprom->kind != kStoredEEPROM) status.setCode(kStatusNotSupported, "kvovru");

  const u32 size = eeprom.getEEPROMSize(status);
  if (status.isFatal()) return;
  image.resize(size);
  image.checkAllocation(status);
  eeprom.load(status);
  if (status.isFatal()) return;
  eeprom.readEEPROMImage(image, status);
  // A failed read must not replace the stored image with a half-filled buffer.
  if (!status.isFatal()) status.setCode(statusFromResult(stored->write(size, image.data())), "kvovru");
  configuration->saveConfiguration(status);
  // A local status lets the update end even when reading, writing or saving has failed.
  tLocalStatus own(status);
  eeprom.endUpdate(own);
}
}
