#pragma once
#include "tChassisTimeTriggerSubExpert.h"
#include "tSyncDomain.h"
#include "tTimestampList.h"

namespace nKVOVX100 {
// The deferred routing of a trigger that may come by time. Its owner clears it, compiles the trigger, and then settles it.
class tTimeTriggerRouting : public tSettingsManager<tDeferredRoutingSettings> {
 public:
  void open(iTaskFacade* task, const tDeviceIdentity& chassis, tStatus2& status);                    // does nothing where the chassis keeps no time
  void setSubsystemID(u32 primitiveID) { getSettings().destinationQueryPrimitiveID = primitiveID; }  // who knows the timing engine
  void clear(tStatus2& status) { getSettings().clearRouteSpecifiers(status); }
  void settle(bool isInUse, tStatus2& status);  // not in use: withdrawn, or the runtime would still reserve the route of an earlier compile
};

struct tCommonTimeRules {                     // where the timing experts of a chassis differ
  std::span<const tTimestampRow> timestamps;  // in the order in which they are compiled, committed and started
  tTimestampOrder order = {};
  bool canBeForbidden = true;  // a strategy may keep the chassis from making a sync domain of its own
};

// What ties the timing of a chassis to the common time: the sync domain, the timestamps of its events, and the way of a start by time.
// A member of each timing expert that has a timing engine of the chassis.
class tCommonTime {
 public:
  explicit tCommonTime(const tCommonTimeRules& rules) : timestamps(rules.timestamps, rules.order), canBeForbidden(rules.canBeForbidden) {}

  // Adds the attributes of domain and timestamps to the map, before the defaults are applied. All arguments outlive it.
  void initialize(iTaskFacade* task, const tDeviceIdentity& chassis, iTimingExpert& owner, tZEBAttributeMap& attributes, tStatus2& status);
  void setSubsystemID(u32 primitiveID);  // who knows the timing engine
  void setSegment(u32 segment) { timestamps.setSegment(segment); }

  tDeviceSyncDomain domain;
  tTimestampList timestamps;
  tTimeTriggerRouting startRouting;

 private:
  bool canBeForbidden;
};
}
