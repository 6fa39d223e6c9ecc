#pragma once
#include "kvgufu/types.h"

namespace nKVOVX100 {
// Values of counter attributes.
inline constexpr i32 kReadWithStatus = 16063;  // kCounterReadingMode: the module tells which samples are valid
inline constexpr i32 kPulledUp = 16064;        // logic level of an input that nothing drives
inline constexpr i32 kCountUp = 10128, kCountDown = 10124, kCountByTerminal = 10326;
inline constexpr i32 kDecodeX1 = 10090, kDecodeX2 = 10091, kDecodeX4 = 10092, kDecodeTwoPulse = 10313;
inline constexpr i32 kAHighBHigh = 10040, kAHighBLow = 10041, kALowBHigh = 10042, kALowBLow = 10043;  // kZIndexPhase
inline constexpr i32 kRevolutionsPerMinute = 16080, kRadiansPerSecond = 16081, kDegreesPerSecond = 16082;
inline constexpr i32 kMetersPerSecond = 15959, kInchesPerSecond = 15960;
inline constexpr i32 kOneCounterMethod = 10105, kHighFrequencyMethod = 10157, kLargeRangeMethod = 10205;  // of frequency and period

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
inline constexpr i32 kCodeFilterOn = 1, kCodeFilterOff = 2;
inline constexpr i32 kResetByFirstLine = 8, kResetBySampleClock = 17;      // below the lines: the terminal counts
inline constexpr u32 kArmStartByChassis = 9, kArmStartByOtherModule = 10;  // below: the module's own lines

inline constexpr u32 kCounterSampleSize = 8;  // bytes of a channel in a frame, also of a status channel
}
