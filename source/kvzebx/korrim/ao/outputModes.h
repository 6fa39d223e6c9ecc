#pragma once
#include "names.h"

// What the output experts of a chassis and of its modules tell each other through the attributes of a channel.
namespace nKVOVX100 {
enum tOutputTimingMode : i32 { kSoftwareTimed, kClocked, kClockedOnDemand };  // kOutputTimingMode

enum tOutputRawFormat : i32 { kRawU8 = 1, kRawI8, kRawU16, kRawI16, kRawU32, kRawI32, kRawF32, kRawF64 };  // kOutputRawFormat
constexpr u32 getRawWidth(i32 format) {                                                                    // bytes; 0: no such format
  constexpr u32 kWidths[] = {0, 1, 1, 2, 2, 4, 4, 4, 8};
  return format >= kRawU8 && format <= kRawF64 ? kWidths[format] : 0;
}

// kOutputIdleBehavior: what a delta-sigma output does without samples. Synchronized modules can only switch off.
inline constexpr i32 kIdleSwitchedOff = 12526, kIdleDisconnected = 12527, kIdleHeld = 12528;

inline constexpr u32 kUpdateSettings = 1;  // the flag of every commit
}
