/*
 * Converts the thresholds of an analog trigger from the user's units into comparator codes, and
 * the codes back into the values that they stand for. A threshold is unscaled, checked against
 * what the comparator can reach, coded, and then scaled again, so the reported limits carry the
 * rounding of the codes. The constructor fixes the ranges that the later steps share. Shared
 * comparators and those of the channels use different codes, and the module's record decides
 * between them for a level. Failures go into the status, and the codes then come back empty.
 */
#include "tThresholdCoder.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tAICalibrationDataRetrievers.h"
#include "tError.h"
#include "tScalingChannelExpert.h"

namespace nKVOVX100 {
namespace {
constexpr u32 kAnyValue = 1, kUpperBound = 2;  // what a scaler is told of the value that it gets

// The 0.0 is a filler; the second member tells whether the value counts.
f64k toKnown(const std::optional<f64>& value) { return {value.value_or(0.0), value.has_value()}; }
}

tThresholdCoder::tThresholdCoder(iTaskFacade& task, const tInputRecord& input, const tAnalogTriggerSourceInfo& source, tStatus2& status)
    : task(task), input(input), caps(*input.analogTrigger), source(source) {
  const tRange<f64k> limits{toKnown(source.scaling.minimum), toKnown(source.scaling.maximum)};
  channelRange = {limits.getMinimum(status), limits.getMaximum(status)};
  const f64 codeCount = std::ldexp(1.0, static_cast<int>(caps.resolution));
  codeRange = {0.0, codeCount};
  // Unless the module's range is asymmetric, codes are spread evenly around zero: a channel range
  // of -1 to 5 is coded over -5 to 5.
  mappedRange = {caps.hasAsymmetricRange ? channelRange.minimum : -channelRange.maximum, channelRange.maximum};
  // The highest code lies one step below the maximum. With 8 bits over 0 to 10 the reachable range
  // ends at 10 * 255 / 256, about 9.96.
  reachable = {mapValueBetweenRanges(0.0, codeRange, limits, status), mapValueBetweenRanges(codeCount - 1.0, codeRange, limits, status)};
}

// Without a scaler isInverted is not written, so callers must set it to 0 beforehand.
f64 tThresholdCoder::unscale(f64 value, u32* isInverted, tStatus2& status) const {
  return source.scaling.scaler ? source.scaling.scaler->scaleValue(value, kAnyValue, kFromEndToHere, 0, isInverted, status) : value;
}

f64 tThresholdCoder::scale(f64 value, tStatus2& status) const {
  return source.scaling.scaler ? source.scaling.scaler->scaleValue(value, kAnyValue, kFromHereToEnd, 0, nullptr, status) : value;
}

// A level or a limit of a window that the comparator can reach; what is not a number is out of reach.
f64 tThresholdCoder::unscaleLimit(const tThresholdValue& limit, u32* isInverted, tStatus2& status) const {
  // NaN bypasses the scaler and then fails both comparisons below, which leads to the refusal.
  const f64 value = std::isnan(limit.requested) ? limit.requested : unscale(limit.requested, isInverted, status);
  if (status.isFatal() || (value >= reachable.minimum && value <= reachable.maximum)) return value;
  const tScaledLimits limits(reachable.minimum, reachable.maximum, source.scaling.scaler);
  explainByScaling(limit, limits, status);
  refuse(limit, limits.minimum, limits.maximum, status);
  return value;
}

// A value that looks valid in the user's units gets an error that tells of the scale.
void tThresholdCoder::explainByScaling(const tThresholdValue& value, const tScaledLimits& limits, tStatus2& status) const {
  if (!source.channel || std::isnan(value.requested)) return;
  const tRefusedValue refused{value.attributeID, value.requested, value.coerced, reachable.minimum, reachable.maximum};
  tScalingChannelExpert::validateScaledRange(task.getChannelExpert(source.channel->getName(), status), refused, limits, true, status);
}

void tThresholdCoder::refuse(const tThresholdValue& value, f64 minimum, f64 maximum, tStatus2& status) const {
  tError error(kErrorUnsupportedValue);
  error.outside(value.attributeID, value.requested, minimum, maximum);
  if (source.channel) error.value(source.channel->getName(), kUsageChannelName);
  error.raise(status);
}

void tThresholdCoder::reportHysteresisOutOfRange(bool isAbove, const tThresholdValue& level, const tThresholdValue& hysteresis,
                                                 tStatus2& status) const {
  f64 widest = std::min(reachable.maximum - reachable.minimum, caps.maximumHysteresis);
  if (source.scaling.scaler) widest = source.scaling.scaler->scaleValue(widest, kUpperBound, kFromHereToEnd, 1, nullptr, status);
  tScaledLimits limits(reachable.minimum, reachable.maximum, source.scaling.scaler);
  // The second threshold lies behind the level, so the level's distance to that end of the range
  // bounds the hysteresis. With a reach of 0 to 10, no scaler and a level of 3, a rising trigger
  // has room for 3 and a falling one for 7.
  const f64 room = isAbove ? level.requested - limits.minimum : limits.maximum - level.requested;
  limits.minimum = 0.0;
  limits.maximum = room;
  // A hysteresis wider than `widest` fails at whatever level, so the scale is brought in when the
  // level's position may be the cause.
  if (hysteresis.requested <= widest) explainByScaling({hysteresis.attributeID, hysteresis.requested, level.coerced}, limits, status);
  refuse(hysteresis, 0.0, std::min(room, widest), status);
}

// A share of the reachable maximum, cut to the room behind the level so that the threshold stays
// within reach. With a reach of 0 to 10 and a share of 0.01 this gives 0.1, but 0.04 for a rising
// level at 0.04.
f64 tThresholdCoder::computeAutomaticHysteresis(f64 level, bool isAbove) const {
  return std::min(reachable.maximum * caps.automaticHysteresis, isAbove ? level - reachable.minimum : reachable.maximum - level);
}

// A shared comparator sees the signal before the correction that the samples get. A module without such constants needs none.
f64 tThresholdCoder::applyCalibrationToLevel(f64 level, tStatus2& status) const {
  if (!source.channel) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return level;
  tVector<f64> constants;  // offset and gain
  auto* retriever = objectCast<tTVR_MCalCalibrationDataRetriever>(source.channel->getCalibrationDataRetriever());
  if (retriever && source.scaling.range) retriever->appendRangeCalibrationData(constants, *source.scaling.range, status);
  constants.checkAllocation(status);
  if (status.isFatal() || constants.size() < 2) return level;
  // The gain is a divisor below.
  if (constants[1] == 0.0) {
    status.setCode(kStatusUnexpected, "kvovru");
    return level;
  }
  const f64 idealGain = std::ldexp(channelRange.maximum - channelRange.minimum, -static_cast<int>(input.converter->resolution));
  // Undoes the correction of gain and offset. If the gain is 1.02 times the ideal one and the
  // offset is 0.01, a level of 5.1 becomes 5.1 / 1.02 - 0.01 = 4.99.
  return idealGain * level / constants[1] - constants[0];
}

// The level becomes what the code stands for.
u16 tThresholdCoder::computeSharedCode(f64& level, tStatus2& status) const {
  // Adding 0.5 rounds to the nearest code. Saturation matters because calibration can push a level
  // past the end: with 16 bits, 65536 becomes 65535 and does not wrap to 0.
  const u16 code = saturateTo<u16>(mapValueBetweenRanges(applyCalibrationToLevel(level, status), mappedRange, codeRange, status) + 0.5);
  level = mapValueBetweenRanges(code, codeRange, mappedRange, status);
  return code;
}

// A channel's own comparator works on the converter's codes. Level and threshold become what the codes stand for.
void tThresholdCoder::computeChannelComparatorCodes(f64& level, f64& threshold, tThresholdCodes& codes, tStatus2& status) const {
  tVector<f64> coefficients;
  if (auto* retriever = source.channel ? source.channel->getCalibrationDataRetriever() : nullptr)
    retriever->getScalingCoefficients(coefficients, *source.channel, status);
  coefficients.checkAllocation(status);
  // A source without a channel leaves the list empty and fails here too.
  if (coefficients.size() != 2 || coefficients[1] == 0.0) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  const f64 offset = coefficients[0], gain = coefficients[1];

  const f64 exactCode = (level - offset) / gain;
  // The conversion cuts towards zero, so negative codes need -0.5: -2.6 becomes -3.1 and then -3.
  codes.signedCode = saturateTo<i16>(exactCode + (exactCode >= 0.0 ? 0.5 : -0.5));
  // The hysteresis is coded as a width, not as a position. With gain 0.001, offset 0, level 1.0
  // and threshold 0.75 the codes are 1000 and 250.
  codes.secondCode = saturateTo<u16>(std::fabs(threshold - level) / gain + 0.5);
  // The direction must be taken before `level` is overwritten with its rounded value.
  const f64 width = threshold > level ? codes.secondCode * gain : -(codes.secondCode * gain);
  level = codes.signedCode * gain + offset;
  threshold = level + width;
}

tThresholdCodes tThresholdCoder::computeLevelAndHysteresisCodes(i32 condition, const tThresholdValue& level, const tThresholdValue& hysteresis,
                                                                bool isHysteresisTheUsers, tStatus2& status) const {
  u32 isInverted = 0;
  f64 rawLevel = unscaleLimit(level, &isInverted, status);
  const bool isAbove = condition == kAboveLevel;
  if (!status.isFatal() && !std::isfinite(hysteresis.requested)) reportHysteresisOutOfRange(isAbove, level, hysteresis, status);
  if (status.isFatal()) return {};

  // Under a falling scale the comparator looks the other way.
  const bool isRawAbove = isAbove != (isInverted != 0);
  // With a scale of y = -2x a rising trigger at 4 becomes a raw level of -2 that the signal
  // crosses while falling, hence kBelowLevel.
  tThresholdCodes codes{.condition = !isInverted ? condition : isRawAbove ? kAboveLevel : kBelowLevel};

  // The signal must have been beyond a second threshold before the level counts.
  f64 threshold = 0.0;
  // The user's hysteresis is applied in the user's units and the sum is unscaled: under y = -2x,
  // level 4 and hysteresis 1 give 3, which is -1.5 raw. The automatic one is computed in raw
  // units, so it follows the raw direction.
  if (isHysteresisTheUsers || !(caps.automaticHysteresis > 0.0))
    threshold = unscale(isAbove ? level.requested - hysteresis.requested : level.requested + hysteresis.requested, nullptr, status);
  else
    threshold = rawLevel + (isRawAbove ? -1.0 : 1.0) * computeAutomaticHysteresis(rawLevel, isRawAbove);
  // One end is enough to test, as the level itself is within reach and the threshold lies on this
  // side of it.
  const bool isReachable = isRawAbove ? threshold >= reachable.minimum : threshold <= reachable.maximum;
  if (!isReachable || unscale(hysteresis.requested, nullptr, status) > caps.maximumHysteresis)
    reportHysteresisOutOfRange(isAbove, level, hysteresis, status);
  if (status.isFatal()) return {};

  // secondCode differs between the branches: the width of the hysteresis for a channel's
  // comparator, the position of the second threshold for a shared one.
  if (caps.hasChannelComparators)
    computeChannelComparatorCodes(rawLevel, threshold, codes, status);
  else {
    codes.code = computeSharedCode(rawLevel, status);
    codes.secondCode = computeSharedCode(threshold, status);
  }
  codes.limit = scale(rawLevel, status);
  const f64 scaledThreshold = scale(threshold, status);
  // Turns the threshold back into a distance from the level, and keeps rounding or saturation from
  // reporting a negative hysteresis.
  codes.secondLimit = std::max(0.0, isAbove ? codes.limit - scaledThreshold : scaledThreshold - codes.limit);
  return codes;
}

tThresholdCodes tThresholdCoder::computeWindowCodes(i32 condition, const tThresholdValue& top, const tThresholdValue& bottom,
                                                    tStatus2& status) const {
  // Equal limits are refused as well. NaN passes this comparison and is caught by unscaleLimit.
  if (bottom.requested >= top.requested)
    tError(kErrorMinimumNotBelowMaximum)
        .property(top.attributeID, kUsageListedProperty)
        .value(top.requested)
        .newline()
        .property(bottom.attributeID, kUsageListedProperty)
        .value(bottom.requested)
        .raise(status);
  u32 isInverted = 0;
  f64 rawTop = unscaleLimit(top, &isInverted, status), rawBottom = unscaleLimit(bottom, nullptr, status);
  if (status.isFatal()) return {};

  tThresholdCodes codes{.condition = condition};
  // `code` belongs to the upper raw limit. Under y = -2x a window from 2 to 4 has raw limits -1
  // and -2, so the user's bottom supplies `code`. The calls also round rawTop and rawBottom in
  // place, which is why the lines below can scale them back without a swap.
  codes.code = computeSharedCode(isInverted ? rawBottom : rawTop, status);
  codes.secondCode = computeSharedCode(isInverted ? rawTop : rawBottom, status);
  codes.limit = scale(rawTop, status);
  codes.secondLimit = scale(rawBottom, status);
  return codes;
}
}
