#pragma once
#include "tNoTempSensorStrategy.h"
#include "tProductDescriptor.h"

namespace nKVOVR100 {
// Collects the points of a module's calibration and stores its constants, through the strategies that a derived class plugs in.
// The calibration manager makes and binds it, and clears it when a calibration opens; the host then collects points with it.
class tBaseBRXCartridgeCalibrator : public nKVWEZ110::iCalibrationDataCollector {
 public:
  tBaseBRXCartridgeCalibrator(const tBaseBRXCartridgeCalibrator&) = delete;
  tBaseBRXCartridgeCalibrator& operator=(const tBaseBRXCartridgeCalibrator&) = delete;

  // First of all; until it has succeeded, what needs the module gives -50004. Product and storage outlive the calibrator.
  void bind(const tProductDescriptor& module, iCalibrationStorage& constants, const tNString& hostName, const tWString& name, tStatus2& status);

  void initialize(const tDriverProxy*, tStatus2&) override {}
  tObject* queryInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  void setSetupContext(const tCalibrationContext& context, tStatus2& status) override;  // -50256
  void getSetupContext(tCalibrationContext&, tStatus2&) override {}
  void collectData(const tCalibrationContext& context, tStatus2& status) override;  // an adjust point, or the temperature
  void clearData(tStatus2& status) override;
  void completeData(u32 kind, tStatus2& status) override;  // -50256
  void storeData(u32 kind, tStatus2& status) override;     // the date; constants and temperature where there are any

 protected:
  tBaseBRXCartridgeCalibrator() = default;

  virtual void prepare(const tNString& /*hostName*/, tStatus2&) {}      // the end of `bind`
  virtual void clearPoints(tStatus2&) {}                                // the end of `clearData`
  virtual void adjust(tCalibrationContext& context, tStatus2& status);  // takes one point

  bool requireProduct(tStatus2& status) const;
  void checkCalibrationId(const tCalibrationContext& context, tStatus2& status) const;  // meant for this product? Else -200445
  void checkAdjustPoint(const tCalibrationContext& context, tStatus2& status) const;    // the same, and is it such a point?
  void checkChannelBelongsToDevice(std::u16string_view physicalChannel, tStatus2& status) const;
  void checkChannelsBelongToDevice(const tWString& list, tStatus2& status) const;

  static constexpr i32 kErrorForeignChannel = -200444;
  const tProductDescriptor* product = nullptr;
  tCIWString deviceName;
  tNoTempSensorStrategy enteredTemperature;

  // Not owned; null: the calibrator lacks the step.
  iCalContextCompilationStrategy* compilation = nullptr;
  iCalDataSupplier* dataSupplier = nullptr;
  iCalDataPostProcessor *postProcessor = nullptr, *temperaturePostProcessor = &enteredTemperature;
  iCalConstantCommittalStrategy *constantCommittal = nullptr, *temperatureCommittal = &enteredTemperature;

 private:
  void enterTemperature(const tCalibrationContext& context, tStatus2& status);

  iCalibrationStorage* storage = nullptr;
  bool isAdjusted = false;  // a point was taken since the data were cleared
};

class iMCalBoardCalibrator : public virtual tObject {};  // the host knows its name; no module of the family has such a calibrator
}
