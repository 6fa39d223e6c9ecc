#include "tScaledDecimal.h"
#include "numbers.h"

namespace nKVHARLEK_1_0 {
static bool fitsI32(i64 value) { return value >= std::numeric_limits<i32>::min() && value <= std::numeric_limits<i32>::max(); }

// Lowers the exponent in steps of 3 until it is no larger than the other's; false: the mantissa no longer fits.
static bool lowerExponent(tScaledDecimal& value, i32 other) {
  i64 mantissa = value.mantissa;
  i32 exponent = value.exponent;
  for (; exponent > other; exponent -= 3) {
    mantissa *= 1000;
    if (!fitsI32(mantissa)) return false;
  }
  value.mantissa = static_cast<i32>(mantissa);
  value.exponent = static_cast<i16>(exponent);
  return exponent >= std::numeric_limits<i16>::min();
}

void alignScaledDecimalExponents(tScaledDecimal& a, tScaledDecimal& b, i32& status) {
  if (status < 0) return;
  tScaledDecimal first = a, second = b;
  if (a.kind != b.kind || !lowerExponent(first, second.exponent) || !lowerExponent(second, first.exponent) || first.exponent != second.exponent) {
    mergeStatus(status, kStatusUnexpected);
    return;
  }
  a = first;
  b = second;
}

bool equalScaledDecimal(tScaledDecimal a, tScaledDecimal b, i32& status) {
  if (a.kind != b.kind) return false;
  alignScaledDecimalExponents(a, b, status);
  return a.exponent == b.exponent && a.mantissa == b.mantissa;
}

bool equalKindAndScaledDecimal(const tKindedScaledDecimal& a, const tKindedScaledDecimal& b, i32& status) {
  return a.kind == b.kind && equalScaledDecimal(a.value, b.value, status);
}

bool tScaledDecimalRange::areEqual(const tScaledDecimalRange& a, const tScaledDecimalRange& b, i32& status) {
  return equalScaledDecimal(a.minimum, b.minimum, status) && equalScaledDecimal(a.maximum, b.maximum, status);
}

f64 tScaledDecimalRange::getWidth(i32& status) const {
  if (status < 0) return 0.0;
  const f64 width = maximum.toF64() - minimum.toF64();
  if (width >= 0.0) return width;
  mergeStatus(status, kStatusUnexpected);
  return 0.0;
}

bool tScaledDecimalRange::contains(f64 value, i32& status) const {
  return status >= 0 && value >= tTolerantF64{minimum.toF64(), kEqualityTolerance} && value <= tTolerantF64{maximum.toF64(), kEqualityTolerance};
}

f64 tScaledDecimalRange::getFractionCovered(f64 low, f64 high, u16 kind, i32& status) const {
  if (minimum.kind != kind || maximum.kind != kind || !contains(low, status) || !contains(high, status)) return 0.0;
  if (high < low) mergeStatus(status, kStatusUnexpected);
  const f64 width = getWidth(status);
  return width > 0.0 ? (high - low) / width : 0.0;
}

bool lessFractionCovered(const tRequestedLimits& limits, const tScaledDecimalRange* a, const tScaledDecimalRange* b) {
  if (!a || !b) return false;
  i32 own = 0;
  const f64 ofA = a->getFractionCovered(limits.low, limits.high, limits.kind, own);
  own = 0;
  return b->getFractionCovered(limits.low, limits.high, limits.kind, own) > ofA;
}

bool lessScaledDecimalRange(const tRequestedLimits& limits, const tScaledDecimalRange* a, const tScaledDecimalRange* b) {
  if (!a || !b) return false;
  if (a->minimum.isNegative() != b->minimum.isNegative()) return a->minimum.isNegative();
  return lessFractionCovered(limits, a, b);
}
}
