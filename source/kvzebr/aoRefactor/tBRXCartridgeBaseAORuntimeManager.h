#pragma once
#include "iAORuntimeManager.h"
#include "tControlTarget.h"
#include "tModuleProcessor.h"
#include "tRouteSet.h"
#include "tRuntimeHolder.h"

namespace nKVOVR100 {
// What every manager of a module's outputs has in the host's runtime layer: the module's program with its data memory, and the routes
// of its convert signal. Derived ones add their own primitives.
class tOutputRuntime {
 public:
  static constexpr u32 kWriteDataMemory = 703;  // address, number of words, the words

  tOutputRuntime(const tNString& hostName, const tDeviceIdentity& module, tStatus2& status) : module(module), holder(hostName, status) {}
  virtual ~tOutputRuntime() = default;

  void setUpProcessor(tStatus2& status);
  void setUpConvertRoutes(tStatus2& status);
  void addRouteToSlot(const tCIWString& source, const char* signal, tStatus2& status);

  // The way up. Each step goes on from where an earlier try has stopped.
  void commit(tStatus2& status);
  void connectRoutes(tStatus2& status);
  void load(const tVector<tControlOperation>& operations, const tVector<tControlOperation>& unload, tStatus2& status);  // may be repeated
  bool isLoaded() const { return hasLoaded; }
  virtual void tearDown(tStatus2& status);  // the way back; runs whatever the status holds

  tControlTarget getTarget(const tPrimitiveRegistration& primitive) const { return {holder.getRuntime(), primitive.getPrimitiveID()}; }

  const tDeviceIdentity module;
  tRuntimeHolder holder;
  tModuleProcessor program;
  tSettingsManager<tBRXCartridgeDataMemorySettings> dataMemory;

 private:
  tCIWString nameSlotTerminal(const char* signal, tStatus2& status);

  tRouteSet routes;
  u32 routeCount = 0;
  bool isApplied = false, areRoutesConnected = false, hasLoaded = false;
};

// Base of the classes that set a module's outputs without a task. By itself it only makes a runtime, and refuses all else with -50256.
class tBRXCartridgeBaseAORuntimeManager : public iAORuntimeManager {
 public:
  ~tBRXCartridgeBaseAORuntimeManager() override;

  void initialize(const tNString& hostName, const tGUID& module, const tProductDescriptor& product, tStatus2& status) override;
  void loadValues(u32 address, const tVector<u8>& image, tStatus2& status) override;
  void start(tStatus2& status) override;
  void writeOutputs(tStatus2& status) override;
  void stop(tStatus2& status) override;

 protected:
  // With all of its primitives and routes. After an error it is dropped.
  virtual std::unique_ptr<tOutputRuntime> createRuntime(const tNString& hostName, const tDeviceIdentity& module, tStatus2& status);
  template <class T>
  T* requireRuntime(tStatus2& status) const {  // T: as `createRuntime` has made it; null: an error, -50150 without `initialize`
    if (!runtime) status.setCode(kStatusUnexpected, "kvovru");
    return status.isFatal() ? nullptr : static_cast<T*>(runtime.get());
  }
  void tearDown(tStatus2& status);  // runs whatever the status holds; `initialize` may follow

 private:
  std::unique_ptr<tOutputRuntime> runtime;
};

// A manager that leaves the work to its runtime, a `tOutputRuntime` with `loadValues`, `start` and `write`.
template <class tRuntime>
class tAORuntimeManagerOf : public tBRXCartridgeBaseAORuntimeManager {
 public:
  void loadValues(u32 address, const tVector<u8>& image, tStatus2& status) override {
    if (auto* outputs = requireRuntime<tRuntime>(status)) outputs->loadValues(address, image, status);
  }
  void start(tStatus2& status) override {
    if (auto* outputs = requireRuntime<tRuntime>(status)) outputs->start(status);
  }
  void writeOutputs(tStatus2& status) override {
    if (auto* outputs = requireRuntime<tRuntime>(status)) outputs->write(status);
  }
  void stop(tStatus2& status) override { tearDown(status); }

 private:
  std::unique_ptr<tOutputRuntime> createRuntime(const tNString& hostName, const tDeviceIdentity& module, tStatus2& status) override {
    return std::unique_ptr<tOutputRuntime>(newObject<tRuntime>(status, hostName, module, status));
  }
};
}
