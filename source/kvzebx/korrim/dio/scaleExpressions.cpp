/*
 * Makes the scalers that carry a channel's lines between its values and the port's image, around
 * the inner expression's scaler if there is one.
 */
#include "scaleExpressions.h"
#include <algorithm>

namespace nKVOVX100 {
using nKVQYRL100::iScaler, nKVQYRL100::tScalerFactory;

iScaler* tBRXCartridgeParallelDIScaleExpression::createScaler(void* context, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  return tScalerFactory::createPortSplittingDIScaler(ports, masks, lineOffsets, inner ? inner->createScaler(context, status) : nullptr, status);
}

iScaler* tBRXCartridgeParallelDOScaleExpression::createScaler(void* context, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  iScaler* port = inner ? inner->createScaler(context, status) : nullptr;
  // The plain scaler serves when no byte is shifted, also when shifts is empty; shifts of {4} need
  // the other.
  if (std::ranges::all_of(shifts, [](u8 shift) { return shift == 0; }))
    return tScalerFactory::createPortSplittingDOScaler(ports, masks, lineOffsets, port, status);
  return tScalerFactory::createPortSplittingShiftingDOScaler(ports, masks, lineOffsets, shifts, port, status);
}
}
