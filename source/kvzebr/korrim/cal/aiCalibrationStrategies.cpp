/*
 * Takes analog input channels from acquired samples to stored constants. For each calibration
 * point a task acquires the samples, and each channel's mean joins the reference value in a
 * tCalibrationData that the classes share. At the commit the committal strategy goes through the
 * channels of that data, fits a line to each, and hands slope and anchor point to the validation
 * strategy, which scales them to integer codes. Each class needs its setter or its initialize
 * before it does its work.
 */
#include "aiCalibrationStrategies.h"
#include "constantLimits.h"
#include "eepromFields.h"
#include "nString.h"
#include "numbers.h"
#include "utilities.h"

namespace nKVOVR100 {
void tAIDataSupplier::setHostName(const tNString& name, tStatus2& status) {
  widenString(name, hostName, status);
  hostName.checkAllocation(status);
}

void tAIDataSupplier::supply(const tCalibrationContext& context, tChannelSamples& samples, tStatus2& status) {
  if (status.isFatal()) return;
  task.createTask(hostName, status);
  const i32 usage = context.getValue(kInputUsage, status);
  task.addChannels(context.getValue(kPhysicalChannel, status), usage, status);
  task.configure(context, status);
  task.verifyTask(status);
  task.prepareTask(status);
  const i32 mode = context.getValue(kReadMode, status);
  if (mode == kReadScaled)
    task.readScaledSamples(samples, context.getValue(kContextSamplesPerChannel, status), status);
  else if (mode == kReadRaw)
    task.readRawSamples(samples, context.getValue(kContextSamplesPerChannel, status), status);
  else
    status.setCode(kStatusNotSupportedValue, "kvovru");
  task.destroyTask(status);
}

void tAIAveragingPostProcessor::process(const tCalibrationContext& context, const tChannelSamples& samples, tStatus2& status) {
  // The names belong to the supplier's latest task, so this has to run after the supply that gave
  // these samples and before the next one. Entry i of both lists is the same channel.
  const tVector<tCIWString>& names = supplier.getChannelNames();
  // A mismatch ends the loop before its first round, which keeps samples[i] in range.
  if (samples.size() != names.size()) status.setCode(kStatusUnexpected, "kvovru");
  // One reference serves all channels of the point. If the context has none, 0.0 is recorded.
  const f64* reference = context.peekValue(kReferenceValue);
  for (std::size_t i = 0; i < names.size() && !status.isFatal(); ++i) {
    const u32 channel = static_cast<u32>(mapCalibrationChannelIndex(names[i], context, product, status));
    data.addPoint(channel, getMean(samples[i], status), reference ? *reference : 0.0, status);
  }
}

// Constants
static f64 getScale(i32 exponent) { return tScaledConstant{1, -exponent}.toF64(); }

void tAICalConstantValidationStrategy::initialize(const tProductDescriptor& module, tStatus2& status) {
  if (!module.analogInput || !module.calibration || !module.calibration->inputConstants) status.setCode(kStatusNullReference, "kvovru");
  const auto* format = findFormat(module, status).format;
  if (status.isFatal()) return;
  // Set only after the checks, so that validate can tell from a null product that no initialize
  // has succeeded. The address is kept, so the descriptor must outlive this object.
  product = &module;
  gainScale = getScale(format->gainExponent);
  offsetScale = getScale(format->offsetExponent);
}

void tAICalConstantValidationStrategy::setGainExponent(i32 exponent) { gainScale = getScale(exponent); }

void tAICalConstantValidationStrategy::validate(const tCalibrationContext& context, const tCode& code, tStatus2& status) const {
  if (!product) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  const auto* limits = findLimits(*product, context, status);
  const bool isGain = code.kind == kGain;
  const u32 type = isGain ? product->calibration->inputConstants->gainType : product->calibration->inputConstants->offsetType;
  // The number of codes the field can hold: two bytes give 65536, so a signed code must lie from
  // -32768 to 32767, an unsigned one from 0 to 65535.
  const f64 fieldCodes = std::exp2(8 * getFieldSize(type, status));
  // Codes are integers, so a float field is refused, as is a field whose signedness differs from
  // the code's.
  if (type == kF32 || code.isSigned != (type == kI16 || type == kI24 || type == kI32)) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;

  // A dead input, or one reference taken twice, gives a code that is not finite: it fails every comparison.
  const tTolerantF64 whole{std::trunc(code.value), kEqualityTolerance};
  const f64 lowest = code.isSigned ? -fieldCodes / 2 : 0.0;
  const bool fitsField = whole >= lowest && whole < lowest + fieldCodes;
  const bool fitsLimits =
      isGain ? whole >= limits->minimumGain && whole <= limits->maximumGain : whole >= limits->minimumOffset && whole <= limits->maximumOffset;
  if (!fitsField || !fitsLimits) status.setCode(kErrorInvalidConstants, "kvovru");
}

void tAICalConstantValidationStrategy::store(tCalibrationContext& context, const tCode (&codes)[2], iCalibrationStorage& storage,
                                             tStatus2& status) const {
  // Both codes are checked before the first write, so a bad offset also keeps its gain out of the
  // storage.
  for (const tCode& code : codes) validate(context, code, status);
  for (const tCode& code : codes) {
    context.setValue(kConstantKind, code.kind, status);
    if (status.isFatal()) return;
    if (code.isSigned)
      storage.writeCalibrationValue(context, tValue<i32>(truncateTo<i32>(code.value)), status);
    else
      storage.writeCalibrationValue(context, tValue<u32>(truncateTo<u32>(code.value)), status);
  }
}

void tAICalConstantValidationStrategy::storeLine(tCalibrationContext& context, f64 slope, const tCalibrationData::tPoints& points, std::size_t anchor,
                                                 iCalibrationStorage& storage, tStatus2& status) const {
  // The line is reference = slope * measured - offset. With slope 2, measured 3 and reference 5.5
  // the offset is 0.5, and 2 * 3 - 0.5 gives 5.5 again.
  const f64 offset = slope * points.measured[anchor] - points.references[anchor];
  store(context, {{kGain, slope * gainScale, false}, {kOffset, offset * offsetScale, true}}, storage, status);
}

void tAILinearFitGainMidScaleOffsetCommittalStrategy::initialize(const tProductDescriptor& module, tStatus2& status) {
  product = &module;
  validation.initialize(module, status);
}

void tAILinearFitGainMidScaleOffsetCommittalStrategy::commit(u32, iCalibrationStorage& storage, tStatus2& status) {
  data.validate(status);
  bool isAnyStored = false;
  const auto commitChannel = [&](u32 channel, const tCalibrationData::tPoints& points) {
    // A fresh context for each channel, since store leaves the kind of constant in the one it
    // gets.
    tCalibrationContext constant;
    setCalibratedChannel(constant, *product, channel, status);
    // The anchor goes by position in the list: index 2 for five points, and also for four.
    validation.storeLine(constant, fitLineLeastSquares(points.measured, points.references).slope, points, points.measured.size() / 2, storage,
                         status);
    isAnyStored = true;
  };
  data.forEachCalibratedChannel(commitChannel, status);
  // Data without a calibrated channel is an error, not an empty success.
  if (!isAnyStored) status.setCode(kStatusUnexpected, "kvovru");
}
}
