#pragma once
#include "kvwaj/identifiers.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVQRT5R100 {
inline constexpr char kCounterSupervisor[] = "nKVQRT5R100::tCounterSupervisor";

// One counter of a timing engine. The kernel side only counts and sends pulses, over the cables that tests have laid.
class tCounterSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  void checkAllocation(i32& status) const { checkAllocations(status, identifier, terminal); }
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  nKVWAJ100::tGeneralIdentifier identifier;  // device, "Counter", its number
  tWString terminal;                         // that it counts or drives
  u32 pulseCount = 0;                        // that an output sends at its start
  u32 streamID = kAllOnes;                   // of an input: the counter whose frames carry its count; all ones: an output
  u32 frameOffset = 0;                       // bytes
  u32 initialCount = 0, countsDown = 0;      // of an input
};
}
