/*
 * Holds the clock work that the kinds of modules share: building routes into the module's slot,
 * rounding the sample clock's delay to timer ticks, and choosing a conversion mode by the time
 * available. The constructors add the clocks' attributes to the map that comes with the timing, so
 * requests reach them through that map. Most helpers are protected, for use by the derived clocks
 * in their own analysis and compilation.
 */
#include "tBRXCartridgeAISampleClockSubExpert.h"
#include "attributeAccess.h"
#include "capabilityLookups.h"
#include "numbers.h"
#include "tTimebaseChooser.h"

namespace nKVOVX100 {
constexpr i32 kWarningRateTooHigh = 200053;

tBRXCartridgeAISampleClockSubExpert::tBRXCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status) : timing(timing) {
  timing.attributes.add(std::tie(edge, maximumRate, rate, timingType, source), status);
}

void tBRXCartridgeAISampleClockSubExpert::resolveSource(tStatus2& status) {
  source.setCoercedValue(timing.expandOnModule(source.getRequestedValue(), status), status);
}

tRouteEnds tBRXCartridgeAISampleClockSubExpert::getSourceRoute(const char* line, tDeferredRoutingSettings* deferred, tStatus2& status,
                                                               bool invertsFalling) {
  // The signal is inverted when the two conditions agree. For a line that acts on rising edges, a
  // falling clock edge is inverted and a rising one kept; with invertsFalling false it is the
  // other way round.
  return {.source = source.getValue(status),
          .destinations = {timing.getSlotTerminal(line, status)},
          .modifiers = (edge.getValue(status) == kFalling) == invertsFalling ? kInvertSignal : kKeepSignal,
          .sourceAttribute = kSampleClockSource,
          .polarityAttribute = kSampleClockEdge,
          .device = timing.module.device,
          .deferred = deferred};
}

void tBRXCartridgeAISampleClockSubExpert::routeTimerToInterrupt(u32 number, const tGUID& defaultDevice, tStatus2& status) {
  const tRouteEnds ends{.source = timing.getSlotTerminal(kSlotTimer, status),
                        .destinations = {timing.getSlotTerminal(kSlotInterrupt, status)},
                        .device = defaultDevice};
  timing.routes.compile(number, ends, status);
}

void tBRXCartridgeAISampleClockSubExpert::routeTimerTimebase(u32 number, tStatus2& status) {
  timing.routes.compile(number, {.source = nTerminals::k80MHzTimebase, .destinations = {timing.getSlotTerminal(kSlotTimerTimebase, status)}}, status);
}

const tConversionMode* tBRXCartridgeAISampleClockSubExpert::findModeWithin(u32 ticks, u32 leastTicks, tStatus2& status) const {
  if (status.isFatal()) return nullptr;
  // Finding no mode within the limit is not an error for the caller, so that outcome goes into a
  // status of its own and the fastest mode is taken.
  tStatus2 noneFits;
  const tConversionMode* mode = findLargestStepWithinLimit(timing.converter.modes->modes, ticks, leastTicks, noneFits);
  return mode ? mode : findSmallestStepRecord(timing.converter.modes->modes, status);
}

tAttribute<f64>* tBRXCartridgeAISampleClockSubExpert::findOpenOffset(tBRXCartridgeAIChannelExpert& channel, tStatus2& status) {
  tAttribute<f64>* offset = needAttribute(channel, kConversionOffset, status);
  return offset && !isSetByUser(*offset) ? offset : nullptr;
}

void tSampleClockDelay::roundUp(tStatus2& status) {
  // At 80 MHz a delay of 30 ns is 2.4 ticks, which becomes 3 ticks or 37.5 ns. The tolerance keeps
  // a product that lies a hair above a whole number from costing another tick.
  seconds.setCoercedValue(std::ceil(seconds.getRequestedValue() * timerRate - kEqualityTolerance) / timerRate, status);
}

// Rounds to the nearest because seconds times rate may fall just short of the whole number that
// roundUp had chosen.
u32 tSampleClockDelay::getTicks(tStatus2& status) { return roundToU32(seconds.getValue(status) * timerRate); }

tBRX_ZEBBaseCartridgeAISampleClockSubExpert::tBRX_ZEBBaseCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status)
    : tBRXCartridgeAISampleClockSubExpert(timing, status) {
  timing.attributes.addAttribute(isAutomatic, status);
}

bool tBRX_ZEBBaseCartridgeAISampleClockSubExpert::wantsAutomaticTiming() const {
  // The user's choice wins even on demand; the rule below is only the default.
  if (isSetByUser(isAutomatic)) return isAutomatic.getRequestedValue();
  return !isOnDemand() && !timing.limits.isAutomaticTimingOff;
}

void tBRX_ZEBBaseCartridgeAISampleClockSubExpert::warnAboveOwnPaceLimit(tStatus2& status) const {
  if (tTolerantF64(rate.getRequestedValue(), kRateTolerance) > getOwnPaceLimit())
    tError(kWarningRateTooHigh).attribute(rate, kUsageProperty).value(timing.module.device, kUsageDevice).raise(status);
}

void tBRX_ZEBBaseCartridgeAISampleClockSubExpert::chooseConversionMode(u32 ticksPerConversion, tStatus2& status) {
  const tConversionModes* table = timing.converter.modes;
  if (!table) return;
  const bool isDefault = !timing.channels.isADCTimingModeNonDefault(status);
  const u32 requestedCode = timing.getADCTimingCode(tAIScanlist::kRequested, status);
  // A default mode may be too slow for the rate. It is then replaced by one that fits, unless the
  // module runs at its own pace or the user has turned automatic timing off.
  const bool mustKeepUp = isDefault && wantsAutomaticTiming() && !runsAtOwnPace();

  const tConversionMode* mode = nullptr;
  // On demand there is no rate to keep up with, so high resolution comes first. Otherwise the time
  // left decides for an automatic request or a default that must keep up, and the default or
  // requested code decides in all other cases.
  if (isOnDemand() && timing.isModeLeftToClock(status))
    mode = timing.findConversionMode(kHighResolutionCode, status);
  else if (requestedCode == kAutomaticCode || mustKeepUp)
    mode = findModeWithin(ticksPerConversion, 1, status);
  else
    mode = timing.findConversionMode(isDefault ? table->defaultCode : requestedCode, status);
  if (mode) timing.channels.setADCTimingMode(*table, *mode, status);
}
}
