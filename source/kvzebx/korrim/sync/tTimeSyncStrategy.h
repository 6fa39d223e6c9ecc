#pragma once
#include "tBRXMixedBaseSyncStrategy.h"
#include "tTimeCoordinators.h"

namespace nKVOVX100 {
// The frame of the strategies that need no wires: the devices join one sync domain, and each starts itself at the same time.
// A hybrid one also takes devices that keep no time, and gives them the master's signals.
class tTimeSyncStrategy : public tBRXMixedBaseSyncStrategy {
 public:
  void initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tStatus2& status) override;
  u32 accepts(tStatus2& status) override;  // sets the domain up; when that fails, it tells all devices that no strategy need try again
  void analyzeTiming(tStatus2& status) override;
  void enumerateControlOperations(nKVTOQ100::tControlOperationList& commit, nKVTOQ100::tControlOperationList& start,
                                  nKVTOQ100::tControlOperationList& stop, nKVTOQ100::tControlOperationList& uncommit, tStatus2& status) override;

 protected:
  enum tReach { kByTimeAlone, kHybrid };
  struct tGroups {  // the master is in each
    tDeviceGroup all, byTime, bySignals;
  };
  tTimeSyncStrategy(tConverters converters, tReach reach) : converters(converters), reach(reach), coordinators(hasSyncPulse()) {}

  virtual bool hasIncompatibleClock(const tDeviceGroup& group, tStatus2& status) = 0;  // the user has asked for what only a wire can share
  virtual void shareTiming(const tGroups& groups, tStatus2& status) = 0;               // the heart of the analysis

  tGroups needGroups(tStatus2& status);
  void shareTimeTriggers(const tDeviceGroup& group, tStatus2& status);  // finds out which times are given
  bool isTimeOpen() const { return !isStartTimeGiven && !isSyncPulseTimeGiven; }
  // Where the time is open they choose it; tells the devices of the group either way.
  void commitTimeCoordinators(const tDeviceGroup& group, tTimescaleTime lead, tStatus2& status);

  const tConverters converters;
  const tReach reach;
  i32 channelType = kAnalogInput;
  const tSignalRules* rules = nullptr;  // of the task's kind; a hybrid strategy has them
  bool isStartTimeGiven = false, isSyncPulseTimeGiven = false;

 private:
  bool hasSyncPulse() const { return converters != tConverters::kClocked; }
  tGroups divide(tDeviceGroup all, tStatus2& status) const;
  bool hasIncompatibleTriggers(const tDeviceGroup& group, tStatus2& status);
  bool setupSyncDomain(const tDeviceGroup& group, tStatus2& status);  // true: it runs and is coherent

  tTimeCoordinators coordinators;
};
}
