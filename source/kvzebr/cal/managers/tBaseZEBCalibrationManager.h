#pragma once
#include "calibrationSession.h"
#include "tProductDescriptor.h"

namespace nKVOVR100 {
// Manager, collector and data-point strategy in one object, which asks the device what it is. It answers what the product tells, and
// refuses with -200445 what a derived class doesn't override.
class tBaseZEBCalibrationManager : public virtual nKVWEZ110::iCalibrationManager,
                                   public virtual nKVWEZ110::iCalibrationDataCollector,
                                   public virtual nKVWEZ110::iCalibrationDataPointStrategy {
 public:
  void initialize(tDriverProxy* device, tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  u32 isSelfCalibrationSupported(tStatus2&) override { return product && product->calibration->hasSelfCalibration; }
  void selfCalibrate(tStatus2& status) override;
  void collectData(const tCalibrationContext& context, tStatus2& status) override;

  void initialize(const tDriverProxy*, tStatus2& status) override { refuse(status); }  // as a collector
  void setSetupContext(const tCalibrationContext&, tStatus2& status) override { refuse(status); }
  void getSetupContext(tCalibrationContext&, tStatus2& status) override { refuse(status); }
  void clearData(tStatus2& status) override { refuse(status); }
  void completeData(u32, tStatus2& status) override { refuse(status); }
  void storeData(u32, tStatus2& status) override { refuse(status); }
  void getDataPoints(const tCalibrationContext&, tValuePtr&, tStatus2& status) override { refuse(status); }

 protected:
  virtual void setupDevice(const tGUID& device, const tProductDescriptor& found, tDriverProxy& proxy, tStatus2& status) = 0;  // ends `initialize`
  virtual void runDataPointMeasurement(f64 reference, tStatus2& status) = 0;

  const tCalibrationRecord* requireRecord(tStatus2& status) const;  // null: an error; -50004 until `initialize` has found the product
  bool isForThisDevice(const tCalibrationContext& context, tStatus2& status) const;

  const tProductDescriptor* product = nullptr;

 private:
  static void refuse(tStatus2& status, std::source_location where = std::source_location::current());
};
}
