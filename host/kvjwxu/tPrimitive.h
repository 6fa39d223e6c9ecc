#pragma once
#include "kvviq/iTaskFacade.h"

namespace nKVJWX100 {
using nKVJOXT100::tStatus2;

// One primitive of the kernel side in a task: its ID from the first time that it is needed, and its settings. Its end takes back both.
class tPrimitive {
 public:
  tPrimitive() = default;
  tPrimitive(const tPrimitive&) = delete;
  tPrimitive& operator=(const tPrimitive&) = delete;
  ~tPrimitive() {
    tStatus2 dropped;  // nobody is left to hear of it
    withdraw(dropped);
    if (id != kAllOnes) task->releaseRuntimePrimitiveID(id, dropped.clear());
  }

  void commit(nKVVIQ200::iTaskFacade& owner, nKVWAJ100::iPrimitiveSettings& settings, const tNString& supervisor, tStatus2& status) {
    supervisor.checkAllocation(status);
    if (status.isFatal()) return;
    task = &owner;
    if (id == kAllOnes) id = task->createRuntimePrimitiveID(status);
    settings.setRuntimePrimitiveID(id, status);
    if (isAdded) return task->updatePrimitiveSettings(settings, environment, kUpdateFlag, status);
    task->addPrimitiveSettings(settings, supervisor, environment, status);
    isAdded = !status.isFatal();
  }
  void withdraw(tStatus2& status) {
    if (isAdded) task->removePrimitiveSettings(id, environment, status);
    if (!status.isFatal()) isAdded = false;
  }
  u32 getID() const { return id; }

  const nKVWAJ100::tEnvironmentID environment{kKernelSide, 0};

 private:
  static constexpr u32 kKernelSide = 2, kUpdateFlag = 1;
  nKVVIQ200::iTaskFacade* task = nullptr;
  u32 id = kAllOnes;
  bool isAdded = false;
};
}
