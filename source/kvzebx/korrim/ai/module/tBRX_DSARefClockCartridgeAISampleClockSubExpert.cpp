/*
 * Picks the oversampling factor through the converter's timing mode instead of searching the
 * factors by rate. An analysis gathers what the channels ask of their filters, finds a mode that
 * suits them and the rate, writes it back to the channels, and takes the oversampling record whose
 * factor equals the mode's step. Limits and divisor follow from that record, so the mode has to be
 * chosen before them. The mode also gives the converter delay, which is used to line the start up
 * with slower modules.
 */
#include "tBRX_DSARefClockCartridgeAISampleClockSubExpert.h"
#include "attributeAccess.h"
#include "capabilityLookups.h"
#include "numbers.h"

namespace nKVOVX100 {
constexpr i32 kErrorFiltersCannotBeAligned = -201424;

void tBRX_DSARefClockCartridgeAISampleClockSubExpert::analyze(tStatus2& status) {
  // Read from the first channel on behalf of all, so the list must not be empty. It comes first
  // because getScanTicks() depends on it while the mode is chosen.
  isPerChannelMode = readValue(*timing.channels.getAll().front(), kInputTransferCondition, status) == kPerChannelMode;
  beginAnalysis(status);
  setTimebaseRate(timing.timebases.rate);
  chooseADCTimingMode(status);
  // Reached when the converter has no modes, or when no record has the chosen mode's step as its
  // factor.
  if (!oversampling) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;

  // A scan takes whole conversions.
  const tTickLimits& divisors = timing.limits.sampleClockDivisor;
  const f64 factor = oversampling->factor;
  // A scan of 300 ticks with a factor of 256 becomes 512, which caps a 12.8 MHz timebase at 25
  // kHz.
  const u32 scanTicks = saturateTo<u32>(std::ceil(getScanTicks() / factor) * factor);
  const f64 highest = std::min({timebaseRate / divisors.minimum, maximumRate.getValue(status), timebaseRate / scanTicks});
  updateRateLimits(timebaseRate / divisors.maximum / factor, highest, status);
  timerDivisor = coerceDivisor(oversampling->factor, status);
  finishAnalysis(status);
}

// That the module needs to hand on a sample of each channel.
u32 tBRX_DSARefClockCartridgeAISampleClockSubExpert::getScanTicks() const {
  const std::span<const u32> table = timing.converter.scanTicks;
  // The table is indexed by channel count, and counts beyond its end use the last entry: 6
  // channels with 4 entries read the fourth. At least one channel is required, since a count of 0
  // would wrap the index.
  return isPerChannelMode || table.empty() ? 1 : table[std::min<std::size_t>(timing.channels.getCount(), table.size()) - 1];
}

void tBRX_DSARefClockCartridgeAISampleClockSubExpert::chooseADCTimingMode(tStatus2& status) {
  if (!timing.converter.modes) return;
  const tConversionMode* mode = findMode(collectFilterWishes(status), status);
  if (status.isFatal()) return;

  // The highest resolution can't do without the filter.
  for (const auto& channel : timing.channels.getAll())
    if (tAttribute<u32>* enable = needAttribute(*channel, kFilterEnable, status))
      enable->setCoercedValue(mode->code == kHighResolutionCode || enable->getRequestedValue(), status);
  timing.channels.setADCTimingMode(*timing.converter.modes, *mode, status);

  const auto found = std::ranges::find(getTable().records, mode->step, &tOversamplingRecord::factor);
  if (found != getTable().records.end()) oversampling = &*found;
}

auto tBRX_DSARefClockCartridgeAISampleClockSubExpert::collectFilterWishes(tStatus2& status) const -> tFilterWishes {
  tFilterWishes wishes;
  tAttribute<f64>* cutoff = nullptr;
  bool doCutoffsDiffer = false;
  for (const auto& channel : timing.channels.getAll()) {
    const tAttribute<u32>* enable = needAttribute(*channel, kFilterEnable, status);
    cutoff = timing.converter.modes->filterCount ? attributeOf(*channel, kFilterCutoff, status) : nullptr;
    // Channels whose filter switch the user hasn't set have no say, not even by their cutoff. One
    // channel switched off is enough to mark the whole module.
    if (!enable || !isSetByUser(*enable)) continue;
    if (!enable->getRequestedValue()) {
      wishes.isSwitchedOff = true;
    } else if (cutoff && isSetByUser(*cutoff)) {
      if (!wishes.cutoff) wishes.cutoff = cutoff->getRequestedValue();
      doCutoffsDiffer |= *wishes.cutoff != cutoff->getRequestedValue();
    }
  }
  if (doCutoffsDiffer && cutoff) tError(kErrorValuesDiffer).conflicting(*cutoff, kUsageValue).raise(status);
  return wishes;
}

const tConversionMode* tBRX_DSARefClockCartridgeAISampleClockSubExpert::findMode(const tFilterWishes& filters, tStatus2& status) {
  const u32 requestedCode = timing.getADCTimingCode(tAIScanlist::kRequested, status);
  // A mode set by the user comes first, unless it is the automatic one. After it, a filter
  // switched off leads to high speed, then a cutoff decides, and last the automatic search or the
  // table's default.
  if (timing.channels.isADCTimingModeSet(status) && requestedCode != kAutomaticCode) {
    if (requestedCode == kHighResolutionCode && filters.isSwitchedOff)
      tError(kErrorConflictingAttributes)
          .property(kFilterEnable, kUsageListedProperty)
          .enumeration(kFilterEnable, 0, kUsageConflictingValue)
          .property(kADCTimingMode, kUsageHeader)
          .enumeration(kADCTimingMode, codeToADCTimingMode(requestedCode, status))
          .raise(status);
    return timing.findConversionMode(requestedCode, status);
  }
  if (filters.isSwitchedOff) return timing.findConversionMode(kHighSpeedCode, status);

  const tConversionModes& table = *timing.converter.modes;
  const u32 periodTicks = floorToU32Tolerant(timebaseRate / rate.getValue(status));
  // The shortest period that a mode may need to support: the longer of the one at the maximum rate
  // and the scan. At 12.8 MHz, a maximum of 50 kHz gives 256 ticks, so a scan of 300 decides.
  const u32 leastTicks = std::max(ceilToU32Tolerant(timebaseRate / maximumRate.getValue(status)), getScanTicks());
  if (filters.cutoff) {
    // A separate status keeps a failed search from failing the analysis; the record with the
    // smallest step is used instead.
    tStatus2 noneFits;
    const tConversionMode* mode = findFirstRecordForRate(table.modes, periodTicks, leastTicks, *filters.cutoff, noneFits);
    return mode ? mode : findSmallestStepRecord(table.modes, status);
  }
  return requestedCode == kAutomaticCode ? findModeWithin(periodTicks, leastTicks, status) : timing.findConversionMode(table.defaultCode, status);
}

f64 tBRX_DSARefClockCartridgeAISampleClockSubExpert::getConverterDelay(tStatus2& status) {
  const u32 code = timing.getADCTimingCode(tAIScanlist::kCoerced, status);
  const tConversionMode* mode = code == kNoTimingCode || code == kAutomaticCode ? nullptr : timing.findConversionMode(code, status);
  return mode ? mode->delay / getTimerRate() : 0;
}

void tBRX_DSARefClockCartridgeAISampleClockSubExpert::computeDelayCounts(tStatus2& status) {
  setStartDelay(0, status);

  // Beside a module with slower filters the converters start later, by what the difference leaves over whole sample periods.
  const f64 ownDelay = getConverterDelay(status), wantedDelay = filterDelay.getRequestedValue();
  if (status.isFatal() || ownDelay <= 0 || wantedDelay <= ownDelay) return;
  // Whole sample periods are left out. With an own delay of 1 ms, a wanted one of 3.3 ms and a
  // rate of 2 kHz, 2.3 ms modulo 0.5 ms leaves 0.3 ms, or 24000 ticks of an 80 MHz timer.
  const f64 extraTicks = std::fmod(wantedDelay - ownDelay, 1 / rate.getValue(status)) * getTimerRate();
  // Saturating keeps an oversized sum large, so that the limit check below catches it instead of
  // seeing a wrapped value.
  startDelay = saturateTo<u32>(startDelay + std::ceil(extraTicks));
  if (startDelay <= kMostStartDelay) return;
  if (!isSetByUser(filterDelay)) status.setCode(kErrorFiltersCannotBeAligned, "kvovru");
  tError(kErrorUnsupportedValue)
      .property(kExtraSyncDelay, kUsageRequestedValue)
      .value((kMostStartDelay - extraTicks) / getTimerRate(), kUsageMaximum)
      .raise(status);
}

void tBRX_DSARefClockCartridgeAISampleClockSubExpert::compile(const tDeferredRoutes& deferred, tStatus2& status) {
  timing.record.convertDelay = 0;
  compileConverters(deferred.syncPulse, status);
  tRouteEnds ends = getSourceRoute(kSlotInterrupt, deferred.timingEngine, status);
  // In this mode the interrupt route carries a constant low level in place of the slot's
  // interrupt. The modifier is reset too, since an inversion would make it constantly high.
  if (isPerChannelMode) {
    ends.source = timing.expandOnChassis(nTerminals::kLow, status);
    ends.modifiers = kKeepSignal;
  }
  timing.routes.compile(kInterruptRoute, ends, status);
}
}
