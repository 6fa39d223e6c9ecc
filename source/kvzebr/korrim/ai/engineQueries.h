#pragma once
#include "tControlTarget.h"
#include "terminalNames.h"

namespace nKVOVR100 {
inline constexpr std::u16string_view kEngineNumbers[] = {u"0", u"1", u"2", u"3", u"4"};

struct tEngineQuery {  // asks a supervisor which of the device's engines it uses
  u32 code;
  std::span<const std::u16string_view> names;  // in terminals, by the answer
};
inline constexpr tEngineQuery kTimingEngineQuery{440, std::span(kTimingEngineNames).first(3)},
    kSyncPulseQuery{450, std::span(kEngineNumbers).first(2)}, kTimestampQuery{1000, kEngineNumbers}, kTimeTriggerQuery{1100, kEngineNumbers};

u16 askEngine(nKVWAJ100::iPrimitiveSupervisor* supervisor, const tEngineQuery& query, tStatus2& status);  // null, or no answer: -50150
std::u16string_view nameEngine(const tEngineQuery& query, u16 engine, tStatus2& status);                  // unknown: "?" and -50150
}
