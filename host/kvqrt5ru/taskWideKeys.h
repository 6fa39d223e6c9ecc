#pragma once
#include <tuple>
#include "kvqrt5x/tShadowedTimingAttributes.h"

namespace nKVQRT5X100 {
using namespace nKVRVTA100;
inline constexpr const char* kComponent = "kvqrt5ru";

// The timing attributes that a task over several devices also has as a whole. Of the others it has one for each device.
// clang-format off
inline constexpr std::tuple kTaskWideKeys{
    kStartTriggerType, kStartTriggerTimescale, kStartTriggerTime, kStartTriggerTerminal, kReferenceTriggerTerminal, kPretriggerSamples,
    kSyncPulseType, kSyncPulseTimescale, kSyncPulseTime, kSyncPulseSource, kSyncPulseTerminal,
    kSyncPulseMinimumDelay, kSyncPulseDelay, kFilterDelay, kExtraSyncDelay,
    kStartTriggerExports, kReferenceTriggerExports, kSampleClockExports, kSampleTimebaseExports, kSyncPulseExports, kTiming5767,
    kSampleClockTimestampEnable, kSampleClockTimestamp, kSampleClockTimestampTimescale,
    kStartTriggerTimestampEnable, kStartTriggerTimestamp, kStartTriggerTimestampTimescale,
    kReferenceTriggerTimestampEnable, kReferenceTriggerTimestamp, kReferenceTriggerTimestampTimescale};
// clang-format on

template <class... K, class tVisit>
void forEachKey(const std::tuple<K...>& keys, const tVisit& visit) {
  std::apply([&](auto... key) { (visit(key), ...); }, keys);
}

template <class K>
auto* findTimingAttribute(nKVVIQ200::iTimingExpert& expert, tAttributeKey<K> key, tStatus2& status) {  // null: it has none
  iAttribute* attribute = status.isFatal() ? nullptr : expert.queryTimingAttributePtr(key, status);
  return attribute ? nKVVIQ200::castToAttribute<typename tAttributeKey<K>::tValue>(attribute, status) : nullptr;
}
template <class K>
auto* findFirst(const tTimingExperts& experts, tAttributeKey<K> key, tStatus2& status) {  // of the first device that has it; null: none
  nKVVIQ200::tAttribute<typename tAttributeKey<K>::tValue>* found = nullptr;
  for (std::size_t i = 0; i < experts.size() && !found; ++i) found = findTimingAttribute(*experts[i], key, status);
  return found;
}
inline bool isSetByUser(const nKVVIQ200::tAttributeBase* attribute) { return attribute && attribute->getState() == nKVVIQ200::kStateUser; }

tTimingExperts listTimingExperts(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status);  // empty on an error; no task: -50004
void refuseAttribute(u32 id, tStatus2& status);                                                // -200452, with the ID
}
