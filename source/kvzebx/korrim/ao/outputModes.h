#pragma once
#include "rawFormats.h"

// What the output experts of a chassis and of its modules tell each other through the attributes of a channel.
namespace nKVOVX100 {
enum tOutputTimingMode : i32 { kSoftwareTimed, kClocked, kClockedOnDemand };  // kOutputTimingMode
}
