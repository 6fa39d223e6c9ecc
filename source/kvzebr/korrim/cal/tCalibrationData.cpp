/*
 * Keeps measured and reference values per channel and checks that they form complete sets. `reset`
 * sets the number of channels and the expected points before values are added, and `validate` is
 * meant for the end, when the points are in.
 */
#include "tCalibrationData.h"
#include "lists.h"
#include "tError.h"

namespace nKVOVR100 {

void tCalibrationData::reset(u32 channelCount, u32 newPointsPerChannel, tStatus2& status) {
  if (status.isFatal()) return;
  pointsPerChannel = newPointsPerChannel;
  // A new vector is assigned rather than the old one resized, so that no points of an earlier run
  // remain.
  channels = tVector<tPoints>(channelCount);
  channels.checkAllocation(status);
}

void tCalibrationData::addMeasurement(u32 channel, f64 measured, tStatus2& status) {
  if (channel >= channels.size()) status.setCode(kStatusUnexpected, "kvovru");
  if (!status.isFatal()) append(channels[channel].measured, measured, status);
}

void tCalibrationData::addPoint(u32 channel, f64 measured, f64 reference, tStatus2& status) {
  addMeasurement(channel, measured, status);
  if (status.isFatal()) return;
  append(channels[channel].references, reference, status);
  if (status.isFatal()) channels[channel].measured.pop_back();  // half a point is none
}

void tCalibrationData::validate(tStatus2& status) const {
  constexpr i32 kErrorReferenceMissing = -201485, kErrorWrongPointCount = -201368;
  // Channels without measurements are not visited. With 4 points expected, 3 measurements and 2
  // references give the missing reference error, while 3 of each give the wrong count.
  const auto check = [&](u32, const tPoints& points) {
    const u32 count = static_cast<u32>(points.measured.size());
    if (count != points.references.size())
      status.setCode(kErrorReferenceMissing, "kvovru");
    else if (count != pointsPerChannel)
      tError(kErrorWrongPointCount).value(count, kUsagePointCount).value(pointsPerChannel, kUsagePointsPerChannel).raise(status);
  };
  forEachCalibratedChannel(check, status);
}
}
