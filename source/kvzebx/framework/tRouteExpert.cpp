/*
 * Keeps the ends of one route and hands them to a route set for compiling. Setting source and
 * destination only stores names; nothing is routed before `compile`. The input variant ties the
 * source to an attribute and adapts the destinations to fast timebases, while the output variant
 * takes its destinations from an attribute. `initialize` must run first, since resolving names
 * needs the device and the terminal utilities.
 */
#include "tRouteExpert.h"
#include "lists.h"
#include "tTimebaseChooser.h"

namespace nKVHARLEK_1_0 {
void tRouteExpert::initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, tStatus2& status) {
  if (status.isFatal()) return;
  device = &chassis;
  terminals = &newTerminals;
  routes.initialize(task, chassis, status);
}

void tRouteExpert::compile(u32 modifiers, const char* groupName, tStatus2& status) {
  ends.modifiers = modifiers;
  ends.groupName = groupName;
  // This expert uses number 0 throughout, so compiling again reuses the same entry of the set, and
  // `release` finds it.
  routes.compile(0, ends, status);
}

void tRouteExpert::routeAndCompile(const tCIWString& source, const tCIWString& destination, u32 modifiers, tStatus2& status) {
  setSource(source);
  setDestination(destination);
  // A virtual call: on an input route this also chooses the fast twin of the destination.
  compile(modifiers, kNoPassthroughGroup, status);
}

tCIWString tRouteExpert::getDestinationTerminal(tStatus2& status) const {
  return ends.destinations.empty() ? tCIWString() : getFullName(ends.destinations.front(), status);
}
tCIWString tRouteExpert::getFullName(const tCIWString& terminal, tStatus2& status) const {
  if (status.isFatal()) return {};
  return fullTerminal(*terminals, *device, segment, terminal, status);
}

tInputRouteExpert::tInputRouteExpert(tAttributeKey<tCIWString> sourceKey, bool allowsOnboardClockAlias)
    : source(sourceKey), allowsOnboardClockAlias(allowsOnboardClockAlias) {
  ends.sourceAttribute = static_cast<i32>(sourceKey.id);
}

void tInputRouteExpert::initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals,
                                   tZEBAttributeMap& attributes, tStatus2& status) {
  tRouteExpert::initialize(task, chassis, newTerminals, status);
  attributes.add(std::tie(source), status);
}

void tInputRouteExpert::compile(u32 modifiers, const char* groupName, tStatus2& status) {
  if (status.isFatal()) return;
  // A failed look-up does not stop the compile; only a lack of memory is passed on.
  tStatus2 lookUp;  // the route tells of a wrong name, and whose it is
  const tResolvedTerminal from = resolveTerminal(*terminals, ends.source, device->device, lookUp);
  if (lookUp == kStatusNoMemory) status.merge(lookUp);
  if (findTimebase(from.localName))
    for (tCIWString& destination : ends.destinations) addFastSuffix(destination);
  tRouteExpert::compile(modifiers, groupName, status);
}

bool tInputRouteExpert::isOnboardClock(const tCIWString& terminal, tStatus2& status) const {
  if (status.isFatal()) return false;
  if (allowsOnboardClockAlias && namesOnboardClock(terminal)) return true;
  // Compares with the attribute's default, not its current value, and as terminals rather than as
  // text, so another spelling of the same terminal counts too.
  return terminals->isSameTerminal(terminal, source.getDefaultValue(), device->device, status);
}

void tInputRouteExpert::storeExpandedSourceTerminal(tStatus2& status) {
  if (status.isFatal()) return;
  source.setCoercedValue(expandTerminal(*terminals, source.getValue(status), device->device, status), status);
}

void tOutputRouteExpert::initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals,
                                    tZEBAttributeMap& attributes, tStatus2& status) {
  tRouteExpert::initialize(task, chassis, newTerminals, status);
  attributes.add(std::tie(destinations), status);
}

void tOutputRouteExpert::compileExportedSignal(const tCIWString& signal, u32 modifiers, tStatus2& status) {
  if (status.isFatal()) return;
  ends.destinations.clear();
  for (const tCIWString& terminal : destinations.getValue(status)) {
    const tCIWString expanded = expandTerminal(*terminals, terminal, device->device, status);
    // Empty entries are dropped. If none is left, the route set releases the earlier route instead
    // of compiling.
    if (!expanded.empty()) append(ends.destinations, expanded, status);
  }
  destinations.setCoercedValue(ends.destinations, status);
  setSource(signal);
  compile(modifiers, kNoPassthroughGroup, status);
}
}
