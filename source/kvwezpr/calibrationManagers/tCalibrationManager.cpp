#include "kvwez/tCalibrationDataMap.h"
#include "tDeviceBinding.h"
#include "tStorageCalibrationManager.h"

namespace nKVWEZPR4TUH100 {
using nKVVUX100::classOf, nKVWEZ110::iCalibrationDataCollector, nKVWEZ110::iCalibrationInfoProvider, nKVWEZ110::tCalibrationDataMap;

constexpr i32 kErrorProcedureIsOpen = -225346;

// Calibrates any device whose driver client offers a calibration storage and an information provider. The provider tells what the
// device supports, and names the collector that finds and stores its constants. The host makes the manager by name.
class tCalibrationManager : public tStorageCalibrationManager {
 public:
  tCalibrationManager();

  void initialize(tDriverProxy* proxy, tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2&) override {
    return wanted == classOf<iCalibrationDataCollector>() ? collector.get() : nullptr;
  }
  void openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) override;
  void closeExternalCalibration(i32 action, u32& handle, tStatus2& status) override;
  void selfCalibrate(tStatus2& status) override;
  u32 getCalibrationInfoTextMaxLength(tStatus2& status) override { return askProvider(kInfoTextMaxLength, status); }
  u32 getCalibrationInterval(tStatus2& status) override { return askProvider(kCalibrationInterval, status); }

 private:
  template <class K>
  tValueOf<K> askProvider(tAttributeKey<K> key, tStatus2& status) {
    tValue<tValueOf<K>> value;
    if (require(provider, kStatusNullReference, status)) provider->getAttribute({}, key, value, status);
    return status.isFatal() ? tValueOf<K>() : value.get();
  }
  bool requireCollector(tStatus2& status) const { return require(collector.get(), kStatusNullReference, status); }
  void forgetLastSelfCalibration(tStatus2& status);
  void store(u32 kind, tStatus2& status);

  tNamedInstance<iCalibrationDataCollector> collector;
  tDeviceBinding device;
  iCalibrationInfoProvider* provider = nullptr;
};

tCalibrationManager::tCalibrationManager()
    : tStorageCalibrationManager(
          {.read = &iCalibrationStorage::readValue,
           .isSamePassword =  // an empty field: the device has no password
           [](std::u16string_view given, std::u16string_view stored) { return stored.empty() || withoutPadding(given) == withoutPadding(stored); },
           .errorWithoutDevice = kStatusNullReference,
           .errorWhenOpen = kErrorProcedureIsOpen,
           .sourceFile = "source/kvwezpr/calibrationManagers/tCalibrationManager"}) {}

void tCalibrationManager::initialize(tDriverProxy* proxy, tStatus2& status) {
  if (!require(proxy, kStatusUnexpected, status)) return;
  collector.clear();
  device.bind(*proxy, status);
  storage = device.query<iCalibrationStorage>(status);
  provider = device.query<iCalibrationInfoProvider>(status);
  hasExternalCalibration = askProvider(kExternalCalibrationSupported, status);
  hasSelfCalibration = askProvider(kSelfCalibrationSupported, status);
  const auto start = [&](iCalibrationDataCollector& made, tStatus2& result) { made.initialize(device.getProxy(), result); };
  collector.select(narrowClassName(askProvider(kDataCollectorClass, status), status), start, status);
}

void tCalibrationManager::openExternalCalibration(const tWString& password, u32& handle, tStatus2& status) {
  requireCollector(status);
  require(hasExternalCalibration, kErrorCalibrationNotPossible, status);
  openSession(password, handle, status);
  if (status.isFatal()) return;
  collector.get()->clearData(status);  // of an earlier calibration, stored or discarded
  collector.get()->setSetupContext({}, status);
}

void tCalibrationManager::closeExternalCalibration(i32 action, u32& handle, tStatus2& status) {
  if (!status.isFatal() && closeSession(handle, status) && action == kStoreCalibration) store(kExternalCalibration, status);
}

void tCalibrationManager::selfCalibrate(tStatus2& status) {
  requireCollector(status);
  if (!require(hasSelfCalibration, kErrorCalibrationNotPossible, status)) return;
  forgetLastSelfCalibration(status);
  tCalibrationContext context;
  collector.get()->setSetupContext(context, status);
  context.setValue(kAcquisitionKind, kSelfCalibrationPoint, status);
  collector.get()->collectData(context, status);
  store(kSelfCalibration, status);
}

void tCalibrationManager::forgetLastSelfCalibration(tStatus2& status) {
  if (!isSessionOpen()) return collector.get()->clearData(status);
  // The open external calibration still needs its data.
  auto* data = objectCast<tCalibrationDataMap>(collector.get()->queryInterface(classOf<tCalibrationDataMap>(), status));
  if (!data) return;
  const tCalibrationKind& self = getKind(kSelfCalibration);
  for (const u32 key : {self.dateKey, self.temperatureKey}) data->erase(makeSelector(key, status), status);
}

void tCalibrationManager::store(u32 kind, tStatus2& status) {
  if (!requireCollector(status)) return;
  collector.get()->completeData(kind, status);
  collector.get()->storeData(kind, status);
}
}

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tCalibrationManager);
