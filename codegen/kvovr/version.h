#pragma once
#include "kvgufu/types.h"

namespace nKVOVR100 {
inline constexpr u32 kCurrentVersion = 0x1160C000;           // 17.6.0f0
inline constexpr u32 kOldestCompatibleVersion = 0x02004000;  // that a caller may ask for

u32 getCurrentVersion(i32& status);
u32 getOldestCompatibleVersion(i32& status);
// Does this build lie in the range that a component works with? `newest` is the high end, `oldest` the low one; the name may be null.
void compareVersion(u32 newest, u32 oldest, i32& status, const char* component);
}
