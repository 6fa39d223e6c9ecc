#pragma once
#include "tBRX_DSABaseSyncStrategy.h"

namespace nKVOVX100 {
// Adds what a task needs that has other converters beside delta-sigma ones. With that it has all the steps, and the strategies by
// signals and by time take those that their converters call for.
class tBRXMixedBaseSyncStrategy : public tBRX_DSABaseSyncStrategy {
 protected:
  void checkMasterMakesSyncPulse(const tDeviceGroup& group, tStatus2& status);  // -201484
  void shareSampleClock(const tDeviceGroup& group, tStatus2& status);           // after `shareTimebaseAndSyncPulse`
  // At compile, when the master has coerced its own. One that can't run at it is refused.
  void shareSampleRate(const tDeviceGroup& group, tStatus2& status);
};
}
