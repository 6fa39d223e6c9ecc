#pragma once
#include "kvduz/tRouteSpecifier.h"
#include "runtimeNames.h"
#include "tSettings.h"

namespace nKVHARLEK_1_0 {
enum tWhere : u32 { kInProcess = 1, kInKernel = 2 };

// Goes to the host with each update of settings. The host keeps it beside them; each class of settings has its own habit.
enum tUpdateFlag : u32 { kUpdateFlagClear, kUpdateFlagSet };

inline constexpr i32 kRuntimeUser = 267;  // the description code of whoever works with a module outside of a task

struct tSupervisorPlace {       // who carries out a primitive, and where
  const char* supervisor = "";  // class name
  const char* kind = "";        // with `index` and the device, the first identifier in the settings' `fields`; "": there is none to fill
  i32 index = 0;
  tWhere where = kInKernel;
  u32 second = 0;  // the environment's second number: 10 for other hosts and powered sensors
};
}

namespace nKVOVR100 {
// Hands the settings of one primitive to the host, whatever their class; sessions hold their children by it. `initialize` comes first. The manager
// owns the settings, but not the host.
class iRuntimeSettingsManager {
 public:
  virtual ~iRuntimeSettingsManager() = default;
  // `device` and `place` fill the first identifier of the settings.
  virtual void initialize(iSettingsHost* host, const tGUID& device, const tSupervisorPlace& place, tStatus2& status) = 0;
  virtual void commit(tStatus2& status, u32 updateFlag) = 0;  // the first adds, later ones update
  virtual void uncommit(tStatus2& status) = 0;
  virtual nKVWAJ100::iPrimitiveSettings* getPrimitiveSettings(tStatus2& status) = 0;
  virtual u32 getRuntimePrimitiveID(tStatus2& status) const = 0;
};
}

namespace nKVHARLEK_1_0 {
// What the managers of all settings classes share: the primitive's ID, its supervisor, and whether the host has the settings.
class tPrimitiveRegistration : public nKVOVR100::iRuntimeSettingsManager {
 public:
  tPrimitiveRegistration() = default;
  tPrimitiveRegistration(const tPrimitiveRegistration&) = delete;
  tPrimitiveRegistration& operator=(const tPrimitiveRegistration&) = delete;
  ~tPrimitiveRegistration() override;  // gives the ID back, and leaves the settings with the host

  void initialize(iSettingsHost* newHost, const tGUID& device, const tSupervisorPlace& place, tStatus2& status) override;
  void commit(tStatus2& status, u32 updateFlag) override;  // an add that failed counts: the next commit updates
  void uncommit(tStatus2& status) override;
  u32 getRuntimePrimitiveID(tStatus2&) const override { return primitiveID; }
  u32 getPrimitiveID() const { return primitiveID; }  // all ones: none
  bool isCommitted() const { return isAdded; }

 protected:
  virtual tGeneralIdentifier* getIdentifier() = 0;
  void release(tStatus2& status);  // gives the ID back and forgets the host

  iSettingsHost* host = nullptr;  // not owned; null before `initialize`
  bool isAdded = false;

 private:
  tNString supervisor;
  nKVWAJ100::tEnvironmentID environment;
  u32 primitiveID = kAllOnes;
};

template <class S>
class tSettingsManager : public tPrimitiveRegistration {  // one settings object and its runtime primitive; does nothing before `initialize`
 public:
  S& getSettings() { return settings; }
  const S& getSettings() const { return settings; }
  nKVWAJ100::iPrimitiveSettings* getPrimitiveSettings(tStatus2&) override { return &settings; }

 private:
  tGeneralIdentifier* getIdentifier() override {
    if constexpr (requires { settings.getIdentifier(); }) return settings.getIdentifier();
    return nullptr;
  }
  S settings;
};

// A settings manager for work without a task, over a runtime of one's own, which it leaves as it found it.
template <class S>
class tRuntimeSettingsManager : public tSettingsManager<S> {
 public:
  ~tRuntimeSettingsManager() override {
    tStatus2 dropped;  // nobody is left to hear of it
    finalize(dropped);
  }
  void commit(tStatus2& status, u32 updateFlag) override {  // an add that failed is tried again
    const bool wasAdded = this->isAdded;
    tSettingsManager<S>::commit(status, updateFlag);
    if (status.isFatal()) this->isAdded = wasAdded;
  }
  void finalize(tStatus2& status) {  // withdraws the settings; `initialize` may follow
    if (status.isFatal()) return;
    this->uncommit(status);
    this->release(status);
  }
};

// The same for a route of `tRoutingSession`. A route deals with the host by itself.
template <>
class tRuntimeSettingsManager<nKVDUZ220::tRouteSpecifier> : public nKVOVR100::iRuntimeSettingsManager {
 public:
  void initialize(iSettingsHost*, const tGUID&, const tSupervisorPlace&, tStatus2& status) override { refuse(status); }
  void commit(tStatus2& status, u32) override { refuse(status); }
  void uncommit(tStatus2& status) override { refuse(status); }
  void finalize(tStatus2& status) { refuse(status); }
  nKVWAJ100::iPrimitiveSettings* getPrimitiveSettings(tStatus2& status) override { return refuse(status), nullptr; }
  u32 getRuntimePrimitiveID(tStatus2& status) const override { return route.getCommitControlOperation(status).runtimePrimitiveID; }
  nKVDUZ220::tRouteSpecifier& getSettings() { return route; }

 private:
  static void refuse(tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
  nKVDUZ220::tRouteSpecifier route;
};
}
