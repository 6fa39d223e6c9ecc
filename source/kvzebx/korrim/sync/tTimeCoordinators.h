#pragma once
#include "kvtoq/iSynchronizationStrategy.h"
#include "synchronizationSettings.h"
#include "tSettingsManager.h"
#include "tSyncDomainCoordinator.h"

namespace nKVOVX100 {
// The primitives that choose the times of a task whose user gave none: for the start, and for a sync pulse before it. Of each pair
// one runs in this process and reads the clock; it tells the one on the kernel side, whose ID the time triggers of all devices have.
class tTimeCoordinators {
 public:
  explicit tTimeCoordinators(bool hasSyncPulse) : hasSyncPulse(hasSyncPulse) {}
  void initialize(iSettingsHost* host, tStatus2& status);
  // `lead`: from the pulse to the start. The first of them comes three seconds after the commit. It comes three seconds after
  // the call to start when that has passed, or when the task starts again.
  void commit(const tWString& timescaleURI, u32 tickPeriod, tTimescaleTime lead, tStatus2& status);
  void enumerateControlOperations(nKVTOQ100::tControlOperationList& commitList, nKVTOQ100::tControlOperationList& startList, tStatus2& status) const;

  u32 getStartID() const { return kernelStart.getPrimitiveID(); }
  u32 getSyncPulseID() const { return kernelPulse.getPrimitiveID(); }

 private:
  void addOperation(u32 code, nKVTOQ100::tControlOperationList& list, tStatus2& status) const;

  const bool hasSyncPulse;
  tSettingsManager<nKVOVR100::tEmptySettings> kernelPulse, kernelStart;
  tSettingsManager<nKVOVR100::tUserModeTimeSyncPulseCoordinatorSettings> pulse;
  tSettingsManager<nKVOVR100::tUserModeTimeTriggerCoordinatorSettings> start;
};
}
