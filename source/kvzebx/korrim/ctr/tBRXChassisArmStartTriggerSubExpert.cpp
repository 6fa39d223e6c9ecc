/*
 * Chooses what arms the counters of all modules together and builds the routes and filter settings
 * for it. `validate` settles the kind of source and tells the modules; `compile` relies on that
 * kind and on `sourceModule`, so it must follow. For a software, time or chassis source, one route
 * leads to the first module's timer line and a second one from there to the oversample lines. For
 * a source on a module's line both routes are released, and only the filter settings go to that
 * module.
 */
#include "tBRXChassisArmStartTriggerSubExpert.h"
#include "controlOperations.h"
#include "tChassisInputTimingExpert.h"
#include "tCounterSettingsBuilder.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
constexpr u32 kLargestFilterCount = 65535;
}

void tBRXChassisArmStartTriggerSubExpert::initialize(const tChassisTimingContext& newOwner, const tCounterModules& newModules, u32 subsystemID,
                                                     tStatus2& status) {
  owner = &newOwner;
  modules = &newModules;
  const tDeviceIdentity& chassis = *owner->chassis;
  owner->attributes->add(std::tie(terminal, type, edge, source), status);
  filter.initialize(*owner->attributes, status);
  reserveFilterLine(status);
  terminal.setAllValues(engineTerminal(kEngineAI, "StartTrigger", status), status);
  sourceRoute.initialize(owner->task, chassis, status);
  fanOut.initialize(owner->task, chassis, status);
  // Without time synchronization the time trigger stays uninitialized. `validate` tests the same
  // flag before it chooses `kByTime`, so nothing uses the trigger then.
  if (!chassis.product->chassis->timeSync) return;
  timeRouting.open(owner->task, chassis, status);
  timeRouting.setSubsystemID(subsystemID);
  timeTrigger.initialize(owner->task, chassis, *owner->attributes, timeRouting, status);
}

void tBRXChassisArmStartTriggerSubExpert::validate(tStatus2& status) {
  if (status.isFatal()) return;
  // What an earlier validation told the modules must go first, or a module could keep a source
  // that no longer applies.
  for (tBRXCartridgeCITimingExpert* module : *modules) module->resetArmStart(status);
  sourceModule = nullptr;
  if (owner->chassis->product->chassis->timeSync && type.getRequestedValue() == kTime) {
    kind = kByTime;
    timeTrigger.prepare(status);
  } else if (isSetByUser(source)) {  // whatever the type says
    pushSourceToModules(status);
    kind = sourceModule ? kByModuleLine : kByChassisLine;
  } else {
    kind = kBySoftware;
  }
  // The modules then get the signal from `sourceModule`, so none of them may be told that the
  // chassis arms it.
  if (kind == kByModuleLine) return;
  for (tBRXCartridgeCITimingExpert* module : *modules) pushValue(module->isArmedByChassis, 1, status);
}

void tBRXChassisArmStartTriggerSubExpert::pushSourceToModules(tStatus2& status) {
  const tCIWString fullName = owner->expand(source.getRequestedValue(), status);
  tGUID device;
  tNString localName;
  owner->terminals->resolveQualifiedTerminal(fullName, device, localName, status);
  // The device in the full terminal name decides whose line it is. If it belongs to none of the
  // modules, `sourceModule` stays null and the source counts as a line of the chassis.
  const auto found = std::ranges::find(*modules, device, &tBRXCartridgeCITimingExpert::getDevice);
  if (found != modules->end()) sourceModule = *found;
  for (tBRXCartridgeCITimingExpert* module : *modules) {
    pushValue(module->armStartSource, fullName, status);
    pushValue(module->armStartEdge, edge.getValue(status), status);
    module->armStartModule = sourceModule;
  }
}

tCIWString tBRXChassisArmStartTriggerSubExpert::getSlotLine(const tBRXCartridgeCITimingExpert& module, const char* signal, tStatus2& status) const {
  const tDeviceIdentity& chassis = *owner->chassis;
  const tSlot slot = slotOf(module.getSlotIndex(), *chassis.product->chassis, status);
  return fullTerminal(*owner->terminals, chassis, slot.segment, slotTerminal(*owner->terminals, chassis.device, slot, signal, status), status);
}

void tBRXChassisArmStartTriggerSubExpert::compile(tStatus2& status) {
  if (modules->empty()) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  // The time routes are emptied before the others are compiled and settled after them, since only
  // `compileSourceRoute` adds to them, through the time trigger.
  timeRouting.clear(status);
  compileRoutes(status);
  timeRouting.settle(kind == kByTime, status);
}

void tBRXChassisArmStartTriggerSubExpert::compileRoutes(tStatus2& status) {
  // The requested width has to be back before it is read again, or each compile would start from
  // the last rounded value.
  restoreRequestedValues(status, filter.minimumPulseWidth);  // which a module with another timebase may have rounded
  terminal.setCoercedValue(getSlotLine(*modules->front(), "Oversample", status), status);
  // The chassis's filter is of use only for a source that the chassis itself routes. In all other
  // cases its claim on the filter lines is withdrawn, even if the user has enabled the filter.
  if (kind != kByChassisLine || !filter.enable.getValue(status)) filter.withdraw(*owner->filterLines, status);

  if (kind == kByModuleLine) {
    // Both sets may still hold the route of an earlier compile with another kind of source.
    sourceRoute.release(0, status);
    fanOut.release(0, status);
    return compileModuleFilter(status);
  }
  const tCIWString timer = getSlotLine(*modules->front(), "Timer", status);
  compileSourceRoute(timer, status);
  compileFanOut(timer, status);
}

void tBRXChassisArmStartTriggerSubExpert::compileSourceRoute(const tCIWString& timer, tStatus2& status) {
  tRouteEnds route{.destinations = {timer}};
  if (kind == kByTime) {
    timeTrigger.compile(route, status);
  } else if (kind == kBySoftware) {
    route.source = owner->expand(nTerminals::kSoftware, status);
  } else {
    route.source = source.getValue(status);
    route.sourceAttribute = static_cast<i32>(kArmStartSource.id);
    if (filter.enable.getValue(status)) compileChassisFilter(route, status);
  }
  owner->compileRoute(sourceRoute, 0, std::move(route), status);
}

void tBRXChassisArmStartTriggerSubExpert::compileChassisFilter(tRouteEnds& route, tStatus2& status) {
  // The strings are checked for failed allocations before the filter uses them.
  checkAllocations(status, route.source, route.destinations);
  if (!*owner->filterLines || status.isFatal()) return;
  const tDeviceIdentity& chassis = *owner->chassis;
  filter.locateEnds(fullTerminal(*owner->terminals, chassis, owner->segment, route.source, status), route.destinations.front(), chassis.device,
                    *owner->terminals, status);
  filter.specify(*owner->filterLines, source, status);
  route.groupName = filterableTriggerGroup(*chassis.product, owner->segment, status);
}

// A module's filter runs on the timebase of its counters and has no second stage.
void tBRXChassisArmStartTriggerSubExpert::compileModuleFilter(tStatus2& status) {
  if (!filter.enable.getValue(status) || status.isFatal()) return;
  const f64 timebaseRate = sourceModule->getFilterTimebaseRate(), width = filter.minimumPulseWidth.getValue(status);
  const f64 shortest = toFilterWidth(1, timebaseRate), longest = toFilterWidth(kLargestFilterCount, timebaseRate);
  // Written as a negated range so that a width that is not a number is refused too.
  if (!(width >= shortest && width <= longest))
    return tError(kErrorUnsupportedValue).outside(filter.minimumPulseWidth.getID(), width, shortest, longest).raise(status);
  // The width goes to a count of timebase ticks and back, so the user reads the width that the
  // counter really applies.
  filter.minimumPulseWidth.setCoercedValue(toFilterWidth(toFilterCount(width, timebaseRate), timebaseRate), status);

  // These settings are refused only if the user has set them; their defaults pass.
  for (const auto* unused :
       std::initializer_list<const nKVVIQ200::tAttributeBase*>{&filter.timebaseRate, &filter.timebaseSource, &filter.secondEnable})
    if (isSetByUser(*unused)) tError(kErrorAttributeNotSupported).property(unused->getID(), kUsageListedProperty).raise(status);
  pushValue(sourceModule->armStartFilterEnable, filter.enable.getCoercedValue(), status);
  pushValue(sourceModule->armStartFilterWidth, filter.minimumPulseWidth.getCoercedValue(), status);
}

void tBRXChassisArmStartTriggerSubExpert::compileFanOut(const tCIWString& timer, tStatus2& status) {
  // The first module is a destination as well, although its timer line is the source. With three
  // modules there are three destinations, and all of them get the signal by the same path.
  tRouteEnds route{.source = timer};
  for (const tBRXCartridgeCITimingExpert* module : *modules) route.destinations.push_back(getSlotLine(*module, "Oversample", status));
  owner->compileRoute(fanOut, 0, std::move(route), status);
}

// Routes that the latest compile has released, or left to the runtime, add nothing.
void tBRXChassisArmStartTriggerSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  // The time trigger comes before the routes at uncommit and after them for every other code.
  if (kind == kByTime && code == kControlUncommit) timeTrigger.addControlOperations(code, adder, status);
  tControlList(adder, status).add(fanOut, code).add(sourceRoute, code);
  if (kind == kByTime && code != kControlUncommit) timeTrigger.addControlOperations(code, adder, status);
}
}
