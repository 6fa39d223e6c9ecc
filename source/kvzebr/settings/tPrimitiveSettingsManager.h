/*
 * Passes what it is asked on to two objects: a runtime that gives out and takes back IDs, and a
 * change list that receives settings. It keeps no record of either, so callers must pair each ID
 * and each addition with its return or removal themselves.
 */
#pragma once
#include "tSettingsManager.h"

namespace nKVOVR100 {
// Settings managers and routes reach a runtime of one's own through it, as they reach a task through the task object.
class tPrimitiveSettingsManager : public nKVDUZ220::iDescriptivePrimitiveSettingsManager {
 public:
  using tChanges = nKVWAJ100::iRuntimeSpecificationChangeList;
  // Both objects must outlive this one. The change list is needed for adding, removing and
  // updating, whereas the runtime may be null.
  tPrimitiveSettingsManager(const tWString& hostName, iRuntime* runtime, tChanges* changes)
      : hostName(hostName), runtime(runtime), changes(changes) {}

  u32 isRemote(tStatus2& status) override;
  tWString& getHostName(tWString& filled) override { return filled = hostName; }
  u32 createRuntimePrimitiveID(tStatus2& status) override { return runtime ? runtime->createRuntimePrimitiveID(status) : kAllOnes; }
  // Needs a runtime, which holds as long as callers skip IDs of all ones, as
  // tPrimitiveRegistration::release does.
  void releaseRuntimePrimitiveID(u32 id, tStatus2& status) override { runtime->releaseRuntimePrimitiveID(id, status); }
  void addPrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const tNString& supervisor, const nKVWAJ100::tEnvironmentID& environment,
                            tStatus2& status) override {
    changes->addPrimitiveSettings(settings, supervisor, environment, status);
  }
  void removePrimitiveSettings(u32 id, const nKVWAJ100::tEnvironmentID& environment, tStatus2& status) override {
    changes->removePrimitiveSettings(id, environment, status);
  }
  void updatePrimitiveSettings(const nKVWAJ100::iPrimitiveSettings& settings, const nKVWAJ100::tEnvironmentID& environment, u32 updateFlag,
                               tStatus2& status) override {
    changes->updatePrimitiveSettings(settings, environment, updateFlag, status);
  }
  u32 getDescriptionCode() override { return kRuntimeUser; }
  tWString getDescription() override { return u"Calibration"; }
  u32 getDescriptionContext() override { return 0; }

 private:
  tWString hostName;
  iRuntime* runtime;  // neither is owned; without a runtime there are no IDs
  tChanges* changes;
};
}
