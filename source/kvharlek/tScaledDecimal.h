#pragma once
#include "kvgufu/status.h"

namespace nKVHARLEK_1_0 {
enum tQuantity : u16 { kVoltageQuantity = 1, kCurrentQuantity, kResistanceQuantity = 5, kRatioQuantity = 0xFFFE };  // ratio: V/V of a bridge

struct tScaledDecimal {  // exact; values of different quantities never compare equal
  i32 mantissa = 0;
  i16 exponent = 0;  // of ten: -15, -12 and on to 6
  u16 kind = kVoltageQuantity;

  constexpr f64 toF64() const {
    constexpr f64 kUnits[] = {1e-15, 1e-12, 1e-9, 1e-6, 0.001, 1.0, 1000.0, 1e6};
    const i32 place = exponent + 15;
    return place >= 0 && place % 3 == 0 && place <= 21 ? mantissa * kUnits[place / 3] : mantissa;
  }
  constexpr bool isNegative() const { return mantissa < 0; }
};
struct tKindedScaledDecimal {
  u32 kind = 0;
  tScaledDecimal value;
};
struct tScaledDecimalRange {
  tScaledDecimal minimum, maximum;

  f64 getWidth(i32& status) const;
  bool contains(f64 value, i32& status) const;                             // or less than 1e-7 beside it
  f64 getFractionCovered(f64 low, f64 high, u16 kind, i32& status) const;  // 0 unless both lie in it
  static bool areEqual(const tScaledDecimalRange& a, const tScaledDecimalRange& b, i32& status);
};

// Brings both to the smaller exponent; -50150, and no change, when their kinds differ or a mantissa no longer fits.
void alignScaledDecimalExponents(tScaledDecimal& a, tScaledDecimal& b, i32& status);
bool equalScaledDecimal(tScaledDecimal a, tScaledDecimal b, i32& status);
bool equalKindAndScaledDecimal(const tKindedScaledDecimal& a, const tKindedScaledDecimal& b, i32& status);

struct tRequestedLimits {
  f64 low = 0.0, high = 0.0;
  u16 kind = kVoltageQuantity;
};
// Sort predicates: the range comes first that the limits fill least. The second puts ranges with a negative minimum before all others.
bool lessFractionCovered(const tRequestedLimits& limits, const tScaledDecimalRange* a, const tScaledDecimalRange* b);
bool lessScaledDecimalRange(const tRequestedLimits& limits, const tScaledDecimalRange* a, const tScaledDecimalRange* b);
}
