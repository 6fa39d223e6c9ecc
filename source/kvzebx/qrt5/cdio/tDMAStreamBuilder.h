#pragma once
#include "kvpuqdx/dmaExperts.h"
#include "tCDIOStreamBuilder.h"

namespace nKVOVX100 {
// What the streams of buffered inputs and outputs have in common: the host's DMA expert, and the device's own transfer settings, whose
// control operations stand around those of the expert.
class tDMAStreamBuilder : public tCDIOStreamBuilder {
 public:
  void addTerminals(tTerminalAdder& adder, u32& changed, tStatus2& status) override;
  void removeAllSettingsFromRuntime(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;
  virtual u32 getRawDataWidth(tStatus2& status) const { return status.isFatal() ? 0 : getWordSize(); }  // bytes of a sample

 protected:
  struct tSide {  // how errors name what belongs to one direction
    const char* sourceFile;
    u32 bufferSizeID, blockSizeID, waitModeID;
  };
  explicit tDMAStreamBuilder(const tSide& side) : side(side) {}
  virtual tPrimitiveRegistration& getTransfer() = 0;
  virtual nKVPUQDX100::iDMADataTransferExpert* createDMAExpert(tStatus2& status) = 0;

  void setUpTransfer(const char* supervisor, tStatus2& status);  // nothing on a connection that has no DMA
  u32 getWordSize() const { return capabilities->digitalExtension->sampleWidth; }

  // The first step of a compile: checks buffer, block size and wait mode, and tells the DMA expert all that both directions tell.
  // False: an error, and there may be no expert.
  bool configureDMA(tStatus2& status);
  void setBusOptions(tDirection direction, tStatus2& status);  // size and count of bulk transfers
  void setDataPath(tStatus2& status);
  nKVPUQDR100::tDMAConfigParamBlock describeWords(tStatus2& status) const;
  bool isEndless() const { return deviceNode->sampleMode == kContinuous || deviceNode->isRetriggered != 0; }
  tWString getHostName() const;

  std::unique_ptr<nKVPUQDX100::iDMADataTransferExpert> dma;

 private:
  void setWaiting(tStatus2& status);

  const tSide side;
  nKVQYEL200::tTerminal terminalWithoutStream;
};
}
