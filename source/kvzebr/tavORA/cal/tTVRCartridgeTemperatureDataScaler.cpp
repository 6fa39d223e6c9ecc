#include "tTVRCartridgeTemperatureDataScaler.h"
#include "numbers.h"
#include "tBRXCartridgeEEPROMRuntimeManager.h"

namespace nKVOVR100 {
using nKVJOK100::tValue, nKVOVRLP100::tCalRanges;

struct tTVRCartridgeTemperatureDataScaler::tRange {
  const tScaledDecimalRange* range = nullptr;
  const tCalRanges::tEntry<tCalRanges::tFormat>* format = nullptr;
};

// The range in which the sensor is measured: for voltage, else the last that the module has for current, bridges or resistance.
tTVRCartridgeTemperatureDataScaler::tRange tTVRCartridgeTemperatureDataScaler::findTemperatureRange(tStatus2& status) const {
  const tFrontEndRecord* frontEnd = product.analogInput ? product.analogInput->frontEnd : nullptr;
  if (!frontEnd) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  tInputLimits limits = frontEnd->voltage;
  u16 quantity = kVoltageQuantity;
  const auto replace = [&](const tInputLimits* other, u16 otherQuantity) {
    if (!other) return;
    limits = *other;
    quantity = otherQuantity;
  };
  if (!limits.range) {
    replace(frontEnd->current, kCurrentQuantity);
    replace(frontEnd->bridge, kRatioQuantity);
    replace(frontEnd->resistance, kResistanceQuantity);
  }
  const tCalRanges* ranges = product.calibration->ranges;
  const auto* format = limits.range ? tCalRanges::findRange(ranges, *limits.range, status) : nullptr;
  if (!format) format = tCalRanges::selectRange(ranges, limits.minimum, limits.maximum, quantity, status);
  if (!format) status.setCode(kStatusUnexpected, "kvovru");
  return {limits.range, format};
}

void tTVRCartridgeTemperatureDataScaler::readConstants(tStatus2& status) {
  const auto [range, format] = findTemperatureRange(status);
  if (status.isFatal()) return;
  tCalibrationContext constant;
  constant.setValue(kInputRangeHigh, range ? range->maximum.toF64() : 0.0, status);
  constant.setValue(kInputRangeLow, range ? range->minimum.toF64() : 0.0, status);

  tBRXCartridgeEEPROMRuntimeManager eeprom;
  eeprom.bindDriverProxy(proxy.get(), status);
  eeprom.openRuntime(status);
  tValue<u32> gainCode;
  tValue<i32> offsetCode;
  constant.setValue(kConstantKind, kGain, status);
  eeprom.readValue(constant, gainCode, status);
  if (!status.isFatal()) gain = tScaledConstant{gainCode.get(), format->value.gainExponent}.toF64();
  constant.setValue(kConstantKind, kOffset, status);
  eeprom.readValue(constant, offsetCode, status);
  const bool isNegated = product.calibration->inputConstants->isOffsetNegated;
  if (!status.isFatal()) offset = tScaledConstant{offsetCode.get(), format->value.offsetExponent, isNegated}.toF64();
  eeprom.closeRuntime(status);
}

f64 tTVRCartridgeTemperatureDataScaler::scale(f64 raw, tStatus2& status) {
  if (status.isFatal() || !product.calibration || !product.calibration->inputConstants) return 0.0;
  if (gain == 0.0) readConstants(status);
  const f64 value = raw * gain + offset;
  return product.calibration->isTemperatureNegated ? -value : value;
}
}
