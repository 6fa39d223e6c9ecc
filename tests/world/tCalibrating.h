/*
 * Drives calibrators with contexts that are built in one expression, and reads back the points
 * they answer. A test keeps the adjustable bank alive, describes a point in a context and hands
 * that to the calibrator; errors come back in the caller's status or as a plain code.
 */
#pragma once
#include "kvwez/calibrationData.h"
#include "kvwez/tCalibrationContext.h"
#include "testProducts.h"

namespace nHostTest {
using nKVJOK100::iValue, nKVJOK100::tValue, nKVJOK100::tValuePtr, nKVWEZ110::tCalibrationContext;

struct tAdjustableBank : tProductVariant {  // stands for the OV-P4420 bank while it exists
  tAdjustableBank() : tProductVariant(0x7940, 0x7940) {
    calibration.manager = "nKVOVR100::tP4420CalibrationManager";
    calibration.calibrator = "nKVOVR100::tP4420Calibrator";
    calibration.canAdjust = calibration.hasExternalCalibration = true;
  }
  // Made after the base, whose product and defaults it takes, and unlisted before the base goes.
  const tAddedProduct added{product, defaults};
};

struct tContext : tCalibrationContext {  // tContext().with(key, value).with(...)
  template <class K>
  tContext with(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) const {
    // Works on a copy, so one context can be the start of several.
    tContext more = *this;
    i32 status = 0;
    more.setValue(key, value, status);
    return more;
  }
};
inline tContext makePoint(const tCIWString& channels, f64 reference, i32 kind = kAdjustPoint, u32 identifier = 27) {
  return tContext()
      .with(kCalibrationIdentifier, identifier)
      .with(kAcquisitionKind, kind)
      .with(kPhysicalChannel, channels)
      .with(kReferenceValue, reference);
}
inline std::vector<f64> askPoints(tObject* calibrator, const tCalibrationContext& context, tStatus2& status) {
  tValuePtr points;
  objectCast<nKVWEZ110::iCalibrationDataPointStrategy>(calibrator)->getDataPoints(context, points, status);
  // Without an answer there is no value to convert, so the list is empty.
  if (points.isEmpty()) return {};
  const tVector<f64> list = tValue<tVector<f64>>(*points.get(), status).get();
  return {list.begin(), list.end()};
}
template <class tCall>
i32 codeOfCall(const tCall& call) {  // with a clean status
  tStatus2 status;
  call(status);
  return status;
}
}
