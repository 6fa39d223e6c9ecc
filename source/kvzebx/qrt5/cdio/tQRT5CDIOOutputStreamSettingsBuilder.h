#pragma once
#include "outputSettings.h"
#include "tDMAStreamBuilder.h"

namespace nKVOVX100 {
// The stream of output lines that a sample clock takes from a buffer, and a second one that reads their first port back.
class tQRT5CDIOOutputStreamSettingsBuilder : public tDMAStreamBuilder {
 public:
  tQRT5CDIOOutputStreamSettingsBuilder();
  void compile(tStatus2& status) override;
  void addTerminals(tTerminalAdder& adder, u32& changed, tStatus2& status) override;
  void removeAllSettingsFromRuntime(tStatus2& status) override;

 protected:
  void setUp(tStatus2& status) override;
  tPrimitiveRegistration& getTransfer() override { return dmaSettings; }
  nKVPUQDX100::iDMADataTransferExpert* createDMAExpert(tStatus2& status) override;
  virtual u32 getDeviceBufferSamples() const { return capabilities->digitalExtension->outputBufferSize; }
  virtual u32 getDeviceBufferBytes() const { return getDeviceBufferSamples() * getWordSize(); }

  tSettingsManager<nKVOVR100::tOutputDMATransferSettings> dmaSettings;

 private:
  void configureGeneration(tStatus2& status);
  void configureConnection(tStatus2& status);
  void commitTransfer(tStatus2& status);
  void compileReadBack(tStatus2& status);

  tSettingsManager<nKVJWR100::tImmedDigStreamSettings> readBackReader;
  tSettingsManager<nKVJWR100::tDigStreamSettings> readBackStream;
  tStreamFlavor readBackFlavor;
  nKVQYEL200::tTerminal readBackTerminal;
};
}
