#pragma once
#include <map>
#include "calibrationSession.h"
#include "kvwez/tCalibrationDataMap.h"
#include "tDeviceBinding.h"

namespace nKVWEZPR4TUH100 {
using nKVWEZ110::tCalibrationDataMap;

// Turns what was collected for a storage context into a stored value, for tDataCollector. This class hands each context on to the
// scaling strategy that it names, which is of a derived class; it also has the steps that these share.
class tBaseScalingStorageStrategy : public nKVWEZ110::iCalibrationStorageStrategy {
 public:
  void initialize(const tDriverProxy* proxy, tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  void store(const tCalibrationContext& context, tCalibrationDataMap& data, iCalibrationStorage* storage, tStatus2& status) override;
  void setParentStrategy(iCalibrationStorageStrategy* parent, tStatus2& status) override;  // -50150: nothing is handed on twice
  void getStorageData(const tCalibrationContext& context, tCalibrationDataMap& data, tVector<f64>& samples, tStatus2& status) override;

 protected:
  static f64 applyPolynomial(const tCalibrationContext& context, f64 sample, tStatus2& status);  // the context's kScalingPolynomial
  // As the context's kStorageType. A value that fits its width neither with a sign nor without: -50175.
  static void writeAsStorageType(const tCalibrationContext& context, f64 value, iCalibrationStorage& storage, tStatus2& status);

 private:
  tBaseScalingStorageStrategy* findScaler(const tCalibrationContext& context, tStatus2& status);  // null: an error

  tDeviceBinding device;
  std::map<tCIWString, tNamedInstance<tBaseScalingStorageStrategy>> scalers;  // by class name
};
}
