#pragma once
#include "expertInterfaces.h"
#include "synchronizationSettings.h"
#include "tRouteSet.h"
#include "tSettingsManager.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
inline constexpr i32 kErrorTimescalesDiffer = -209837;

struct tTimeTriggerKeys {
  tAttributeKey<i32> timescale;
  tAttributeKey<tJZTimeAbsolute> time;
  tAttributeKey<u32> coordinatorID;  // of the owner, if it has it: a strategy's primitive that sets the time instead
};
inline constexpr tTimeTriggerKeys kStartTimeKeys{kStartTriggerTimescale, kStartTriggerTime, kStartTriggerCoordinatorID};
inline constexpr tTimeTriggerKeys kArmStartTimeKeys{kArmStartTimescale, kArmStartTime, kStartTriggerCoordinatorID};
inline constexpr tTimeTriggerKeys kSyncPulseTimeKeys{kSyncPulseTimescale, kSyncPulseTime, kSyncPulseCoordinatorID};

// For the owner's deferred routing, whose `destinationQueryPrimitiveID` is its subsystem or its sync-pulse generator.
inline constexpr tSupervisorPlace kTimeTriggerRouting{.supervisor = "nKVOVR100::tUnknownTimeTriggerDeferredRoutingSupervisor", .where = kInProcess};
inline constexpr tSupervisorPlace kTimeSyncPulseRouting{.supervisor = "nKVOVR100::tUnknownTimeSyncPulseDeferredRoutingSupervisor",
                                                        .where = kInProcess};

// A start, an arm start or a sync pulse that comes when the clock of the chassis reaches a time. Its owner makes the route, and
// initializes, clears, commits and lists the deferred routing.
class tChassisTimeTriggerSubExpert : public iBRXChassisTriggerSubExpert {
 public:
  explicit tChassisTimeTriggerSubExpert(const tTimeTriggerKeys& keys)
      : timescale(keys.timescale), time(keys.time), coordinatorKey(keys.coordinatorID) {}
  // Adds its two attributes to the map, before the defaults are applied; there it also finds those of the sync domain.
  // Map and routing outlive it. Only on a chassis that keeps time may the other operations follow.
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, tZEBAttributeMap& ownerAttributes,
                  tSettingsManager<tDeferredRoutingSettings>& ownerRouting, tStatus2& status);

  void prepare(tStatus2& status) override;                     // names itself to the routing as the source
  void compile(tRouteEnds& route, tStatus2& status) override;  // fills `source` and `deferred`, commits its settings; includes `prepare`
  // By all but kControlStop. Before a start whose time has passed since the verify: -209840.
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const override;

  tAttribute<i32> timescale;
  tAttribute<tJZTimeAbsolute> time;

 private:
  u64 computeTicks(tStatus2& status);
  u64 readClock(tStatus2& status) const;  // of the chassis, in ticks; 0: nobody knows

  const tAttributeKey<u32> coordinatorKey;
  iTaskFacade* task = nullptr;
  tZEBAttributeMap* attributes = nullptr;
  tSettingsManager<tDeferredRoutingSettings>* routing = nullptr;
  u32 tickPeriod = 0;  // ns
  u64 verifiedAt = 0;  // by the clock of the chassis; its own timescale also allows times before that
  bool isSimulated = false;
  tSettingsManager<nKVOVR100::tChassisCorratTimeTriggerSettings> trigger;
};

// For a timing expert whose sync pulse comes by time, after that is compiled. If the start comes by time too, both must be on one
// timescale (-209837), and where the domain is the expert's own the start must leave the converters their time to settle (-209841).
void checkSyncPulseBeforeStart(tZEBAttributeMap& attributes, bool isDomainOwn, tStatus2& status);
}
