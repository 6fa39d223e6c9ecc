#pragma once
#include "calibrationSession.h"

// The steps of a module's calibrator. It calls the first three for each point, and the last when the calibration is stored.
namespace nKVOVR100 {
using tChannelSamples = tVector<tVector<f64>>;  // a list for each channel of the task, in its order

// A calibrator's first step for a point: checks its context, and adds the settings of its acquisition.
class iCalContextCompilationStrategy {
 public:
  virtual ~iCalContextCompilationStrategy() = default;
  virtual void compile(tCalibrationContext& context, tStatus2& status) = 0;
};

// A calibrator's second step for a point: acquires the samples that the context asks for.
class iCalDataSupplier {
 public:
  virtual ~iCalDataSupplier() = default;
  virtual void supply(const tCalibrationContext& context, tChannelSamples& samples, tStatus2& status) = 0;
};

// A calibrator's third step for a point: turns the samples into calibration points.
class iCalDataPostProcessor {
 public:
  virtual ~iCalDataPostProcessor() = default;
  virtual void process(const tCalibrationContext& context, const tChannelSamples& samples, tStatus2& status) = 0;
};

class iCalConstantCommittalStrategy {  // computes constants from the points and gives them to the storage, which is ready for them
 public:
  virtual ~iCalConstantCommittalStrategy() = default;
  virtual void commit(u32 kind, iCalibrationStorage& storage, tStatus2& status) = 0;
  virtual bool isComplete(const iCalibrationStorage&) const { return false; }  // would `commit` renew all doubtful constants of a table?
};
}
