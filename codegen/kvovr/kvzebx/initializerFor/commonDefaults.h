#pragma once
#include "tDefault.h"

namespace nKVHARLEK_1_0 {  // what tables of several kinds of experts share
inline constexpr const auto& kEdges = kOneOf<kRising, kFalling>;
inline constexpr const auto& kTimescales = kOneOf<kDeviceTimescale, kHostTimescale>;
template <tAttributeKey<u32> tEnable, tAttributeKey<tJZTimeAbsolute> tTime, tAttributeKey<i32> tTimescale, u32 isEnabled = 0>
inline constexpr tDefault kTimestamp[] = {{tEnable, isEnabled, kOneOf<0u, 1>}, {tTime}, {tTimescale, kHostTimescale, kTimescales}};
}
