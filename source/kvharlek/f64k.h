#pragma once
#include "names.h"
#include "tScaledDecimal.h"

namespace nKVHARLEK_1_0 {
struct f64k {  // a value that may not be known yet
  constexpr f64k() = default;
  constexpr f64k(f64 value, bool known = true) : value(value), known(known) {}
  f64 getValue(tStatus2& status) const;  // unknown: 0 and -213706
  friend constexpr f64k operator*(const f64k& a, const f64k& b) { return a.known && b.known ? f64k(a.value * b.value) : f64k(); }
  friend constexpr f64k operator/(const f64k& a, const f64k& b) { return a.known && b.known ? f64k(a.value / b.value) : f64k(); }

  f64 value = 0.0;
  bool known = false;
};

template <class T>
struct tRange;
template <>
struct tRange<f64k> {  // whatever needs an unknown limit gives 0 or false, and -213706
  f64 getMinimum(tStatus2& status) const { return minimum.getValue(status); }
  f64 getMaximum(tStatus2& status) const { return maximum.getValue(status); }
  bool isEmpty(tStatus2& status) const;
  f64 getWidth(tStatus2& status) const;
  void assignFromScaledDecimalRange(const tScaledDecimalRange* range, tStatus2& status);

  f64k minimum, maximum;
};
// Linearly, so that the limits of one range become those of the other.
f64 mapValueBetweenRanges(f64 value, const tRange<f64k>& from, const tRange<f64k>& to, tStatus2& status);
}
