#include "tQRT5CDIOInputStreamSettingsBuilder.h"

#include "dataTransfers.h"

namespace nKVOVX100 {
using namespace nKVPUQDR100;

tQRT5CDIOInputStreamSettingsBuilder::tQRT5CDIOInputStreamSettingsBuilder()
    : tDMAStreamBuilder({"source/kvzebx/qrt5/cdio/tQRT5CDIOInputStreamSettingsBuilder", kInputBufferSize, kInputTransferBlockSize, kInputWaitMode}) {}

nKVPUQDX100::iDMADataTransferExpert* tQRT5CDIOInputStreamSettingsBuilder::createDMAExpert(tStatus2& status) {
  return nKVPUQDX100::tDMAExpertFactory::createInputExpert(status, 0);
}

void tQRT5CDIOInputStreamSettingsBuilder::setUp(tStatus2& status) {
  setUpTransfer(capabilities->digitalExtension->inputTransferSupervisor, status);
  dmaSettings.getSettings().timingID = timingPrimitiveID;
}

void tQRT5CDIOInputStreamSettingsBuilder::compile(tStatus2& status) {
  if (status.isFatal()) return;
  const tCDIODeviceNode& node = *deviceNode;
  if (node.accessMode == tAccessMode::kBufferedChanges) compileChangeDetection(collectChangeMasks(status), status);
  if (!configureDMA(status)) return;

  dma->set(kDMAContinuous, isEndless(), status);
  dma->set(kDMASamplesPerChannel, static_cast<i64>(node.samplesPerChannel), status);
  dma->set(kDMAPretriggerSamples, node.pretriggerSamples, status);
  dma->set(kDMAReferenceMode, node.referenceMode, status);
  dma->set(kDMAOverwrite, node.overwrites, status);
  dma->set(kDMATimestampPrimitiveID, node.timestamp.primitiveID, status);
  dma->set(kDMATimestampControlCode, node.timestamp.controlCode, status);
  dma->setDMAConfiguration(describeWords(status), status);
  configureConnection(status);
  dma->compile(status);

  nKVOVR100::tQRT5InputDMATransferSettings& settings = dmaSettings.getSettings();
  settings.acquisitionMode = getAcquisitionCode(node.sampleMode);
  settings.isRetriggered = node.isRetriggered;
  settings.sampleWidth = getWordSize();
  settings.transferID = dma->getTransferIdentifier(status);
  dmaSettings.commit(status, kUpdateFlagSet);
  channelGroup->setInputStreamID(dma->getStreamID(status), status);
}

void tQRT5CDIOInputStreamSettingsBuilder::configureConnection(tStatus2& status) {
  constexpr i64 kBusInput = 7;
  if (!capabilities->isOnBus()) return setNetworkEndpoint(*dma, getDevice(), getHostName(), kNetworkInput, status);
  setBusOptions(kInput, status);
  setDataPath(status);
  dma->set(kDMATransferType, kBusInput, status);
  dma->set(kDMAPretriggerEnabled, deviceNode->pretriggerSamples != 0, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tQRT5CDIOInputStreamSettingsBuilder);
