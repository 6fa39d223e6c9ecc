#include "tSupStateTracker.h"

namespace nKVYOSK100 {
using namespace nKVWAJ100;

constexpr u32 kFlaggedCodes[] = {kControlCommit, kControlPreStart, kControlStart, kControlStop, kControlPostStop, kControlUncommit};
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
  const auto reach = [&](i32 next) {
    if (!status.isFatal()) state = next;
  };
  const i32 beforePreStart = takesPartInCommit() || takesPartInUncommit() ? kCommitted : kReserved;
  switch (code) {
    case kPhaseInitialize:
      return reach(kInitialized);
    case kPhaseConnect:
      return reach(kConnected);
    case kPhasePrepare:
      return reach(kPrepared);
    case kPhaseReserve:
      return reach(kReserved);
    case kControlCommit:
      return reach(kCommitted);
    case kControlPreStart:
      return reach(kPreStarted);
    case kControlStart:
      return reach(kStarted);
    // Down it goes whatever the status holds.
    case kControlStop:
      state = takesPartInPreStart() || takesPartInPostStop() ? kPreStarted : beforePreStart;
      break;
    case kControlPostStop:
      state = beforePreStart;
      break;
    case kControlUncommit:
      state = kReserved;
      break;
    case kPhaseUnreserve:
      state = kPrepared;
      break;
    case kPhaseUnprepare:
      state = kConnected;
      break;
    case kPhaseDisconnect:
      state = kInitialized;
      break;
    case kPhaseAbort:
      state = std::min<i32>(state, kReserved);
      break;
  }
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
