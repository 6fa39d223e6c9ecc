/*
 * Takes calibration points and an entered temperature, and later writes the resulting constants,
 * date and temperature to the module's storage. `bind` comes first and supplies the product and
 * the storage. `collectData` sends a temperature entry to its post-processor, and other points
 * through compilation, data supply and post-processing. `isAdjusted` links collecting to storing:
 * it is set by a point that succeeded, cleared by `clearData`, and decides whether `storeData`
 * commits constants. The check methods are for derived classes, which use them to refuse contexts
 * meant for other products or devices.
 */
#include "tBaseBRXCartridgeCalibrator.h"
#include "utilities.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVR100::tBaseBRXCartridgeCalibrator);
KV_REGISTER_ABSTRACT_CLASS(nKVOVR100::iMCalBoardCalibrator);

namespace nKVOVR100 {
void tBaseBRXCartridgeCalibrator::bind(const tProductDescriptor& module, iCalibrationStorage& constants, const tNString& hostName,
                                       const tWString& name, tStatus2& status) {
  if (!module.calibration) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  product = &module;
  storage = &constants;
  deviceName = name;
  deviceName.checkAllocation(status);
  // The product, storage and device name are set before this call, so an override of `prepare` can
  // use them.
  prepare(hostName, status);
  clearData(status);
  // Taking the product back makes `requireProduct` fail later on, so a calibrator that is only
  // half bound can't be used to adjust or store.
  if (status.isFatal()) product = nullptr;
}

bool tBaseBRXCartridgeCalibrator::requireProduct(tStatus2& status) const {
  if (!product) status.setCode(kStatusNullReference, "kvovru");
  return !status.isFatal();
}

void tBaseBRXCartridgeCalibrator::setSetupContext(const tCalibrationContext&, tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
void tBaseBRXCartridgeCalibrator::completeData(u32, tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }

void tBaseBRXCartridgeCalibrator::clearData(tStatus2& status) {
  if (status.isFatal()) return;
  isAdjusted = false;
  enteredTemperature.clear();
  clearPoints(status);
}

void tBaseBRXCartridgeCalibrator::collectData(const tCalibrationContext& context, tStatus2& status) {
  // An entered temperature needs no adjustable product and leaves `isAdjusted` alone, so it
  // doesn't by itself cause constants to be stored.
  if (context.getValue(kAcquisitionKind, status) == kTemperatureEntry) return enterTemperature(context, status);
  if (requireProduct(status) && !product->calibration->canAdjust) status.setCode(kErrorCalibrationNotPossible, "kvovru");
  // The steps of `adjust` may change their context, so they work on a copy and the caller's stays
  // as it is.
  tCalibrationContext acquisition;
  acquisition.assign(context, status);
  if (status.isFatal()) return;
  adjust(acquisition, status);
  // With `|=`, a point that fails after a good one doesn't undo the mark.
  isAdjusted |= !status.isFatal();
}

void tBaseBRXCartridgeCalibrator::enterTemperature(const tCalibrationContext& context, tStatus2& status) {
  if (!temperaturePostProcessor) status.setCode(kStatusUnexpected, "kvovru");
  // The post-processor expects samples by channel, so a value of 23.5 is passed as one channel
  // with one sample, {{23.5}}.
  const tChannelSamples entered{{context.getValue(kReferenceValue, status)}};
  entered.checkAllocation(status);
  if (!status.isFatal()) temperaturePostProcessor->process(context, entered, status);
}

void tBaseBRXCartridgeCalibrator::adjust(tCalibrationContext& context, tStatus2& status) {
  // The three strategies are checked together, before the first one runs, so a missing one can't
  // leave a point half processed.
  if (!compilation || !dataSupplier || !postProcessor) status.setCode(kErrorCalibrationNotPossible, "kvovru");
  if (status.isFatal()) return;
  compilation->compile(context, status);
  tChannelSamples samples;
  dataSupplier->supply(context, samples, status);
  postProcessor->process(context, samples, status);
}

void tBaseBRXCartridgeCalibrator::storeData(u32 kind, tStatus2& status) {
  // Points without a committal step are an error, because their constants would be lost. Without
  // points the step isn't needed, and only the date and the temperature are written.
  if (isAdjusted && !constantCommittal) status.setCode(kErrorCalibrationNotPossible, "kvovru");
  if (!requireProduct(status)) return;
  // Despite its name this writes: the constants if points were taken, then the date, then the
  // temperature.
  const auto find = [&](iCalibrationStorage& values) {
    const tCalibrationContext dateField = makeSelector(getKind(kind).dateKey, status);
    const tValue<tJZTimeAbsolute> now(tGUFSysInfo::getTime());
    if (isAdjusted) constantCommittal->commit(kind, values, status);
    values.writeCalibrationValue(dateField, now, status);
    if (temperatureCommittal) temperatureCommittal->commit(kind, values, status);
  };
  // `isAdjusted` is tested first and also protects the pointer, since the check at the top has
  // refused points without a `constantCommittal`.
  const auto isComplete = [&] { return isAdjusted && constantCommittal->isComplete(*storage); };
  storeCalibration(*storage, kind, kind == kExternalCalibration, isComplete, find, status);
}

void tBaseBRXCartridgeCalibrator::checkCalibrationId(const tCalibrationContext& context, tStatus2& status) const {
  if (requireProduct(status) && context.getValue(kCalibrationIdentifier, status) != product->calibration->identifier)
    status.setCode(kErrorCalibrationNotPossible, "kvovru");
}

void tBaseBRXCartridgeCalibrator::checkAdjustPoint(const tCalibrationContext& context, tStatus2& status) const {
  checkCalibrationId(context, status);
  if (context.getValue(kAcquisitionKind, status) != kAdjustPoint) status.setCode(kErrorCalibrationNotPossible, "kvovru");
}

void tBaseBRXCartridgeCalibrator::checkChannelBelongsToDevice(std::u16string_view physicalChannel, tStatus2& status) const {
  constexpr i32 kErrorChannelWithoutDevice = -200050;
  // For "Dev1/ai0" the slash is at index 4, and "Dev1" is compared with the device name.
  const std::size_t slash = physicalChannel.find(u'/');
  if (slash == physicalChannel.npos) status.setCode(kErrorChannelWithoutDevice, "kvovru");
  if (deviceName != physicalChannel.substr(0, slash)) status.setCode(kErrorForeignChannel, "kvovru");
}

void tBaseBRXCartridgeCalibrator::checkChannelsBelongToDevice(const tWString& list, tStatus2& status) const {
  const tVector<tCIWString> names = expandChannelList(list, status);
  // The loop below would accept an empty list without a check. The empty name has no slash, so it
  // raises the error for a channel without a device.
  if (names.empty()) checkChannelBelongsToDevice(u"", status);
  for (const tCIWString& name : names) checkChannelBelongsToDevice(name, status);
}
}
