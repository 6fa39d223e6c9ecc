/*
 * Sends the time-out through the generic user-value setter, marks the task unverified if that asks
 * for it, then remembers the value so that an equal one returns early.
 */
#pragma once
#include "kvjoxt/reportables.h"
#include "kvqyai/genericAttributes.h"

namespace nKVQYAI100 {
// Sets the reader's time-out, in seconds, unless the cache knows that it has this value.
inline void setReaderF64Attribute(f64 value, tTask* task, tReader* reader, tReaderValueCache& cache, tStatus2& status) {
  if (status.isFatal() || (cache.isKnown && cache.readTimeout == value)) return;
  iAttribute* attribute = reader->getAttributePtr(nKVRVTA100::kReadTimeout, status);
  if (!attribute && !status.isFatal()) {
    constexpr i32 kAttributeNotSupported = -200452;
    i32 own = 0;
    nKVJOXT100::tStatus2Description description;
    description.addReportItem(nKVJOXT100::kUsageProperty, nKVJOXT100::tPropertyIDReportable(nKVRVTA100::kReadTimeout), own);
    status.setCode(kAttributeNotSupported, "kvovru", "includes/kvqyai/read", 51, &description);
  }
  if (setUserValue<f64>(attribute, value, status)) setAttributeStateNotVerified(task, status);
  // Filled only after success, so after a failed set the same value is tried again on the next
  // call.
  if (!status.isFatal()) cache = {true, value};
}
}
