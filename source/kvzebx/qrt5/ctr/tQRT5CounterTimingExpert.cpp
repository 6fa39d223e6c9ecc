/*
 * Lets counters start and be armed at a given time, and timestamps their events. Analysis decides
 * which of the two triggers go by time and finds the terminals they must reach; compile turns that
 * into routes, and the control operations then follow the same isInUse flags. Those flags and the
 * destination lists are the state carried between the phases, so analysis has to come before
 * compile and the operations. Setup operations are added before the base's and teardown operations
 * after them, in reverse.
 */
#include "tQRT5CounterTimingExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "tError.h"

KV_REGISTER_CLASS(nKVOVX100::tQRT5CounterTimingExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVQRT5X100::tCounterChannelExpert;

namespace {
constexpr i32 kErrorStartBeforeArmStart = -209849;
// The numbers identify the routes in the shared set, so releasing one of them frees what was
// compiled under the same number.
enum tRoute : u32 { kStartRoute, kArmStartRoute };

// Reports an enabled timestamp, shown with the value 1, as in conflict with the other setting and
// the value it has.
void refuseTimestamp(u32 enableID, u32 otherID, i32 otherValue, tStatus2& status) {
  tError(kErrorConflictingAttributes)
      .property(enableID, kUsageListedProperty)
      .enumeration(enableID, 1, kUsageConflictingValue)
      .property(otherID, kUsageHeader)
      .enumeration(otherID, otherValue)
      .raise(status);
}

// The fraction counts units of 2^-64 seconds, so 2^63 is half a second. A double cannot hold all
// these digits, so the result serves for messages, while times are compared in their full form.
f64 toSeconds(const tJZTimeAbsolute& time) { return static_cast<f64>(time.seconds) + static_cast<f64>(time.fraction) * 0x1p-64; }
}

void tQRT5CounterTimingExpert::initialize(tStatus2& status) {
  // The chassis is dereferenced throughout the setup below, so a missing one ends it here.
  if (!chassis) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  iTaskFacade* task = device->task;
  // The common timing and both trigger sources are handed this map, so it has to be initialized
  // before them.
  ownAttributes.initialize(task, kQRT5CounterTimingExpertAttributeHash, status);
  commonTime.initialize(task, *chassis, *this, ownAttributes, status);
  armStartRouting.open(task, *chassis, status);
  for (tTriggerByTime* trigger : {&start, &armStart}) trigger->source.initialize(task, *chassis, ownAttributes, trigger->routing, status);
  routes.initialize(task, *chassis, status);
  tCounterTimingExpert::initialize(status);
}

iAttribute* tQRT5CounterTimingExpert::getAttributePtr(u32 id, tStatus2& status) {
  // Attributes of this class take precedence; an ID not found among them goes on to the base.
  iAttribute* own = ownAttributes.getAttributePtr(id, status);
  return own ? own : tCounterTimingExpert::getAttributePtr(id, status);
}

void tQRT5CounterTimingExpert::exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  tCounterTimingExpert::exportTimingAttributes(writer, status);
  ownAttributes.exportAttributes(writer, status);
}

void tQRT5CounterTimingExpert::waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) {
  commonTime.timestamps.waitForValidTimestamp(event, timeout, time, status);
}

void tQRT5CounterTimingExpert::analyzeTiming(tStatus2& status) {
  // The domain is joined before anything is settled that depends on the chassis's time.
  commonTime.domain.join(status);
  const tCounterChannelExpert* first = _findFirstChannel(status);
  if (!first) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;

  // A deferred route asks a primitive for its end of the way; the first counter stands for all.
  commonTime.setSubsystemID(first->getPrimitiveID(status));
  // The arm start has a routing of its own, so it must be given the first counter's ID separately
  // from the common timing.
  armStartRouting.setSubsystemID(first->getPrimitiveID(status));
  // Decides for the later phases whether a trigger goes by time. The searches and checks below
  // read the flag, and so do compile and the control operations.
  for (tTriggerByTime* trigger : {&start, &armStart}) trigger->isInUse = readValue<iTimingExpert>(*this, trigger->type, status) == kTime;
  findDestinations(status);
  checkTimestamps(status);
  commonTime.timestamps.analyze(status);
  // The order of the two times matters only if both triggers go by time; with one of them there is
  // nothing to compare.
  if (start.isInUse && armStart.isInUse) checkTriggerTimes(status);
  for (tTriggerByTime* trigger : {&start, &armStart})
    if (trigger->isInUse) trigger->source.prepare(status);
}

// Every counter can be armed, but only outputs have a start.
void tQRT5CounterTimingExpert::findDestinations(tStatus2& status) {
  // The lists are emptied first, or repeated analysis would add the same terminals again.
  start.destinations = {};
  armStart.destinations = {};
  for (tCounterChannelExpert* channel : device->channels) {
    tCIWString terminal;
    // 0 stands for a start trigger that is not in use: the channel type is then not even read, and
    // the test below skips the channel.
    const i32 type = start.isInUse ? readValue<iAttributeProvider>(*channel, kChannelType, status) : 0;
    if (type != 0 && type != kCounterInput) {
      channel->getStartTriggerDestinationTerminal(terminal, status);
      start.destinations.push_back(terminal);
    }
    if (armStart.isInUse) {
      channel->getStartArmTriggerDestinationTerminal(terminal, status);
      armStart.destinations.push_back(terminal);
    }
  }
  // One check after the loop covers every push_back into either list.
  checkAllocations(status, start.destinations, armStart.destinations);
}

// A timestamp needs its event.
void tQRT5CounterTimingExpert::checkTimestamps(tStatus2& status) {
  const i32 timingType = readValue<iTimingExpert>(*this, kSampleTimingType, status);
  tAttribute<u32>& ofSampleClock = commonTime.timestamps.find(kSampleClockEvent)->enable;
  if ((timingType == kUnclocked || timingType == kOnDemand) && ofSampleClock.getValue(status) != 0) {
    // A timestamp of the sample clock that the user asked for is refused, because these timing
    // types have no such clock. One that is on by default is quietly switched off below.
    if (isSetByUser(ofSampleClock)) refuseTimestamp(ofSampleClock.getID(), kSampleTimingType, timingType, status);
    ofSampleClock.setCoercedValue(0, status);
  }
  // Each trigger type is paired with the event it causes. If the type is kNone the event cannot
  // occur, so a request for its timestamp is refused.
  for (const auto& [type, event] : {std::pair(kArmStartType, kArmStartEvent), std::pair(kStartTriggerType, kStartTriggerEvent)}) {
    const tAttribute<u32>& enable = commonTime.timestamps.find(event)->enable;
    if (readValue<iTimingExpert>(*this, type, status) == kNone && enable.getRequestedValue() != 0)
      refuseTimestamp(enable.getID(), type, kNone, status);
  }
}

// A counter misses a start that comes before it is armed.
void tQRT5CounterTimingExpert::checkTriggerTimes(tStatus2& status) {
  // Times on different timescales cannot be compared in a meaningful way, so the scales are
  // checked ahead of the times.
  if (start.source.timescale.getValue(status) != armStart.source.timescale.getValue(status)) status.setCode(kErrorTimescalesDiffer, "kvovru");
  const tJZTimeAbsolute startTime = start.source.time.getRequestedValue(), armTime = armStart.source.time.getRequestedValue();
  // Equal times pass. With arming at 10 s, a start at 10 s is accepted and one at 9.5 s is refused
  // with both times in the message.
  if (startTime < armTime)
    tError(kErrorStartBeforeArmStart)
        .property(kArmStartTime)
        .value(toSeconds(armTime))
        .property(kStartTriggerTime)
        .value(toSeconds(startTime))
        .raise(status);
}

void tQRT5CounterTimingExpert::compile(tStatus2& status) {
  // Both routings are emptied before anything is compiled, so nothing from an earlier compile is
  // left in them when the triggers add their parts.
  for (tTriggerByTime* trigger : {&start, &armStart}) trigger->routing.clear(status);
  tCounterTimingExpert::compile(status);
  compileTrigger(kStartRoute, start, status);
  compileTrigger(kArmStartRoute, armStart, status);
  commonTime.timestamps.compile(status);
}

void tQRT5CounterTimingExpert::compileTrigger(u32 route, tTriggerByTime& trigger, tStatus2& status) {
  if (trigger.isInUse) {
    // The destinations come from analysis. The source works on these ends first, and only then can
    // the route be compiled from them.
    tRouteEnds ends{.destinations = trigger.destinations};
    trigger.source.compile(ends, status);
    routes.compile(route, ends, status);
  } else {
    // A trigger that no longer goes by time gives back the route that an earlier compile may have
    // made for it.
    routes.release(route, status);
  }
  // Settled in both cases, so the routing also learns that its trigger is not in use.
  trigger.routing.settle(trigger.isInUse, status);
}

void tQRT5CounterTimingExpert::addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  for (const tTriggerByTime* trigger : {&start, &armStart}) {
    if (!trigger->isInUse) continue;
    // The routing is committed before the source that uses it, and both before the base's
    // operations. addUncommitControlOperations undoes this in the opposite order.
    tControlList(adder, status).add(trigger->routing, kControlCommit);
    trigger->source.addControlOperations(kControlCommit, adder, status);
  }
  commonTime.timestamps.addControlOperations(kControlCommit, adder, status);
  tCounterTimingExpert::addCommitControlOperations(adder, status);
}

void tQRT5CounterTimingExpert::addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  for (const tTriggerByTime* trigger : {&start, &armStart}) {
    if (!trigger->isInUse) continue;
    // For each trigger the preparing operations precede the starting ones, and the base's start
    // comes last, when the triggers and timestamps have been dealt with.
    trigger->source.addControlOperations(kControlPreStart, adder, status);
    trigger->source.addControlOperations(kControlStart, adder, status);
  }
  commonTime.timestamps.addControlOperations(kControlPreStart, adder, status);
  tCounterTimingExpert::addStartControlOperations(adder, status);
}

void tQRT5CounterTimingExpert::addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  // The counters stop first, then the timestamps, then the trigger sources, so nothing is taken
  // down while the counters still depend on it.
  tCounterTimingExpert::addStopControlOperations(adder, status);
  commonTime.timestamps.addControlOperations(kControlPostStop, adder, status);
  for (const tTriggerByTime* trigger : {&armStart, &start})
    if (trigger->isInUse) trigger->source.addControlOperations(kControlPostStop, adder, status);
}

void tQRT5CounterTimingExpert::addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  tCounterTimingExpert::addUncommitControlOperations(adder, status);
  commonTime.timestamps.addControlOperations(kControlUncommit, adder, status);
  // The triggers run backwards compared with the commit, the arm start before the start. A trigger
  // not in use is skipped, as it was when committing.
  for (const tTriggerByTime* trigger : {&armStart, &start}) {
    if (!trigger->isInUse) continue;
    trigger->source.addControlOperations(kControlUncommit, adder, status);
    // The routing goes after its source, as it was committed before it.
    tControlList(adder, status).add(trigger->routing, kControlUncommit);
  }
}
}
