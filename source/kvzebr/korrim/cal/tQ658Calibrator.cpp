/*
 * Gives out a fixed list of 51 voltages, records the averaged raw codes that a Q658 module returns
 * for them, and leaves the fitting and storing to a ready-made strategy. Compile sets up the
 * acquisition for a point; the averaging then writes to the calibration data and the linear fit
 * reads from it, so both are built on the same object.
 */
#include "aiCalibrationStrategies.h"
#include "tBaseBRXCartridgeCalibrator.h"

namespace nKVOVR100 {
namespace {
constexpr auto kQ658CalibrationPoints = [] {  // V, from the top through zero to the bottom
  constexpr f64 kPositive[] = {9.99685,  8.768354, 8.159934, 7.558481, 6.966278, 6.385571, 5.818563, 5.267405, 4.734187,
                               4.220932, 3.729587, 3.262016, 2.819992, 2.405193, 2.019191, 1.663452, 1.339324, 1.048037,
                               0.790696, 0.568277, 0.381623, 0.231444, 0.118308, 0.042645, 0.004741};
  // There are 25 positive values, so the array has 51 places. The braces set them all to zero, and
  // the loop never touches index 25, which remains the point at 0 V.
  std::array<f64, 2 * std::size(kPositive) + 1> points{};
  for (std::size_t i = 0; i < std::size(kPositive); ++i) {
    points[i] = kPositive[i];
    // Mirrors each value around the middle: 9.99685 stands at index 0 and its negative at 50,
    // 0.004741 at 24 and its negative at 26.
    points[points.size() - 1 - i] = -kPositive[i];
  }
  return points;
}();
constexpr f64 kRate = 8330.0;  // Hz
// At 8330 Hz, 2000 samples take about 0.24 s per point.
constexpr u32 kSamplesPerPoint = 2000;
}

// Calibrates the one range of a Q658 module from the raw codes at 51 references.
class tQ658Calibrator : public tBaseBRXCartridgeCalibrator, public nKVWEZ110::iCalibrationDataPointStrategy, public iCalContextCompilationStrategy {
 public:
  tQ658Calibrator() {
    compilation = this;
    dataSupplier = &supplier;
    postProcessor = &averaging;
    constantCommittal = &linearFit;
  }

  void getDataPoints(const tCalibrationContext& context, tValuePtr& points, tStatus2& status) override {
    checkCalibrationId(context, status);
    giveDataPoints<f64>(kQ658CalibrationPoints, points, status);
  }

  void compile(tCalibrationContext& context, tStatus2& status) override {
    checkAdjustPoint(context, status);
    checkChannelsBelongToDevice(context.getValue(kPhysicalChannel, status), status);
    // The limits below are read through the product, so an error must end the method first.
    if (status.isFatal()) return;
    const tInputLimits& limits = product->analogInput->frontEnd->voltage;
    context.setValue(kSampleRate, kRate, status);
    context.setValue(kContextSamplesPerChannel, kSamplesPerPoint, status);
    context.setValue(kSampleMode, kFinite, status);
    context.setValue(kSampleTimingType, kSampleClock, status);
    context.setValue(kInputMaximum, limits.maximum, status);
    context.setValue(kInputMinimum, limits.minimum, status);
    context.setValue(kInputUsage, kVoltage, status);
    context.setValue(kReadMode, kReadRaw, status);
  }

 private:
  void prepare(const tNString& hostName, tStatus2& status) override {
    supplier.setHostName(hostName, status);
    averaging.setProduct(*product);
    linearFit.initialize(*product, status);
  }
  void clearPoints(tStatus2& status) override {
    // The number of channels comes from the product, so without one nothing is reset.
    if (requireProduct(status)) data.reset(product->analogInput->channelCount, kQ658CalibrationPoints.size(), status);
  }

  tCalibrationData data;
  tAIDataSupplier supplier;
  tAIAveragingPostProcessor averaging{supplier, data};
  tAILinearFitGainMidScaleOffsetCommittalStrategy linearFit{data};
};
}

KV_REGISTER_CLASS(nKVOVR100::tQ658Calibrator);
