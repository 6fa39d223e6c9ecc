#include "tBaseZEBCalibrationManager.h"
#include "utilities.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVR100::tBaseZEBCalibrationManager);

namespace nKVOVR100 {
constexpr char kSourceFile[] = "source/kvzebr/tBaseZEBCalibrationManager";  // as reports name it

void tBaseZEBCalibrationManager::refuse(tStatus2& status, std::source_location where) {
  status.setCode(kErrorCalibrationNotPossible, "kvovru", kSourceFile, static_cast<i32>(where.line()));
}

const tCalibrationRecord* tBaseZEBCalibrationManager::requireRecord(tStatus2& status) const {
  if (!product) status.setCode(kStatusNullReference, "kvovru", kSourceFile, __LINE__);
  return status.isFatal() ? nullptr : product->calibration;
}

void tBaseZEBCalibrationManager::initialize(tDriverProxy* device, tStatus2& status) {
  if (status.isFatal()) return;
  product = askCalibratedProduct(device, status);
  if (product) setupDevice(device->getDeviceGUID(status), *product, *device, status);
}

tObject* tBaseZEBCalibrationManager::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  return !status.isFatal() && isDataInterface(wanted) ? this : nullptr;
}

void tBaseZEBCalibrationManager::selfCalibrate(tStatus2& status) {
  if (requireRecord(status) && !isSelfCalibrationSupported(status)) refuse(status);
}

bool tBaseZEBCalibrationManager::isForThisDevice(const tCalibrationContext& context, tStatus2& status) const {
  const tCalibrationRecord* record = requireRecord(status);
  return record && context.getValue(kCalibrationIdentifier, status) == record->simulatedIdentifier;
}

void tBaseZEBCalibrationManager::collectData(const tCalibrationContext& context, tStatus2& status) {
  const bool isOwn = isForThisDevice(context, status);
  if (context.getValue(kAcquisitionKind, status) != kAdjustPoint || !isOwn) return refuse(status);
  runDataPointMeasurement(context.getValue(kReferenceValue, status), status);
}
}
