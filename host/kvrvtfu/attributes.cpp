/*
 * Checks values against descriptions of what is allowed and builds the errors for those that do
 * not fit. A getRangeInstancePtr overload picks the shared tRange object for its kind of
 * description; coerce of that object receives the description anew each time, calls the matching
 * fit and reports a refusal with the request and the allowed values. The range objects hold no
 * state, so attributes with different limits can share one. The end of the file instantiates the
 * attribute templates.
 */
#include <algorithm>
#include "kvjoxt/reportables.h"
#include "kvviq/tAttribute.h"

namespace nKVVIQ200 {
namespace {
using nKVJOXT100::tStatus2Description, nKVJOXT100::tPropertyIDReportable, nKVJOXT100::tIntrinsicTypeReportable;

constexpr i32 kValueNotSupported = -200077;
constexpr char kComponent[] = "kvrvtfu";

// The type decides at compile time how values are reported. Strings are first copied into
// tWString, the type that the reportable takes.
template <class T>
void addValues(tStatus2Description& description, u32 usage, tAttributeID id, const tVector<T>& values, i32& status) {
  if constexpr (std::is_same_v<T, i32>)  // printed by their names
    description.addReportItem(usage, nKVJOXT100::tEnumPropertyReportable(id, values, status), status);
  else if constexpr (std::is_same_v<T, tCIWString>)
    description.addReportItem(usage, tIntrinsicTypeReportable<tWString>(tVector<tWString>(values.begin(), values.end()), status), status);
  else
    description.addReportItem(usage, tIntrinsicTypeReportable<T>(values, status), status);
}

// Each kind of description: does the value fit, and what would?
template <class T>
bool fit(const tContinuousRangeFlyweight<T>& range, T& value) {
  // Both limits are allowed. A NaN fails both comparisons and is refused.
  return value >= range.minimum && value <= range.maximum;
}
template <class T>
bool fit(const tDiscreteRangeFlyweight<T>& range, T& value) {
  // Compares exactly, also for f64. An empty set refuses every value.
  return std::any_of(range.values, range.values + range.count, [&value](const auto& allowed) { return value == allowed; });
}
// Rounds up to the next step, counted from the minimum. From 2 to 11 with step 4, 3 has a rest of
// 1 and becomes 6, while 11 would become 14 and is refused. A step of 0 allows the whole interval.
template <class T>
bool fit(const tIntervalRangeFlyweight<T>& range, T& value) {
  // Comes first, as the unsigned subtraction below would wrap for a value under the minimum.
  if (value < range.minimum || value > range.maximum) return false;
  const T rest = range.step ? (value - range.minimum) % range.step : 0;
  // Compares distances instead of the sum, which could overflow near the top of the type.
  if (rest && range.step - rest > range.maximum - value) return false;
  if (rest) value += range.step - rest;
  return true;
}
// The unnamed pointer only tells the compiler T, which it cannot deduce from tDescription.
// Discrete sets go to the more specialized overload below.
template <class tDescription, class T>
void addAllowed(tStatus2Description& description, tAttributeID id, const tDescription& range, const T*, i32& status) {
  addValues<T>(description, nKVJOXT100::kUsageMinimum, id, {range.minimum}, status);
  addValues<T>(description, nKVJOXT100::kUsageMaximum, id, {range.maximum}, status);
}
template <class T>
void addAllowed(tStatus2Description& description, tAttributeID id, const tDiscreteRangeFlyweight<T>& range, const T*, i32& status) {
  addValues(description, nKVJOXT100::kUsageAllowedValues, id, tVector<T>(range.values, range.values + range.count), status);
}

// Judges a value by one kind of range description, and reports a refusal with what is allowed.
template <class T, class tDescription>
class tRange : public iRange<T> {
 public:
  // description must be of the type tDescription, as the cast cannot check it; rangeFor pairs the
  // two.
  void coerce(tAttributeID id, const void* description, T& value, tStatus2& status) const override {
    const auto& range = *static_cast<const tDescription*>(description);
    if (status.isFatal() || fit(range, value)) return;
    i32 own = 0;  // an incomplete description is no reason for another code
    tStatus2Description items;
    items.addReportItem(nKVJOXT100::kUsageProperty, tPropertyIDReportable(id), own);
    // Still the value as requested: fit changes it only when it accepts it.
    addValues<T>(items, nKVJOXT100::kUsageRequestedValue, id, {value}, own);
    addAllowed(items, id, range, &value, own);
    status.setCode(kValueNotSupported, kComponent, &items);
  }
};
// The argument serves only to deduce the types; its limits are not kept. Each pair of description
// and value type has one object.
template <template <class> class tFlyweight, class T>
const iRange<T>* rangeFor(const tFlyweight<T>&) {
  static const auto& range = *new tRange<T, tFlyweight<T>>;  // attributes of the library outlive static destructors
  return &range;
}
}

const iRange<f64>* tRangeFactory::getRangeInstancePtr(const tContinuousRangeFlyweight<f64>& range, tStatus2&) { return rangeFor(range); }
const iRange<u32>* tRangeFactory::getRangeInstancePtr(const tContinuousRangeFlyweight<u32>& range, tStatus2&) { return rangeFor(range); }
const iRange<u64>* tRangeFactory::getRangeInstancePtr(const tContinuousRangeFlyweight<u64>& range, tStatus2&) { return rangeFor(range); }
const iRange<i32>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<i32>& range, tStatus2&) { return rangeFor(range); }
const iRange<u32>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<u32>& range, tStatus2&) { return rangeFor(range); }
const iRange<u64>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<u64>& range, tStatus2&) { return rangeFor(range); }
const iRange<f64>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<f64>& range, tStatus2&) { return rangeFor(range); }
const iRange<tCIWString>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<tCIWString>& range, tStatus2&) { return rangeFor(range); }
const iRange<u32>* tRangeFactory::getRangeInstancePtr(const tIntervalRangeFlyweight<u32>& range, tStatus2&) { return rangeFor(range); }

// Like a refusal by coerce, but with the attribute as the only item, for errors that concern no
// range.
void tAttributeBase::setStatusAndDescription(i32 code, tStatus2& status) const {
  i32 own = 0;
  tStatus2Description items;
  items.addReportItem(nKVJOXT100::kUsageProperty, tPropertyIDReportable(id), own);
  status.setCode(code, kComponent, &items);
}

// Explicit instantiations put all members for these value types into this unit, where other units
// can link to them.
template class tAttribute<u32>;
template class tAttribute<i32>;
template class tAttribute<u64>;
template class tAttribute<f64>;
template class tAttribute<tCIWString>;
template class tAttribute<tJZTimeAbsolute>;
template class tAttribute<tVector<u32>>;
template class tAttribute<tVector<i32>>;
template class tAttribute<tVector<f64>>;
template class tAttribute<tVector<tCIWString>>;
template class tAttributeObservable<i32>;
template class tAttributeObservable<f64>;
template class tAttributeObservable<tCIWString>;
}
