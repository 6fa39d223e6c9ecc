/*
 * Settles the timing of a chassis's analog input task together with its modules, which may bring
 * clocks of their own. Modules are sorted by kind as they are added, and nearly every later
 * decision asks which kinds are present or have channels. An analysis first takes back what an
 * earlier one chose, then fixes segment, timing type, triggers, transfer mode, clocks and rate, in
 * that order. Compiling turns the result into routes and engine settings. The control operations
 * then commit, start, stop and release the parts in an order that keeps each one's sources in
 * place.
 */
#include "tBRXChassisAITimingExpert.h"
#include "attributeHashes.h"
#include "lists.h"
#include "numbers.h"
#include "tBRXChassisAIDigitizerSubExpert.h"
#include "tDefault.h"
#include "tGlobalDriverParameters.h"

namespace nKVOVX100 {
using enum nKVWAJ100::tControlCode;

namespace {
constexpr tTimestampRow kTimestampRows[] = {kSampleClockTimestampRow, kStartTimestampRow, kReferenceTimestampRow};

bool isAmong(u32 id, std::initializer_list<u32> ids) { return std::ranges::count(ids, id) != 0; }
}

tBRXChassisAITimingExpert::tBRXChassisAITimingExpert() : tChassisInputTimingExpert(kTimestampRows) {}

const iAttributeHash& tBRXChassisAITimingExpert::getKeys() const { return kBRXChassisAITimingExpertAttributeHash; }

void tBRXChassisAITimingExpert::setUp(tStatus2& status) {
  attributes.add(std::tie(syncRole, segment, subsystemInUse, startRepeats, referenceRepeats), status);
  // The routings come first, because the timebase, the sample clock and the triggers are given
  // their settings.
  for (tRouting* routing : {&engineRouting.own, &engineRouting.inUse}) initializeEngineRouting(*routing, status);
  timebase.initialize(context, engineRouting.inUse.getSettings(), status);
  sampleClock.initialize(context, timebase, engineRouting.inUse.getSettings(), engineRouting.own.getSettings(), status);
  initializeTriggers(engineRouting.inUse, true, status);
  setUpSyncPulse(status);

  applyDefaults(*owner->chassis.product, &tAttributeDefaults::timingAI, attributes, status);
  // These follow the defaults, so that the task's real primitives and the zeros stand whatever the
  // table says.
  subsystemInUse.setAllValues(owner->subsystemID, status);
  for (auto* id : {&ownGenerator, &generatorInUse}) id->setAllValues(generator.getPrimitiveID(), status);
  for (auto* zero : {&segment, &startRepeats, &referenceRepeats}) zero->setAllValues(0, status);
}

// Modules tell their kind by the attributes that they have.
void tBRXChassisAITimingExpert::addModuleTimingExpert(iTimingExpert& module, tStatus2& status) {
  auto* timing = objectCast<tBRXCartridgeAITimingExpert>(&module, status);
  // The order of the questions matters: a module with both a reference timebase source and a sync
  // pulse source counts as reference-clocked. One with neither takes its clock from the chassis.
  const tModuleKinds kind = attributeOf(module, kReferenceTimebaseSource, status) ? kReferenceClocked
                            : attributeOf(module, kSyncPulseSource, status)       ? kSelfClocked
                                                                                  : kChassisClocked;
  append(groupedModules, tModule{timing, kind}, status);
  tChassisInputTimingExpert::addModuleTimingExpert(module, status);
  // The base class decides whether the module is taken. If its list stays at 2 while this one has
  // grown to 3, the new entry goes again, so that both lists name the same modules.
  if (groupedModules.size() > modules.size()) groupedModules.pop_back();
}

bool tBRXChassisAITimingExpert::hasModules(u32 kinds) const {
  // The argument is a mask, so one call can ask for several kinds. Modules without channels count
  // here too, unlike in findFirstWithChannels.
  return std::ranges::any_of(groupedModules, [&](const tModule& module) { return module.kind & kinds; });
}

tBRXCartridgeAITimingExpert* tBRXChassisAITimingExpert::findFirstWithChannels(u32 kinds) const {
  auto found = withChannels(kinds);
  return found.empty() ? nullptr : found.front();
}

iAttribute* tBRXChassisAITimingExpert::getAvailableAttributePtr(u32 id, tStatus2& status) {
  constexpr i32 kErrorTimebaseIsOfModules = -209845;
  const auto hasMemory = [](const tModule& module) { return module.timing->getCaps()->analogInput->retrigger != nullptr; };
  // One module without retrigger memory is enough to withhold the trigger windows and counts,
  // since the records of all modules must match. With no modules yet, the attributes are
  // available.
  if (isAmong(id, {kStartTriggerWindow, kStartRetriggerWindow, kStartTriggerCount, kReferenceTriggerWindow, kReferenceRetriggerWindow,
                   kReferenceTriggerCount}) &&
      !std::ranges::all_of(groupedModules, hasMemory))
    return nullptr;
  // Here a single delta-sigma module is enough to make the attributes available.
  if (isAmong(id, {kSyncPulseTime, kSyncPulseTimescale, kSyncPulseExports, kSyncPulseSource, kSyncPulseMinimumDelay, kSyncPulseDelay, kFilterDelay,
                   kExtraSyncDelay, kSyncPulseType}) &&
      !hasModules(kDeltaSigma))
    return nullptr;

  // Without reference-clocked modules the reference timebase is simply absent, as null. With them,
  // the sample timebase's source and terminal are refused with an error, but its rate only if a
  // self-clocked module is there as well.
  if (!hasModules(kReferenceClocked)) {
    if (isAmong(id, {kReferenceTimebaseRate, kReferenceTimebaseSource})) return nullptr;
  } else if (isAmong(id, {kSampleTimebaseSource, kSampleTimebaseTerminal}) || (id == kSampleTimebaseRate && hasModules(kSelfClocked))) {
    status.setCode(kErrorTimebaseIsOfModules, "kvovru");
  }
  // The segment depends on modules and triggers that may have changed since the last analysis, so
  // it is resolved anew before it is handed out.
  if (id == kSegment) resolveSegment(status);
  return tChassisInputTimingExpert::getAvailableAttributePtr(id, status);
}

void tBRXChassisAITimingExpert::getSupportedSyncStrategies(nKVVIQ200::iItemAdder<tNString>& classNames, tStatus2& status) {
  using enum tModuleMix;
  static constexpr tStrategyOffer kOffers[] = {{"nKVOVX100::tBRXTimeSyncStrategy", kNoDeltaSigma, true},
                                               {"nKVOVX100::tBRX_DSATimeSyncStrategy", kOnlyDeltaSigma, true},
                                               {"nKVOVX100::tBRXMixedTimeSyncStrategy", kAny, true},
                                               {"nKVOVX100::tBRXHybridTimeSyncStrategy", kNoDeltaSigma},
                                               {"nKVOVX100::tBRX_DSAHybridTimeSyncStrategy", kOnlyDeltaSigma},
                                               {"nKVOVX100::tBRXMixedHybridTimeSyncStrategy", kAny},
                                               {"nKVOVX100::tBRX_AISyncStrategy", kNoDeltaSigma},
                                               {"nKVOVX100::tBRX_AI_DSASyncStrategy", kOnlyDeltaSigma},
                                               {"nKVOVX100::tBRX_AIMixedSyncStrategy", kAny}};
  // The mix is told from self-clocked and chassis-clocked modules alone: only the first kind leads
  // to the delta-sigma offers, only the second to the offers without, and both to the mixed ones.
  // One reference-clocked module means no offer from this table.
  if (!owner || hasModules(kReferenceClocked)) return;
  offerStrategies(kOffers, mixOf(hasModules(kSelfClocked), hasModules(kChassisClocked)), getChassisRecord().timeSync, classNames, status);
}

// Modules judge their delay before they hear of a new one: what is left of the last would still be refused.
void tBRXChassisAITimingExpert::prepareModules(tStatus2& status) {
  tChassisInputTimingExpert::prepareModules(status);
  restoreRequestedValues(status, extraDelay);
  // Only a delay that was pushed from here is reset; one that the user has set on a module stays.
  for (const tModule& module : groupedModules)
    if (auto* delay = attributeOf(*module.timing, kExtraSyncDelay, status); delay && isPushed(*delay)) delay->resetToDefault(status);
}

void tBRXChassisAITimingExpert::analyzeTiming(tStatus2& status) { analyze(true, status); }

void tBRXChassisAITimingExpert::analyzeAgain(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(owner->chassis.device, status);
  // The triggers keep the sub-experts that the first analysis selected, so the modules mustn't
  // update theirs meanwhile. An error makes analyze return early, but updates are still turned on
  // again afterwards.
  for (const tModule& module : groupedModules) module.timing->setTriggerUpdateEnabled(false);
  analyze(false, status);
  for (const tModule& module : groupedModules) module.timing->setTriggerUpdateEnabled(true);
}

void tBRXChassisAITimingExpert::analyze(bool selectsTriggers, tStatus2& status) {
  if (status.isFatal()) return;
  // Comes before all else, as withdrawChoices already asks for the modules that have channels, and
  // counts from the last analysis could name the wrong ones.
  for (tModule& module : groupedModules) module.channelCount = readValue(*module.timing, kModuleChannelCount, status);
  withdrawChoices(status);
  beginAnalysis(status);
  if (getChassisRecord().segmentCount > 1) {
    const bool isSpanning = resolveSegment(status);
    moveToSegment(pulseReadback->segment = segment.getCoercedValue(), isSpanning, status);
  }
  engineRouting.inUse.getSettings().sourceQueryPrimitiveID = subsystemInUse.getRequestedValue();
  pulseRouting.inUse.getSettings().sourceQueryPrimitiveID = generatorInUse.getRequestedValue();

  // Told twice. The modules' timing asks the sample clock for its requested rate, which needs to
  // know of a reference clock now; the rest is known only after the delta-sigma timing is
  // resolved, and follows before the rate is selected.
  sampleClock.setModuleClocking({.usesReferenceClock = hasChannels(kReferenceClocked)});
  tellModulesTheTiming(status);
  checkPauseSupport(status);
  if (selectsTriggers) triggers.selectSubExperts(status);
  commonTime.timestamps.analyze(status);
  selectTransferMode(status);
  resolveRetriggering(status);

  resolveDSATiming(status);
  for (iTimingExpert* module : withChannels(kChassisClocked)) giveSampleClock(*module, status);
  passOnTimebaseExports(status);
  sampleClock.setModuleClocking({hasChannels(kDeltaSigma), sharesOwnTimebase, hasChannels(kReferenceClocked), isPerChannelMode});
  // Orders the scan by slot, then by input where the key has one: {1, 0}, {2, 3}, {2, 5}. Frame
  // offsets later follow this order, and channels of a segment come to stand together.
  if (!status.isFatal()) owner->channels.sort([&](tChassisInputChannelExpert& channel) { return asAnalog(channel).getScanKey(status); });
  sampleClock.selectSampleRate(timingType.getRequestedValue(), owner->channels, status);

  checkSampleCounts(status);
  attachEngineReadback(!hasChannels(kDeltaSigma), status);
  aggregateSyncPulseDelays(status);
}

// A task that the user has changed must come out like a new one.
void tBRXChassisAITimingExpert::withdrawChoices(tStatus2& status) {
  withdrawTimingType(status);
  if (isPushed(sampleClock.source)) sampleClock.source.uncover(status);
  // Rate and source that a strategy has pushed belong together.
  if (timebase.source.getState() != nKVVIQ200::kStateExpert) chosenTimebaseRate.withdraw(timebase.rate, status);
  if (timebase.referenceSource.getState() != nKVVIQ200::kStateExpert) chosenReferenceRate.withdraw(timebase.referenceRate, status);
  timebase.chosenRate.resetToDefault(status);
  timebase.chosenTerminal.resetToDefault(status);
  restoreRequestedValues(status, timebase.referenceRate, timebase.referenceSource, sampleClock.edge, pulseType);
  for (auto* module : withChannels(kReferenceClocked))  // the longest filter of the last analysis may be gone
    if (auto* filter = attributeOf(*module, kFilterDelay, status); filter && !isSetByUser(*filter)) filter->resetToDefault(status);
  if (!isPerChannelMode) return;
  // These are the attributes that per-channel mode may have overridden. A key without an attribute
  // here is skipped.
  for (const auto key : {kStartTriggerCount, kReferenceTriggerCount, kRetriggerable, kReferenceRetriggerable, kSampleClockTimestampEnable})
    if (auto* attribute = attributeOf(attributes, key, status)) restoreRequestedValues(status, *attribute);
}

// Delta-sigma modules decide before the others, and a module that detects an analog trigger before all.
bool tBRXChassisAITimingExpert::resolveSegment(tStatus2& status) {
  const u32 slots = getModuleSlotMask(status);
  u32 deltaSigmaSlots = 0;
  for (const tModule& module : groupedModules)
    if (module.kind & kDeltaSigma) deltaSigmaSlots |= bitOf(module.timing->getSlotIndex());
  // If delta-sigma modules are present, their slots alone choose the segment, and the context's
  // segment serves where none is found. With a delta-sigma module in slot 5 and another module in
  // slot 2, slot 5 decides.
  u32 chosen = findSegments(getChassisRecord(), deltaSigmaSlots ? deltaSigmaSlots : slots).first.value_or(context.segment);
  if (const auto slot = findAnalogTriggerSlot(status)) chosen = slotOf(*slot, getChassisRecord(), status).segment;
  // With locked attributes an unchanged segment isn't pushed again, so that merely reading it
  // leaves a locked task alone.
  if (chosen != segment.getCoercedValue() || !owner->task->areAttributesLocked(status)) pushValue(segment, chosen, status);
  // Spanning is judged over the slots of all modules, not just those that chose the segment.
  return findSegments(getChassisRecord(), slots).isSpanning;
}

std::optional<u32> tBRXChassisAITimingExpert::findAnalogTriggerSlot(tStatus2& status) {
  if (!hasModules(kReferenceClocked)) return {};
  // The start trigger is looked at only if there is no reference trigger. From then on isReference
  // selects both the type and the attribute that names the source.
  const bool isReference = triggers.reference.getTriggerType(status) != kNone;
  const i32 type = isReference ? triggers.reference.getTriggerType(status) : triggers.start.getTriggerType(status);
  if (type != kAnalogEdge && type != kAnalogMultiEdge) return {};
  const auto key = type == kAnalogEdge ? (isReference ? kReferenceAnalogSource : kStartAnalogSource)
                                       : (isReference ? kReferenceMultiEdgeSources : kStartMultiEdgeSources);
  const auto* source = needAttribute(attributes, key, status);
  for (const tModule& module : groupedModules) {
    // Only reference-clocked modules are asked for a comparator. The first that has the source on
    // its own cartridge gives the slot; if none has, the segment is left to the other rules.
    auto* comparator = module.kind == kReferenceClocked ? queryInterface<iBRXCartridgeAnalogTriggerSubExpert>(*module.timing, status) : nullptr;
    if (source && comparator && comparator->isTriggerSourceOnCartridge(*source, status)) return module.timing->getSlotIndex();
  }
  return {};
}

// The type is settled before triggers, timestamps and modules look at it.
void tBRXChassisAITimingExpert::tellModulesTheTiming(tStatus2& status) {
  const bool lacksRate = hasChannels(kDeltaSigma) && !sampleClock.getRequestedRate(status).known;  // refused later, by its own code
  if (hasChannels(kAnyModule) && !lacksRate) chooseTimingType(status);
  for (iTimingExpert* module : modules) {
    if (isSet(timingType)) offerValue(*module, kSampleTimingType, timingType.getRequestedValue(), status);
    auto* role = attributeOf(*module, kSyncRole, status);
    // A role that a strategy has pushed onto the module is overwritten even if none is set here.
    // Otherwise the module would keep it after the chassis has lost its own.
    if (role && (isSet(syncRole) || role->getState() == nKVVIQ200::kStateExpert)) pushValue(*role, syncRole.getRequestedValue(), status);
  }
}

void tBRXChassisAITimingExpert::checkPauseSupport(tStatus2& status) {
  const i32 type = triggers.pause.getTriggerType(status);
  if (type == kNone) return;
  // Modules without channels don't matter here. Each of the others that can't pause raises an
  // error that names it.
  for (const auto* module : withChannels(kAnyModule))
    if (!module->getCaps()->analogInput->triggers.pause)
      tError(kErrorAttributeNotSupported)
          .value(module->getDevice(), kUsageDevice)
          .newline()
          .property(kPauseTriggerType, kUsageListedProperty)
          .enumeration(kPauseTriggerType, type)
          .raise(status);
}

// Only the module that makes the clock can export its timebase.
void tBRXChassisAITimingExpert::passOnTimebaseExports(tStatus2& status) {
  const tVector<tCIWString>& wanted = timebase.exports.getRequestedValue();
  bool isTaken = namesNothing(wanted);
  for (auto* module : withChannels(kDeltaSigma))
    if (auto* exports = attributeOf(*module, kSampleTimebaseExports, status)) {
      // The order of the two tests counts: isTaken changes only when the module that makes the
      // clock is reached. The other modules fall back to their own request. An empty request
      // starts as taken, so nothing is passed on and no error follows.
      const bool takes = module == timebaseModule && !std::exchange(isTaken, true);
      exports->setCoercedValue(takes ? wanted : exports->getRequestedValue(), status);
    }
  if (!isTaken) tError(kErrorAttributeNotSupported).property(kSampleTimebaseExports, kUsageListedProperty).raise(status);
}

void tBRXChassisAITimingExpert::compileTiming(tStatus2& status) {
  if (status.isFatal()) return;
  beginCompile(status);
  // Routes from an earlier compile must be gone before the sample clock, the triggers and the
  // modules add theirs.
  for (tRouting* routing : {&engineRouting.own, &engineRouting.inUse, &pulseRouting.own, &pulseRouting.inUse, &pulseTimeRouting})
    routing->getSettings().clearRouteSpecifiers(status);
  for (const tModule& module : groupedModules)
    module.timing->setDeferredRoutingSettings({{&engineRouting.own, &engineRouting.inUse}, {&pulseRouting.own, &pulseRouting.inUse}});
  propagateExtraDelay(status);

  const tInputSubsystemFields& fields = owner->fields;
  sampleClock.compile(owner->channels.getAll().size(), fields.timing, status);
  refuseTimestampsInPerChannelMode(status);
  compileTriggers(status);
  fillAcquisition({&engineRouting.own, &engineRouting.inUse}, status);
  fields.timing.isClockedByReference = usesModuleTimer();
  fields.timing.triggerCount = triggerCount;
  // Tells the user which memory ran over: in per-channel mode that of a module, else the samples
  // of the task were lost. A chassis with one segment keeps the code that it has.
  if (getChassisRecord().segmentCount > 1) fields.control.overrunCode = isPerChannelMode ? kErrorModuleMemoryOverflow : kErrorSamplesLost;
  commitSyncPulseSettings(status);
  finishCompile(status);
}

void tBRXChassisAITimingExpert::refuseTimestampsInPerChannelMode(tStatus2& status) {
  if (!isPerChannelMode || !getChassisRecord().timeSync) return;
  for (const tTimestampRow& row : kTimestampRows)
    if (const tAttribute<u32>& enable = commonTime.timestamps.find(row.event)->enable; isSetByUser(enable) && enable.getRequestedValue() != 0)
      tError(kErrorConflictingAttributes)
          .property(kInputTransferCondition, kUsageListedProperty)
          .enumeration(kInputTransferCondition, kPerChannelMode, kUsageConflictingValue)
          .property(row.enable, kUsageHeader)
          .enumeration(row.enable, static_cast<i32>(enable.getRequestedValue()))
          .raise(status);
  // A default that is on gives way without an error, whereas a nonzero value from the user was
  // refused above.
  commonTime.timestamps.find(kSampleClockEvent)->enable.setCoercedValue(0, status);  // on by default
}

void tBRXChassisAITimingExpert::describeStream(tInputStream& stream, tStatus2& status) {
  tChassisInputTimingExpert::describeStream(stream, status);
  if (commonTime.timestamps.find(kSampleClockEvent)->isEnabled())
    stream.timestampRead = commonTime.timestamps.getReadOperation(kSampleClockEvent, status);
  if (!isPerChannelMode) return;
  // The modules have cut each record already.
  stream.isPerChannelMode = true;
  // Overwrites what the base class has filled in, so it must come after that call. The host reads
  // one plain run: 100 samples per channel with 5 triggers become 500, with no reference trigger
  // left to look for.
  stream.referenceMode = kNoReferenceTrigger;
  stream.pretriggerSamples = 0;
  stream.samplesPerChannel *= triggerCount;
}

tModuleAcquisition tBRXChassisAITimingExpert::getModuleAcquisition(tStatus2& status) {
  const f64k rate = getSelectedRate();
  return {.triggerCount = triggerCount,
          .pretriggerSamples = getPretriggerSamples(status),
          .samplesPerChannel = samplesPerChannel.getValue(status),
          .triggerWindow = triggerWindow,
          .retriggerWindow = retriggerWindow,
          .sampleRate = rate.known ? std::optional(rate.value) : std::nullopt};
}

bool tBRXChassisAITimingExpert::transfersBeforeTiming(tStatus2& status) const {
  u32 isWanted = 0;
  // The parameter is read for network chassis only, and counts as 0 where it isn't set.
  // Reference-clocked modules with channels need the early transfer whatever it says.
  if (owner->chassis.product->transfer->connection == tConnection::kNetworkChassis)
    nKVYOSK100::tGlobalDriverParameters::getInstance().getParameter(u"OrvelEnableDataTransferBeforeTiming", 0, isWanted, status, true);
  return isWanted != 0 || hasChannels(kReferenceClocked);
}

// Deferred routes come after the primitives that they ask, and leave before them.
void tBRXChassisAITimingExpert::addCommittedParts(u32 code, tControlList& list) {
  const bool isTimed = hasTimedSyncPulse();
  const tRouting *pulseFirst = &pulseRouting.own, *pulseSecond = &pulseRouting.inUse;
  // Listed as inUse, own and walked from the end, they leave as own, inUse, which is how they
  // came.
  if (code == kControlUncommit) std::swap(pulseFirst, pulseSecond);  // these two leave in the order in which they came
  list.addNested(code, sampleClock, isTimed ? &pulseTimeTrigger : nullptr, isTimed ? &pulseTimeRouting : nullptr, triggers, commonTime.timestamps,
                 commonTime.startRouting, pulseExportRoute, pulseType.getRequestedValue() != kTime ? &pulseSourceRoute : nullptr, timerTimebaseRoute,
                 generator, engineRouting.inUse, engineRouting.own, pulseFirst, pulseSecond, filterLines);
}

void tBRXChassisAITimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList list(adder, status);
  const auto* timedPulse = hasTimedSyncPulse() ? &pulseTimeTrigger : nullptr;
  // What the timer depends on is armed first: start trigger, timestamps, timed pulse and
  // generator. The timer starts last, as the acquisition runs from then on.
  if (code == kControlPreStart) {
    list.add(triggers.start, code).add(triggers.start, kControlStart).add(commonTime.timestamps, code);
    list.add(timedPulse, code).add(timedPulse, kControlStart);
    list.add(generator, code).add(timer, code).add(timer, kControlStart);
  } else if (code == kControlStop) {
    // Stopping goes the other way, timer first, so that no clock still runs while the parts that
    // it relies on are stopped.
    list.add(timer, code).add(timedPulse, kControlPostStop).add(commonTime.timestamps, kControlPostStop).add(triggers.start, kControlPostStop);
  } else if (code == kControlPostStop) {
    list.add(timer, code).add(generator, code);
  } else {
    // The timer is released before the routes and the generator that feed it.
    if (code == kControlUncommit) list.add(timer, code);
    addCommittedParts(code, list);
  }
}

void tBRXChassisAITimingExpert::addLastCommitOperation(tControlOperationAdder& adder, tStatus2& status) const {
  // The device expert adds this after the base class's commit operations, so the timer's route is
  // committed once the parts that it connects are in place.
  tControlList(adder, status).add(timerRouting, kControlCommit);
}
}

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisAITimingExpert);
