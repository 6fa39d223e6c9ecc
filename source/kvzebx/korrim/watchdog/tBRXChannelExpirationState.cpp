/*
 * Sorts the expiration attributes by kind of output and hands out the one that fits the role asked
 * for; until the user sets something, a state means no change.
 */
#include "tBRXChannelExpirationState.h"

namespace nKVOVX100 {
namespace {
// Indexed by `tKind`, so the order must follow the enum.
constexpr u32 kStateIDs[] = {kWatchdogOutputType, kWatchdogLineState, kWatchdogCounterState};  // by kind
}

auto tBRXChannelExpirationState::kindOf(u32 attributeID) -> std::optional<tKind> {
  for (const tKind one : {kOutput, kLine, kCounter})
    if (attributeID == kStateIDs[one]) return one;
  return attributeID == kWatchdogOutputValue ? std::optional(kOutput) : std::nullopt;
}

tBRXChannelExpirationState::tBRXChannelExpirationState(tKind kind, nKVVIQ200::iAttributeOwner* owner, tStatus2& status)
    : kind(kind), state(kStateIDs[kind]) {
  state.setOwner(owner);
  value.setOwner(owner);
  state.setAllValues(kNoChange, status);
  value.setAllValues(0.0, status);
}

iAttribute* tBRXChannelExpirationState::getAttribute(u32 id) {
  // Lines and counters have no type; asked for kWatchdogOutputValue, they give their `state`.
  if (id == kWatchdogOutputType) return kind == kOutput ? &state : nullptr;
  if (!kindOf(id)) return nullptr;
  return kind == kOutput ? static_cast<iAttribute*>(&value) : &state;
}
}
