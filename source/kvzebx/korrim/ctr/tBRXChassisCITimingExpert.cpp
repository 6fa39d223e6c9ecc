/*
 * Times the counters of all modules on a chassis together. Analysis picks the modules that have
 * channels, moves to a segment that suits their slots, hands them the timing type and the sample
 * clock, and then validates arm start, triggers and clock. Compiling lends the same modules the
 * engine routing before the clock, arm start and triggers are compiled, so it relies on the module
 * list that the last analysis left.
 */
#include "tBRXChassisCITimingExpert.h"
#include "attributeHashes.h"
#include "controlOperations.h"
#include "numbers.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisCITimingExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;

const iAttributeHash& tBRXChassisCITimingExpert::getKeys() const { return kBRXChassisCITimingExpertAttributeHash; }

void tBRXChassisCITimingExpert::setUp(tStatus2& status) {
  // Comes first, because the timebase and the sample clock are given the settings of this routing.
  initializeEngineRouting(engineRouting, status);
  tDeferredRoutingSettings& routing = engineRouting.getSettings();
  timebase.initialize(context, routing, status);
  sampleClock.initialize(context, timebase, routing, routing, status);
  armStart.initialize(context, activeModules, owner->subsystemID, status);
  initializeTriggers(engineRouting, false, status);
  applyDefaults(*owner->chassis.product, &tAttributeDefaults::timingCI, attributes, status);
}

// A module stays in the task when its only channel was refused.
void tBRXChassisCITimingExpert::findActiveModules(tStatus2& status) {
  activeModules = {};
  // The cast also leaves out timing experts of other kinds.
  for (iTimingExpert* one : modules)
    if (auto* module = objectCast<tBRXCartridgeCITimingExpert>(one, status); module && module->hasChannels()) activeModules.push_back(module);
  activeModules.checkAllocation(status);
}

void tBRXChassisCITimingExpert::chooseSegment(tStatus2& status) {
  if (getChassisRecord().segmentCount <= 1) return;
  u32 slotMask = 0;
  for (const tBRXCartridgeCITimingExpert* module : activeModules) slotMask |= bitOf(module->getSlotIndex());
  const u32 before = context.segment;
  const auto [first, isSpanning] = findSegments(getChassisRecord(), slotMask);
  // If no segment fits the slots, the present one is kept. The arm start reserves its filter line
  // anew only after a real change.
  moveToSegment(first.value_or(before), isSpanning, status);
  if (context.segment != before) armStart.reserveFilterLine(status);
}

void tBRXChassisCITimingExpert::analyzeTiming(tStatus2& status) {
  if (status.isFatal()) return;
  withdrawTimingType(status);
  beginAnalysis(status);
  findActiveModules(status);
  chooseSegment(status);
  // With no channels left there is nothing to time, and the analysis ends without an error of its
  // own.
  if (activeModules.empty() || status.isFatal()) return;

  chooseTimingType(status);
  for (tBRXCartridgeCITimingExpert* module : activeModules) {
    pushValue(module->timingType, timingType.getRequestedValue(), status);
    giveSampleClock(*module, status);
  }
  if (!namesNothing(timebase.exports.getValue(status))) tError(kErrorAttributeNotSupported).property(kSampleTimebaseExports).raise(status);

  armStart.validate(status);
  triggers.selectSubExperts(status);
  commonTime.timestamps.analyze(status);
  // Also puts the owner's channels in the order of their slots, on which the device expert's
  // `compile` relies for its records and its frame.
  sampleClock.validate(timingType.getRequestedValue(), owner->channels, status);
  checkSampleCounts(status);
  attachEngineReadback(true, status);
}

void tBRXChassisCITimingExpert::compileTiming(tStatus2& status) {
  if (status.isFatal()) return;
  beginCompile(status);
  // Cleared before the modules get the routing, so that routes of an earlier compile don't mix
  // with the new ones.
  engineRouting.getSettings().clearRouteSpecifiers(status);
  for (tBRXCartridgeCITimingExpert* module : activeModules) module->engineRouting = &engineRouting;
  sampleClock.compile(owner->channels.getAll().size(), owner->fields.timing, status);
  armStart.compile(status);
  compileTriggers(status);
  fillAcquisition({&engineRouting}, status);
  finishCompile(status);
}

void tBRXChassisCITimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList list(adder, status);
  // Arm start and start trigger run their start operations already at pre-start, the arm start
  // ahead of the trigger. After the stop the order is reversed: timestamps, trigger, arm start.
  // The stop itself adds nothing, and other codes go to the parts in the order listed.
  if (code == kControlPreStart) {
    list.add(armStart, code).add(armStart, kControlStart);
    list.add(triggers.start, code).add(triggers.start, kControlStart).add(commonTime.timestamps, code);
  } else if (code == kControlPostStop) {
    list.add(commonTime.timestamps, code).add(triggers.start, code).add(armStart, code);
  } else if (code != kControlStop) {
    list.addNested(code, sampleClock, armStart, triggers, engineRouting, commonTime.timestamps, armStart.timeRouting, commonTime.startRouting,
                   filterLines);
  }
}
}
