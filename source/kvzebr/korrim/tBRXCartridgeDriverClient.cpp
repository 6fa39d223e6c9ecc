/*
 * Serves an open module through its own clone of the driver proxy. `initialize` identifies the
 * module and fills `module`, whose product descriptor then decides what the other methods offer:
 * `queryInterface` hands out this object or helpers, some of which are created on first use and
 * kept. A reset runs from the chassis through the module to its connections, outputs and lines.
 * `finalize` compares the EEPROM with the product that was found at the start.
 */
#include "tBRXCartridgeDriverClient.h"
#include "deviceClients.h"
#include "errorCodes.h"
#include "kvyif/iEthernetBRXStateController.h"
#include "moduleLines.h"
#include "nString.h"
#include "tBRXCartridgeAOInitializer.h"
#include "tBRXSyncConnectionHelper.h"
#include "tNetworkVersion.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeDriverClient);

namespace nKVOVR100 {
using namespace nKVHUV100;
using namespace nKVWAJ120;
using nKVVUX100::classOf, nKVVUX100::newInstanceAs;

void tBRXCartridgeDriverClient::initialize(tDriverProxy& newProxy, tStatus2& status) {
  if (status.isFatal()) return;
  // The client works on a clone, so it doesn't depend on how long the caller keeps `newProxy`.
  proxy.reset(newProxy.clone(status));
  if (!proxy) return;
  hostName = proxy->getHostname(status);
  hostName.checkAllocation(status);
  tControlTarget target(proxy.get());
  const bool isSimulated = target.ask<i32>(kIsSimulated, std::tuple(), status) != 0;
  const tProductDescriptor* product = findProductDescriptor(target.ask<u32>(kGetProductNumber, std::tuple(), status), status);
  convertToWideString(hostName, wideHostName, status);
  const tDeviceIdentity found = identifyDevice(proxy->getDeviceGUID(status), wideHostName, status);
  // Nothing goes into `module` before this check. After an error `module.product` is therefore
  // still null, which `finalize`, `reset`, `openAttributes` and others test before they use it.
  if (status.isFatal()) return;
  module = found;
  module.product = product;
  module.isSimulated = isSimulated;
  if (!product->teds || !product->teds->bus) return;
  dataSheets.reset(newObject<tBRXCartridgeTEDSRuntimeManager>(status));
  if (dataSheets) dataSheets->initialize(hostName, module.device, *product, status);
}

// Reads the product number back from the EEPROM and reports `kOtherModule` if it differs from the
// one found by `initialize`. Simulated modules, and products whose EEPROM isn't of the kind
// `kStoredEEPROM`, are left alone.
void tBRXCartridgeDriverClient::finalize(tStatus2& status) {
  constexpr i32 kOtherModule = -200020;
  constexpr u32 kProductNumberAddress = 6;
  const bool hasStoredImage = module.product && module.product->eeprom && module.product->eeprom->kind == kStoredEEPROM;
  if (module.isSimulated || !hasStoredImage) return;
  const auto eeprom = createEEPROMManager(*proxy, *module.product, status);
  if (!eeprom) return;
  eeprom->openRuntime(status);
  eeprom->load(status);
  // Bytes that no read fills stay 0xFF, so they give 0xFFFF, which matches no product number but
  // one that ends in those 16 bits.
  u8 high = 0xFF, low = 0xFF;
  eeprom->readEEPROMByte(kProductNumberAddress, high, status);
  eeprom->readEEPROMByte(kProductNumberAddress + 1, low, status);
  // Each closing step gets a new local status, so `closeRuntime` is called whatever `endUpdate`
  // reports.
  for (const auto step : {&tZEBEEPROMRuntimeManager::endUpdate, &tZEBEEPROMRuntimeManager::closeRuntime}) {
    tLocalStatus own(status);
    ((*eeprom).*step)(own);
  }
  // The high byte comes first, and just 16 bits are compared: bytes 0x12 and 0x34 give 0x1234,
  // which matches the product numbers 0x1234 and 0x51234 alike.
  if ((u32{high} << 8 | low) != (module.product->productNumber & 0xFFFF)) status.setCode(kOtherModule, "kvovru");
}

// Opens a driver client of the parent device for a moment and asks it for its state controller.
// Modules whose carrier isn't a network chassis return at once.
void tBRXCartridgeDriverClient::resetChassisIfNeeded(tStatus2& status) const {
  using nKVYIF100::iEthernetBRXStateController;
  if (!module.carrier->transfer || module.carrier->transfer->connection != tConnection::kNetworkChassis) return;
  // Without a host name the client is this host's, wherever the module's own runs.
  tHandle<&tDriverBroker::destroyDriverClient> chassis(tDriverBroker::createDriverClient(module.parent, status));
  auto* client = objectCast<iDriverClient>(chassis.get(), status);
  // A null client or controller simply ends the chain: without the interface there is no chassis
  // reset.
  tObject* controller = client ? client->queryInterface(classOf<iEthernetBRXStateController>(), status) : nullptr;
  if (auto* chassisState = objectCast<iEthernetBRXStateController>(controller, status)) chassisState->resetIfNeeded(status);
  // Closing the handle here, rather than leaving it to the end of the scope, lets `status` receive
  // what goes wrong.
  chassis.close(status);
}

// Sends the cabling that the host's storage holds for this module. Products without
// synchronization ports have none to send.
void tBRXCartridgeDriverClient::restoreSyncConnections(tStatus2& status) const {
  if (status.isFatal() || !module.product->processor || module.product->processor->syncPortCount == 0) return;
  tVector<tWString> cables;
  tStorageReader(wideHostName, status)->getAttributeStringList(module.device, nKVZODCF100::kSyncConnections, cables, status);
  tBRXSyncConnectionHelper::sendConnections(module.device, hostName, cables, status);
}

// The chassis comes before the module, and connections, output values and lines come after
// `kReset`, so that they are set up on a module that has already been reset. A client without a
// product fails before anything is sent.
void tBRXCartridgeDriverClient::reset(tStatus2& status) {
  if (!module.product) status.setCode(kStatusMissing, "kvovru");
  if (status.isFatal()) return;
  resetChassisIfNeeded(status);
  tControlTarget(proxy.get()).send(kReset, std::tuple(), status);
  restoreSyncConnections(status);
  // A simulated module needs no more than the reset and its connections; its EEPROM and lines
  // aren't touched.
  if (status.isFatal() || module.isSimulated) return;
  if (module.product->analogOutput) {
    tBRXCartridgeAOInitializer outputs;
    // This client keeps no EEPROM image, so the image is read again for each reset.
    outputs.readEEPROM(*proxy, status);
    outputs.loadAnalogOutputCalibration(status);
  }
  setUpModuleLines(module.device, hostName, status);
}

void tBRXCartridgeDriverClient::preReset(tStatus2& status) { tControlTarget(proxy.get()).send(kBeforeReset, std::tuple(), status); }
void tBRXCartridgeDriverClient::postReset(tStatus2& status) { tControlTarget(proxy.get()).send(kAfterReset, std::tuple(), status); }

// Null without an error means that the module doesn't offer the interface, as with calibration for
// a product that has none. Objects handed out here remain the client's own.
tObject* tBRXCartridgeDriverClient::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  const bool isCalibrated = module.product && module.product->calibration;
  if (wanted == classOf<nKVWAJ100::iDriverClientCompatibilityAdapter>()) return this;
  if (wanted == classOf<nKVJIRPCServer100::iNetworkVersion>()) return &tNetworkVersion::getInstance();
  if (wanted == classOf<nKVWEZ100::iCalibrationManagerBroker>()) return isCalibrated ? this : nullptr;
  if (wanted == classOf<nKVWEZ100::iCalibrationTemperature>()) return isCalibrated ? openTemperature(status) : nullptr;
  if (wanted == classOf<iTEDSCommunicator>()) return dataSheets.get();
  if (!isOneOf<iDeviceAttributes, iReadableDeviceAttributes, iWriteableDeviceAttributes>(wanted)) return nullptr;
  // Opening the attributes now puts a failure into `status` at the query, not first at an
  // attribute call. Those calls then find the opened object.
  openAttributes(status);
  return this;
}

// Creates the sensor at the first request and returns the same one afterwards. The sensor is built
// on the scaler, so the scaler must exist first; as the member declared later, `temperature` is
// also destroyed before it. If creation fails, `temperature` stays null and the next request tries
// again.
tObject* tBRXCartridgeDriverClient::openTemperature(tStatus2& status) {
  if (temperature) return temperature.get();
  std::unique_ptr<tDriverProxy> copy(proxy->clone(status));
  temperatureScaler.reset(newObject<tTVRCartridgeTemperatureDataScaler>(status, std::move(copy), *module.product));
  if (temperatureScaler) temperature.reset(newObject<tLM50CalibrationTemperature>(status, module, wideHostName, *temperatureScaler));
  return temperature.get();
}

// There is at most one manager at a time: a second call returns the existing one. A product
// without calibration gives null and no error, whereas a manager that can't be created gives
// `kErrorCalibrationNotPossible`.
nKVWEZ110::iCalibrationManager* tBRXCartridgeDriverClient::createCalibrationManager(tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (calibrationManager || !module.product || !module.product->calibration) return calibrationManager;
  const char* className = module.isSimulated ? "nKVOVR100::tSimulatedCalibrationManager" : module.product->calibration->manager;
  calibrationManager = newInstanceAs<nKVWEZ110::iCalibrationManager>(className, status);
  if (calibrationManager) calibrationManager->initialize(proxy.get(), status);
  if (!calibrationManager) status.setCode(kErrorCalibrationNotPossible, "kvovru");
  // A manager whose `initialize` failed is destroyed at once, which also clears the member, so the
  // caller gets null and a later call starts afresh.
  if (status.isFatal()) destroyCalibrationManager(status);
  return calibrationManager;
}
void tBRXCartridgeDriverClient::destroyCalibrationManager(tStatus2& status) {
  // The member is cleared before the deletion, so it doesn't point to a manager that is being
  // destroyed.
  nKVVUX100::deleteObject(std::exchange(calibrationManager, nullptr), status);
}

// Subclasses can override this to decide whether `openAttributes` initializes the writable part.
// It is false after an error, so that a failure in the readable part skips the writable one.
bool tBRXCartridgeDriverClient::hasWritableDeviceAttributes(tStatus2& status) {
  return !status.isFatal() && module.product && module.product->poweredSensors;
}
tBRXCartridgeDriverClient::tAttributes* tBRXCartridgeDriverClient::openAttributes(tStatus2& status) {
  if (!module.product) status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  if (status.isFatal()) return nullptr;
  if (attributes) return attributes.get();
  std::unique_ptr<tAttributes> opened(newObject<tAttributes>(status));
  if (opened) opened->readable.initialize(hostName, module.device, *module.product, status);
  if (hasWritableDeviceAttributes(status)) opened->writable.initialize(hostName, module.device, *module.product, status);
  // Kept only when both parts are ready: after a failure the half-opened object is dropped and the
  // next call tries again.
  if (!status.isFatal()) attributes = std::move(opened);
  return attributes.get();
}
// The writable part is asked first, with a status of its own. Its
// `kErrorDeviceAttributeNotAnswered` isn't an error for the caller but passes the question on to
// the readable part; any other outcome, success included, is final and is merged into `status`.
void tBRXCartridgeDriverClient::getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) {
  tAttributes* device = openAttributes(status);
  if (!device) return;
  tStatus2 own;
  device->writable.getAttribute(attributeID, channel, receiver, own);
  if (own == kErrorDeviceAttributeNotAnswered)
    device->readable.getAttribute(attributeID, channel, receiver, status);
  else
    status.merge(own);
}
void tBRXCartridgeDriverClient::setAttribute(u32 attributeID, const tCIWString& channel, const nKVJOK100::iValue& value, tStatus2& status) {
  // There is no fallback as in `getAttribute`: the readable part can't set or reset anything.
  if (tAttributes* device = openAttributes(status)) device->writable.setAttribute(attributeID, channel, value, status);
}
void tBRXCartridgeDriverClient::resetAttribute(u32 attributeID, const tCIWString& channel, tStatus2& status) {
  if (tAttributes* device = openAttributes(status)) device->writable.resetAttribute(attributeID, channel, status);
}
}
