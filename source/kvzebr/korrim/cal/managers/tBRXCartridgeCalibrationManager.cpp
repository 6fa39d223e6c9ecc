/*
 * Ties one module's EEPROM, its calibrator and the host's configuration together. initialize binds
 * them and has to succeed first. An external calibration then runs from openExternalCalibration to
 * closeExternalCalibration, while the calibrator gathers the points; selfCalibrate does it all in
 * one call. Both ways end in store, which has the calibrator write its constants and then
 * publishes them.
 */
#include "tBRXCartridgeCalibrationManager.h"
#include "nString.h"
#include "tBRXCartridgeCalKOJLoader.h"
#include "tDeviceIdentity.h"
#include "utilities.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeCalibrationManager);

namespace nKVOVR100 {
tBRXCartridgeCalibrationManager::tBRXCartridgeCalibrationManager()
    : tStorageCalibrationManager({.read = &iCalibrationStorage::readCachedValue,
                                  .isSamePassword =  // only as many characters count as the field has
                                  [](std::u16string_view given, std::u16string_view stored) {
                                    // Padding is dropped on both sides, so a password shorter than
                                    // the field matches its padded form.
                                    return withoutPadding(given.substr(0, stored.size())) == withoutPadding(stored);
                                  },
                                  .errorWithoutDevice = kStatusUnexpected,
                                  .errorWhenOpen = kErrorCalibrationIsOpen,
                                  .sourceFile = "source/kvzebr/korrim/cal/managers/tBRXCartridgeCalibrationManager"}) {}

void tBRXCartridgeCalibrationManager::initialize(tDriverProxy* module, tStatus2& status) {
  if (!require(module, kStatusUnexpected, status)) return;
  // The previous module is forgotten before anything can fail; storage is set again only once all
  // the steps below have succeeded.
  storage = nullptr;
  calibrator.clear();
  product = askCalibratedProduct(module, status);
  device = module->getDeviceGUID(status);
  hostName = module->getHostname(status);
  hostName.checkAllocation(status);
  tWString wideName;
  convertToWideString(hostName, wideName, status);
  const tDeviceIdentity identity = identifyDevice(device, wideName, status);
  eeprom.bindDriverProxy(module, status);
  if (status.isFatal()) return;

  storage = &eeprom;
  const tCalibrationRecord& record = *product->calibration;
  hasExternalCalibration = record.hasExternalCalibration;
  hasSelfCalibration = record.hasSelfCalibration;
  const auto bind = [&](tBaseBRXCartridgeCalibrator& made, tStatus2&) { made.bind(*product, eeprom, hostName, identity.name, status); };
  // A product that names no calibrator leaves none selected, and calibrations are then refused
  // with kErrorCalibrationNotPossible.
  if (*record.calibrator) calibrator.select(record.calibrator, bind, status);
}

tObject* tBRXCartridgeCalibrationManager::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  return !status.isFatal() && isDataInterface(wanted) ? calibrator.get() : nullptr;
}

void tBRXCartridgeCalibrationManager::openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) {
  requireDevice(status);
  if (!require(calibrator.get(), kErrorCalibrationNotPossible, status)) return;
  openSession(password, handle, status);
  // The calibrator outlives a session, so points from an earlier one must not get into this one.
  calibrator.get()->clearData(status);
}

void tBRXCartridgeCalibrationManager::closeExternalCalibration(i32 action, u32& handle, tStatus2& status) {
  // The session is closed first, whatever the action. With any action but kStoreCalibration the
  // points never reach the EEPROM.
  if (!closeSession(handle, status) || action != kStoreCalibration || !calibrator.get()) return;
  // With a status of its own the storing still runs when the caller's status already holds an
  // error.
  tLocalStatus own(status);
  store(kExternalCalibration, own);
}

void tBRXCartridgeCalibrationManager::selfCalibrate(tStatus2& status) {
  requireDevice(status);
  require(hasSelfCalibration && calibrator.get(), kErrorCalibrationNotPossible, status);
  if (!require(!isSessionOpen(), kErrorCalibrationIsOpen, status)) return;  // its points are in the calibrator
  // Must stay behind the check for an open session, whose points it would drop.
  calibrator.get()->clearData(status);
  tCalibrationContext point;
  point.setValue(kAcquisitionKind, kSelfCalibrationPoint, status);
  calibrator.get()->collectData(point, status);
  store(kSelfCalibration, status);
}

void tBRXCartridgeCalibrationManager::store(u32 kind, tStatus2& status) {
  calibrator.get()->storeData(kind, status);
  // After a failed store the configuration keeps the copy it had.
  if (status.isFatal()) return;
  // The loader needs an open manager; this scope closes it again after the publishing.
  const tOpenStorage opened(eeprom, status);
  publishConstants(status);
}

// Tasks scale from the configuration's copy of the EEPROM.
void tBRXCartridgeCalibrationManager::publishConstants(tStatus2& status) {
  // Only the configuration's copy matters here, so the image is dropped on return.
  tVector<u8> image;
  tBRXCartridgeCalKOJLoader::load(device, hostName, eeprom, *product, image, status);
}
}
