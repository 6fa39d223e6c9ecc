#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvwaj/identifiers.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVDUZ220 {
// Takes the settings of primitives on their way to a runtime, which gets them at the next reserve. A task is one; the library has its own for work
// without a task.
class iPrimitiveSettingsManager : public virtual nKVVUX100::tObject {
 public:
  virtual u32 isRemote(nKVJOXT100::tStatus2& status) = 0;  // 1: the host is another machine
  virtual tWString& getHostName(tWString& hostName) = 0;   // fills the argument and gives it back; "": this machine
  // Unique in the process; all ones on an error. The caller releases it, which also drops the settings that stand under it.
  virtual u32 createRuntimePrimitiveID(nKVJOXT100::tStatus2& status) = 0;
  virtual void releaseRuntimePrimitiveID(u32 id, nKVJOXT100::tStatus2& status) = 0;
  // Keeps a clone under the ID that the settings carry. An empty class name: settings that nobody consumes.
  virtual void addPrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const tNString& supervisorClassName,
                                    const nKVWAJ100::tEnvironmentID& environment, nKVJOXT100::tStatus2& status) = 0;
  // Does nothing for an ID that was never added.
  virtual void removePrimitiveSettings(u32 runtimePrimitiveID, const nKVWAJ100::tEnvironmentID& environment, nKVJOXT100::tStatus2& status) = 0;
  // Replaces the clone. An ID that was never added: -50150.
  virtual void updatePrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const nKVWAJ100::tEnvironmentID& environment, u32 updateFlag,
                                       nKVJOXT100::tStatus2& status) = 0;
};
class iDescriptivePrimitiveSettingsManager : public virtual iPrimitiveSettingsManager {  // tells as well who owns the primitives
 public:
  virtual u32 getDescriptionCode() = 0;
  virtual tWString getDescription() = 0;
  virtual u32 getDescriptionContext() = 0;
};
}
