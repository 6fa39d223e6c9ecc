#pragma once
#include "attributeAccess.h"
#include "attributeStates.h"
#include "chassisTriggers.h"
#include "slotTerminals.h"

namespace nKVOVX100 {
// What the parts of a chassis's input timing share. The timing expert fills it, and keeps the segment up to date.
struct tChassisTimingContext : tChassisTriggerContext {
  tCIWString expand(const tCIWString& terminal, tStatus2& status) const;                      // its full name; without a device: of the chassis
  bool isSame(const tCIWString& first, const tCIWString& second, tStatus2& status) const;     // the empty name is only the same as itself
  tCIWString getEngineTerminal(const char* signal, tStatus2& status) const;                   // of the engine in use, such as "?/SampleClock"
  void compileRoute(tRouteSet& routes, u32 number, tRouteEnds ends, tStatus2& status) const;  // in the task's segments

  u32 segment = 0;
  bool spansSegments = false;
};
}
