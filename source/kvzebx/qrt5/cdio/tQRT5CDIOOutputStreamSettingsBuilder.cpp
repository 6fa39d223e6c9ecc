#include "tQRT5CDIOOutputStreamSettingsBuilder.h"

#include "dataTransfers.h"
#include "dmaAdaptors.h"

namespace nKVOVX100 {
using namespace nKVPUQDR100;

tQRT5CDIOOutputStreamSettingsBuilder::tQRT5CDIOOutputStreamSettingsBuilder()
    : tDMAStreamBuilder(
          {"source/kvzebx/qrt5/cdio/tQRT5CDIOOutputStreamSettingsBuilder", kOutputBufferSize, kOutputTransferBlockSize, kOutputWaitMode}) {}

nKVPUQDX100::iDMADataTransferExpert* tQRT5CDIOOutputStreamSettingsBuilder::createDMAExpert(tStatus2& status) {
  return nKVPUQDX100::tDMAExpertFactory::createOutputExpert(status, 0);
}

void tQRT5CDIOOutputStreamSettingsBuilder::setUp(tStatus2& status) {
  readBackFlavor = tStreamFlavor(nKVQYEL200::tStreamFlavorFactory::createInputStreamFlavor(status));
  setUpTransfer(capabilities->digitalExtension->outputTransferSupervisor, status);
  dmaSettings.getSettings().timingID = timingPrimitiveID;
  readBackReader.initialize(task, {}, {nKVJWR100::kImmedDigReaderSupName}, status);
  readBackStream.initialize(task, {}, {nKVJWR100::kDigInputStreamSupName}, status);
}

void tQRT5CDIOOutputStreamSettingsBuilder::compile(tStatus2& status) {
  if (status.isFatal() || !configureDMA(status)) return;
  configureGeneration(status);
  configureConnection(status);
  dma->compile(status);
  commitTransfer(status);
  channelGroup->setOutputStreamID(dma->getStreamID(status), status);
  compileReadBack(status);
}

void tQRT5CDIOOutputStreamSettingsBuilder::configureGeneration(tStatus2& status) {
  constexpr i64 kTimingControllerRequest = 258;
  const i64 usesOnboardMemory = deviceNode->transfers[kOutput].usesOnboardMemory.value;
  dma->set(kDMARegeneration, deviceNode->regenerates, status);
  dma->set(kDMAOnboardRegeneration, usesOnboardMemory, status);

  // What the device repeats by itself is sent once.
  dma->set(kDMAContinuous, !usesOnboardMemory && isEndless(), status);
  dma->set(kDMASamplesPerChannel, static_cast<i64>(usesOnboardMemory ? deviceNode->bufferSize : deviceNode->samplesPerChannel), status);
  if (!usesOnboardMemory) {
    dma->set(kDMATimingControllerID, timingPrimitiveID, status);
    dma->set(kDMATimingControllerCode, kTimingControllerRequest, status);
  }
  dma->set(kDMAOutputOption1, 0, status);
  dma->set(kDMAOutputOption2, 0, status);
  dma->set(kDMAOutputOption3, 1, status);
}

void tQRT5CDIOOutputStreamSettingsBuilder::configureConnection(tStatus2& status) {
  constexpr i64 kBusOutput = 8;
  constexpr tDMAU32Attr kOutputAttribute = 0x10004, kOutputAttributeValue = 0x1000F;
  const u32 wordSize = getWordSize(), deviceBytes = getDeviceBufferBytes();
  const u32 wholeWords = wordSize == 0 ? 0 : deviceBytes - deviceBytes % wordSize;
  dma->set(kDMAEndpointBlockSize, wordSize, status);
  dma->set(kDMAEndpointBufferSize, getEndpointBufferSize(*task, getDevice().device, wholeWords, status), status);
  tDMAConfigParamBlock words = describeWords(status);
  words.set(kOutputAttribute, kOutputAttributeValue, status);
  dma->setDMAConfiguration(words, status);
  setDataPath(status);

  if (!capabilities->isOnBus()) return setNetworkEndpoint(*dma, getDevice(), getHostName(), kNetworkOutput, status);
  setBusOptions(kOutput, status);
  dma->set(kDMATransferType, kBusOutput, status);
}

void tQRT5CDIOOutputStreamSettingsBuilder::commitTransfer(tStatus2& status) {
  const tCDIODeviceNode& node = *deviceNode;
  nKVOVR100::tOutputDMATransferSettings& settings = dmaSettings.getSettings();
  settings.isContinuous = node.sampleMode != kFinite;
  settings.isRegenerated = node.transfers[kOutput].usesOnboardMemory.value != 0 && node.regenerates;
  settings.isNotRetriggered = node.isRetriggered == 0;
  settings.allowsRegeneration = node.regenerates;
  settings.hasNoSerialLines = !node.hasSerialLines;
  settings.sampleWidth = getWordSize();
  settings.transferID = dma->getTransferIdentifier(status);
  dmaSettings.commit(status, kUpdateFlagSet);
}

void tQRT5CDIOOutputStreamSettingsBuilder::compileReadBack(tStatus2& status) {
  if (status.isFatal() || lineTree->getSubdevices().empty()) return;
  commitReader(readBackReader, *lineTree->getSubdevices().begin()->second, getWordSize(), status);
  nKVJWR100::tDigStreamSettings& settings = readBackStream.getSettings();
  settings.readerPrimitiveID = readBackReader.getPrimitiveID();
  settings.width = getWordSize();
  settings.option = nKVJWR100::kReaderOption;
  settings.secondOption = nKVJWR100::kStreamOption;
  readBackStream.commit(status, kUpdateFlagSet);

  readBackTerminal.setEnvironment(environment, status);
  readBackTerminal.setRawDataWidth(getWordSize());
  readBackTerminal.setPrimitiveID(readBackStream.getPrimitiveID());
  readBackTerminal.setStreamFlavorPtr(readBackFlavor.get());
  channelGroup->setInputStreamID(readBackStream.getPrimitiveID(), status);
}

void tQRT5CDIOOutputStreamSettingsBuilder::addTerminals(tTerminalAdder& adder, u32& changed, tStatus2& status) {
  tDMAStreamBuilder::addTerminals(adder, changed, status);
  adder.add(&readBackTerminal, status);
}

void tQRT5CDIOOutputStreamSettingsBuilder::removeAllSettingsFromRuntime(tStatus2& status) {
  tDMAStreamBuilder::removeAllSettingsFromRuntime(status);
  withdrawAll({&readBackReader, &readBackStream}, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tQRT5CDIOOutputStreamSettingsBuilder);
