#include "tBaseScalingStorageStrategy.h"
#include "numbers.h"

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tBaseScalingStorageStrategy);

namespace nKVWEZPR4TUH100 {
void tBaseScalingStorageStrategy::initialize(const tDriverProxy* proxy, tStatus2& status) {
  if (!proxy) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  device.bind(*proxy, status);
  device.query<nKVWEZ110::iCalibrationInfoProvider>(status);  // only devices that have one are served
}

void tBaseScalingStorageStrategy::setParentStrategy(iCalibrationStorageStrategy*, tStatus2& status) { status.setCode(kStatusUnexpected, "kvovru"); }

tBaseScalingStorageStrategy* tBaseScalingStorageStrategy::findScaler(const tCalibrationContext& context, tStatus2& status) {
  if (!device.isBound()) status.setCode(kStatusNullReference, "kvovru");
  tCIWString name = context.getValue(kScalingStrategyClass, status);
  const tNString className = narrowClassName(name, status);
  tNamedInstance<tBaseScalingStorageStrategy>* scaler = nullptr;
  if (!tryAllocating(status, [&] { scaler = &scalers[std::move(name)]; })) return nullptr;
  const auto start = [&](tBaseScalingStorageStrategy& made, tStatus2&) {
    made.initialize(device.getProxy(), status);
    made.setParentStrategy(this, status);
  };
  return scaler->select(className, start, status);
}

void tBaseScalingStorageStrategy::store(const tCalibrationContext& context, tCalibrationDataMap& data, iCalibrationStorage* storage,
                                        tStatus2& status) {
  if (auto* scaler = findScaler(context, status)) scaler->store(context, data, storage, status);
}

void tBaseScalingStorageStrategy::getStorageData(const tCalibrationContext& context, tCalibrationDataMap& data, tVector<f64>& samples,
                                                 tStatus2& status) {
  if (auto* scaler = findScaler(context, status)) scaler->getStorageData(context, data, samples, status);
}

f64 tBaseScalingStorageStrategy::applyPolynomial(const tCalibrationContext& context, f64 sample, tStatus2& status) {
  const tVector<f64> coefficients = context.getValue(kScalingPolynomial, status);
  f64 sum = 0.0;
  for (std::size_t i = 0; i < coefficients.size(); ++i) sum += std::pow(sample, static_cast<f64>(i)) * coefficients[i];
  return sum;
}

template <class T>
static void writeAs(const tCalibrationContext& context, f64 value, iCalibrationStorage& storage, tStatus2& status) {
  if constexpr (std::is_integral_v<T>) {
    const f64 whole = std::trunc(value);
    if (whole >= std::numeric_limits<std::make_signed_t<T>>::min() && whole <= std::numeric_limits<std::make_unsigned_t<T>>::max())
      return storage.writeCalibrationValue(context, tValue<T>(truncateTo<T>(value)), status);
  } else if (std::fabs(value) <= std::numeric_limits<T>::max())
    return storage.writeCalibrationValue(context, tValue<T>(static_cast<T>(value)), status);
  status.setCode(kStatusOverflow, "kvovru");
}

void tBaseScalingStorageStrategy::writeAsStorageType(const tCalibrationContext& context, f64 value, iCalibrationStorage& storage, tStatus2& status) {
  constexpr std::pair<i32, decltype(&writeAs<u8>)> kWriters[] = {{kStoreU8, writeAs<u8>},   {kStoreU16, writeAs<u16>},      {kStoreI16, writeAs<i16>},
                                                                 {kStoreU32, writeAs<u32>}, {kStoreU32Other, writeAs<u32>}, {kStoreI32, writeAs<i32>},
                                                                 {kStoreF32, writeAs<f32>}};
  const i32 wanted = context.getValue(kStorageType, status);
  for (const auto& [type, write] : kWriters)
    if (type == wanted) return write(context, value, storage, status);
  status.setCode(kStatusNotSupportedValue, "kvovru");
}
}
