#pragma once
#include "attributeAccess.h"
#include "attributeStates.h"
#include "kvqrt5x/tShadowedTimingAttributes.h"

namespace nKVOVX100 {
inline constexpr u32 kMaster = 0;  // every strategy of the family lets the first device of the task lead

struct tDeviceGroup {  // outermost devices of a task, the master first
  u32 size() const { return static_cast<u32>(experts.size()); }
  iTimingExpert& master() const { return *experts[kMaster]; }
  std::span<iTimingExpert* const> slaves() const { return std::span(experts.data(), experts.size()).subspan(1); }

  nKVQRT5X100::tDevices devices;
  nKVQRT5X100::tTimingExperts experts;  // one for each
};

// How strategies look at the timing of a device. An attribute that is needed and missing: -89000.
inline bool isSetByUser(const nKVVIQ200::tAttributeBase* attribute) { return attribute && ::nKVHARLEK_1_0::isSetByUser(*attribute); }
template <class K>
bool hasAttribute(iTimingExpert& timing, tAttributeKey<K> key, tStatus2& status) {  // of this type
  return !status.isFatal() && objectCast<tAttribute<tValueOf<K>>>(queryAttribute(timing, key, status));
}
inline bool keepsTime(iTimingExpert& timing, tStatus2& status) { return hasAttribute(timing, kStartTriggerTime, status); }
template <class K>
tValueOf<K> readRequestedValue(iTimingExpert& timing, tAttributeKey<K> key, tStatus2& status) {
  const auto* attribute = needAttribute(timing, key, status);
  return attribute ? attribute->getRequestedValue() : tValueOf<K>();
}
}
