/*
 * Builds the parts of a module's analog input and, at each verify, turns channels and timing into
 * committed settings. setUp must succeed first, since it makes the calibration data, the digitizer
 * and the timing expert that other methods use without a check. The digitizer owns the channels,
 * and the timing expert is told whenever one is made or removed. compile then commits the
 * digitizer and the timing, builds the channels' expressions and finishes with the device and FIFO
 * settings.
 */
#include "tBRXCartridgeAIDeviceExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "lookups.h"
#include "tBRXCartridgeAIDigitizerSubExpert.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAIDeviceExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
constexpr char kRetrieverWithoutData[] = "nKVOVX100::tDummyAICalibrationDataRetriever";
constexpr u32 kFamilyKnownToProgram = 9;

// Lists the exceptions among the ids in the attribute table. An id without a case is offered,
// while kInputStatus10904 is withheld from every product.
bool offersAttribute(const tProductDescriptor& product, u32 id) {
  const i32 model = product.analogInput->model;
  switch (id) {
    case kInputStatus10904.channels:
      return false;
    case kInputStatus10726.channels:
    case kInputStatus12544.channels:
      return model == kP4450Model;
    case kInputStatus10761.channels:
      return model == kModelWithStatus10761 || model == kModelLimitedByAlternativeRate;
    case kInputStatus10902.channels:
      return model == kP4420Model;
    case kInputStatus12568.channels:
      return product.timebases->hasReferenceClock;
    default:
      return true;
  }
}

// Later code dereferences these records without a test, so a product that lacks one has to be
// turned away in setUp.
bool hasInputRecords(const tProductDescriptor& module) {
  const tInputRecord* input = module.analogInput;
  return input && input->converter && input->frontEnd && input->timing && module.timebases && module.processor;
}
}

tBRXCartridgeAIDeviceExpert::tBRXCartridgeAIDeviceExpert() = default;

tBRXCartridgeAIDeviceExpert::~tBRXCartridgeAIDeviceExpert() {
  // The digitizer is null if setUp stopped before making it.
  if (digitizer) digitizer->getChannels().clear();  // while all else stands: the host comes back for a hidden channel that loses its last user
}

void tBRXCartridgeAIDeviceExpert::setUp(tStatus2& status) {
  if (!hasInputRecords(*identity.product)) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  // Comes before the digitizer, which is handed a pointer to the retriever made here.
  openCalibrationData(status);
  attributes.initialize(task, kBRXCartridgeAIDeviceExpertAttributeHash, status);
  digitizer.reset(newObject<tBRXCartridgeAIDigitizerSubExpert>(status, *task, identity, calibrationData.get(), attributes, status));
  // The product's record names the timing expert, and select runs this on the one it makes. The
  // expert works on the digitizer's own list of channels, so the digitizer must exist by then.
  const auto start = [&](tBRXCartridgeAITimingExpert& expert, tStatus2& own) {
    expert.initialize(task, identity, digitizer->getChannels(), *terminals, own);
  };
  timing.select(identity.product->analogInput->timingExpert, start, status);
  setUpSettings(status);
  if (status.isFatal()) return;

  // These IDs can be read only after setUpSettings has initialized the program and added its
  // parts. Digitizer and timing expert get the same set.
  const nKVOVR100::tModulePrimitivesRecord ids{program.misc.getPrimitiveID(), program.processor.getPrimitiveID(), program.bus.getPrimitiveID()};
  digitizer->setModuleSettingIDs(ids);
  timing.get()->setModuleSettingIDs(ids, status);
  applyDefaults(*identity.product, &tAttributeDefaults::deviceAI, attributes, status);
}

void tBRXCartridgeAIDeviceExpert::openCalibrationData(tStatus2& status) {
  const tCalibrationRecord* record = identity.product->calibration;
  const auto load = [&](iCalibrationDataRetriever& retriever, tStatus2& own) {
    retriever.initialize(storageObject, identity.product, own);
    retriever.loadCalibrationData(own);
  };
  // A product with no calibration record, or with an empty retriever name, gets the retriever
  // without data, so the digitizer has an object to work with in either case.
  calibrationData.select(record && *record->retriever ? record->retriever : kRetrieverWithoutData, load, status);
}

void tBRXCartridgeAIDeviceExpert::setUpSettings(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  subsystem.initialize(task, identity.device, {product.analogInput->subsystemSupervisor, kAISubsystemKind}, status);
  subsystem.getSettings().inputSubsystem = tGeneralIdentifier(identity.device, kInputSubsystemKind, 0, status);

  program.initialize(task, identity, nullptr, status);
  if (status.isFatal()) return;
  // The watchdog belongs to the chassis, so the setting follows the carrier and not the module's
  // own product.
  program.processor.getSettings().isWatchdogManaged = identity.carrier->chassis->watchdog != nullptr;
  program.addFIFO(status);
  program.addMisc(status);
  // A module uses one of the two buses. commitDeviceSettings later asks the program which one is
  // active and commits only that.
  if (product.processor->highSpeedBus)
    program.addHighSpeedBus(status);
  else
    program.addBus(u"", status);
  program.highSpeedBus.getSettings().hasNoOversampling = !product.analogInput->timing->oversampling;

  // The two tests cover a product without LED data and one whose data lists no channels.
  if (!product.channelLEDs || product.channelLEDs->channelCount == 0) return;
  channelLEDs.initialize(task, identity.device, {product.processor->channelLED, kLEDKind}, status);
  channelLEDs.getSettings().processorID = program.processor.getPrimitiveID();
}

void tBRXCartridgeAIDeviceExpert::setParentExpert(iDeviceExpert* newParent, tStatus2& status) {
  tDeviceExpert::setParentExpert(newParent, status);
  if (status.isFatal()) return;
  // Without a new parent a null goes on to the timing expert, which so loses its former parent
  // too.
  tObject* parentTiming = newParent ? newParent->queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), status) : nullptr;
  timing.get()->setParentTimingExpert(objectCast<iTimingExpert>(parentTiming, status));
}

tObject* tBRXCartridgeAIDeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  using nKVVUX100::classOf;
  if (status.isFatal()) return nullptr;
  // The timing expert is an object of its own, so this interface is answered with it and not with
  // the device. An unknown interface gives null.
  if (wanted == classOf<iTimingExpert>()) return timing.get();
  const bool isOwn = isOneOf<nKVVIQ200::iControlProviderExpert, iCapsProvider, iBRXSlowAIDeviceProxy>(wanted);
  return isOwn ? this : nullptr;
}

iAttribute* tBRXCartridgeAIDeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  iAttribute* attribute = attributes.getAttributePtr(id, status);
  return attribute && offersAttribute(*identity.product, id) ? attribute : nullptr;
}

iChannelExpert* tBRXCartridgeAIDeviceExpert::makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                         iChannelExpert* parentChannel, tStatus2& status) {
  iChannelExpert* channel = digitizer->createChannel(name, place, parentChannel, status);
  // The timing depends on the number of channels, so it is told at once, as it is after a removal.
  timing.get()->updateChannelCount(status);
  return channel;
}

void tBRXCartridgeAIDeviceExpert::removeChannel(const tCIWString& name, tStatus2& status) {
  digitizer->getChannels().remove(name);
  timing.get()->updateChannelCount(status);
}

u32 tBRXCartridgeAIDeviceExpert::getChannelCount() const { return digitizer->getChannels().getCount(); }

void tBRXCartridgeAIDeviceExpert::setConvertsForEachSample(bool converts, tStatus2& status) {
  if (!status.isFatal()) digitizer->setConvertsForEachSample(converts);
}

f64 tBRXCartridgeAIDeviceExpert::computeModuleScanTiming(u32 scansPerTerm, u32 fewestChannels, u32 mostChannels, tStatus2& status) {
  return digitizer->computeModuleScanTiming(scansPerTerm, fewestChannels, mostChannels, status);
}

void tBRXCartridgeAIDeviceExpert::analyzeChannels(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheModule(identity.device, status);
  digitizer->prepareChannels(status);
}

void tBRXCartridgeAIDeviceExpert::analyzeTiming(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheModule(identity.device, status);
  // Children come first, so their timing has been analyzed by the time this module updates its
  // own.
  for (iDeviceExpert* child : children) child->analyzeTiming(status);
  timing.get()->updateFromChannels(status);
}

void tBRXCartridgeAIDeviceExpert::compile(tStatus2& status) {
  // A module without channels commits nothing.
  if (status.isFatal() || getChannelCount() == 0) return;
  const tNamingScope errorsNameTheModule(identity.device, status);
  // The digitizer needs the timing expert's channel mode, so that is read first. The expressions
  // are built only after this commit and that of the timing.
  digitizer->commit(timing.get()->getChannelModeFlag(), status);
  timing.get()->compile(status);
  for (const auto& channel : digitizer->getChannels().getAll()) channel->buildInputExpression(status);
  commitDeviceSettings(status);
  commitFIFOSettings(status);
}

void tBRXCartridgeAIDeviceExpert::commitDeviceSettings(tStatus2& status) {
  const tProcessorRecord& processor = *identity.product->processor;
  const tInputRecord& input = *identity.product->analogInput;
  subsystem.commit(status, kUpdateFlagClear);
  program.setFirmware(processor.firmware, status);

  // A reference, so the assignments below change the very settings that program.misc commits.
  nKVOVR100::tBRXCartridgeMiscSettings& misc = program.misc.getSettings();
  misc.kindCount = getCartridgeKindCount(processor.kind, status);
  misc.hasNoConverterProgram = !input.hasConverterProgram;
  misc.hasConverterProgram = input.hasConverterProgram;
  misc.isKindNine = processor.family == kFamilyKnownToProgram;
  misc.resolution = input.converter->resolution;
  misc.mode = nKVOVR100::kSamplingMode;

  program.misc.commit(status, kUpdateFlagSet);
  program.processor.commit(status, kUpdateFlagSet);
  program.getActiveBus().commit(status, kUpdateFlagSet);
  channelLEDs.commit(status, kUpdateFlagSet);
  program.batch.commit(status, kUpdateFlagSet);
}

// Adds up what one scan takes in the FIFO. Three channels of 24 bits and one of 16 give a widest
// sample of 24 and 3 + 3 + 3 + 2 = 11 bytes. Hidden channels are in the list and count as well.
void tBRXCartridgeAIDeviceExpert::commitFIFOSettings(tStatus2& status) {
  u32 widestSample = 0, scanBytes = 0;
  for (const auto& channel : digitizer->getChannels().getAll()) {
    const u32 bits = readValue(*channel, kSampleWidth, status);
    widestSample = std::max(widestSample, bits);
    scanBytes += bits / 8;
  }
  nKVOVR100::tBRXCartridgeFIFOSettings& settings = program.fifo.getSettings();
  settings.transferKind = identity.product->processor->highSpeedBus ? nKVOVR100::kHighSpeedTransfer : nKVOVR100::kNarrowTransfer;
  // The field holds 8 bits and the next one 16, so a width above 255 or a scan above 65535 bytes
  // would be cut off.
  settings.sampleWidth = static_cast<u8>(widestSample);
  settings.bytesPerScan = static_cast<u16>(scanBytes);
  program.fifo.commit(status, kUpdateFlagClear);
}

// The order turns with the operation: at commit the timing's operations are added before the
// program's, for every other code after them.
void tBRXCartridgeAIDeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (code == kControlCommit) timing.get()->addControlOperations(code, adder, status);
  program.addInputOperations(code, adder, status);
  if (code != kControlCommit) timing.get()->addControlOperations(code, adder, status);
}
}
