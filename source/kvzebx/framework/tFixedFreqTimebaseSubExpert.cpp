/*
 * Settles which timebase a clock is divided from, writes the chosen rate and source back to the
 * attributes and compiles the route to the given destination. `initialize` must come first, as it
 * builds the chooser and ties the attributes; the rate can be told only after a timebase has been
 * configured.
 */
#include "tFixedFreqTimebaseSubExpert.h"

namespace nKVHARLEK_1_0 {
void tFixedFreqTimebaseSubExpert::initialize(iTaskFacade* task, const tDeviceIdentity& chassis, iTerminalUtilities& terminals,
                                             tZEBAttributeMap& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  timebases = tTimebaseChooser(
      *chassis.product, terminals, chassis.device,
      {.roundsRates = true, .tolerance = kRateTolerance, .knowsOtherDevices = true, .report = tConflictReport::kConflictingAttributes});
  attributes.add(std::tie(rate), status);
  route.initialize(task, chassis, terminals, attributes, status);
}

void tFixedFreqTimebaseSubExpert::configureTimebase(const tCIWString& destination, bool isClockExternal, tStatus2& status) {
  if (status.isFatal()) return;
  const tTimebase onboard = timebases.getOnboard();
  // With an external clock neither the rate nor the source that the user set is consulted.
  const tTimebaseChoice choice = isClockExternal ? tTimebaseChoice{onboard.rate, onboard.terminal} : timebases.choose(rate, route.source, status);
  if (status.isFatal()) return;
  isRateKnown = choice.rate.has_value();
  if (isRateKnown) rate.setCoercedValue(*choice.rate, status);
  route.source.setCoercedValue(choice.terminal, status);
  // The line before changes the attribute; the route compiles from its own copy of the name, which
  // needs setting too.
  route.setSource(choice.terminal);
  route.setDestination(destination);
  route.compileWithPolarity(status);
}

f64k tFixedFreqTimebaseSubExpert::getTimebaseRate(tStatus2& status) {
  const f64 value = rate.getValue(status);
  return isRateKnown && !status.isFatal() ? f64k(value) : f64k();
}
}
