#include "tChassisSampleClock.h"
#include "numbers.h"
#include "errorCodes.h"

// How the sample clock of a chassis comes to its source, divisor, rate and delays.
namespace nKVOVX100 {
namespace {
enum : i32 { kErrorModuleRefusesRate = -201093, kErrorDivisorWithExternalClock = -201100 };

void resetOnModule(iTimingExpert& module, tAttributeKey<f64> key, tStatus2& status) {
  if (auto* attribute = attributeOf(module, key, status)) attribute->resetToDefaultAndCommit(status);
}

// A module that follows a reference clock can't tell its limits without a rate.
void pushRate(iTimingExpert& module, const f64k& rate, bool wantsDefault, tStatus2& status) {
  auto* own = attributeOf(module, kSampleRate, status);
  if (!own) return;
  if ((wantsDefault || !rate.known) && !attributeOf(module, kReferenceTimebaseSource, status))
    own->resetToDefaultAndCommit(status);
  else
    pushValue(*own, rate.getValue(status), status);
}
}

f64k tChassisSampleClock::getRequestedRate(tStatus2& status) {
  if (isSet(divisor)) return getTimebaseRate(status) / f64k(divisor.getRequestedValue());
  return {rate.getRequestedValue(), isSet(rate)};
}

void tChassisSampleClock::selectSampleRate(i32 timingType, const tChassisInputChannels& channels, tStatus2& status) {
  if (status.isFatal()) return;
  tSelection selection{.isOnDemand = timingType == kOnDemand};
  for (const auto& channel : channels.getAll()) selection.offsets.push_back(&channel->conversionOffset);
  selection.offsets.checkAllocation(status);

  resetModules(status);
  updateScanTiming(selection, status);
  findModuleLimits(selection, status);
  chooseTimebase(selection, status);
  terminal.setCoercedValue(owner->expand(owner->getEngineTerminal("SampleClock", status), status), status);
  chooseSource(timingType, selection, status);
  chooseDivisor(selection, status);
  if (status.isFatal()) return;
  chooseStartingRate(selection);
  agreeWithModules(selection, status);
  store(selection, chooseStartDelay(selection, status), status);
}

void tChassisSampleClock::resetModules(tStatus2& status) {
  const f64k wanted = getRequestedRate(status);
  for (iTimingExpert* module : *owner->modules) {
    pushRate(*module, wanted, true, status);
    resetOnModule(*module, kMaximumSampleRate, status);
  }
}

void tChassisSampleClock::updateModules(tStatus2& status) {
  for (iTimingExpert* module : *owner->modules)
    if (auto* timing = objectCast<iBRXCartridgeAITimingExpert>(module, status)) timing->updateFromChannels(status);
}

void tChassisSampleClock::updateScanTiming(tSelection& selection, tStatus2& status) {
  updateModules(status);
  computeScanTiming(selection, status);
}

void tChassisSampleClock::computeScanTiming(tSelection& selection, tStatus2& status) {
  if (status.isFatal()) return;
  // Stable, and without memory. Offsets nearer than this count as equal.
  constexpr f64 kSameOffset = 1e-9;
  auto& offsets = selection.offsets;
  for (std::size_t i = 1; i < offsets.size(); ++i)
    for (std::size_t at = i; at > 0 && tTolerantF64(offsets[at]->getRequestedValue(), kSameOffset) < offsets[at - 1]->getRequestedValue(); --at)
      std::swap(offsets[at], offsets[at - 1]);

  const tChassisRecord& chassis = *owner->chassis->product->chassis;
  const f64 baseRate = owner->chassis->product->timebases->rate;
  tScanTiming& scan = selection.scan;
  const f64 wantedRate = isSetByUser(convertRate) ? convertRate.getRequestedValue() : baseRate / getLimits().defaultConvertDivisor;
  scan.convertRate = baseRate / std::max(1u, floorToU32Tolerant(baseRate / wantedRate));
  scan.firstDelay = isSetByUser(convertDelay) ? convertDelay.getRequestedValue() : getLimits().firstConvertTicks / baseRate - chassis.convertOffset;
  for (const auto* offset : offsets) scan.firstDelay = std::max(scan.firstDelay, offset->getRequestedValue());
  scan.maximumRate = roundUpIntervalToTimebase(chassis.convertOffset, chassis.extraScanTime, scan.firstDelay, baseRate, scan.convertRate);

  if (selection.isOnDemand) scan.maximumRate = std::numeric_limits<f64>::max();
  for (iTimingExpert* module : *owner->modules)
    if (auto* reachable = attributeOf(*module, kReachableSampleRate, status))
      scan.maximumRate = std::min(scan.maximumRate, reachable->getValue(status));
}

void tChassisSampleClock::findModuleLimits(tSelection& selection, tStatus2& status) {
  selection.ceiling = selection.scan.maximumRate;
  bool replacesCeiling = rules.usesModuleTimebase;
  for (iTimingExpert* module : *owner->modules) {
    if (auto* highest = attributeOf(*module, kMaximumSampleRate, status)) {
      const f64 limit = highest->getValue(status);
      selection.ceiling = std::exchange(replacesCeiling, false) ? limit : std::min(selection.ceiling, limit);
    }
    if (auto* lowest = attributeOf(*module, kMinimumSampleRate, status)) selection.floor = std::max(selection.floor, lowest->getValue(status));
  }
}

// One that can be divided down to the rate, and that can count the start delay.
void tChassisSampleClock::chooseTimebase(tSelection& selection, tStatus2& status) {
  const f64k wanted = getRequestedRate(status);
  if (status.isFatal()) return;
  const tInputTimingRecord& limits = getLimits();
  timebase->candidates.reset();
  timebase->candidates.keepDivisible(wanted.known ? wanted : f64k(selection.ceiling), limits.sampleClockDivisor.minimum,
                                     limits.sampleClockDivisor.maximum);
  if (isSet(startDelay)) {
    const f64k seconds =
        convertDelayUnits(startDelay.getRequestedValue(), getTimebaseRate(status), wanted, startDelayUnits.getRequestedValue(), kSeconds, status);
    timebase->candidates.keepDivisible(f64k(1) / seconds, limits.startDelay.minimum, limits.startDelay.maximum);
  }
  timebase->resolveTimebase(status);
  selection.timebaseRate = timebase->getResolvedRate();
  // In Hz: half of what lies between 1 Hz and the next rate that the timebase gives. Higher rates are further apart.
  selection.tolerance = selection.timebaseRate.known ? 1 / (2 * selection.timebaseRate.value) : kRateTolerance;
}

void tChassisSampleClock::chooseSource(i32 timingType, tSelection& selection, tStatus2& status) {
  if (timingType != kOnDemand && timingType != kSampleClock) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  if (selection.isOnDemand)
    selection.source = tCIWString(nTerminals::kSoftware);
  else if (!isSet(source) || namesOnboardClock(source.getRequestedValue()))
    selection.source = owner->getEngineTerminal("SampleClockTimebase", status);
  else
    selection.source = source.getRequestedValue();
  selection.source.checkAllocation(status);
  selection.isDivided = isTimebaseTerminal(selection.source, status);
  if (selection.isDivided || selection.isOnDemand) return;

  // The engine neither divides nor delays a clock from outside.
  if (isSet(divisor) && !rules.dividesAnySource) tError(kErrorDivisorWithExternalClock).attribute(divisor).newline().attribute(source).raise(status);
  if (isSet(startDelay)) tError(rules.externalDelayError).attribute(startDelay).newline().attribute(source).raise(status);
  if (isSet(rate) && tellsAnotherRate(selection.source, rate.getRequestedValue()))
    refuseClockOfAnotherRate(selection.source, rate.getRequestedValue(), status);
}

tError& tChassisSampleClock::nameUnknownTimebase(tError&& error, bool hasLines) const {
  error.property(kSampleTimebaseSource, kUsageListedProperty).value(timebase->source.getCoercedValue());
  if (hasLines) error.newline();
  error.property(kSampleTimebaseRate, kUsageListedProperty).value(nTerminals::kUnknown);
  return hasLines ? error.newline() : error;
}

void tChassisSampleClock::chooseDivisor(tSelection& selection, tStatus2& status) {
  if (status.isFatal() || (!selection.isDivided && !rules.dividesAnySource)) return;
  if (!isSet(divisor) && !selection.timebaseRate.known)
    return nameUnknownTimebase(tError(kErrorTimebaseRateUnknown), true).attribute(rate).raise(status);
  const f64 needed = isSet(divisor) ? divisor.getRequestedValue() : selection.timebaseRate.value / rate.getRequestedValue();
  selection.divisor = floorToU32Tolerant(needed);
  if (rules.usesModuleTimebase) return;

  const auto [lowest, highest] = getLimits().sampleClockDivisor;
  if (selection.divisor < lowest) {
    const f64 limit = selection.timebaseRate.getValue(status) / lowest;
    tError(kErrorRateTooHigh).attribute(rate).newline().value(limit, kUsageMaximum).raise(status);
  } else if (std::floor(needed + kEqualityTolerance) > highest) {  // also where u32 ends
    selection.divisor = highest;
    status.setCode(kWarningRateBelowMinimum, "kvovru");
  }
}

void tChassisSampleClock::chooseStartingRate(tSelection& selection) {
  const f64k divided = selection.timebaseRate / f64k(selection.divisor);
  if (selection.isDivided) {
    selection.rate = divided;
  } else if (!selection.isOnDemand && (isSet(rate) || rules.dividesAnySource)) {
    selection.rate = isSet(rate) && !isSet(divisor) ? f64k(rate.getRequestedValue()) : divided;
    if (selection.rate.known && tTolerantF64(selection.rate.value, selection.tolerance) < selection.floor) selection.rate = selection.floor;
  }

  // The highest rate that the timebase can really give.
  if (rules.usesModuleTimebase || !selection.timebaseRate.known) return;
  const f64 timebaseRate = selection.timebaseRate.value;
  selection.ceiling = timebaseRate / std::max(1u, ceilToU32WithTolerance({timebaseRate / selection.ceiling, selection.tolerance}));
}

void tChassisSampleClock::proposeRate(const tSelection& selection, tStatus2& status) {
  for (iTimingExpert* module : *owner->modules) {
    pushRate(*module, selection.rate, false, status);
    offerValue(*module, kMaximumSampleRate, selection.ceiling, status);
  }
  if (status.isFatal()) return;
  tStatus2 ofModules;  // their error names attributes that the user never set
  updateModules(ofModules);
  if (!ofModules.isFatal() || ofModules == kStatusNoMemory)
    status.merge(ofModules);
  else
    tError(kErrorModuleRefusesRate)
        .property(kSampleRate, kUsageListedProperty)
        .value(selection.rate.known ? selection.rate.value : rate.getDefaultValue())
        .raise(status);
}

void tChassisSampleClock::checkRate(tSelection& selection, tStatus2& status) {
  if (status.isFatal() || !selection.rate.known) return;
  const f64 chosen = selection.rate.value;
  if (!isSet(divisor) && selection.timebaseRate.known) selection.divisor = floorToU32Tolerant(selection.timebaseRate.value / chosen);
  if (selection.isOnDemand || tTolerantF64(chosen, selection.tolerance) <= selection.ceiling) return;

  if (isSet(divisor)) {
    const u32 least = ceilToU32Tolerant(selection.timebaseRate.getValue(status) / selection.ceiling);
    tError(kErrorRateTooHigh).attribute(divisor).newline().value(least, kUsageMinimum).raise(status);
  } else if (isSet(rate)) {
    tError(kErrorRateTooHigh)
        .attribute(rate, kUsageListedProperty, kUsageRequestedValue)
        .value(chosen)
        .newline()
        .value(selection.ceiling, kUsageMaximum)
        .raise(status);
  } else {
    status.setCode(kStatusUnexpected, "kvovru");
  }
}

// In ticks of the timebase.
f64 tChassisSampleClock::chooseStartDelay(const tSelection& selection, tStatus2& status) {
  if (status.isFatal()) return 0;
  const i32 units = startDelayUnits.getRequestedValue();
  f64 ticks = getLimits().defaultStartDelay;
  if (selection.isDivided && isSet(startDelay)) {
    if (!selection.timebaseRate.known && (units == kSamplePeriods || units == kSeconds)) {
      tError error = nameUnknownTimebase(tError(kErrorDelayNeedsTimebaseRate), rules.hasLinesInDelayReport).attribute(startDelay);
      if (rules.hasLinesInDelayReport) error.newline();
      error.attribute(startDelayUnits).raise(status);
    }
    const f64k converted = convertDelayUnits(startDelay.getRequestedValue(), selection.timebaseRate, selection.rate, units, kTicks, status);
    if (!converted.known) status.setCode(kStatusUnexpected, "kvovru");
    ticks = converted.value;
  }

  const auto [shortest, longest] = getLimits().startDelay;
  if (ticks >= shortest && ticks <= longest) return ticks;
  const bool isLong = ticks > longest;
  const f64 limit = isLong ? longest : shortest;
  if (isSet(startDelay))
    tError(isLong ? kErrorDelayTooLong : kErrorDelayTooShort)
        .attribute(startDelay)
        .newline()
        .value(convertDelayUnits(limit, selection.timebaseRate, selection.rate, kTicks, units, status).value, isLong ? kUsageMaximum : kUsageMinimum)
        .raise(status);
  return limit;
}

void tChassisSampleClock::store(const tSelection& selection, f64 delayTicks, tStatus2& status) {
  const tCIWString fullSource = owner->expand(selection.source, status);
  const f64k delay = convertDelayUnits(delayTicks, selection.timebaseRate, selection.rate, kTicks, startDelayUnits.getRequestedValue(), status);
  if (status.isFatal()) return;
  for (std::size_t place = 0; place < selection.offsets.size(); ++place)
    selection.offsets[place]->setCoercedValue(selection.scan.firstDelay + static_cast<f64>(place) / selection.scan.convertRate, status);
  startDelay.setCoercedValue(delay.known ? delay.value : 0, status);
  maximumRate.setCoercedValue(selection.ceiling, status);
  rate.setCoercedValue(selection.rate.known ? selection.rate.value : 0, status);
  isRateKnown = selection.rate.known;
  convertDelay.setCoercedValue(selection.scan.firstDelay, status);
  convertRate.setCoercedValue(selection.scan.convertRate, status);
  divisor.setCoercedValue(selection.divisor, status);
  source.setCoercedValue(fullSource, status);
}
}
