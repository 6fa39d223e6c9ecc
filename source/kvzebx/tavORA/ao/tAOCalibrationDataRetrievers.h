#pragma once
#include "tBaseTVRCalibrationDataRetriever.h"

// How the values of analog outputs become codes. A module's device expert makes the retriever that its product names; the watchdog of a
// delta-sigma module has one of its own.
namespace nKVOVX100 {
// Base of the retrievers of outputs: it knows the straight line from a value to its code.
class tBaseTVR_AOCalibrationDataRetriever : public tBaseTVRCalibrationDataRetriever {
 public:
  // Appends c0 and c1 of: code = c0 + c1 * value. A stored gain of 0 counts as 1, with a warning.
  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override;
  void getIdealOutputCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) const;

 protected:
  const tOutputRecord* needOutputRecord(tStatus2& status) const;  // none: -50004
};

// For delta-sigma modules, which correct their outputs themselves: it also reads the words that they need for that.
class tBaseTVR_AO_DSACalibrationDataRetriever : public tBaseTVR_AOCalibrationDataRetriever {
 public:
  void readCalibrationCoefficients(tVector<i32>& words, tStatus2& status) const;  // one for each channel, which the module itself applies
};
}
