#pragma once
#include "rawFormats.h"

// What the output experts of a chassis and of its modules tell each other through the attributes of a channel.
namespace nKVOVX100 {
enum tOutputTimingMode : i32 { kSoftwareTimed, kClocked, kClockedOnDemand };  // kOutputTimingMode

// kOutputIdleBehavior: what a delta-sigma output does without samples. Synchronized modules can only switch off.
inline constexpr i32 kIdleSwitchedOff = 12526, kIdleDisconnected = 12527, kIdleHeld = 12528;
}
