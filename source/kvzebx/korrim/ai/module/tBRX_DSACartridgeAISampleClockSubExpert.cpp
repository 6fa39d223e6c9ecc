/*
 * Fits the wanted sample rate to an oversampling factor times a divisor of the timebase, then
 * derives the reported delays, the timing record and the routes from that pair. An analysis
 * restores the requested values, fixes the timebase rate and its tolerance, sets the rate limits,
 * picks the pair, and finishes by writing back the rate and the delays. Factor, divisor and start
 * delay stay in members that compiling reads, so an analysis has to come first. The base class
 * holds the shared steps; the derived class picks the pair and supplies the converter's own delay.
 */
#include "tBRX_DSACartridgeAISampleClockSubExpert.h"
#include "attributeAccess.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
constexpr u32 kTimerLatency = 2;  // ticks that the slot's timer adds to its start delay
}

tBRX_DSABaseCartridgeAISampleClockSubExpert::tBRX_DSABaseCartridgeAISampleClockSubExpert(const tModuleTiming& newTiming, tStatus2& status)
    : tBRXCartridgeAISampleClockSubExpert(newTiming, status), timebase(timing, status) {
  timing.attributes.add(std::tie(minimumRate, timebaseDivisor, delay.seconds, syncPulseSource, syncPulseDelay, filterDelay, extraSyncDelay), status);
}

void tBRX_DSABaseCartridgeAISampleClockSubExpert::beginAnalysis(tStatus2& status) {
  timebase.prepare(status);
  if (getTable().records.empty()) status.setCode(kStatusNullReference, "kvovru");

  // What an earlier analysis has made of these must not narrow this one.
  restoreRequestedValues(status, rate, maximumRate);
  // Null means that nothing is chosen yet: the search in analyze() then takes its first record
  // unconditionally, and compileConverters() reports an error instead of using a stale choice.
  oversampling = nullptr;
}

void tBRX_DSABaseCartridgeAISampleClockSubExpert::setTimebaseRate(f64 newRate) {
  timebaseRate = newRate;
  // At 12.8 MHz this is about 3.9e-8. It absorbs rounding in quotients that should be whole, and
  // serves for tick counts as well as for rates.
  rateTolerance = 1 / (2 * newRate);
}

// A lower maximum that the chassis has pushed is kept, as far as a divisor gives it.
void tBRX_DSABaseCartridgeAISampleClockSubExpert::updateRateLimits(f64 lowest, f64 highest, tStatus2& status) {
  const f64 limit = maximumRate.getValue(status);
  const bool isNarrowed = isSet(maximumRate) && tTolerantF64(highest, rateTolerance) > limit;
  maximumRate.setCoercedValue(isNarrowed ? findRateUpTo(limit) : highest, status);
  if (!isNarrowed) minimumRate.setCoercedValue(lowest, status);
}

// With a timebase of 12.8 MHz, a limit of 30 kHz and a factor of 256 the quotient 1.67 rounds up
// to 2, which gives 25 kHz; a divisor of 1 would exceed the limit. A divisor list then moves the
// result up to the next listed value. The fastest rate over all records wins.
f64 tBRX_DSABaseCartridgeAISampleClockSubExpert::findRateUpTo(f64 limit) const {
  const tOversamplingTable& table = getTable();
  f64 best = 0;
  for (const tOversamplingRecord& record : table.records) {
    u32 divisor = ceilToU32(timebaseRate / limit / record.factor - rateTolerance);
    if (const auto listed = std::ranges::lower_bound(table.divisors, divisor); listed != table.divisors.end()) divisor = *listed;
    if (table.divisors.empty() && table.divisorCount > 0) divisor = std::max(divisor, 1u);
    if (divisor != 0) best = std::max(best, timebaseRate / (f64{1} * record.factor * divisor));
  }
  return best;
}

u32 tBRX_DSABaseCartridgeAISampleClockSubExpert::coerceDivisor(u32 factor, tStatus2& status) {
  const tOversamplingTable& table = getTable();
  // Rounding down keeps the rate from falling below the wanted one: 12.8 MHz over 12 kHz is 1066
  // ticks, and a factor of 256 leaves 4, so 12.5 kHz. The tolerance is added first, lest a
  // quotient just under a whole number lose a tick.
  const u32 divisor = floorToU32(rateTolerance + timebaseRate / rate.getValue(status)) / factor;
  if (table.divisors.empty()) return divisor <= table.divisorCount ? divisor : 0;
  // The list must ascend. Once values outside it are turned away, upper_bound can't return the
  // first entry, so stepping back one is valid and lands on the largest listed divisor that fits.
  if (table.divisors.front() == 0 || divisor < table.divisors.front() || divisor > table.divisors.back()) return 0;
  return *std::prev(std::ranges::upper_bound(table.divisors, divisor));
}

void tBRX_DSABaseCartridgeAISampleClockSubExpert::finishAnalysis(tStatus2& status) {
  resolveSource(status);
  const u32 totalDivisor = oversampling->factor * timerDivisor;
  // A rate that already matches within the tolerance stays as requested, free of rounding noise. A
  // total of 0 leaves the rate alone and avoids the division.
  if (totalDivisor != 0 && tTolerantF64(timebaseRate / totalDivisor, rateTolerance) != rate.getValue(status))
    rate.setCoercedValue(timebaseRate / totalDivisor, status);
  timebaseDivisor.setCoercedValue(totalDivisor, status);
  updateDelayAttributes(status);
  updateChannelDelays(status);
}

u32 tBRX_DSABaseCartridgeAISampleClockSubExpert::getTicksPerTimebasePeriod(tStatus2& status) {
  return static_cast<u32>(saturateTo<i32>(std::ceil(getTimerRate() / timebase.getRate(status))));
}

void tBRX_DSABaseCartridgeAISampleClockSubExpert::setStartDelay(f64 settlingTicks, tStatus2& status) {
  const f64 oversampleRate = timebase.getRate(status);
  // Settling is converted from timebase ticks to timer ticks, one timebase period is added, and
  // the timer's own latency is taken off. With 64 settling ticks at 12.8 MHz and a timer at 80 MHz
  // that is 400 + 7 - 2 = 405. The factor of f64{1} makes the subtraction floating-point; in u32 a
  // period of 1 tick would wrap.
  const f64 ownTicks = settlingTicks * getTimerRate() / oversampleRate + (f64{1} * getTicksPerTimebasePeriod(status) - kTimerLatency);
  const f64 ticks = ceilToU32(extraSyncDelay.getValue(status) * getTimerRate()) + ownTicks;
  if (ticks >= kMostStartDelay)
    tError(kErrorUnsupportedValue)
        .property(kExtraSyncDelay, kUsageRequestedValue)
        .value((kMostStartDelay - ownTicks) / getTimerRate(), kUsageMaximum)
        .property(kSampleTimebaseRate)
        .value(oversampleRate)
        .raise(status);
  if (!status.isFatal()) startDelay = floorToU32Tolerant(ticks);
}

// From the sync pulse to the first sample, with and without the delay that the chassis adds to align its modules.
void tBRX_DSABaseCartridgeAISampleClockSubExpert::updateDelayAttributes(tStatus2& status) {
  computeDelayCounts(status);
  const f64 converterDelay = getConverterDelay(status);
  // Undoes the period and latency terms of setStartDelay(), so 405 becomes 400 ticks again.
  // computeDelayCounts() must have run before, since it sets the start delay used here.
  const f64 ticks = f64{1} * startDelay + kTimerLatency - getTicksPerTimebasePeriod(status);
  const f64 extraTicks = ceilToU32(extraSyncDelay.getValue(status) * getTimerRate());
  syncPulseDelay.setCoercedValue(converterDelay + ticks / getTimerRate(), status);
  filterDelay.setCoercedValue(converterDelay + (ticks - extraTicks) / getTimerRate(), status);
}

void tBRX_DSABaseCartridgeAISampleClockSubExpert::updateChannelDelays(tStatus2& status) {
  const f64 sampleRate = timerDivisor == 0 ? 0 : timebaseRate / (timerDivisor * oversampling->factor);
  for (const auto& channel : timing.channels.getAll()) {
    if (tAttribute<f64>* offset = findOpenOffset(*channel, status)) {
      if (const tChannelDelay* listed = timing.findChannelDelay(*channel))
        pushValue(*offset, listed->ticks / timing.timebases.rate, status);
      else
        status.setCode(timing.converter.channelDelays.empty() ? i32{kStatusUnexpected} : kErrorValueNotKnown, "kvovru");
    }
    channel->setChannelSampleAttribute(0.0, status);

    const f64 seconds = timerDivisor == 0 ? 0 : getFilterDelay(*channel, sampleRate, status);
    const bool isInPeriods = readValue(*channel, kInputDelayUnits, status) == kSamplePeriods;
    if (auto* inputDelay = needAttribute(*channel, kInputDelay, status))
      inputDelay->setCoercedValue(isInPeriods ? seconds * sampleRate : seconds, status);
  }
}

// From a channel's terminals to its sample, in s: the analog filter of its range, and the digital one unless the converter's mode tells that.
f64 tBRX_DSABaseCartridgeAISampleClockSubExpert::getFilterDelay(tBRXCartridgeAIChannelExpert& channel, f64 sampleRate, tStatus2& status) const {
  const auto coversRate = [&](const tFilterRecord& filter) { return tTolerantF64(filter.maximumRate, rateTolerance) >= sampleRate; };
  const auto filter = std::ranges::find_if(oversampling->filters, coversRate);
  if (filter == oversampling->filters.end()) status.setCode(kStatusUnexpected, "kvovru");
  const u32 transferCondition = static_cast<u32>(readValue(channel, kInputTransferCondition, status));
  const bool isFiltered = readValue(channel, kFilterEnable, status);
  const tScaledDecimalRange range = channel.getRange(status);
  const i32 wiring = static_cast<i32>(channel.getWiring(status));
  // Has to stay ahead of the uses of the filter below, which is the end iterator when no record
  // covers the rate.
  if (status.isFatal()) return 0;

  const f64 analogDelay = nKVOVRLP100::tDiscreteSampleRateCaps::lookupRate(filter->delays, range, wiring, transferCondition, isFiltered, status);
  if (timing.timebases.hasReferenceClock) return analogDelay;
  // Entry 0 is for a divisor of 1, entry 1 for even divisors and entry 2 for odd ones from 3 up.
  // The caller has already ruled out 0.
  const f64 parityTicks = filter->parityDelays[timerDivisor == 1 ? 0 : timerDivisor % 2 + 1];
  // Divisor times factor is one sample period in timebase ticks, so the record counts quarters of
  // a period: a divisor of 4, a factor of 64 and a value of 2 give 128 ticks.
  const f64 divisorTicks = timerDivisor * filter->divisorDelay * oversampling->factor * 0.25;
  return analogDelay + (filter->sampleDelay / sampleRate + parityTicks / timebaseRate + divisorTicks / timebaseRate);
}

void tBRX_DSABaseCartridgeAISampleClockSubExpert::compileConverters(tDeferredRoutingSettings* syncPulseRoutes, tStatus2& status) {
  if (!oversampling) status.setCode(kStatusNullReference, "kvovru");  // no analysis has passed
  if (status.isFatal()) return;
  timebase.compile(status);
  computeDelayCounts(status);
  nKVOVR100::tTimingControllerRecord& record = timing.record;
  record.convertDivisor = 0;
  record.timerDivisor = timerDivisor;
  record.oversampling = oversampling->factor;
  // In whole milliseconds, rounded up, and taken from the maximum rate rather than the current
  // one: 51.2 kHz gives 1.
  record.samplePeriod = ceilToU32(kMillisecondsPerSecond / maximumRate.getValue(status));
  record.isTimerUsed = 1;
  record.ticksPerTimebasePeriod = getTicksPerTimebasePeriod(status);
  record.startDelay = startDelay;

  // The sync pulse reaches the module by the slot's convert line, which acts on falling edges.
  const tCIWString line = timing.getSlotTerminal(kSlotConvertPulse, status);
  const tRouteEnds toLine{.source = syncPulseSource.getValue(status),
                          .destinations = {line},
                          .modifiers = kInvertSignal,
                          .sourceAttribute = kSyncPulseSource,
                          .deferred = syncPulseRoutes};
  timing.routes.compile(kConvertPulseRoute, toLine, status);
  // The second leg, from the slot's line into the module, has no inversion of its own; the first
  // leg has already turned the edge.
  const tRouteEnds toModule{.source = line,
                            .destinations = {timing.expandOnModule(nTerminals::kSyncPulse, status)},
                            .device = timing.module.device,
                            .deferred = syncPulseRoutes};
  timing.routes.compile(kSyncPulseRoute, toModule, status);
}

void tBRX_DSACartridgeAISampleClockSubExpert::analyze(tStatus2& status) {
  beginAnalysis(status);
  if (status.isFatal()) return;
  setTimebaseRate(timebase.getRate(status));
  updateRateLimits(timebaseRate / timing.limits.sampleClockDivisor.maximum, timebaseRate / getLeastDivisor(), status);

  // The slowest rate that isn't below the wanted one, and for that the highest factor.
  for (const tOversamplingRecord& record : getTable().records) {
    const u32 divisor = coerceDivisor(record.factor, status);
    // The largest product is the slowest rate that still suffices. For 11 kHz from 12.8 MHz,
    // factors 64, 128 and 256 give 64 x 18 = 1152, 128 x 9 = 1152 and 256 x 4 = 1024, so 128 with
    // 9 wins. An equal product replaces the earlier choice, hence the highest factor wins a tie
    // only if the records ascend by factor. A divisor of 0 loses to any usable one.
    if (oversampling && oversampling->factor * timerDivisor > record.factor * divisor) continue;
    oversampling = &record;
    timerDivisor = divisor;
  }
  finishAnalysis(status);
  delay.roundUp(status);
}

// Factor times divisor.
f64 tBRX_DSACartridgeAISampleClockSubExpert::getLeastDivisor() const {
  const u32 least = timing.limits.sampleClockDivisor.minimum, factor = getTable().records.front().factor;
  if (timing.input.model != kModelLimitedByAlternativeRate) return least;
  // Caps the rate at what the alternative timebase would reach with the least divisor, then rounds
  // up to a multiple of the first record's factor. With 13.1072 MHz, an alternative of 12.8 MHz, a
  // least divisor of 256 and a factor of 64, the cap is 50 kHz, 4.096 becomes 5, and the result is
  // 320.
  return factor * std::ceil(timebaseRate / (timing.timebases.alternativeRate / least) / factor - rateTolerance);
}

f64 tBRX_DSACartridgeAISampleClockSubExpert::getConverterDelay(tStatus2& status) {
  return oversampling->tickDelay / timebaseRate + oversampling->sampleDelay / rate.getValue(status);
}

void tBRX_DSACartridgeAISampleClockSubExpert::computeDelayCounts(tStatus2& status) {
  constexpr f64 kFixedSettlingDivisor = 256, kFixedSettlingTicks = 97;
  const f64 oversampleRate = timebase.getRate(status);
  // On this model a rate of exactly 1/256 of the timebase, within the tolerance, settles in a
  // constant number of ticks; otherwise the count grows with the divisor.
  const bool isFixed = timing.input.model == kModelWithFixedSettling &&
                       tTolerantF64(rate.getValue(status), 1 / (2 * oversampleRate)) == oversampleRate / kFixedSettlingDivisor;
  setStartDelay(isFixed ? kFixedSettlingTicks : timerDivisor * oversampling->startDelay, status);
}

void tBRX_DSACartridgeAISampleClockSubExpert::compile(const tDeferredRoutes& deferred, tStatus2& status) {
  timing.record.convertDelay = delay.getTicks(status);
  compileConverters(deferred.syncPulse, status);
  routeTimerToInterrupt(kInterruptRoute, timing.module.device, status);
  timing.routes.compile(kSourceRoute, getSourceRoute(kSlotTimer, deferred.timingEngine, status), status);
  routeTimerTimebase(kTimerTimebaseRoute, status);
}
}
