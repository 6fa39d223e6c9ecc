/*
 * Hands task, chassis and attribute map on to the sync domain, the timestamps and the start
 * routing, and commits or withdraws that routing once its trigger is compiled.
 */
#include "tCommonTime.h"

namespace nKVOVX100 {
void tTimeTriggerRouting::open(iTaskFacade* task, const tDeviceIdentity& chassis, tStatus2& status) {
  if (status.isFatal() || !chassis.carrier->chassis->timeSync) return;
  initialize(task, chassis.device, kTimeTriggerRouting, status);
}

void tTimeTriggerRouting::settle(bool isInUse, tStatus2& status) {
  if (isInUse)
    commit(status, kUpdateFlagSet);
  else
    uncommit(status);
}

void tCommonTime::initialize(iTaskFacade* task, const tDeviceIdentity& chassis, iTimingExpert& owner, tZEBAttributeMap& attributes,
                             tStatus2& status) {
  // The domain's attributes enter the map ahead of those of the timestamps; `canBeForbidden`
  // decides whether kNoSyncDomain is among them.
  domain.initialize(task, chassis, attributes, status, canBeForbidden);
  timestamps.initialize(task, chassis, owner, attributes, status);
  startRouting.open(task, chassis, status);
}

void tCommonTime::setSubsystemID(u32 primitiveID) {
  timestamps.setSubsystemID(primitiveID);
  startRouting.setSubsystemID(primitiveID);
}
}
