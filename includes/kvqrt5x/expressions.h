/*
 * Turns raw counter values into measured ones: an expression is given its inputs by the setters,
 * then `createScaler` yields the scaler. The setters only store pointers, and neither class
 * deletes its inputs.
 */
#pragma once
#include "kvqyel/expressions.h"

namespace nKVQRT5X100 {
class tSampleClockedPeriodScaleExpression : public nKVQYEL200::iInputExpression {  // second / first
 public:
  void setFirstInterleavedInputPtr(nKVQYEL200::iInputExpression* value) { first = value; }
  void setSecondInterleavedInputPtr(nKVQYEL200::iInputExpression* value) { second = value; }
  nKVQYRL100::iScaler* createScaler(void* context, nKVJOXT100::tStatus2& status) override;

 private:
  // The divisor: 4 periods that took 1000 ticks give 250 ticks per period.
  nKVQYEL200::iInputExpression* first = nullptr;   // number of signal periods
  nKVQYEL200::iInputExpression* second = nullptr;  // ticks that they took
};
class tPositionEncoderScaleExpression : public nKVQYEL200::iInputExpression {  // count times increment; the count is signed
 public:
  void setInputPtr(nKVQYEL200::iInputExpression* value) { input = value; }
  void setPositionIncrement(f64 value) { increment = value; }
  nKVQYRL100::iScaler* createScaler(void* context, nKVJOXT100::tStatus2& status) override;

 private:
  nKVQYEL200::iInputExpression* input = nullptr;
  // Until set, the position equals the count; with 0.25, a count of -4 gives -1.0.
  f64 increment = 1.0;
};
}
