#pragma once
#include <functional>
#include <memory>
#include "kvviq/iChannelExpert.h"
#include "kvviq/iDeviceExpert.h"
#include "kvwaj/iRuntime.h"

namespace nHostTest {
struct tTaskSettings {  // one runtime primitive of a task
  u32 runtimePrimitiveID = kAllOnes;
  tNString supervisorClassName;
  nKVWAJ100::tEnvironmentID environment;
  std::unique_ptr<nKVWAJ100::iPrimitiveSettings> settings;  // clone of the last add or update
  u32 updateFlag = kAllOnes;                                // of the last update; all ones: only added
  u32 updateCount = 0;
  bool isInRuntime = false;  // and the same as here, unless it has changed
  bool hasChanged = false;
};
class tTaskObject : public nKVVIQ200::iTaskFacade {  // the task object of every task; a test may make one alone
 public:
  explicit tTaskObject(const tWString& hostName = {}) : hostName(hostName) {}
  ~tTaskObject() override;
  tTaskObject(const tTaskObject&) = delete;
  tTaskObject& operator=(const tTaskObject&) = delete;

  const std::vector<std::unique_ptr<tTaskSettings>>& getTaskSettings() const { return taskSettings; }  // in the order of adding
  template <class T>
  const T* findSettings(std::size_t index = 0) const {  // the index-th settings object of a class; null: none
    for (const auto& one : taskSettings)
      if (const T* found = dynamic_cast<const T*>(one->settings.get()); found && index-- == 0) return found;
    return nullptr;
  }
  u32 getUsedIDCount() const;                                     // runtime primitive IDs not yet released
  nKVWAJ110::iRuntime* getRuntime(nKVJOXT100::tStatus2& status);  // made when it is first needed, destroyed with the task object
  void applyChanges(nKVJOXT100::tStatus2& status);                // gives the runtime what was added, updated and removed since the last time
  void setReserved(bool value) { isReserved = value; }            // attributes locked, control operations possible
  void setRunning(bool value) { hasStarted = value; }
  // The expert is not owned; null: the task has no such channel any more.
  void setChannelExpert(const tCIWString& name, nKVVIQ200::iChannelExpert* expert, nKVJOXT100::tStatus2* status = nullptr);
  tVector<tCIWString> getChannelUsers(const tCIWString& name) const;
  tWString name;
  // Answers control operations in place of the runtime, reserved or not.
  std::function<void(const nKVWAJ100::tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                     nKVWAJ100::tFixedSizeControlParameterBlock* reply, nKVJOXT100::tStatus2& status)>
      controlHandler;
  // Makes the hidden channels that experts ask for; without it only their names and users are kept.
  std::function<nKVVIQ200::iChannelExpert*(const nKVVIQ200::tLocalChannelSpecification& specification, nKVJOXT100::tStatus2& status)> channelMaker;
  // Disables a hidden channel that has lost its last user; take it away before the device experts go.
  std::function<void(const tCIWString& name, nKVJOXT100::tStatus2& status)> channelDisabler;

  bool areAttributesLocked(nKVJOXT100::tStatus2&) override { return isReserved; }
  u32 isRemote(nKVJOXT100::tStatus2&) override { return !hostName.empty(); }
  tWString& getHostName(tWString& name) override { return name = hostName; }
  u32 createRuntimePrimitiveID(nKVJOXT100::tStatus2& status) override;
  void releaseRuntimePrimitiveID(u32 runtimePrimitiveID, nKVJOXT100::tStatus2& status) override;
  void addPrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const tNString& supervisorClassName,
                            const nKVWAJ100::tEnvironmentID& environment, nKVJOXT100::tStatus2& status) override;
  void removePrimitiveSettings(u32 runtimePrimitiveID, const nKVWAJ100::tEnvironmentID& environment, nKVJOXT100::tStatus2& status) override;
  void updatePrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const nKVWAJ100::tEnvironmentID& environment, u32 updateFlag,
                               nKVJOXT100::tStatus2& status) override;
  void performControlOperation(const nKVWAJ100::tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                               nKVWAJ100::tFixedSizeControlParameterBlock* reply, nKVJOXT100::tStatus2& status) override;
  u32 canPerformControlOperations(nKVJOXT100::tStatus2&) override { return isReserved || controlHandler; }
  bool isRunning(nKVJOXT100::tStatus2&) override { return hasStarted; }
  u32 getDescriptionCode() override { return 0; }
  tWString getDescription() override { return name; }
  u32 getDescriptionContext() override { return 0; }
  nKVVIQ200::iChannelExpert* getChannelExpert(const tCIWString& name, nKVJOXT100::tStatus2& status) override;
  u32 hasChannel(const tCIWString& name, nKVJOXT100::tStatus2& status) override;
  void addHiddenChannel(const nKVVIQ200::tLocalChannelSpecification& specification, const tCIWString& user, nKVJOXT100::tStatus2& status) override;
  void addChannelUser(const tCIWString& name, const tCIWString& user, nKVJOXT100::tStatus2& status) override;
  void releaseChannelUser(const tCIWString& name, const tCIWString& user, nKVJOXT100::tStatus2& status) override;

 private:
  struct tChannel {
    tCIWString name;
    tVector<tCIWString> users;
    nKVVIQ200::iChannelExpert* expert = nullptr;
    bool isHidden = false;  // goes with its last user
  };
  tChannel* findChannel(const tCIWString& name);
  void addChannel(tChannel channel, nKVJOXT100::tStatus2& status);
  void dropTaskSettings(u32 runtimePrimitiveID, nKVJOXT100::tStatus2& status);

  tWString hostName;
  nKVWAJ110::iRuntime* runtime = nullptr;
  bool isReserved = false, hasStarted = false;
  std::vector<u32> usedIDs;
  std::vector<std::unique_ptr<tTaskSettings>> taskSettings;
  std::vector<std::unique_ptr<tTaskSettings>> removedSettings;  // that the runtime still has
  std::vector<tChannel> channels;
};
}
