/*
 * Plans the digital lines of a chassis task, from analysis through compilation to control
 * operations. The base class calls the creation hooks for its builders and channel experts; the
 * builder of immediate settings is kept in `ports`, which the later steps fill. Analysis writes
 * the slots' values there and the mask of occupied slots to `device`, and compilation reads both.
 * Compilation first settles whether the task is clocked and what kind of port it uses, then moves
 * lines, and only then lets the base class compile, since the moves change the line tree. Serial
 * modules, priming, services and the sync watch follow.
 */
#include "tTessikChassisCDIODeviceExpert.h"

#include <bit>
#include "attributeAccess.h"
#include "chassisChannelExperts.h"
#include "chassisStreamBuilders.h"
#include "controlOperations.h"
#include "digitalErrors.h"
#include "numbers.h"
#include "tBRXCartridgeDIODeviceExpert.h"
#include "tDefault.h"

namespace nKVOVX100 {
using nKVVUX100::classOf, nKVVUX100::newInstanceAs;

namespace {
constexpr i32 kErrorPortsOfDifferentKinds = -201399;

template <class T>
T* makeByClass(tStatus2& status) {
  return newInstanceAs<T>(classOf<T>(), status);
}
}

nKVJWX100::tImmedDigSettingsBuilder* tTessikChassisCDIODeviceExpert::_createImmedDigSettingsBuilder(tStatus2& status) {
  // The builder is kept as well as returned, because the slots, the direction and the priming
  // value are written straight into it. Until this hook has run, `ports` is null and nothing that
  // reads it may be called.
  return ports = newObject<tPortBuilder>(status, storageObject);
}
nKVJWX100::tDigChannelExpert* tTessikChassisCDIODeviceExpert::_createChannelExpert(tStatus2& status) {
  return makeByClass<tTessikChassisDIOChannelExpert>(status);
}
tCDIOStreamBuilder* tTessikChassisCDIODeviceExpert::_createInputStreamBuilder(tStatus2& status) {
  return makeByClass<tTessikChassisCDIOInputStreamSettingsBuilder>(status);
}
tCDIOStreamBuilder* tTessikChassisCDIODeviceExpert::_createOutputStreamBuilder(tStatus2& status) {
  return makeByClass<tTessikChassisCDIOOutputStreamSettingsBuilder>(status);
}
tCDIOStreamBuilder* tTessikChassisCDIODeviceExpert::_createChangeDetectionStreamBuilder(tStatus2& status) {
  return makeByClass<tTessikChassisProgIOChangeDetectionStreamSettingsBuilder>(status);
}

void tTessikChassisCDIODeviceExpert::initialize(iTaskFacade* newTask, IkojObjectEZPtr storedDevice, tStatus2& status) {
  tQRT5CDIODeviceExpert::initialize(newTask, std::move(storedDevice), status);
  // The helpers below are given the base class's task, attributes and child experts, so they start
  // only after its initialize() has succeeded.
  if (status.isFatal()) return;
  flaggedChannels.initialize(childExperts, attributes, status);
  moduleStatus.initialize(childExperts, attributes, status);
  priming.initialize(task, *controlProviderHost, getDevice().device, status);
  services.initialize(task, getDevice(), status);
  syncWatch.initialize(task, getDevice(), {tSyncWatch::kInput, tSyncWatch::kOutput}, attributes, status);
  applyDefaults(*getDevice().product, &tAttributeDefaults::deviceDIO, attributes, status);
}

// Two questions are translated into one for iTimingExpert before the base class sees them. The one
// about valid timestamps is translated only on a chassis with `timeSync`; elsewhere it goes on
// unchanged, like every other class.
tObject* tTessikChassisCDIODeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool isOfTiming =
      wanted == classOf<nKVVIQ200::iSupportedSyncStrategies>() || (wanted == classOf<nKVVIQ200::iWaitForValidTimestamp>() && getChassis().timeSync);
  return tQRT5CDIODeviceExpert::queryExpertInterface(isOfTiming ? classOf<iTimingExpert>() : wanted, status);
}

iAttribute* tTessikChassisCDIODeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  // Without channels no attribute is offered at all, which also keeps an empty list of names from
  // the sync watch.
  if (status.isFatal() || channels.empty()) return nullptr;
  // The collector that owns an ID has the last word: if it doesn't support the attribute, the
  // answer is null and the base class isn't asked.
  for (const tBRXChassisStatusCollectorSubExpert* collector : {&flaggedChannels, &moduleStatus})
    if (collector->owns(id)) return collector->supportsAttribute(id, status) ? attributes.getAttributePtr(id, status) : nullptr;
  if (!tSyncWatch::answers(id)) return tQRT5CDIODeviceExpert::queryDeviceAttributePtr(id, status);

  // Each direction has its own pair of keys. An ID that the sync watch knows but that belongs to
  // the other direction gets null here.
  const tChannelStatusKeys& own = getDirection() == kInput ? kInputSyncLost : kOutputSyncLost;
  if (id != own.status && id != own.channels) return nullptr;
  tVector<tCIWString> names;
  for (const nKVJWX100::tDigChannelExpert* channel : channels) names.push_back(channel->getChannelName());
  names.checkAllocation(status);
  return syncWatch.queryAttributePtr(id, getTiming(), names, status);
}

tVector<tBRXCartridgeDIODeviceExpert*> tTessikChassisCDIODeviceExpert::getModules(tStatus2& status) const {
  tVector<tBRXCartridgeDIODeviceExpert*> modules;
  // Children of another class and modules without channels are left out, so callers need no check
  // for null entries.
  for (iDeviceExpert* child : childExperts)
    if (auto* module = objectCast<tBRXCartridgeDIODeviceExpert>(child, status); module && module->hasChannels()) modules.push_back(module);
  modules.checkAllocation(status);
  return modules;
}

// Analysis

void tTessikChassisCDIODeviceExpert::analyzeChannels(tStatus2& status) {
  if (status.isFatal()) return;
  // This comes first because it sets `moduleSlotMask`, from which chooseSegment() finds the
  // segment. With a single segment that step is skipped and `segment` stays 0.
  describeSlots(status);
  if (getChassis().segmentCount > 1) chooseSegment(status);
  getTiming().prepareTriggers(status);
  syncWatch.analyze(getTiming(), tSyncWatch::behaviorsOf(channels, status), status, {kOnDemand, kChangeDetection});
}

// The immediate settings of a serial module's port carry its bus and its filters.
void tTessikChassisCDIODeviceExpert::describeSlots(tStatus2& status) {
  // The values are gathered in a local list, so an error halfway leaves those of the last analysis
  // in `ports` untouched.
  tVector<tPortBuilder::tSlotValues> slots(getChassis().slotCount);
  slots.checkAllocation(status);
  // Gives null for a slot number beyond the chassis and also after any earlier fatal error. A slot
  // number whose reading failed is therefore never used, as it is read before this check runs.
  const auto needSlot = [&](u32 index) {
    if (index >= slots.size()) status.setCode(kStatusUnexpected, "kvovru");
    return status.isFatal() ? nullptr : &slots[index];
  };
  // Channels of the same slot write the same entry, and the last one stands.
  for (iChannelExpert* channel : channels)
    if (auto* slot = needSlot(readValue(*channel, kSlotNumber, status))) slot->busID = readValue(*channel, kSPIPrimitiveID, status);

  u32 slotMask = 0;
  for (tBRXCartridgeDIODeviceExpert* module : getModules(status)) {
    const u32 index = module->getSlotNumber(status);
    tPortBuilder::tSlotValues* slot = needSlot(index);
    if (!slot) return;
    // One bit for each slot with a module in use: slots 1 and 3 give binary 1010. chooseSegment()
    // and tellSerialModules() rely on it.
    slotMask |= bitOf(index);
    slot->filterInterval = readValue(static_cast<iDeviceExpert&>(*module), kModuleFilterCount, status);
    slot->filterCounts = readValue(static_cast<iDeviceExpert&>(*module), kLineFilterCounts, status);
    slot->filterCounts.checkAllocation(status);
  }
  if (status.isFatal()) return;
  // List and mask are handed over together, and only when all slots were read without an error.
  ports->slots = std::move(slots);
  device->moduleSlotMask = slotMask;
}

// The first segment with a module has the task's timing engine.
void tTessikChassisCDIODeviceExpert::chooseSegment(tStatus2& status) {
  const auto [first, isSpanning] = findSegments(getChassis(), device->moduleSlotMask);
  // If no segment has a module, the former value is kept.
  segment = first.value_or(segment);
  getTiming().setSegment(segment, status);
  getTiming().setSpansSegments(isSpanning, status);
}

// Compilation

void tTessikChassisCDIODeviceExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  const bool isOutput = getDirection() == kOutput;
  const i32 timingType = getTiming().timingType.getValue(status);
  // Only these two timing types count as clocked; with any other the ports are set up as
  // kNotClocked.
  const bool isClocked = timingType == kSampleClock || timingType == kChangeDetection;
  // The first channel speaks for the whole task. Inputs get 0, which makes refuseOnboardMemory()
  // return at once.
  ports->primingValue = isOutput ? readValue(static_cast<iChannelExpert&>(*channels.front()), kDigitalRegenerateOnboard, status) : 0;
  ports->direction = !isClocked ? tPortBuilder::kNotClocked : isOutput ? tPortBuilder::kClockedOutput : tPortBuilder::kClockedInput;
  if (!isClocked) refuseOnboardMemory(status);
  judgePorts(status);
  // This has to wait for judgePorts(), which finds out whether the lines are serial. The call
  // above needs only the timing type.
  if (node->hasSerialLines) refuseOnboardMemory(status);
  // The lines must be in their final places before the room for samples is worked out and the base
  // class compiles, as both go by the line tree.
  remapLines(status);

  // The task's own buffer is judged by what its ports leave of the chassis's.
  constexpr u32 kBufferBytesPerSerialSample = 16;
  const u64 parallelRoom = isOutput ? getOutputBufferSamples(*device, *lineTree) : device->digitalExtension->inputBufferSize;
  // Serial lines take 16 bytes a sample, so a chassis buffer of 8192 bytes would hold 512 samples.
  getSide().onboardBufferSize.setCoercedValue(node->hasSerialLines ? getChassis().outputBufferSize / kBufferBytesPerSerialSample : parallelRoom,
                                              status);
  tQRT5CDIODeviceExpert::compile(status);
  if (status.isFatal()) return;
  // The steps from here on pass on primitive IDs of the ports and the timing, so they run only
  // after the base class has compiled without a fatal error.
  tellSerialModules(status);  // on demand they may stand beside parallel ones
  if (isOutput) compilePriming(status);

  services.compile(outputTiming, status);
  controlProviderHost->registerControlProvider(&services, nKVJWX100::kInFront, nKVJWX100::kInFront, status);
  syncWatch.compile(getTiming(), getTiming().getPrimitiveID(), tSyncWatch::behaviorsOf(channels, status),
                    isOutput ? tSyncWatch::kOutput : tSyncWatch::kInput, status);
}

// Only parallel modules under a clock can repeat their samples from the chassis's memory.
void tTessikChassisCDIODeviceExpert::refuseOnboardMemory(tStatus2& status) const {
  // 0 means that no use of the chassis's memory was asked for. Any other value is refused, with 0
  // named as the supported one.
  if (ports->primingValue == 0) return;
  tError(kErrorAttributeNotSupported)
      .property(kDigitalRegenerateOnboard, kUsageListedProperty)
      .value(ports->primingValue)
      .value(0u, kUsageSupportedValues)
      .raise(status);
}

// One clock can't serve parallel and serial modules. Without a clock the first port speaks for all.
void tTessikChassisCDIODeviceExpert::judgePorts(tStatus2& status) {
  if (status.isFatal()) return;
  // Empty until the first port with lines has been judged; later ports are compared with it.
  std::optional<tPortKind> kind;
  u32 lineCount = 0;
  for (const auto& [number, port] : lineTree->getSubdevices()) {
    // Ports without lines don't count. Without a clock all ports after the first one in use are
    // skipped, so the line count is that port's alone.
    if (port->getLines().empty() || (kind && ports->direction == tPortBuilder::kNotClocked)) continue;
    const tPortRecord& record = device->getLane(number);
    // Lines that an earlier compile moved now lie on a chassis port. That port counts as kSlot, or
    // it would clash with a kSlot port in the same task.
    const tPortKind own = areLinesOnChassisPorts && record.kind == tPortKind::kChassis ? tPortKind::kSlot : record.kind;
    if (kind && *kind != own) return void(status.setCode(kErrorPortsOfDifferentKinds, "kvovru"));
    kind = own;
    lineCount = std::max(lineCount, record.lineCount);
  }
  pushValue(largestLineCount, lineCount, status);
  // If no port has lines, `kind` is still empty, the comparison is false and the count is 0.
  node->hasSerialLines = kind == tPortKind::kSerial;
  node->largestLineCount = lineCount;
}

// A clock writes parallel lines through the chassis's own ports, so they move there; other lines stay in their slots. Those that an earlier
// compile moved go back first, unless the chassis's memory holds their samples. The walk begins with the chassis's ports and meets the slots
// that it fills on its way: from there the lines go to the chassis again if they still belong there.
void tTessikChassisCDIODeviceExpert::remapLines(tStatus2& status) {
  const bool goToChassis = isClockedOutput() && !node->hasSerialLines;
  const bool goBack = areLinesOnChassisPorts && ports->primingValue == 0;
  // An input that was never moved, for example, needs neither way and leaves the tree as it is.
  if (status.isFatal() || !(goToChassis || goBack)) return;

  for (const auto& [number, port] : lineTree->getSubdevices()) {
    const bool isOfSlot = number >= getChassis().firstModulePort;
    // The chassis's ports have the lower numbers and come first. Once the walk reaches the slots,
    // lines that only go back are done.
    if (isOfSlot && !goToChassis) break;
    if (!isOfSlot && (!goBack || device->getLane(number).kind == tPortKind::kParallel)) continue;
    for (u32 lines = port->getLineMask(); lines != 0 && !status.isFatal(); lines &= lines - 1) {
      const tLinePlace from{number, static_cast<u32>(std::countr_zero(lines))};
      moveLine(from, isOfSlot ? placeOnChassisPort(*device, from, status) : placeOnSlotPort(*device, from, status), status);
    }
  }

  // Also after an error: the next compile must find the lines where they are.
  areLinesOnChassisPorts = std::ranges::any_of(
      lineTree->getSubdevices(), [&](const auto& port) { return port.first < 2u * getChassis().segmentCount && !port.second->getLines().empty(); });
  // Emptied ports are dropped only now, because the walk above is still going through them while
  // lines move.
  removeUnusedSubdevices(status);
}

void tTessikChassisCDIODeviceExpert::moveLine(tLinePlace from, tLinePlace to, tStatus2& status) {
  nKVJWX100::tLineNode* oldNode = lineTree->find(from.port, from.line);
  nKVJWX100::tLineNode* newNode = lineTree->findOrInsert(to.port, to.line, status);
  // If both places are the same node there is nothing to move, and the removals below must not
  // touch a node in use.
  if (!oldNode || !newNode || oldNode == newNode) return;
  for (nKVJWX100::tDigChannelExpert* channel : channels)
    if (auto* own = objectCast<tTessikChassisDIOChannelExpert>(channel, status)) own->remapLine(*oldNode, *newNode, status);
  // The old node may go only after the channels, which are given both nodes by reference, have
  // changed over.
  lineTree->removeLine(oldNode);
  lineTree->removeLine(newNode);  // stays, unless an error kept every channel from moving
}

void tTessikChassisCDIODeviceExpert::_prepareImmedDigSettingsBuilder(tStatus2&) {
  ports->isOnDemand = node->accessMode == tAccessMode::kOnDemand;
  // A task may have no timed builder. If it has one, it gets the segment that analysis chose.
  if (timedBuilder) timedBuilder->segmentIndex = segment;
}

void tTessikChassisCDIODeviceExpert::_computeStreamByteOffsets(tStatus2& status) {
  // Offsets are laid out by segment only if there are several and the samples travel in a stream;
  // polled transfers skip this.
  if (!status.isFatal() && getChassis().segmentCount != 1 && node->transfers[getDirection()].mechanism.value != kPolled)
    layOutSegments(*device, *lineTree, *node);
}

// Each learns the primitive that takes its requests, and how many modules stand before it in a sample.
void tTessikChassisCDIODeviceExpert::tellSerialModules(tStatus2& status) {
  const tVector<u32> primitiveIDs = ports->collectSerialPrimitiveIDs(status);
  for (tBRXCartridgeDIODeviceExpert* module : getModules(status)) {
    const u32 index = module->getSlotNumber(status);
    if (index >= primitiveIDs.size()) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return;
    // kAllOnes marks a slot that has no primitive for such requests, and its module is told
    // nothing.
    if (primitiveIDs[index] == kAllOnes) continue;
    // Counts the occupied slots below this one. For slot 3 and mask 1011 in binary, the lower bits
    // leave 0011, so two modules stand before it. The mask is that of the last analysis.
    const auto modulesBefore = static_cast<u32>(std::popcount(device->moduleSlotMask & (bitOf(index) - 1)));
    offerValue(static_cast<iDeviceExpert&>(*module), kLineRequestID, primitiveIDs[index], status);
    offerValue(static_cast<iDeviceExpert&>(*module), kSerialLineParameter, modulesBefore, status);
  }
}

void tTessikChassisCDIODeviceExpert::compilePriming(tStatus2& status) {
  // Stays null for an output without a clock, and `adaptorID` is then kAllOnes.
  const auto* stream = isClockedOutput() ? objectCast<tTessikChassisCDIOOutputStreamSettingsBuilder>(timedBuilder, status) : nullptr;
  priming.compile({.isClocked = isClockedOutput(),
                   .hasSerialLines = node->hasSerialLines,
                   .usesOnboardMemory = ports->primingValue != 0,
                   .timingID = outputTiming.getPrimitiveID(),
                   .adaptorID = stream ? stream->getFirstAdaptorID() : kAllOnes,
                   .lanes = ports->collectLaneEntries(status)},
                  status);
}

// Control operations

void tTessikChassisCDIODeviceExpert::addPrimingOperations(tControlOperationAdder& adder, tStatus2& status) {
  // Serial modules fed through adaptors are primed at this point of the start. Parallel lanes are
  // primed at commit, by the sub-expert's own addControlOperations().
  if (isClockedOutput() && node->isSerialThroughAdaptors()) priming.addSerialPriming(adder, status);
}

void tTessikChassisCDIODeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  // Exactly one of the two calls for the sync watch runs. On the way up it follows the base
  // class's operations, on the way down it precedes them, so the watch comes up last and goes down
  // first.
  if (isWayDown(code)) syncWatch.addControlOperations(code, adder, status);
  tQRT5CDIODeviceExpert::addControlOperations(code, adder, status);
  if (!isWayDown(code)) syncWatch.addControlOperations(code, adder, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tTessikChassisCDIODeviceExpert);
