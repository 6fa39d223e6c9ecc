/*
 * Manages what a task needs on one analog output module: channels, calibration constants,
 * converter settings, scan list, FIFO, processor program and timing expert. setUp links these
 * parts by their primitive IDs, and makeOutput then adds channels that share one calibration
 * retriever. Analysis validates the channels and passes their code format to the parents; compile
 * then turns the settings into registrations, and addControlOperations puts these in order for
 * each control step. The timing mode decides which parts take part, and isHardwareTimed carries
 * that decision from compile to the later steps. A module without channels has its registrations
 * taken back.
 */
#include "tBRXCartridgeAODeviceExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "controlOperations.h"
#include "outputModes.h"
#include "tBRXCartridgeAO_DSATimingExpert.h"
#include "tAOCalibrationDataRetrievers.h"
#include "tControlTarget.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAODeviceExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
// Raised by checkIsFree when a second channel asks for an output that the task already uses.
constexpr i32 kErrorPhysicalChannelUsedTwice = -200371;

// The converters answer each of these requests with a bit for each channel.
constexpr tCodeRow<u32> kStatusRequests[] = {{kOutputStatus10730.channels, 259},
                                             {kOutputStatus10732.channels, 260},
                                             {kOutputStatus10728.channels, 261},
                                             {kOutputStatus12475.channels, 262}};
}

void tBRXCartridgeAODeviceExpert::setUp(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  // Later steps use the processor and calibration entries without testing them, so a product that
  // lacks one is turned away here.
  if (!product.analogOutput || !product.processor || !product.calibration) return void(status.setCode(kErrorProductNotInTable, "kvovru"));
  const tOutputRecord& record = getRecord();
  timing.select(
      record.timingExpert, [&](tBRXCartridgeAOTimingExpert& expert, tStatus2& own) { expert.initialize(task, identity, *terminals, channels, own); },
      status);

  converters.initialize(task, identity.device, {record.converterSupervisor}, status);
  scanList.initialize(task, identity.device, {record.scanListSupervisor, kOutputScanListKind}, status);
  program.initialize(task, identity, nullptr, status);
  program.addFIFO(status);
  program.addMisc(status);
  program.addBus(u"", status);
  program.bus.getSettings().options = 0;  // they are for inputs
  program.processor.getSettings().isWatchdogManaged = identity.carrier->chassis->watchdog != nullptr;
  // The converters and the scan list refer to the program's parts by ID, so these parts are added
  // to the program first.
  converters.getSettings().module = {program.misc.getPrimitiveID(), program.processor.getPrimitiveID(), program.bus.getPrimitiveID()};
  scanList.getSettings().busID = program.bus.getPrimitiveID();

  attributes.initialize(task, kBRXCartridgeAODeviceExpertAttributeHash, status);
  for (tChannelNames& list : statusLists) attributes.addAttribute(list, status);
  applyDefaults(product, &tAttributeDefaults::deviceAO, attributes, status);
  // From here on a read of one of these lists is answered by retrieve.
  for (tChannelNames& list : statusLists) list.setRetrievalStrategy(this);
}

tObject* tBRXCartridgeAODeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (wanted == nKVVUX100::classOf<iControlProviderExpert>()) return this;
  return wanted == nKVVUX100::classOf<iTimingExpert>() ? timing.get() : nullptr;
}

// A list is handed out only if the product can report channel status at all; one of the four needs
// a flag of its own as well.
iAttribute* tBRXCartridgeAODeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  iAttribute* list = attributes.getAttributePtr(id, status);
  return list && getRecord().hasChannelStatus && (id != kOutputStatus12475.channels || getRecord().hasStatus12475) ? list : nullptr;
}

// Reads one status word from the converters and turns its bits into channel names. A mask of 0b101
// yields the channels with index 0 and 2, in the order in which they were made, and bits of
// outputs that the task does not use are passed over. Without channels the converters are not
// asked, and the list becomes empty.
void tBRXCartridgeAODeviceExpert::retrieve(iAttribute& attribute, tStatus2& status) {
  const auto request = static_cast<u32>(codeOf(kStatusRequests, attribute.getID(), kStatusUnexpected, status));
  const u32 mask = hasChannels() ? tControlTarget(task, converters.getPrimitiveID()).ask<u32>(request, std::tuple(), status) : 0;
  tVector<tCIWString> names;
  for (const auto& channel : channels.getAll())
    if (mask >> channel->getIndex() % 32 & 1) names.push_back(channel->name);
  names.checkAllocation(status);
  if (auto* list = nKVVIQ200::castToAttribute<tVector<tCIWString>>(&attribute, status)) list->setCoercedValue(names, status);
}

// Compares the index on the module, not the name, so two differently named channels on the same
// output are still caught.
void tBRXCartridgeAODeviceExpert::checkIsFree(const tCIWString& name, const tChannelRecord& output, tStatus2& status) const {
  if (std::ranges::none_of(channels.getAll(), [&](const auto& channel) { return channel->getIndex() == output.positiveInput; })) return;
  tError(kErrorPhysicalChannelUsedTwice)
      .value(std::u16string_view(output.name), kUsagePhysicalChannel)
      .value(name, kUsageNamedChannel)
      .value(identity.device, kUsageDevice)
      .raise(status);
}

// The channel keeps pointers to the identity, the terminals and the retriever, so these must
// outlive it. The list takes ownership of the channel; the caller gets a plain pointer to it.
iChannelExpert* tBRXCartridgeAODeviceExpert::makeOutput(const tCIWString& name, const tCIWString& physicalName, u32 index,
                                                        iChannelExpert* parentChannel, tStatus2& status) {
  const auto load = [&](iCalibrationDataRetriever& constants, tStatus2& own) {
    constants.initialize(storageObject, identity.product, own);
    constants.loadCalibrationData(own);
  };
  const tNString className = identity.product->calibration->retriever;
  className.checkAllocation(status);
  const tBRXCartridgeAOChannelExpert::tSetUp setUp{
      task, parentChannel, {&identity, terminals.get(), index}, retriever.select(className, load, status), converters.getPrimitiveID()};
  std::unique_ptr<tBRXCartridgeAOChannelExpert> channel(newObject<tBRXCartridgeAOChannelExpert>(status, name, physicalName, setUp, status));
  return channels.add(std::move(channel), name, status);
}

void tBRXCartridgeAODeviceExpert::analyzeChannels(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  for (const auto& channel : channels.getAll()) channel->validateOutputConfiguration(status);
  // Slots are numbered from 1 for the user: slotIndex 0 is reported as 1.
  for (const auto& channel : channels.getAll())
    if (auto* slot = needAttribute<iChannelExpert>(*channel, kSlotNumber, status)) pushValue(*slot, identity.slotIndex + 1, status);
}

// Gives the records of the converters.
tVector<nKVOVR100::tAODACChannelRecord> tBRXCartridgeAODeviceExpert::compileChannels(tStatus2& status) {
  const i32 syncRole = readValue<iTimingExpert>(*timing.get(), kSyncRole, status);
  tVector<nKVOVR100::tAODACChannelRecord> records;
  // Needs validated channels, since both calls read the ranges chosen there. The records keep the
  // order of the channel list, as do the scan list's addresses.
  for (const auto& channel : channels.getAll()) {
    records.push_back(channel->compileDACChannelRecord(syncRole, status));
    channel->compileOutputScaling(status);
  }
  records.checkAllocation(status);
  return records;
}

void tBRXCartridgeAODeviceExpert::analyzeTiming(tStatus2& status) {
  if (status.isFatal() || !hasChannels()) return;
  const tNamingScope errorsNameTheDevice(identity.device, status);
  timing.get()->resolveSampleTiming(status);
  // Called for the raw format that each channel pushes to its parent; the records are dropped, and
  // compile makes them anew.
  compileChannels(status);  // the chassis compiles first, and needs the format of the codes
  for (iDeviceExpert* child : children) child->analyzeTiming(status);
}

void tBRXCartridgeAODeviceExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheDevice(identity.device, status);
  if (!hasChannels()) return withdraw(status);

  // Read from the first channel for the whole module; the test above makes sure that there is one.
  const i32 timingMode = readValue<iChannelExpert>(*channels.getAll().front(), kOutputTimingMode, status);
  converters.getSettings().channels = compileChannels(status);
  converters.getSettings().checkStatus(status);
  converters.commit(status, kUpdateFlagSet);
  if (timingMode != kSoftwareTimed && timingMode != kClocked && timingMode != kClockedOnDemand) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;

  // Must be set before the calls below, as compileProgram and compileDataPath read the member, and
  // addControlOperations does so later.
  isHardwareTimed = timingMode != kSoftwareTimed;
  compileProgram(timingMode, status);
  compileDataPath(timingMode, status);
  if (getRecord().deltaSigma) describeDeltaSigmaChannels(status);
  using enum tBRXCartridgeAOTimingExpert::tClockSource;
  // kClockedOnDemand counts as hardware timed too, so it also gets the sample clock.
  timing.get()->compile(isHardwareTimed ? kSampleClock : kSoftware, status);
}

void tBRXCartridgeAODeviceExpert::compileProgram(i32 timingMode, tStatus2& status) {
  const tProcessorRecord& processor = *identity.product->processor;
  program.misc.getSettings().mode = timingMode == kClocked ? nKVOVR100::kClockedOutputMode : 0;
  setOutputMiscWords(*identity.product, program.misc.getSettings(), status);
  // The on-demand firmware is used only for software timing, and only if the product names one;
  // all other cases get the regular firmware.
  program.setFirmware(!isHardwareTimed && processor.onDemandFirmware ? processor.onDemandFirmware : processor.firmware, status);
  program.commit(status, kUpdateFlagSet);
}

// Whatever a clock puts out follows a scan list; only a stream of samples passes the FIFO.
void tBRXCartridgeAODeviceExpert::compileDataPath(i32 timingMode, tStatus2& status) {
  // kSoftwareTimed uses neither scan list nor FIFO, kClockedOnDemand only the scan list, kClocked
  // both. The uncommit calls matter when a task is compiled again in another mode, as they take
  // back what the earlier one registered.
  if (isHardwareTimed) {
    tVector<u32> addresses;
    for (const auto& channel : channels.getAll()) addresses.push_back(nKVOVR100::outputChannelAddress(identity.slotIndex, channel->getIndex()));
    addresses.checkAllocation(status);
    scanList.getSettings().addresses = std::move(addresses);
    scanList.commit(status, kUpdateFlagSet);
  } else {
    scanList.uncommit(status);
  }

  if (timingMode != kClocked) return program.fifo.uncommit(status);
  auto& fifo = program.fifo.getSettings();
  fifo.isOutput = 1;
  fifo.transferKind = nKVOVR100::kNarrowTransfer;
  // One sample per channel: 4 channels of 16 bits make 16 / 8 * 4 = 8 bytes. setSampleWidthBits
  // must have been called by now, because the width starts at 0.
  fifo.bytesPerScan = static_cast<u16>(sampleWidth / 8 * channels.getAll().size());
  fifo.sampleWidth = static_cast<u8>(sampleWidth);
  program.fifo.commit(status, kUpdateFlagSet);
}

void tBRXCartridgeAODeviceExpert::describeDeltaSigmaChannels(tStatus2& status) {
  auto* deltaSigma = objectCast<tBRXCartridgeAO_DSATimingExpert>(timing.get(), status);
  auto* constants = objectCast<tBaseTVR_AO_DSACalibrationDataRetriever>(retriever.get(), status);
  // Both casts report a wrong class in the status, so this return comes before either pointer is
  // used.
  if (status.isFatal()) return;
  tVector<i32> words;
  constants->readCalibrationCoefficients(words, status);
  deltaSigma->describeChannels(std::move(words), program.misc.getPrimitiveID(), status);
}

// Of a module that has lost its last channel.
void tBRXCartridgeAODeviceExpert::withdraw(tStatus2& status) {
  timing.get()->release(status);
  // Covers the parts of every timing mode, so it need not know which mode was compiled last.
  for (tPrimitiveRegistration* part : std::initializer_list<tPrimitiveRegistration*>{&scanList, &converters, &program.fifo, &program.misc,
                                                                                     &program.processor, &program.bus, &program.batch})
    part->uncommit(status);
}

// Commit adds the converters first and the timing last; uncommit takes the timing away first and
// the converters last, so that no route outlives what it serves. kControlStart prepares the FIFO
// before the start, and any other code counts as a stop and is handled after it.
void tBRXCartridgeAODeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (status.isFatal() || !hasChannels()) return;
  tControlList list(adder, status);
  const auto addProgram = [&] {
    // With a hardware clock the program's operations are enclosed in a batch; software timing adds
    // them bare.
    if (isHardwareTimed) list.add(program.batch, kControlBatchBegin);
    list.addNested(code, program.misc, program.bus, program.processor);
    if (isHardwareTimed) list.add(program.batch, kControlBatchEnd);
  };
  if (code == kControlCommit) {
    list.add(converters, code).add(program.fifo, code).add(scanList, code);
    addProgram();
    list.add(timing.get(), code);
  } else if (code == kControlUncommit) {
    list.add(timing.get(), code);
    addProgram();
    list.add(converters, code);
  } else {
    list.add(program.fifo, code == kControlStart ? kControlPreStart : kControlPostStop);
  }
}
}
