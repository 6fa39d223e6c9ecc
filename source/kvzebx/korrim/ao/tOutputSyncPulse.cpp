/*
 * Decides where the sync pulse of an output task comes from, which line it uses and how long the
 * modules wait after it, then turns this into generator, detection and routing settings.
 * chooseTerminal() sets the terminal, the line and whether the pulse is generated here; compile()
 * and commit() read them, so the analysis has to run first. A line of all ones leaves the choice
 * to the runtime, which is asked through the generator's primitive ID. A pulse by time has its
 * source route compiled in compile(), any other pulse in commit().
 */
#include "tOutputSyncPulse.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "numbers.h"
#include "outputModes.h"

namespace nKVOVX100 {

namespace {
constexpr tSupervisorPlace kGeneratorPlace{"nKVOVR100::tBRXChassisSyncPulseGeneratorSupervisor"};
constexpr tSupervisorPlace kDetectionPlace{"nKVOVR100::tBrindleBRXCartridgeSyncPulseChangeDetectionSupervisor", kSyncPulseChangeDetectionKind};
constexpr tSupervisorPlace kSharedDetectionPlace{"nKVOVR100::tBRXMultiCartridgeChangeDetectionSupervisor", kMultiChangeDetectionKind};
constexpr tSupervisorPlace kRoutingPlace{.supervisor = "nKVOVR100::tUnknownSyncPulseDeferredRoutingSupervisor", .where = kInProcess};

}

void tOutputSyncPulse::initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals,
                                  tZEBAttributeMap& ownerAttributes, tStatus2& status) {
  if (status.isFatal()) return;
  chassis = &newChassis;
  terminals = &newTerminals;
  attributes = &ownerAttributes;
  attributes->add(std::tie(type, source, terminal, minimumDelay, moduleDelay, extraDelay, delay, exports, ownGenerator, generatorInUse), status);
  terminal.setAllValues(nTerminals::kSyncPulse, status);
  // The text comes from a member initializer, which has no status to report a failed allocation.
  chosen.checkAllocation(status);
  routes.initialize(task, *chassis, status);

  const tGUID& device = chassis->device;
  generator.initialize(task, device, kGeneratorPlace, status);
  detection.initialize(task, device, kDetectionPlace, status);
  sharedDetection.initialize(task, device, kSharedDetectionPlace, status);
  sharedDetection.getSettings().isEnabled = 0;

  // The generator knows which line it has got.
  const u32 generatorID = generator.getPrimitiveID();
  askRuntime.emplace(task, generatorID, *chassis, *terminals);
  for (auto* routing : {&sourceRouting, &userRouting}) {
    routing->initialize(task, device, kRoutingPlace, status);
    // Both ends refer to the generator, because the line may not be known before the runtime has
    // chosen it. chooseTerminal() later points the source end of sourceRouting at the generator in
    // use.
    routing->getSettings().sourceQueryPrimitiveID = routing->getSettings().destinationQueryPrimitiveID = generatorID;
  }
  // On a chassis without time support isByTime() is false, so timeTrigger is not used after this
  // return.
  if (!keepsTime()) return;
  timeRouting.initialize(task, device, kTimeSyncPulseRouting, status);
  timeRouting.getSettings().destinationQueryPrimitiveID = generatorID;
  timeTrigger.initialize(task, *chassis, *attributes, timeRouting, status);
}

// Both IDs start as that of this chassis's own generator, so initialize() must have run.
void tOutputSyncPulse::setStartValues(tStatus2& status) {
  ownGenerator.setAllValues(generator.getPrimitiveID(), status);
  generatorInUse.setAllValues(generator.getPrimitiveID(), status);
}

// Needs initialize() first, since askRuntime is empty until then.
void tOutputSyncPulse::setSegment(u32 newSegment) {
  segment = askRuntime->segment = newSegment;
  routes.setSegment(segment);
}

tCIWString tOutputSyncPulse::expand(const tCIWString& name, tStatus2& status) const {
  return expandTerminal(*terminals, name, chassis->device, status);
}

bool tOutputSyncPulse::isSource(const tCIWString& name, tStatus2& status) const {
  name.checkAllocation(status);
  return terminals->isSameTerminal(source.getRequestedValue(), name, chassis->device, status);
}

bool tOutputSyncPulse::isSourceOnboard(tStatus2& status) const {
  using namespace nTerminals;
  return source.getRequestedValue().empty() || isSource(kSyncPulse, status) || isSource(kSoftware, status) || isSource(kOnboardClock, status);
}

// Without this, setModuleDelay() would start from the delay that the last analysis raised, and the
// delay could grow but not shrink again.
void tOutputSyncPulse::takeBackChoices(tStatus2& status) { restoreRequestedValues(status, type, delay); }

void tOutputSyncPulse::chooseTerminal(i32 syncRole, tStatus2& status) {
  if (status.isFatal()) return;
  const bool isSourceUsers = isSetByUser(source);
  // A source that the user names implies an edge, unless the user has set the type as well.
  if (isSourceUsers && !isSetByUser(type)) type.setCoercedValue(kDigitalEdge, status);
  sourceRouting.getSettings().sourceQueryPrimitiveID = generatorInUse.getRequestedValue();

  // A pulse that is on one of the chassis's lines already stays there.
  const bool isFromOutside = isSourceUsers && !isSourceOnboard(status);
  isGenerated = !isFromOutside && syncRole != kClockSlave;
  line = kAllOnes;
  // Finds the chassis line that the source names: the third entry of the table gives 2. Without a
  // match the line stays all ones and the terminal becomes any sync pulse.
  for (u32 one = 0; isFromOutside && one < std::size(kSyncPulseTerminals); ++one)
    if (isSource(kSyncPulseTerminals[one], status)) line = one;
  tCIWString name = line == kAllOnes ? tCIWString(nTerminals::kAnySyncPulse) : source.getRequestedValue();
  name.checkAllocation(status);
  // The member is replaced only after the copy has been checked, so an error here keeps the former
  // terminal.
  if (status.isFatal()) return;
  chosen = std::move(name);

  terminal.setRetrievalStrategy(line == kAllOnes ? &*askRuntime : nullptr);
  terminal.setCoercedValue(expand(chosen, status), status);
  if (isByTime()) timeTrigger.prepare(status);
}

void tOutputSyncPulse::setModuleDelay(f64 longest, tStatus2& status) {
  moduleDelay.setCoercedValue(longest, status);
  commonDelay = longest + extraDelay.getValue(status);
  // The minimum is rounded up to whole milliseconds so that it covers what the modules need:
  // 0.0123 s becomes 12.3, then 13, thus 0.013 s. A delay of 0.005 s is then raised to 0.013 s,
  // while a longer one stays.
  minimumDelay.setCoercedValue(ceilToU32(commonDelay * kMillisecondsPerSecond) / kMillisecondsPerSecond, status);
  delay.setCoercedValue(std::max(delay.getValue(status), minimumDelay.getCoercedValue()), status);
}

// Has to come before the routes of the new compilation are added, or those of the last one would
// stay in the settings.
void tOutputSyncPulse::clearRoutes(tStatus2& status) {
  userRouting.getSettings().clearRouteSpecifiers(status);
  timeRouting.getSettings().clearRouteSpecifiers(status);
}

// Leaves the source open; commit() fills it in when the pulse is not by time.
tRouteEnds tOutputSyncPulse::getRouteToTerminal(tStatus2& status) const {
  return {.destinations = {expand(chosen, status)}, .sourceAttribute = kSyncPulseSource.id, .spansSegments = spansSegments};
}

void tOutputSyncPulse::compile(bool isDomainOwn, tStatus2& status) {
  if (status.isFatal()) return;
  auto& settings = generator.getSettings();
  settings.delay = ceilToU32(delay.getValue(status) * kMillisecondsPerSecond);
  settings.isLineDeferred = line == kAllOnes;
  // When the runtime chooses the line, the cast turns all ones into -1.
  settings.identifier = tGeneralIdentifier(chassis->device, kSyncPulseGeneratorKind, static_cast<i32>(line), status);
  // The generator stays off when the pulse comes from outside, from a clock master or by time, as
  // something else then drives the terminal.
  settings.isEnabled = isGenerated && !isByTime();
  settings.segment = segment;

  if (isByTime()) {
    tRouteEnds route = getRouteToTerminal(status);
    timeTrigger.compile(route, status);
    routes.compile(kFromSource, route, status);
    checkSyncPulseBeforeStart(*attributes, isDomainOwn, status);
  }
  if (isByTime() || timeRouting.isCommitted()) timeRouting.commit(status, kUpdateFlagSet);  // also tells it that it has no route any more
  compileExports(status);
}

void tOutputSyncPulse::compileExports(tStatus2& status) {
  // A pulse made elsewhere is not exported from here, so export routes of an earlier compilation
  // are given up.
  if (!isGenerated) return routes.release(kToExports, status);
  routes.compile(kToExports,
                 {.source = chosen,
                  .destinations = exports.getValue(status),
                  .destinationAttribute = kSyncPulseExports.id,
                  .spansSegments = spansSegments,
                  .deferred = &userRouting.getSettings()},
                 status);
}

void tOutputSyncPulse::commit(u32 slotMask, u32 transferID, tStatus2& status) {
  if (status.isFatal()) return;
  if (!isByTime()) {
    tRouteEnds route = getRouteToTerminal(status);
    // Whichever onboard source was asked for, the route starts at the software terminal.
    route.source = isSourceOnboard(status) ? expand(nTerminals::kSoftware, status) : expand(source.getValue(status), status);
    route.deferred = &sourceRouting.getSettings();
    routes.compile(kFromSource, route, status);
  }
  generator.commit(status, kUpdateFlagSet);
  detection.getSettings().slotMask = slotMask;
  detection.getSettings().transferID = transferID;
  detection.commit(status, kUpdateFlagSet);
  sharedDetection.commit(status, kUpdateFlagSet);
  for (auto* routing : {&sourceRouting, &userRouting})
    if (!routing->getSettings().routeSpecifiers.empty()) routing->commit(status, kUpdateFlagSet);
}

void tOutputSyncPulse::release(tStatus2& status) {
  for (const tRoute route : {kFromSource, kToExports}) routes.release(route, status);
  // timeRouting is included whatever the type is now, since an earlier commit may have been by
  // time.
  for (tPrimitiveRegistration* part :
       std::initializer_list<tPrimitiveRegistration*>{&sourceRouting, &userRouting, &timeRouting, &generator, &detection, &sharedDetection})
    part->uncommit(status);
}

void tOutputSyncPulse::addControlOperations(u32 phase, tControlOperationAdder& adder, tStatus2& status) const {
  using namespace nKVWAJ100;
  tControlList list(adder, status);
  if (phase == kControlPreStart && isByTime()) list.add(timeTrigger, phase);
  if (phase == kControlPreStart || phase == kControlPostStop) return void(list.addNested(phase, detection, generator));

  // The parts for time come before the others on uncommit and after them on commit, so that they
  // are taken down in the reverse of the order in which they were set up.
  if (phase == kControlUncommit && isByTime()) list.add(timeRouting, phase).add(timeTrigger, phase);
  list.addNested(phase, routes, detection, generator, sourceRouting, userRouting);
  if (phase == kControlCommit && isByTime()) list.add(timeRouting, phase).add(timeTrigger, phase);
}
}
