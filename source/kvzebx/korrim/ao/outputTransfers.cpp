/*
 * Carries the samples of analog outputs to a chassis, either at once with each write or from a
 * buffer by DMA, with or without adaptors in the segments. Each transfer is initialized once with
 * the context of the device expert, and gets its sample width before it compiles. A compile checks
 * the user's attributes, fills the settings of its own transfer and those of the shared timing
 * controller, places the channels in the stream, and commits its transfer last. The controller's
 * settings are only filled here, so each compile must overwrite what the transfer used before has
 * left in them. Release takes the commit back.
 */
#include "outputTransfers.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "outputModes.h"
#include "tBRXChassisAOTimingExpert.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;
using namespace nKVPUQDR100;

namespace {
constexpr i32 kErrorBufferNeedsDMA = -200767, kErrorDMANeedsBuffer = -200768, kErrorBulkSettingWithoutBuffer = -200454;

constexpr i32 kBulkCondition = 2;  // the same for the timing controller
constexpr u32 kImmediateKind = 2, kImmediateWidth = 2;
constexpr u32 kProgressRequest = 258;  // the stream asks the timing controller with it

// A value beyond 32 bits sets the overflow status but still returns its low 32 bits, so the result
// counts only while the status is good.
u32 narrow(u64 value, tStatus2& status) {
  if (value > kAllOnes) status.setCode(kStatusOverflow, "kvovru");
  return static_cast<u32>(value);
}
}

// Slot indexes start at 0: channels in slots 0, 0 and 3 give binary 1001, which is 9. Channels of
// one slot share a bit, and an index of 16 or more is left out, which also keeps the shift in
// range.
u32 getUsedSlotMask(const tChassisOutputs& channels) {
  constexpr u32 kMostSlots = 16;
  u32 mask = 0;
  for (const auto& channel : channels.getAll())
    if (channel->getSlotIndex() < kMostSlots) mask |= 1u << channel->getSlotIndex();
  return mask;
}

// The width is stored first because an override of getFIFOSize divides by it. The task must have a
// channel, and the width must not be 0. The division rounds down: 8191 samples for 4 channels give
// 2047 each.
u32 tOutputTransfer::setSampleWidth(u32 bytes) {
  sampleWidth = bytes;
  return getFIFOSize() / getChannelCount();
}

void tOutputTransfer::placeChannels(u32 streamID, u32 bytesPerCode, tStatus2& status) {
  if (status.isFatal()) return;
  // The keys are collected in a local list and moved to the controller only if everything went
  // well, so a failure leaves its former order in place.
  tVector<u32> keys;
  u32 offset = 0;
  for (const auto& channel : context.channels->getAll()) {
    keys.push_back(channel->getKey());
    channel->placeInStream.setStreamPrimitiveID(streamID);
    // std::exchange gives the old offset and stores the next one. With 2 bytes per code, three
    // channels lie at 0, 2 and 4, without gaps.
    channel->placeInStream.setSampleByteOffset(std::exchange(offset, offset + bytesPerCode));
    channel->placeInStream.setRawSampleFormat(channel->rawFormat.getValue(status));
  }
  keys.checkAllocation(status);
  if (!status.isFatal()) context.timing->getControllerSettings().channelKeys = std::move(keys);
}

// Serves both directions: a buffer with a polled mechanism, and a DMA mechanism without a buffer.
// The report names both attributes, since a change to either can solve the conflict.
void tOutputTransfer::refuseMechanism(i32 code, tStatus2& status) const {
  if (const auto* bufferSize = needAttribute(*context.attributes, kOutputBufferSize, status))
    tError(code).conflicting(*bufferSize).conflicting<i32>(getFirstChannel().mechanism).raise(status);
}

void tOutputTransfer::refuseWaitMode(tStatus2& status) const {
  iTimingExpert& timing = *context.timing;
  const auto *waitMode = needAttribute(*context.attributes, kOutputWaitMode, status), *timingType = needAttribute(timing, kSampleTimingType, status),
             *sampleMode = needAttribute(timing, kSampleMode, status);
  const auto* bufferSize = needAttribute(*context.attributes, kOutputBufferSize, status);
  // All four attributes are dereferenced below, so a failed lookup has to end here.
  if (status.isFatal()) return;
  tError(kErrorWaitModeAgainstTiming)
      .conflicting(*waitMode)
      .conflicting(*timingType)
      .conflicting(*sampleMode)
      .conflicting(*bufferSize)
      .property(kInputTransferMechanism)  // the report has one name for both directions
      .enumeration(kInputTransferMechanism, getFirstChannel().mechanism.getCoercedValue(), kUsageConflictingValue)
      .raise(status);
}

// At once

tChassisAOImmedDataTransferSubExpert::~tChassisAOImmedDataTransferSubExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  // Only the commit has to be taken back by hand; the flavor is destroyed by its handle.
  transfer.uncommit(dropped);
}

void tChassisAOImmedDataTransferSubExpert::initialize(const tContext& newContext, u32 converterID, tStatus2& status) {
  if (status.isFatal()) return;
  context = newContext;
  transfer.initialize(context.task, context.chassis->device, {getRecord().immediateSupervisor}, status);
  // These settings don't change between compiles. What depends on the clock is filled in by
  // compile.
  auto& settings = transfer.getSettings();
  settings.transferKind = kImmediateKind;
  settings.converterID = converterID;
  settings.factoryName = getRecord().immediateFactory;
  settings.factoryName.checkAllocation(status);
  settings.isFactoryUsed = 1;
  flavor = decltype(flavor)(nKVQYEL200::tStreamFlavorFactory::createOutputStreamFlavor(status));
}

void tChassisAOImmedDataTransferSubExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  // Without a buffer only the polled mechanism works. The return comes before the controller's
  // settings are touched.
  if (getFirstChannel().mechanism.getValue(status) != kPolled) return refuseMechanism(kErrorDMANeedsBuffer, status);
  auto* waitMode = needAttribute(*context.attributes, kOutputWaitMode, status);
  // A wait mode that the user set is refused, since there is no buffer to wait for.
  if (waitMode && isSet(*waitMode)) refuseWaitMode(status);
  if (waitMode) waitMode->resetToDefault(status);  // an earlier compile may have chosen one for a buffer
  const u32 isClocked = readValue<iTimingExpert>(*context.timing, kHardwareTimedOnDemand, status);
  if (status.isFatal()) return;

  transfer.getSettings().isHardwareTimed = isClocked;
  // The timing controller's ID is passed on only if the writes follow a hardware clock; otherwise
  // it is 0.
  transfer.getSettings().timingID = isClocked ? context.timing->getControllerID() : 0;

  // The controller forgets a DMA transfer that the task had before.
  auto& controller = context.timing->getControllerSettings();
  // The controller has a data path only for clocked writes. All ones stands where the DMA way puts
  // the primitive ID of its transfer.
  controller.hasDataPath = isClocked != 0;
  controller.transferCondition = 0;
  controller.isRegenerated = 0;
  controller.transferID = kAllOnes;
  placeChannels(transfer.getPrimitiveID(), kImmediateWidth, status);

  // The terminal keeps a plain pointer, and the flavor still belongs to its handle.
  terminal.setStreamFlavorPtr(flavor.get());
  terminal.setEnvironment(tEnvironmentID(kInKernel, 0), status);
  // One write holds a code of 2 bytes for each channel, so 4 channels make the terminal 8 bytes
  // wide.
  terminal.setRawDataWidth(narrow(u64{kImmediateWidth} * getChannelCount(), status));
  terminal.setPrimitiveID(transfer.getPrimitiveID());
  terminal.setMaskingEnabled(1);
  transfer.commit(status, kUpdateFlagSet);
}

void tChassisAOImmedDataTransferSubExpert::release(tStatus2& status) {
  tLocalStatus own(status);
  transfer.uncommit(own);
}

// There is one terminal, and the counter of changes is left untouched.
void tChassisAOImmedDataTransferSubExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32&, tStatus2& status) {
  adder.add(&terminal, status);
}

void tChassisAOImmedDataTransferSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  // Only a stop concerns this transfer; for other codes nothing is added.
  if (code == kControlStop) tControlList(adder, status).add(transfer, code);
}

// By DMA

tChassisAOBulkTransferSubExpert::~tChassisAOBulkTransferSubExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  // The qualified call names the release of this class. A derived part with its adaptors is
  // already gone when this destructor runs.
  tChassisAOBulkTransferSubExpert::release(dropped);
}

void tChassisAOBulkTransferSubExpert::initialize(const tContext& newContext, tStatus2& status) {
  if (status.isFatal()) return;
  context = newContext;
  dma = decltype(dma)(nKVPUQDX100::tDMAExpertFactory::createOutputExpert(status, 0));
  // If the expert couldn't be created, `dma` stays null and nothing else is set up. Release allows
  // for that; compile and the adders don't, so they need a successful initialize.
  if (!dma) return void(status.setCode(kStatusNoMemory, "kvovru"));
  dma->initialize(context.task, status);
  transfer.initialize(context.task, context.chassis->device, {getRecord().transferSupervisor, kEndpointManagerKind}, status);
  transfer.getSettings().timingID = context.timing->getControllerID();
  transfer.getSettings().hasWatchdog = context.chassis->product->chassis->watchdog != nullptr;
}

// The codes of each of the two segments fill whole words. In the stream the padding comes behind all of them.
u32 tChassisAOBulkTransferSubExpert::computeFrameSize() const {
  u32 bytes[2] = {};
  // Channels are sorted by segment through integer division: with 4 slots per segment, slot 3 is
  // in segment 0 and slot 4 in segment 1. A slot beyond the second segment adds nothing.
  for (const auto& channel : context.channels->getAll())
    if (const u32 segment = channel->getSlotIndex() / context.chassis->product->chassis->slotsPerSegment; segment < std::size(bytes))
      bytes[segment] += sampleWidth;
  // Each segment is rounded up on its own. With codes of 2 bytes and words of 4, three channels in
  // the first segment and one in the second take 6 and 2 bytes, rounded to 8 and 4, so a frame has
  // 12 bytes. If a word is as wide as a code, nothing is added.
  const auto inWords = [word = getWordSize()](u32 count) { return (count + word - 1) / word * word; };
  return inWords(bytes[0]) + inWords(bytes[1]);
}

void tChassisAOBulkTransferSubExpert::configureWaiting(u64 bufferSize, tStatus2& status) {
  tAttribute<i32>* mode = needAttribute(*context.attributes, kOutputWaitMode, status);
  if (!mode) return;
  // Without a choice of the user the mode becomes kWaitWithTime, with or without a buffer. Only a
  // mode that was set can conflict with a missing buffer.
  if (!isSet(*mode))
    mode->setCoercedValue(kWaitWithTime, status);
  else if (bufferSize == 0)
    refuseWaitMode(status);
  setWaitMode(*dma, mode->getValue(status), readValue(*context.attributes, kOutputWaitTime, status), status);
}

void tChassisAOBulkTransferSubExpert::checkBuffer(u64 bufferSize, tStatus2& status) {
  if (getFirstChannel().mechanism.getValue(status) == kPolled) refuseMechanism(kErrorBufferNeedsDMA, status);
  // A buffer that the device repeats must fit into its memory as a whole. The limit is compared
  // for each channel, but the report gives the samples of all channels: with 4 channels and 8192
  // samples of memory, a buffer of 2049 is refused and reported as 8196 against 8192.
  if (getFirstChannel().regeneratesOnboard.getValue(status) && bufferSize > getFIFOSize() / getChannelCount())
    tError(kErrorBufferExceedsFIFO).value(getFIFOSize(), kUsageFIFOSize).value(bufferSize * getChannelCount(), kUsageBufferSize).raise(status);
  for (const auto& channel : context.channels->getAll()) channel->condition.setCoercedValue(kOutputWithAnyRoom, status);
}

// What the host has of the samples, and how it sends them.
void tChassisAOBulkTransferSubExpert::configureBuffer(u64 bufferSize, tStatus2& status) {
  iTimingExpert& timing = *context.timing;
  const u64 block = readValue(timing, kOutputTransferBlockSize, status);
  setTransferBlock(*dma, kOutputTransferBlockSize, block, bufferSize, tError(kErrorBufferNotMultipleOfBlock), status);

  dma->setDeviceGUID(context.chassis->device, status);
  // For the stream, one sample is a whole frame: the codes of all channels with their padding.
  dma->set(kDMASampleSize, computeFrameSize(), status);
  dma->set(kDMARegeneration, readValue(*context.attributes, kRegenerationMode, status) == kRegenerate, status);

  // For a device that repeats the buffer the stream ends after one pass, and need not follow the clock.
  const u32 isOnboard = getFirstChannel().regeneratesOnboard.getValue(status);
  dma->set(kDMAOnboardRegeneration, isOnboard, status);
  // With onboard regeneration the stream carries the buffer once: a buffer of 1000 in a continuous
  // task gives 1000 samples and a stream that isn't continuous.
  dma->set(kDMASamplesPerChannel, static_cast<i64>(isOnboard ? bufferSize : readValue(timing, kSamplesPerChannel, status)), status);
  dma->set(kDMAContinuous, !isOnboard && readValue(timing, kSampleMode, status) == kContinuous, status);
  dma->setSampleRate(readValue(timing, kSampleRate, status), status);
  dma->set(kDMABufferSize, narrow(bufferSize, status), status);
  // Such a stream doesn't ask the timing controller for its progress, so the controller's ID and
  // request code are left out.
  if (isOnboard) return;
  dma->set(kDMATimingControllerID, context.timing->getControllerID(), status);
  dma->set(kDMATimingControllerCode, kProgressRequest, status);
}

// What the chassis has of them, and how it is reached.
void tChassisAOBulkTransferSubExpert::configureEndpoint(u64 bufferSize, tStatus2& status) {
  static constexpr std::pair<tDMAParameter, u32> kOptions[] = {{kDMAOutputOption1, 0},
                                                               {kDMAOutputOption2, 0},
                                                               {kDMAOutputOption3, 1},
                                                               {kDMATransferOption1, kFamilyTransferOption1},
                                                               {kDMATransferOption2, kFamilyTransferOption2}};
  for (const auto& [option, value] : kOptions) dma->set(option, value, status);

  // The attribute counts samples of each channel, the endpoint bytes: 1024 samples of 2 bytes for
  // 4 channels make 8192 bytes.
  const u32 deviceBytes = narrow(readValue(*context.attributes, kOutputOnboardBufferSize, status) * sampleWidth * getChannelCount(), status);
  dma->set(kDMAEndpointBufferSize, getEndpointBufferSize(*context.task, context.chassis->device, deviceBytes, status), status);
  dma->set(kDMAEndpointBlockSize, getRecord().transferBlockSize * sampleWidth, status);
  dma->set(kDMAEndpointWidth, sampleWidth, status);

  const tTransferRecord& link = *context.chassis->product->transfer;
  const bool isOnBus = link.connection == tConnection::kBus;
  // A data path above the last valid one is not passed on as a sub-kind.
  if (link.dataPath <= kLastDataPath) dma->set(kDMALocalSubKind, link.dataPath, status);
  for (const auto& [setting, parameter] :
       {std::pair(&getFirstChannel().bulkSize, kDMARequestSize), {&getFirstChannel().bulkCount, kDMATransferCount}}) {
    // The bulk settings work only on the bus and with a buffer. The error tells which is missing,
    // and the bus is looked at first. Values that the user left alone are never refused.
    if (isSetByUser(*setting) && (!isOnBus || bufferSize == 0))
      tError(isOnBus ? kErrorBulkSettingWithoutBuffer : kErrorBulkSettingNotOnBus).property(setting->getID()).raise(status);
    if (isOnBus) dma->set(parameter, setting->getValue(status), status);
  }
  tWString hostName;
  if (link.connection == tConnection::kNetworkChassis)
    setNetworkEndpoint(*dma, *context.chassis, context.task->getHostName(hostName), kNetworkOutput, status);
}

void tChassisAOBulkTransferSubExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  const u64 bufferSize = readValue(*context.attributes, kOutputBufferSize, status);
  configureWaiting(bufferSize, status);
  checkBuffer(bufferSize, status);
  configureBuffer(bufferSize, status);
  configureEndpoint(bufferSize, status);
  // The stream's ID and the transfer identifiers are read only after the DMA expert has compiled.
  dma->compile(status);
  placeChannels(dma->getStreamID(status), sampleWidth, status);
  if (status.isFatal()) return;

  auto& settings = transfer.getSettings();
  settings.isContinuous = readValue<iTimingExpert>(*context.timing, kSampleMode, status) == kContinuous;
  settings.isRegenerated = getFirstChannel().regeneratesOnboard.getValue(status);
  // The IDs form a chain: this transfer refers to the DMA stream here, and the timing controller
  // refers to this transfer below.
  settings.transferID = dma->getTransferIdentifier(status);
  settings.secondTransferID = dma->getSecondTransferIdentifier(status);
  // This is the width of the words that a segment takes, not that of a code. With adaptors it is 4
  // bytes even if the codes are narrower.
  settings.sampleWidth = getWordSize();

  auto& controller = context.timing->getControllerSettings();
  controller.hasDataPath = controller.isDataPathBuffered = 1;
  controller.transferCondition = kBulkCondition;
  controller.isRegenerated = settings.isRegenerated;
  controller.transferID = transfer.getPrimitiveID();
  transfer.commit(status, kUpdateFlagSet);
}

void tChassisAOBulkTransferSubExpert::release(tStatus2& status) {
  // The destructor comes here too, even if initialize failed, so `dma` may be null.
  if (dma) dma->release(status);
  tLocalStatus own(status);
  transfer.uncommit(own);
}

void tChassisAOBulkTransferSubExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) {
  dma->addTerminals(adder, changed, status);
}

void tChassisAOBulkTransferSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  addDMAOperations(code, transfer, *dma, adder, status);
}

// By DMA, through adaptors

u32 tChassisAOBulkNonRegenTransferSubExpert::getFIFOSize() const { return context.chassis->product->chassis->outputBufferSize / sampleWidth / 2; }

void tChassisAOBulkNonRegenTransferSubExpert::compile(tStatus2& status) {
  // The transfer compiles first because the adaptors are built with its primitive ID. They cover
  // just the slots that the task uses.
  tChassisAOBulkTransferSubExpert::compile(status);
  if (status.isFatal()) return;
  adaptors.build(context.task, *context.chassis, getUsedSlotMask(*context.channels), transfer.getPrimitiveID(), tDMAAdaptorList::kOutput, status);
  adaptors.commit(status);
}

void tChassisAOBulkNonRegenTransferSubExpert::release(tStatus2& status) {
  // The adaptors go first, in the reverse order of compile, while the transfer that they refer to
  // still exists.
  adaptors.withdraw(status);
  tChassisAOBulkTransferSubExpert::release(status);
}

void tChassisAOBulkNonRegenTransferSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  // The DMA operations are passed as a callback, so that the adaptors can put their own before and
  // after them.
  adaptors.addOperationsAround(code, adder, status, [&] { tChassisAOBulkTransferSubExpert::addControlOperations(code, adder, status); });
}
}
