/*
 * Brings a module's analog outputs to the values that its EEPROM calibration yields, holds them
 * for the product's settling time and stops. Device, host name, product and EEPROM image come
 * either from the constructor or from `readEEPROM`, which must then run before
 * `loadAnalogOutputCalibration`. The address of the constants is found by parsing the layout of
 * the image, and the manager that the product names drives the outputs.
 */
#include "tBRXCartridgeAOInitializer.h"
#include "deviceClients.h"
#include "iAORuntimeManager.h"
#include "kvgufu/iThread.h"
#include "tTVR_EEPROMDataRetriever.h"

namespace nKVOVR100 {
std::unique_ptr<tZEBEEPROMRuntimeManager> createEEPROMManager(const tDriverProxy& module, const tProductDescriptor& product, tStatus2& status) {
  std::unique_ptr<tZEBEEPROMRuntimeManager> manager(nKVVUX100::newInstanceAs<tZEBEEPROMRuntimeManager>(product.eeprom->manager, status));
  if (manager) manager->bindDriverProxy(&module, status);
  if (status.isFatal()) manager.reset();
  return manager;
}

void tBRXCartridgeAOInitializer::readEEPROM(tDriverProxy& module, tStatus2& status) {
  device = module.getDeviceGUID(status);
  hostName = module.getHostname(status);
  product = findProductDescriptor(tControlTarget(&module).ask<u32>(kGetProductNumber, std::tuple(), status), status);
  if (!product || !product->eeprom) return;
  const auto eeprom = createEEPROMManager(module, *product, status);
  if (!eeprom) return;
  eeprom->openRuntime(status);
  eeprom->load(status);
  const u32 size = eeprom->getEEPROMSize(status);
  if (!status.isFatal()) image.resize(size);
  image.checkAllocation(status);
  eeprom->readEEPROMImage(image, status);
  // The two closing steps get a status of their own, apart from the one in which loading or
  // reading may have failed.
  tLocalStatus own(status);
  eeprom->endUpdate(own);
  eeprom->closeRuntime(own);
}

u32 tBRXCartridgeAOInitializer::findConstants(tStatus2& status) const {
  // `layout` works on a pointer to `data`, so `data` must be declared first and outlive it.
  const nKVOVP100::tTVRVectorEEPROMData data(image, status);
  nKVOVP100::tTVR_EEPROMDataRetriever layout(&data, false, device, status);
  layout.parseLayout(status);
  constexpr u32 kExternalCalibrationTable = 1;
  return layout.getTable(kExternalCalibrationTable, status).data;
}

void tBRXCartridgeAOInitializer::loadAnalogOutputCalibration(tStatus2& status) {
  if (status.isFatal() || !product || !product->calibration || !product->analogOutput || product->analogOutput->deltaSigma) return;
  const u32 address = findConstants(status);
  const std::unique_ptr<iAORuntimeManager> outputs(nKVVUX100::newInstanceAs<iAORuntimeManager>(product->analogOutput->runtimeManager, status));
  if (!outputs) return;
  outputs->initialize(hostName, device, *product, status);
  outputs->loadValues(address, image, status);
  // Outputs are started before the values are written and stopped after the wait. An error skips
  // the wait, but `stop` is still called.
  outputs->start(status);
  outputs->writeOutputs(status);
  if (!status.isFatal()) tThreadUtility::sleep(product->analogOutput->settlingTime, status.getCodePointer());
  outputs->stop(status);
}
}
