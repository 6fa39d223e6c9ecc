/*
 * Turns the timing attributes of an input task into the settings of one timing engine of the
 * chassis. `initialize` stores the owner and fills `context`, whose pointers lead to members here,
 * so that sample clock, triggers and filters share one state; the later steps depend on both.
 * Derived classes string together the analysis steps, which settle segment, timing type and sample
 * counts, and then the compile steps, which write to the records behind `owner->fields`.
 * `beginCompile` empties what the filters collect, compiling refills it, and `commitFilterRoutes`
 * acts on the result.
 */
#include "tChassisInputTimingExpert.h"
#include "errorCodes.h"
#include "lists.h"
#include "numbers.h"
#include "syncOffers.h"
#include "tChassisTimeTriggerSubExpert.h"

namespace nKVOVX100 {

namespace {
enum : i32 { kErrorTooManySamples = -200306, kErrorTooManyPosttriggerSamples = -200575, kErrorAttributeNeedsModuleName = -201126 };

// Takes each filter's attribute IDs as one closed range from `enable` to `secondEnable`. An
// attribute added to a filter has to get an ID inside that range, or it stays visible on a chassis
// without filter lines.
bool needsFilterLines(u32 id) {
  constexpr tFilterKeys kFilters[] = {kSampleClockFilter, kStartTriggerFilter, kPauseTriggerFilter, kReferenceTriggerFilter, kArmStartFilter};
  return std::ranges::any_of(kFilters, [&](const tFilterKeys& keys) { return id >= keys.enable && id <= keys.secondEnable; });
}
}

// The order matters: `context` and the attribute map have to be filled before `setUp`, where the
// derived class starts the parts that use them.
void tChassisInputTimingExpert::initialize(const tOwner& newOwner, tStatus2& status) {
  if (status.isFatal()) return;
  owner.emplace(newOwner);
  const auto& [task, chassis, terminals, channels, subsystemID, fields] = *owner;
  // These are addresses of members, so modules added later and filter lines replaced by
  // `moveToSegment` are seen through them without another update. It also means that this object
  // must stay where it is. `routing` and `hasAnalogTriggers` follow in `initializeTriggers`.
  context = {{.task = task,
              .chassis = &chassis,
              .terminals = &terminals,
              .attributes = &attributes,
              .modules = &modules,
              .timeRouting = &commonTime.startRouting,
              .filterLines = &filterLines,
              .filterUsers = &filterRoutes.getSettings()}};
  engineReadback.emplace(task, subsystemID, chassis, terminals);

  attributes.initialize(task, getKeys(), status);
  attributes.add(std::tie(pretriggerSamples, sampleMode, samplesPerChannel, timingType, requestedEngine, engineInUse, ownSubsystem,
                          watchdogInteraction, startCoordinatorID, signalID, signalKind, signalTime, blockSize),
                 status);
  commonTime.initialize(task, chassis, *this, attributes, status);
  commonTime.setSubsystemID(subsystemID);
  filterLines = openFilterLines(task, chassis, terminals, 0, status);
  // Without filter lines the filter routes stay uninitialized, and the steps for filters in
  // `moveToSegment`, `beginCompile` and `compileTriggers` are skipped by the same test.
  if (filterLines) {
    filterRoutes.initialize(task, chassis.device, {.supervisor = "nKVOVR100::tBRXDeferredFilterRouteSupervisor", .where = kInProcess}, status);
    filterRoutes.getSettings().timingEngineQueryID = subsystemID;
    filterRoutes.getSettings().device = chassis.device;
  }
  if (!status.isFatal()) setUp(status);
  ownSubsystem.setAllValues(subsystemID, status);
}

void tChassisInputTimingExpert::initializeEngineRouting(tRouting& routing, tStatus2& status) {
  routing.initialize(owner->task, owner->chassis.device,
                     {.supervisor = "nKVOVR100::tUnknownTimingEngineDeferredRoutingSupervisor", .where = kInProcess}, status);
  // Both ends of a route are queried at this task's own subsystem, the one that `engineReadback`
  // is given, too.
  routing.getSettings().sourceQueryPrimitiveID = routing.getSettings().destinationQueryPrimitiveID = owner->subsystemID;
}

void tChassisInputTimingExpert::initializeTriggers(tRouting& routing, bool hasAnalogTriggers, tStatus2& status) {
  // Both fields have to be set before the triggers are initialized, since they get their routing
  // and their kind from this context.
  context.routing = &routing;
  context.hasAnalogTriggers = hasAnalogTriggers;
  triggers.initialize(context, status);
}

// Keeps the bare pointer without taking ownership, so the module has to live as long as calls can
// come here.
void tChassisInputTimingExpert::addModuleTimingExpert(iTimingExpert& module, tStatus2& status) { append(modules, &module, status); }

iAttribute* tChassisInputTimingExpert::getAvailableAttributePtr(u32 id, tStatus2& status) {
  // Tested before the lookup because the map holds these attributes even where the chassis record
  // says that it has no time sync or filter lines. Reads `owner`, so callers check that first.
  const bool isHidden = (needsCommonTime(id) && !getChassisRecord().timeSync) || (needsFilterLines(id) && !getChassisRecord().filterLines);
  return isHidden ? nullptr : attributes.getAttributePtr(id, status);
}

iAttribute* tChassisInputTimingExpert::queryTimingAttributePtr(u32 id, tStatus2& status) {
  if (status.isFatal() || !owner) return nullptr;
  if (iAttribute* own = getAvailableAttributePtr(id, status)) return own;
  // The modules are asked only to choose the error: when one of them has the attribute, the caller
  // learns that the module's name is needed, and still gets null.
  for (iTimingExpert* module : modules)
    if (module->queryTimingAttributePtr(id, status)) tError(kErrorAttributeNeedsModuleName).property(id, kUsageListedProperty).raise(status);
  return nullptr;
}

iAttribute* tChassisInputTimingExpert::queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) {
  if (status.isFatal() || !owner) return nullptr;
  if (device == owner->chassis.name) return getAvailableAttributePtr(id, status);
  iAttribute* found = nullptr;
  // At most one module may answer to a name. `std::exchange` returns the earlier answer: null for
  // the first module, so nothing happens, but the first one's pointer for a second module, which
  // sets the status and makes the result null.
  for (iTimingExpert* module : modules)
    if (iAttribute* answer = module->queryTimingAttributePtr(id, device, status); answer && std::exchange(found, answer))
      status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? nullptr : found;
}

void tChassisInputTimingExpert::exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  attributes.exportAttributes(writer, status);
  for (const iTimingExpert* module : modules) module->exportTimingAttributes(writer, status);
}

void tChassisInputTimingExpert::waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) {
  commonTime.timestamps.waitForValidTimestamp(event, timeout, time, status);
}

u32 tChassisInputTimingExpert::getPretriggerSamples(tStatus2& status) {
  // Decided by the trigger's type, so a number of pretrigger samples that is set without a
  // reference trigger counts as 0.
  return triggers.reference.getTriggerType(status) == kNone ? 0 : pretriggerSamples.getValue(status);
}

bool tChassisInputTimingExpert::isSampleClockWithoutStartTrigger(tStatus2& status) {
  return getTimingType() == kSampleClock && triggers.start.getTriggerType(status) == kNone;
}

u32 tChassisInputTimingExpert::getModuleSlotMask(tStatus2& status) const {
  u32 mask = 0;
  // A module that lacks this interface adds no bit.
  for (iTimingExpert* module : modules)
    if (const auto* timing = objectCast<iBRXCartridgeAITimingExpert>(module, status)) mask |= bitOf(timing->getSlotIndex());
  return mask;
}

void tChassisInputTimingExpert::moveToSegment(u32 segment, bool isSpanning, tStatus2& status) {
  if (status.isFatal()) return;
  if (segment != context.segment && filterLines) {  // each segment has its own
    // Opened into a local first, so that a failure leaves the old lines and the old segment in
    // place. The reservations were made on the old lines and are repeated after the move, because
    // the clock and the triggers find the lines through `context`.
    tFilterLines lines = openFilterLines(owner->task, owner->chassis, owner->terminals, segment, status);
    if (status.isFatal()) return;
    filterLines = std::move(lines);
    getSampleClock().reserveFilterLine(status);
    triggers.reserveFilterLines(status);
  }
  // The segment is kept in several places, which have to agree: the context, the readback, the
  // common time, the triggers and the records. The records hold it in 8 bits.
  context.segment = engineReadback->segment = segment;
  context.spansSegments = isSpanning;
  commonTime.setSegment(segment);
  triggers.setSegment(segment, isSpanning, status);
  const tInputSubsystemFields& fields = owner->fields;
  fields.timing.segment = fields.control.segment = static_cast<u8>(segment);
  fields.timing.spansSegments = fields.control.spansSegments = fields.bank.spansSegments = isSpanning;
}

void tChassisInputTimingExpert::beginAnalysis(tStatus2& status) {
  commonTime.domain.join(status);
  // `finishCompile` may have attached the readback to the source. It has to go before a new
  // analysis, which needs the source that was asked for and not the engine's answer.
  getSampleClock().source.setRetrievalStrategy(nullptr);
  pushValue(engineInUse, requestedEngine.getRequestedValue(), status);
}

void tChassisInputTimingExpert::withdrawTimingType(tStatus2& status) { chosenTimingType.withdraw(timingType, status); }

void tChassisInputTimingExpert::chooseTimingType(tStatus2& status) {
  // Call `withdrawTimingType` earlier in the same analysis. Otherwise the type pushed by the last
  // one would look like a set type, and a rate added or removed since then would change nothing.
  if (!isSet(timingType)) chosenTimingType.push(timingType, getSampleClock().getRequestedRate(status).known ? kSampleClock : kOnDemand, status);
}

void tChassisInputTimingExpert::giveSampleClock(iTimingExpert& module, tStatus2& status) {
  // Rising whatever edge the user chose, because the modules get the engine's own terminal; the
  // user's edge is applied on the route that leads to it, in `compileClockRoute`.
  offerValue(module, kSampleClockEdge, kRising, status);
  offerValue(module, kSampleClockSource, context.expand(context.getEngineTerminal("SampleClock", status), status), status);
}

void tChassisInputTimingExpert::checkSampleCounts(tStatus2& status) {
  const auto* referenceType = needAttribute(attributes, kReferenceTriggerType, status);
  if (status.isFatal()) return;
  // Uses requested values, as nothing is coerced yet when the analysis checks them.
  const u64 pretrigger = referenceType->getRequestedValue() == kNone ? 0 : pretriggerSamples.getRequestedValue();
  // An endless acquisition has no total to check, but it can't have pretrigger samples.
  if (sampleMode.getRequestedValue() != kFinite) {
    if (pretrigger != 0) tError(kErrorReferenceTriggerNotFinite).attribute(*referenceType).newline().attribute(sampleMode).raise(status);
    return;
  }

  // For example, with limits of 2 to 1000 samples and up to 500 before the trigger, 1200 samples
  // pass the first test (2 to 1500). They are too many without pretrigger samples, too many after
  // the trigger with 100 of them (1200 > 1100), and accepted with 300 (1200 <= 1300).
  const tInputTimingRecord& limits = *owner->chassis.product->analogInput->timing;
  const u64 count = samplesPerChannel.getRequestedValue(), least = limits.minimumSamples, most = limits.maximumSamples;
  if (count < least || count > most + limits.maximumPretriggerSamples)
    return tError(kErrorUnsupportedValue).outside<u64>(kSamplesPerChannel, count, least, most + limits.maximumPretriggerSamples).raise(status);
  // On demand, only the overall range counts.
  if (timingType.getRequestedValue() == kOnDemand) return;

  // Adds to the minimum instead of subtracting from the count, since these are unsigned: with 300
  // pretrigger samples of 200 in all, the difference would wrap to a huge number and pass.
  if (count < least + pretrigger)
    tError(kErrorTooFewSamplesAfterTrigger)
        .attribute(pretriggerSamples)
        .newline()
        .attribute(samplesPerChannel)
        .newline()
        .value(limits.minimumSamples, kUsageMinimumSamples)
        .raise(status);
  else if (count > most && pretrigger == 0)
    tError(kErrorTooManySamples).attribute(samplesPerChannel).newline().value(limits.maximumSamples, kUsageScaledMaximum).raise(status);
  else if (count > most + pretrigger)
    tError(kErrorTooManyPosttriggerSamples)
        .attribute(pretriggerSamples)
        .newline()
        .value(limits.maximumSamples, kUsageMaximumPosttrigger)
        .newline()
        .attribute(samplesPerChannel)
        .newline()
        .value(most + pretrigger, kUsageScaledMaximum)
        .raise(status);
}

void tChassisInputTimingExpert::attachEngineReadback(bool includesTimebase, tStatus2& status) {
  // Null is set as well, and so takes off a readback from an earlier analysis once the user names
  // an engine. `isSetByUser` ignores values that were only pushed.
  auto* readback = isSetByUser(requestedEngine) ? nullptr : &*engineReadback;
  requestedEngine.setRetrievalStrategy(readback);
  for (const auto key : {kSampleClockTerminal, kStartTriggerTerminal, kReferenceTriggerTerminal, kPauseTriggerTerminal, kSampleTimebaseTerminal})
    if (auto* terminal = needAttribute(attributes, key, status))
      terminal->setRetrievalStrategy(key != kSampleTimebaseTerminal || includesTimebase ? readback : nullptr);
}

void tChassisInputTimingExpert::beginCompile(tStatus2& status) {
  commonTime.startRouting.clear(status);
  if (!filterLines || status.isFatal()) return;
  auto& users = filterRoutes.getSettings();
  // The filters add their terminals and lines here while the clock and the triggers compile.
  // Without this, entries of an earlier compile would be committed again, and `commitFilterRoutes`
  // would never find the list empty.
  users.terminals = {};
  users.filterLines = {};
  users.filterID = filterLines->getTimingCode(1, status);
}

void tChassisInputTimingExpert::compileTriggers(tStatus2& status) {
  triggers.compile(status);
  commonTime.startRouting.settle(triggers.start.getTriggerType(status) == kTime, status);
  commonTime.timestamps.compile(status);
  if (filterLines && !status.isFatal()) filterLines->compile(status);
}

void tChassisInputTimingExpert::fillAcquisition(std::initializer_list<tRouting*> engineRoutings, tStatus2& status) {
  nKVOVR100::tTimingControllerRecord& record = owner->fields.timing;
  record.isOnDemand = getTimingType() == kOnDemand;
  record.triggerCounts = {1, 0};
  record.acquisitionMode = isContinuous(status) ? nKVOVR100::kEndlessAcquisition : nKVOVR100::kCountedAcquisition;
  record.pretriggerSamples = getPretriggerSamples(status);
  // The total includes the pretrigger samples: 1000 with 200 before the trigger leave 800. For a
  // finite clocked task `checkSampleCounts` has ensured that this can't go below 0.
  record.posttriggerSamples = static_cast<u32>(samplesPerChannel.getValue(status)) - record.pretriggerSamples;

  using enum nKVOVR100::tSignalMode;
  constexpr u32 kTimeIsGiven = 0x80000000, kTimeBits = 0x3FFFFFFF;
  const u32 signal = owner->fields.bank.signalID = signalID.getValue(status);
  // A signal ID of all ones stands for no signal, whatever `signalKind` holds.
  const i32 kind = signal == kAllOnes ? kNone : signalKind.getValue(status);
  record.signalMode = kind == kSampleClockSignal ? kSampleClockMode : kind == kSampleCompleteSignal ? kSampleCompleteMode : kNoSignalMode;
  // Whole milliseconds in the lower 30 bits, with the top bit set as a flag: 1.5 s gives 1500,
  // stored as 0x800005DC.
  record.signalTime = kTimeIsGiven | (floorToU32(signalTime.getValue(status) * kMillisecondsPerSecond) & kTimeBits);
  // Each deferred routing gets the same signal and mode as the record, so this has to follow their
  // computation.
  for (tRouting* routing : engineRoutings) {
    routing->getSettings().conflictValue = signal;
    routing->getSettings().conflictKind = static_cast<u32>(record.signalMode);
  }

  // Collected into a local, so that a failure leaves the bank's list as it was.
  tVector<u32> controllers = collectPrimitiveIDs(modules, kTimingControllerSettingsID, status);
  if (!status.isFatal()) owner->fields.bank.timingIDs = std::move(controllers);
}

void tChassisInputTimingExpert::finishCompile(tStatus2& status) {
  attributes.markAllCompiled(status);
  tAttribute<tCIWString>& source = getSampleClock().source;
  // The source may name the timebase of an engine that isn't known yet. From here on reading it
  // asks the runtime's choice; the comparison has to use the value from before that.
  if (context.isSame(source.getCoercedValue(), engineTerminal(kEngineUnknown, "SampleClockTimebase", status), status))
    source.setRetrievalStrategy(&*engineReadback);
}

void tChassisInputTimingExpert::describeStream(tInputStream& stream, tStatus2& status) {
  // A reference trigger with 0 pretrigger samples is still reported as one, so readers have to go
  // by `referenceMode` and not by the number.
  stream = {.segment = context.segment,
            .rate = getSampleClock().getSelectedRate(),
            .samplesPerChannel = samplesPerChannel.getValue(status),
            .pretriggerSamples = getPretriggerSamples(status),
            .blockSize = getTransferBlockSize(status),
            .isContinuous = isContinuous(status),
            .referenceMode = triggers.reference.getTriggerType(status) == kNone ? kNoReferenceTrigger : kReferenceTrigger};
}

void tChassisInputTimingExpert::commitFilterRoutes(tStatus2& status) {
  // Empty when the last compile filtered no signal; routes of an earlier commit then have to go.
  if (filterRoutes.getSettings().filterLines.empty())
    filterRoutes.uncommit(status);
  else
    filterRoutes.commit(status, kUpdateFlagSet);
}
}
