#pragma once
#include <algorithm>
#include "names.h"

namespace nKVOVR100 {
// The points that a calibrator has taken in one range. Its post-processor adds them, and the constants are computed from them.
class tCalibrationData {
 public:
  struct tPoints {  // of one channel, in the order in which they were taken
    tVector<f64> measured, references;
  };

  void reset(u32 channelCount, u32 newPointsPerChannel, tStatus2& status);
  void addMeasurement(u32 channel, f64 measured, tStatus2& status);  // no such channel: -50150
  void addPoint(u32 channel, f64 measured, f64 reference, tStatus2& status);
  void validate(tStatus2& status) const;  // each channel has all of its points, or none

  bool isComplete() const {  // does each channel have all of its points?
    return std::ranges::all_of(channels, [&](const tPoints& points) { return points.measured.size() == pointsPerChannel; });
  }
  bool hasPoints(u32 channel) const { return channel < channels.size() && !channels[channel].measured.empty(); }
  template <class tVisit>
  void forEachCalibratedChannel(const tVisit& visit, const tStatus2& status) const {  // `visit(index, points)`, up to the first error
    for (u32 channel = 0; channel < channels.size() && !status.isFatal(); ++channel)
      if (hasPoints(channel)) visit(channel, channels[channel]);
  }

 private:
  tVector<tPoints> channels;
  u32 pointsPerChannel = 0;
};
}
