#pragma once
#include <map>
#include "kvjok/tValue.h"
#include "kvrvta/tAttributeID.h"

namespace nKVWEZ110 {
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
    if (found != values.end() && !found->second.isEmpty()) return nKVJOK100::tValue<T>(*found->second.get(), status).get();
    status.setCode(kStatusUnexpected, "kvovru");
    return missing;
  }
  bool hasKey(u32 key) const { return values.contains(static_cast<i32>(key)); }
  bool findValue(u32 key, tValuePtr& value) const {
    const auto found = values.find(static_cast<i32>(key));
    if (found != values.end()) value = found->second;
    return found != values.end();
  }
  const std::map<i32, tValuePtr>& getValues() const { return values; }  // by ascending key
  void clear() { values.clear(); }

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
