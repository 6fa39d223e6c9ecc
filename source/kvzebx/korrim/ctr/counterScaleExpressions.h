#pragma once
#include "kvqyel/expressions.h"
#include "names.h"

// How a reader learns which samples of a counter are valid. Measurement experts hold one of each; no input is owned.
namespace nKVOVX100 {
using nKVQYEL200::iInputExpression;

class tCounterStatusScaleExpression : public iInputExpression {  // 1 where the status of the module has all bits of the selector
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

  u64 selector = 0;
  iInputExpression* input = nullptr;  // of the status channel
};

class tInputMaskingScaleExpression : public iInputExpression {  // the counter's values where its status is 1
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

  i32 maskWidth = 0;  // bits
  iInputExpression *data = nullptr, *counterStatus = nullptr;
};
}
