/*
 * Builds the scalers for the status and the masking of counter samples from the scalers of their
 * inputs.
 */
#include "counterScaleExpressions.h"

namespace nKVOVX100 {
using nKVQYRL100::iScaler, nKVQYRL100::tScalerFactory;

namespace {
iScaler* scalerOf(iInputExpression* input, void* context, tStatus2& status) {  // the factory refuses a missing one
  return input && !status.isFatal() ? input->createScaler(context, status) : nullptr;
}
}

iScaler* tCounterStatusScaleExpression::createScaler(void* context, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  return tScalerFactory::createCounterStatusScaler(selector, scalerOf(input, context, status), status);
}

iScaler* tInputMaskingScaleExpression::createScaler(void* context, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // Made in a statement of its own, so that it comes before the data's scaler; the order of two
  // arguments would be open.
  iScaler* statusScaler = scalerOf(counterStatus, context, status);
  return tScalerFactory::createInputMaskingScaler(maskWidth, scalerOf(data, context, status), statusScaler, status);
}
}
