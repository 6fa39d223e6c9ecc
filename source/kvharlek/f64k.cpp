/*
 * Reads numbers that may still be unknown: an unknown one sets an error in the status and gives 0,
 * so a chain of calls needs just one check at its end.
 */
#include "f64k.h"
#include "errorCodes.h"

namespace nKVHARLEK_1_0 {
f64 f64k::getValue(tStatus2& status) const {
  if (status.isFatal()) return 0.0;
  if (known) return value;
  status.setCode(kErrorValueNotKnown, "kvovru", "source/kvzebx/f64k", 53);
  return 0.0;
}

// Equal limits are not empty: 5 to 5 still holds one value.
bool tRange<f64k>::isEmpty(tStatus2& status) const {
  const f64 low = getMinimum(status), high = getMaximum(status);
  return !status.isFatal() && low > high;
}

f64 tRange<f64k>::getWidth(tStatus2& status) const {
  const f64 low = getMinimum(status), high = getMaximum(status);
  return status.isFatal() ? 0.0 : high - low;
}

void tRange<f64k>::assignFromScaledDecimalRange(const tScaledDecimalRange* range, tStatus2& status) {
  if (!range) status.setCode(kStatusNullReference, "kvovru", "source/kvzebx/tRange", 164);
  if (status.isFatal()) return;
  minimum = range->minimum.toF64();
  maximum = range->maximum.toF64();
}

// 2.5 from 0..10 to -5..5 gives 10 * 2.5 / 10 - 5 = -2.5. The limits of `from` must differ, since
// its width is the divisor.
f64 mapValueBetweenRanges(f64 value, const tRange<f64k>& from, const tRange<f64k>& to, tStatus2& status) {
  const f64 x0 = from.getMinimum(status), x1 = from.getMaximum(status), y0 = to.getMinimum(status), y1 = to.getMaximum(status);
  return status.isFatal() ? 0.0 : (y1 - y0) * (value - x0) / (x1 - x0) + y0;
}
}
