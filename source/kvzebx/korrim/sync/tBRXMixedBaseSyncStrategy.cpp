#include "tBRXMixedBaseSyncStrategy.h"
#include "tError.h"
#include "terminalNames.h"

KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tBRXMixedBaseSyncStrategy);

namespace nKVOVX100 {
void tBRXMixedBaseSyncStrategy::checkSyncPulseIsTaken(const tDeviceGroup& group, tStatus2& status) {
  constexpr i32 kErrorNoDeltaSigmaDevice = -201484;
  if (std::ranges::none_of(group.experts, [&](iTimingExpert* timing) { return attributeOf(*timing, kSyncPulseSource, status) != nullptr; }))
    tError(kErrorNoDeltaSigmaDevice).at("source/kvzebx/korrim/sync/tBRXMixedBaseSyncStrategy", 114).raise(status);
}

void tBRXMixedBaseSyncStrategy::shareSampleClock(const tDeviceGroup& group, tStatus2& status) {
  const tCIWString clock = getEngineTerminal(group, "SampleClock", status);
  for (iTimingExpert* slave : group.slaves()) {
    // Not refreshed: after a compile only a reserved task could tell it.
    const tCIWString source = readRequestedValue(*slave, kSampleClockSource, status);
    source.checkAllocation(status);
    if (namesOnboardClock(source)) setAsUser(*slave, kSampleClockSource, clock, status);
  }
}

void tBRXMixedBaseSyncStrategy::shareSampleRate(const tDeviceGroup& group, tStatus2& status) {
  const f64 rate = readValue(group.master(), kSampleRate, status);
  for (iTimingExpert* slave : group.slaves()) setAsUser(*slave, kSampleRate, rate, status);
}
}
