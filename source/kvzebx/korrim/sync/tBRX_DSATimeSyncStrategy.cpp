/*
 * Synchronizes devices with delta-sigma converters by time, alone or together with other
 * converters and with devices that can only follow signals. `hasIncompatibleClock` tells whether
 * the user's clock and pulse settings rule this out, and `shareTiming` then spreads timebase,
 * triggers and, in a hybrid, the master's signals. `compile` evens out rates and delays, derives
 * from them the lead between sync pulse and start, computes whichever of the two times the user
 * left out, and commits the coordinators. The four strategies differ just in the converters and
 * the reach they hand to the constructor.
 */
#include "errorCodes.h"
#include "lists.h"
#include "numbers.h"
#include "tError.h"
#include "tTimeSyncStrategy.h"
#include "tTimebaseChooser.h"
#include "timescaleTimes.h"

namespace nKVOVX100 {
// For delta-sigma devices: each runs from its own timebase of one rate, and makes its sync pulse by time, too. The start follows the
// pulse when the slowest filter has settled, and half a sample period later.
class tBRX_DSATimeSyncStrategy : public tTimeSyncStrategy {
 public:
  explicit tBRX_DSATimeSyncStrategy(tConverters converters = tConverters::kDeltaSigma, tReach reach = kByTimeAlone)
      : tTimeSyncStrategy(converters, reach) {}
  void compile(tStatus2& status) override;

 private:
  // `owner` and `localName` are filled only if the user has set the source, and `source` and
  // `rate` may be null after an error.
  struct tMasterTimebase {  // as the user has left it
    const tAttribute<tCIWString>* source = nullptr;
    const tAttribute<f64>* rate = nullptr;
    tGUID owner = {};
    tCIWString localName = {};
    bool isOnboard() const { return namesOnboardClock(localName) || localName == u"SampleClockTimebase"; }
  };
  // The parts are kept apart because times that the user gives are checked against the settling
  // alone.
  struct tLead {  // from the sync pulse to the start, in ns
    u64 settling = 0, halfPeriod = 0;
    // Widened before adding, so two large parts can't wrap around.
    u128 total() const { return u128{settling} + halfPeriod; }
  };

  bool hasIncompatibleClock(const tDeviceGroup& group, tStatus2& status) override;
  void shareTiming(const tGroups& groups, tStatus2& status) override;
  tMasterTimebase readMasterTimebase(const tDeviceGroup& group, tStatus2& status);
  static tTimebase chooseTimebase(const tMasterTimebase& wanted, tStatus2& status);  // its name may lie in `wanted`
  void shareSampleClockTimebase(const tDeviceGroup& group, tStatus2& status);
  void copyMasterTimebase(const tDeviceGroup& group, tStatus2& status);

  tLead computeLead(const tDeviceGroup& group, tStatus2& status);
  tJZTimeAbsolute shift(const tJZTimeAbsolute& time, i32 timescale, tLead lead, i32 direction, tStatus2& status) const;
  void computeTriggerTimes(const tDeviceGroup& group, tLead lead, tStatus2& status);

  void delayUnfilteredDevices(std::span<iTimingExpert* const> experts, tStatus2& status);
};

// Other converters beside them run at the master's rate.
class tBRXMixedTimeSyncStrategy : public tBRX_DSATimeSyncStrategy {
 public:
  tBRXMixedTimeSyncStrategy() : tBRX_DSATimeSyncStrategy(tConverters::kMixed) {}
};

// Devices that keep no time take the master's timebase, sync pulse and start trigger,
class tBRX_DSAHybridTimeSyncStrategy : public tBRX_DSATimeSyncStrategy {
 public:
  tBRX_DSAHybridTimeSyncStrategy() : tBRX_DSATimeSyncStrategy(tConverters::kDeltaSigma, kHybrid) {}
};

// and here also its sample clock.
class tBRXMixedHybridTimeSyncStrategy : public tBRX_DSATimeSyncStrategy {
 public:
  tBRXMixedHybridTimeSyncStrategy() : tBRX_DSATimeSyncStrategy(tConverters::kMixed, kHybrid) {}
};

namespace {
constexpr i32 kEarlier = -1, kLater = 1;
constexpr f64 kHalfPeriod = 0.5;

// The rate must match a table entry exactly; a near value finds nothing and gives null.
const tTimebase* findTimebaseByRate(f64 rate) {
  const auto* found = std::ranges::find(kTimebases, rate, &tTimebase::rate);
  return found == std::end(kTimebases) ? nullptr : found;
}
}

// The delays

// A converter without a filter takes its first sample at the start; a delta-sigma one half a period later.
void tBRX_DSATimeSyncStrategy::delayUnfilteredDevices(std::span<iTimingExpert* const> experts, tStatus2& status) {
  for (iTimingExpert* timing : experts) {
    // Having a filter delay is what marks a delta-sigma device here.
    if (hasAttribute(*timing, kFilterDelay, status)) continue;
    setAsUser(*timing, kStartDelayUnits, kSamplePeriods, status);
    setAsUser(*timing, kStartDelay, kHalfPeriod, status);
  }
}

// The timebase

tBRX_DSATimeSyncStrategy::tMasterTimebase tBRX_DSATimeSyncStrategy::readMasterTimebase(const tDeviceGroup& group, tStatus2& status) {
  tMasterTimebase timebase{needAttribute(group.master(), kSampleTimebaseSource, status), needAttribute(group.master(), kSampleTimebaseRate, status)};
  // The pointers are handed back even without a user's source, since the caller still needs to
  // look at the rate.
  if (status.isFatal() || !isSetByUser(timebase.source)) return timebase;
  tNString localName;
  terminals->resolveTerminal(timebase.source->getRequestedValue(), group.devices[kMaster], timebase.owner, localName, status);
  timebase.localName = toWide(localName);
  timebase.localName.checkAllocation(status);
  return timebase;
}

bool tBRX_DSATimeSyncStrategy::hasIncompatibleClock(const tDeviceGroup& group, tStatus2& status) {
  const auto* pulse = attributeOf(group.master(), kSyncPulseType, status);
  // A pulse type set by the user must be by time. If none is set, a pulse source that the user has
  // named on some device means that the pulse is to come over a wire.
  if (isSetByUser(pulse) ? pulse->getRequestedValue() != kTime : isSyncPulseNamed(group, status)) return true;
  const tMasterTimebase wanted = readMasterTimebase(group, status);
  if (status.isFatal()) return false;
  // The timebase must be the master's own: its onboard one, or a known one on the master itself.
  // The same name on another device would tie this task to that device.
  const bool isOwnSource = wanted.isOnboard() || (findTimebase(wanted.localName) && wanted.owner == group.devices[kMaster]);
  return !isOwnSource || (isSetByUser(wanted.rate) && !findTimebaseByRate(wanted.rate->getRequestedValue()));
}

// Combines what the user has set. Neither gives the shared 12.8 MHz when the name counts as
// onboard; a source alone brings its own rate; a rate alone picks the timebase of that rate; with
// both, a known source must have the given rate. What can't be matched raises an error that names
// the setting at fault.
tTimebase tBRX_DSATimeSyncStrategy::chooseTimebase(const tMasterTimebase& wanted, tStatus2& status) {
  if (status.isFatal()) return {};
  const tTimebase* named = findTimebase(wanted.localName);
  if (!isSetByUser(wanted.rate)) {
    if (wanted.isOnboard()) return {kSharedTimebaseRate, nTerminals::k12_8MHzTimebase};
    if (named) return *named;
    tError(kErrorTimebaseSourceConflict).attribute(*wanted.source).raise(status);
    return {};
  }
  const f64 rate = wanted.rate->getRequestedValue();
  if (!isSetByUser(wanted.source)) {
    if (const tTimebase* found = findTimebaseByRate(rate)) return *found;
    tError(kErrorTimebaseRateConflict).attribute(*wanted.rate).raise(status);
    return {};
  }
  if (named && named->rate != rate)
    tError(kErrorTimebaseConflict)
        .property(kSampleTimebaseSource, kUsageListedProperty)
        .value(wanted.localName)
        .newline()
        .attribute(*wanted.rate)
        .raise(status);
  // This name points into `wanted`, so `wanted` has to live as long as the result is used.
  return {rate, wanted.localName};
}

void tBRX_DSATimeSyncStrategy::shareSampleClockTimebase(const tDeviceGroup& group, tStatus2& status) {
  const tMasterTimebase wanted = readMasterTimebase(group, status);
  const tTimebase shared = chooseTimebase(wanted, status);
  // The name is expanded for each device in turn, so all get the same kind of timebase but each
  // its own. An error stops the loop before more devices are bound.
  for (u32 i = 0; i < group.size() && !status.isFatal(); ++i) {
    tCIWString own;
    terminals->expandTerminalName(shared.terminal, group.devices[i], own, status);
    setAsUser(*group.experts[i], kSampleTimebaseSource, own, status);
    setAsUser(*group.experts[i], kSampleTimebaseRate, shared.rate, status);
  }
}

// Reads back what `shareSampleClockTimebase` has written to the master, so it must run after it.
void tBRX_DSATimeSyncStrategy::copyMasterTimebase(const tDeviceGroup& group, tStatus2& status) {
  const tCIWString source = readValue(group.master(), kSampleTimebaseSource, status);
  const f64 rate = readValue(group.master(), kSampleTimebaseRate, status);
  source.checkAllocation(status);
  for (iTimingExpert* slave : group.slaves()) {
    setAsExpert(*slave, kSampleTimebaseSource, source, status);
    setAsExpert(*slave, kSampleTimebaseRate, rate, status);
  }
}

void tBRX_DSATimeSyncStrategy::shareTiming(const tGroups& groups, tStatus2& status) {
  // Sources that say no more than the default go first, so they can't be taken for a wish in the
  // later steps.
  forgetOpenPulseSources(groups.all, status);
  shareTimeTriggers(groups.byTime, status);
  // This sets `engineName`, which the terminals of the sample clock depend on, so it comes before
  // the clock and the triggers are shared. The timebase it gives the slaves is replaced by
  // `copyMasterTimebase` below.
  if (reach == kHybrid) shareTimebaseAndSyncPulse(*rules, groups.bySignals, status);
  shareSampleClockTimebase(groups.byTime, status);
  if (reach == kHybrid) {
    copyMasterTimebase(groups.bySignals, status);
    // The timebase and the pulse don't drive converters without a filter; those need the sample
    // clock itself.
    if (converters == tConverters::kMixed) shareSampleClock(groups.bySignals, status);
    shareTriggers(*rules, {}, groups.bySignals, status);
  }
  _errorIfPauseTriggerConfigured(groups.all.experts, status);
}

// The times

tBRX_DSATimeSyncStrategy::tLead tBRX_DSATimeSyncStrategy::computeLead(const tDeviceGroup& group, tStatus2& status) {
  // The task's value is the largest delay of the group, which `alignFilterDelays` has published
  // before.
  auto* filterDelay = attributeOf(getTaskAttributes(), kFilterDelay, status);
  const f64 rate = readValue(group.master(), kSampleRate, status);
  // Written this way round, the test also catches a rate that is not a number. The return below
  // comes before the division.
  if (!(rate > 0.0)) tError(kErrorUnsupportedValue).property(kSampleRate).value(rate, kUsageRequestedValue).raise(status);
  f64 settling = filterDelay ? filterDelay->getValue(status) : 0.0;
  // Converters without a filter count from the start, so the clocks of the others must run by then.
  if (converters == tConverters::kMixed)
    if (const auto* extra = attributeOf(group.master(), kExtraSyncDelay, status)) settling += extra->getRequestedValue();
  if (status.isFatal()) return {};
  // Both parts are rounded up, so the start never comes too early. At 51200 Hz half a period is
  // 9765.625 ns and becomes 9766. A tiny rate such as 1e-11 Hz would give 5e19 ns, more than 64
  // bits hold, and is cut to the largest value.
  return {ceilToNanoseconds(settling), saturateTo<u64>(std::ceil(kNanosecondsPerSecond / rate * kHalfPeriod))};
}

// Moves a time by the lead, with `direction` -1 for earlier and 1 for later. A time on the
// devices' own scale is shifted directly; one on the host's scale is carried over to the devices'
// scale, shifted there and carried back.
tJZTimeAbsolute tBRX_DSATimeSyncStrategy::shift(const tJZTimeAbsolute& time, i32 timescale, tLead lead, i32 direction, tStatus2& status) const {
  if (status.isFatal()) return {};
  if (timescale != kHostTimescale) {
    // A time counted from the epoch of the type itself has the plain duration as its bits, so it
    // can be added to a time.
    const auto duration = [](u64 nanoseconds) { return tFixed64x64(fromNanoseconds(nanoseconds, kSince1904)).getBits(); };
    i128 shifted = 0;
    if (__builtin_add_overflow(tFixed64x64(time).getBits(), direction * (duration(lead.settling) + duration(lead.halfPeriod)), &shifted))
      status.setCode(kStatusOverflow, "kvovru");
    return tFixed64x64(shifted);
  }

  // The lead is counted by the devices, whose clock runs at another pace than this host's.
  const tWString &host = domain.getSystemTimescale(), &devices = domain.getDeviceTimescale();
  const tTimescaleTime given = tSyncDomainCoordinator::correlateTimestamp(toTimescaleTime(time, kSince1601, status), host, devices, status);
  constexpr i128 kRoundingAllowance = 1;  // ns, for the way there and back
  // For a given 1000 ns and a lead of 300 ns this yields 701 for earlier and 1301 for later. It is
  // signed because an early time may fall below zero, which must be caught before the cast to
  // unsigned.
  const i128 shifted = static_cast<i128>(countNanoseconds(given)) + direction * static_cast<i128>(lead.total()) + kRoundingAllowance;
  if (shifted < 0) status.setCode(kStatusOverflow, "kvovru");
  const tTimescaleTime derived = tSyncDomainCoordinator::correlateTimestamp(splitNanoseconds(static_cast<u128>(shifted)), devices, host, status);
  if (status == kStatusCorrelationNotPossible) status.clear().setCode(kErrorSyncService, "kvovru");
  return toAbsoluteTime(derived, kSince1601);
}

// From what the user has given the master.
void tBRX_DSATimeSyncStrategy::computeTriggerTimes(const tDeviceGroup& group, tLead lead, tStatus2& status) {
  iTimingExpert& master = group.master();
  const i32 timescale = readValue(master, kStartTriggerTimescale, status);
  tJZTimeAbsolute start, pulse;
  if (isStartTimeGiven) start = readRequestedValue(master, kStartTriggerTime, status);
  if (isSyncPulseTimeGiven && hasAttribute(master, kSyncPulseTime, status)) pulse = readRequestedValue(master, kSyncPulseTime, status);
  if (!isSyncPulseTimeGiven)
    pulse = shift(start, timescale, lead, kEarlier, status);
  else if (!isStartTimeGiven)
    start = shift(pulse, timescale, lead, kLater, status);
  else
    checkSettlingTime(pulse, start, lead.settling, status);

  for (iTimingExpert* timing : group.experts) {
    // What the user gave the master stays as the user's own setting. The pulse time is only
    // offered, since devices without a filter may not have it, while each device must take the
    // start time.
    if (!(isSyncPulseTimeGiven && timing == &master)) offerAsExpert(*timing, kSyncPulseTime, pulse, status);
    if (!(isStartTimeGiven && timing == &master)) setAsExpert(*timing, kStartTriggerTime, start, status);
  }
}

void tBRX_DSATimeSyncStrategy::compile(tStatus2& status) {
  const tGroups groups = needGroups(status);
  if (status.isFatal()) return;
  const tDeviceGroup &all = groups.all, &byTime = groups.byTime;
  const bool isMixed = converters == tConverters::kMixed;
  if (isMixed) {
    // The rate comes first because a slave may analyze its timing again at the new rate, and the
    // delays below are read from the result.
    shareSampleRate(all, status);
    // In a hybrid only the devices that start by time are delayed here; those that follow by
    // signals get the master's sample clock from `shareTiming`.
    delayUnfilteredDevices(reach == kHybrid ? std::span(byTime.experts.data(), byTime.size()) : all.slaves(), status);
  }
  alignSyncPulseDelays(all, status);
  alignFilterDelays(all, status);
  // Needs the filter delays to be aligned and published, and must itself come before the times,
  // which are counted with it.
  const tLead lead = computeLead(byTime, status);
  if (!isTimeOpen()) computeTriggerTimes(byTime, lead, status);
  commitTimeCoordinators(isMixed ? byTime : all, splitNanoseconds(lead.total()), status);
}
}
KV_REGISTER_CLASS(nKVOVX100::tBRX_DSATimeSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRXMixedTimeSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRX_DSAHybridTimeSyncStrategy);
KV_REGISTER_CLASS(nKVOVX100::tBRXMixedHybridTimeSyncStrategy);
