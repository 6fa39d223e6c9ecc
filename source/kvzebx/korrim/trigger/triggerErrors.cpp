/*
 * Raises the error shared by trigger classes, naming the two attributes whose values exclude each
 * other.
 */
#include "triggerErrors.h"
#include "errorCodes.h"

namespace nKVOVX100 {
void refuseTriggerWithoutClock(const tAttribute<i32>& triggerType, const tAttribute<i32>& timingType, tStatus2& status) {
  tError(kErrorNeedsHardwareTiming).conflicting(triggerType, kUsageValue).conflicting(timingType, kUsageValue).raise(status);
}
}
