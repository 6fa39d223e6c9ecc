/*
 * Looks up what the product's tables say of ranges, and converts constants to the types of their
 * fields. findFormat() starts from the front end and finds the matching format, findLimits()
 * starts from the range in a context, and both give pointers into the product's tables, which the
 * caller doesn't own. storeTypedConstant() works apart from them.
 */
#include "constantLimits.h"
#include "eepromFields.h"
#include "numbers.h"

namespace nKVOVR100 {
using nKVJOK100::tValue, nKVOVRLP100::tCalRanges;

static const tCalRanges* getRanges(const tProductDescriptor& product) { return product.calibration ? product.calibration->ranges : nullptr; }

tConstantRange findFormat(const tProductDescriptor& product, tStatus2& status) {
  const tFrontEndRecord* frontEnd = product.analogInput ? product.analogInput->frontEnd : nullptr;
  if (!frontEnd) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  tInputLimits limits = frontEnd->voltage;
  u16 quantity = kVoltageQuantity;
  const auto replace = [&](const tInputLimits* other, u16 otherQuantity) {
    if (!other) return;
    limits = *other;
    quantity = otherQuantity;
  };
  // The order matters: a later quantity replaces an earlier one, so resistance wins over bridges
  // and bridges over current.
  if (!limits.range) {
    replace(frontEnd->current, kCurrentQuantity);
    replace(frontEnd->bridge, kRatioQuantity);
    replace(frontEnd->resistance, kResistanceQuantity);
  }
  // An exact match is tried first. If there is none, or the front end gives only limits, the
  // format that covers most of the span is taken.
  const auto* entry = limits.range ? tCalRanges::findRange(getRanges(product), *limits.range, status) : nullptr;
  if (!entry) entry = tCalRanges::selectRange(getRanges(product), limits.minimum, limits.maximum, quantity, status);
  if (!entry) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? tConstantRange() : tConstantRange{limits.range, &entry->value};
}

const tCalRanges::tLimits* findLimits(const tProductDescriptor& product, const nKVWEZ110::tCalibrationContext& context, tStatus2& status) {
  const tCalRanges* ranges = getRanges(product);
  if (!ranges || ranges->limits.empty()) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return nullptr;

  // A missing limit is no error for the caller, so it goes into a separate status and leads to the
  // first entry, which exists because an empty list was refused above.
  tStatus2 unnamed;  // a context needn't name a range
  const tTolerantF64 low{context.getValue(kInputRangeLow, unnamed), kEqualityTolerance},
      high{context.getValue(kInputRangeHigh, unnamed), kEqualityTolerance};
  if (unnamed.isFatal()) return &ranges->limits.front().value;
  for (const auto& entry : ranges->limits)
    if (low == entry.range->minimum.toF64() && high == entry.range->maximum.toF64()) return &entry.value;
  status.setCode(kStatusNotSupportedValue, "kvovru");
  return nullptr;
}

template <class T>
static void storeInteger(f64 value, nKVJOK100::iValue& holder, tStatus2& status) {
  holder.assign(tValue<T>(truncateTo<T>(value)), status);
}

void storeTypedConstant(f64 value, u32 fieldType, nKVJOK100::iValue& holder, tStatus2& status) {
  if (status.isFatal()) return;
  if (fieldType == kF32)
    holder.assign(tValue<f32>(static_cast<f32>(value)), status);
  else if (fieldType == kI16 && dynamic_cast<tValue<i16>*>(&holder))
    storeInteger<i16>(value, holder, status);
  else if (fieldType == kU16 && dynamic_cast<tValue<u16>*>(&holder))
    storeInteger<u16>(value, holder, status);
  else if (fieldType == kI16 || fieldType == kI24 || fieldType == kI32)
    storeInteger<i32>(value, holder, status);
  else if (fieldType == kU16 || fieldType == kU24 || fieldType == kU32)
    storeInteger<u32>(value, holder, status);
  else
    status.setCode(kStatusNotSupportedValue, "kvovru");
}
}
