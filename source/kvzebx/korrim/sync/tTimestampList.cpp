/*
 * Takes timestamps of task events on a chassis that keeps time, one sub-expert for each event row,
 * with a list that passes the calls of the device expert on to them. In each sub-expert a capture
 * primitive takes the time, a routing primitive brings the event's signal to it, and a correlation
 * primitive answers requests to read it. `validate` decides whether the timestamp can be used,
 * `compile` then fills and commits the three primitives, and the control operations follow from
 * that. Reads by attribute and reads that wait share `readValidTimestamp`, which asks the
 * correlation primitive in short requests.
 */
#include "tTimestampList.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tControlTarget.h"
#include "tError.h"
#include "tSyncDomain.h"
#include "tSyncDomainCoordinator.h"
#include "tTimestampCorrelationSupervisor.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVOVR100::kReadTimestampRequest;

namespace {
constexpr i32 kErrorInvalidTimeout = -200453;
// The longest timeout is 4294967000 ms, which still fits in a u32, whose largest value is
// 4294967295.
constexpr f64 kWithoutLimit = -1.0, kLongestTimeout = 4294967.0;  // s
constexpr u32 kLongestWait = 1000;                                // ms in one request
constexpr u32 kSignalRoute = 0;

constexpr tSupervisorPlace kRoutingPlace{.supervisor = "nKVOVR100::tUnknownTimestampDeferredRoutingSupervisor", .where = kInProcess};
constexpr tSupervisorPlace kCorrelationPlace{.supervisor = "nKVOVR100::tTimestampCorrelationSupervisor", .where = kInProcess};

u32 toMilliseconds(f64 timeout, tStatus2& status) {
  if (timeout == kWithoutLimit) return kAllOnes;
  // Written as a negated range so that NaN, for which each comparison is false, is refused as
  // well.
  if (!(timeout >= 0.0 && timeout <= kLongestTimeout)) tError(kErrorInvalidTimeout).value(timeout, kUsageTimeout).raise(status);
  // Rounded down: 0.0015 s becomes 1 ms, and less than a millisecond becomes 0, which means one
  // request without waiting.
  return floorToU32(timeout * kMillisecondsPerSecond);
}
}

void tChassisTimestampSubExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, iTimingExpert& owner, tZEBAttributeMap& attributes,
                                            tStatus2& status) {
  attributes.add(std::tie(enable, timescale, timestamp), status);
  if (status.isFatal()) return;
  // From here on a read of the attribute can call `retrieve`, which fetches the value from the
  // runtime.
  timestamp.setRetrievalStrategy(this);
  task = newTask;
  timing = &owner;
  device = chassis.device;
  isSimulated = chassis.isSimulated;
  const tTimeSyncRecord* timeSync = chassis.carrier->chassis->timeSync;
  keepsTime = timeSync;
  // The attributes are in the map by now, but without time on the chassis no primitive is set up.
  // `validate` and `release` test `keepsTime` for that reason.
  if (!keepsTime) return;

  routes.initialize(task, chassis, status);
  routing.initialize(task, device, kRoutingPlace, status);
  capture.initialize(task, device, {.supervisor = timeSync->timestampSupervisor, .kind = kTimestampKind, .index = -1}, status);
  correlation.initialize(task, device, kCorrelationPlace, status);
  capture.getSettings().tickPeriod = timeSync->tickPeriod;
  // Both the correlation and the routing refer to the capture by its ID, so the capture has to be
  // initialized before this line.
  correlation.getSettings().timestampID = routing.getSettings().destinationQueryPrimitiveID = capture.getPrimitiveID();
}

void tChassisTimestampSubExpert::validate(tStatus2& status) {
  if (status.isFatal() || !keepsTime) return;
  if (std::exchange(isSwitchedOff, false)) restoreRequestedValues(status, enable);  // the task may have a clock by now
  // A clocked task on this host needs no coercion. An on-demand task and a remote one both go on
  // to switch the timestamp off.
  if (readValue(*timing, kSampleTimingType, status) != kOnDemand && !task->isRemote(status)) return;

  if (isSetByUser(enable) && enable.getRequestedValue() != 0)
    tError(kErrorConflictingAttributes)
        .property(row.enable, kUsageListedProperty)
        .enumeration(row.enable, 1, kUsageConflictingValue)
        .property(kSampleTimingType, kUsageHeader)
        .enumeration(kSampleTimingType, kOnDemand)
        .raise(status);
  // Remembered so that the next `validate` first restores the requested value and then judges it
  // again.
  isSwitchedOff = enable.setCoercedValue(0, status);
}

void tChassisTimestampSubExpert::compile(tStatus2& status) {
  // A timestamp that is no longer enabled may have a route from an earlier compile, which has to
  // go.
  if (!isEnabled()) return release(status);
  if (status.isFatal()) return;
  // Otherwise the specifiers of the previous compile would stay beside those that `routes.compile`
  // adds.
  routing.getSettings().clearRouteSpecifiers(status);

  // The terminal is not refreshed: that would ask the device for a timing engine which it has not chosen yet.
  tRouteEnds ends{.source = row.fixedTerminal, .destinations = {u""}, .deferred = &routing.getSettings()};
  // A row with a fixed terminal needs no attribute. For the others the source is the terminal that
  // the timing analysis settled on.
  if (const auto* signal = row.fixedTerminal ? nullptr : needAttribute(*timing, row.terminal, status)) ends.source = signal->getCoercedValue();
  ends.destinations.checkAllocation(status);
  if (const tTerminals terminals = openTerminals(task, status))
    terminals->expandTerminalName(nTerminals::kAnyTimestamp, device, ends.destinations.front(), status);
  // This has to come before the commit of `routing`, whose settings receive the deferred route.
  routes.compile(kSignalRoute, ends, status);

  auto& settings = correlation.getSettings();
  settings.deviceTimescaleURI = readValue(*timing, kDeviceTimescaleURI, status);
  settings.systemTimescaleURI = readValue(*timing, kSystemTimescaleURI, status);
  settings.timescale = static_cast<u32>(timescale.getValue(status));
  settings.isUncorrelated = readValue(*timing, kResetCorrelator, status);
  settings.checkStatus(status);
  capture.commit(status, kUpdateFlagSet);
  correlation.commit(status, kUpdateFlagSet);
  routing.commit(status, kUpdateFlagSet);
}

void tChassisTimestampSubExpert::release(tStatus2& status) {
  if (status.isFatal() || !keepsTime) return;
  routing.getSettings().clearRouteSpecifiers(status);
  routes.release(kSignalRoute, status);
  routing.uncommit(status);  // or the runtime would still make the route
}

void tChassisTimestampSubExpert::addControlOperations(u32 code, tTimestampOrder order, tControlOperationAdder& adder, tStatus2& status) const {
  if (!isEnabled()) return;
  tControlList list(adder, status);
  // Arming and the end of a run concern the capture alone; the route only takes part in commit and
  // uncommit. The correlation gets no control operation here, as it is only asked for times.
  if (code == kControlPreStart || code == kControlPostStop) list.add(capture, code);
  if (code != kControlCommit && code != kControlUncommit) return;
  // Commit and uncommit have separate flags, so one need not mirror the other. If only
  // `commitsRouteFirst` is set, commit goes routing, capture and uncommit goes capture, routing.
  if (code == kControlCommit ? order.commitsRouteFirst : order.uncommitsRouteFirst)
    list.add(routing, code).add(capture, code);
  else
    list.add(capture, code).add(routing, code);
}

tControlOperation tChassisTimestampSubExpert::getTimestampRuntimeTarget(tStatus2& status) const {
  if (!isEnabled()) status.setCode(kErrorTimestampsNotEnabled, "kvovru");
  return status.isFatal() ? tControlOperation() : tControlOperation{correlation.getPrimitiveID(), kReadTimestampRequest};
}

tJZTimeAbsolute tChassisTimestampSubExpert::readValidTimestamp(f64 timeout, tStatus2& status) {
  if (status.isFatal() || isSimulated) return {};
  u32 remaining = toMilliseconds(timeout, status);
  if (status.isFatal()) return {};

  // In short requests: none keeps the runtime for long.
  tJZTimeAbsolute time;  // in memory as on the wire
  for (;;) {
    // A timeout of 2.5 s gives waits of 1000, 1000 and 500 ms, with 1500, 500 and 0 ms remaining
    // after each. A timeout of 0 still makes one request, with a wait of 0.
    const u32 wait = std::min(remaining, kLongestWait);
    remaining -= wait;
    tControlTarget(task, correlation.getPrimitiveID())
        .ask(kReadTimestampRequest, std::tuple(wait), std::span(reinterpret_cast<u8*>(&time), sizeof time), status);
    // Only a missing timestamp is worth another request; success or any other error ends the loop.
    // When the time is used up the error is kept, so the caller learns that none came.
    if (status != kErrorNoTimestampYet || remaining == 0) break;
    // Without this the error of the last request would still be in the status when the next one is
    // made.
    status.clear();
  }
  // The time is returned all the same; the code tells the caller that it comes from a clock that
  // may have drifted.
  if (!isInCoherentDomain(*timing, status)) status.setCode(kWarningNotSynchronized, "kvovru");
  return time;
}

void tChassisTimestampSubExpert::waitForValidTimestamp(f64 timeout, tJZTimeAbsolute& time, tStatus2& status) {
  if (!isEnabled()) status.setCode(kErrorTimestampsNotEnabled, "kvovru");
  if (!status.isFatal() && !task->canPerformControlOperations(status)) status.setCode(kErrorTaskNotReserved, "kvovru");
  const tJZTimeAbsolute taken = readValidTimestamp(timeout, status);
  // On failure the caller's variable keeps what it held.
  if (!status.isFatal()) time = taken;
}

void tChassisTimestampSubExpert::retrieve(iAttribute&, tStatus2& status) {
  if (!isEnabled()) status.setCode(kErrorTimestampsNotEnabled, "kvovru");
  // The timeout of 0 keeps a read of the attribute from waiting for an event that has not come
  // yet.
  timestamp.setCoercedValue(readValidTimestamp(0.0, status), status);
}

tTimestampList::tTimestampList(std::span<const tTimestampRow> rows, tTimestampOrder order) : order(order) {
  // Rows beyond kEventCount are left out, and slots without a row stay empty, which is why each
  // loop over the list tests them.
  for (std::size_t i = 0; i < std::min(rows.size(), kEventCount); ++i) timestamps[i].emplace(rows[i]);
}

void tTimestampList::initialize(iTaskFacade* task, const tDeviceIdentity& chassis, iTimingExpert& owner, tZEBAttributeMap& attributes,
                                tStatus2& status) {
  if (status.isFatal()) return;
  keepsTime = chassis.carrier->chassis->timeSync;
  for (auto& timestamp : timestamps)
    if (timestamp) timestamp->initialize(task, chassis, owner, attributes, status);
}

void tTimestampList::setSubsystemID(u32 primitiveID) {
  for (auto& timestamp : timestamps)
    if (timestamp) timestamp->setSubsystemID(primitiveID);
}

void tTimestampList::setSegment(u32 segment) {
  for (auto& timestamp : timestamps)
    if (timestamp) timestamp->setSegment(segment);
}

void tTimestampList::analyze(tStatus2& status) {
  for (auto& timestamp : timestamps)
    if (timestamp) timestamp->validate(status);
}

void tTimestampList::compile(tStatus2& status, bool isClocked) {
  for (auto& timestamp : timestamps) {
    if (!timestamp) continue;
    // Without a sample clock that event can't occur, so its timestamp is released even if it is
    // enabled. The others are compiled as usual.
    if (isClocked || timestamp->row.event != kSampleClockEvent)
      timestamp->compile(status);
    else
      timestamp->release(status);
  }
}

void tTimestampList::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  // On the way down the slots are taken in reverse: i = 0 picks the last one, so the timestamp
  // that came up first goes down last.
  for (std::size_t i = 0; i < kEventCount; ++i)
    if (const auto& timestamp = timestamps[isWayDown(code) ? kEventCount - 1 - i : i]) timestamp->addControlOperations(code, order, adder, status);
}

tChassisTimestampSubExpert* tTimestampList::find(i32 event) {
  for (auto& timestamp : timestamps)
    if (timestamp && timestamp->row.event == event) return &*timestamp;
  return nullptr;
}

tControlOperation tTimestampList::getReadOperation(i32 event, tStatus2& status) const {
  for (const auto& timestamp : timestamps)
    if (timestamp && timestamp->row.event == event) return timestamp->getTimestampRuntimeTarget(status);
  // An event without a row gives the same error as one whose timestamp is not enabled.
  status.setCode(kErrorTimestampsNotEnabled, "kvovru");
  return {};
}

void tTimestampList::waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) {
  // On a chassis that keeps no time this returns with both `time` and the status untouched, so
  // success here doesn't prove that a timestamp was read.
  if (!keepsTime) return;
  if (tChassisTimestampSubExpert* timestamp = find(event))
    timestamp->waitForValidTimestamp(timeout, time, status);
  else
    status.setCode(kErrorAttributeNotSupported, "kvovru");
}
}
