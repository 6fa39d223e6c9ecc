#pragma once
#include <algorithm>
#include <memory>
#include <typeindex>
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVJOK100 {
using nKVJOXT100::tStatus2;

// A value of any type, as device attributes and calibrations pass it. Types are never converted.
class iValue {
 public:
  virtual ~iValue() = default;
  virtual iValue* clone(tStatus2& status) const = 0;               // the caller owns it
  virtual bool equals(const iValue& other) const = 0;              // another type: false
  virtual bool lessThan(const iValue& other) const = 0;            // orders all values: by type, then by value
  virtual void assign(const iValue& other, tStatus2& status) = 0;  // another type: -89000
};

// T: u8, u16, i16, u32, i32, f32, f64, tJZTimeAbsolute, tCIWString, tVector of i32, u32, f64 or tCIWString.
template <class T>
class tValue : public iValue {
 public:
  tValue() = default;
  explicit tValue(const T& value) : value(value) {}
  tValue(const iValue& other, tStatus2& status) { assign(other, status); }
  const T& get() const { return value; }
  void set(const T& newValue) { value = newValue; }

  void checkAllocation(i32& status) const {
    if constexpr (tHasAllocationFlag<T>) value.checkAllocation(status);
  }
  iValue* clone(tStatus2& status) const override { return cloneObject(*this, status); }
  bool equals(const iValue& other) const override {
    const auto* same = dynamic_cast<const tValue*>(&other);
    return same && value == same->value;
  }
  bool lessThan(const iValue& other) const override {
    const auto* same = dynamic_cast<const tValue*>(&other);
    return same ? isLess(value, same->value) : std::type_index(typeid(*this)) < std::type_index(typeid(other));
  }
  void assign(const iValue& other, tStatus2& status) override {  // also while the status holds an error
    if (const auto* same = dynamic_cast<const tValue*>(&other))
      value = same->value;
    else
      mergeStatus(status, kStatusNoInterface);
  }

 private:
  template <class U>
  static bool isLess(const U& a, const U& b) {
    return a < b;
  }
  template <class U>
  static bool isLess(const tVector<U>& a, const tVector<U>& b) {
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end());
  }
  T value{};
};

class tValuePtr {  // owns one value or none; copies clone it, and are empty when that fails
 public:
  tValuePtr() = default;
  explicit tValuePtr(iValue* owned) : value(owned) {}
  tValuePtr(const tValuePtr& other) { *this = other; }
  tValuePtr(tValuePtr&&) noexcept = default;
  tValuePtr& operator=(tValuePtr&&) noexcept = default;
  tValuePtr& operator=(const tValuePtr& other) {
    tStatus2 own;
    if (this != &other) value.reset(other.value ? other.value->clone(own) : nullptr);
    return *this;
  }
  iValue* get() const { return value.get(); }
  bool isEmpty() const { return !value; }

 private:
  std::unique_ptr<iValue> value;
};
}
