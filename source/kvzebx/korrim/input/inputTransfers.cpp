/*
 * Brings the samples of a chassis's inputs to the host, either as a DMA stream or by polling. Both
 * compiles read the shared stream description and write the subsystem's settings through the
 * references in fields, with fillAdaptors telling the segments how their data leaves. The DMA way
 * describes the acquisition, buffer and connection to the library's expert, compiles that, and
 * only then copies the resulting identifiers into the settings. It needs initialize before
 * compile, and it adjusts the stream in place, so the caller finds changed values there
 * afterwards. The polled way sets up a terminal of its own instead.
 */
#include "inputTransfers.h"
#include "attributeAccess.h"
#include "errorCodes.h"
#include "runtimeNames.h"
#include "slotTerminals.h"
#include "tError.h"
#include "tSettingsManager.h"

namespace nKVOVX100 {
using namespace nKVPUQDR100;
using nKVOVR100::tDMAAdaptorRecord, nKVOVR100::tAdaptorTransfer;
using enum nKVOVR100::tAdaptorTransfer;

// Adaptors are sorted by segment: that of stream.segment goes into the task's record, that of
// another segment into the other one. If all channels sit in the task's segment, the other record
// and its bank entry stay empty. The record carries the slot mask and transfer code, the bank
// entry names the device and the segment number.
void tChassisInputTransfer::fillAdaptors(tAdaptorTransfer code, tStatus2& status) {
  if (status.isFatal()) return;
  // An earlier compile may have had channels in a segment that has none now.
  fields.taskSegmentAdaptor = fields.otherSegmentAdaptor = {};
  fields.bank.taskSegmentAdaptor = fields.bank.otherSegmentAdaptor = {};

  const tChassisRecord& layout = *chassis.product->chassis;
  for (u32 segment = 0; segment < layout.segmentCount; ++segment) {
    const u32 slots = getSlotsInSegment(layout, stream.slotMask, segment);
    if (slots == 0) continue;
    const bool isOwn = segment == stream.segment;
    (isOwn ? fields.taskSegmentAdaptor : fields.otherSegmentAdaptor) = {.slotMask = slots, .reserved = 0, .transferCode = code, .isInput = 1};
    (isOwn ? fields.bank.taskSegmentAdaptor : fields.bank.otherSegmentAdaptor) = {chassis.device, kDMAAdaptorKind, static_cast<i32>(segment), status};
  }
}

void tBRXChassisInputDMADataTransferSubExpert::initialize(iTaskFacade* newTask, iAttributeProvider& deviceAttributes, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  attributes = &deviceAttributes;
  dma = decltype(dma)(nKVPUQDX100::tDMAExpertFactory::createInputExpert(status, 0));
  if (dma) dma->initialize(task, status);
}

void tBRXChassisInputDMADataTransferSubExpert::compile(tStatus2& status) {
  const auto* waitTime = needAttribute(*attributes, kInputWaitTime, status);
  // waitTime is dereferenced below, so a missing attribute has to end the compile here.
  if (status.isFatal()) return;
  setWaitMode(*dma, readValue(*attributes, kInputWaitMode, status), waitTime->getRequestedValue(), status);
  // Padding comes before the describe steps because they and fillSettings read this field: a scan
  // of 6 bytes becomes 8, one of 8 stays 8. The sample size, the configuration block and the
  // subsystem's control record therefore agree.
  stream.bytesPerScan = padToWord(stream.bytesPerScan);
  describeAcquisition(status);
  describeBuffer(status);
  describeConnection(status);
  dma->set(kDMAOverflowStatus, stream.isPerChannelMode ? kErrorModuleMemoryOverflow : kErrorSamplesLost, status);
  // kAllOnes stands for no timestamp primitive; the control code is then left unset.
  dma->set(kDMATimestampPrimitiveID, stream.timestampRead ? stream.timestampRead->runtimePrimitiveID : kAllOnes, status);
  if (stream.timestampRead) dma->set(kDMATimestampControlCode, stream.timestampRead->code, status);
  dma->compile(status);
  fillSettings(status);
  // The chassis counts words of four bytes: samples of two bytes are rounded up to an even number, and of larger ones it expects one more.
  if (stream.sampleWidth != 0) stream.transfer8972 = ((stream.transfer8972 + 1) * stream.sampleWidth & ~3u) / stream.sampleWidth;
}

void tBRXChassisInputDMADataTransferSubExpert::describeAcquisition(tStatus2& status) {
  dma->set(kDMAOption38, 1, status);
  dma->setDeviceGUID(chassis.device, status);
  dma->set(kDMASampleSize, stream.bytesPerScan, status);
  // Per-channel mode is given to the library as continuous even if the stream is not marked so.
  dma->set(kDMAContinuous, stream.isPerChannelMode || stream.isContinuous, status);
  if (stream.rate.known) dma->setSampleRate(stream.rate.value, status);
  dma->set(kDMAPretriggerSamples, static_cast<i64>(stream.pretriggerSamples), status);
  dma->set(kDMASamplesPerChannel, static_cast<i64>(stream.samplesPerChannel), status);
  dma->set(kDMARequestCondition, kScanByScan, status);
  dma->set(kDMARequestSize, stream.bulkSize, status);
  dma->set(kDMAReferenceMode, stream.referenceMode, status);
  if (chassis.product->transfer->connection != tConnection::kBus) return;

  // On a bus, samples that wait for a trigger need a fixed number of transfers under way.
  constexpr u32 kWaitingTransferCount = 16;
  const bool waitsForTrigger = stream.pretriggerSamples > 0 || stream.isPerChannelMode;
  // This replaces the count in the shared stream too, so whoever reads it after the compile finds
  // 16 and not the requested number.
  if (waitsForTrigger) stream.bulkCount = kWaitingTransferCount;
  dma->set(kDMATransferCount, stream.bulkCount, status);
  dma->set(kDMAPretriggerEnabled, waitsForTrigger, status);
  if (!status.isFatal()) fields.transferSize = waitsForTrigger ? stream.bulkCount : 0;
}

void tBRXChassisInputDMADataTransferSubExpert::describeBuffer(tStatus2& status) {
  const u64 bufferSize = readValue(*attributes, kInputBufferSize, status);
  setTransferBlock(*dma, kInputTransferBlockSize, stream.blockSize, bufferSize, tError(kErrorBufferNotMultipleOfBlock), status);
  // Both sizes are held in 64 bits but must not exceed kAllOnes; a larger one sets the overflow
  // status before the buffer size is passed on.
  if (stream.blockSize > kAllOnes || bufferSize > kAllOnes) status.setCode(kStatusOverflow, "kvovru");
  dma->set(kDMABufferSize, static_cast<i64>(bufferSize), status);
  dma->set(kDMAOverwrite, readValue(*attributes, kOverwriteMode, status) == kOverwrite, status);
  dma->set(kDMAOption53, 3, status);
}

void tBRXChassisInputDMADataTransferSubExpert::describeConnection(tStatus2& status) {
  enum : tDMAU32Attr { kScanBytes = 0, kValueBytes = 2, kWordBytes = 3 };
  const tTransferRecord& transfer = *chassis.product->transfer;
  tDMAConfigParamBlock block;
  block.set(kValueBytes, stream.sampleWidth, status);
  block.set(kWordBytes, sizeof(u32), status);
  block.set(kScanBytes, stream.bytesPerScan, status);
  dma->set(kDMATransferOption1, kFamilyTransferOption1, status);
  dma->set(kDMATransferOption2, kFamilyTransferOption2, status);
  dma->set(kDMAEndpointWidth, stream.sampleWidth, status);
  if (transfer.dataPath <= kLastDataPath) dma->set(kDMALocalSubKind, transfer.dataPath, status);
  dma->setDMAConfiguration(block, status);

  tWString hostName;
  if (transfer.connection == tConnection::kNetworkChassis) setNetworkEndpoint(*dma, chassis, task->getHostName(hostName), kNetworkInput, status);
}

void tBRXChassisInputDMADataTransferSubExpert::fillSettings(tStatus2& status) {
  constexpr u32 kBufferUnit = 8;  // bytes
  if (status.isFatal()) return;
  fields.bank.transferID = dma->getTransferIdentifier(status);
  fields.bank.secondTransferID = dma->getSecondTransferIdentifier(status);
  fields.bank.endpointManager = {chassis.device, kEndpointManagerKind, 0, status};
  fields.hasEndpointBuffer = 1;
  // The product's record counts in units of 8 bytes, so an entry of 256 gives 2048.
  fields.endpointBufferSize = chassis.product->chassis->inputBufferSize * kBufferUnit;
  fields.control.sampleWidth = stream.sampleWidth;
  fields.control.bytesPerScan = stream.bytesPerScan;
  fillAdaptors(kDMAAdaptor, status);
}

// The subsystem must not go on naming a stream that is gone.
void tBRXChassisInputDMADataTransferSubExpert::release(tStatus2& status) {
  constexpr u32 kUnusedBufferSize = 32;  // as new settings have it
  if (status.isFatal()) return;
  dma->release(status);
  // These values undo what fillSettings wrote. The adaptor records are not touched here; the next
  // fillAdaptors clears them.
  fields.bank.transferID = fields.bank.secondTransferID = kAllOnes;
  fields.bank.endpointManager = {};
  fields.hasEndpointBuffer = fields.control.bytesPerScan = 0;
  fields.endpointBufferSize = kUnusedBufferSize;
}

void tBRXChassisInputDMADataTransferSubExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed,
                                                            tStatus2& status) {
  if (status.isFatal()) return;
  changed = 1;
  dma->addTerminals(adder, changed, status);
}

void tAINonDMADataTransferSubExpert::createFlavors(tStatus2& status) {
  using nKVQYEL200::tStreamFlavorFactory;
  // Each flavor is made once and kept for later compiles, so the bare pointer that the terminal
  // holds stays valid.
  if (!inputFlavor) inputFlavor = tFlavor(tStreamFlavorFactory::createInputStreamFlavor(status));
  if (!bufferFlavor) bufferFlavor = tFlavor(tStreamFlavorFactory::createBufferInputStreamFlavor(status));
  // The result is dropped: the cast is there so that a flavor without the buffer interface is
  // reported through status.
  objectCast<nKVQYEL200::iBufferInputStreamFlavor>(bufferFlavor.get(), status);
}

void tAINonDMADataTransferSubExpert::configureTerminal(const nKVWAJ100::tEnvironmentID& environment, u32 rawDataWidth, u32 primitiveID,
                                                       tStatus2& status) {
  createFlavors(status);
  terminal.setEnvironment(environment, status);
  if (status.isFatal()) return;
  terminal.setRawDataWidth(rawDataWidth);
  terminal.setPrimitiveID(primitiveID);
  // inputFlavor keeps the ownership. The handles are declared before the terminal, so they outlive
  // it on destruction.
  terminal.setStreamFlavorPtr(inputFlavor.get());
}

void tAINonDMADataTransferSubExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) {
  if (status.isFatal()) return;
  adder.add(&terminal, status);
  changed = 1;
}

// The terminal gets the scan's bytes without the padding to whole words that the DMA way applies,
// and the subsystem's ID as its primitive, the same one that getStreamID returns.
void tBRXChassisInputPolledDataTransferSubExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  fields.transferSize = 0;
  fields.control.sampleWidth = stream.sampleWidth;
  fillAdaptors(kPolledAdaptor, status);
  configureTerminal({kInKernel, 0}, stream.bytesPerScan, subsystemID, status);
}
}
