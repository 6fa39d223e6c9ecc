#pragma once
#include <optional>
#include <set>

#include "kernel/wireForms.h"
#include "tSimulatedHost.h"

namespace nHostTest {
struct tEngineAnswers {  // to the request that asks which engine or generator is in use, by the index of the settings' identifier
  u32 request = 0;       // 0: none
  u16 byIndex[3] = {};
  u16 otherwise = 0;  // the settings leave the choice to the driver
};
struct tSupervisorRole {           // what a class of supervisor is to its device
  bool isSubsystem = false;        // runs from code 4100 on, since triggers come at once here; all others wait for code 2
  bool takesAnalogEngine = false;  // of the device, which has one
  bool startsDevice = false;       // timestamps tell its start
  tEngineAnswers engines = {};
};
struct tResource {  // hardware that only one runtime can have
  tGUID device;
  std::string_view name;
  i32 number = -1;  // -1: the device has one
  friend bool operator==(const tResource&, const tResource&) = default;
};

class tKernelSupervisor : public nKVWAJ100::iPrimitiveSupervisor {  // takes all settings and codes; others add what they answer
 public:
  tKernelSupervisor(std::shared_ptr<tSimulatedHost> host, const tNString& className, const tSupervisorRole& role);
  ~tKernelSupervisor() override;
  void initialize(const nKVWAJ100::iPrimitiveSettings& newSettings, nKVVUX100::tObject*, tStatus2& status) override {
    updateSettings(newSettings, status);
  }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& newSettings, tStatus2& status) override;
  void connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;
  void disconnect(tStatus2& status) override;
  void reserve(tStatus2& status) override;
  void unreserve(tStatus2&) override;
  void control(u32 code, tBlock* request, tBlock* reply, tStatus2& status) override;

  // For others, with the host locked.
  u32 getID() const { return id; }
  const tGUID& getDevice() const { return device; }
  u32 getIndex() const { return index; }
  const tSupervisorRole& getRole() const { return role; }
  const nKVWAJ100::iSupervisorLookup* getRuntime() const { return runtime; }  // null while it isn't reserved
  bool isRunning() const { return hasStarted && !hasStopped; }
  u32 getStartCount() const { return startCount; }
  std::optional<i64> getStartTime() const { return hasStarted ? std::optional(startTime) : std::nullopt; }  // ns since 1970
  u64 getMarked(const char* name, u64 otherwise = 0) const;
  std::span<const u64> getAllMarked(const char* name) const;
  bool namesStream(u32 streamID) const;
  template <class T>
  const T* getSettings() const {
    return dynamic_cast<const T*>(settings.get());
  }  // null: of another class

 protected:
  virtual std::span<const tRequestForm> getOwnRequests() const { return {}; }
  virtual void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status);  // with the host locked
  void checkTask(tStatus2& status);  // without the lock: an error when one of the task's devices or modules is gone
  static i64 readClock();            // ns since 1970

  const std::shared_ptr<tSimulatedHost> host;

 private:
  std::optional<tResource> findResource() const;
  void start();
  u16 findEngine() const;

  const tNString className;
  const tSupervisorRole role;
  std::shared_ptr<const nKVWAJ100::iPrimitiveSettings> settings;
  tWireFields fields;
  u32 id = kAllOnes;
  tGUID device;
  u32 index = kAllOnes;  // of the identifier that names the device
  const nKVWAJ100::iSupervisorLookup* runtime = nullptr;
  std::optional<tResource> taken;
  std::set<tGUID> taskDevices;  // all that its runtime names, modules too; filled when it is first needed
  bool hasStarted = false, hasStopped = false;
  u32 startCount = 0;
  i64 startTime = 0;
};
}
