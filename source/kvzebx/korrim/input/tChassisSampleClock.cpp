/*
 * Compiles the sample clock of a chassis input task from the coerced values of its attributes.
 * `initialize` keeps pointers to the owner's context, the timebase and the two routings, and
 * everything else works through them. `compile` brings the timebase up to date, fills the clock's
 * part of the timing controller's record and collects the routes in two sets.
 * `addControlOperations` later hands timebase, routes and in-place export to the commit in one
 * order and to the uncommit in the reverse order.
 */
#include "tChassisSampleClock.h"
#include "numbers.h"

namespace nKVOVX100 {
using nKVWAJ100::kControlCommit;

namespace {
// Keys within `routes`, by which one route is replaced or released without touching the others.
// `endRoutes` counts for itself, from 0.
enum tRouteNumber : u32 { kClockRoute, kPulseRoute, kExportRoute };
}

f64k convertDelayUnits(const f64k& delay, const f64k& timebaseRate, const f64k& sampleRate, i32 from, i32 to, tStatus2& status) {
  if (status.isFatal()) return {};
  // Equal units need no rate, so the delay comes back unchanged even when both rates are unknown.
  if (from == to) return delay;
  const auto perSecond = [&](i32 units) {
    if (units != kSamplePeriods && units != kTicks && units != kSeconds) status.setCode(kStatusUnexpected, "kvovru");
    return status.isFatal() ? f64k() : units == kSamplePeriods ? sampleRate : units == kTicks ? timebaseRate : f64k(1);
  };
  // Goes through seconds. For example, 200 ticks of a 100 kHz timebase are 0.002 s, which is 2
  // periods at a sample rate of 1 kHz.
  return delay / perSecond(from) * perSecond(to);
}

void tChassisSampleClock::initialize(const tChassisTimingContext& newOwner, tChassisSampleTimebase& newTimebase,
                                     tDeferredRoutingSettings& newClockRouting, tDeferredRoutingSettings& newExportRouting, tStatus2& status) {
  if (status.isFatal()) return;
  owner = &newOwner;
  timebase = &newTimebase;
  clockRouting = &newClockRouting;
  exportRouting = &newExportRouting;
  owner->attributes->add(
      std::tie(edge, startDelay, startDelayUnits, maximumRate, rate, convertDelay, convertRate, source, divisor, terminal, exports, exportBehavior),
      status);
  filter.initialize(*owner->attributes, status);
  // Needs the filter's attributes from the line above, and the owner's filter lines, which are
  // opened before this runs.
  reserveFilterLine(status);
  terminal.setAllValues(engineTerminal(rules.firstEngine, "SampleClock", status), status);
  routes.initialize(owner->task, *owner->chassis, status);
  endRoutes.initialize(owner->task, *owner->chassis, status);
  exportInPlace.initialize(owner->task, status);
  exportInPlace.setDefaultDevice(owner->chassis->device, status);
  exportInPlace.setWhatToDo(0, status);
}

bool tChassisSampleClock::isTimebaseTerminal(const tCIWString& name, tStatus2& status) const {
  // kEngineUnknown is among them because a source can name the timebase before the runtime has
  // chosen an engine.
  return std::ranges::any_of(std::array{kEngineAI, kEngineUnknown, kEngine0, kEngine1},
                             [&](u32 engine) { return owner->isSame(name, engineTerminal(engine, "SampleClockTimebase", status), status); });
}

void tChassisSampleClock::compile(std::size_t channelCount, nKVOVR100::tTimingControllerRecord& record, tStatus2& status) {
  if (status.isFatal()) return;
  // The flag tells the timebase that the clock comes from somewhere other than an engine's
  // timebase.
  timebase->compile(!isTimebaseTerminal(source.getCoercedValue(), status), status);
  fillRecord(channelCount, record, status);
  compileClockRoute(status);

  const auto connect = [&](tRouteSet& set, u32 number, const char* from, const char* to, i32 sourceAttribute) {
    owner->compileRoute(set, number,
                        {.source = owner->getEngineTerminal(from, status),
                         .destinations = {owner->getEngineTerminal(to, status)},
                         .sourceAttribute = sourceAttribute,
                         .deferred = exportRouting},
                        status);
  };
  const i32 behavior = exportBehavior.getValue(status);
  if (behavior != kPulse && behavior != kLevel) status.setCode(kStatusUnexpected, "kvovru");
  // A pulse follows the start of each sample, a level lasts as long as the scan. Both leave by the
  // same terminal, so a change of behavior replaces this route and leaves the export routes alone.
  connect(routes, kPulseRoute, behavior == kPulse ? "SampleStart" : "ScanInProgress", "SamplePulse", kExportedSampleClockBehavior.id);
  compileExports(status);
  // In a set of its own, so that it can be committed after everything else and withdrawn first. No
  // attribute stands behind it, hence -1.
  connect(endRoutes, 0, "SampleEnd", "SampleStop", -1);
}

void tChassisSampleClock::fillRecord(std::size_t channelCount, nKVOVR100::tTimingControllerRecord& record, tStatus2& status) {
  // In ticks of the sample timebase, while the convert fields below count ticks of the product's
  // base rate.
  const f64k delayTicks = convertDelayUnits(startDelay.getCoercedValue(), timebase->getResolvedRate(), getSelectedRate(),
                                            startDelayUnits.getCoercedValue(), kTicks, status);
  if (status.isFatal()) return;
  const tProductDescriptor& product = *owner->chassis->product;
  const f64 baseRate = product.timebases->rate;
  record.convertDelay = roundToU32((product.chassis->convertOffset + convertDelay.getCoercedValue()) * baseRate);
  // For example, a base rate of 100 MHz and a convert rate of 250 kHz give a divisor of 400 and,
  // with several channels, a period of 4 microseconds. The period is rounded down: 300 kHz gives
  // 3. A single channel has no next conversion to wait for, so it gets 0.
  record.convertDivisor = roundToU32(baseRate / convertRate.getCoercedValue());
  record.convertPeriod = channelCount > 1 ? floorToU32(kMicrosecondsPerSecond / convertRate.getCoercedValue()) : 0;
  // The delay is unknown when a rate needed for its conversion is, as with a clock from outside;
  // the record then gets no delay.
  record.sampleDelay = delayTicks.known ? roundToU32(delayTicks.value) : 0;
  record.sampleClockDivisor = divisor.getCoercedValue();
  record.isClocked = 1;
}

void tChassisSampleClock::compileClockRoute(tStatus2& status) {
  // Released and not just skipped, since an earlier compile may have made the route while the rule
  // was off.
  if (rules.isRouteOff) return routes.release(kClockRoute, status);
  tRouteEnds ends{.source = source.getCoercedValue(),
                  .destinations = {owner->getEngineTerminal("SampleClock", status)},
                  .modifiers = modifiersOf(edge.getCoercedValue()),
                  .sourceAttribute = kSampleClockSource.id,
                  .polarityAttribute = kSampleClockEdge.id,
                  .mustDiffer = true,
                  .deferred = clockRouting};
  const tDeferredFilterPlace place{*owner->chassis, *owner->terminals, *owner->filterLines, *owner->filterUsers, owner->segment};
  // Has to come before the route is compiled, which takes the group name from it. It also enters
  // the filtered signal in the owner's `filterUsers`, from which the filter routes are committed.
  ends.groupName = filter.specifyDeferred(place, ends, source, tLineState::kClock, status);
  owner->compileRoute(routes, kClockRoute, ends, status);
}

// No route leads from a terminal to itself, so the clock's own source is told to let it out.
void tChassisSampleClock::compileExports(tStatus2& status) {
  tVector<tCIWString> inPlace;
  tRouteEnds ends{
      .source = owner->getEngineTerminal("SampleClock", status), .destinationAttribute = kSampleClockExports.id, .deferred = exportRouting};
  // With a source at terminal A and exports to A and B, B becomes a destination of the route, and
  // A goes to `inPlace`. Empty names are dropped.
  for (const tCIWString& name : exports.getValue(status))
    if (!name.empty()) (owner->isSame(name, source.getCoercedValue(), status) ? inPlace : ends.destinations).push_back(name);
  inPlace.checkAllocation(status);
  owner->compileRoute(routes, kExportRoute, ends, status);
  // Set even when the list is empty, so that a terminal from an earlier compile doesn't stay.
  exportInPlace.setTerminals(inPlace, status);
  exportInPlace.compile(status);
}

void tChassisSampleClock::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  if (code == kControlCommit) {
    timebase->addControlOperations(code, adder, status);
    routes.addCommitControlOperations(adder, status);
    if (exportInPlace.expectsCommitControlOperation(status)) adder.add(exportInPlace.getCommitControlOperation(status), status);
    endRoutes.addCommitControlOperations(adder, status);
  } else {
    // The exact reverse of the commit, so that each part is withdrawn before those that it was
    // built on. Any code but kControlCommit ends up here; callers should pass only commit and
    // uncommit.
    endRoutes.addUncommitControlOperations(adder, status);
    if (exportInPlace.expectsUncommitControlOperation(status)) adder.add(exportInPlace.getUncommitControlOperation(status), status);
    routes.addUncommitControlOperations(adder, status);
    timebase->addControlOperations(code, adder, status);
  }
}
}
