/*
 * Turns the time that a user asks for into ticks of the chassis clock and hands them to the
 * trigger settings. After `initialize`, `compile` names the source, computes the ticks, notes what
 * the chassis clock says and commits. `addControlOperations` compares the ticks with that clock
 * once more before a start. The timescale URIs and the correlator flag are read from the owner's
 * map, so the sync domain must have settled them before `compile`.
 */
#include "tChassisTimeTriggerSubExpert.h"
#include "attributeAccess.h"
#include "controlOperations.h"
#include "timescaleTimes.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorTimeNotCorrelated = -209848;
}

void tChassisTimeTriggerSubExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, tZEBAttributeMap& ownerAttributes,
                                              tSettingsManager<tDeferredRoutingSettings>& ownerRouting, tStatus2& status) {
  ownerAttributes.add(std::tie(timescale, time), status);
  if (status.isFatal()) return;
  task = newTask;
  attributes = &ownerAttributes;
  routing = &ownerRouting;
  isSimulated = chassis.isSimulated;
  const tTimeSyncRecord* timeSync = chassis.carrier->chassis->timeSync;
  // Without time support `tickPeriod` stays 0 and the trigger gets no supervisor, though the
  // attributes are in the map all the same.
  if (!timeSync) return;
  tickPeriod = timeSync->tickPeriod;
  trigger.initialize(task, chassis.device, {.supervisor = timeSync->triggerSupervisor, .kind = kTimeTriggerKind, .index = -1}, status);
  trigger.getSettings().device = chassis.device;
}

void tChassisTimeTriggerSubExpert::prepare(tStatus2& status) {
  if (!status.isFatal()) routing->getSettings().sourceQueryPrimitiveID = trigger.getPrimitiveID();
}

u64 tChassisTimeTriggerSubExpert::computeTicks(tStatus2& status) {
  const tEpoch epoch = epochOf(timescale.getValue(status));
  const tJZTimeAbsolute wanted = time.getRequestedValue();

  // The chassis counts this very time, so the user can read back the tick that it comes to.
  if (epoch == kSince1970 || readValue(*attributes, kResetCorrelator, status)) {
    // The limit is the start of 1970 and not the present, as this clock need not agree with the
    // host's.
    if (wanted <= fromNanoseconds(0, kSince1970)) status.setCode(kErrorStartTimePassed, "kvovru");
    const u64 ticks = toTicks(wanted, epoch, tickPeriod, status);
    // Taken in 128 bits, the product can't wrap. With a period of 100 ns, 12 ticks read back as
    // 1200 ns.
    time.setCoercedValue(toAbsoluteTime(splitNanoseconds(u128{ticks} * tickPeriod), epoch), status);
    return ticks;
  }

  if (wanted <= tGUFSysInfo::getTime()) status.setCode(kErrorStartTimePassed, "kvovru");
  const tTimescaleTime onHost = toTimescaleTime(wanted, epoch, status);
  const tCIWString from = readValue(*attributes, kSystemTimescaleURI, status), to = readValue(*attributes, kDeviceTimescaleURI, status);
  const tTimescaleTime onChassis = tSyncDomainCoordinator::correlateTimestamp(onHost, from, to, status);
  if (status == kStatusCorrelationNotPossible) status.clear().setCode(kErrorTimeNotCorrelated, "kvovru");
  return countTicks(onChassis, tickPeriod, status);
}

u64 tChassisTimeTriggerSubExpert::readClock(tStatus2& status) const {
  // This local hides the member `timescale`: it holds the URI of the chassis's timescale, not the
  // user's choice. It is empty until a sync domain has been set up.
  const auto* timescale = attributeOf(*attributes, kDeviceTimescaleURI, status);
  if (!timescale || timescale->getCoercedValue().empty()) return 0;
  return countTicks(tSyncDomainCoordinator::getTimescaleTime(timescale->getCoercedValue(), status), tickPeriod, status);
}

void tChassisTimeTriggerSubExpert::compile(tRouteEnds& route, tStatus2& status) {
  if (status.isFatal()) return;
  prepare(status);
  auto* coordinator = attributeOf(*attributes, coordinatorKey, status);
  const u32 coordinatorID = coordinator ? coordinator->getValue(status) : kAllOnes;
  // For a simulated chassis, or where a coordinator sets the time, the count stays 0. That also
  // turns off the check before a start, since 0 is never above `verifiedAt`.
  const u64 ticks = isSimulated || coordinatorID != kAllOnes ? 0 : computeTicks(status);
  verifiedAt = ticks != 0 ? readClock(status) : 0;
  if (status.isFatal()) return;

  auto& settings = trigger.getSettings();
  settings.coordinatorID = coordinatorID;
  settings.time = ticks;
  if (const tTerminals terminals = openTerminals(task, status))
    terminals->expandTerminalName(nTerminals::kAnyTimeTrigger, settings.device, route.source, status);
  route.deferred = &routing->getSettings();
  trigger.commit(status, kUpdateFlagSet);
}

void tChassisTimeTriggerSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  using namespace nKVWAJ100;
  const u64 ticks = trigger.getSettings().time;
  // Only a time that has passed since the verify is an error: with the clock at 500 then and 650
  // now, 600 fails, while 400 and 700 do not. An unknown clock reads 0 and so reports nothing.
  if (code == kControlPreStart && trigger.isCommitted() && ticks > verifiedAt && ticks <= readClock(status))
    status.setCode(kErrorStartTimePassed, "kvovru");
  if (code == kControlCommit || code == kControlPreStart || code == kControlStart || code == kControlPostStop || code == kControlUncommit)
    tControlList(adder, status).add(trigger, code);
}

void checkSyncPulseBeforeStart(tZEBAttributeMap& attributes, bool isDomainOwn, tStatus2& status) {
  if (readValue(attributes, kStartTriggerType, status) != kTime) return;
  if (readValue(attributes, kStartTriggerTimescale, status) != readValue(attributes, kSyncPulseTimescale, status))
    status.setCode(kErrorTimescalesDiffer, "kvovru");
  if (!isDomainOwn) return;  // the strategy has placed the pulse

  const tJZTimeAbsolute pulse = readValue(attributes, kSyncPulseTime, status), start = readValue(attributes, kStartTriggerTime, status);
  // The delay is rounded up, so that rounding can't shorten the time to settle.
  checkSettlingTime(pulse, start, ceilToNanoseconds(readValue(attributes, kFilterDelay, status)), status);
}
}
