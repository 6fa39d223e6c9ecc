#pragma once
#include "kvhuv/moduleClients.h"
#include "tModuleProcessor.h"
#include "tRuntimeHolder.h"

namespace nKVOVR100 {
// Carries requests for sensor data sheets to a module, each through a runtime of its own. What `a` and `b` choose is the module's matter.
class tTEDSRuntimeManager : public virtual nKVHUV100::iTEDSCommunicator {
 public:
  void initialize(const tNString& newHostName, const tGUID& newDevice, const tProductDescriptor& newProduct, tStatus2& status);

  void readTEDSBytes(u32 a, u32 count, u32 b, u8* buffer, tStatus2& status) override;
  void writeTEDSBytes(u32 a, u32 b, u32 count, const u8* bytes, tStatus2& status) override;
  void readTEDSBlockA(u32 a, u8* eightBytes, tStatus2& status) override;
  void readTEDSBlockB(u32 a, u8* eightBytes, tStatus2& status) override;
  void writeTEDSBlock(u32 a, const u8* eightBytes, tStatus2& status) override;
  u32 queryTEDSValue(u32 a, tStatus2& status) override;

 protected:
  virtual void setUpModule(tModuleProcessor& /*processor*/, iSettingsHost* /*host*/, tStatus2&) {}  // what the requests pass on their way

  tNString hostName;
  tGUID device;
  const tProductDescriptor* product = nullptr;  // null until `initialize` has succeeded

 private:
  template <class tWork>
  void runWithDataSheets(const tWork& work, tStatus2& status);
};

// Reaches the data sheets of sensors through the module's processor, which runs a program for that. The module's driver client makes it.
class tBRXCartridgeTEDSRuntimeManager : public tTEDSRuntimeManager {
 protected:
  void setUpModule(tModuleProcessor& processor, iSettingsHost* host, tStatus2& status) override;
};
}
