#pragma once
#include "attributeAccess.h"
#include "attributeStates.h"
#include "kvqrt5x/tShadowedTimingAttributes.h"
#include "kvqyai/genericAttributes.h"

namespace nKVOVX100 {
inline constexpr u32 kMaster = 0;  // every strategy of the family lets the first device of the task lead

struct tDeviceGroup {  // outermost devices of a task, the master first
  u32 size() const { return static_cast<u32>(experts.size()); }
  iTimingExpert& master() const { return *experts[kMaster]; }
  std::span<iTimingExpert* const> slaves() const { return std::span(experts.data(), experts.size()).subspan(1); }

  nKVQRT5X100::tDevices devices;
  nKVQRT5X100::tTimingExperts experts;  // one for each
};

// How strategies look at the timing of a device, and write it. An attribute that is needed and missing: -89000.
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
template <class K>
void setAsExpert(iTimingExpert& timing, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {
  if (auto* attribute = needAttribute(timing, key, status)) pushValue(*attribute, value, status);
}
template <class K>
void setAsUser(iTimingExpert& timing, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {  // binds the device
  if (auto* attribute = needAttribute(timing, key, status)) nKVQYAI100::setUserValue(attribute, value, status);
}
}
