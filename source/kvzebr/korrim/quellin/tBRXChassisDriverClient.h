#pragma once
#include "kvyudk/dmaEndpointBufferSizes.h"
#include "tAttributeReflector.h"
#include "tControlTarget.h"

namespace nKVOVR100 {
// Serves a chassis while it is open: the host asks it for attributes, for a reset and for the sizes of DMA buffers.
class tBRXChassisDriverClient : public virtual nKVWAJ120::iDriverClient,
                                public virtual nKVWAJ100::iDriverClientCompatibilityAdapter,
                                public virtual nKVYUDK100::iDMAEndpointBufferSizeAccessor {
 public:
  void initialize(tDriverProxy& device, tStatus2& status) override;
  void finalize(tStatus2& status) override;
  void reset(tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void preReset(tStatus2& status) override;
  void postReset(tStatus2& status) override;
  void getDMAEndpointBufferSizes(tVector<u32>& sizes, tStatus2& status) override;

 protected:
  virtual void sendReset(tStatus2& status);  // the reset itself, among the steps of `reset`
  tControlTarget getDriver() const { return tControlTarget(proxy.get()); }

  std::unique_ptr<tDriverProxy> proxy;  // null until `initialize` has succeeded: requests then fail
  tGUID chassis;
  tNString hostName;      // "": this host
  tWString wideHostName;  // the same
  bool isSimulated = false;
  bool isDetectionUsed = false;                 // the driver looks for the modules of the chassis
  const tProductDescriptor* product = nullptr;  // of a chassis; not null while there is a proxy
  tAttributeReflector attributes;

 private:
  void interruptDetection(tStatus2& status);
  void recoverModules(tStatus2& status);
  void resetModuleClients(tStatus2& status);

  std::optional<tVector<u32>> bufferSizes;
};
}
