/*
 * Brings the slaves of a group to the master's sample clock and sample rate. The clock terminal is
 * built from `engineName`, so `shareTimebaseAndSyncPulse` must have set it before. The rate is
 * read from the master and written over whatever the slave had, then compared with what the slave
 * made of it.
 */
#include "tBRXMixedBaseSyncStrategy.h"
#include "errorCodes.h"
#include "syncOffers.h"
#include "tError.h"
#include "tTimebaseChooser.h"
#include "terminalNames.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tBRXMixedBaseSyncStrategy);

namespace nKVOVX100 {
// A slave waits for the master's pulse.
void tBRXMixedBaseSyncStrategy::checkMasterMakesSyncPulse(const tDeviceGroup& group, tStatus2& status) {
  constexpr i32 kErrorNoSyncPulse = -201484;
  if (!attributeOf(group.master(), kSyncPulseSource, status))
    tError(kErrorNoSyncPulse)
        .at("source/kvzebx/korrim/sync/tBRXMixedBaseSyncStrategy", 114)
        .value(group.devices[kMaster], kUsageDevice)
        .raise(status);
}

void tBRXMixedBaseSyncStrategy::shareSampleClock(const tDeviceGroup& group, tStatus2& status) {
  const tCIWString clock = getEngineTerminal(group, "SampleClock", status);
  for (iTimingExpert* slave : group.slaves()) {
    // Not refreshed: after a compile only a reserved task could tell it.
    const tCIWString source = readRequestedValue(*slave, kSampleClockSource, status);
    source.checkAllocation(status);
    // A slave for which the user has named another source keeps it.
    if (namesOnboardClock(source)) setAsUser(*slave, kSampleClockSource, clock, status);
  }
}

void tBRXMixedBaseSyncStrategy::shareSampleRate(const tDeviceGroup& group, tStatus2& status) {
  const f64 rate = readValue(group.master(), kSampleRate, status);
  for (u32 i = kMaster + 1; i < group.size(); ++i) {
    iTimingExpert& slave = *group.experts[i];
    auto* own = needAttribute(slave, kSampleRate, status);
    if (!own) return;
    auto* divisor = attributeOf(slave, kSampleTimebaseDivisor, status);
    // Must be worked out before the writes below change both values. With a master at 1000 Hz, a
    // slave already at 1000 without a user's divisor needs no new analysis; one at 800 does.
    const bool isAnalyzed = own->getValue(status) == rate && !isSetByUser(divisor);
    if (isSetByUser(divisor)) ofVerify.writeDefault(*divisor, status);  // it would come before the rate
    setAsUser(slave, kSampleRate, rate, status);
    if (auto* follower = isAnalyzed ? nullptr : objectCast<iRateFollower>(&slave)) follower->analyzeAgain(status);
    // The coerced value shows what the device will really run at.
    if (!isSameRate(own->getCoercedValue(), rate))
      tError(kErrorUnsupportedValue).property(kSampleRate).value(rate, kUsageRequestedValue).value(group.devices[i], kUsageDevice).raise(status);
  }
}
}
