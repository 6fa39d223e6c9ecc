/*
 * Averages an array of doubles; null or empty input merges an error into the status, and any
 * failed status gives 0.0.
 */
#include "kvwezgu/kvwezgu.h"

extern "C" f64 nKVWEZG100_doubleMean(const f64* values, u32 count, i32* status) {
  i32 own = 0;
  i32& result = status ? *status : own;
  if (!values || count == 0) mergeStatus(result, kStatusUnexpected);
  if (result < 0) return 0.0;
  f64 sum = 0.0;
  for (u32 i = 0; i < count; ++i) sum += values[i];
  return sum / count;
}
