#pragma once
#include "kvjok/tValue.h"
#include "kvwez/iCalibrationManager.h"

namespace nKVWEZ110 {
class tCalibrationContext;  // both classes are the library's, in headers of this folder
class tCalibrationDataMap;

// Kinds are kSelfCalibration and kExternalCalibration, 14693 and 14694.
class iCalibrationDataCollector : public virtual tObject {
 public:
  virtual void initialize(const nKVWAJ120::tDriverProxy* proxy, tStatus2& status) = 0;  // const: apart from the manager's
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;
  virtual void setSetupContext(const tCalibrationContext& context, tStatus2& status) = 0;
  virtual void getSetupContext(tCalibrationContext& context, tStatus2& status) = 0;
  virtual void collectData(const tCalibrationContext& context, tStatus2& status) = 0;
  virtual void clearData(tStatus2& status) = 0;
  virtual void completeData(u32 kind, tStatus2& status) = 0;
  virtual void storeData(u32 kind, tStatus2& status) = 0;
};
class iCalibrationDataPointStrategy : public virtual tObject {
 public:
  virtual void getDataPoints(const tCalibrationContext& context, nKVJOK100::tValuePtr& points, tStatus2& status) = 0;  // a list of f64 or i32
};
class iCalibrationStorage : public virtual tObject {
 public:
  virtual void open(tStatus2& status) = 0;
  virtual void close(tStatus2& status) = 0;  // also after an `open` that failed
  virtual void setCalibrationKind(u32 kind, tStatus2& status) = 0;
  virtual u32 getCalibrationKind(tStatus2& status) = 0;
  virtual bool checkCalibrationArea(tStatus2& status) = 0;
  virtual void load(tStatus2& status) = 0;
  virtual void beginUpdate(tStatus2& status) = 0;
  virtual void endUpdate(tStatus2& status) = 0;  // keeps what was written
  virtual void commit(tStatus2& status) = 0;
  virtual void sendRequest270(tStatus2& status) = 0;
  virtual void copyExternalToSelfCalibration(tStatus2& status) = 0;
  virtual void writeValue(const tCalibrationContext& context, const nKVJOK100::iValue& value, tStatus2& status) = 0;
  virtual void writeCalibrationValue(const tCalibrationContext& context, const nKVJOK100::iValue& value, tStatus2& status) = 0;
  virtual void readValue(const tCalibrationContext& context, nKVJOK100::iValue& value, tStatus2& status) = 0;
  virtual void readCachedValue(const tCalibrationContext& context, nKVJOK100::iValue& value, tStatus2& status) = 0;
};

class iCalibrationInfoProvider : public virtual tObject {
 public:
  virtual void getAttribute(const tCalibrationContext& selector, u32 attributeID, nKVJOK100::iValue& value, tStatus2& status) = 0;
  virtual void getAcquisitionContexts(const tCalibrationContext& adjustment, tVector<tCalibrationContext>& contexts, tStatus2& status) = 0;
  virtual void getStorageContexts(u32 kind, tVector<tCalibrationContext>& contexts, tStatus2& status) = 0;
};
class iCalibrationDataSupplier : public virtual tObject {
 public:
  virtual void initialize(const nKVWAJ120::tDriverProxy* proxy, tStatus2& status) = 0;
  virtual void acquireData(const tCalibrationContext& acquisition, tCalibrationDataMap& data, tStatus2& status) = 0;
};
class iCalibrationStorageStrategy : public virtual tObject {
 public:
  virtual void initialize(const nKVWAJ120::tDriverProxy* proxy, tStatus2& status) = 0;
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;
  virtual void store(const tCalibrationContext& context, tCalibrationDataMap& data, iCalibrationStorage* storage,
                     tStatus2& status) = 0;  // -225349: no data
  virtual void setParentStrategy(iCalibrationStorageStrategy* parent, tStatus2& status) = 0;
  virtual void getStorageData(const tCalibrationContext& context, tCalibrationDataMap& data, tVector<f64>& samples, tStatus2& status) = 0;
};
}
