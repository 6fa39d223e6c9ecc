#pragma once
#include "channelRecords.h"

// Between the codes of channel records and the values that the host's attributes have. Whatever has no counterpart gives -223744.
namespace nKVHARLEK_1_0 {
struct tUsageType {
  i32 channelType = 0, usageType = 0;  // such as kAnalogInput and kVoltage
  bool operator==(const tUsageType&) const = default;
};
tUsageType getUsageType(tUsage usage, tStatus2& status);
tUsage findUsage(const tUsageType& type, tStatus2& status);  // after an error: kNone

i32 getTerminalConfiguration(tWiring wiring, tStatus2& status);
tWiring findWiring(i32 terminalConfiguration, tStatus2& status);  // after an error: kNone
}
