/*
 * Works out how fast a multiplexed converter can go from one channel to the next, and how long the
 * first conversion waits after the sample clock. The analysis goes from the converter's limits to
 * a source, a divisor and a delay, all counted in ticks of the 80 MHz timebase, and stores the
 * outcome as coerced attributes. The getters and compile read those attributes back, so they need
 * a finished analysis. compile then fills the timing record and routes the timebase, the timer's
 * pulse and the module's convert clock.
 */
#include "tBRX_ZEBCartridgeAIConvertClockSubExpert.h"
#include "numbers.h"
#include "tTimebaseChooser.h"

namespace nKVOVX100 {
namespace {
enum tRoute : u32 { kTimebaseRoute = kFirstTimebaseRoute, kExportRoute = kFirstConvertClockRoute, kConvertRoute };
constexpr i32 kErrorConvertRateTooHigh = -200335, kWarningConvertRateTooLow = 200018;

constexpr f64 kSlowChannelRate = 100;  // Hz, the most that each of their channels can do

// Equal units return at once, before either is checked. Otherwise only seconds and ticks convert:
// 1 µs at 80 MHz is 80 ticks. Another pair sets an error and yields 0.
f64 convertTimeUnits(f64 time, f64 timebaseRate, i32 from, i32 to, tStatus2& status) {
  if (from == to) return time;
  if (from == kSeconds && to == kTicks) return time * timebaseRate;
  if (from == kTicks && to == kSeconds) return time / timebaseRate;
  status.setCode(kStatusUnexpected, "kvovru");
  return 0;
}

// Reports the refused attribute together with the limit it broke. The callers carry on and still
// return a value, which counts only if the status is not fatal.
template <class T, class tLimit>
void refuse(i32 code, const tAttribute<T>& attribute, const tLimit& limit, u32 limitUsage, tStatus2& status) {
  tError(code).attribute(attribute).newline().value(limit, limitUsage).raise(status);
}
}

tBRX_ZEBCartridgeAIConvertTimebaseSubExpert::tBRX_ZEBCartridgeAIConvertTimebaseSubExpert(const tModuleTiming& timing, tStatus2& status)
    : timing(timing) {
  timing.attributes.addAttribute(source, status);
}

f64 tBRX_ZEBCartridgeAIConvertTimebaseSubExpert::getRate(tStatus2& status) {
  // The rate is returned even after this error, so a caller can go on dividing by it until it
  // checks the status.
  if (source.getValue(status) != k80MHzSource) status.setCode(kStatusUnexpected, "kvovru");
  return 80e6;
}

void tBRX_ZEBCartridgeAIConvertTimebaseSubExpert::compile(tStatus2& status) {
  // Names the terminal directly instead of reading `source`, which getRate has already held to
  // this one value.
  const tRouteEnds ends{.source = nTerminals::k80MHzTimebase,
                        .destinations = {timing.getSlotTerminal(kSlotTimerTimebase, status)},
                        .sourceAttribute = kConvertTimebase};
  timing.routes.compile(kTimebaseRoute, ends, status);
}

tBRX_ZEBCartridgeAIConvertClockSubExpert::tBRX_ZEBCartridgeAIConvertClockSubExpert(const tModuleTiming& timing, tStatus2& status)
    : timing(timing), timebase(timing, status) {
  timing.attributes.add(std::tie(edge, delay, delayUnits, maximumRate, extraTime, rate, source, divisor), status);
}

void tBRX_ZEBCartridgeAIConvertClockSubExpert::analyze(tStatus2& status) {
  const f64 timebaseRate = timebase.getRate(status);
  const tConverterLimits converter = findConverterLimits(timebaseRate, status);
  const tCIWString terminal = resolveSource(status);
  // After a failure the limits may be all zero. A maximum rate of 0 would make any divisor look
  // too fast and add a second, misleading error.
  if (status.isFatal()) return;

  // The chassis offers extra time for settling, which only a rate that nobody has asked for can take.
  const f64 extra = isSet(divisor) || isSet(rate) ? 0 : ceilToU32(timebaseRate * extraTime.getRequestedValue()) / timebaseRate;
  // A least period of 4 µs and 10 µs of extra time make 14 µs, hence a divisor of 1120 and about
  // 71.4 kHz. If a rate or divisor was asked for, this period is not used.
  const u32 chosenDivisor = chooseDivisor(timebaseRate, extra + converter.leastPeriod, converter, status);
  const u32 delayTicks = chooseDelayTicks(timebaseRate, status);

  // Goes back in the units of the request: 200 ticks read as 2.5e-6 if these are seconds.
  delay.setCoercedValue(convertTimeUnits(delayTicks, timebaseRate, kTicks, delayUnits.getRequestedValue(), status), status);
  maximumRate.setCoercedValue(converter.maximumRate, status);
  extraTime.setCoercedValue(extra, status);
  // Computed from the divisor, so it shows what the timer really does. A request for 30 kHz gives
  // 2666.67, cut to 2666, and reads back as about 30007.5 Hz.
  rate.setCoercedValue(timebaseRate / chosenDivisor, status);
  source.setCoercedValue(terminal, status);
  divisor.setCoercedValue(chosenDivisor, status);
}

auto tBRX_ZEBCartridgeAIConvertClockSubExpert::findConverterLimits(f64 timebaseRate, tStatus2& status) const -> tConverterLimits {
  const u32 channelCount = getScanChannelCount(timing.channels.getAll(), status);
  u32 leastTicks = timing.getConversionTicks(channelCount), fastestTicks = leastTicks;
  if (timing.converter.modes) {
    // The chosen mode sets the default period, the fastest one the limit for requests. Both keep
    // at least the ticks that the number of channels calls for.
    const tConversionMode *chosen = timing.findChosenMode(status), *fastest = timing.findFastestMode(status);
    if (status.isFatal()) return {};
    leastTicks = std::max(leastTicks, chosen->step);
    fastestTicks = std::max(fastestTicks, fastest->step);
  }

  tConverterLimits limits{leastTicks, leastTicks / timebaseRate, timebaseRate / fastestTicks};
  if (!hasSlowChannels(timing.input.model)) return limits;
  // Four channels at 100 Hz each need 400 conversions a second, or 200000 ticks apiece. Rounding
  // down leaves a little room: three channels get 266666 ticks, so a request for exactly 300 Hz
  // stays within the limit.
  const u32 slowTicks = floorToU32(timebaseRate / (kSlowChannelRate * channelCount));
  // Either value is replaced only if it would take a channel beyond its 100 Hz; a converter that
  // is slower anyway keeps its own limits.
  if (limits.maximumRate / channelCount > kSlowChannelRate) limits.maximumRate = timebaseRate / slowTicks;
  if (1 / limits.leastPeriod / channelCount > kSlowChannelRate) limits.leastPeriod = slowTicks / timebaseRate;
  return limits;
}

// Only the module's timer can be the source, by any of its names.
tCIWString tBRX_ZEBCartridgeAIConvertClockSubExpert::resolveSource(tStatus2& status) const {
  const tCIWString timer = timing.getTimerTerminal(status);
  const tCIWString& requested = source.getRequestedValue();
  // An unset source and the names of the onboard clock are settled here, without comparing
  // terminals. All accepted names end as the timer's full terminal, which compile then routes.
  const bool isOnboard = !isSet(source) || namesOnboardClock(requested);
  if (isOnboard || timing.terminals.isSameTerminal(requested, timer, timing.module.device, status)) return timer;

  const tVector<tCIWString> allowed{u"", nTerminals::kOnboardClock, timing.getSlotTerminal(kSlotTimer, status)};
  allowed.checkAllocation(status);
  refuse(kErrorUnsupportedValue, source, allowed, kUsageAllowedValues, status);
  return {};
}

// By the divisor that was asked for, else by the rate, else by `period`.
u32 tBRX_ZEBCartridgeAIConvertClockSubExpert::chooseDivisor(f64 timebaseRate, f64 period, const tConverterLimits& converter, tStatus2& status) const {
  const tTickLimits& range = timing.limits.convertDivisor;
  // The divisor wins over the rate if both are set. Rounding down makes the clock a trace faster
  // than requested rather than slower.
  const u32 wanted = isSet(divisor) ? divisor.getRequestedValue()
                                    : floorToU32Tolerant(isSet(rate) ? timebaseRate / rate.getRequestedValue() : period * timebaseRate);
  const u32 chosen = std::clamp(wanted, range.minimum, range.maximum);
  // Compared with a tolerance, since the rounding above can lift a request for just the maximum
  // slightly over it.
  const bool isTooFast = tTolerantF64(timebaseRate / chosen, kRateTolerance) > converter.maximumRate;
  if (!isSet(divisor) && !isSet(rate)) {
    // This period comes from the converter's own limits, so no request can be blamed for a rate
    // that is too high.
    if (isTooFast) status.setCode(kStatusUnexpected, "kvovru");
    return chosen;
  }

  // Too slow a request only earns a warning and gets the largest divisor. One below the smallest
  // divisor is an error, even though `chosen` has been clamped into the range.
  if (wanted > range.maximum) status.setCode(kWarningConvertRateTooLow, "kvovru");
  if (wanted >= range.minimum && !isTooFast) return chosen;
  if (!isSet(divisor))
    refuse(kErrorConvertRateTooHigh, rate, converter.maximumRate, kUsageMaximum, status);
  else if (wanted < range.minimum)
    refuse(kErrorConvertRateTooHigh, divisor, range.minimum, kUsageMinimum, status);
  else
    refuse(kErrorConvertRateTooHigh, divisor, converter.leastTicks, kUsageMaximum, status);
  return chosen;
}

u32 tBRX_ZEBCartridgeAIConvertClockSubExpert::chooseDelayTicks(f64 timebaseRate, tStatus2& status) const {
  // The least delay contains the chassis's share, which compile takes off again: 20 ticks of the
  // chassis and 10 of the module make 30, and the record gets 10.
  const u32 least = getChassisDelayTicks() + timing.limits.convertDelay.minimum, most = timing.limits.convertDelay.maximum;
  if (!isSet(delay)) return std::min(least, most);

  constexpr f64 kResolution = 1e-8;  // what lies below it is no reason for another tick
  const i32 units = delayUnits.getRequestedValue();
  // In seconds this cuts to whole steps of 10 ns. A request of 1.004 µs becomes 1 µs and takes 80
  // ticks, where 80.32 would have been rounded up to 81.
  const f64 wanted = convertTimeUnits(std::floor(delay.getRequestedValue() / kResolution) * kResolution, timebaseRate, units, kTicks, status);
  const u32 ticks = units == kTicks ? ceilToU32(wanted) : ceilToU32Tolerant(wanted);
  // The limits are converted to the units of the request, so that the user can compare them with
  // the value that was set.
  if (ticks < least) refuse(kErrorDelayTooShort, delay, convertTimeUnits(least, timebaseRate, kTicks, units, status), kUsageMinimum, status);
  if (ticks > most) refuse(kErrorDelayTooLong, delay, convertTimeUnits(most, timebaseRate, kTicks, units, status), kUsageMaximum, status);
  return ticks;
}

f64 tBRX_ZEBCartridgeAIConvertClockSubExpert::getDelay(i32 units, tStatus2& status) {
  return convertTimeUnits(delay.getValue(status), timebase.getRate(status), delayUnits.getValue(status), units, status);
}

void tBRX_ZEBCartridgeAIConvertClockSubExpert::compile(tStatus2& status) {
  timebase.compile(status);
  // Rounded to the nearest tick, because a delay kept in seconds may come back as slightly less or
  // more than a whole number.
  timing.record.convertDelay = roundToU32(getDelay(kTicks, status)) - getChassisDelayTicks();
  timing.record.convertDivisor = divisor.getValue(status);
  timing.record.isClocked = 1;

  // The line acts on falling edges.
  const tCIWString line = timing.getSlotTerminal(kSlotConvertPulse, status);
  // A source that acts on its rising edge is inverted, so that the line falls at that moment. One
  // that acts on its falling edge passes unchanged.
  const tRouteEnds toLine{.source = source.getValue(status),
                          .destinations = {line},
                          .modifiers = edge.getValue(status) == kFalling ? kKeepSignal : kInvertSignal,
                          .sourceAttribute = kConvertClockSource,
                          .polarityAttribute = kConvertClockEdge,
                          .device = timing.module.device};
  timing.routes.compile(kConvertRoute, toLine, status);
  const tCIWString moduleClock = timing.expandOnModule(nTerminals::kAIConvertClock, status);
  // Starts at the line and not at the timer, so the module's clock gets the pulse with the
  // polarity it has there.
  timing.routes.compile(kExportRoute, {.source = line, .destinations = {moduleClock}, .device = timing.module.device}, status);
}
}
