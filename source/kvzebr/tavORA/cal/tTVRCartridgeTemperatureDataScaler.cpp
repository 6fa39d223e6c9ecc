/*
 * Turns a raw mean into a reading along a straight line, raw * gain + offset, whose two constants
 * come from the module's EEPROM at the first call of scale(). That method makes sure that the
 * product has input constants before readConstants() dereferences them. After a failed read the
 * gain stays 0, so the result is 0 and the next call without an error tries again.
 */
#include "tTVRCartridgeTemperatureDataScaler.h"
#include "constantLimits.h"
#include "numbers.h"
#include "tBRXCartridgeEEPROMRuntimeManager.h"

namespace nKVOVR100 {
using nKVJOK100::tValue;

void tTVRCartridgeTemperatureDataScaler::readConstants(tStatus2& status) {
  const auto [range, format] = findFormat(product, status);  // the sensor is measured in this range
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
  constant.setValue(kConstantKind, kOffset, status);
  eeprom.readValue(constant, offsetCode, status);
  const bool isNegated = product.calibration->inputConstants->isOffsetNegated;
  if (!status.isFatal()) {
    // Both members are set only when the two reads have succeeded, so a gain is never kept without
    // its offset.
    gain = tScaledConstant{gainCode.get(), format->gainExponent}.toF64();
    offset = tScaledConstant{offsetCode.get(), format->offsetExponent, isNegated}.toF64();
  }
  eeprom.closeRuntime(status);
}

f64 tTVRCartridgeTemperatureDataScaler::scale(f64 raw, tStatus2& status) {
  if (status.isFatal() || !product.calibration || !product.calibration->inputConstants) return 0.0;
  if (gain == 0.0) readConstants(status);
  const f64 value = raw * gain + offset;
  return product.calibration->isTemperatureNegated ? -value : value;
}
}
