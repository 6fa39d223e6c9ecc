#pragma once
#include "errorCodes.h"
#include "tError.h"

namespace nKVOVX100 {
// Codes that several trigger classes raise, or those who own them.
inline constexpr i32 kErrorInvalidAnalogTriggerSource = -200265, kErrorSourceNotFirstChannel = -201102;
inline constexpr i32 kErrorNoTimeTrigger = -209843;

// -200262: a task without a sample clock has no triggers. It names the two attributes with their values.
void refuseTriggerWithoutClock(const tAttribute<i32>& triggerType, const tAttribute<i32>& timingType, tStatus2& status);
}
