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
  // What all following points have in common.
  virtual void setSetupContext(const tCalibrationContext& context, tStatus2& status) = 0;
  virtual void getSetupContext(tCalibrationContext& context, tStatus2& status) = 0;
  // Measures one point, to which the user has applied the reference value that the context names.
  virtual void collectData(const tCalibrationContext& context, tStatus2& status) = 0;
  virtual void clearData(tStatus2& status) = 0;
  virtual void completeData(u32 kind, tStatus2& status) = 0;
  // Works out the constants from all points and writes them.
  virtual void storeData(u32 kind, tStatus2& status) = 0;
};
// Tells a user which reference values to apply.
class iCalibrationDataPointStrategy : public virtual tObject {
 public:
  virtual void getDataPoints(const tCalibrationContext& context, nKVJOK100::tValuePtr& points, tStatus2& status) = 0;  // a list of f64 or i32
};
// A device's calibration constants, dates and texts, each named by a context. All access stands between `open` and `close`, and goes to the area
// of the kind that was set last.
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

// Offered by the driver client of a device that the general procedures calibrate: what to measure, and what to store.
class iCalibrationInfoProvider : public virtual tObject {
 public:
  virtual void getAttribute(const tCalibrationContext& selector, u32 attributeID, nKVJOK100::iValue& value, tStatus2& status) = 0;
  virtual void getAcquisitionContexts(const tCalibrationContext& adjustment, tVector<tCalibrationContext>& contexts, tStatus2& status) = 0;
  virtual void getStorageContexts(u32 kind, tVector<tCalibrationContext>& contexts, tStatus2& status) = 0;
};
// Measures one acquisition of a procedure and adds it to the map. The collector creates it by the name in the acquisition's context.
class iCalibrationDataSupplier : public virtual tObject {
 public:
  virtual void initialize(const nKVWAJ120::tDriverProxy* proxy, tStatus2& status) = 0;
  virtual void acquireData(const tCalibrationContext& acquisition, tCalibrationDataMap& data, tStatus2& status) = 0;
};
// Turns collected data into one stored value. The collector creates it by the name in the storage context.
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
