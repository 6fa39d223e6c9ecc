#pragma once
#include "kvviq/iAttribute.h"

namespace nKVVIQ200 {
// Constant range descriptions of the generated initializers, fields in this order. `word` has no effect.
template <class T>
struct tContinuousRangeFlyweight {
  T minimum;
  T maximum;
  u32 word;
};
template <class T>
struct tDiscreteRangeFlyweight {
  const T* values;
  u32 count;
  u32 word;
  u64 zero;
};
template <>
struct tDiscreteRangeFlyweight<tCIWString> {
  const char16_t* const* values;
  u32 count;
  u32 word;
  u64 zero;
};
template <class T>
struct tIntervalRangeFlyweight {
  T minimum;
  T maximum;
  T step;
  u32 word;
};

template <class T>
class iRange {  // one object for each kind of description
 public:
  virtual ~iRange() = default;
  // Leaves a value inside the range as it is; an interval raises it to its next step. Outside, as a NaN always is: -200077 with the limits.
  virtual void coerce(tAttributeID id, const void* description, T& value, tStatus2& status) const = 0;
};
class tRangeFactory {  // results belong to the factory and are never deleted
 public:
  static const iRange<f64>* getRangeInstancePtr(const tContinuousRangeFlyweight<f64>& description, tStatus2& status);
  static const iRange<u32>* getRangeInstancePtr(const tContinuousRangeFlyweight<u32>& description, tStatus2& status);
  static const iRange<u64>* getRangeInstancePtr(const tContinuousRangeFlyweight<u64>& description, tStatus2& status);
  static const iRange<i32>* getRangeInstancePtr(const tDiscreteRangeFlyweight<i32>& description, tStatus2& status);
  static const iRange<u32>* getRangeInstancePtr(const tDiscreteRangeFlyweight<u32>& description, tStatus2& status);
  static const iRange<u64>* getRangeInstancePtr(const tDiscreteRangeFlyweight<u64>& description, tStatus2& status);
  static const iRange<f64>* getRangeInstancePtr(const tDiscreteRangeFlyweight<f64>& description, tStatus2& status);
  static const iRange<tCIWString>* getRangeInstancePtr(const tDiscreteRangeFlyweight<tCIWString>& description, tStatus2& status);
  static const iRange<u32>* getRangeInstancePtr(const tIntervalRangeFlyweight<u32>& description, tStatus2& status);
};
}
