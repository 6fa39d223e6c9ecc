/*
 * Settles the timebase and the sample rate of a chassis's analog inputs together with its modules.
 * The timebase is either the pair that was pushed from outside or the base class's choice. For the
 * rate, the clock proposes a value, takes the modules' answers and repeats until nothing changes.
 * Only then does it spend the time left in the sample period on extra conversion time, which it
 * pushes to the modules too.
 */
#include "chassisAIClocks.h"
#include "numbers.h"
#include "oversampleRoute.h"

namespace nKVOVX100 {
void tBRXChassisAISampleTimebaseSubExpert::initialize(const tChassisTimingContext& newOwner, tDeferredRoutingSettings& newRouting, tStatus2& status) {
  tChassisSampleTimebase::initialize(newOwner, newRouting, status);
  newOwner.attributes->add(std::tie(referenceRate, referenceSource, chosenRate, chosenTerminal), status);
  // Start values only: `isImposed` goes by the states of the two attributes, not by what they
  // contain.
  chosenRate.setAllValues(0, status);
  chosenTerminal.setAllValues({}, status);
}

// Both have to be pushed by an expert. A rate without a terminal, or the reverse, leaves the
// choice to the chassis.
bool tBRXChassisAISampleTimebaseSubExpert::isImposed() const {
  return chosenRate.getState() == nKVVIQ200::kStateExpert && chosenTerminal.getState() == nKVVIQ200::kStateExpert;
}

void tBRXChassisAISampleTimebaseSubExpert::resolveTimebase(tStatus2& status) {
  if (!isImposed()) return tChassisSampleTimebase::resolveTimebase(status);
  // The base class isn't asked here, so all that later steps read is set by hand: rate, source,
  // terminal and the flag that the rate is known.
  rate.setCoercedValue(chosenRate.getRequestedValue(), status);
  source.setCoercedValue(chosenTerminal.getRequestedValue(), status);
  terminal.setCoercedValue(chosenTerminal.getRequestedValue(), status);
  isRateKnown = true;
}

void tBRXChassisAISampleTimebaseSubExpert::noteFallback(const tTimebaseChoice& choice, tStatus2& status) {
  // Otherwise the chassis's fallback would overwrite the imposed timebase.
  if (!isImposed()) store(choice, status);
}

void tBRXChassisAISampleTimebaseSubExpert::useFastTerminals(tCIWString& from, tCIWString& to, tStatus2& status) {
  // The leading `::` below is needed because this method hides the free function of the same name.
  const i32 role = readValue(*owner->attributes, kSyncRole, status);
  ::nKVHARLEK_1_0::useFastTerminals({tOversampleTaker::kInputChassis, *owner->chassis, *owner->task, *owner->terminals, role}, from, to, status);
}

namespace {
constexpr f64 kLongestExtraTime = 1e-5;  // s, added to each conversion
constexpr u32 kMaximumRounds = 10000;
constexpr i32 kErrorNoAgreement = -213708;
}

void tBRXChassisAISampleClockSubExpert::setModuleClocking(const tModuleClocking& clocking) {
  constexpr i32 kErrorDelayWithDeltaSigma = -201429;
  // Assigns a whole new set of rules, so members not listed return to their defaults and no delay
  // error stays from an earlier call.
  rules = {.dividesAnySource = clocking.sharesOwnTimebase,
           .usesModuleTimebase = clocking.usesReferenceClock,
           .isRouteOff = clocking.usesReferenceClock && clocking.isPerChannelMode};
  if (clocking.isDeltaSigma) rules.externalDelayError = kErrorDelayWithDeltaSigma;
}

f64k tBRXChassisAISampleClockSubExpert::getTimebaseRate(tStatus2& status) {
  if (!rules.usesModuleTimebase) return tChassisSampleClock::getTimebaseRate(status);
  // The first module that has the attribute decides. If none has it, the result is a default
  // `f64k`.
  for (iTimingExpert* module : *owner->modules)
    if (auto* own = attributeOf(*module, kSampleTimebaseRate, status)) return own->getValue(status);
  return {};
}

void tBRXChassisAISampleClockSubExpert::resetModules(tStatus2& status) {
  // Removes the extra time of an earlier search first, so that it doesn't weigh on the new
  // agreement.
  pushExtraConversionTime(0, status);
  tChassisSampleClock::resetModules(status);
}

void tBRXChassisAISampleClockSubExpert::pushExtraConversionTime(f64 seconds, tStatus2& status) {
  // Modules without the attribute are skipped, and a value that the user has set stays, so the
  // search below can't change it.
  for (iTimingExpert* module : *owner->modules)
    if (auto* extra = attributeOf(*module, kExtraConvertTime, status); extra && !isSetByUser(*extra)) pushValue(*extra, seconds, status);
}

// Each module may raise a proposal to the next rate that it has, until all stay.
void tBRXChassisAISampleClockSubExpert::agreeWithModules(tSelection& selection, tStatus2& status) {
  u32 rounds = 0;
  do {
    // Round 10001 sets the error. `takeModuleAnswers` then returns false because the status is
    // fatal, which ends the loop.
    if (++rounds > kMaximumRounds) status.setCode(kErrorNoAgreement, "kvovru");
    proposeRate(selection, status);
  } while (selection.rate.known && takeModuleAnswers(selection, status));

  checkRate(selection, status);
  // Without a known rate there is no period to fit into, so the longest time is used.
  if (selection.rate.known) return searchExtraConversionTime(selection, status);
  pushExtraConversionTime(kLongestExtraTime, status);
  updateScanTiming(selection, status);
}

bool tBRXChassisAISampleClockSubExpert::takeModuleAnswers(tSelection& selection, tStatus2& status) {  // true: there must be another round
  bool hasChanged = false;
  // Kept for the whole round: each module is compared with the same proposal, although
  // `selection.rate` may already have risen.
  const f64 proposed = selection.rate.value;
  // A rate that was typed to some decimals may lie a little above the module's own, which then holds.
  const auto hasSameDivisor = [&](f64 answer) {
    const f64k& timebaseRate = selection.timebaseRate;
    return timebaseRate.known && tTolerantF64(timebaseRate.value / answer, kEqualityTolerance) == timebaseRate.value / proposed;
  };
  for (iTimingExpert* module : *owner->modules) {
    if (auto* own = attributeOf(*module, kSampleRate, status); own && tTolerantF64(own->getValue(status), selection.tolerance) != proposed) {
      const f64 answer = own->getCoercedValue();
      // The highest answer wins: 1200 and 1100 to a proposal of 1000 give 1200. A lower one with
      // another divisor isn't taken but still asks for another round.
      if (answer > selection.rate.value || hasSameDivisor(answer)) selection.rate = answer;
      hasChanged = true;
    }
    // The ceiling only falls, to the lowest maximum of the modules.
    if (auto* highest = attributeOf(*module, kMaximumSampleRate, status); highest && highest->getValue(status) < selection.ceiling) {
      selection.ceiling = highest->getCoercedValue();
      hasChanged = true;
    }
  }
  return hasChanged && !status.isFatal();
}

// Multiplexers settle better the more time they get: the most that still lets a scan fit into a sample period, by halving.
void tBRXChassisAISampleClockSubExpert::searchExtraConversionTime(tSelection& selection, tStatus2& status) {
  constexpr f64 kResolution = 6.25e-9;  // s, one period of 160 MHz
  // Not a mere query: it pushes the time to the modules and recomputes the scan, so the last call
  // decides what remains in force.
  const auto rateWith = [&](f64 extraTime) {
    pushExtraConversionTime(extraTime, status);
    updateScanTiming(selection, status);
    return tTolerantF64(selection.scan.maximumRate, selection.tolerance);
  };
  f64 fits = 0, tooLong = kLongestExtraTime;
  tTolerantF64 rateThatFits = selection.ceiling, rateTooLow = rateWith(tooLong);
  // Stops early when both ends give the same rate, since more time then makes no difference.
  // Otherwise the interval halves from 10 µs and falls below the resolution after at most 11
  // steps.
  while (!status.isFatal() && rateTooLow != rateThatFits && tooLong - fits >= kResolution) {
    const f64 middle = (fits + tooLong) / 2;
    const tTolerantF64 reached = rateWith(middle);
    // Merely reaching the sample rate counts as too long; the scan has to be faster than that,
    // beyond the tolerance.
    const bool isTooLong = reached <= selection.rate.value;
    (isTooLong ? tooLong : fits) = middle;
    (isTooLong ? rateTooLow : rateThatFits) = reached;
  }
  // The last trial may have been too long, so the time that fits is pushed again.
  rateWith(fits);
}
}
