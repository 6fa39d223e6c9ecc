#include "tTVRQ632Enums.h"
#include <algorithm>
#include "numbers.h"

namespace nKVOVP100 {
struct tMode {
  i32 usage;
  f64 low, high;
  i32 detail, code;  // detail: wires of resistances, configuration of bridges; 0: any
};
constexpr tMode kModes[] = {{kVoltage, -60, 60, 0, 0},
                            {kVoltage, -15, 15, 0, 1},
                            {kVoltage, -4, 4, 0, 2},
                            {kVoltage, -1, 1, 0, 3},
                            {kVoltage, -0.125, 0.125, 0, 4},
                            {kCurrent, -0.025, 0.025, 0, 5},
                            {kResistance, 0, 10500, 4, 6},
                            {kResistance, 0, 1050, 4, 7},
                            {kResistance, 0, 10500, 2, 8},
                            {kResistance, 0, 1050, 2, 9},
                            {kThermocouple, -0.125, 0.125, 0, 10},
                            {kRTD, 0, 5050, 4, 11},
                            {kRTD, 0, 505, 4, 12},
                            {kRTD, 0, 5050, 3, 13},
                            {kRTD, 0, 505, 3, 14},
                            {kBridge, 0, 390, kQuarterBridge, 15},
                            {kBridge, 0, 150, kQuarterBridge, 16},
                            {kBridge, -0.5, 0.5, kHalfBridge, 17},
                            {kBridge, -0.0625, 0.0625, kFullBridge, 19},
                            {kBridge, -0.0078125, 0.0078125, kFullBridge, 20}};

i32 tTVRQ632Enums::getModeCode(i32 usage, f64 low, f64 high, i32 wires, i32 bridge, tStatus2& status) {
  if (status.isFatal()) return -1;
  constexpr i32 kBridgeUsages[] = {kStrainGage, kVoltageWithExcitation, kForceBridge, kPressureBridge, kTorqueBridge, kBridge};
  const bool isBridge = std::ranges::find(kBridgeUsages, usage) != std::end(kBridgeUsages);
  for (const tMode& mode : kModes)
    if (mode.usage == (isBridge ? kBridge : usage) && (mode.detail == 0 || mode.detail == (isBridge ? bridge : wires)) &&
        low == tTolerantF64{mode.low, kEqualityTolerance} && high == tTolerantF64{mode.high, kEqualityTolerance})
      return mode.code;
  status.setCode(kStatusUnexpected, "kvovru");
  return -1;
}

i32 tTVRQ632Enums::getConversionRateCode(f64 rate) {
  constexpr f64 kRates[] = {4000, 2000, 1000, 512, 256, 100, 50, 60};
  const auto found = std::ranges::find(kRates, rate);
  return found == std::end(kRates) ? 0 : static_cast<i32>(found - kRates) + 1;
}
}
