/*
 * Works out the timing of one delta-sigma output module and compiles its share of a task.
 * resolveSampleTiming turns the requested rate or divisor into a divisor the product record
 * offers, writes the coerced values back and stores divisor and start delay in the controller's
 * settings. applyDelayAlignment then lengthens that delay to match the common one, and
 * describeChannels adds idle codes and calibration. All of this has to be in the settings before
 * compile, which sets up the routes and commits them.
 */
#include "tBRXCartridgeAO_DSATimingExpert.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "numbers.h"
#include "outputModes.h"
#include "oversampleRoute.h"
#include "tDefault.h"
#include "tTimebaseChooser.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAO_DSATimingExpert);

namespace nKVOVX100 {

namespace {
// applyDelayAlignment refuses a larger count than these 1048575 ticks, about 10.5 ms if the
// chassis runs at 100 MHz.
constexpr u32 kLongestDelay = 0xFFFFF;  // ticks of the chassis
constexpr u32 kStartTicks = 2;          // that the module needs in any case; the delay count leaves them out
constexpr f64 kSlowestFastTimebase = 10e6;
enum tTimebaseCode : u32 { kFromChassis, kOwnTimebase };

constexpr i32 kUnusedChannel = 0;  // in place of an idle behavior
// The last row lets describeChannels look up a channel without an idle behavior in the same way as
// the others.
constexpr tCodeRow<i32> kIdleCodes[] = {{kIdleHeld, 0}, {kIdleSwitchedOff, 1}, {kIdleDisconnected, 2}, {kUnusedChannel, 3}};

// A module lists its divisors, the smallest first, or has all up to a count.
u32 countDivisors(const tOutputDeltaSigmaRecord& record) {
  return record.divisors.empty() ? record.divisorCount : static_cast<u32>(record.divisors.size());
}
// Places count from 0, so without a list place 0 means divisor 1 and the last place means
// divisorCount.
u32 getDivisor(const tOutputDeltaSigmaRecord& record, u32 place) { return record.divisors.empty() ? place + 1 : record.divisors[place]; }
// With a 12.8 MHz timebase and an oversampling of 256, divisor 1 gives 50000 samples per second
// and divisor 2 gives 25000.
f64 getRate(const tOutputDeltaSigmaRecord& record, f64 timebase, u32 divisor) { return timebase / (static_cast<f64>(divisor) * record.oversampling); }
}

tCIWString tBRXCartridgeAO_DSATimingExpert::getOwnTerminal(const tCIWString& terminal, tStatus2& status) const {
  return fullTerminal(*terminals, *module, 0, terminal, status);
}

void tBRXCartridgeAO_DSATimingExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals,
                                                 const tModuleOutputs& newChannels, tStatus2& status) {
  const tProductDescriptor& product = *newModule.product;
  // The carrier is checked too, because getChassisRate later reads its timebase record without a
  // test of its own.
  if (!product.analogOutput || !product.analogOutput->deltaSigma || !product.timebases || !newModule.carrier->timebases)
    status.setCode(kErrorProductNotInTable, "kvovru");
  tBRXCartridgeAOTimingExpert::initialize(newTask, newModule, newTerminals, newChannels, status);
  if (status.isFatal()) return;

  attributes.add(std::tie(syncPulseTerminal, commonDelay, ownDelay, timingType, timebaseDivisor, timebaseRate, timebaseSource, ownTimebaseTerminal,
                          ownTimebaseRate),
                 status);
  syncPulseTerminal.setAllValues(nTerminals::kSyncPulse, status);
  applyDefaults(product, &tAttributeDefaults::timingAO, attributes, status);
  const tCIWString ownTimebase = getOwnTerminal(nTerminals::kAOSampleClockTimebase, status);
  timebaseSource.setAllValues(ownTimebase, status);
  ownTimebaseTerminal.setAllValues(ownTimebase, status);

  controller.initialize(task, module->device, {product.analogOutput->timingControllerSupervisor, kOutputTimingKind}, status);
  routes.initialize(task, *module, status);
}

// That of the smallest divisor which keeps the module within its product's limit; if none does, of the largest.
f64 tBRXCartridgeAO_DSATimingExpert::findMaximumRate(f64 timebase) const {
  const tOutputDeltaSigmaRecord& record = getRecord();
  // Reads the requested limit, not the coerced one, because resolveSampleTiming writes this
  // method's result back as the coerced value.
  const f64 limit = maximumRate.getRequestedValue(), tolerance = 1 / (2 * timebase);
  const f64 fastest = getRate(record, timebase, getDivisor(record, 0));
  if (!(tTolerantF64{limit, tolerance} < fastest)) return fastest;

  // At 12.8 MHz, an oversampling of 256 and a limit of 20000 the quotient is 2.5, so divisor 3 is
  // needed and gives 16666.7. With a list of 1, 2, 4 the loop stops at 4 instead, for 12500. The
  // first hit is the smallest one only because the list ascends.
  const u32 needed = ceilToU32WithTolerance({timebase / limit / record.oversampling, tolerance});
  u32 divisor = 0;
  for (u32 place = 0; place < countDivisors(record); ++place) {
    divisor = getDivisor(record, place);
    if (divisor == 0 || divisor >= needed) break;
  }
  // If the loop ran out, divisor still holds the last entry, whose rate may lie above the limit. A
  // 0 means an empty or zero entry and must not reach the division.
  return divisor == 0 ? fastest : getRate(record, timebase, divisor);
}

// The largest that gives at least the rate.
u32 tBRXCartridgeAO_DSATimingExpert::chooseDivisor(f64 timebase, f64 rate, tStatus2& status) const {
  const tOutputDeltaSigmaRecord& record = getRecord();
  // Starts at the slow end: at 12.8 MHz and 256, a wanted 11000 passes over divisor 5 with 10000
  // and takes 4 with 12500. Decrementing inside the condition lets the unsigned counter visit
  // place 0 and still end the loop.
  for (u32 place = countDivisors(record); place-- > 0;) {
    const u32 divisor = getDivisor(record, place);
    if (divisor == 0) break;
    const tTolerantF64 given{getRate(record, timebase, divisor), kRateTolerance};
    // A wanted rate below the record's minimum is thereby raised to a divisor that meets the
    // minimum.
    if (given >= rate && given >= record.minimumRate) return divisor;
  }
  status.setCode(kStatusUnexpected, "kvovru");
  return 0;
}

void tBRXCartridgeAO_DSATimingExpert::resolveSampleTiming(tStatus2& status) {
  if (status.isFatal()) return;
  const tOutputDeltaSigmaRecord& record = getRecord();
  // Filled in only when both are open, and then together, so that a rate set elsewhere is not
  // paired with a source chosen here.
  if (!isSet(timebaseRate) && !isSet(timebaseSource)) {
    pushValue(timebaseRate, module->product->timebases->rate, status);
    pushValue(timebaseSource, getOwnTerminal(nTerminals::kAOSampleClockTimebase, status), status);
  }

  // The rate that is asked for, by itself or by a divisor
  const bool isUsers = isSetByUser(timebaseRate) || isSetByUser(sampleRate);
  // Once the user has set either rate, both are read as requested, so the coerced rate written
  // below does not become the next run's request.
  const f64 timebase = isUsers ? timebaseRate.getRequestedValue() : timebaseRate.getValue(status);
  f64 rate = isUsers ? sampleRate.getRequestedValue() : sampleRate.getValue(status);
  // The attribute counts timebase ticks per sample, oversampling included, and overrides the
  // sample rate. With 256 and a smallest divisor of 1, 255 is refused; 700 at 12.8 MHz asks for
  // 18285.7, gets divisor 2 and is coerced to 512.
  if (isSetByUser(timebaseDivisor)) {
    const u32 smallest = getDivisor(record, 0) * record.oversampling;
    if (timebaseDivisor.getRequestedValue() < smallest)
      return tError(kErrorRateTooHigh).attribute(timebaseDivisor).newline().value(smallest, kUsageMinimum).raise(status);
    rate = timebase / timebaseDivisor.getRequestedValue();
  }

  const f64 maximum = findMaximumRate(timebase);
  maximumRate.setCoercedValue(maximum, status);
  if (rate > maximum)
    return tError(kErrorRateTooHigh)
        .attribute(sampleRate, kUsageListedProperty, kUsageRequestedValue)
        .newline()
        .value(maximum, kUsageMaximum)
        .raise(status);

  const u32 divisor = chooseDivisor(timebase, rate, status);
  // A failed search gives divisor 0, which getRate below would divide by.
  if (status.isFatal()) return;
  timebaseDivisor.setCoercedValue(divisor * record.oversampling, status);
  sampleRate.setCoercedValue(getRate(record, timebase, divisor), status);
  auto& settings = controller.getSettings();
  settings.divisor = divisor;
  // Rounded up to whole chassis ticks: 100 MHz over 12.8 MHz is 7.8125, hence 8 ticks and a delay
  // count of 6. Saturation keeps a very slow timebase from overflowing the conversion.
  settings.ticksPerTimebasePeriod = static_cast<u32>(saturateTo<i32>(std::ceil(getChassisRate() / timebase)));
  settings.delayCount = settings.ticksPerTimebasePeriod - kStartTicks;
  // Comes last because it reads the coerced sample rate and the delay count just stored.
  computeDelays(status);
}

// From the sync pulse to the module's first sample, and from a sample to the output of a channel.
void tBRXCartridgeAO_DSATimingExpert::computeDelays(tStatus2& status) {
  const tOutputDeltaSigmaRecord& record = getRecord();
  const f64 rate = sampleRate.getValue(status), waiting = static_cast<i32>(controller.getSettings().delayCount) / getChassisRate();
  // tickDelay counts timebase ticks and sampleDelay counts samples, so each is divided by its own
  // rate before they add up in seconds.
  ownDelay.setCoercedValue(record.tickDelay / timebaseRate.getValue(status) + record.sampleDelay / rate + waiting, status);
  // Raises the common delay where this module's own is longer and otherwise keeps it.
  // applyDelayAlignment fills the gap that remains.
  commonDelay.setCoercedValue(std::max(commonDelay.getValue(status), ownDelay.getCoercedValue()), status);

  for (const auto& channel : channels->getAll()) {
    tAttribute<f64>* width = needAttribute<iChannelExpert>(*channel, kOutputWidth, status);
    const i32 units = readValue<iChannelExpert>(*channel, kOutputWidthUnits, status);
    if (units != kSamplePeriods && units != kSeconds) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return;
    // Both branches describe the same delay: at 50000 samples per second, 20 microseconds plus 30
    // samples make 620 microseconds, or 31 samples.
    width->setCoercedValue(
        units == kSeconds ? record.channelDelay + record.channelSampleDelay / rate : record.channelSampleDelay + record.channelDelay * rate, status);
  }
}

void tBRXCartridgeAO_DSATimingExpert::applyDelayAlignment(tStatus2& status) {
  if (status.isFatal()) return;
  auto& settings = controller.getSettings();
  // With an own delay of 620 microseconds and a common one of 700, the module waits 80 more, or
  // 8000 ticks at 100 MHz. They are added to the stored count, so resolveSampleTiming has to set
  // that count afresh before each call. The 64-bit sum cannot wrap before it is compared.
  const u64 count = u64{settings.delayCount} + roundToU32((commonDelay.getValue(status) - ownDelay.getValue(status)) * getChassisRate());
  if (count <= kLongestDelay) {
    settings.delayCount = static_cast<u32>(count);
    return;
  }
  // The maximum reported is the room left for extra delay: with 8 ticks per period, 1048577 - 8 =
  // 1048569 ticks, which is kLongestDelay less the count of 6.
  tError(kErrorUnsupportedValue)
      .property(kExtraSyncDelay, kUsageRequestedValue)
      .value((f64{kLongestDelay + kStartTicks} - settings.ticksPerTimebasePeriod) / getChassisRate(), kUsageMaximum)
      .conflicting(timebaseRate, kUsageValue)
      .raise(status);
}

void tBRXCartridgeAO_DSATimingExpert::describeChannels(tVector<i32> calibrationWords, u32 miscID, tStatus2& status) {
  if (status.isFatal()) return;
  const u32 channelCount = module->product->analogOutput->channelCount;
  // One entry for each channel the product has, preset to the unused code, so channels outside the
  // task get a code as well.
  tVector<u32> idleCodes(channelCount, static_cast<u32>(codeOf(kIdleCodes, kUnusedChannel, kStatusUnexpected, status))), indexes;
  checkAllocations(status, calibrationWords, idleCodes);
  for (const auto& channel : channels->getAll()) {
    tAttribute<i32>* behavior = attributeOf<iChannelExpert>(*channel, kOutputIdleBehavior, status);
    const i32 code = codeOf(kIdleCodes, behavior ? behavior->getValue(status) : kUnusedChannel, kStatusUnexpected, status);
    if (channel->getIndex() >= channelCount) status.setCode(kStatusUnexpected, "kvovru");
    // Has to come before the write below, which would otherwise use an index past the end.
    if (status.isFatal()) return;
    idleCodes[channel->getIndex()] = static_cast<u32>(code);
    indexes.push_back(channel->getIndex());
  }
  indexes.checkAllocation(status);
  if (status.isFatal()) return;

  // Stored only after the checks have passed, so a failure leaves the previous settings whole.
  auto& settings = controller.getSettings();
  settings.calibrationWords = std::move(calibrationWords);
  settings.idleOutputCodes = std::move(idleCodes);
  settings.channels = std::move(indexes);
  settings.miscID = miscID;
}

// A timebase that is not the module's own comes in through its slot.
void tBRXCartridgeAO_DSATimingExpert::routeTimebase(tStatus2& status) {
  tCIWString source = expandTerminal(*terminals, timebaseSource.getValue(status), module->parent, status);
  const auto isOwn = [&](const tCIWString& name) { return terminals->isSameTerminal(source, name, module->device, status); };
  // The module's timebase goes by two terminal names, and either one makes an outside route
  // needless.
  const bool isOwnTimebase = isOwn(nTerminals::kAOSampleClockTimebase) || isOwn(nTerminals::kAOSampleClockTimebaseHF);
  controller.getSettings().timebaseCode = isOwnTimebase ? kOwnTimebase : kFromChassis;
  if (isOwnTimebase) {
    // An earlier compile with an outside source may have left these two routes behind.
    routes.release(kOversampleExport, status);
    routes.release(kOversampleImport, status);
    return;
  }

  tCIWString slot = getSlotTerminal("ExportOversample", status);
  const bool isFast =
      useFastTerminals({tOversampleTaker::kOutputModule, *module, *task, *terminals, syncRole.getValue(status)}, source, slot, status);
  // Written as a negation so that a NaN rate is refused too.
  if (isFast && !(timebaseRate.getValue(status) >= kSlowestFastTimebase))
    tError(kErrorUnsupportedValue)
        .outside(kSampleTimebaseRate, timebaseRate.getCoercedValue(), kSlowestFastTimebase, module->product->timebases->rate)
        .raise(status);
  routes.compile(kOversampleExport,
                 {.source = source, .destinations = {slot}, .modifiers = kInvertSignal, .sourceAttribute = kSampleTimebaseSource.id}, status);
  // The second leg, from the slot to the module's own terminal; the inversion is asked for on the
  // first leg only.
  routes.compile(
      kOversampleImport,
      {.source = getSlotTerminal("ExportOversampleHF", status), .destinations = {nTerminals::kAOSampleClockTimebaseHF}, .device = module->device},
      status);
}

// Which of its sync pulses the chassis uses, only the runtime may know.
void tBRXCartridgeAO_DSATimingExpert::routeSyncPulse(tStatus2& status) {
  if (!syncPulseRouting) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  // Both routes below share this object, which gathers what can be settled only at run time.
  tDeferredRoutingSettings& deferred = syncPulseRouting->getSettings();
  const tCIWString pulse = expandTerminal(*terminals, syncPulseTerminal.getValue(status), module->parent, status);
  const tCIWString slot = getSlotTerminal("ConvertPulse", status);
  routes.compile(kConvertPulse,
                 {.source = slot, .destinations = {getOwnTerminal(nTerminals::kSyncPulse, status)}, .device = module->device, .deferred = &deferred},
                 status);
  routes.compile(
      kSyncPulseIn,
      {.source = pulse, .destinations = {slot}, .modifiers = kInvertSignal, .sourceAttribute = kSyncPulseTerminal.id, .deferred = &deferred}, status);
  // Without such leftovers there is nothing for the runtime to route, and no commit.
  if (!deferred.routeSpecifiers.empty()) syncPulseRouting->commit(status, kUpdateFlagSet);
}

void tBRXCartridgeAO_DSATimingExpert::compile(tClockSource source, tStatus2& status) {
  tBRXCartridgeAOTimingExpert::compile(source, status);
  if (status.isFatal()) return;
  routeTimebase(status);
  // Must follow routeTimebase, which writes the timebase code into these settings.
  controller.commit(status, kUpdateFlagSet);
  routeSyncPulse(status);
  routes.compile(kInterrupt, {.source = nTerminals::kAOSampleClock, .destinations = {getSlotTerminal("Interrupt", status)}, .mustDiffer = true},
                 status);
}

void tBRXCartridgeAO_DSATimingExpert::release(tStatus2& status) {
  tBRXCartridgeAOTimingExpert::release(status);
  for (u32 route = 0; route < kRouteCount; ++route) routes.release(route, status);
  controller.uncommit(status);
}

void tBRXCartridgeAO_DSATimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  tControlList(adder, status).addNested(code, actionBitRoute, routes, controller);
}
}
