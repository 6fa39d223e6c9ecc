#pragma once
#include "kvgufu/types.h"

// How fast the banks can sample, for the product table and for the range that a user's rate must keep.
namespace nKVHARLEK_1_0 {
// The delta-sigma banks: OV-P4410 and OV-P4450
inline constexpr f64 kFastDeltaSigmaTimebase = 13.1072e6;  // Hz; a task may choose it in place of 12.8 MHz
inline constexpr u32 kLeastDeltaSigmaDivisor = 128;
inline constexpr f64 kHighestDeltaSigmaRate = kFastDeltaSigmaTimebase / kLeastDeltaSigmaDivisor;

inline constexpr u32 kLeastP4420Divisor = 781;
inline constexpr f64 kHighestP4420Rate = 80e6 / kLeastP4420Divisor;
}
