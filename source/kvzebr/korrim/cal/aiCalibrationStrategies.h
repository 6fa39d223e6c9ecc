#pragma once
#include "calibrationStrategies.h"
#include "tAITaskFacade.h"
#include "tCalibrationData.h"
#include "tProductDescriptor.h"

// The steps from which the calibrators of analog inputs are put together.
namespace nKVOVR100 {
// Acquires the samples of one calibration point for a calibrator, by a task that lasts for that point.
class tAIDataSupplier : public iCalDataSupplier {
 public:
  void setHostName(const tNString& name, tStatus2& status);
  void supply(const tCalibrationContext& context, tChannelSamples& samples, tStatus2& status) override;
  const tVector<tCIWString>& getChannelNames() const { return task.getChannelNames(); }  // of the latest samples

 private:
  tWString hostName;
  nKVWEZPR4TUH100::tAITaskFacade task;
};

// Takes the mean of each channel's samples as its point, and adds that to the calibrator's data.
class tAIAveragingPostProcessor : public iCalDataPostProcessor {
 public:
  tAIAveragingPostProcessor(const tAIDataSupplier& supplier, tCalibrationData& data) : supplier(supplier), data(data) {}
  void setProduct(const tProductDescriptor& module) { product = &module; }
  void process(const tCalibrationContext& context, const tChannelSamples& samples, tStatus2& status) override;

 private:
  const tAIDataSupplier& supplier;
  tCalibrationData& data;
  const tProductDescriptor* product = nullptr;
};

// Turns gains and offsets into the product's codes, and lets only those into the storage that fit their field and the limits of their
// range; others give -200157. The contexts name channel and range, and get the kind of constant.
class tAICalConstantValidationStrategy {
 public:
  struct tCode {
    i32 kind;   // kGain or kOffset
    f64 value;  // its fraction is dropped
    bool isSigned;
  };

  void initialize(const tProductDescriptor& module, tStatus2& status);  // first of all
  void setGainExponent(i32 exponent);                                   // for a range with a format of its own
  // A channel's gain and its offset: both or none.
  void store(tCalibrationContext& context, const tCode (&codes)[2], iCalibrationStorage& storage, tStatus2& status) const;
  // Gain and offset of the line with this slope through one of the points.
  void storeLine(tCalibrationContext& context, f64 slope, const tCalibrationData::tPoints& points, std::size_t anchor, iCalibrationStorage& storage,
                 tStatus2& status) const;

 private:
  void validate(const tCalibrationContext& context, const tCode& code, tStatus2& status) const;

  const tProductDescriptor* product = nullptr;
  f64 gainScale = 1.0, offsetScale = 1.0;
};

// The gain by least squares over all points of a channel, the offset at the middle one.
class tAILinearFitGainMidScaleOffsetCommittalStrategy : public iCalConstantCommittalStrategy {
 public:
  explicit tAILinearFitGainMidScaleOffsetCommittalStrategy(const tCalibrationData& data) : data(data) {}
  void initialize(const tProductDescriptor& module, tStatus2& status);  // first of all
  void commit(u32 kind, iCalibrationStorage& storage, tStatus2& status) override;
  bool isComplete(const iCalibrationStorage&) const override { return data.isComplete(); }

 private:
  const tCalibrationData& data;
  const tProductDescriptor* product = nullptr;
  tAICalConstantValidationStrategy validation;
};
}
