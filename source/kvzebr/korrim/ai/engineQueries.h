#pragma once
#include "engineRequests.h"
#include "tControlTarget.h"
#include "terminalNames.h"

namespace nKVOVR100 {
inline constexpr std::u16string_view kEngineNumbers[] = {u"0", u"1", u"2", u"3", u"4"};

struct tEngineQuery {  // asks a supervisor which of the device's engines it uses
  u32 code;
  std::span<const std::u16string_view> names;  // in terminals, by the answer
};
inline constexpr tEngineQuery kTimingEngineQuery{kWhichTimingEngine, std::span(kTimingEngineNames).first(3)},
    kSyncPulseQuery{kWhichSyncPulse, std::span(kEngineNumbers).first(2)}, kTimestampQuery{kWhichTimestamp, kEngineNumbers},
    kTimeTriggerQuery{kWhichTimeTrigger, kEngineNumbers};

u16 askEngine(nKVWAJ100::iPrimitiveSupervisor* supervisor, const tEngineQuery& query, tStatus2& status);  // null, or no answer: -50150
std::u16string_view nameEngine(const tEngineQuery& query, u16 engine, tStatus2& status);                  // unknown: "?" and -50150
}
