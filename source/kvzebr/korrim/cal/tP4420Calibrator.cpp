/*
 * Turns the readings of an OV-P4420 bank at two known voltages into a gain and an offset code for
 * each input. The caller fetches the data points first. Each adjustment must then pass the channel
 * check and gets its acquisition settings from compile, and its averaged reading goes into the
 * calibration data that the post-processor and commit share. Commit reads that data back, fits a
 * line for each channel and hands both codes to the validation for storing.
 */
#include "aiCalibrationStrategies.h"
#include "kvqyai/utilities.h"
#include "p4420Constants.h"
#include "tBaseBRXCartridgeCalibrator.h"
#include "tTVRCartridgeEEPROMRuntimeManager.h"
#include "utilities.h"

namespace nKVOVR100 {
namespace {
constexpr f64 kP4420CalibrationPoints[] = {0.0, 0.07};  // V
constexpr f64 kFullScale = 0.078125;                    // V
constexpr f64 kRate = 1.8, kTimeoutMargin = 0.5;        // Hz, s

bool isAdjustableInput(std::u16string_view name) {  // "ai0" to "ai7"
  if (!name.starts_with(u"ai")) return false;
  const std::u16string_view number = name.substr(2, name.find_first_not_of(u"0123456789", 2) - 2);
  // Leading zeros are allowed, but only the last digit may count: "ai07" passes because its first
  // nonzero digit is also its last, while "ai10" fails because its 1 stands before the end. The
  // test for an empty number must come first, since back() needs a character and size() - 1 would
  // wrap around.
  return !number.empty() && number.find_first_not_of(u'0') >= number.size() - 1 && number.back() < u'0' + nP4420::kInputCount;
}
}

// Calibrates the inputs of an OV-P4420 bank from two references. The bank corrects its samples itself, by codes around nominal ones.
class tP4420Calibrator : public tBaseBRXCartridgeCalibrator,
                         public nKVWEZ110::iCalibrationDataPointStrategy,
                         public iCalContextCompilationStrategy,
                         public iCalConstantCommittalStrategy {
 public:
  tP4420Calibrator() {
    compilation = this;
    dataSupplier = &supplier;
    postProcessor = &averaging;
    constantCommittal = this;
  }

  void getDataPoints(const tCalibrationContext& context, tValuePtr& points, tStatus2& status) override {
    checkCalibrationId(context, status);
    checkChannels(context, status);
    giveDataPoints<f64>(kP4420CalibrationPoints, points, status);
  }

  void compile(tCalibrationContext& context, tStatus2& status) override {
    checkAdjustPoint(context, status);
    context.setValue(kSampleRate, kRate, status);
    context.setValue(kContextSamplesPerChannel, 1, status);
    context.setValue(kADCTimingMode, kHighResolution, status);
    context.setValue(kSampleTimingType, kSampleClock, status);
    context.setValue(kInputUsage, kVoltage, status);
    context.setValue(kReadMode, kReadScaled, status);
    // The single sample takes 1 / 1.8 = 0.56 s, so a read gives up after about 1.06 s. A lower
    // rate lengthens the timeout by itself.
    context.setValue(kReadTimeout, 1 / kRate + kTimeoutMargin, status);
    context.setValue(kNominalConstants, 1, status);  // samples that the last calibration has corrected would undo it
  }

  void commit(u32, iCalibrationStorage& storage, tStatus2& status) override {
    data.validate(status);
    data.forEachCalibratedChannel([&](u32 channel, const auto& points) { commitChannel(channel, points, storage, status); }, status);
  }
  bool isComplete(const iCalibrationStorage& storage) const override { return data.isComplete() && !isColdJunctionInDoubt(storage); }

 private:
  void prepare(const tNString& hostName, tStatus2& status) override {
    supplier.setHostName(hostName, status);
    averaging.setProduct(*product);
    validation.initialize(*product, status);
  }
  void clearPoints(tStatus2& status) override { data.reset(nP4420::kInputCount, std::size(kP4420CalibrationPoints), status); }

  // Nobody calibrates the cold junctions, whose constants stand behind those of the inputs. In a damaged table they are good only if the
  // self-calibration table has the same.
  static bool isColdJunctionInDoubt(const iCalibrationStorage& storage) {
    constexpr u32 kPairSize = 6;
    const auto* eeprom = nKVVUX100::objectCast<const tTVRCartridgeEEPROMRuntimeManager>(&storage);
    // The argument is the place where the constants of the inputs end, 6 * 8 = 48 for eight
    // inputs. Storage of another class casts to null and raises no doubt.
    return eeprom && !eeprom->areConstantsEqual(kPairSize * nP4420::kInputCount);
  }

  void adjust(tCalibrationContext& context, tStatus2& status) override {
    // The channels are checked here as well as in getDataPoints, because the context of an
    // adjustment may name others than the one that asked for the points.
    checkChannels(context, status);
    tBaseBRXCartridgeCalibrator::adjust(context, status);
  }

  void checkChannels(const tCalibrationContext& context, tStatus2& status) const {
    for (const tCIWString& name : expandChannelList(context.getValue(kPhysicalChannel, status), status)) {
      tCIWString device, channel;
      nKVQYAI100::parseNameToComponentsW(name, device, channel, status);
      checkAllocations(status, device, channel);
      if (device != deviceName || !isAdjustableInput(channel)) status.setCode(kErrorForeignChannel, "kvovru");
    }
  }

  void commitChannel(u32 channel, const tCalibrationData::tPoints& points, iCalibrationStorage& storage, tStatus2& status) const {
    constexpr f64 kHalfScale = 8388608.0, kHighestCode = 8388607.0, kTwiceNominalGain = 2.0 * nP4420::kNominalGain;
    // References are x and readings are y, so the slope is above 1 when the converter reads high,
    // and the intercept is what it reads at 0 V.
    const auto [slope, intercept] = fitLineLeastSquares(points.references, points.measured);  // the converter's error
    // The intercept becomes a share of full scale before it is turned into codes: 78.125 uV is
    // 0.001 of 0.078125 V. The result is added to the nominal offset, so an intercept of zero
    // leaves exactly that one.
    const f64 offset = intercept * kHalfScale / kTwiceNominalGain / kFullScale * kHighestCode + nP4420::kNominalOffset;

    tCalibrationContext constant;
    constant.setValue(kInputRangeLow, -kFullScale, status);
    constant.setValue(kInputRangeHigh, kFullScale, status);
    setCalibratedChannel(constant, *product, channel, status);
    // Dividing by the slope cancels the error: an input that reads 1.001 times too high gets the
    // nominal gain divided by 1.001.
    validation.store(constant, {{kGain, nP4420::kNominalGain / slope, false}, {kOffset, offset, false}}, storage, status);
  }

  tCalibrationData data;
  tAIDataSupplier supplier;
  tAIAveragingPostProcessor averaging{supplier, data};
  tAICalConstantValidationStrategy validation;
};
}

KV_REGISTER_CLASS(nKVOVR100::tP4420Calibrator);
