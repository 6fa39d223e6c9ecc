#pragma once
#include <map>
#include "kvjok/tValue.h"
#include "kvrvta/tAttributeID.h"

namespace nKVWEZ110 {
inline constexpr nKVRVTA100::tAttributeKey<u32> kContextSamplesPerChannel{nKVRVTA100::kSamplesPerChannel};  // a task's is of u64

// Names one thing of a calibration, such as an acquisition, a constant or a date, by attributes with their values. A key may stand
// without a value: it then says what is meant.
class tCalibrationContext {
 public:
  using tValuePtr = nKVJOK100::tValuePtr;

  tCalibrationContext() = default;
  tCalibrationContext(const tCalibrationContext& other) { *this = other; }
  tCalibrationContext& operator=(const tCalibrationContext& other) {  // never throws; what fails is told by the flag
    if (this == &other) return *this;
    values.clear();
    hasFailed |= other.hasFailed;
    for (const auto& [key, value] : other.values) insert(key, value);
    return *this;
  }
  void assign(const tCalibrationContext& other, i32& status) {  // forgets earlier failures of this one
    if (status < 0) return;
    hasFailed = other.hasFailed;
    *this = other;
    checkAllocation(status);
  }
  bool allocationFailed() const { return hasFailed; }
  void checkAllocation(i32& status) const {
    if (hasFailed) mergeStatus(status, kStatusNoMemory);
  }

  // Replaces what the key had; an empty holder leaves it without a value.
  void setValue(u32 key, const tValuePtr& value, i32& status) {
    if (status < 0) return;
    insert(static_cast<i32>(key), value);
    checkAllocation(status);
  }
  template <class K>
  void setValue(nKVRVTA100::tAttributeKey<K> key, const std::type_identity_t<typename nKVRVTA100::tAttributeKey<K>::tValue>& value, i32& status) {
    setValue(key.id, tValuePtr(newObject<nKVJOK100::tValue<typename nKVRVTA100::tAttributeKey<K>::tValue>>(status, value)), status);
  }

  // Without the key or its value: -50150, and 0 (of signed numbers -1) or an empty text.
  template <class K>
  auto getValue(nKVRVTA100::tAttributeKey<K> key, nKVJOXT100::tStatus2& status) const {
    using T = typename nKVRVTA100::tAttributeKey<K>::tValue;
    const T missing = [] {
      if constexpr (std::is_same_v<T, i32>) return -1;
      return T{};
    }();
    if (status.isFatal()) return missing;
    const auto found = values.find(static_cast<i32>(key.id));
    if (found == values.end() || found->second.isEmpty()) {
      status.setCode(hasFailed ? kStatusNoMemory : kStatusUnexpected, "kvovru");
      return missing;
    }
    T value = nKVJOK100::tValue<T>(*found->second.get(), status).get();
    if constexpr (tHasAllocationFlag<T>) value.checkAllocation(status);
    return value;
  }
  template <class K>
  auto* peekValue(nKVRVTA100::tAttributeKey<K> key) const {  // null: no value, or one of another type
    const auto found = values.find(static_cast<i32>(key.id));
    using tTyped = nKVJOK100::tValue<typename nKVRVTA100::tAttributeKey<K>::tValue>;
    const auto* typed = found == values.end() ? nullptr : dynamic_cast<const tTyped*>(found->second.get());
    return typed ? &typed->get() : nullptr;
  }
  bool hasKey(u32 key) const { return values.contains(static_cast<i32>(key)); }
  bool findValue(u32 key, tValuePtr& value) const {
    const auto found = values.find(static_cast<i32>(key));
    if (found != values.end()) value = found->second;
    return found != values.end();
  }
  const std::map<i32, tValuePtr>& getValues() const { return values; }  // by ascending key
  void clear() { values.clear(); }

  // Has `whole` every key of `part`, with an equal value or like it with none?
  static bool contains(const tCalibrationContext& whole, const tCalibrationContext& part, i32 status) {
    return status >= 0 && std::ranges::all_of(part.values, [&](const auto& wanted) {
             const auto found = whole.values.find(wanted.first);
             if (found == whole.values.end()) return false;
             const nKVJOK100::iValue *own = found->second.get(), *other = wanted.second.get();
             return own && other ? own->equals(*other) : own == other;
           });
  }
  // Fewer keys come first. Else the first difference decides: the larger key comes first, then no value, then the lesser value.
  static bool lessThan(const tCalibrationContext& a, const tCalibrationContext& b) {
    if (a.values.size() != b.values.size()) return a.values.size() < b.values.size();
    return std::ranges::lexicographical_compare(a.values, b.values, [](const auto& first, const auto& second) {
      if (first.first != second.first) return first.first > second.first;
      return !second.second.isEmpty() && (first.second.isEmpty() || first.second.get()->lessThan(*second.second.get()));
    });
  }
  // All keys of both; where both have one, the overlay's value. Empty after an error.
  static tCalibrationContext merge(const tCalibrationContext& base, const tCalibrationContext& overlay, i32& status) {
    tCalibrationContext result;
    result.assign(base, status);
    overlay.checkAllocation(status);
    for (const auto& [key, value] : overlay.values) result.setValue(static_cast<u32>(key), value, status);
    if (status < 0) result.clear();
    return result;
  }

 private:
  void insert(i32 key, const tValuePtr& value) {
    i32 own = 0;
    if (tryAllocating(own, [&] { values.insert_or_assign(key, value); }) && values.at(key).isEmpty() == value.isEmpty()) return;
    values.erase(key);
    hasFailed = true;
  }
  std::map<i32, tValuePtr> values;
  bool hasFailed = false;
};
}
