#include "syncOffers.h"

#include <algorithm>

namespace nKVOVX100 {
bool needsCommonTime(u32 attributeID) {
  constexpr u32 kIDs[] = {kStartTriggerTimescale,
                          kStartTriggerTime,
                          kArmStartTime,
                          kArmStartTimestamp,
                          kSyncPulseTime,
                          kSyncPulseTimescale,
                          kSampleClockTimestampEnable,
                          kSampleClockTimestamp,
                          kSampleClockTimestampTimescale,
                          kStartTriggerTimestampEnable,
                          kStartTriggerTimestamp,
                          kStartTriggerTimestampTimescale,
                          kReferenceTriggerTimestampEnable,
                          kReferenceTriggerTimestamp,
                          kReferenceTriggerTimestampTimescale};
  return std::ranges::count(kIDs, attributeID) != 0;
}

void offerStrategies(std::span<const tStrategyOffer> offers, tModuleMix modules, bool keepsTime, nKVVIQ200::iItemAdder<tNString>& classNames,
                     tStatus2& status) {
  for (const tStrategyOffer& offer : offers) {
    if ((offer.modules != tModuleMix::kAny && offer.modules != modules) || (offer.needsTime && !keepsTime)) continue;
    const tNString name = offer.className;
    name.checkAllocation(status);
    if (!status.isFatal()) classNames.add(name, status);
  }
}
}
