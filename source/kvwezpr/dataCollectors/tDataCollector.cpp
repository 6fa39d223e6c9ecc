#include "calibrationSession.h"
#include "errorCodes.h"
#include "kvwez/tCalibrationDataMap.h"
#include "lookups.h"
#include "tBaseDataSupplier.h"
#include "tDeviceBinding.h"

namespace nKVWEZPR4TUH100 {
using nKVWEZ110::iCalibrationDataSupplier, nKVWEZ110::iCalibrationInfoProvider, nKVWEZ110::iCalibrationStorageStrategy;
using nKVWEZ110::tCalibrationDataMap;

// Gathers the measurements of a calibration and stores what follows from them, for tCalibrationManager. The device's information provider
// tells what is to be acquired and stored, by contexts that name the suppliers and the storage strategies for it.
class tDataCollector : public nKVWEZ110::iCalibrationDataCollector {
 public:
  void initialize(const tDriverProxy* proxy, tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2&) override {
    return wanted == nKVVUX100::classOf<tCalibrationDataMap>() ? &data : nullptr;
  }
  void setSetupContext(const tCalibrationContext& context, tStatus2& status) override { setupContext.assign(context, status); }
  void getSetupContext(tCalibrationContext& context, tStatus2& status) override { context.assign(setupContext, status); }
  void collectData(const tCalibrationContext& context, tStatus2& status) override;
  void clearData(tStatus2& status) override {
    if (!status.isFatal()) data.clear();
  }
  void completeData(u32 kind, tStatus2& status) override;  // with date and temperature, unless the data have them
  void storeData(u32 kind, tStatus2& status) override;

 private:
  template <class T>
  T* select(tNamedInstance<T>& instance, const tCIWString& className, tStatus2& status) const {
    const auto start = [&](T& made, tStatus2& result) { made.initialize(device.getProxy(), result); };
    return instance.select(narrowClassName(className, status), start, status);
  }
  void addValue(const tCalibrationContext& context, const iValue& value, tStatus2& status);
  void addTemperature(const tCalibrationContext& context, tStatus2& status);
  using tStrategies = tNamedInstance<iCalibrationStorageStrategy>;
  bool hasDataFor(const tCalibrationContext& context, tStrategies& strategies, tStatus2& status);
  void findValue(const tCalibrationContext& context, tStrategies& strategies, iCalibrationStorage& values, tStatus2& status);

  tNamedInstance<iCalibrationDataSupplier> supplier;  // the latest
  tCalibrationContext setupContext;
  tCalibrationDataMap data;
  bool hasCollected = false;  // ever
  tDeviceBinding device;
  iCalibrationInfoProvider* provider = nullptr;
  iCalibrationStorage* storage = nullptr;
};

// A storage context names a field of a table's header, a text or, with a strategy that works it out, a constant.
static bool isHeader(const tCalibrationContext& context) {
  u32 field = 0;
  return deduceCalibrationModeFromAttributes([&](u32 key) { return context.hasKey(key); }, field);
}
static bool isConstant(const tCalibrationContext& context) { return !isHeader(context) && !context.hasKey(kTextField); }

void tDataCollector::initialize(const tDriverProxy* proxy, tStatus2& status) {
  if (!proxy) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  supplier.clear();
  device.bind(*proxy, status);
  provider = device.query<iCalibrationInfoProvider>(status);
  storage = device.query<iCalibrationStorage>(status);
}

void tDataCollector::collectData(const tCalibrationContext& context, tStatus2& status) {
  if (!provider) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  hasCollected = true;
  const tCalibrationContext adjustment = tCalibrationContext::merge(setupContext, context, status);
  adjustment.checkAllocation(status);
  tVector<tCalibrationContext> acquisitions;
  provider->getAcquisitionContexts(adjustment, acquisitions, status);
  acquisitions.checkAllocation(status);
  for (const tCalibrationContext& acquisition : acquisitions) {
    const tCIWString className = acquisition.getValue(kDataSupplierClass, status);
    if (status.isFatal()) return supplier.clear();
    if (auto* selected = select(supplier, className, status)) selected->acquireData(acquisition, data, status);
  }
}

void tDataCollector::addValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) {
  tCalibrationDataMap::tValues values;
  values.push_back(tValuePtr(value.clone(status)));
  data.setValues(context, values, status);
}

void tDataCollector::addTemperature(const tCalibrationContext& context, tStatus2& status) {
  tStatus2 own;
  auto* sensor = device.query<nKVWEZ100::iCalibrationTemperature>(own);
  const f64 temperature = sensor ? sensor->getTemperature(own) : 0.0;
  if (own == kErrorNoTemperature) return;  // the calibration is as good without it
  if (own.isFatal()) status.merge(own);
  addValue(context, tValue<f64>(temperature), status);
}

void tDataCollector::completeData(u32 kind, tStatus2& status) {
  const tCalibrationContext date = makeSelector(getKind(kind).dateKey, status);
  if (!data.find(date, status)) addValue(date, tValue<tJZTimeAbsolute>(tGUFSysInfo::getTime()), status);
  if (!device.isBound()) status.setCode(kStatusNullReference, "kvovru");
  const tCalibrationContext temperature = makeSelector(getKind(kind).temperatureKey, status);
  if (!data.find(temperature, status) && !status.isFatal()) addTemperature(temperature, status);
}

void tDataCollector::storeData(u32 kind, tStatus2& status) {
  if (!provider || !storage) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  tVector<tCalibrationContext> contexts;
  provider->getStorageContexts(kind, contexts, status);
  contexts.checkAllocation(status);
  tStrategies strategies;
  const auto find = [&](iCalibrationStorage& values) {
    for (const tCalibrationContext& context : contexts) findValue(context, strategies, values, status);
  };
  const auto isComplete = [&] {
    bool hasConstants = false;
    for (const tCalibrationContext& context : contexts) {
      if (!isConstant(context)) continue;
      if (!hasDataFor(context, strategies, status)) return false;
      hasConstants = true;
    }
    return hasConstants;
  };
  storeCalibration(*storage, kind, kind == kExternalCalibration && hasCollected, isComplete, find, status);
}

bool tDataCollector::hasDataFor(const tCalibrationContext& constant, tStrategies& strategies, tStatus2& status) {
  tLocalStatus own(status);
  tVector<f64> samples;
  if (auto* strategy = select(strategies, constant.getValue(kStorageStrategyClass, own), own)) strategy->getStorageData(constant, data, samples, own);
  if (own != kErrorNoDataCollected) return !own.isFatal();
  own.clear();
  return false;
}

// A context for which nothing was collected is passed over.
void tDataCollector::findValue(const tCalibrationContext& context, tStrategies& strategies, iCalibrationStorage& values, tStatus2& status) {
  if (!isConstant(context)) {                                      // these go as they were collected
    if (!isHeader(context)) context.getValue(kTextField, status);  // it must be the number of a field
    const auto* entry = data.find(context, status);
    if (entry && !entry->values.empty() && !entry->values.front().isEmpty())
      values.writeCalibrationValue(context, *entry->values.front().get(), status);
  } else if (auto* strategy = select(strategies, context.getValue(kStorageStrategyClass, status), status)) {
    tLocalStatus own(status);
    strategy->store(context, data, &values, own);
    if (own == kErrorNoDataCollected) own.clear();
  }
}
}

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tDataCollector);
KV_REGISTER_ABSTRACT_CLASS(nKVWEZPR4TUH100::tBaseDataSupplier);
