#pragma once
#include "tBRXBaseSyncStrategy.h"

namespace nKVOVX100 {
// Adds what delta-sigma converters need. They take no sample clock: they run from one timebase, and a sync pulse resets their filters.
class tBRX_DSABaseSyncStrategy : public tBRXBaseSyncStrategy {
 protected:
  static constexpr f64 kSharedTimebaseRate = 12.8e6;  // Hz

  void shareTimebaseAndSyncPulse(const tSignalRules& rules, const tDeviceGroup& group, tStatus2& status);
  // Has the user named a sync pulse that a device doesn't make itself?
  bool isSyncPulseNamed(const tDeviceGroup& group, tStatus2& status);
  void forgetOpenPulseSources(const tDeviceGroup& group, tStatus2& status);  // those that say no more than the default
  // At compile, when each device knows its own delays.
  void alignSyncPulseDelays(const tDeviceGroup& group, tStatus2& status);
  void alignFilterDelays(const tDeviceGroup& group, tStatus2& status);

 private:
  void shareTimebase(const tDeviceGroup& group, tStatus2& status);
  enum class tPulse { kOpen, kAnyLine, kSecondLine, kOutside };  // where the user lets a device take it from; the lines are the master's
  tPulse findWantedPulse(const tDeviceGroup& group, u32 device, tStatus2& status);
  void shareSyncPulse(const tDeviceGroup& group, tStatus2& status);
};
}
