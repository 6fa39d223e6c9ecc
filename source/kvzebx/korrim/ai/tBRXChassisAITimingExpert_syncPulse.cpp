/*
 * Settles where the sync pulse of delta-sigma modules comes from, which line carries it and how
 * long the task waits after it, then commits the generator, the routes and the slot timer to
 * match. The resolving methods leave their findings in `generatesPulse`, `pulseLine`,
 * `pulseLineName`, `timerSlot` and the delay attributes, and commitSyncPulseSettings reads these,
 * so they have to run first. One of three parts makes the task's own pulse: the chassis's
 * generator, the timer of a slot in the per-channel mode, or a time trigger.
 */
#include "tBRXChassisAITimingExpert.h"
#include "numbers.h"
#include "runtimeNames.h"

// Delta-sigma modules begin their conversions together on a sync pulse. In the per-channel mode those that follow a reference clock
// get it from the timer of a slot, which then passes the trigger on as well.
namespace nKVOVX100 {
void tBRXChassisAITimingExpert::setUpSyncPulse(tStatus2& status) {
  const auto& [task, chassis, terminals, channels, subsystemID, fields] = *owner;
  attributes.add(std::tie(pulseType, pulseSource, pulseTerminal, pulseExports, minimumPulseDelay, pulseDelay, filterDelay, extraDelay, ownGenerator,
                          generatorInUse, pulseCoordinatorID),
                 status);
  pulseTerminal.setAllValues({}, status);
  generator.initialize(task, chassis.device, {.supervisor = "nKVOVR100::tBRXChassisSyncPulseGeneratorSupervisor"}, status);
  // The readback, both routings and the timer's routing refer to the generator by this ID, so the
  // generator is initialized before them.
  const u32 generatorID = generator.getPrimitiveID();
  pulseReadback.emplace(task, generatorID, chassis, terminals);
  for (tRouting* routing : {&pulseRouting.own, &pulseRouting.inUse}) {
    routing->initialize(task, chassis.device, {.supervisor = "nKVOVR100::tUnknownSyncPulseDeferredRoutingSupervisor", .where = kInProcess}, status);
    routing->getSettings().sourceQueryPrimitiveID = routing->getSettings().destinationQueryPrimitiveID = generatorID;
  }
  // hasTimedSyncPulse tests the same field, so commitTimedSyncPulse is reached only where these
  // have been initialized.
  if (getChassisRecord().timeSync) {
    pulseTimeRouting.initialize(task, chassis.device, kTimeSyncPulseRouting, status);
    pulseTimeRouting.getSettings().destinationQueryPrimitiveID = generatorID;
    pulseTimeTrigger.initialize(task, chassis, attributes, pulseTimeRouting, status);
  }
  for (tRouteSet* routes : {&pulseExportRoute, &pulseSourceRoute, &timerTimebaseRoute}) routes->initialize(task, chassis, status);

  timer.initialize(task, chassis.device, {.supervisor = "nKVOVR100::tBRXCartridgeTimerSupervisor"}, status);
  timerRouting.initialize(task, chassis.device, {.supervisor = "nKVOVR100::tSyncPulseAndTriggerRoutingSupervisor", .where = kInProcess}, status);
  auto& routing = timerRouting.getSettings();
  routing.device = chassis.device;
  routing.syncPulseQueryID = generatorID;
  routing.timingEngineQueryID = subsystemID;
  // Needs the timer initialized first, as its ID is taken here.
  routing.timerID = timer.getPrimitiveID();

  // Leaves the method, so set-up that every chassis needs belongs above this line.
  if (!getChassisRecord().detectsChangesAcrossModules) return;
  changeDetection.initialize(task, chassis.device, {"nKVOVR100::tBRXMultiCartridgeChangeDetectionSupervisor", kMultiChangeDetectionKind}, status);
  changeDetection.getSettings().isEnabled = 0;
}

// Goes by the requested type. A pulse type of kTime on a chassis without time sync gives false
// here, and routeSyncPulse deals with that case.
bool tBRXChassisAITimingExpert::hasTimedSyncPulse() const {
  return pulseType.getRequestedValue() == kTime && hasChannels(kDeltaSigma) && getChassisRecord().timeSync;
}

void tBRXChassisAITimingExpert::resolveSyncPulseSource(tStatus2& status) {
  using namespace nTerminals;
  if (status.isFatal()) return;
  // A source given without a type implies an edge.
  if (isSetByUser(pulseSource) && !isSetByUser(pulseType)) pulseType.setCoercedValue(kDigitalEdge, status);

  const tCIWString& wanted = pulseSource.getRequestedValue();
  const auto is = [&](const tCIWString& terminal) { return context.isSame(wanted, terminal, status); };
  generatesPulse = (!isSetByUser(pulseSource) && syncRole.getRequestedValue() != kClockSlave) || wanted.empty() || is(kSyncPulse) || is(kSoftware) ||
                   is(kOnboardClock);
  pulseLine = is(kSyncPulseTerminals[0]) ? 0 : is(kSyncPulseTerminals[1]) ? 1 : -1;  // also for a pulse that a strategy wants there
  // With a fixed line the name is known now, so the readback is taken off; otherwise one from an
  // earlier analysis would stay in force.
  pulseTerminal.setRetrievalStrategy(pulseLine < 0 ? &*pulseReadback : nullptr);
  pulseLineName = context.expand(pulseLine < 0 ? kAnySyncPulse : kSyncPulseTerminals[pulseLine], status);

  // Must precede the next line, as it rewrites `pulseLineName` for the segment of the chosen slot.
  if (usesModuleTimer()) chooseModuleTimer(status);
  pulseTerminal.setCoercedValue(pulseLineName, status);
  // In the per-channel mode with a reference-clocked module, all delta-sigma modules with channels
  // are offered the timer's output, the self-clocked ones included.
  const tCIWString ofModules = usesModuleTimer() ? getTimerTerminal("Timer", status) : pulseLineName;
  for (auto* module : withChannels(kDeltaSigma)) offerValue(*module, kSyncPulseSource, ofModules, status);
  propagateExtraDelay(status);

  if (hasTimedSyncPulse() && isPerChannelMode)
    tError(kErrorConflictingAttributes)
        .property(kInputTransferCondition, kUsageListedProperty)
        .enumeration(kInputTransferCondition, kPerChannelMode, kUsageConflictingValue)
        .attribute(pulseType, kUsageHeader, kUsageConflictingValue)
        .raise(status);
}

// That of the module which detects the trigger, else the first in the task's segment, else the first of all.
void tBRXChassisAITimingExpert::chooseModuleTimer(tStatus2& status) {
  const auto segmentOf = [&](u32 slot) { return slotOf(slot, getChassisRecord(), status).segment; };
  std::optional<u32> slot = findAnalogTriggerSlot(status);
  for (const auto* module : withChannels(kReferenceClocked))
    if (!slot && segmentOf(module->getSlotIndex()) == context.segment) slot = module->getSlotIndex();
  // value_or evaluates its argument even if a slot was found, so a reference-clocked module with
  // channels must exist; usesModuleTimer, tested by the caller, ensures it.
  timerSlot = slot.value_or(findFirstWithChannels(kReferenceClocked)->getSlotIndex());
  // The slot of the trigger may lie in another segment than the task's, so the line is named by
  // the slot's segment.
  pulseLineName = fullTerminal(owner->terminals, owner->chassis, segmentOf(timerSlot), pulseLineName, status);
}

// Depends on `timerSlot`, so it is meaningful only after chooseModuleTimer.
tCIWString tBRXChassisAITimingExpert::getTimerTerminal(const char* signal, tStatus2& status) const {
  const tSlot slot = slotOf(timerSlot, getChassisRecord(), status);
  const tCIWString name = slotTerminal(owner->terminals, owner->chassis.device, slot, signal, status);
  return fullTerminal(owner->terminals, owner->chassis, slot.segment, name, status);
}

void tBRXChassisAITimingExpert::propagateExtraDelay(tStatus2& status) {
  for (auto* module : withChannels(kDeltaSigma)) offerValue(*module, kExtraSyncDelay, extraDelay.getValue(status), status);
}

// The task waits for the module that settles last.
void tBRXChassisAITimingExpert::aggregateSyncPulseDelays(tStatus2& status) {
  if (status.isFatal() || !hasModules(kDeltaSigma)) return;
  u32 milliseconds = 0;
  f64 longestFilter = 0;
  for (auto* module : withChannels(kDeltaSigma)) {
    auto *settling = attributeOf(*module, kSyncPulseMinimumDelay, status), *filter = attributeOf(*module, kFilterDelay, status);
    if (!settling || !filter) continue;
    // Rounded up to whole milliseconds, the unit of the generator's delay: 0.0123 s counts as 13
    // ms, and `least` becomes 0.013 s.
    milliseconds = std::max(milliseconds, ceilToU32(settling->getValue(status) * kMillisecondsPerSecond));
    longestFilter = std::max(longestFilter, filter->getValue(status));
  }
  f64 least = milliseconds / kMillisecondsPerSecond;
  minimumPulseDelay.setCoercedValue(least, status);
  filterDelay.setCoercedValue(longestFilter, status);

  // With no trigger to wait for, one sample period is added: at 1,000 Hz, 0.013 s becomes 0.014 s.
  const bool recordsAtOnce = isPerChannelMode && triggers.reference.getTriggerType(status) == kNone && triggers.start.getTriggerType(status) == kNone;
  if (const f64k rate = getSelectedRate(); recordsAtOnce && rate.known) least += 1 / rate.value;
  // A user's delay can lengthen the wait but not shorten it: with a least delay of 0.014 s, 0.005
  // s is raised to 0.014 s and 0.02 s is kept.
  pulseDelay.setCoercedValue(isSetByUser(pulseDelay) ? std::max(least, pulseDelay.getRequestedValue()) : least, status);
  // Reference-clocked modules all get the longest filter delay in place of their own; self-clocked
  // ones keep theirs.
  for (auto* module : withChannels(kReferenceClocked))
    if (auto* filter = needAttribute(*module, kFilterDelay, status)) pushValue(*filter, longestFilter, status);
}

void tBRXChassisAITimingExpert::commitSyncPulseSettings(tStatus2& status) {
  if (!hasTimedSyncPulse()) pulseTimeRouting.uncommit(status);  // or the runtime would still reserve the route of an earlier compile
  if (!hasChannels(kDeltaSigma)) {                              // they may have had channels before
    pulseExportRoute.release(0, status);
    pulseSourceRoute.release(0, status);
    generator.uncommit(status);
    // Without channels usesModuleTimer is false, so this call takes the timer and its routes back.
    commitModuleTimer(status);
    return changeDetection.uncommit(status);
  }

  routeSyncPulse(status);
  auto& settings = generator.getSettings();
  // Off whenever something else gives the pulse: an outside source, the slot's timer or the time
  // trigger. It is committed even so, which clears an enable left by an earlier compile.
  settings.isEnabled = generatesPulse && !isPerChannelMode && !hasTimedSyncPulse();
  settings.segment = generatesPulse && !hasTimedSyncPulse() ? context.segment : 0;
  // The identifier below carries the same -1 when the line is left to the runtime.
  settings.isLineDeferred = pulseLine < 0;
  settings.delay = ceilToU32(pulseDelay.getValue(status) * kMillisecondsPerSecond);
  settings.identifier = {owner->chassis.device, kSyncPulseGeneratorKind, pulseLine, status};
  generator.commit(status, kUpdateFlagSet);
  commitModuleTimer(status);
  changeDetection.commit(status, kUpdateFlagSet);
  if (hasTimedSyncPulse()) commitTimedSyncPulse(status);
}

tRouteEnds tBRXChassisAITimingExpert::describePulseImport(tStatus2& status) {
  return {.destinations = {context.expand(nTerminals::kAnySyncPulse, status)},
          .sourceAttribute = kSyncPulseSource.id,
          .deferred = &pulseRouting.inUse.getSettings()};
}

// After the generator, which has the line that the time trigger drives.
void tBRXChassisAITimingExpert::commitTimedSyncPulse(tStatus2& status) {
  tRouteEnds in = describePulseImport(status);
  // Comes before the route, which takes `in` by move and leaves nothing dependable in it.
  pulseTimeTrigger.compile(in, status);
  context.compileRoute(pulseSourceRoute, 0, std::move(in), status);
  checkSyncPulseBeforeStart(attributes, commonTime.domain.isOwn(), status);
  // Counterpart of the uncommit at the start of commitSyncPulseSettings.
  pulseTimeRouting.commit(status, kUpdateFlagSet);
}

void tBRXChassisAITimingExpert::routeSyncPulse(tStatus2& status) {
  constexpr i32 kErrorForeignPulseExported = -201092;
  tRouteEnds out{.source = context.expand(nTerminals::kAnySyncPulse, status),
                 .destinationAttribute = kSyncPulseExports.id,
                 .deferred = &pulseRouting.inUse.getSettings()};
  // Only the task's own pulse can be exported. For a foreign one, exports set by the user are an
  // error unless the list names nothing.
  if (generatesPulse)
    out.destinations = pulseExports.getValue(status);
  else if (isSetByUser(pulseExports) && !namesNothing(pulseExports.getRequestedValue()))
    tError(kErrorForeignPulseExported).property(kSyncPulseExports, kUsageListedProperty).raise(status);
  context.compileRoute(pulseExportRoute, 0, std::move(out), status);
  // commitTimedSyncPulse compiles the source route itself, once the generator is committed.
  if (hasTimedSyncPulse()) return;

  tRouteEnds in = describePulseImport(status);
  if (generatesPulse && pulseType.getRequestedValue() == kTime)
    in.destinations.clear();  // the chassis keeps no time
  else
    in.source = context.expand(generatesPulse ? tCIWString(nTerminals::kSoftware) : pulseSource.getValue(status), status);
  context.compileRoute(pulseSourceRoute, 0, std::move(in), status);
}

void tBRXChassisAITimingExpert::commitModuleTimer(tStatus2& status) {
  // Also undoes what an earlier compile committed, when the mode or the channels have changed
  // since.
  if (!usesModuleTimer()) {
    timer.uncommit(status);
    timerRouting.uncommit(status);
    return timerTimebaseRoute.release(0, status);
  }
  timer.getSettings().runtimeData.identifier = {owner->chassis.device, kTimerKind, static_cast<i32>(timerSlot), status};
  timer.commit(status, kUpdateFlagSet);

  // resolveRetriggering refuses two triggers at once, so testing the reference trigger is enough.
  // With neither, the start trigger's terminal is used.
  const char* trigger = triggers.reference.getTriggerType(status) == kNone ? "StartTrigger" : "ReferenceTrigger";
  auto& routing = timerRouting.getSettings();
  // Taken from the field, as the attribute may answer with the readback instead.
  routing.syncPulseSource = pulseLineName;
  // Named in the segment of the timer's slot, like the pulse line, and not in the task's.
  routing.triggerSource = fullTerminal(owner->terminals, owner->chassis, slotOf(timerSlot, getChassisRecord(), status).segment,
                                       engineTerminal(kEngineUnknown, trigger, status), status);
  routing.destination = getTimerTerminal("Timer", status);
  routing.isEnabled = generatesPulse;
  timerRouting.commit(status, kUpdateFlagSet);
  context.compileRoute(timerTimebaseRoute, 0, {.source = nTerminals::k80MHzTimebase, .destinations = {getTimerTerminal("TimerTimebase", status)}},
                       status);
}
}
