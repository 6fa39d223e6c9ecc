#include "tSupStateTracker.h"

namespace nKVYOSK100 {
using namespace nKVWAJ100;

constexpr u32 kFlaggedCodes[] = {kControlCommit, kControlPreStart, kControlStart, kControlStop, kControlPostStop, kControlUncommit};  // by tBit
enum tState : i32 { kInitialized = 10, kConnected = 20, kPrepared = 30, kReserved = 40, kCommitted = 50, kPreStarted = 60, kStarted = 70 };

u32 tSupStateTracker::takesPartIn(i32 code) {
  for (u32 bit = 0; bit < std::size(kFlaggedCodes); ++bit)
    if (kFlaggedCodes[bit] == static_cast<u32>(code)) return flags >> bit & 1;
  return 0;
}

void tSupStateTracker::setTakesPartIn(u32 code, tStatus2& status) {
  for (u32 bit = 0; bit < std::size(kFlaggedCodes); ++bit)
    if (kFlaggedCodes[bit] == code) setFlag(bit, 1, status);
}

void tSupStateTracker::endControlOperation(i32 code, tStatus2& status) {
  struct tStep {
    i32 code, state;
  };
  constexpr tStep kUp[] = {{kPhaseInitialize, kInitialized}, {kPhaseConnect, kConnected},     {kPhasePrepare, kPrepared}, {kPhaseReserve, kReserved},
                           {kControlCommit, kCommitted},     {kControlPreStart, kPreStarted}, {kControlStart, kStarted}};
  const i32 beforePreStart = takesPartInCommit() || takesPartInUncommit() ? kCommitted : kReserved;
  const i32 beforeStart = takesPartInPreStart() || takesPartInPostStop() ? kPreStarted : beforePreStart;
  const tStep down[] = {{kControlStop, beforeStart},
                        {kControlPostStop, beforePreStart},
                        {kControlUncommit, kReserved},
                        {kPhaseUnreserve, kPrepared},
                        {kPhaseUnprepare, kConnected},
                        {kPhaseDisconnect, kInitialized},
                        {kPhaseAbort, std::min<i32>(state, kReserved)}};
  for (const tStep& step : kUp)
    if (step.code == code && !status.isFatal()) state = step.state;
  for (const tStep& step : down)  // whatever the status holds
    if (step.code == code) state = step.state;
}

void unwindSupervisorControlOperations(iStateTracker& tracker, iPrimitiveSupervisor& supervisor, tStatus2& status) {
  const i32 state = tracker.getState();  // the supervisor's operations change it
  if (state != kStarted && state != kPreStarted && state != kCommitted) return;
  constexpr struct {
    i32 lowestState;
    u32 code;
  } kSteps[] = {{kStarted, kControlStop}, {kPreStarted, kControlPostStop}, {kCommitted, kControlUncommit}};
  for (const auto& step : kSteps) {
    if (state < step.lowestState || !tracker.takesPartIn(step.code)) continue;
    nKVJOXT100::tLocalStatus own(status);
    supervisor.control(step.code, nullptr, nullptr, own);
  }
}
}
