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

// A value that an analysis pushes into an attribute of its own expert. The next one takes it back first, lest it pass for a wish.
template <class T>
class tOwnChoice {
 public:
  void push(tAttribute<T>& attribute, std::type_identity_t<T> value, tStatus2& status) {
    if constexpr (tHasAllocationFlag<T>) value.checkAllocation(status);
    pushValue(attribute, value, status);
    if (!status.isFatal()) pushed = std::move(value);
  }
  void withdraw(tAttribute<T>& attribute, tStatus2& status) {  // unless somebody has set another since
    if (attribute.getState() == nKVVIQ200::kStateExpert && pushed == attribute.getRequestedValue()) attribute.resetToDefault(status);
    if (!status.isFatal()) pushed.reset();
  }

 private:
  std::optional<T> pushed;
};

constexpr u32 modifiersOf(i32 edge) { return edge == kFalling ? kInvertSignal : kKeepSignal; }  // of a route
}
