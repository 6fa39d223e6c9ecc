/*
 * Times a module whose conversions start together on one pulse. The analysis picks the converters'
 * mode from the requested period, asks timeConversion channel by channel when a conversion is
 * complete and how often it can repeat, and publishes the lowest of these rates as the maximum. On
 * the way, the two helpers that work with a mode leave samplePeriod behind. compile has to come
 * afterwards, since it writes that value, the delay and the divisor into the record before it lays
 * the routes.
 */
#include "tBRX_SZEBCartridgeAISampleClockSubExpert.h"
#include "attributeAccess.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
enum tRoute : u32 { kTimerRoute = kFirstSampleClockRoute, kTimebaseRoute, kConvertRoute, kExportRoute, kSourceRoute };

constexpr u32 kP4420TickUnit = 80;                   // the program of the OV-P4420 counts a conversion in steps of so many ticks
constexpr u32 kAutomaticConversionTicks = 40800000;  // of the other models
}

tBRX_SZEBCartridgeAISampleClockSubExpert::tBRX_SZEBCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status)
    : tBRX_ZEBBaseCartridgeAISampleClockSubExpert(timing, status) {
  timing.attributes.addAttribute(delay.seconds, status);
  const tTimerSource timer = timing.limits.timerSource;
  // The comparison goes by the order of the enumerators, so moving one of them changes which
  // sources pass here.
  if (timer < tTimerSource::kSlotTimer || timer > tTimerSource::kSampleClock) status.setCode(kStatusUnexpected, "kvovru");
}

void tBRX_SZEBCartridgeAISampleClockSubExpert::analyze(tStatus2& status) {
  const u32 sensorTicks = getSensorTicks(status);
  const u32 periodTicks = floorToU32Tolerant(timing.timebases.rate / rate.getRequestedValue());
  // A sensor's ticks are part of the conversion, so the mode may only fill the rest of the period.
  // The minimum keeps the unsigned difference from wrapping: 1000 ticks with 300 for the sensor
  // leave 700, while 200 with 300 leave 0.
  chooseConversionMode(periodTicks - std::min(periodTicks, sensorTicks), status);

  // Only some ways to time a conversion tell these two.
  samplePeriod = 0;
  // Stands before the loop, because timeAtOwnPace may give slowRateLimit a coerced value there.
  restoreRequestedValues(status, timing.slowRateLimit);

  // Starts at infinity, so the first timed channel sets it and later ones can only lower it: 5000
  // Hz and then 2000 Hz leave 2000 Hz.
  f64 highestRate = tConversion().maximumRate;
  for (const auto& channel : timing.channels.getAll()) {
    // A channel without an open offset is not timed at all, so it neither lowers the highest rate
    // nor sets samplePeriod.
    if (tAttribute<f64>* offset = findOpenOffset(*channel, status)) {
      const tConversion conversion = timeConversion(*channel, sensorTicks, status);
      pushValue(*offset, conversion.offset, status);
      highestRate = std::min(highestRate, conversion.maximumRate);
    }
    // Zero for each channel, as no conversion waits for another one.
    channel->setChannelSampleAttribute(0.0, status);
  }

  // The module gives its samples in the order of its inputs.
  timing.channels.sort(
      [&](tBRXCartridgeAIChannelExpert& channel) { return static_cast<i32>(channel.getTerminalSubExpert().getMultiplexerCodes(status).positive); });

  maximumRate.setCoercedValue(highestRate, status);
  isAutomatic.setCoercedValue(wantsAutomaticTiming(), status);
  resolveSource(status);
  delay.roundUp(status);
}

// What a temperature sensor in the scan adds to each conversion.
u32 tBRX_SZEBCartridgeAISampleClockSubExpert::getSensorTicks(tStatus2& status) const {
  const auto isSensor = [&](const auto& channel) {
    const tUsage usage = channel->getTerminalSubExpert().getMeasurementTableIndex(status);
    return usage == tUsage::kBuiltInSensor || usage == tUsage::kThermistor || usage == tUsage::kThermocouple;
  };
  // The model is tested first, so other models get 0 without a look at their channels. One sensor
  // is enough to lengthen the conversions of the whole scan.
  return timing.input.model == kModelWithSensorPerInput && std::ranges::any_of(timing.channels.getAll(), isSensor) ? timing.converter.sensorTicks : 0;
}

// The order of the cases is a ranking: the module's own pace beats listed delays, and these beat
// the table of modes. Where a list exists but lacks the channel, the default result has offset 0
// and an infinite rate, which leaves the maximum as it is.
auto tBRX_SZEBCartridgeAISampleClockSubExpert::timeConversion(const tBRXCartridgeAIChannelExpert& channel, u32 sensorTicks, tStatus2& status)
    -> tConversion {
  if (runsAtOwnPace()) return timeAtOwnPace(sensorTicks, status);
  if (!timing.converter.channelDelays.empty()) {
    const tChannelDelay* listed = timing.findChannelDelay(channel);
    if (!listed) return {};
    f64 rounded = 0;  // the channel keeps the time that is listed
    return {listed->ticks / timing.timebases.rate, getRateFor(listed->ticks, rounded)};
  }
  if (timing.converter.modes) return timeByMode(sensorTicks, status);

  tConversion conversion;
  // One call fills both members: the rate is returned, and the offset comes back through the
  // reference.
  conversion.maximumRate = getRateFor(timing.getConversionTicks(timing.channels.getCount()), conversion.offset);
  return conversion;
}

// Nothing here depends on the channel, so a repeated call stores the same period and limit again.
// With a timebase of 1 MHz, a step of 20000 ticks and no sensor, samplePeriod becomes 20 ms and
// the slow rate limit 50 Hz.
auto tBRX_SZEBCartridgeAISampleClockSubExpert::timeAtOwnPace(u32 sensorTicks, tStatus2& status) -> tConversion {
  const tConversionMode* mode = timing.findChosenMode(status);
  if (!mode) return {};
  const f64 timebaseRate = timing.timebases.rate, step = mode->step + sensorTicks;
  samplePeriod = ceilToU32Tolerant(step / timebaseRate * kMillisecondsPerSecond);
  timing.slowRateLimit.setCoercedValue(timebaseRate / step, status);
  warnAboveOwnPaceLimit(status);
  return {.offset = 0, .maximumRate = getOwnPaceLimit()};
}

// The period follows the chosen mode, but the maximum rate follows the fastest one the scan may
// still get, since a higher sample rate can still lead to that mode. At 1 MHz, a chosen step of
// 10000 and a fastest step of 1000 give a period of 10 ms and a maximum of 1000 Hz.
auto tBRX_SZEBCartridgeAISampleClockSubExpert::timeByMode(u32 sensorTicks, tStatus2& status) -> tConversion {
  const tConversionMode *chosen = timing.findChosenMode(status), *fastest = timing.findFastestMode(status);
  // A failed look-up returns null, so this has to precede the first use of either pointer.
  if (status.isFatal()) return {};
  const f64 timebaseRate = timing.timebases.rate;
  samplePeriod = ceilToU32Tolerant((chosen->step + sensorTicks) / timebaseRate * kMillisecondsPerSecond);
  return {.offset = ((isOnDemand() ? chosen : fastest)->delay + sensorTicks) / timebaseRate,
          .maximumRate = timebaseRate / (fastest->step + sensorTicks)};
}

// The highest rate with conversions of so many ticks, and when one is complete. On demand the chassis's own times come on top.
f64 tBRX_SZEBCartridgeAISampleClockSubExpert::getRateFor(u32 ticks, f64& offset) const {
  // 2000 ticks at 10 MHz give an offset of 0.2 ms and, unless on demand, a rate of 5000 Hz.
  offset = ticks / timing.timebases.rate;
  if (!isOnDemand()) return timing.timebases.rate / ticks;
  const tProductDescriptor& carrier = *timing.module.carrier;
  const f64 chassisRate = carrier.timebases->rate / carrier.analogInput->timing->defaultConvertDivisor;
  return roundUpIntervalToTimebase(carrier.chassis->convertOffset, carrier.chassis->extraScanTime, offset, timing.timebases.rate, chassisRate);
}

void tBRX_SZEBCartridgeAISampleClockSubExpert::compile(const tDeferredRoutes& deferred, tStatus2& status) {
  timing.record.convertDelay = delay.getTicks(status);
  timing.record.convertDivisor = getConversionTicks(status);
  timing.record.samplePeriod = samplePeriod;

  routeTimerToInterrupt(kTimerRoute, timing.module.parent, status);
  routeTimerTimebase(kTimebaseRoute, status);
  routeConvertPulse(deferred.timingEngine, status);
  timing.routes.compile(kSourceRoute, getSourceRoute(kSlotTimer, deferred.timingEngine, status), status);
}

u32 tBRX_SZEBCartridgeAISampleClockSubExpert::getConversionTicks(tStatus2& status) {
  if (timing.input.model == kP4420Model) {
    const u32 code = timing.getADCTimingCode(tAIScanlist::kCoerced, status);
    // The look-up gets a status of its own, so that its error is replaced by the one below.
    tStatus2 lookUp;
    const tConversionMode* mode = timing.findConversionMode(code, lookUp);
    if (!mode) status.setCode(kStatusUnexpected, "kvovru");
    // A missing mode has just made the status fatal, which keeps the null pointer from being read.
    // The step is rounded up to a multiple of 80: 1000 becomes 1079 / 80 = 13 units, or 1040
    // ticks, and 960 stays 960.
    return status.isFatal() ? 0 : (mode->step + kP4420TickUnit - 1) / kP4420TickUnit * kP4420TickUnit;
  }
  if (timing.input.model != kModelTimedByStep) return isAutomatic.getValue(status) ? kAutomaticConversionTicks : 0;
  const tConversionMode* mode = timing.findChosenMode(status);
  return mode ? mode->step : 0;
}

// The line acts on falling edges, and the module takes it as its sample clock.
void tBRX_SZEBCartridgeAISampleClockSubExpert::routeConvertPulse(tDeferredRoutingSettings* deferred, tStatus2& status) {
  const tCIWString line = timing.getSlotTerminal(kSlotConvertPulse, status);
  const tGUID& module = timing.module.device;
  // Both branches compile the same route number, so the line has one driver: the source of the
  // sample clock itself, or the timer with its signal inverted.
  if (timing.limits.timerSource == tTimerSource::kSampleClock)
    timing.routes.compile(kConvertRoute, getSourceRoute(kSlotConvertPulse, deferred, status, false), status);
  else
    timing.routes.compile(
        kConvertRoute,
        {.source = timing.getTimerTerminal(status), .destinations = {line}, .modifiers = kInvertSignal, .device = module, .deferred = deferred},
        status);

  const tCIWString moduleClock = timing.expandOnModule(engineTerminal(kEngineAI, "SampleClock", status), status);
  timing.routes.compile(kExportRoute, {.source = line, .destinations = {moduleClock}, .device = module, .deferred = deferred}, status);
}
}
