#include "synchronizationSettings.h"
#include "tControlTarget.h"
#include "tSupervisor.h"
#include "timescaleTimes.h"

namespace nKVOVR100 {
using namespace nKVOVX100;

// Where a task by time leaves its start open, a coordinator chooses a time for all its devices: at the commit, and before each start.
// Only the first start keeps the time of the commit, if that is still far enough ahead. The coordinator on the kernel side, whose ID the time
// triggers have, is told each time.
template <class S>
class tTimeCoordinatorSupervisor : public tSupervisor<tTimeCoordinatorSupervisor<S>, S> {
 public:
  void commit(tControlBlock*, tControlBlock*, tStatus2& status) {
    scheduleTime(status);
    hasStartedSinceCommit = false;
  }
  void preStart(tControlBlock*, tControlBlock*, tStatus2& status) {
    if (!kernelCoordinator) status.setCode(kStatusNullReference, "kvovru");
    if (status.isFatal()) return;
    if (std::exchange(hasStartedSinceCommit, true) || !isStillRight(this->settings.coordinator, status)) scheduleTime(status);
  }
  static constexpr typename tTimeCoordinatorSupervisor::tStep kSteps[] = {{nKVWAJ100::kControlCommit, &tTimeCoordinatorSupervisor::commit},
                                                                          {nKVWAJ100::kControlPreStart, &tTimeCoordinatorSupervisor::preStart}};
  u64 getTicks() const { return ticks; }  // of the latest time

 protected:
  void findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override {
    kernelCoordinator = lookup.getPrimitiveSupervisor(this->settings.coordinator.coordinatorID, status);
  }
  virtual u64 chooseTicks(const tTimeCoordinatorRecord& record, tStatus2& status) const = 0;
  virtual bool isStillRight(const tTimeCoordinatorRecord& record, tStatus2& status) const = 0;  // the latest time

 private:
  void scheduleTime(tStatus2& status) {
    constexpr u32 kSetTimeRequest = 1300;
    if (!kernelCoordinator) status.setCode(kStatusNullReference, "kvovru");
    if (status.isFatal()) return;
    ticks = chooseTicks(this->settings.coordinator, status);
    tControlTarget(kernelCoordinator).send(kSetTimeRequest, std::tuple(ticks), status);
  }

  nKVWAJ100::iPrimitiveSupervisor* kernelCoordinator = nullptr;
  u64 ticks = 0;
  bool hasStartedSinceCommit = false;
};

// Starts its delay from now.
class tUserModeTimeTriggerCoordinatorSupervisor : public tTimeCoordinatorSupervisor<tUserModeTimeTriggerCoordinatorSettings> {
 public:
  void expectSyncPulse(u64 ticksBeforeStart) { lead = ticksBeforeStart; }

 private:
  u64 chooseTicks(const tTimeCoordinatorRecord& record, tStatus2& status) const override {
    const tTimescaleTime now = tSyncDomainCoordinator::getTimescaleTime(record.timescaleURI, status);
    const u128 start = countNanoseconds(now) + countNanoseconds({record.delaySeconds, record.delayNanoseconds});
    return countTicks(splitNanoseconds(start), record.tickPeriod, status);
  }
  // The devices need time to get ready for the sync pulse or the start. After a clock was set back the age wraps, and is too high as well.
  bool isStillRight(const tTimeCoordinatorRecord& record, tStatus2& status) const override {
    const u64 age = chooseTicks(record, status) - getTicks();
    return age <= (countTicks({record.delaySeconds, record.delayNanoseconds}, record.tickPeriod, status) - lead) / 2;
  }

  u64 lead = 0;
};

// Puts the sync pulse its delay before the start, whose coordinator must have had its turn.
class tUserModeTimeSyncPulseCoordinatorSupervisor : public tTimeCoordinatorSupervisor<tUserModeTimeSyncPulseCoordinatorSettings> {
 public:
  void connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override {
    if (status.isFatal()) return;
    start = objectCast<tUserModeTimeTriggerCoordinatorSupervisor>(lookup.getPrimitiveSupervisor(settings.timeTriggerCoordinatorID, status), status);
    tTimeCoordinatorSupervisor::connect(lookup, status);
  }

 private:
  u64 chooseTicks(const tTimeCoordinatorRecord& record, tStatus2& status) const override {
    const u64 lead = countTicks({record.delaySeconds, record.delayNanoseconds}, record.tickPeriod, status);
    start->expectSyncPulse(lead);
    return start->getTicks() - lead;
  }
  bool isStillRight(const tTimeCoordinatorRecord& record, tStatus2& status) const override { return getTicks() == chooseTicks(record, status); }

  tUserModeTimeTriggerCoordinatorSupervisor* start = nullptr;  // there as long as it is connected
};
}
KV_REGISTER_CLASS(nKVOVR100::tUserModeTimeTriggerCoordinatorSupervisor);
KV_REGISTER_CLASS(nKVOVR100::tUserModeTimeSyncPulseCoordinatorSupervisor);
