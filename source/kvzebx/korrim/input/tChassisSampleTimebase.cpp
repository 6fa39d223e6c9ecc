#include "tChassisSampleTimebase.h"

namespace nKVOVX100 {
void tChassisSampleTimebase::initialize(const tChassisTimingContext& newOwner, tDeferredRoutingSettings& newRouting, tStatus2& status) {
  if (status.isFatal()) return;
  owner = &newOwner;
  routing = &newRouting;
  owner->attributes->add(std::tie(edge, rate, source, exports, terminal), status);
  terminal.setAllValues(engineTerminal(kEngineAI, "SampleClockTimebase", status), status);
  candidates = tTimebaseChooser(*owner->chassis->product, *owner->terminals, owner->chassis->device);
  routes.initialize(owner->task, *owner->chassis, status);
}

f64k tChassisSampleTimebase::getRequestedRate(const tAttribute<f64>& ofRate, const tAttribute<tCIWString>& ofSource, tStatus2& status) const {
  if (isSet(ofRate)) return ofRate.getRequestedValue();
  if (namesOnboardClock(ofSource.getRequestedValue())) return {};
  const auto timebase = candidates.find(ofSource.getRequestedValue(), status);
  return timebase ? f64k(timebase->rate) : f64k();
}

void tChassisSampleTimebase::resolveTimebase(tStatus2& status) { store(candidates.choose(rate, source, status), status); }

void tChassisSampleTimebase::store(const tTimebaseChoice& choice, tStatus2& status) {
  choice.terminal.checkAllocation(status);
  if (choice.terminal.empty()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  isRateKnown = choice.rate.has_value();
  rate.setCoercedValue(choice.rate.value_or(0), status);
  source.setCoercedValue(owner->expand(choice.terminal, status), status);
  terminal.setCoercedValue(owner->expand(owner->getEngineTerminal("SampleClockTimebase", status), status), status);
}

void tChassisSampleTimebase::compile(bool isClockExternal, tStatus2& status) {
  if (status.isFatal()) return;
  const tTimebase fastest = candidates.getHighest();
  tCIWString from = isClockExternal ? owner->expand(fastest.terminal, status) : source.getValue(status);
  tCIWString to = owner->getEngineTerminal("SampleClockTimebase", status);
  checkAllocations(status, from, to);
  if (isClockExternal) noteFallback({fastest.rate, from}, status);
  useFastTerminals(from, to, status);
  owner->compileRoute(routes, 0,
                      {.source = from,
                       .destinations = {to},
                       .modifiers = modifiersOf(edge.getValue(status)),
                       .sourceAttribute = kSampleTimebaseSource.id,
                       .polarityAttribute = kSampleTimebaseEdge.id,
                       .mustDiffer = true,
                       .deferred = routing},
                      status);
}
}
