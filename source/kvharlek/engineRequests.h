#pragma once
#include "kvgufu/types.h"

namespace nKVHARLEK_1_0 {
// Requests to the supervisors of a chassis's timing hardware that both experts and the library's own supervisors send.
enum tEngineRequest : u32 {
  kWhichTimingEngine = 440,  // these four answer with the number, u16, of the engine that the supervisor took
  kWhichSyncPulse = 450,
  kWhichTimestamp = 1000,
  kWhichTimeTrigger = 1100,
  kControlBeforeTiming = 4106  // to the subsystem of analog input, before the pre-start of its timing
};
}
