#include "tScalingChannelExpert.h"
#include "attributeAccess.h"
#include "errorCodes.h"
#include "expertInterfaces.h"
#include "numbers.h"
#include "tError.h"

namespace nKVOVX100 {
constexpr i32 kErrorScaleMapsToOneValue = -200357, kErrorAboveRangeAfterScaling = -200535, kErrorBelowRangeAfterScaling = -200536;
constexpr i32 kErrorOutsideCustomScale = -200537, kErrorConflictingScaling = -201398;
constexpr u32 kMinimum = 0, kMaximum = 2;  // bound selectors

f64 tChannelExpertScaler::scaleValue(f64 value, u32 boundSelector, u32 mode, u32 coerce, u32* inverted, tStatus2& status) {
  if (status.isFatal()) return value;
  prepareScalingOnce(status);
  const auto scaleOn = [&](iChannelExpertScaler* next, f64 scaled) {
    return next ? next->scaleValue(scaled, boundSelector, mode, coerce, inverted, status) : scaled;
  };
  switch (mode) {
    case kFromHereToEnd:
      return scaleOn(childScaler, scaleForward(value, boundSelector, coerce, inverted, status));
    case kFromHereToStart:
      return scaleOn(parentScaler, scaleBackward(value, boundSelector, coerce, inverted, status));
    case kFromStartToHere:
      return scaleForward(scaleOn(parentScaler, value), boundSelector, coerce, inverted, status);
    case kFromEndToHere:
      return scaleBackward(scaleOn(childScaler, value), boundSelector, coerce, inverted, status);
    default:
      return value;
  }
}

void tChannelExpertScaler::prepareScalingOnce(tStatus2& status) {
  if (!std::exchange(isScalingPrepared, true)) prepareScaling(status);
}

void tChannelExpertScaler::connectToParentScaler(iChannelExpert* parent, tStatus2& status) {
  if (!status.isFatal()) parentScaler = queryChainToParent<iChannelExpertScaler>(parent, status);
}

void tChannelExpertScaler::connectToChildScaler(iChannelExpert* child, tStatus2& status) {
  if (!status.isFatal()) childScaler = queryChainToChild<iChannelExpertScaler>(child, status);
}

tScaledLimits::tScaledLimits(f64 lowest, f64 highest, nKVVIQ200::iChannelExpertScaler* scaler) : minimum(lowest), maximum(highest) {
  if (!scaler) return;
  const auto scale = [&](f64 value, u32 boundSelector, u32& inverted) {
    tStatus2 dropped;  // the limits only explain another error
    return scaler->scaleValue(value, boundSelector, kFromHereToEnd, 1, &inverted, dropped);
  };
  u32 unused = 0;
  minimum = scale(lowest, kMinimum, isInverted);
  maximum = scale(highest, kMaximum, unused);
  isSwapped = minimum > maximum;
  if (isSwapped) std::swap(minimum, maximum);
}

void tScalingChannelExpert::initialize(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, tStatus2& status) {
  tChannelExpert::initialize(newName, newTask, newParent, status);
  connectToParentScaler(newParent, status);
}

tObject* tScalingChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  return !status.isFatal() && wanted == nKVVUX100::classOf<iChannelExpertScaler>() ? this : nullptr;
}

void tScalingChannelExpert::validateMinMax(const tAttribute<f64>& limit, const tRange<f64k>& range, f64 tolerance, tAttributeKey<f64> otherLimit,
                                           bool isInput, tStatus2& status) {
  const tTolerantF64 value{limit.getRequestedValue(), tolerance};
  if (value >= range.getMinimum(status) && value <= range.getMaximum(status)) return;
  if (status.isFatal()) return;

  const f64 minimum = range.minimum.known ? range.minimum.value : 0.0, maximum = range.maximum.known ? range.maximum.value : 0.0;
  tStatus2 dropped;  // without a child's scaler the limits stay in the device's units
  prepareScalingOnce(dropped);
  const tScaledLimits limits(minimum, maximum, childScaler);
  if (childScaler && isInput && tTolerantF64{limits.minimum, kEqualityTolerance} == tTolerantF64{limits.maximum, kEqualityTolerance}) {
    status.setCode(kErrorScaleMapsToOneValue, "kvovru");
    return;
  }

  // The channel's lowest expert has the limits as the user set them.
  iChannelExpert* channel = task ? task->getChannelExpert(name, status) : nullptr;
  if (!channel) status.setCode(task ? kStatusNullReference : kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  const tAttributeKey<f64> refusedLimit = limits.isSwapped ? otherLimit : tAttributeKey<f64>{limit.getID()};
  tAttribute<f64>* refused = needAttribute(*channel, refusedLimit, status);
  if (!refused) return;
  const f64 requested = refused->getRequestedValue();
  validateScaledRange(channel, {refusedLimit, requested, refused->getValue(status), minimum, maximum}, limits, isInput, status);

  const auto findChanged = [&](tAttributeKey<f64> key) {
    tStatus2 own;  // a channel may lack it
    auto* attribute = attributeOf(*channel, key, own);
    return attribute && attribute->getRequestedValue() != attribute->getDefaultValue() ? attribute : nullptr;
  };
  static constexpr tAttributeKey<f64> kScaleInputs[] = {kLeadOffsetVoltage, kScale12166, kBridgeInitialVoltage, kScale6463};
  tError error(std::ranges::any_of(kScaleInputs, findChanged) ? kErrorConflictingScaling : kErrorUnsupportedValue);
  error.property(refusedLimit, kUsageListedProperty)
      .value(requested, kUsageRequestedValue)
      .value(limits.minimum, kUsageScaledMinimum)
      .value(limits.maximum, kUsageScaledMaximum)
      .newline();
  for (const auto key : kScaleInputs)
    if (auto* changed = findChanged(key)) error.property(key, kUsageListedProperty).value(changed->getValue(status)).newline();
  error.raise(status);
}

void tScalingChannelExpert::validateScaledRange(iChannelExpert* channel, const tRefusedValue& value, const tScaledLimits& limits, bool isInput,
                                                tStatus2& status) {
  if (!channel) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal() || value.requested > limits.maximum || value.requested < limits.minimum) return;
  const tCIWString scale = readValue(*channel, isInput ? kInputScaleName : kOutputScaleName, status);
  if (!scale.empty()) {
    tError(kErrorOutsideCustomScale)
        .outside(value.attributeID, value.requested, limits.minimum, limits.maximum)
        .value(scale, kUsageScaleName)
        .raise(status);
    return;
  }
  const tTolerantF64 coerced{value.coerced, kEqualityTolerance};
  const bool isAbove = limits.isInverted ? coerced < value.minimum : coerced > value.maximum;
  tError(isAbove ? kErrorAboveRangeAfterScaling : kErrorBelowRangeAfterScaling).property(value.attributeID).value(value.requested).raise(status);
}
}
KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tChannelExpertScaler);
KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tScalingChannelExpert);
