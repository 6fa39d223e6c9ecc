#pragma once
#include "digitalSettings.h"
#include "tDMAStreamBuilder.h"

namespace nKVOVX100 {
// The stream of input lines that a sample clock or change detection samples into a buffer.
class tQRT5CDIOInputStreamSettingsBuilder : public tDMAStreamBuilder {
 public:
  tQRT5CDIOInputStreamSettingsBuilder();
  void compile(tStatus2& status) override;

 protected:
  void setUp(tStatus2& status) override;
  tPrimitiveRegistration& getTransfer() override { return dmaSettings; }
  nKVPUQDX100::iDMADataTransferExpert* createDMAExpert(tStatus2& status) override;
  virtual void compileChangeDetection(tVector<tChangeMasks> /*byPort*/, tStatus2&) {}  // only a chassis has settings for it

  tSettingsManager<nKVOVR100::tQRT5InputDMATransferSettings> dmaSettings;

 private:
  void configureConnection(tStatus2& status);
};
}
