#pragma once
#include "kvgufu/sync.h"
#include "kvhuv/moduleClients.h"
#include "tHiddenTask.h"

namespace nKVOVR100 {
// Finds out which synchronization ports are cabled to each other: sends pulses out of each and counts on the inputs, which are the ports 0.
class tBRXSyncDeviceClient : public virtual nKVHUV100::iSyncConnectionsConfigurationStrategy,
                             public virtual nKVHUV100::iRemoteTargetSupportInitialization {
 public:
  tBRXSyncDeviceClient();
  ~tBRXSyncDeviceClient() override;

  void initializeRemoteTargetSupport(const nKVQY100::tURL& newTarget, tStatus2& status) override;
  void detectSyncConnections(const std::set<tCIWString>& portNames, tVector<tCIWString>& connections, tStatus2& status) override;
  void abortSyncConnectionDetection(tStatus2& status) override;  // ends at the next output port, or that of the next detection
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

 private:
  struct tPort {
    bool allocationFailed() const { return name.allocationFailed() || module.allocationFailed() || chassis.allocationFailed(); }
    tCIWString name, module, chassis;
  };
  using tPorts = tVector<tPort>;
  struct tInput {
    tHiddenTask task;
    const tPort* port;
  };

  void findPorts(const std::set<tCIWString>& names, tPorts& inputs, tPorts& outputs, tStatus2& status) const;
  void createOutput(const tPort& port, tStatus2& status);
  void startInput(const tPort& port, u32 counter, tStatus2& status);
  void sendPulses(tStatus2& status);
  const tPort* findCabledInput(const tPort& source, const tPorts& ports, tStatus2& status);
  void destroyInputs(tStatus2& status);

  iSyncObject* lock = nullptr;  // of the next three
  tHiddenTask output;
  std::vector<tInput> inputs;
  bool isAborted = false;
  nKVQY100::tURL target;
};
}
