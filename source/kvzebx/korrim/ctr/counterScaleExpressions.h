#pragma once
#include "kvqyel/expressions.h"
#include "names.h"

// How a reader learns which samples of a counter are valid. Measurement experts hold one of each; no input is owned.
namespace nKVOVX100 {
using nKVQYEL200::iInputExpression;

// Gives 1 for a sample where the status of the module has all bits of the selector.
class tCounterStatusScaleExpression : public iInputExpression {
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

  u64 selector = 0;
  iInputExpression* input = nullptr;  // of the status channel
};

// Gives the values of a counter where its status expression is 1.
class tInputMaskingScaleExpression : public iInputExpression {
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

  i32 maskWidth = 0;  // bits
  iInputExpression *data = nullptr, *counterStatus = nullptr;
};
}
