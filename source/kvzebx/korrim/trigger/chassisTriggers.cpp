/*
 * Routes the start, pause and reference triggers of a timing engine. A holder takes what sets it
 * apart from a constant slot, makes a sub-expert for each kind that the slot names, and keeps in
 * `active` the one chosen last by the type attribute. `selectSubExpert` works out the engine's
 * terminal and prepares the chosen kind; `compile` then lets that kind fill in the source before
 * the filter and the two routes are made. Since `compile` relies on `active` and `destination`, a
 * selection has to come first. `tChassisTriggers` passes its calls on to the three holders.
 */
#include "chassisTriggers.h"
#include "analogTriggerKinds.h"
#include "attributeAccess.h"
#include "controlOperations.h"
#include "digitalTriggerKinds.h"
#include "kvqyai/utilities.h"
#include "slotTerminals.h"
#include "tChassisTimeTriggerSubExpert.h"
#include "triggerErrors.h"
#include "triggerSources.h"
#include <limits>

namespace nKVOVX100 {

// A holder keeps a reference to its slot, so the slot must outlive it, as the constants below do.
struct tTriggerSlot {  // what tells the three triggers of an engine apart
  struct tRetriggerKeys {
    tAttributeKey<u32> count;
    tAttributeKey<f64> window, retriggerWindow;
  };
  const tTriggerTraits& traits;
  bool isLevel = false;           // acts as long as a condition holds; the others when it begins
  bool spansWhenIdle = false;     // goes to both segments also without a trigger
  tAnalogKeys threshold, window;  // an analog edge or level, and an analog window
  // Without keys the kind gets no entry in the holder's list, so a type that names it counts as
  // unexpected, not as a lack of the device.
  std::optional<tMultiEdgeKeys> multiEdge = {};
  std::optional<tRetriggerKeys> retrigger = {};
  const tTimeTriggerKeys* time = nullptr;
};

namespace {
constexpr i32 kErrorNoAnalogTrigger = -200214, kErrorNegativeWindow = -209847;
enum tRouteNumber : u32 { kTriggerRoute, kExportRoute };

// The only slot with a time trigger, and the only one whose route may span both segments while the
// type is kNone.
constexpr tTriggerSlot kStartSlot{
    .traits = kStartTraits,
    .spansWhenIdle = true,
    .threshold = {kStartAnalogSource, kStartAnalogLevel, kStartAnalogHysteresis, kStartAnalogSlope, kStartAnalogCoupling},
    .window = {kStartWindowSource, kStartWindowTop, kStartWindowBottom, kStartWindowCondition, kStartWindowCoupling},
    .multiEdge = {{kStartMultiEdgeSources, kStartMultiEdgeLevels, kStartMultiEdgeHystereses, kStartMultiEdgeSlopes, kStartMultiEdgeCouplings}},
    .retrigger = {{kStartTriggerCount, kStartTriggerWindow, kStartRetriggerWindow}},
    .time = &kStartTimeKeys};
constexpr tTriggerSlot kReferenceSlot{
    .traits = kReferenceTraits,
    .threshold = {kReferenceAnalogSource, kReferenceAnalogLevel, kReferenceAnalogHysteresis, kReferenceAnalogSlope, kReferenceAnalogCoupling},
    .window = {kReferenceWindowSource, kReferenceWindowTop, kReferenceWindowBottom, kReferenceWindowCondition, kReferenceWindowCoupling},
    .multiEdge = {{kReferenceMultiEdgeSources, kReferenceMultiEdgeLevels, kReferenceMultiEdgeHystereses, kReferenceMultiEdgeSlopes,
                   kReferenceMultiEdgeCouplings}},
    .retrigger = {{kReferenceTriggerCount, kReferenceTriggerWindow, kReferenceRetriggerWindow}}};
// With no keys for multi-edge, retriggering and time, the pause holder has none of these kinds,
// and `hasWindows` is false for it.
constexpr tTriggerSlot kPauseSlot{
    .traits = kPauseTraits,
    .isLevel = true,
    .threshold = {kPauseAnalogSource, kPauseAnalogLevel, kPauseAnalogHysteresis, kPauseAnalogCondition, kPauseAnalogCoupling},
    .window = {kPauseWindowSource, kPauseWindowTop, kPauseWindowBottom, kPauseWindowCondition, kPauseWindowCoupling}};
}

tBRXChassisStartTriggerSubExpert::tBRXChassisStartTriggerSubExpert() : tChassisTriggerHolder(kStartSlot) {}
tBRXChassisPauseTriggerSubExpert::tBRXChassisPauseTriggerSubExpert() : tChassisTriggerHolder(kPauseSlot) {}
tBRXChassisReferenceTriggerSubExpert::tBRXChassisReferenceTriggerSubExpert() : tChassisTriggerHolder(kReferenceSlot) {}

tChassisTriggerHolder::tChassisTriggerHolder(const tTriggerSlot& slot)
    : slot(slot), type(slot.traits.type), exports(slot.traits.exports), terminal(slot.traits.terminal) {
  // Without retrigger keys the three attributes keep no ID from here; `hasWindows` then keeps them
  // out of the attribute map.
  if (!slot.retrigger) return;
  count.setID(slot.retrigger->count);
  window.setID(slot.retrigger->window);
  retriggerWindow.setID(slot.retrigger->retriggerWindow);
}

tChassisTriggerHolder::~tChassisTriggerHolder() = default;

bool tChassisTriggerHolder::hasWindows() const { return slot.retrigger && context.hasAnalogTriggers; }

void tChassisTriggerHolder::initialize(const tChassisTriggerContext& newContext, tStatus2& status) {
  if (status.isFatal()) return;
  // The kinds are given this copy, not the caller's struct, so it has to be filled before
  // `createKinds` and stay where it is.
  context = newContext;
  context.attributes->add(std::tie(exports, type, terminal), status);
  if (hasWindows()) context.attributes->add(std::tie(count, window, retriggerWindow), status);
  // A first value that names the analog input engine; each selection coerces it to the engine
  // really in use.
  terminal.setAllValues(engineTerminal(kEngineAI, slot.traits.signal, status), status);
  routes.initialize(context.task, *context.chassis, status);
  createKinds(status);
  // Comes after `createKinds`, which sets the `digital` whose filter takes the line.
  reserveFilterLine(status);
}

// Null: not available, or an error.
template <class T, class... A>
T* tChassisTriggerHolder::addKind(i32 kindType, bool isAvailable, tStatus2& status, const A&... arguments) {
  // An unavailable kind still gets its entry, with a null expert, by which `chooseKind` tells a
  // device that lacks the trigger from a type that this slot does not know.
  T* expert = isAvailable ? newObject<T>(status, arguments...) : nullptr;
  // The list owns the expert; the pointer returned below only borrows it.
  kinds.push_back({kindType, std::unique_ptr<T>(expert)});
  kinds.checkAllocation(status);
  return status.isFatal() ? nullptr : expert;
}

void tChassisTriggerHolder::createKinds(tStatus2& status) {
  // Destroys the kinds of an earlier call, to which `digital` and `active` may still point; both
  // are set anew below.
  kinds = tVector<tKind>();
  // The empty type_identity argument only carries the class, so that the lambda can be called
  // without naming its template argument.
  const auto addAnalog = [&]<class T>(std::type_identity<T>, i32 kindType, const auto&... keys) {
    if (T* kind = addKind<T>(kindType, context.hasAnalogTriggers, status, keys...)) kind->initialize(context, type, status);
  };
  if (slot.isLevel) {
    digital = addKind<tBRXChassisDigitalLevelTriggerSubExpert>(kDigitalLevel, true, status, slot.traits);
    addAnalog(std::type_identity<tBRXChassisAnalogLevelTriggerSubExpert>(), kAnalogLevel, slot.threshold);
  } else {
    digital = addKind<tBRXChassisDigitalEdgeTriggerSubExpert>(kDigitalEdge, true, status, slot.traits);
    addAnalog(std::type_identity<tBRXChassisAnalogEdgeTriggerSubExpert>(), kAnalogEdge, slot.threshold);
  }
  if (digital) digital->initialize(context, status);
  // A window serves every slot; `isLevel` tells it whether to pause or to trigger.
  addAnalog(std::type_identity<tBRXChassisAnalogWindowTriggerSubExpert>(), kAnalogWindow, slot.window, slot.isLevel);
  if (slot.multiEdge) addAnalog(std::type_identity<tBRXChassisAnalogMultiEdgeTriggerSubExpert>(), kAnalogMultiEdge, *slot.multiEdge);

  const bool keepsTime = context.chassis->carrier->chassis->timeSync;
  // Two conditions with different results: a slot without time keys gets no entry, a chassis
  // without time sync an entry with a null expert.
  if (auto* byTime = slot.time ? addKind<tChassisTimeTriggerSubExpert>(kTime, keepsTime, status, *slot.time) : nullptr)
    byTime->initialize(context.task, *context.chassis, *context.attributes, *context.timeRouting, status);
  // This kind needs nothing of the device, and being active from the start it gives the first
  // selection something to release.
  active = addKind<tBRXChassisNoneTriggerSubExpert>(kNone, true, status, slot.traits.idleTerminal);
}

void tChassisTriggerHolder::reserveFilterLine(tStatus2& status) {
  // The line is reserved whichever kind is active. Every slot makes a digital kind, so `digital`
  // is null only after a fatal status.
  if (context.filterLines && !status.isFatal()) digital->filter.reserveLine(*context.filterLines, status);
}

void tChassisTriggerHolder::releaseSubExpert(tStatus2& status) {
  // The kind stays active; the next selection prepares it again even if the type has not changed.
  if (!status.isFatal()) active->release(status);
}

// Kept here as well as in the routes, because the place of the digital filter needs it too.
void tChassisTriggerHolder::setSegment(u32 newSegment) { routes.setSegment(segment = newSegment); }

void tChassisTriggerHolder::setSpansSegments(bool isSpanning, tStatus2& status) {
  // With `isSpanning` true and the type kNone, the start trigger spans the segments and the other
  // two do not; with any other type all three do.
  if (!status.isFatal()) spansSegments = isSpanning && (slot.spansWhenIdle || type.getValue(status) != kNone);
}

// Finds the kind by its type. No entry at all, such as kTime on the pause trigger, is an
// unexpected status; an entry without an expert gives the error for a missing time or analog
// trigger.
iBRXChassisTriggerSubExpert* tChassisTriggerHolder::chooseKind(tStatus2& status) {
  const auto kind = std::ranges::find(kinds, type.getValue(status), &tKind::type);
  if (kind == kinds.end())
    status.setCode(kStatusUnexpected, "kvovru");
  else if (!kind->expert)
    status.setCode(kind->type == kTime ? kErrorNoTimeTrigger : kErrorNoAnalogTrigger, "kvovru");
  return status.isFatal() ? nullptr : kind->expert.get();
}

void tChassisTriggerHolder::selectSubExpert(tStatus2& status) {
  if (status.isFatal()) return;
  // Read at each selection, since the engine in use may have changed since the last one.
  destination = engineTerminal(readValue(*context.attributes, kTimingEngineInUse, status), slot.traits.signal, status);
  destination.checkAllocation(status);
  iBRXChassisTriggerSubExpert* chosen = chooseKind(status);
  if (!chosen) return;
  // The old kind is released before the new one is prepared, so that an analog trigger does not
  // stay registered with a module it no longer uses.
  if (chosen != active) std::exchange(active, chosen)->release(status);

  if (hasWindows()) {
    // The negated comparison refuses NaN along with negative values; only kNoWindow is let
    // through.
    for (const f64 seconds : {window.getRequestedValue(), retriggerWindow.getRequestedValue()})
      if (!(seconds >= 0.0) && seconds != kNoWindow) status.setCode(kErrorNegativeWindow, "kvovru");
    coerceWindow(window, status);
    coerceWindow(retriggerWindow, status);
  }
  // Runs also for an unchanged kind, because its attributes may have changed or `releaseSubExpert`
  // may have released it.
  active->prepare(status);
  expandTerminals(status);
}

// Each module counts whole periods of its own rate; the window is the shortest that one of them gets.
void tChassisTriggerHolder::coerceWindow(tAttribute<f64>& attribute, tStatus2& status) {
  // Starts from the request, not from the last coerced value, so that repeated selections do not
  // shorten the window step by step.
  const f64 wanted = attribute.getRequestedValue();
  if (status.isFatal() || wanted < 0.0) return;
  f64 shortest = std::numeric_limits<f64>::max();
  for (iTimingExpert* module : *context.modules) {
    const tInputRecord* input = findAnalogInputRecord(module);
    if (!input) continue;
    u64 periods = 0;
    // If 0.0024 s becomes 2 periods at a rate of 1000 and 24 at 10000, the modules get 0.002 s and
    // 0.0024 s, and 0.002 s is what reads back.
    nKVQYAI100::f64_convertToU64(wanted * input->triggerWindowRate, &periods, status);
    shortest = std::min(shortest, static_cast<f64>(periods) / input->triggerWindowRate);
  }
  attribute.setCoercedValue(shortest, status);
}

void tChassisTriggerHolder::expandTerminals(tStatus2& status) {
  const auto expand = [&](const tCIWString& name) { return expandTerminal(*context.terminals, name, context.chassis->device, status); };
  if (status.isFatal()) return;
  tVector<tCIWString> fullNames;
  // Expands the names as the user gave them, so a further selection does not build on names
  // already expanded.
  for (const tCIWString& name : exports.getRequestedValue()) fullNames.push_back(expand(name));
  fullNames.checkAllocation(status);
  exports.setCoercedValue(fullNames, status);
  terminal.setCoercedValue(expand(destination), status);
}

// Gives the group of terminals that the trigger's route must pass.
const char* tChassisTriggerHolder::compileFilter(const tRouteEnds& route, tStatus2& status) {
  if (status.isFatal() || !context.filterLines || !*context.filterLines) return kNoPassthroughGroup;
  tSignalFilter& filter = digital->filter;
  // Only a digital source passes through the filter. The route must already have its source and
  // modifiers from the kind's `compile`.
  if (active == digital) {
    const tDeferredFilterPlace place{*context.chassis, *context.terminals, *context.filterLines, *context.filterUsers, segment};
    return filter.specifyDeferred(place, route, digital->source, tLineState::kTrigger, status);
  }
  if (type.getValue(status) != kAnalogMultiEdge) filter.withdraw(*context.filterLines, status);
  return filter.getDeferredGroup();
}

void tChassisTriggerHolder::compile(tStatus2& status) {
  if (status.isFatal()) return;
  tDeferredRoutingSettings* deferred = &context.routing->getSettings();
  tRouteEnds trigger{.destinations = {destination}, .mustDiffer = true, .spansSegments = spansSegments, .deferred = deferred};
  // The kind fills in source and modifiers first, because the filter and then the route are made
  // from them.
  active->compile(trigger, status);
  trigger.groupName = compileFilter(trigger, status);
  routes.compile(kTriggerRoute, trigger, status);

  // Starts at the engine's own terminal, not at the trigger's source, so the exports follow
  // whatever the first route brings there, inversion included.
  routes.compile(kExportRoute,
                 {.source = destination,
                  .destinations = exports.getValue(status),
                  .destinationAttribute = static_cast<i32>(exports.getID()),
                  .spansSegments = spansSegments,
                  .deferred = deferred},
                 status);
}

void tChassisTriggerHolder::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  // Only the active kind takes part; the others have nothing to commit or undo for this selection.
  if (!status.isFatal()) tControlList(adder, status).addNested(code, active, routes);
}

i32 tChassisTriggerHolder::getTriggerType(tStatus2& status) { return status.isFatal() ? 0 : type.getValue(status); }
f64 tChassisTriggerHolder::getTriggerWindow(tStatus2& status) { return hasWindows() ? window.getValue(status) : 0.0; }
f64 tChassisTriggerHolder::getRetriggerWindow(tStatus2& status) { return hasWindows() ? retriggerWindow.getValue(status) : 0.0; }

namespace {
std::array<tChassisTriggerHolder*, 3> holdersOf(tChassisTriggers& triggers) { return {&triggers.start, &triggers.pause, &triggers.reference}; }
}

void tChassisTriggers::initialize(const tChassisTriggerContext& context, tStatus2& status) {
  for (auto* holder : holdersOf(*this)) holder->initialize(context, status);
}
void tChassisTriggers::reserveFilterLines(tStatus2& status) {
  for (auto* holder : holdersOf(*this)) holder->reserveFilterLine(status);
}
void tChassisTriggers::setSegment(u32 segment, bool spansSegments, tStatus2& status) {
  for (auto* holder : holdersOf(*this)) {
    holder->setSegment(segment);
    holder->setSpansSegments(spansSegments, status);
  }
}
void tChassisTriggers::releaseSubExperts(tStatus2& status) {
  for (auto* holder : holdersOf(*this)) holder->releaseSubExpert(status);
}
void tChassisTriggers::selectSubExperts(tStatus2& status) {
  for (auto* holder : holdersOf(*this)) holder->selectSubExpert(status);
}
void tChassisTriggers::compile(tStatus2& status) {
  for (auto* holder : holdersOf(*this)) holder->compile(status);
}
void tChassisTriggers::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  // Names the members itself, because `holdersOf` wants a triggers object that is not const.
  tControlList(adder, status).addNested(code, start, pause, reference);
}
}
