#pragma once
#include "kvgufu/types.h"

namespace nKVOVR100::nP4420 {  // what the calibrator and the calibration manager of the OV-P4420 bank agree on
inline constexpr u32 kInputCount = 8, kColdJunctionCount = 2;
inline constexpr u32 kNominalGain = 0x555555, kNominalOffset = 0x800000;  // for a slope of 1 and an intercept of 0
}
