/*
 * Works out how analog outputs on a chassis are clocked and triggered, and turns the result into
 * controller settings, routes and control operations. Analysis gathers the modules' rates and
 * delays, spreads the largest back to them and checks that they kept it. Compilation then decides
 * whether hardware times the task, chooses timebase and divisor, checks the rate against the
 * channel count and compiles the triggers. The steps share the attribute map filled during
 * initialization, as well as isHardwareTimed and isClockExternal, which compilation sets early and
 * the later steps read. Commit, start and stop follow as lists of operations whose order within a
 * phase matters.
 */
#include "tBRXChassisAOTimingExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "dataTransfers.h"
#include "errorCodes.h"
#include "numbers.h"
#include "outputModes.h"
#include "syncOffers.h"
#include "tDefault.h"
#include "triggerErrors.h"

// The device expert makes this class by name, so the registered name has to match the one in the
// product's record.
KV_REGISTER_CLASS(nKVOVX100::tBRXChassisAOTimingExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nTerminals::kAOSampleClock, nTerminals::kAOSampleClockTimebase, nTerminals::kAOStartTrigger, nTerminals::kAOPauseTrigger;

namespace {
constexpr i32 kErrorClockedOnDemandWithClock = -200831;
constexpr i32 kWarningRateAboveModule = 200040;

constexpr tTimestampRow kTimestampRows[] = {kSampleClockTimestampRow, kStartTimestampRow};
// Pairs an attribute that names a terminal with the terminal itself. queryTimingAttributePtr
// passes the table on together with the current segment.
constexpr tTimingTerminal kTerminalAttributes[] = {{kSampleClockTerminal, kAOSampleClock},
                                                   {kSampleTimebaseTerminal, kAOSampleClockTimebase},
                                                   {kStartTriggerTerminal, kAOStartTrigger},
                                                   {kPauseTriggerTerminal, kAOPauseTrigger}};

// What the user sees only in a task with delta-sigma modules.
constexpr u32 kDeltaSigmaAttributes[] = {kSyncPulseSource, kSyncPulseMinimumDelay, kSyncPulseDelay, kFilterDelay,
                                         kExtraSyncDelay,  kSyncPulseType,         kSyncPulseTime,  kSyncPulseTimescale};

// Gives a module that has the attribute all of the chassis's: who set it, what was asked for, and what it has become.
template <class T>
void copyAttribute(tAttribute<T>& source, iTimingExpert& module, tStatus2& status) {
  // Modules differ in which attributes they have. A missing one gives null here and is passed over
  // without an error.
  tAttribute<T>* target = attributeOf(module, tAttributeKey<T>{source.getID()}, status);
  if (!target) return;
  const bool isThere = target->getState() == source.getState() && target->getRequestedValue() == source.getRequestedValue();
  // An equal state and request are not written again, unless the module's attribute has a
  // committal strategy; then the set and commit happen regardless.
  if (!isThere || target->getCommittalStrategy()) target->setAndCommit(source.getState(), source.getRequestedValue(), status);
  // Copied even when the request was equal, because the coerced value can differ on its own: with
  // 1000 requested on both sides, the chassis may meanwhile have been coerced to 1024.
  target->setCoercedValue(source.getValue(status), status);
}

template <class T>
std::optional<T> findLargest(const tOutputModuleList& modules, tAttributeKey<T> key, tStatus2& status) {  // none: no module has it
  // Stays empty until a module with the attribute turns up, so callers can tell "no module has it"
  // from a value of zero. The comparison starts at T(), so 1000 and 1200 give 1200, while a
  // negative value would give 0.
  std::optional<T> largest;
  for (iTimingExpert* module : modules.getAll())
    if (tAttribute<T>* attribute = attributeOf(*module, key, status)) largest = std::max(largest.value_or(T()), attribute->getValue(status));
  return largest;
}
}

tBRXChassisAOTimingExpert::tBRXChassisAOTimingExpert() : commonTime({.timestamps = kTimestampRows, .order = {.commitsRouteFirst = true}}) {}

void tBRXChassisAOTimingExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals,
                                           tStatus2& status) {
  const tProductDescriptor& product = *newChassis.product;
  // getRecord(), keepsTime() and compileTiming() follow these three pointers without checking them
  // again, so a product that lacks one has to be refused here.
  if (!product.analogOutput || !product.chassis || !product.timebases) status.setCode(kErrorProductNotInTable, "kvovru");
  if (!newTask) status.setCode(kStatusNoInterface, "kvovru");
  // Returning before the pointers are stored means that a failed first call leaves task, chassis
  // and terminals null.
  if (status.isFatal()) return;
  task = newTask;
  chassis = &newChassis;
  terminals = &newTerminals;

  // The map has to be ready before the parts below, which receive it by reference along with the
  // task and the chassis.
  attributes.initialize(task, kBRXChassisAOTimingExpertAttributeHash, status);
  attributes.add(std::tie(sampleRate, maximumRate, sampleClockTerminal, samplesPerChannel, sampleMode, timingType, isClockedOnDemand,
                          allowsDefaultRate, segment, syncRole, watchdogInteraction, pulseCoordinator, startCoordinator, transferBlockSize),
                 status);
  commonTime.initialize(task, *chassis, *this, attributes, status);
  // Has to precede changeRate and commonTime below, since both are given the ID that
  // getControllerID() reads from the controller.
  controller.initialize(task, chassis->device, {getRecord().timingControllerSupervisor, kOutputTimingKind}, status);
  controller.getSettings().isSimulated = chassis->isSimulated;

  // The clock
  timebase.initialize(task, *chassis, *terminals, attributes, status);
  clockRoute.initialize(task, *chassis, *terminals, attributes, status);
  clockFilter.initialize(attributes, status);
  clockExports.initialize(task, *chassis, *terminals, attributes, status);
  sampleClockTerminal.setAllValues(fullTerminal(*terminals, *chassis, 0, kAOSampleClock, status), status);
  changeRate.initialize(task, getControllerID(), tUpdateRateCommittalStrategy::kOutputRate, attributes, status);

  // What starts it, holds it, and tells when it ran
  commonTime.setSubsystemID(getControllerID());
  startTrigger.initialize(task, *chassis, *terminals, attributes, kAOStartTrigger, commonTime.startRouting, status);
  pauseTrigger.initialize(task, *chassis, *terminals, attributes, kAOPauseTrigger, status);
  syncPulse.initialize(task, *chassis, *terminals, attributes, status);
  // filterSegment starts as kAllOnes, so this call for segment 0 is not mistaken for a repetition
  // and does open the lines.
  openFilters(0, status);

  // The product's defaults go in once the parts have been initialized with the map. The explicit
  // start values follow, so that they have the last word.
  applyDefaults(product, &tAttributeDefaults::timingAO, attributes, status);
  maximumRate.setAllValues(0.0, status);
  segment.setAllValues(0, status);
  syncPulse.setStartValues(status);
}

void tBRXChassisAOTimingExpert::openFilters(u32 newSegment, tStatus2& status) {
  // The lines belong to one segment. Asking for that segment again costs nothing, while a move
  // from 0 to 1 opens a new set and reserves the lines anew for both triggers and the clock.
  if (status.isFatal() || newSegment == filterSegment) return;
  filterLines = openFilterLines(task, *chassis, *terminals, newSegment, status);
  startTrigger.reserveFilterLine(filterLines, status);
  pauseTrigger.reserveFilterLine(filterLines, status);
  clockFilter.reserveLine(filterLines, status);
  // After a failure no segment counts as open, so the next call tries again even if it names the
  // same one.
  filterSegment = status.isFatal() ? kAllOnes : newSegment;
}

iAttribute* tBRXChassisAOTimingExpert::queryTimingAttributePtr(u32 id, tStatus2& status) {
  iAttribute* attribute = attributes.getAttributePtr(id, status);
  // An attribute that needs common time is reported as absent when the product has no time sync.
  // keepsTime() is also false while there is no chassis.
  if (!attribute || (!keepsTime() && needsCommonTime(id))) return nullptr;
  // The answer depends on the modules added so far: the same ID can give null at first and an
  // attribute once a delta-sigma module has joined.
  if (std::ranges::count(kDeltaSigmaAttributes, id) && !modules.hasDeltaSigma()) return nullptr;
  // Done at query time with the coerced segment, so the update follows a segment chosen after
  // initialization.
  updateTimingTerminalAttribute({*chassis, *terminals, kTerminalAttributes, segment.getCoercedValue()}, attribute, status);
  return attribute;
}

void tBRXChassisAOTimingExpert::getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>& classNames, tStatus2& status) {
  using enum tModuleMix;
  // `nKVZEP100` is meant, here and for digital lines: a host looks for classes of these very names. This library's strategies are all in
  // `nKVOVX100`, so a host that brings no others refuses a task with outputs or lines of several chassis with -50256.
  static constexpr tStrategyOffer kOffers[] = {{"nKVZEP100::tBRXTimeSyncStrategy", kNoDeltaSigma, true},
                                               {"nKVZEP100::tBRX_DSATimeSyncStrategy", kOnlyDeltaSigma, true},
                                               {"nKVZEP100::tBRXMixedTimeSyncStrategy", kAny, true},
                                               {"nKVZEP100::tBRXHybridTimeSyncStrategy", kNoDeltaSigma},
                                               {"nKVZEP100::tBRX_DSAHybridTimeSyncStrategy", kOnlyDeltaSigma},
                                               {"nKVZEP100::tBRXMixedHybridTimeSyncStrategy", kAny},
                                               {"nKVZEP100::tBRX_AOSyncStrategy", kNoDeltaSigma},
                                               {"nKVZEP100::tBRX_AO_DSASyncStrategy", kOnlyDeltaSigma},
                                               {"nKVZEP100::tBRX_AOMixedSyncStrategy", kAny}};
  // The module mix and the time-sync ability are read at the time of the call, so modules have to
  // be added before a host asks for strategies.
  offerStrategies(kOffers, mixOf(modules.hasDeltaSigma(), modules.hasOthers()), keepsTime(), classNames, status);
}

void tBRXChassisAOTimingExpert::waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) {
  // With a fatal status the wait is skipped and the caller's time stays as it was.
  if (!status.isFatal()) commonTime.timestamps.waitForValidTimestamp(event, timeout, time, status);
}

// Analysis

void tBRXChassisAOTimingExpert::takeBackChoices(tStatus2& status) {
  // Analysis and compilation coerce these values, for example to a module's clock or a higher
  // rate. Without going back to the requests, the next verify would start from the last one's
  // results: 1024 instead of the 1000 that was asked for.
  restoreRequestedValues(status, sampleRate, clockRoute.source, clockRoute.polarity);
  timebase.takeBackChoices(status);
  syncPulse.takeBackChoices(status);
}

void tBRXChassisAOTimingExpert::setSegment(u32 newSegment, tStatus2& status) {
  pushValue(segment, newSegment, status);
  openFilters(newSegment, status);
  // If the filter lines can't be opened, the controller's settings and the parts below keep the
  // segment they had.
  if (status.isFatal()) return;
  controller.getSettings().segment = newSegment;
  const auto tell = [&](auto&... parts) { (parts.setSegment(newSegment), ...); };
  // A new part that depends on the segment must be added here. clockFilter is not in the list
  // because it gets its line through openFilters and the segment as an argument when the clock is
  // compiled.
  tell(timebase, clockRoute, clockExports, startTrigger, pauseTrigger, commonTime, syncPulse);
}

void tBRXChassisAOTimingExpert::setSpansSegments(bool isSpanning) {
  controller.getSettings().spansSegments = isSpanning;
  const auto tell = [&](auto&... parts) { (parts.setSpansSegments(isSpanning), ...); };
  tell(timebase, clockRoute, clockExports, startTrigger, pauseTrigger, syncPulse);
}

void tBRXChassisAOTimingExpert::validateDSATiming(tStatus2& status) {
  if (status.isFatal()) return;
  if (modules.hasDeltaSigma()) {
    // Rate and divisor determine each other for a given timebase, so one of the two is enough.
    // With neither, the task may go on only if a default rate is allowed.
    const bool isRateOpen = !isSet(sampleRate) && !isSet(timebase.divisor);
    if (isRateOpen && !allowsDefaultRate.getValue(status)) status.setCode(kErrorRateNotSet, "kvovru");
    timebase.resolveForModules(modules, status);
  }
  // Runs without delta-sigma modules too, so that the modules begin their own analysis with the
  // chassis's values.
  propagateToModules(status);
}

void tBRXChassisAOTimingExpert::propagateToModules(tStatus2& status) {
  for (iTimingExpert* module : modules.getAll()) {
    const auto copy = [&](auto&... sources) { (copyAttribute(sources, *module, status), ...); };
    // The pulse terminal and the minimum delay are results of syncPulse and not attributes copied
    // from the chassis, so just the coerced value is written and the module's request stays
    // untouched.
    if (auto* terminal = attributeOf(*module, kSyncPulseTerminal, status)) terminal->setCoercedValue(syncPulse.getChosenTerminal(), status);
    copy(syncRole, timingType, sampleRate);
    if (auto* delay = attributeOf(*module, kSyncPulseMinimumDelay, status)) delay->setCoercedValue(syncPulse.getCommonDelay(), status);
    copy(timebase.rate, timebase.divisor, timebase.source);
  }
}

void tBRXChassisAOTimingExpert::gatherModuleMaxima(tStatus2& status) {
  // If no module has a rate, the chassis keeps its own; the same holds for the divisor below. The
  // maximum rate and the filter delay fall back to 0.0 instead.
  if (const auto rate = findLargest(modules, kSampleRate, status)) sampleRate.setCoercedValue(*rate, status);
  if (const auto divisor = findLargest(modules, kSampleTimebaseDivisor, status)) timebase.divisor.setCoercedValue(*divisor, status);
  maximumRate.setCoercedValue(findLargest(modules, kMaximumSampleRate, status).value_or(0.0), status);
  syncPulse.setModuleDelay(findLargest(modules, kFilterDelay, status).value_or(0.0), status);
  // The first delta-sigma module in the list supplies the clock, so the order in which modules are
  // added matters here.
  if (modules.hasDeltaSigma()) takeClockOfModule(modules.getDeltaSigma().front()->getModule(), status);
}

// Delta-sigma converters ask for their samples themselves, so the first such module clocks the task.
void tBRXChassisAOTimingExpert::takeClockOfModule(const tDeviceIdentity& module, tStatus2& status) {
  const tCIWString clock = fullTerminal(*terminals, module, 0, kAOSampleClock, status);
  const tCIWString& wanted = clockRoute.source.getRequestedValue();
  // A conflict needs three things: the user set the source, it doesn't name the onboard clock, and
  // it is a different terminal from the module's clock. Naming the module's own clock is therefore
  // accepted.
  const bool isOtherWanted =
      isSetByUser(clockRoute.source) && !namesOnboardClock(wanted) && !terminals->isSameTerminal(wanted, clock, chassis->device, status);
  // A clock slave may name another source without an error, but its source is still coerced to the
  // module's clock below.
  if (isOtherWanted && syncRole.getValue(status) != kClockSlave) tError(kErrorClockSourceConflict).attribute(clockRoute.source).raise(status);
  // Source and edge are changed as coerced values, which leaves the user's requests in place for
  // takeBackChoices to restore.
  clockRoute.source.setCoercedValue(clock, status);
  clockRoute.polarity.setCoercedValue(kFalling, status);
}

void tBRXChassisAOTimingExpert::checkModulesAgree(tStatus2& status) {
  // The first module that has a minimum delay sets the measure for the others. With delays of
  // 0.001, 0.001 and 0.002 the third one raises the error; a module without the attribute is
  // judged by its rate alone.
  std::optional<f64> firstDelay;
  for (iTimingExpert* module : modules.getAll()) {
    // An exact comparison of floating-point numbers works because the modules were given this very
    // value and are expected to keep it.
    bool isEqual = readValue(*module, kSampleRate, status) == sampleRate.getValue(status);
    if (auto* delay = attributeOf(*module, kSyncPulseMinimumDelay, status)) {
      if (!firstDelay) firstDelay = delay->getValue(status);
      isEqual = isEqual && firstDelay == delay->getValue(status);
    }
    if (!isEqual) status.setCode(kStatusUnexpected, "kvovru");
  }
}

void tBRXChassisAOTimingExpert::analyzeTiming(tStatus2& status) {
  if (status.isFatal()) return;
  commonTime.domain.join(status);
  // Has to come before propagateToModules, which hands the chosen terminal to the modules.
  syncPulse.chooseTerminal(syncRole.getValue(status), status);
  commonTime.timestamps.analyze(status);

  // Each module has found its own rate and delay. The largest hold for all, and each must be able to follow.
  gatherModuleMaxima(status);
  // With modules at 1000 and 1024, the chassis now holds 1024 and both modules receive it before
  // they resolve their timing.
  propagateToModules(status);
  for (auto* module : modules.getAll()) module->resolveSampleTiming(status);
  // Checked before the maxima are gathered again. Afterwards the chassis would have adopted a rate
  // to which the modules had all moved together, and the change would go unnoticed.
  checkModulesAgree(status);
  // Resolving may have changed divisors, maximum rates or filter delays, so the chassis takes the
  // largest values once more.
  gatherModuleMaxima(status);

  startTrigger.prepare(status);
  for (auto* module : modules.getAll()) module->applyDelayAlignment(status);
}

// Compilation

i32 tBRXChassisAOTimingExpert::compileTiming(u32 channelCount, bool isBuffered, tStatus2& status) {
  // After an earlier failure the caller gets kSoftwareTimed as a neutral answer; the status tells
  // that it means nothing.
  if (status.isFatal()) return kSoftwareTimed;
  // Routes collected by an earlier compile are dropped first, since the steps below build them
  // again.
  syncPulse.clearRoutes(status);
  commonTime.startRouting.clear(status);
  // The modules get a pointer into this object, so they must not use it once this expert is gone.
  for (auto* module : modules.getAll()) module->syncPulseRouting = &syncPulse.userRouting;
  // isHardwareTimed still holds the result of the previous compile here, because
  // decideOnHardwareTiming runs further down. On the first compile it is false and nothing is
  // committed.
  if (isHardwareTimed) controller.commit(status, kUpdateFlagSet);
  if (modules.hasDeltaSigma()) syncPulse.compile(commonTime.domain.isOwn(), status);

  const tTimebaseRecord& timebases = *chassis->product->timebases;
  // The slowest rate is the timebase divided by the largest sample clock divisor and the last
  // timebase divisor. If these were 80,000,000, 65,536 and 100, the quotient 12.2 would be floored
  // to 12, and a request for 5 would become 12. The factor f64{1} makes the product floating
  // point, so that it can't overflow as an integer.
  const f64 slowest = std::floor(timebases.rate / (f64{1} * getRecord().sampleClockDivisor.maximum * timebases.divisors.back()));
  sampleRate.setCoercedValue(std::max(sampleRate.getValue(status), slowest), status);

  // The order of the next steps is fixed by what they read: this one sets isHardwareTimed,
  // compileTimebase sets isClockExternal and picks the timebase, compileSampleClock derives the
  // divisor, and checkRate judges the outcome.
  decideOnHardwareTiming(status);
  compileTimebase(status);
  compileSampleClock(status);
  checkRate(channelCount, status);
  offerRateChanges(channelCount, status);
  commonTime.timestamps.compile(status);
  compileTriggers(status);
  commonTime.startRouting.settle(startTrigger.type.getValue(status) == kTime, status);
  clockExports.compileExportedSignal(kAOSampleClock, kKeepSignal, status);
  // Comes after the clock and the triggers, since the settings take over the divisor found there.
  if (isHardwareTimed)
    fillController(isBuffered, status);
  else
    controller.uncommit(status);
  compileFilterLines(status);
  // On demand with a hardware clock also counts as hardware timed, so it has to be tested first or
  // it would be reported as kClocked.
  return isClockedOnDemand.getCoercedValue() ? kClockedOnDemand : isHardwareTimed ? kClocked : kSoftwareTimed;
}

void tBRXChassisAOTimingExpert::decideOnHardwareTiming(tStatus2& status) {
  const bool isOnDemand = timingType.getValue(status) == kOnDemand;
  if (isOnDemand && sampleMode.getValue(status) == kSinglePoint)
    tError(kErrorSinglePointWithoutClock).attribute(timingType).attribute(sampleMode).raise(status);
  // On demand is hardware timed only with isClockedOnDemand set; otherwise only kSampleClock is.
  // After an error the former decision stays.
  if (!status.isFatal()) isHardwareTimed = isOnDemand ? isClockedOnDemand.getValue(status) != 0 : timingType.getCoercedValue() == kSampleClock;
}

// The fastest timebase from which both the sample clock and the start delay can be counted, unless the user names one.
void tBRXChassisAOTimingExpert::compileTimebase(tStatus2& status) {
  if (status.isFatal()) return;
  // Set before the early return, so the flag is up to date for software timing as well.
  isClockExternal = !modules.hasDeltaSigma() && !clockRoute.isSourceOnboardClock(status);
  if (!isHardwareTimed) return timebase.release(status);

  const tTickLimits& divisors = getRecord().sampleClockDivisor;
  // A rate counts as known only if no divisor is set. With one, the rate follows from the divisor
  // and must not narrow the choice of timebases.
  const f64k rate(sampleRate.getValue(status), !isSet(timebase.divisor));
  // Candidates ruled out by an earlier compile have to come back before the list is narrowed for
  // the new rate.
  timebase.timebases.reset();
  // Suppose divisors from 4 to 65,536 and a rate of 1000: a timebase of 80 MHz would need 80,000
  // and drops out, while 20 MHz needs 20,000 and stays. The next line narrows what is left by the
  // start delay.
  timebase.timebases.keepDivisible(rate, divisors.minimum, divisors.maximum);
  timebase.timebases.keepDivisible(startTrigger.getDelayFrequency(rate, status), getRecord().startDelayDivisor, divisors.maximum);
  timebase.compile(syncRole.getValue(status), status);
}

void tBRXChassisAOTimingExpert::compileSampleClock(tStatus2& status) {
  if (isClockedOnDemand.getValue(status) && timingType.getValue(status) != kOnDemand) status.setCode(kErrorClockedOnDemandWithClock, "kvovru");
  if (status.isFatal()) return;
  if (!isHardwareTimed) return clockRoute.release(status);
  // Here the timebase terminal feeds the sample clock directly, so neither a source nor a divisor
  // is worked out.
  if (isClockedOnDemand.getCoercedValue()) return clockRoute.routeAndCompile(kAOSampleClockTimebase, kAOSampleClock, 0, status);

  const tAttribute<tCIWString>& source = clockRoute.source;
  // Different names can mean the onboard clock. They are replaced by the attribute's default, so
  // that the route sees a single spelling.
  clockRoute.setSource(clockRoute.isSourceOnboardClock(status) ? source.getDefaultValue() : source.getCoercedValue());
  clockRoute.setDestination(kAOSampleClock);
  clockRoute.compileWithPolarity(clockFilter.locate(clockRoute, *chassis, *terminals, segment.getCoercedValue(), status), status);
  // Only the chassis's own clock is divided. An external one runs at its own speed, so a rate set
  // for it is merely compared with what its source name tells.
  if (!isClockExternal)
    timebase.computeDivisor(sampleRate, getRecord().sampleClockDivisor, status);
  else if (isSet(sampleRate) && tellsAnotherRate(source.getRequestedValue(), sampleRate.getRequestedValue()))
    refuseClockOfAnotherRate(source.getRequestedValue(), sampleRate.getRequestedValue(), status);
}

// Four channels take 3 * 4 + 2 = 14 ticks. The result is at least 2, so callers can divide by it.
static f64 getTicksOfSample(u32 channelCount) {  // of the chassis's timebase
  constexpr f64 kTicksPerChannel = 3, kTicksPerSample = 2;
  return kTicksPerChannel * channelCount + kTicksPerSample;
}

// What the chassis can't deliver is an error. What a module is not specified for is only a warning.
void tBRXChassisAOTimingExpert::checkRate(u32 channelCount, tStatus2& status) {
  if (status.isFatal()) return;
  constexpr f64 kDivisorTolerance = 1e-12;
  const f64 ticks = getTicksOfSample(channelCount), baseRate = chassis->product->timebases->rate;
  const f64 rate = sampleRate.getValue(status);
  f64 maximum = baseRate / ticks;
  // Stored before the check, so the chassis's limit can be read even when the rate is refused.
  maximumRate.setCoercedValue(maximum, status);

  const f64k timebaseRate = timebase.getTimebaseRate();
  const bool isDivisorUsers = isSetByUser(timebase.divisor);
  // With the user's divisor and an unknown timebase rate, no smallest divisor could be named, so
  // the rate is not refused here.
  if (rate > maximum && (!isDivisorUsers || timebaseRate.known)) {
    tError error(kErrorRateTooHigh);
    // The error names what the user set. For a divisor it gives the smallest that would do: 14
    // ticks with a 20 MHz timebase and a base rate of 80 MHz make 3.5, rounded up to 4. The
    // tolerance keeps a quotient a hair above a whole number from being rounded to the next one.
    if (isDivisorUsers)
      error.attribute(timebase.divisor, kUsageProperty)
          .value(ceilToU32WithTolerance({ticks * timebaseRate.value / baseRate, kDivisorTolerance}), kUsageMinimum);
    else
      error.attribute(sampleRate, kUsageProperty);
    return error.value(maximum, kUsageNumber).value(channelCount, kUsageCount).raise(status);
  }

  // The modules' limits come in after the chassis check, so the error above quotes the chassis's
  // limit alone.
  for (iTimingExpert* module : modules.getAll()) maximum = std::min(maximum, readValue(*module, kMaximumSampleRate, status));
  maximumRate.setCoercedValue(maximum, status);
  if (rate > maximum) status.setCode(kWarningRateAboveModule, "kvovru");
}

// A clock that the chassis divides itself can get another divisor while it runs. Delta-sigma modules divide their own.
void tBRXChassisAOTimingExpert::offerRateChanges(u32 channelCount, tStatus2& status) {
  if (status.isFatal()) return;
  const tOutputRecord& record = getRecord();
  // The same limit as in checkRate, so a change of rate is measured against the chassis and not
  // against the modules' specifications.
  const f64 highestRate = chassis->product->timebases->rate / getTicksOfSample(channelCount);
  const bool canChange =
      record.canChangeRate && isHardwareTimed && !isClockExternal && !isClockedOnDemand.getCoercedValue() && !modules.hasDeltaSigma();
  // Null takes away the strategy of an earlier compile when the clock can no longer be changed
  // while it runs.
  sampleRate.setCommittalStrategy(canChange ? &changeRate : nullptr);
  if (canChange)
    changeRate.setRates(sampleRate.getValue(status), record.sampleClockDivisor.minimum, record.sampleClockDivisor.maximum, highestRate, status);
}

void tBRXChassisAOTimingExpert::compileTriggers(tStatus2& status) {
  if (status.isFatal()) return;
  if (!isHardwareTimed) {
    for (tTriggerExpert* trigger : std::initializer_list<tTriggerExpert*>{&startTrigger, &pauseTrigger}) {
      // Both triggers go through the loop, so the second is released even if the first was
      // refused.
      if (trigger->type.getValue(status) != kNone) refuseTriggerWithoutClock(trigger->type, timingType, status);
      trigger->release(status);
    }
    return;
  }

  // A task clocked on demand takes its clock from the timebase, so an external source named by the
  // user plays no part in the start delay.
  const bool hasOutsideClock = isClockExternal && !isClockedOnDemand.getCoercedValue();
  const tStartDelayClocks clocks{sampleRate.getValue(status), timebase.getTimebaseRate(), hasOutsideClock ? &clockRoute.source : nullptr,
                                 getRecord().startDelay.minimum, getRecord().startDelay.maximum};
  startTrigger.compile(timingType, clocks, controller.getSettings().startDelay, status);
  pauseTrigger.compile(timingType, status);
}

void tBRXChassisAOTimingExpert::fillController(bool isBuffered, tStatus2& status) {
  if (status.isFatal()) return;
  const tOutputRecord& record = getRecord();
  auto& settings = controller.getSettings();
  // An external clock is not divided here, which the settings express as 0.
  settings.divisor = isClockExternal ? 0 : timebase.divisor.getValue(status);
  settings.isContinuous = sampleMode.getValue(status) != kFinite;
  settings.isBuffered = isBuffered;
  settings.isOnDemand = isClockedOnDemand.getValue(status);

  const tOutputBlocks blocks{record.blockSize, record.maximumBlockCount};
  // Endless output has no sample count to check, so samplesPerChannel is not looked at in these
  // cases.
  if (sampleMode.getCoercedValue() == kContinuous || settings.isOnDemand) return blocks.countEndless(settings);
  const u64 samples = samplesPerChannel.getRequestedValue();
  // Both limits are themselves allowed. The upper one follows from the block size and the largest
  // number of blocks.
  if (samples < record.minimumSamples || samples > blocks.getMostSamples())
    return tError(kErrorUnsupportedValue)
        .attribute(samplesPerChannel, kUsageProperty, kUsageRequestedValue)
        .value(blocks.getMostSamples(), kUsageMaximum)
        .value(u64{record.minimumSamples}, kUsageMinimum)
        .raise(status);
  blocks.count(samples, settings);
}

void tBRXChassisAOTimingExpert::compileFilterLines(tStatus2& status) {
  // Runs for software timing too, after the triggers and the clock have been compiled or released.
  startTrigger.configureFilterLine(filterLines, status);
  pauseTrigger.configureFilterLine(filterLines, status);
  clockFilter.configure(filterLines, clockRoute.source, status);
}

void tBRXChassisAOTimingExpert::commitSettings(tStatus2& status) {
  if (isHardwareTimed) controller.commit(status, kUpdateFlagSet);
  // Gathers one bit for each slot that holds a delta-sigma module; without such a module it stays
  // 0 and the pulse is released instead of committed.
  u32 slotMask = 0;
  for (auto* module : modules.getDeltaSigma()) slotMask |= bitOf(module->getModule().slotIndex);
  if (slotMask == 0) return syncPulse.release(status);
  // The transfer ID is read from the controller's settings, so the transfer has to add its share
  // before this runs.
  syncPulse.commit(slotMask, controller.getSettings().transferID, status);
}

// Control operations

void tBRXChassisAOTimingExpert::addControlOperations(u32 phase, tControlOperationAdder& adder, tStatus2& status) {
  // These flags are worked out anew on each call. Role and trigger type must not change between
  // start and stop, or the two lists would no longer match.
  const bool hasPulse = modules.hasDeltaSigma(), isPulseByTime = hasPulse && syncPulse.isByTime();
  const bool startsByTime = keepsTime() && startTrigger.type.getValue(status) == kTime, isSlave = syncRole.getValue(status) == kClockSlave;
  // A clock slave and a task that starts by time get no detection operations, neither at start nor
  // at stop.
  const bool startsDetection = hasPulse && !isSlave && !startsByTime;
  if (status.isFatal()) return;
  tControlList list(adder, status);

  switch (phase) {
    case kControlCommit:
      list.add(timebase.route, phase).add(clockRoute, phase);
      if (hasPulse) list.add(syncPulse, phase);
      list.add(commonTime.timestamps, phase).add(commonTime.startRouting, phase);
      if (isHardwareTimed) list.add(startTrigger, phase).add(pauseTrigger, phase).add(clockExports, phase).add(controller, phase);
      list.add(filterLines, phase);
      break;
    case kControlPreStart:
      if (isHardwareTimed) list.add(startTrigger, phase).add(controller, phase);
      if (hasPulse) list.add(syncPulse, phase);
      break;
    case kControlStart:
      if (isHardwareTimed) list.add(startTrigger, phase);
      // The timestamps do their pre-start work within the start phase, after the start trigger and
      // ahead of the controller.
      list.add(commonTime.timestamps, kControlPreStart);
      if (isPulseByTime && !isSlave) list.add(syncPulse.timeTrigger, phase);
      if (startsDetection) list.add(syncPulse.detection, phase);
      // The controller goes last, so that trigger, timestamps and sync pulse have had their turn
      // before output can begin.
      if (isHardwareTimed) list.add(controller, phase);
      break;
    case kControlStop:
      // Stopping begins with the controller and ends with the start trigger, so the parts it
      // relies on outlast it.
      if (isHardwareTimed) list.add(controller, phase);
      if (isPulseByTime && !isSlave) list.add(syncPulse.timeTrigger, kControlPostStop);
      if (startsDetection) list.add(syncPulse.detection, phase);
      list.add(commonTime.timestamps, kControlPostStop);
      if (isHardwareTimed) list.add(startTrigger, kControlPostStop);
      break;
    case kControlPostStop:
      if (hasPulse) list.add(syncPulse, phase);
      if (isHardwareTimed) list.add(controller, phase);
      break;
    case kControlUncommit:
      // Broadly the commit list backwards: filter lines and controller first, clock and timebase
      // routes last. An operation added to the commit phase needs its counterpart here.
      list.add(filterLines, phase);
      if (isHardwareTimed) list.add(controller, phase).add(startTrigger, phase).add(pauseTrigger, phase).add(clockExports, phase);
      list.add(commonTime.startRouting, phase).add(commonTime.timestamps, phase);
      if (hasPulse) list.add(syncPulse, phase);
      list.add(clockRoute, phase).add(timebase.route, phase);
      break;
  }
}
}
