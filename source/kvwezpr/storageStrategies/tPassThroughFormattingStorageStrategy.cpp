#include "tBaseScalingStorageStrategy.h"

namespace nKVWEZPR4TUH100 {
// Stores one collected sample, passed through the context's polynomial: the first is an offset, the second a gain.
class tPassThroughFormattingStorageStrategy : public tBaseScalingStorageStrategy {
 public:
  void setParentStrategy(iCalibrationStorageStrategy*, tStatus2&) override {}

  void getStorageData(const tCalibrationContext& context, tCalibrationDataMap& data, tVector<f64>& samples, tStatus2& status) override {
    constexpr std::size_t kPlacesOfSamples = 2;
    const auto* entry = data.find(tCalibrationDataMap::makeLookupContext(context, status), status);
    for (std::size_t i = 0; entry && i < std::min(entry->values.size(), kPlacesOfSamples); ++i) {
      if (entry->values[i].isEmpty()) continue;
      samples = tValue<tVector<f64>>(*entry->values[i].get(), status).get();
      return samples.checkAllocation(status);
    }
    status.setCode(kErrorNoDataCollected, "kvovru");
  }

  void store(const tCalibrationContext& context, tCalibrationDataMap& data, iCalibrationStorage* storage, tStatus2& status) override {
    if (!storage) status.setCode(kStatusNullReference, "kvovru");
    tVector<f64> samples;
    getStorageData(context, data, samples, status);
    const i32 kind = context.getValue(kConstantKind, status);
    if (kind != kGain && kind != kOffset) status.setCode(kStatusNotSupportedValue, "kvovru");
    const std::size_t place = kind == kGain ? 1 : 0;
    if (place >= samples.size()) status.setCode(kStatusUnexpected, "kvovru");
    if (!status.isFatal()) writeAsStorageType(context, applyPolynomial(context, samples[place], status), *storage, status);
  }
};
}

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tPassThroughFormattingStorageStrategy);
