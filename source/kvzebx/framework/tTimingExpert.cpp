/*
 * Prepares the sample clock of a task, either divided from a timebase or taken from a signal
 * outside. Initialization hands the same task, device and attribute map to the filter, the clock
 * route and the timebase, then opens the filter lines of the current segment. Later, selecting the
 * timebase records in `isClockExternal` where the clock comes from, and resolving the rate
 * branches on that flag, so the selection has to come first.
 */
#include "tTimingExpert.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "tError.h"
#include "timebaseDivision.h"

namespace nKVOVX100 {
void tTimingExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, const iAttributeHash& keys,
                               const tCIWString& sampleClock, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  identity = chassis;
  terminals = &newTerminals;
  attributes.initialize(task, keys, status);
  attributes.add(std::tie(sampleRate, timebaseDivisor, sampleClockTerminal), status);
  sampleClockFilter.initialize(attributes, status);
  sampleClockRoute.initialize(task, identity, *terminals, attributes, status);
  timebase.initialize(task, identity, *terminals, attributes, status);
  sampleClockTerminal.setAllValues(fullTerminal(*terminals, identity, segment, sampleClock, status), status);
  openSegment(status);
}

// Filter lines belong to one segment, so a change of segment fetches them anew and hands them to
// the filter again.
void tTimingExpert::openSegment(tStatus2& status) {
  filterLines = openFilterLines(task, identity, *terminals, segment, status);
  sampleClockFilter.reserveLine(filterLines, status);
}

void tTimingExpert::setSegment(u32 newSegment, tStatus2& status) {
  if (status.isFatal()) return;
  timebase.route.setSegment(newSegment);
  sampleClockRoute.setSegment(newSegment);
  // Before `initialize` there is no product, so only the number is kept, and `initialize` then
  // opens the lines of that segment. Setting the same segment again reopens nothing.
  if (std::exchange(segment, newSegment) != newSegment && identity.product) openSegment(status);
}
void tTimingExpert::setSpansSegments(bool isSpanning, tStatus2& status) {
  if (status.isFatal()) return;
  timebase.route.setSpansSegments(isSpanning);
  sampleClockRoute.setSpansSegments(isSpanning);
}

void tTimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList(adder, status).addNested(code, timebase.route, sampleClockRoute);
}

void tTimingExpert::selectTimebase(const tCIWString& destination, bool isClocked, tStatus2& status) {
  if (status.isFatal()) return;
  isClockExternal = !sampleClockRoute.isSourceOnboardClock(status);
  if (isClocked)
    timebase.configureTimebase(destination, isClockExternal, status);
  else
    timebase.route.release(status);
}

// An outside clock whose rate was left at its default gets 0, which stands for unknown. If a rate
// was set, it must fit a source whose name tells its rate: 20MHzTimebase with 1000 Hz is refused.
tTimingExpert::tSampleClock tTimingExpert::resolveSampleClockRate(const tCIWString& destination, const tDivisors& divisors, bool isClocked,
                                                                  tStatus2& status) {
  if (!isClocked) sampleClockRoute.release(status);
  if (!isClocked || status.isFatal()) return {};
  compileSampleClockRoute(destination, status);
  if (!isClockExternal)
    divideTimebase(divisors, status);
  else if (sampleRate.getState() == nKVVIQ200::kStateDefault)
    sampleRate.setCoercedValue(0.0, status);
  else if (const tCIWString& source = sampleClockRoute.source.getRequestedValue();
           tellsAnotherRate(source, sampleRate.getValue(status), kFixedClocks))
    refuseClockOfAnotherRate(source, sampleRate.getValue(status), status);
  return {sampleRate.getValue(status), isClockExternal ? &sampleClockRoute.source : nullptr};
}

void tTimingExpert::compileSampleClockRoute(const tCIWString& destination, tStatus2& status) {
  tAttribute<tCIWString>& source = sampleClockRoute.source;
  // For the onboard clock the source is coerced to its default, so the route starts at a real
  // terminal and not at an empty name or the word OnboardClock.
  if (sampleClockRoute.isSourceOnboardClock(status)) source.setCoercedValue(source.getDefaultValue(), status);
  sampleClockRoute.setSource(source.getCoercedValue());
  sampleClockRoute.setDestination(destination);
  // The filter looks at the route, so both ends must be set before it; the group it returns then
  // limits how the route is compiled.
  const char* group = sampleClockFilter.locate(sampleClockRoute, identity, *terminals, segment, status);
  sampleClockRoute.compileWithPolarity(group, status);
}

// Works from the requested rate, not the coerced one, so a repeated compile does not build on an
// earlier rounding. The highest rate told to the user follows from the smallest divisor: 100 MHz
// and a minimum of 100 give 1 MHz.
void tTimingExpert::divideTimebase(const tDivisors& divisors, tStatus2& status) {
  const f64k timebaseRate = timebase.getTimebaseRate(status);
  ::nKVHARLEK_1_0::divideTimebase({.timebaseRate = timebase.rate, .sampleRate = sampleRate, .divisor = timebaseDivisor},
                                  {.timebase = timebaseRate,
                                   .wantedRate = sampleRate.getRequestedValue(),
                                   .minimum = divisors.minimum,
                                   .maximum = divisors.maximum,
                                   .highestRate = timebaseRate.value / divisors.minimum,
                                   .round = divisors.round},
                                  status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tTimingExpert);
