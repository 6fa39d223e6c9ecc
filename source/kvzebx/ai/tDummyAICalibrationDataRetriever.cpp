/*
 * Derives a channel's scaling from its input range and its converter's resolution alone, without
 * asking the device for anything. The scaling takes the converter from the product that initialize
 * keeps, so that call has to come first.
 */
#include <cmath>
#include "attributeAccess.h"
#include "tAICalibrationDataRetrievers.h"

namespace nKVOVX100 {
// Serves the modules whose products name no retriever: it scales by the channel's range alone, and has zeros for calibration words.
class tDummyAICalibrationDataRetriever : public iAICalibrationDataRetriever, public virtual iHardwareCalibrationDataRetriever {
 public:
  void initialize(const IkojObjectEZPtr&, const tProductDescriptor* newProduct, tStatus2& status) override {
    if (status.isFatal()) return;
    // The first product stays: a later call can't replace it, and passing null is then no error.
    if (!product) product = newProduct;
    if (!product) status.setCode(kStatusUnexpected, "kvovru");
  }
  void loadCalibrationData(tStatus2&) override {}

  void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) override {
    const f64 low = readValue(channel, kInputRangeLow, status), high = readValue(channel, kInputRangeHigh, status);
    const tConverterRecord* converter = needConverter(product, status);
    // Offset 0, then the gain. A range of -10 to 10 at a resolution of 16 gives 20 / 65534, about
    // 0.000305 per code, before toRawGain.
    if (converter) appendValues(coefficients, {0.0, toRawGain((high - low) / (std::exp2(converter->resolution) - 2), *converter)}, status);
  }
  void getRangeCoefficients(tVector<f64>& coefficients, tStatus2& status) override { appendValues(coefficients, {0.0, 0.0}, status); }
  void getHardwareCalibrationConstants(tVector<i32>& constants, iChannelExpert&, tStatus2& status) override {
    constants.clear();
    appendValues(constants, {0, 0}, status);
  }

 private:
  const tProductDescriptor* product = nullptr;
};
}
KV_REGISTER_CLASS(nKVOVX100::tDummyAICalibrationDataRetriever);
