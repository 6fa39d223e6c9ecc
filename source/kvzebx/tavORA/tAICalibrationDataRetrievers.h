#pragma once
#include "tBaseTVRCalibrationDataRetriever.h"

// How the codes of analog inputs become values. A module's device expert makes the retriever that its product names, and its channels ask it.
namespace nKVOVX100 {
// For modules that leave it to software to apply their stored offset and gain.
class tBaseTVR_AICalibrationDataRetriever : public virtual tBaseTVRCalibrationDataRetriever {
 public:
  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override;

 protected:
  struct tLine {
    f64 offset = 0.0, gain = 0.0;
  };
  void getIdealCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) const;
  const tConstantFormat* needFormat(tStatus2& status) const;
  const tScaledDecimalRange* getRange(iChannelExpert& channel, tStatus2& status) const;
  // The constants of the self-calibration. `context` names them but for their kind; `range` has their exponents.
  tLine readLine(tCalibrationContext context, const tScaledDecimalRange* range, tStatus2& status);
  f64 readConstant(tCalibrationContext& context, i32 constantKind, u32 type, tStatus2& status);  // as stored
};

// For modules that correct their own samples: they get the stored codes, and software scales ideally.
class tTVR_AIHardwareCalibrationDataRetriever : public tBaseTVR_AICalibrationDataRetriever, public virtual iHardwareCalibrationDataRetriever {
 public:
  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override;
  void getHardwareCalibrationConstants(tVector<i32>& constants, iChannelExpert& channel, tStatus2& status) override;
};

// The same where the codes span all that the front end can measure, which is more than the channel's range.
class tTVR_AIAnalogRangeHardwareCalibrationDataRetriever : public tTVR_AIHardwareCalibrationDataRetriever {
 public:
  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override;
};

// For modules that store a polynomial of the third order for their converter, and an offset and a gain for each range.
class tTVR_MCalCalibrationDataRetriever : public tBaseTVR_AICalibrationDataRetriever {
 public:
  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override;
  void appendRangeCalibrationData(tVector<f64>& coefficients, const tScaledDecimalRange& range, tStatus2& status);  // offset and gain, for triggers
};

// For every retriever of analog inputs.
const tConverterRecord* needConverter(const tProductDescriptor* product, tStatus2& status);  // none: -50150
f64 toRawGain(f64 gainPerCode, const tConverterRecord& converter);                           // a sample may hold its code in the upper bits
template <class T>
void appendValues(tVector<T>& list, std::initializer_list<T> values, tStatus2& status) {
  if (status.isFatal()) return;
  list.insert(list.end(), values.begin(), values.end());
  list.checkAllocation(status);
}
}
