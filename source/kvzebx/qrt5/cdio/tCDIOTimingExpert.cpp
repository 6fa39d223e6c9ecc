/*
 * Works out the timing of one direction of digital lines and hands it to the controller that a
 * derived class supplies. `initialize` collects the attributes of all parts in one set and applies
 * the product's defaults last. Each `compile` decides whether the task has a hardware clock, then
 * settles timebase, rate, triggers and exports in that order, since later steps read what earlier
 * ones left. With a clock the results go to the shared device node and the controller is
 * committed; without one the controller is withdrawn. `addControlOperations` later turns the same
 * state into the operations of each stage.
 */
#include "tCDIOTimingExpert.h"

#include "syncOffers.h"
#include "tDefault.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
constexpr i32 kErrorCannotRetrigger = -201320;
// A sample clock made from a timebase is that timebase over a whole number in this range, so 100
// MHz gives at most 50 MHz. The start delay counts ticks.
constexpr u32 kSmallestDivisor = 2, kLargestDivisor = kAllOnes, kShortestStartDelay = 2;
}

// The traits are kept by reference and must outlive the expert. The initializers read the
// parameter, not the member of the same name, so the order of the members does not matter.
tCDIOTimingExpert::tCDIOTimingExpert(const tCDIOTimingTraits& traits)
    : transferBlockSize(traits.blockSize), traits(traits), commonTime({.timestamps = traits.timestamps, .order = {.commitsRouteFirst = true}}) {}

// Only builds the error; the status learns of it when the caller raises it. The default argument
// is evaluated at the call, so the location is that of the rule that refused.
tError tCDIOTimingExpert::refuse(i32 code, std::source_location where) const { return errorOf(traits.sourceFile, code, where); }

// The capabilities are stored before the base class is initialized because its call reads the
// identity from them. The parts below then use the task, identity and terminals of the base, so
// they cannot move above it.
void tCDIOTimingExpert::initialize(iTaskFacade* newTask, iTerminalUtilities& newTerminals, const tCDIODeviceCapabilities& newCapabilities,
                                   tCDIODeviceNode& newNode, tStatus2& status) {
  capabilities = &newCapabilities;
  node = &newNode;
  tTimingExpert::initialize(newTask, capabilities->getIdentity(), newTerminals, traits.keys, traits.sampleClock, status);
  if (status.isFatal()) return;
  attributes.add(std::tie(samplesPerChannel, sampleMode, timingType, maximumRate, transferBlockSize, isRetriggered, watchdogInteraction, segmentInUse,
                          coordinatorID, timebaseTerminal),
                 status);
  maximumRate.setAllValues(0.0, status);
  segmentInUse.setAllValues(0, status);
  timebaseTerminal.setAllValues(fullTerminal(*terminals, identity, segment, traits.timebase, status), status);
  sampleClockExport.initialize(task, identity, *terminals, attributes, status);
  getController().initialize(task, identity.device, traits.controller, status);

  commonTime.initialize(task, identity, *this, attributes, status);
  commonTime.setSubsystemID(getPrimitiveID());
  startTrigger.initialize(task, identity, *terminals, attributes, traits.startTrigger, commonTime.startRouting, status);
  pauseTrigger.initialize(task, identity, *terminals, attributes, traits.pauseTrigger, status);
  setUp(status);
  reserveFilterLines(status);

  // The defaults are applied through the shared attribute set, so the triggers, the clock export
  // and `setUp` must have added theirs by now.
  applyDefaults(*identity.product, traits.defaults, attributes, status);
  updateRateStrategy.initialize(task, getPrimitiveID(), traits.rateRequest, attributes, status);
}

// Both triggers draw on the same `filterLines`, the start trigger first. `setSegment` runs this
// again when the segment changes.
void tCDIOTimingExpert::reserveFilterLines(tStatus2& status) {
  startTrigger.reserveFilterLine(filterLines, status);
  pauseTrigger.reserveFilterLine(filterLines, status);
}

// A null result without an error here means that the device does not offer the attribute: it is
// not in the set, it needs absolute time on a chassis without it, or it needs a clock filter that
// the product lacks.
iAttribute* tCDIOTimingExpert::queryTimingAttributePtr(u32 id, tStatus2& status) {
  iAttribute* attribute = attributes.getAttributePtr(id, status);
  if (!attribute) return nullptr;
  if (needsCommonTime(id)) return keepsTime() ? attribute : nullptr;
  if ((id == kTiming8941 || id == kTiming8942 || id == kTiming8943) && !capabilities->digitalExtension->hasSampleClockFilter) return nullptr;
  // A terminal's name depends on the segment, so the attribute is brought up to date before the
  // caller sees it.
  updateTimingTerminalAttribute({identity, *terminals, traits.terminalAttributes, segment}, attribute, status);
  return attribute;
}

void tCDIOTimingExpert::setSegment(u32 newSegment, tStatus2& status) {
  pushValue(segmentInUse, newSegment, status);
  if (status.isFatal()) return;
  // Compared before the base class is told, since `segment` may already be the new one afterwards
  // and the filter lines would then not be reserved again.
  const bool isOther = newSegment != segment;
  tTimingExpert::setSegment(newSegment, status);
  if (isOther) reserveFilterLines(status);  // each segment has its own
  sampleClockExport.setSegment(newSegment);
  startTrigger.setSegment(newSegment);
  pauseTrigger.setSegment(newSegment);
  commonTime.setSegment(newSegment);
}

void tCDIOTimingExpert::setSpansSegments(bool isSpanning, tStatus2& status) {
  // Leaves before the flag changes, so that after an error the flag and the parts below still
  // agree.
  if (status.isFatal()) return;
  spansSegments = isSpanning;
  tTimingExpert::setSpansSegments(isSpanning, status);
  sampleClockExport.setSpansSegments(isSpanning);
  startTrigger.setSpansSegments(isSpanning);
  pauseTrigger.setSpansSegments(isSpanning);
}

void tCDIOTimingExpert::prepareTriggers(tStatus2& status) {
  if (status.isFatal()) return;
  commonTime.timestamps.analyze(status);
  startTrigger.prepare(status);
}

// Compilation

void tCDIOTimingExpert::compile(u64 bufferSize, tStatus2& status) {
  if (status.isFatal()) return;
  // Joining comes first because the next line asks whether the domain is the task's own.
  commonTime.domain.join(status);
  if (keepsTime() && !commonTime.domain.isOwn()) prepareTriggers(status);
  // The start trigger was given this routing in `initialize`. Emptying it here and settling it at
  // the end of `compileTriggers` keeps a route of an earlier compile from lingering.
  commonTime.startRouting.clear(status);

  // What an earlier compile has worked out may be for a clock which the task no longer has.
  restoreRequestedValues(status, sampleRate, timebaseDivisor, sampleClockRoute.source);
  // Comes before the timebase is chosen, so that the choice is made for the rate that will be
  // used.
  keepRateAboveMinimum(status);
  chooseTiming(status);
  compileTimebase(status);
  checkRateLimits(status);
  const tSampleClock clock = resolveSampleClockRate(traits.sampleClock, {kSmallestDivisor, kLargestDivisor}, isHardwareTimed, status);
  compileRates(status);
  commonTime.timestamps.compile(status, isHardwareTimed);
  compileTriggers(clock, status);
  sampleClockExport.compileExportedSignal(traits.sampleClock, 0, status);
  compileOwnSignals(status);

  if (isHardwareTimed)
    compileController(bufferSize, status);
  else
    getController().uncommit(status);
}

// A rate that is too low is replaced by the minimum with a warning, and the compile goes on.
void tCDIOTimingExpert::keepRateAboveMinimum(tStatus2& status) {
  const tTimebaseRecord& timebases = *identity.product->timebases;
  // The slowest timebase is the product's rate over its largest divisor: 100 MHz with divisors 1,
  // 5 and 1000 gives 100 kHz. An empty list counts as divisor 1, as `max` must not be given an
  // empty range.
  const f64 slowestTimebase = timebases.rate / (timebases.divisors.empty() ? 1 : std::ranges::max(timebases.divisors));
  const f64 minimum = std::floor(slowestTimebase / kLargestDivisor);
  if (sampleRate.getValue(status) >= minimum) return;
  refuse(kWarningRateBelowMinimum).raise(status);
  sampleRate.setCoercedValue(minimum, status);
}

void tCDIOTimingExpert::chooseTiming(tStatus2& status) {
  const i32 type = timingType.getValue(status);
  if (type == kOnDemand && sampleMode.getValue(status) == kSinglePoint)
    refuse(kErrorSinglePointWithoutClock).attribute(timingType).newline().attribute(sampleMode).raise(status);
  // Any other type leaves the flag as it was, so a derived class with further types has to decide
  // about them in its override.
  if (type == kSampleClock || type == kOnDemand) isHardwareTimed = type == kSampleClock;
}

void tCDIOTimingExpert::compileTimebase(tStatus2& status) {
  if (status.isFatal()) return;
  const f64k rate(sampleRate.getValue(status), timebaseDivisor.getState() == nKVVIQ200::kStateDefault);
  const f64 onboardLimit = getMaximumOnboardRate();
  // In ticks of the product's timebase: 100 MHz with a limit of 10 MHz gives 10. Without a
  // positive limit, or with one above the timebase's rate, it is 1.
  const f64 ticksOfShortestPeriod = onboardLimit > 0 ? std::max(identity.product->timebases->rate / onboardLimit, 1.0) : 1.0;
  // The two conditions below narrow the same set of candidates. Without the reset, a timebase
  // struck out for an earlier rate would stay out.
  timebase.timebases.reset();
  timebase.timebases.keepDivisible(rate, kSmallestDivisor, kLargestDivisor);
  timebase.timebases.keepDivisible(startTrigger.getDelayFrequency(rate, status), ticksOfShortestPeriod, kLargestDivisor);
  selectTimebase(traits.timebase, isHardwareTimed, status);
}

// With the present clock. A negative limit is none; without one for external clocks there is none for the onboard clock either.
f64 tCDIOTimingExpert::getHighestRate() const {
  const f64 externalLimit = capabilities->digitalExtension->maximumExternalRate, limit = isClockExternal ? externalLimit : getMaximumOnboardRate();
  // Infinity makes `rate > limit` false for whatever rate, so callers need no case of their own
  // for a missing limit.
  return externalLimit < 0 || limit < 0 ? std::numeric_limits<f64>::infinity() : limit;
}

// With limits of 10 MHz onboard and 25 MHz external, 15 MHz from an external clock draws only the
// warning, while from the onboard clock it is above `limit` and draws the error.
void tCDIOTimingExpert::checkRateLimits(tStatus2& status) {
  const f64 onboardLimit = getMaximumOnboardRate();
  if (status.isFatal() || capabilities->digitalExtension->maximumExternalRate < 0) return;
  const f64 rate = sampleRate.getValue(status), limit = getHighestRate();
  const auto report = [&](i32 code) { refuse(code).attribute(sampleRate, kUsageProperty).value(limit, kUsageMaximum).raise(status); };
  if (rate > limit) report(kErrorRateTooHigh);
  if (onboardLimit >= 0 && rate > onboardLimit) report(kWarningRateAboveLimit);
}

void tCDIOTimingExpert::compileRates(tStatus2& status) {
  if (status.isFatal()) return;
  const f64 timebaseRate = timebase.rate.getValue(status), onboardLimit = getMaximumOnboardRate(), rate = sampleRate.getValue(status);
  // Rounded up, since a smaller divisor would exceed the limit: 80 MHz with a limit of 30 MHz
  // gives 2.67, hence 3 and a maximum of 26.7 MHz. Without a limit the smallest divisor decides,
  // which gives half the timebase.
  const u32 fastestDivisor = onboardLimit > 0 ? ceilToU32Tolerant(timebaseRate / onboardLimit) : 1;
  maximumRate.setCoercedValue(timebaseRate / std::max(fastestDivisor, kSmallestDivisor), status);
  if (onboardLimit > 0 && rate > onboardLimit) refuse(kWarningRateAboveLimit).raise(status);

  const bool canChangeWhileRunning = isHardwareTimed && !isClockExternal;
  // The null pointer matters as much as the strategy: it detaches the one that an earlier compile
  // with an onboard clock has left.
  sampleRate.setCommittalStrategy(canChangeWhileRunning ? &updateRateStrategy : nullptr);
  if (canChangeWhileRunning) updateRateStrategy.setRates(rate, kSmallestDivisor, kLargestDivisor, getHighestRate(), status);
}

void tCDIOTimingExpert::compileTriggers(const tSampleClock& clock, tStatus2& status) {
  if (status.isFatal()) return;
  if (isHardwareTimed) {
    // Starts from the shortest delay each time, so that one from an earlier compile does not carry
    // over.
    startDelay = kShortestStartDelay;
    startTrigger.compile(timingType, {clock.rate, timebase.getTimebaseRate(status), clock.externalSource, kShortestStartDelay}, startDelay, status);
    checkRetriggering(status);
    compileReferenceTrigger(status);
    pauseTrigger.compile(timingType, status);
  } else {
    releaseTrigger(startTrigger, status);
    releaseTrigger(pauseTrigger, status);
    // Called with and without a clock, so an override must look at `isHardwareTimed` itself.
    compileReferenceTrigger(status);
  }
  // Stands behind the start trigger's compile because `startsByTime` reads the coerced type of
  // that trigger.
  commonTime.startRouting.settle(isHardwareTimed && startsByTime(), status);
  startTrigger.configureFilterLine(filterLines, status);
  pauseTrigger.configureFilterLine(filterLines, status);
}

void tCDIOTimingExpert::checkRetriggering(tStatus2& status) {
  if (isRetriggered.getValue(status) == 0) return;
  const auto refuseBeside = [&](const tAttribute<i32>& other) {
    refuse(kErrorCannotRetrigger).conflicting(other).conflicting(isRetriggered).raise(status);
  };
  if (startTrigger.type.getValue(status) == kNone) refuseBeside(startTrigger.type);
  if (sampleMode.getValue(status) != kFinite) refuseBeside(sampleMode);
}

// Even a trigger that is off has a route, which would keep the engine's terminal from the tasks that need it.
void tCDIOTimingExpert::releaseTrigger(tTriggerExpert& trigger, tStatus2& status) {
  // A trigger that the user has turned on is reported as a conflict and not silently dropped; it
  // is released only if the status is still good.
  if (trigger.type.getValue(status) != kNone)
    refuse(kErrorNeedsHardwareTiming).conflicting(trigger.type, kUsageValue).conflicting(timingType, kUsageValue).raise(status);
  if (!status.isFatal()) trigger.release(status);
}

void tCDIOTimingExpert::compileController(u64 bufferSize, tStatus2& status) {
  // A buffer size of 0 counts as unbuffered just like single point, and neither allows a transfer
  // block.
  const bool isUnbuffered = sampleMode.getValue(status) == kSinglePoint || bufferSize == 0;
  if (isUnbuffered && transferBlockSize.getValue(status) != 0) refuse(kErrorTransferBlockWithoutBuffer).raise(status);
  if (status.isFatal()) return;
  // The buffered streams read rate and block size from the node, so the timing has to be compiled
  // before them.
  node->sampleMode = sampleMode.getValue(status);
  node->samplesPerChannel = samplesPerChannel.getValue(status);
  node->sampleRate = sampleRate.getValue(status);
  node->transferBlockSize = transferBlockSize.getValue(status);
  node->isRetriggered = isRetriggered.getValue(status);
  fillSettings(bufferSize, status);
  getController().commit(status, kUpdateFlagSet);
}

// Control operations

void tCDIOTimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList list(adder, status);
  // Null without a clock, when the start trigger has been released and must add nothing to the
  // stages below.
  tStartTriggerExpert* start = isHardwareTimed ? &startTrigger : nullptr;

  switch (code) {
    case kControlCommit:
      tTimingExpert::addControlOperations(code, adder, status);
      if (isHardwareTimed) {
        addRouteOperations(code, list);
        list.addNested(code, commonTime.timestamps, commonTime.startRouting, getController());
      }
      list.add(filterLines, code);
      break;
    case kControlPreStart:
      list.add(start, code).add(getController(), code);
      break;
    case kControlStart:
      // The timestamps get their pre-start here, behind the start trigger and before the
      // controller starts, so that they are ready when the engine runs.
      list.add(start, code).add(commonTime.timestamps, kControlPreStart).add(getController(), code);
      break;
    case kControlStop:
      // The controller stops first. Timestamps and start trigger already get their post-stop here,
      // which leaves only the controller for the post-stop stage.
      list.add(getController(), code).add(commonTime.timestamps, kControlPostStop).add(start, kControlPostStop);
      break;
    case kControlPostStop:
      list.add(getController(), code);
      break;
    case kControlUncommit:
      // Uncommit goes backwards through commit: the filter lines first, the routes after the parts
      // that use them, the base class last.
      list.add(filterLines, code);
      if (isHardwareTimed) {
        list.addNested(code, commonTime.timestamps, commonTime.startRouting, getController());
        addRouteOperations(code, list);
      }
      tTimingExpert::addControlOperations(code, adder, status);
      break;
  }
}

// Synchronization

void tCDIOTimingExpert::getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>& classNames, tStatus2& status) {
  // `nKVZEP100` is meant: tBRXChassisAOTimingExpert.cpp tells why.
  const tStrategyOffer offers[] = {
      {.className = "nKVZEP100::tBRXTimeSyncStrategy", .needsTime = true}, {"nKVZEP100::tBRXHybridTimeSyncStrategy"}, {traits.syncStrategy}};
  offerStrategies(offers, tModuleMix::kAny, keepsTime(), classNames, status);
}

void tCDIOTimingExpert::waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) {
  commonTime.timestamps.waitForValidTimestamp(event, timeout, time, status);
}
}
