#pragma once
#include "kvjwr/digitalSettings.h"
#include "kvjwx/iDigControlProviderExpert.h"
#include "kvjwx/tChannelGroup.h"
#include "kvqyel/tTerminal.h"

namespace nKVJWX100 {
class iDigStreamBuilder : public virtual nKVQYEL200::iTerminalProviderExpert {  // settings of the task's sample stream
 public:
  virtual void initialize(nKVVIQ200::iTaskFacade* task, iDigControlProviderExpert* controlProviderHost, tDigDeviceCapabilities* capabilities,
                          tLineTree* lineTree, tChannelGroup* channelGroup, tStatus2& status) = 0;
  virtual void compile(tStatus2& status) = 0;
  virtual void removeSubdevice(tSubdeviceNode* subdevice, tStatus2& status) = 0;
  virtual void removeAllSettingsFromRuntime(tStatus2& status) = 0;
};

class tImmedDigSettingsBuilder : public virtual nKVVUX100::tObject {  // one immediate primitive for each subdevice
 public:
  tImmedDigSettingsBuilder();
  ~tImmedDigSettingsBuilder() override;
  virtual void initialize(nKVVIQ200::iTaskFacade* newTask, iDigControlProviderExpert* newHost, tDigDeviceCapabilities* newCapabilities,
                          tLineTree* newLineTree, tChannelGroup* newChannelGroup, const tNString& userModeSupervisorName, tStatus2& status);
  // Adds or updates the settings of each port that has lines, in ascending order; then calls `_setupControlProviderExpert` once.
  virtual void compile(tStatus2& status);
  virtual void removeSubdevice(tSubdeviceNode* subdevice, tStatus2& status);
  nKVJWR110::tImmedDigSettings* getSettings(u32 subdevice) const;  // null: none

 protected:
  virtual nKVJWR110::tImmedDigSettings* _createNewSettings(tStatus2& status) { return newObject<nKVJWR110::tImmedDigSettings>(status); }
  // Fills identifier and line mask; gives the supervisor class name. `name` and `flag` are passed through.
  virtual tNString _populateIDAndAdditionalSettings(nKVJWR110::tImmedDigSettings* settings, tSubdeviceNode* subdevice, nKVVUX100::tGUID device,
                                                    tNString& name, u32& flag, tStatus2& status);
  virtual void _setupControlProviderExpert(iDigControlProviderExpert* host, const tVector<u32>& subdeviceNumbers, const tVector<u32>& primitiveIDs,
                                           const tVector<u32>& userModePrimitiveIDs, tStatus2& status);

  nKVVIQ200::iTaskFacade* task = nullptr;
  iDigControlProviderExpert* controlProviderHost = nullptr;
  tDigDeviceCapabilities* capabilities = nullptr;
  tLineTree* lineTree = nullptr;
  tChannelGroup* channelGroup = nullptr;
  u32 streamDirection = 0;  // of the channel group, 0 input: buffered tasks choose their access kind by it

 private:
  struct tPort;
  std::map<u32, std::unique_ptr<tPort>> ports;  // by subdevice number
};
}
