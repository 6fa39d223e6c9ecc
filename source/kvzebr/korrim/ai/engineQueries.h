#pragma once
#include "runtimeNames.h"
#include "tControlTarget.h"

namespace nKVOVR100 {
inline constexpr const char16_t* kTimingEngineNames[] = {timingEngineName(0), timingEngineName(1), timingEngineName(2)};
inline constexpr const char16_t* kEngineNumbers[] = {u"0", u"1", u"2", u"3", u"4"};

struct tEngineQuery {  // asks a supervisor which of the device's engines it uses
  u32 code;
  std::span<const char16_t* const> names;  // in terminals, by the answer
};
inline constexpr tEngineQuery kTimingEngineQuery{440, kTimingEngineNames}, kSyncPulseQuery{450, std::span(kEngineNumbers).first(2)},
    kTimestampQuery{1000, kEngineNumbers}, kTimeTriggerQuery{1100, kEngineNumbers};

u16 askEngine(nKVWAJ100::iPrimitiveSupervisor* supervisor, const tEngineQuery& query, tStatus2& status);  // null, or no answer: -50150
const char16_t* nameEngine(const tEngineQuery& query, u16 engine, tStatus2& status);                      // unknown: "?" and -50150
}
