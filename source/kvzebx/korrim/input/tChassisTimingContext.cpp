#include "tChassisTimingContext.h"

namespace nKVOVX100 {
tCIWString tChassisTimingContext::expand(const tCIWString& terminal, tStatus2& status) const {
  return expandTerminal(*terminals, terminal, chassis->device, status);
}

bool tChassisTimingContext::isSame(const tCIWString& first, const tCIWString& second, tStatus2& status) const {
  checkAllocations(status, first, second);
  if (status.isFatal()) return false;
  return first.empty() || second.empty() ? first == second : terminals->isSameTerminal(first, second, chassis->device, status);
}

tCIWString tChassisTimingContext::getEngineTerminal(const char* signal, tStatus2& status) const {
  const auto* engine = needAttribute(*attributes, kTimingEngineInUse, status);
  tCIWString name = engine ? engineTerminal(engine->getRequestedValue(), signal, status) : tCIWString();
  name.checkAllocation(status);
  return name;
}

void tChassisTimingContext::compileRoute(tRouteSet& routes, u32 number, tRouteEnds ends, tStatus2& status) const {
  if (status.isFatal()) return;
  ends.spansSegments = spansSegments;
  routes.setSegment(segment);
  routes.compile(number, ends, status);
}
}
