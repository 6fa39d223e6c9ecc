#pragma once
#include "rawFormats.h"

namespace nKVOVX100 {
// Codes of a module's counter records.
enum tCounterModeCode : i32 {
  kModeCountEdges = 0,
  kModePosition = 1,
  kModeTwoPulsePosition = 2,
  kModePulseWidth = 3,
  kModeFrequency = 4,
  kModePeriod = 5,
  kModeDutyCycle = 7,
  kModeVelocity = 9,
  kModeTwoPulseVelocity = 10
};
inline constexpr i32 kCodeDifferential = 1, kCodeSingleEnded = 2;  // terminal configurations
inline constexpr i32 kCodeFloating = 1, kCodePulledUp = 2;         // logic levels
inline constexpr i32 kCodeX1 = 0, kCodeX2 = 1, kCodeX4 = 2;        // decodings
inline constexpr i32 kCodeFilterOn = 1, kCodeFilterOff = 2;
inline constexpr i32 kResetByFirstLine = 8, kResetBySampleClock = 17;      // below the lines: the terminal counts
inline constexpr u32 kArmStartByChassis = 9, kArmStartByOtherModule = 10;  // below: the module's own lines

inline constexpr u32 kCounterSampleSize = getRawWidth(kRawU64);  // bytes of a channel in a frame, also of a status channel
}
