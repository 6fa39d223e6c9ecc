#pragma once
#include "names.h"

namespace nKVHARLEK_1_0 {
struct tTriggerTraits {           // what one kind of trigger is called
  tAttributeKey<i32> type, edge;  // of the pause trigger its level
  tAttributeKey<tCIWString> source, terminal;
  tAttributeKey<tVector<tCIWString>> exports;
  tFilterKeys filter;
  const char *signal, *idleTerminal;  // idle: routed to the signal when there is no trigger
};
inline constexpr tTriggerTraits kStartTraits{kStartTriggerType,    kStartTriggerEdge,   kStartTriggerSource, kStartTriggerTerminal,
                                             kStartTriggerExports, kStartTriggerFilter, "StartTrigger",      "Software"};
inline constexpr tTriggerTraits kReferenceTraits{
    kReferenceTriggerType,    kReferenceTriggerEdge,   kReferenceTriggerSource, kReferenceTriggerTerminal,
    kReferenceTriggerExports, kReferenceTriggerFilter, "ReferenceTrigger",      "Software"};
inline constexpr tTriggerTraits kPauseTraits{kPauseTriggerType,    {kPauseTriggerLevel}, kPauseTriggerSource, kPauseTriggerTerminal,
                                             kPauseTriggerExports, kPauseTriggerFilter,  "PauseTrigger",      "High"};
}
