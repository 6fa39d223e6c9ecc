#pragma once
#include "kvjoxt/tStatus2Description.h"

namespace nKVJOXT100 {
// What the stand-in host and its simulated devices refuse as real ones do, with codes of their own.
inline constexpr i32 kUnknownTerminal = -299003;  // a name that the device lacks
inline constexpr i32 kHardwareTaken = -299002;    // by another task, which must unreserve it first; a line also by another signal
inline constexpr u32 kUsageResource = 409;        // hardware that one task can have at a time
}
