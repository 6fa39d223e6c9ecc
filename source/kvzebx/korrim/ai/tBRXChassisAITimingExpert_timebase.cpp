/*
 * Settles which timebase the delta-sigma modules of a task share, and gives its terminal and rate
 * to them. resolveDSATiming is the entry: it chooses between a timebase from within the chassis
 * and one from outside, and both ways end in takeClockFromModule, which leads the sample clock of
 * one module through the engine to the others. The choice works on the attributes that
 * getTimebasePair picks, so the same steps serve reference clocks and sample timebases. The member
 * timebaseModule carries the clock's module between the steps and must be set before
 * takeClockFromModule runs.
 */
#include "tBRXChassisAITimingExpert.h"
#include "numbers.h"
#include "errorCodes.h"

// All delta-sigma modules of a task run from one timebase. One of them divides it into the sample clock, which the engine hands on.
namespace nKVOVX100 {
namespace {
enum : i32 {
  kErrorReferenceSourceConflict = -200415,
  kErrorReferenceRateUnknown = -200735,
  kErrorReferenceConflict = -200744,
  kErrorTimebaseRateNeeded = -201096
};

// The attributes by which a module names its timebase; null where it lacks them.
struct tModulePair {
  // A module without a reference source falls back to its sample timebase, even if the reference
  // is preferred. One flag picks both attributes, so rate and source belong to the same kind of
  // clock. Either may still be null, and callers check before use.
  tModulePair(iTimingExpert& module, bool prefersReference, tStatus2& status) {
    const bool isReference = prefersReference && attributeOf(module, kReferenceTimebaseSource, status);
    rate = attributeOf(module, isReference ? kReferenceTimebaseRate : kSampleTimebaseRate, status);
    source = attributeOf(module, isReference ? kReferenceTimebaseSource : kSampleTimebaseSource, status);
  }
  tAttribute<f64>* rate;
  tAttribute<tCIWString>* source;
};

void refuseSource(const tAttribute<tCIWString>& source, tStatus2& status) {
  // The unary plus turns the enumerators into plain integers, so that both arms of the choice have
  // a common type.
  tError(source.getID() == kReferenceTimebaseSource ? +kErrorReferenceSourceConflict : +kErrorTimebaseSourceConflict).attribute(source).raise(status);
}

tResolvedTerminal resolve(const tChassisTimingContext& context, const tCIWString& terminal, tStatus2& status) {
  return terminal.empty() ? tResolvedTerminal() : resolveTerminal(*context.terminals, terminal, context.chassis->device, status);
}
}

// The chassis's own attributes for that timebase: those of the reference clock when a module follows one.
struct tBRXChassisAITimingExpert::tTimebasePair {
  // The members are references into the expert's own `timebase`: a write through the pair changes
  // the expert.
  tAttribute<f64>& rate;
  tAttribute<tCIWString>& source;
  tOwnChoice<f64>& chosenRate;
  bool isReference;
  u32 providers;  // the kinds of modules that may give it

  void refuse(tStatus2& status) const {
    tError(isReference ? +kErrorReferenceConflict : +kErrorTimebaseConflict).attribute(source).newline().attribute(rate).raise(status);
  }
};

// The timebase that was chosen for the delta-sigma modules of a task, and where it comes from.
struct tBRXChassisAITimingExpert::tSharedTimebase {
  // 0 means that no timebase was found. shareModuleTimebase takes that, or a null provider, as a
  // failure.
  f64 rate = 0;
  tBRXCartridgeAITimingExpert* provider = nullptr;  // makes the sample clock
  std::u16string_view ofChassis = {};               // the chassis's fixed timebase; empty: it is the provider's own
};

tBRXChassisAITimingExpert::tTimebasePair tBRXChassisAITimingExpert::getTimebasePair() {
  // Reference-clocked channels decide for the whole task: with them the reference attributes
  // count, even if self-clocked modules take part too, and only reference-clocked modules may
  // provide the timebase.
  if (hasChannels(kReferenceClocked)) return {timebase.referenceRate, timebase.referenceSource, chosenReferenceRate, true, kReferenceClocked};
  return {timebase.rate, timebase.source, chosenTimebaseRate, false, kDeltaSigma};
}

void tBRXChassisAITimingExpert::resolveDSATiming(tStatus2& status) {
  // Both members are cleared before the first return, so that a task without delta-sigma channels
  // doesn't keep the module of an earlier run.
  timebaseModule = nullptr;
  sharesOwnTimebase = false;
  if (status.isFatal() || !hasChannels(kDeltaSigma)) return;
  if (!sampleClock.getRequestedRate(status).known) status.setCode(kErrorRateNotSet, "kvovru");

  // A clock slave takes the other way even if its source names an internal timebase, since its
  // timebase is that of the master.
  sharesOwnTimebase = isInternalTimebaseSource(getTimebasePair().source.getRequestedValue(), status) && syncRole.getRequestedValue() != kClockSlave;
  if (status.isFatal()) return;
  if (sharesOwnTimebase)
    shareModuleTimebase(status);
  else
    shareChassisTimebase(status);
  // This comes last because timebaseModule and sharesOwnTimebase are settled only now.
  resolveSyncPulseSource(status);
}

tCIWString tBRXChassisAITimingExpert::getModuleTerminal(const tBRXCartridgeAITimingExpert& module, const tCIWString& name, tStatus2& status) const {
  return expandTerminal(owner->terminals, name, module.getDevice(), status);
}

bool tBRXChassisAITimingExpert::isInternalTimebaseSource(const tCIWString& source, tStatus2& status) {
  using namespace nTerminals;
  const auto is = [&](const tCIWString& terminal) { return context.isSame(source, terminal, status); };
  // An empty source counts as internal, so a task whose user names nothing shares a timebase of
  // its own. The timebase terminal of a delta-sigma module of this same task counts too; that of a
  // module outside the task doesn't.
  return source.empty() || is(kOnboardClock) || is(k20MHzTimebase) || is(k80MHzTimebase) ||
         findSharedTimebase(getChassisRecord(), [&](const tTimebase& fixed) { return is(fixed.terminal); }) ||
         std::ranges::any_of(withChannels(kDeltaSigma),
                             [&](const auto* module) { return is(getModuleTerminal(*module, u"ai/SampleClockTimebase", status)); });
}

// The rate that the user wants, else the highest that a module has. A fixed timebase of the chassis comes before the module's own.
tBRXChassisAITimingExpert::tSharedTimebase tBRXChassisAITimingExpert::chooseTimebaseByRate(const tTimebasePair& own, tStatus2& status) {
  const bool isWanted = isSetByUser(own.rate);
  // With a wanted rate this value stays fixed and the loop only looks for a provider. Without one
  // it starts at 0, and the loop raises it.
  tSharedTimebase shared{.rate = isWanted ? own.rate.getRequestedValue() : 0};
  for (auto* module : withChannels(own.providers)) {
    const auto* rate = tModulePair(*module, own.isReference, status).rate;
    if (!rate) continue;
    // The comparison is strict, so the first of several equal modules stays the provider. With
    // defaults of 10, 13 and 13 MHz the second module is chosen, at 13 MHz.
    if (!isWanted && rate->getDefaultValue() > shared.rate) shared = {rate->getDefaultValue(), module};
    if (isWanted && !shared.provider && isSameRate(rate->getDefaultValue(), shared.rate)) shared.provider = module;
  }
  // For a wanted rate, a fixed timebase needs no module with the same default. Any module of the
  // right kind can then make the sample clock, so the first one is taken. Without a wanted rate
  // the provider found by the loop stays, and only the terminal changes to the chassis's.
  if (const auto fixed = findSharedTimebase(getChassisRecord(), [&](const tTimebase& one) { return isSameRate(one.rate, shared.rate); }))
    return isWanted ? tSharedTimebase{fixed->rate, findFirstWithChannels(own.providers), fixed->terminal}
                    : tSharedTimebase{shared.rate, shared.provider, fixed->terminal};
  // Reached only if neither a module nor the chassis has the wanted rate.
  if (isWanted && !shared.provider) own.refuse(status);
  return shared;
}

tBRXChassisAITimingExpert::tSharedTimebase tBRXChassisAITimingExpert::chooseTimebaseBySource(const tTimebasePair& own, tStatus2& status) {
  const tCIWString& wanted = own.source.getRequestedValue();
  const tChassisRecord& chassis = getChassisRecord();
  const tResolvedTerminal place = resolve(context, wanted, status);
  // A rate that the user set must agree with the one that the named source has; otherwise both
  // attributes are reported together.
  const auto checkRate = [&](f64 rate) {
    if (isSetByUser(own.rate) && !isSameRate(own.rate.getRequestedValue(), rate)) own.refuse(status);
  };

  tSharedTimebase named;
  // Without fixed timebases to share, a known name yields only a rate. The provider stays null,
  // and shareModuleTimebase answers that with kStatusUnexpected.
  if (!chassis.timeSync || chassis.fixedTimebaseRates.empty()) {
    if (const tTimebase* known = findTimebase(place.localName)) named.rate = known->rate;  // but nobody provides it
  } else if (const auto fixed = findSharedTimebase(chassis, [&](const tTimebase& one) { return place.localName == one.terminal; })) {
    // The name alone isn't enough: the terminal must belong to this chassis. A fixed timebase of
    // another device leaves `named` empty, and the search goes on among the modules.
    if (place.owner == owner->chassis.device) named = {fixed->rate, findFirstWithChannels(own.providers), fixed->terminal};
  }
  if (named.rate != 0) {
    checkRate(named.rate);
    // The rate that follows from the source is pushed only where the user gave none, so the user's
    // own value is not replaced.
    if (!isSetByUser(own.rate)) own.chosenRate.push(own.rate, named.rate, status);
    return named;
  }

  for (auto* module : withChannels(own.providers)) {
    const auto [rate, source] = tModulePair(*module, own.isReference, status);
    // Both names are expanded for the module at hand before they are compared, so a short name and
    // a full one can match. The first module whose default source is the wanted terminal becomes
    // the provider.
    if (!rate || !source || getModuleTerminal(*module, source->getDefaultValue(), status) != getModuleTerminal(*module, wanted, status)) continue;
    checkRate(rate->getDefaultValue());
    return {rate->getDefaultValue(), module};
  }
  refuseSource(own.source, status);
  return {};
}

// A timebase from within the chassis.
void tBRXChassisAITimingExpert::shareModuleTimebase(tStatus2& status) {
  const tTimebasePair own = getTimebasePair();
  // A source that the user named comes before a rate; the rate is then only checked against it.
  const auto [rate, provider, ofChassis] = isSetByUser(own.source) ? chooseTimebaseBySource(own, status) : chooseTimebaseByRate(own, status);
  if (rate == 0 || !provider) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  timebaseModule = provider;

  // The terminal depends on the kind of clock first, then on its origin. A reference clock has the
  // 12.8 MHz name whether the chassis or the provider supplies it; the next line expands the name
  // for the one that does.
  const tCIWString name = own.isReference ? nTerminals::k12_8MHzTimebase : !ofChassis.empty() ? ofChassis : u"ai/SampleClockTimebase";
  const tCIWString terminal = ofChassis.empty() ? getModuleTerminal(*provider, name, status) : context.expand(name, status);
  (own.isReference ? own.source : timebase.terminal).setCoercedValue(terminal, status);
  if (own.isReference) own.rate.setCoercedValue(rate, status);

  for (auto* module : withChannels(kDeltaSigma)) {
    const tModulePair its(*module, own.isReference, status);
    if (its.rate) pushValue(*its.rate, rate, status);
    // A module's own source is held against the shared terminal only if the user set it and the
    // timebase comes from a module. It is expanded for the provider, not for the module that
    // carries it.
    if (its.source && (!isSetByUser(*its.source) || !ofChassis.empty()))
      pushValue(*its.source, terminal, status);
    else if (its.source && getModuleTerminal(*provider, its.source->getRequestedValue(), status) != terminal)
      refuseSource(*its.source, status);
    // The divisor is updated after rate and source were pushed, so that it is based on the shared
    // timebase.
    module->updateTimebaseDivisor(status);
  }

  // A reference clock only steers the timebase that the module divides.
  const auto* divided = own.isReference ? needAttribute(*provider, kSampleTimebaseRate, status) : nullptr;
  // With a reference clock, `rate` is that of the reference, so the provider's default sample
  // timebase rate is handed on instead.
  takeClockFromModule(terminal, divided ? divided->getDefaultValue() : rate, true, status);
}

// A timebase from outside, or that of a master.
void tBRXChassisAITimingExpert::shareChassisTimebase(tStatus2& status) {
  const tTimebasePair own = getTimebasePair();
  // The timebase comes from elsewhere, so no module has to match it: the first delta-sigma module
  // makes the sample clock.
  timebaseModule = findFirstWithChannels(kDeltaSigma);
  const f64k rate = own.isReference ? timebase.getReferenceClockRate(status) : timebase.getTimebaseRate(status);
  if (!rate.known) status.setCode(own.isReference ? kErrorReferenceRateUnknown : kErrorTimebaseRateNeeded, "kvovru");
  if (!own.isReference && tellsAnotherRate(own.source.getRequestedValue(), rate.value)) own.refuse(status);
  const tCIWString terminal = context.expand(own.source.getRequestedValue(), status);

  for (auto* module : withChannels(kDeltaSigma)) {
    // The reference is preferred here whatever the task's pair is. Modules that have a reference
    // source get the outside clock there, the others get it as their sample timebase.
    const tModulePair its(*module, true, status);
    if (its.source && !isSetByUser(*its.source))
      pushValue(*its.source, terminal, status);
    else if (its.source && !context.isSame(its.source->getRequestedValue(), terminal, status))
      tError(kErrorTimebaseSourceConflict).attribute(*its.source).raise(status);
    if (its.rate && !isSetByUser(*its.rate))
      pushValue(*its.rate, rate.value, status);
    else if (its.rate && its.rate->getRequestedValue() != rate.value)
      tError(kErrorTimebaseRateConflict).attribute(*its.rate).raise(status);
    module->updateTimebaseDivisor(status);
  }

  // If no module is self-clocked, the outside signal is only a reference. The rate to divide is
  // then the first one in the capabilities of the chosen module. With a self-clocked module the
  // outside rate itself counts.
  const bool allFollowReference = !hasChannels(kSelfClocked);
  takeClockFromModule(terminal, allFollowReference ? timebaseModule->getCaps()->timebases->rate : rate.value,
                      syncRole.getRequestedValue() != kClockSlave, status);
}

// The clock goes from `timebaseModule` to the engine, and from there to all modules. A user who names another way is refused.
void tBRXChassisAITimingExpert::takeClockFromModule(const tCIWString& timebaseTerminal, f64 timebaseRate, bool checksSources, tStatus2& status) {
  // Refuses only a source that the user set, that isn't the onboard clock and that differs from
  // the needed terminal. For a clock slave `checksSources` is false, and its settings pass without
  // a report.
  const auto check = [&](const tAttribute<tCIWString>& source, const tCIWString& needed) {
    const tCIWString& wanted = source.getRequestedValue();
    if (checksSources && isSetByUser(source) && !namesOnboardClock(wanted) && !context.isSame(wanted, needed, status))
      tError(kErrorClockSourceConflict).attribute(source).raise(status);
  };
  pushValue(timebase.chosenTerminal, timebaseTerminal, status);
  pushValue(timebase.chosenRate, timebaseRate, status);

  const tCIWString ofModule = getModuleTerminal(*timebaseModule, u"ai/SampleClock", status);
  check(sampleClock.source, ofModule);
  sampleClock.source.cover(nKVVIQ200::kStateExpert, ofModule, status);  // a save still needs what the user named
  sampleClock.edge.setCoercedValue(kFalling, status);

  const tCIWString ofEngine = context.expand(context.getEngineTerminal("SampleClock", status), status);
  // Every delta-sigma module takes the clock from the engine's terminal, including the one that
  // makes it. Modules without a clock source attribute are passed over.
  for (auto* module : withChannels(kDeltaSigma))
    if (auto* source = attributeOf(*module, kSampleClockSource, status)) {
      check(*source, ofEngine);
      pushValue(*source, ofEngine, status);
    }
}
}
