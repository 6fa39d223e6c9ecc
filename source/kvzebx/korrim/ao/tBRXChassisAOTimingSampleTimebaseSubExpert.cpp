/*
 * Settles which signal, at which rate, a chassis divides into the sample clock of its outputs, and
 * has it routed to the timing engine. A verify starts with `takeBackChoices`; with delta-sigma
 * modules `resolveForModules` then fills in whichever of source and rate is open, and `compile`
 * turns both into coerced values and a route. `computeDivisor` follows, because it reads the
 * coerced rate. `isRateKnown` links these steps: `choose` sets it, `getTimebaseRate` reads it and
 * `release` clears it.
 */
#include "tBRXChassisAOTimingSampleTimebaseSubExpert.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "oversampleRoute.h"
#include "timebaseDivision.h"

namespace nKVOVX100 {
void tBRXChassisAOTimingSampleTimebaseSubExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals,
                                                            tZEBAttributeMap& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  chassis = &newChassis;
  terminals = &newTerminals;
  timebases = tTimebaseChooser(*chassis->product, *terminals, chassis->device, {.roundsRates = true, .tolerance = kRateTolerance});
  attributes.add(std::tie(source, edge, rate, divisor, terminal, exports), status);
  // `expand` reads `terminals` and `chassis`, so both must be stored before this call.
  terminal.setAllValues(expand(nTerminals::kAOSampleClockTimebase, status), status);
  route.initialize(task, *chassis, status);
}

tCIWString tBRXChassisAOTimingSampleTimebaseSubExpert::expand(const tCIWString& name, tStatus2& status) const {
  return expandTerminal(*terminals, name, chassis->device, status);
}

// A value pushed in an earlier verify would otherwise pass for a set one in `resolveForModules`
// and steer the search there, even if the modules have changed since.
void tBRXChassisAOTimingSampleTimebaseSubExpert::takeBackChoices(tStatus2& status) {
  chosenSource.withdraw(source, status);
  chosenRate.withdraw(rate, status);
  restoreRequestedValues(status, source, rate, divisor);
}

void tBRXChassisAOTimingSampleTimebaseSubExpert::chooseRate(f64 value, tStatus2& status) {
  if (!isSet(rate) || chosenRate.stands(rate))
    chosenRate.push(rate, value, status);
  else
    pushValue(rate, value, status);  // in place of a strategy's, which is not this expert's to take back
}

void tBRXChassisAOTimingSampleTimebaseSubExpert::chooseSource(const tCIWString& name, tStatus2& status) {
  chosenSource.push(source, expand(name, status), status);
}

// A set source takes precedence: the rate is derived from it or checked against it, and a set rate
// leads the search only while the source is open.
void tBRXChassisAOTimingSampleTimebaseSubExpert::resolveForModules(const tOutputModuleList& modules, tStatus2& status) {
  if (status.isFatal()) return;
  if (isSet(source))
    findRateOfSource(modules, status);
  else if (isSet(rate))
    findSourceOfRate(modules, status);
  else
    chooseFastest(modules, status);
}

void tBRXChassisAOTimingSampleTimebaseSubExpert::findRateOfSource(const tOutputModuleList& modules, tStatus2& status) {
  const tCIWString& wanted = source.getRequestedValue();
  if (wanted.empty()) return;
  const tResolvedTerminal place = resolveTerminal(*terminals, wanted, chassis->device, status);

  // Some names tell their rate, on whatever device.
  std::optional<tTimebase> named;
  if (const tTimebase* known = findTimebase(place.localName))
    named = *known;
  else if (place.owner == chassis->device)
    named = findSharedTimebase(*chassis->product->chassis, [&](const tTimebase& one) { return place.localName == one.terminal; });
  if (named) {
    // A strategy's rate gives way to the one that the name tells; only a user's rate can conflict
    // with it.
    if (!isSetByUser(rate)) return chooseRate(named->rate, status);
    if (!isSameRate(rate.getRequestedValue(), named->rate)) tError(kErrorTimebaseConflict).attribute(source).newline().attribute(rate).raise(status);
    return;
  }

  for (iTimingExpert* module : modules.getDeltaSigma()) {
    if (!terminals->isSameTerminal(wanted, readValue(*module, kModuleTimebaseTerminal, status), chassis->device, status)) continue;
    const f64 moduleRate = readValue(*module, kModuleTimebaseRate, status);
    if (!isSet(rate)) return chooseRate(moduleRate, status);
    // Unlike above, a strategy's rate counts here too, and it must equal the module's exactly,
    // without tolerance.
    if (rate.getValue(status) != moduleRate)
      tError(kErrorTimebaseConflict).attribute(source, kUsageProperty, kUsageConflictingValue).conflicting(rate).raise(status);
    return;
  }
}

// The chassis is searched before the modules, so it wins where both have the rate. With no match
// the source stays open, and `choose` decides.
void tBRXChassisAOTimingSampleTimebaseSubExpert::findSourceOfRate(const tOutputModuleList& modules, tStatus2& status) {
  const f64 wanted = rate.getValue(status);
  if (const auto fixed = findSharedTimebase(*chassis->product->chassis, [&](const tTimebase& one) { return isSameRate(one.rate, wanted); }))
    return chooseSource(fixed->terminal, status);
  for (iTimingExpert* module : modules.getDeltaSigma())
    if (readValue(*module, kModuleTimebaseRate, status) == wanted) return chooseSource(readValue(*module, kModuleTimebaseTerminal, status), status);
}

// The rate of the fastest module, from the chassis where that has it.
void tBRXChassisAOTimingSampleTimebaseSubExpert::chooseFastest(const tOutputModuleList& modules, tStatus2& status) {
  f64 fastest = 0.0;
  for (iTimingExpert* module : modules.getDeltaSigma()) fastest = std::max(fastest, readValue(*module, kModuleTimebaseRate, status));
  // The rate goes first because `findSourceOfRate` reads it back. Modules at 12.8 MHz and 13.1072
  // MHz give 13.1072 MHz; the source is then the chassis's timebase of that rate, or else the
  // terminal of the first module that has it.
  chooseRate(fastest, status);
  findSourceOfRate(modules, status);
}

// None: a signal from outside, as the timebase of a module is too.
std::optional<tTimebase> tBRXChassisAOTimingSampleTimebaseSubExpert::findOwn(const tCIWString& name, tStatus2& status) const {
  const tGUID owner = resolveTerminal(*terminals, name, chassis->device, status).owner;
  // After a failed lookup the owner means nothing, so the status is tested before it.
  return !status.isFatal() && owner == chassis->device ? timebases.find(name, status) : std::nullopt;
}

void tBRXChassisAOTimingSampleTimebaseSubExpert::choose(tStatus2& status) {
  const tCIWString& wanted = source.getRequestedValue();
  const bool isRateSet = isSet(rate), isNamed = !namesOnboardClock(wanted);
  std::optional<tTimebase> timebase = isNamed ? findOwn(wanted, status) : std::nullopt;
  // The terminal of the default is not outside even if `timebases` doesn't find it: it leaves the
  // choice open, as the onboard clock does.
  const bool isOutside = isNamed && !timebase && !terminals->isSameTerminal(wanted, source.getDefaultValue(), chassis->device, status);
  if (status.isFatal()) return;
  // Unknown only for a signal from outside whose rate nobody has set; `getTimebaseRate` then gives
  // an empty value instead of a default that says nothing about the signal.
  isRateKnown = !isOutside || isRateSet;
  const auto refuse = [&] { tError(kErrorTimebaseConflict).conflicting(source).conflicting(rate).raise(status); };
  if (isOutside) {
    if (isRateSet && timebases.isOwnOfAnotherRate(wanted, rate.getRequestedValue(), status)) refuse();
    return;
  }

  if (!timebase) {
    // `source` is open here, so a set rate picks the timebase; without one it is the highest of
    // those left after narrowing.
    timebase = isRateSet ? timebases.find(rate.getRequestedValue()) : timebases.getHighest();
    if (timebase) source.setCoercedValue(timebase->terminal, status);
  } else if (isRateSet && !isSameRate(rate.getRequestedValue(), timebase->rate)) {
    // Leads to the same refusal as a rate that no timebase has.
    timebase.reset();
  }
  if (!timebase) return refuse();
  rate.setCoercedValue(timebase->rate, status);
}

void tBRXChassisAOTimingSampleTimebaseSubExpert::compile(i32 syncRole, tStatus2& status) {
  if (status.isFatal()) return;
  choose(status);
  // Has to follow `choose`, which may have replaced the source.
  terminal.setCoercedValue(source.getCoercedValue(), status);

  tCIWString from = expand(source.getCoercedValue(), status), to = expand(nTerminals::kAOSampleClockTimebase, status);
  useFastTerminals({tOversampleTaker::kOutputChassis, *chassis, *task, *terminals, syncRole}, from, to, status);
  route.compile(0,
                {.source = from,
                 .destinations = {to},
                 .modifiers = modifiersOf(edge.getValue(status)),
                 .sourceAttribute = kSampleTimebaseSource.id,
                 .polarityAttribute = kSampleTimebaseEdge.id,
                 .spansSegments = spansSegments},
                status);

  if (!namesNothing(exports.getValue(status)))
    tError(kErrorAttributeNotSupported).property(kSampleTimebaseExports, kUsageListedProperty).raise(status);
}

// The highest rate goes by the onboard timebase, whichever one is in use: 100 MHz with a minimum
// of 4 ticks would give 25 MHz.
void tBRXChassisAOTimingSampleTimebaseSubExpert::computeDivisor(tAttribute<f64>& sampleRate, const tTickLimits& limits, tStatus2& status) {
  // By the coerced rate, which a delta-sigma module may have raised.
  divideTimebase({.timebaseRate = rate, .sampleRate = sampleRate, .divisor = divisor},
                 {.timebase = getTimebaseRate(),
                  .wantedRate = sampleRate.getValue(status),
                  .minimum = limits.minimum,
                  .maximum = limits.maximum,
                  .highestRate = timebases.getOnboard().rate / limits.minimum},
                 status);
}
}
