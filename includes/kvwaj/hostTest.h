#pragma once
#include <memory>
#include "kvwaj/drivers.h"
#include "kvwaj/iRuntime.h"

namespace nHostTest {
class iKernelDriver {  // the kernel side, as the runtime layer sees it
 public:
  virtual ~iKernelDriver() = default;
  virtual nKVWAJ100::iPrimitiveSupervisor* createSupervisor(const tNString& className, nKVJOXT100::tStatus2& status) = 0;
  virtual void controlDevice(const nKVVUX100::tGUID& device, u32 code, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                             nKVWAJ100::tFixedSizeControlParameterBlock* reply, nKVJOXT100::tStatus2& status) = 0;
};
void setKernelDriver(iKernelDriver* driver);  // not owned; null: none, every request and supervisor fails with -200324

struct tDriverClasses {  // class names; "" for none
  tNString initializer;
  tNString client;
  tNString finalizer;
};
void addDriver(const nKVVUX100::tGUID& device, const tWString& deviceName, const tDriverClasses& classes);  // replaces an earlier one
void removeDriver(const nKVVUX100::tGUID& device);
// Brings the device up as the host does and gives its client, which stays the host's; a second call gives the same.
nKVVUX100::tObject* openDriver(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status);
void closeDriver(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status);  // takes it down, whatever the status holds

enum tRuntimeStep { kStepApply, kStepReserve, kStepCommit, kStepUncommit, kStepUnreserve, kStepControl };
void failRuntimeStep(tRuntimeStep step, i32 code);  // the next such step of any runtime gives the code and does nothing
void loseRuntimes();                                // all present runtimes report the state all ones
u32 getRuntimeCount();                              // not yet destroyed
u32 getRuntimePrimitiveIDCount();                   // not yet released

struct tRecordedSettings {
  tNString supervisorClassName;
  nKVWAJ100::tEnvironmentID environment;
  u32 runtimePrimitiveID = kAllOnes;
  u32 updateFlag = 0;
  std::shared_ptr<const nKVWAJ100::iPrimitiveSettings> settings;  // null: removed
};
struct tRecordedRequest {        // to a device or to a primitive of the kernel side
  nKVVUX100::tGUID device;       // null for a primitive
  tNString supervisorClassName;  // "" for a device
  u32 runtimePrimitiveID = kAllOnes;
  u32 code = 0;
  tVector<u8> request;
  tVector<u8> reply;
  i32 result = 0;
};
class tRecorder {  // records while it exists, whoever sends
 public:
  tRecorder();
  ~tRecorder();
  tRecorder(const tRecorder&) = delete;
  tRecorder& operator=(const tRecorder&) = delete;
  void clear();
  const tVector<tRecordedSettings>& getSettings() const { return settings; }  // in the order in which runtimes took them
  const tVector<tRecordedRequest>& getRequests() const { return requests; }
  tNString listRequests() const;  // "device 19, tBrindleBatchSupervisor 490, tBRXCartridgeSPISupervisor 1"
  template <class T>
  const T* findSettings(const tNString& supervisorClassName) const {  // the latest for this supervisor; null: none of class T
    for (std::size_t i = settings.size(); i-- > 0;)
      if (settings[i].settings && settings[i].supervisorClassName == supervisorClassName) return dynamic_cast<const T*>(settings[i].settings.get());
    return nullptr;
  }

 private:
  friend void recordSettings(const tRecordedSettings& settings);
  friend void recordRequest(const tRecordedRequest& request);
  tVector<tRecordedSettings> settings;
  tVector<tRecordedRequest> requests;
};
void recordRequest(const tRecordedRequest& request);  // for kernel-side supervisors; device requests are recorded here
}
