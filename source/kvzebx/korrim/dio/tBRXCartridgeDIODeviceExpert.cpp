/*
 * Serves the digital lines of one module in a task: it makes their channels, answers for the
 * module's attributes and loads the processor with the program that suits the timing. The
 * product's record comes first, then the parent, which brings the clocking and either a parallel
 * or a serial sub-expert; channels can be made only after that. At a compile the channels gather
 * their line masks, and from these and the timing type the clocking, firmware, sub-expert and
 * filters are brought up to date. The two status attributes are fetched through the retrieval
 * strategy, not stored by a compile.
 */
#include "tBRXCartridgeDIODeviceExpert.h"

#include "attributeAccess.h"
#include "digitalErrors.h"
#include "runtimeNames.h"
#include "tBRXCartridgePhysicalChannelMapper.h"
#include "tControlTarget.h"
#include "tDefault.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorLineReserved = -200014;
enum tLineRequest : u32 { kFlaggedLines = 420, kStatusWord = 421 };
// These eight keys match the eight attributes tied together in setUp, in the same order; keep both
// lists and the size in step.
constexpr tAttributeHash<8> kKeys({kOutputStatus10728.channels, kModuleStatus, kSlotNumber, kSerialLineParameter, kLineRequestID, kFIFOSettingsID,
                                   kModuleFilterCount, kLineFilterCounts});
}

void tBRXCartridgeDIODeviceExpert::setUp(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  // Later code reads the digital record, its first port and the processor record without testing
  // them, so a product that lacks one has to stop here.
  if (!product.digital || product.digital->ports.empty() || !product.processor) status.setCode(kErrorProductNotInTable, "kvovru");
  if (status.isFatal()) return;
  setUpProcessor(status);
  if (status.isFatal()) return;
  filters.initialize(task, identity, status);

  attributes.initialize(task, kKeys, status);
  attributes.add(
      std::tie(flaggedChannels, moduleStatus, slotNumber, serialIndex, lineRequestID, fifoID, filters.moduleFilterCount, filters.lineCounts), status);
  applyDefaults(product, &tAttributeDefaults::deviceDIO, *this, status);
  slotNumber.setCoercedValue(identity.slotIndex, status);
  serialIndex.setAllValues(0, status);
  fifoID.setAllValues(kAllOnes, status);
  flaggedChannels.setRetrievalStrategy(this);
  moduleStatus.setRetrievalStrategy(this);
}

// The program depends on the timing. The bus stays as it was made, unless the module is a serial one.
void tBRXCartridgeDIODeviceExpert::setUpProcessor(tStatus2& status) {
  processor.initialize(task, identity, nullptr, status);
  processor.addFIFO(status);
  processor.addMisc(status);
  if (status.isFatal()) return;
  // A watchdog in the chassis is enough for this flag, whereas the parallel sub-expert's
  // hasWatchdog also depends on the module's first port.
  processor.processor.getSettings().isWatchdogManaged = identity.carrier->chassis->watchdog != nullptr;

  processor.bus.initialize(task, identity.parent, {identity.product->processor->serialBus, kBusKind, static_cast<i32>(identity.slotIndex)}, status);
  nKVOVR100::tBRXCartridgeSPISettings& bus = processor.bus.getSettings();
  bus.batchID = processor.batch.getPrimitiveID();
  bus.userCode = static_cast<i32>(task->getDescriptionCode());
  bus.user = task->getDescription();
  bus.user.checkAllocation(status);
}

// A null parent, or one without the list of operations, ends before anything is built and before
// the base class hears of it.
void tBRXCartridgeDIODeviceExpert::setParentExpert(iDeviceExpert* newParent, tStatus2& status) {
  if (status.isFatal()) return;
  auto* operations = newParent ? queryInterface<nKVJWX100::iDigControlProviderExpert>(*newParent, status) : nullptr;
  if (!operations) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  // The parts have to exist first, because the clocking and the sub-expert are constructed from
  // them. Just one of serial and parallel is filled, and the rest of the class tests which one it
  // is.
  parts.emplace(tLineModule{*task, identity, *terminals, processor, *operations});
  clocking.emplace(*parts, fifoID, status);
  if (parts->isSerial())
    serial.emplace(*parts, status);
  else
    parallel.emplace(*parts, status);
  tDeviceExpert::setParentExpert(newParent, status);
}

// Channels

iChannelExpert* tBRXCartridgeDIODeviceExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                                            tStatus2& status) {
  if (!parent) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return nullptr;
  // The base class comes back through makeChannel, whose parameters lack the chassis's names of
  // the lines, so this member carries them over. It must be cleared afterwards, since
  // disableChannel takes it as a sign that a channel is being made.
  placeAtParent = &place.getParentPhysicalChannelConfigurationItr().getPhysicalChannelConfigurationRef();
  iChannelExpert* channel = tDeviceExpert::createChannel(name, place, status);
  placeAtParent = nullptr;
  if (status == kErrorLineReserved) nameReservedLineAsModuleDoes(status);
  return channel;
}

iChannelExpert* tBRXCartridgeDIODeviceExpert::makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                          iChannelExpert* parentChannel, tStatus2& status) {
  using tChannel = tBRXCartridgeDIOChannelExpert;
  std::unique_ptr<tChannel> channel(nKVVUX100::newInstanceAs<tChannel>(nKVVUX100::classOf<tChannel>(), status));
  if (!channel) return nullptr;
  // The channel keeps a pointer to the parallel sub-expert. That stays valid because channels is
  // declared after parallel and so is destroyed before it.
  channel->initialize(name, task, parentChannel,
                      {&identity, parallel ? &*parallel : nullptr, processor.bus.getPrimitiveID(), filters.hasLineFilter()},
                      place.getPhysicalChannelNameVtrRef(), placeAtParent->getPhysicalChannelNameVtrRef(), status);
  // Routes a change of the width to commit below, which can tell a reserved module about it.
  channel->filterWidth.setCommittalStrategy(this);
  return channels.add(std::move(channel), name, status);
}

// The chassis's channel of that name may serve another module.
void tBRXCartridgeDIODeviceExpert::disableChannel(const tCIWString& name, tStatus2& status) {
  // A new channel enters the list only at the end of makeChannel, so until then placeAtParent has
  // to let the call through.
  if (placeAtParent || channels.find(name)) tDeviceExpert::disableChannel(name, status);
}

// The user doesn't know the chassis's names of a module's lines.
void tBRXCartridgeDIODeviceExpert::nameReservedLineAsModuleDoes(tStatus2& status) const {
  using tName = nKVJOXT100::tIntrinsicTypeReportable<tWString>;
  nKVJOXT100::tStatus2Description* description = status.getDescription();
  tStatus2 own;  // the error matters more than its wording
  u32 index = 0, slotIndex = 0;
  // Only the first reported name is translated. Whenever a step here fails, the error keeps the
  // chassis's wording.
  if (!description || !description->findMatchingUsageType(kUsagePhysicalChannel, index, own)) return;
  const auto* chassisName = objectCast<const tName>(description->getReportItem(index));
  if (!chassisName || chassisName->getValues().empty()) return;
  tCIWString moduleName;
  tBRXCartridgePhysicalChannelMapper::getPortLineName(*identity.carrier, chassisName->getValues().front(), moduleName, slotIndex, own);
  if (!own.isFatal()) description->replaceReportItemAtIndex(index, kUsagePhysicalChannel, tName(moduleName, own), own);
}

// Verification

iTimingExpert* tBRXCartridgeDIODeviceExpert::needTiming(tStatus2& status) const {
  return objectCast<iTimingExpert>(parent->queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), status), status);
}

void tBRXCartridgeDIODeviceExpert::analyzeChannels(tStatus2& status) {
  if (status.isFatal() || !hasChannels()) return;
  const tNamingScope errorsNameTheDevice(identity.device, status);
  iTimingExpert* timing = needTiming(status);
  // The pointer is null if either the timing expert or its attribute is missing, and then the
  // filters are not analyzed.
  if (tAttribute<i32>* timingType = timing ? needAttribute(*timing, kSampleTimingType, status) : nullptr)
    filters.analyze(channels.getAll(), *timingType, status);
}

void tBRXCartridgeDIODeviceExpert::analyzeTiming(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  for (iDeviceExpert* child : children) child->analyzeTiming(status);
}

void tBRXCartridgeDIODeviceExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheDevice(identity.device, status);
  // Empty masks make the parallel sub-expert withdraw its settings; a serial module without
  // channels is left as it is.
  if (!hasChannels()) return parallel ? parallel->compile({}, status) : void();
  iTimingExpert* timing = needTiming(status);
  const i32 timingType = timing ? readValue(*timing, kSampleTimingType, status) : 0;
  if (timingType == kChangeDetection && serial) status.setCode(kErrorLineCannotDetectChanges, "kvovru");
  if (status.isFatal()) return;

  // A parallel module has no bit count: its channels get 0, and the clocking gets 8 instead.
  tAttribute<u32>* serialBitCount = serial ? attributeOf(*parent, kLargestLineCount, status) : nullptr;
  const tBRXCartridgeDIOChannelExpert::tSerialPlace serialPlace{serialBitCount ? serialBitCount->getValue(status) : 0, serialIndex.getValue(status)};
  tLineMasks masks;
  // The channels add to the same masks, so all of them must have been asked before the parallel
  // sub-expert compiles.
  for (const auto& channel : channels.getAll()) channel->collectLineMasks(masks, timingType == kOnDemand, serialPlace, status);

  constexpr u32 kUntoldBitCount = 8;
  const bool isHardwareTimed = timingType == kSampleClock || timingType == kChangeDetection;
  if (isHardwareTimed) clocking->compile(channels.getAll(), *timing, serialBitCount ? serialPlace.bitCount : kUntoldBitCount, status);
  const tProcessorRecord& programs = *identity.product->processor;
  auto& loaded = processor.processor.getSettings();
  // Only three fields are reset, from default settings, so that others such as isWatchdogManaged
  // survive. This must come before setFirmware, or it would wipe out the program just loaded.
  const nKVOVR100::tBRXCartridgeProcessorSettings none;
  loaded.program = none.program;  // a module without a program for use on demand must not keep the clocked one
  loaded.jumpInstruction = none.jumpInstruction;
  loaded.jumpAddress = none.jumpAddress;
  processor.setFirmware(isHardwareTimed ? programs.firmware : programs.onDemandFirmware, status);
  if (parallel) parallel->compile(masks, status);
  // The early return above ensures that there is a first channel; its direction is passed on for
  // the whole module.
  if (serial) serial->compile(isHardwareTimed, channels.getAll().front()->isOutput(), status);
  // The serial sub-expert writes into the processor's bus and misc settings, so this commit has to
  // follow it.
  processor.commit(status, kUpdateFlagClear);
  filters.compile(*parts, status);
}

// Attributes

tObject* tBRXCartridgeDIODeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool isOffered = isOneOf<iDeviceExpert, iDeviceExpertAccessor>(wanted);
  return isOffered && !status.isFatal() ? this : nullptr;
}

iAttribute* tBRXCartridgeDIODeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  constexpr u32 kFlagsChannels = 1;
  iAttribute* attribute = getAttributePtr(id, status);
  // Two attributes that getAttributePtr finds are hidden here from modules that can't serve them:
  // the status word without filters per line, and the flagged channels unless the filter record is
  // of kind 1.
  if (attribute == &moduleStatus && !filters.hasFiltersPerLine()) return nullptr;
  if (attribute != &flaggedChannels) return attribute;
  const tLineFilterRecord* filter = identity.product->digital->filter;
  return filter && filter->kind == kFlagsChannels ? attribute : nullptr;
}

// A reserved module hears of the width at once. The host verifies the task before it is reserved again, which brings it into the settings.
bool tBRXCartridgeDIODeviceExpert::commit(iAttribute& attribute, tStatus2& status) {
  if (attribute.getID() != kModuleLineFilterWidth || !filters.hasFiltersPerLine()) return false;
  // The result is true where the module has not been told, either because the task can't perform
  // control operations now or because sending failed.
  if (!task->canPerformControlOperations(status)) return true;
  filters.sendLineCounts(channels.getAll(), lineRequestID.getValue(status), status);
  return status.isFatal();
}

u32 tBRXCartridgeDIODeviceExpert::ask(u32 request, tStatus2& status) {
  return tControlTarget(task, lineRequestID.getValue(status)).ask<u32>(request, std::tuple(), status);
}

void tBRXCartridgeDIODeviceExpert::retrieve(iAttribute& attribute, tStatus2& status) {
  if (&attribute == &flaggedChannels) retrieveFlaggedChannels(status);
  if (&attribute == &moduleStatus) moduleStatus.setCoercedValue(hasChannels() ? ask(kStatusWord, status) : 0, status);
}

void tBRXCartridgeDIODeviceExpert::retrieveFlaggedChannels(tStatus2& status) {
  const u32 flaggedLines = hasChannels() ? ask(kFlaggedLines, status) : 0;
  tVector<tCIWString> names;
  for (const auto& channel : channels.getAll())
    if (std::ranges::any_of(channel->getLines(), [&](const auto& line) { return (line->getBit() & flaggedLines) != 0; }))
      names.push_back(channel->name);
  names.checkAllocation(status);
  flaggedChannels.setCoercedValue(names, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeDIODeviceExpert);
