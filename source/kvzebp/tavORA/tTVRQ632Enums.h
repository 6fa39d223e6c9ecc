#pragma once
#include "names.h"

namespace nKVOVP100 {
struct tTVRQ632Enums {  // codes of a module that measures everything
  // By kInputUsage, the input range, and what matters to the usage: kResistanceConfiguration, kBridgeConfiguration. None: -1 and -50150.
  static i32 getModeCode(i32 usage, f64 low, f64 high, i32 wires, i32 bridge, tStatus2& status);
  static i32 getConversionRateCode(f64 rate);  // 0: another rate
};
}
