#include "kvqrt5x/expressions.h"

namespace nKVQRT5X100 {
nKVQYRL100::iScaler* tSampleClockedPeriodScaleExpression::createScaler(void* context, nKVJOXT100::tStatus2& status) {
  nKVQYEL200::tInputDividingExpression quotient;
  quotient.setLeftInputPtr(second);
  quotient.setRightInputPtr(first);
  return quotient.createScaler(context, status);
}

nKVQYRL100::iScaler* tPositionEncoderScaleExpression::createScaler(void* context, nKVJOXT100::tStatus2& status) {
  nKVQYEL200::tInputLinearScaleExpression product;
  product.setInputPtr(input);
  product.setScalingValues(increment, 0.0);
  return product.createScaler(context, status);
}
}
