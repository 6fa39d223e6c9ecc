/*
 * Connects the source that the user picks to an engine's trigger terminal, and that terminal on to
 * the exports. `initialize` comes first, since it sets the destination, chassis and terminals that
 * the compiling steps read. A `compile` then checks the type, routes a digital source by way of
 * the filter, and ends in `compileCommon`, which serves an absent trigger and the exports. The
 * start trigger can also begin at a time, over a route of its own to the same terminal, and it
 * turns its delay into ticks. Errors gather in the status, and steps after a fatal one mostly do
 * nothing.
 */
#include "triggerExperts.h"
#include "attributeAccess.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "numbers.h"
#include "triggerErrors.h"

namespace nKVOVX100 {
using nKVVIQ200::kStateDefault;

namespace {
constexpr i32 kErrorTriggerSourceEmpty = -200797;
constexpr i32 kErrorStartDelayTooShort = -200333, kErrorStartDelayTooLong = -200334;

// The chassis record is tested first because a product may have none; such a product keeps no
// time.
bool keepsTime(const tDeviceIdentity& chassis) { return chassis.product->chassis && chassis.product->chassis->timeSync; }
}

tTriggerExpert::tTriggerExpert(const tTriggerTraits& traits)
    : type(traits.type), traits(traits), outputRoute(traits.exports), terminal(traits.terminal) {}

void tTriggerExpert::initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                                const tCIWString& newEngineTerminal, tStatus2& status) {
  if (status.isFatal()) return;
  chassis = &newChassis;
  terminals = &newTerminals;
  destination = newEngineTerminal;
  // The copy of the name may have failed for want of memory, so this is checked before the name is
  // expanded below.
  destination.checkAllocation(status);
  attributes.add(std::tie(type, terminal), status);
  outputRoute.initialize(task, newChassis, newTerminals, attributes, status);

  terminal.setAllValues(expandTerminal(*terminals, destination, chassis->device, status), status);
}

// The segment is stored as well as handed on, because `compileDigitalRoute` passes it to the
// filter. It therefore has to be set before the compile.
void tTriggerExpert::setSegment(u32 newSegment) {
  segment = newSegment;
  getInputRouteExpert().setSegment(segment);
  outputRoute.setSegment(segment);
}

void tTriggerExpert::setSpansSegments(bool isSpanning) {
  getInputRouteExpert().setSpansSegments(isSpanning);
  outputRoute.setSpansSegments(isSpanning);
}

void tTriggerExpert::release(tStatus2& status) {
  getInputRouteExpert().release(status);
  outputRoute.release(status);
}

void tTriggerExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList(adder, status).addNested(code, getInputRouteExpert(), outputRoute);
}

// Type none still drives the engine's terminal, from the idle terminal of the traits, and is
// accepted on demand. Any other type is refused there.
void tTriggerExpert::compileCommon(tAttribute<i32>& timingType, tStatus2& status) {
  if (status.isFatal()) return;
  // The route of a pause trigger turns the modifier round, so there this inverts the idle terminal.
  if (type.getValue(status) == kNone)
    getInputRouteExpert().routeAndCompile(toWide(traits.idleTerminal), destination, kKeepSignal, status);
  else if (timingType.getValue(status) == kOnDemand)
    refuseTriggerWithoutClock(type, timingType, status);
  // This runs for type none too: the exports start at the engine's terminal, whatever drives it.
  outputRoute.compileExportedSignal(destination, kKeepSignal, status);
}

template <class E>
tDigitalTriggerExpert<E>::tDigitalTriggerExpert(const tTriggerTraits& traits)
    : tTriggerExpert(traits), inputRoute(traits.source, traits.edge, false), filter(traits.filter) {}

template <class E>
void tDigitalTriggerExpert<E>::initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals,
                                          tZEBAttributeMap& attributes, const tCIWString& engineTerminal, tStatus2& status) {
  tTriggerExpert::initialize(task, newChassis, newTerminals, attributes, engineTerminal, status);
  inputRoute.initialize(task, newChassis, newTerminals, attributes, status);
  filter.initialize(attributes, status);
}

template <class E>
void tDigitalTriggerExpert<E>::checkType(tStatus2& status) {
  const i32 value = type.getValue(status);
  if (value != kDigitalType && value != kNone) status.setCode(kStatusUnexpected, "kvovru");
}

template <class E>
void tDigitalTriggerExpert<E>::compileDigitalRoute(tStatus2& status) {
  const tCIWString& source = inputRoute.source.getValue(status);
  // `raise` does not leave the method, so the next line has to stop an empty source from being
  // routed.
  if (source.empty()) tError(kErrorTriggerSourceEmpty).property(traits.source).raise(status);
  if (status.isFatal()) return;
  inputRoute.setSource(source);
  inputRoute.setDestination(destination);
  // Source and destination are set before this, because `locate` is given the route itself and its
  // result decides what gets compiled.
  inputRoute.compileWithPolarity(filter.locate(inputRoute, *chassis, *terminals, segment, status), status);
}

// Both calls may use the input route but never for the same type: the first takes it for a digital
// source, the second only for none.
template <class E>
void tDigitalTriggerExpert<E>::compileRoutes(tAttribute<i32>& timingType, tStatus2& status) {
  if (type.getValue(status) == kDigitalType) compileDigitalRoute(status);
  compileCommon(timingType, status);
}

template <class E>
void tDigitalTriggerExpert<E>::configureFilterLine(const tFilterLines& lines, tStatus2& status) {
  // None and a start by time have no digital source to filter, so they withdraw from the lines.
  if (type.getValue(status) == kDigitalType)
    filter.specify(lines, inputRoute.source, status);
  else
    filter.withdraw(lines, status);
}

// The header declares these two instantiations extern, so the templates' bodies are needed only
// here. Another E would need a line in both places.
template class tDigitalTriggerExpert<tEdge>;
template class tDigitalTriggerExpert<tLevel>;

// With type none, neither the idle route nor the exports span the segments. The requested type is
// read since there is no status to pass.
void tPauseTriggerExpert::setSpansSegments(bool isSpanning) { tTriggerExpert::setSpansSegments(isSpanning && type.getRequestedValue() != kNone); }

void tPauseTriggerExpert::compile(tAttribute<i32>& timingType, tStatus2& status) {
  checkType(status);
  compileRoutes(timingType, status);
}

void tReferenceTriggerExpert::initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals,
                                         tZEBAttributeMap& attributes, tStatus2& status) {
  tEdgeTriggerExpert::initialize(task, newChassis, newTerminals, attributes, nTerminals::kDIReferenceTrigger, status);
  attributes.addAttribute(pretriggerSamples, status);
}

void tReferenceTriggerExpert::compile(tAttribute<i32>& timingType, tAttribute<i32>& sampleMode, tStatus2& status) {
  checkType(status);
  compileRoutes(timingType, status);
  // Without a trigger the sample mode does not matter, so it is read only when there is one.
  if (type.getValue(status) != kNone && sampleMode.getValue(status) != kFinite)
    tError(kErrorReferenceTriggerNotFinite).conflicting(type, kUsageValue).conflicting(sampleMode, kUsageValue).raise(status);
}

// An earlier error also gives 0, so a caller has to look at the status to tell it from a task
// without a trigger.
u32 tReferenceTriggerExpert::getPretriggerSamples(tStatus2& status) {
  return status.isFatal() || type.getValue(status) == kNone ? 0 : pretriggerSamples.getValue(status);
}

void tStartTriggerExpert::initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals,
                                     tZEBAttributeMap& attributes, const tCIWString& engineTerminal,
                                     tSettingsManager<tDeferredRoutingSettings>& timeRouting, tStatus2& status) {
  tEdgeTriggerExpert::initialize(task, newChassis, newTerminals, attributes, engineTerminal, status);
  attributes.add(std::tie(delay, delayUnits), status);
  // The delay attributes are added before this return, as a delay does not need a chassis that
  // keeps time. The time trigger stays uninitialized there, and `isByTime` keeps it from being
  // compiled.
  if (status.isFatal() || !keepsTime(newChassis)) return;
  timeRoute.initialize(task, newChassis, status);
  timeTrigger.initialize(task, newChassis, attributes, timeRouting, status);
}

void tStartTriggerExpert::setSegment(u32 newSegment) {
  timeRoute.setSegment(newSegment);
  tTriggerExpert::setSegment(newSegment);
}

void tStartTriggerExpert::setSpansSegments(bool isSpanning) {
  // Kept for `compileTimeRoute`, which builds its route anew at each compile.
  spansSegments = isSpanning;
  tTriggerExpert::setSpansSegments(isSpanning);
}

// False can mean another type, an earlier error, or a start by time on a chassis that keeps none;
// the last sets an error as well.
bool tStartTriggerExpert::isByTime(tStatus2& status) {
  if (status.isFatal() || type.getValue(status) != kTime) return false;
  if (!keepsTime(*chassis)) status.setCode(kErrorNoTimeTrigger, "kvovru");
  return !status.isFatal();
}

// Both kinds of start end at the same terminal, so the kind that is not in use gives up its route
// before the other is compiled.
void tStartTriggerExpert::prepare(tStatus2& status) {
  if (!isByTime(status)) return timeRoute.release(0, status);
  getInputRouteExpert().release(status);
  outputRoute.release(status);
  timeTrigger.prepare(status);
}

// Five sample periods at 1000 samples per second give 1000 / 5 = 200 Hz; 0.01 s gives 1 / 0.01 =
// 100 Hz.
f64k tStartTriggerExpert::getDelayFrequency(const f64k& sampleRate, tStatus2& status) {
  const i32 units = delayUnits.getValue(status);
  const f64k unitsPerSecond = units == kSamplePeriods ? sampleRate : units == kSeconds ? f64k(1.0) : f64k();
  const f64k frequency = unitsPerSecond / delay.getRequestedValue();
  return status.isFatal() ? f64k() : frequency;
}

void tStartTriggerExpert::compileTimeRoute(tStatus2& status) {
  tRouteEnds route{.destinations = {destination}, .mustDiffer = true, .spansSegments = spansSegments};
  timeTrigger.compile(route, status);
  timeRoute.compile(0, route, status);
}

void tStartTriggerExpert::compile(tAttribute<i32>& timingType, const tStartDelayClocks& clocks, u32& ticks, tStatus2& status) {
  if (isByTime(status))
    compileTimeRoute(status);
  else
    checkType(status);
  // A start by time passes through here too. It skips the digital route, but is still refused on
  // demand and still gets its exports.
  compileRoutes(timingType, status);
  if (clocks.conflicting) refuseDelay(*clocks.conflicting, status);
  compileDelay(clocks, ticks, status);
}

// Only what the user has set counts as a conflict; a delay and units left at their defaults go
// well with a clock from outside.
void tStartTriggerExpert::refuseDelay(tAttribute<tCIWString>& conflicting, tStatus2& status) {
  const bool isDelaySet = delay.getState() != kStateDefault, areUnitsSet = delayUnits.getState() != kStateDefault;
  if (status.isFatal() || !(isDelaySet || areUnitsSet)) return;
  // Runs the attribute's retrieval before the error quotes its value.
  conflicting.invokeRetrievalStrategy(status);
  tError error(kErrorDelayWithExternalClock);
  error.conflicting(conflicting, kUsageValue);
  if (isDelaySet) error.attribute(delay, kUsageProperty);
  if (areUnitsSet) error.conflicting(delayUnits, kUsageValue);
  error.raise(status);
}

// Converts the delay to ticks, clamps it to the engine's limits, rounds it and reports back what
// the ticks stand for. If the status is already fatal, or the units or rates fail, `ticks` stays
// as the caller left it.
void tStartTriggerExpert::compileDelay(const tStartDelayClocks& clocks, u32& ticks, tStatus2& status) {
  const i32 units = delayUnits.getValue(status);
  const f64 wanted = delay.getRequestedValue();  // the coerced one is rounded to the ticks of an earlier compile
  if (units != kTicks && units != kSeconds && units != kSamplePeriods) status.setCode(kStatusNotSupportedValue, "kvovru");
  if (units != kTicks && !clocks.tickRate.known) status.setCode(kErrorDelayNeedsTimebaseRate, "kvovru");
  // For a delay in ticks both rates are 1, so the formula leaves the number as it is and no
  // timebase rate is needed.
  const f64 tickRate = units == kTicks ? 1.0 : clocks.tickRate.value;
  const f64 unitRate = units == kSamplePeriods ? clocks.sampleRate.getValue(status) : 1.0;
  if (status.isFatal()) return;
  // The inverse of the formula below, for the limits in the errors and for the coerced delay.
  const auto toUnits = [&](u32 count) { return unitRate * count / tickRate; };

  // With a 1 MHz timebase and 1000 samples per second, 5 sample periods become 1000000 * 5 / 1000
  // = 5000 ticks.
  f64 exact = tickRate * wanted / unitRate;
  if (!(exact >= clocks.minimumTicks)) {  // nor is it a number
    tError(kErrorStartDelayTooShort).attribute(delay, kUsageProperty).value(toUnits(clocks.minimumTicks), kUsageMinimum).raise(status);
    exact = clocks.minimumTicks;
  } else if (exact > clocks.maximumTicks) {
    tError(kErrorStartDelayTooLong).attribute(delay, kUsageProperty).value(toUnits(clocks.maximumTicks), kUsageMaximum).raise(status);
    exact = clocks.maximumTicks;
  }

  // A time is never cut short, a count never made longer; neither moves by a tick for the noise of the conversion.
  constexpr f64 kTimeNoise = 1e-8;
  // At 100 MHz, 2.003 us is 200.3 ticks and becomes 201, while 200.000000001 first drops to 200
  // and stays there. A count of 5000.7 ticks becomes 5000.
  ticks = units == kSeconds ? ceilToU32(std::floor(exact / kTimeNoise) * kTimeNoise) : floorToU32Tolerant(exact);
  delay.setCoercedValue(toUnits(ticks), status);
}

void tStartTriggerExpert::release(tStatus2& status) {
  tTriggerExpert::release(status);
  // The coerced delay belongs to the ticks of a compile, which a released trigger no longer has.
  restoreRequestedValues(status, delay);
}

void tStartTriggerExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList(adder, status).addNested(code, isByTime(status) ? &timeTrigger : nullptr, getInputRouteExpert(), outputRoute);
}
}
