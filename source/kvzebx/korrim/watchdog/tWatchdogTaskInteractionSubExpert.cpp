/*
 * Reports to the chassis's watchdog manager what sort of task this is and, for a hidden one, has
 * its messages kept from commit until uncommit. `initialize` must come first, since it gives both
 * settings their chassis; `setTaskInteraction` then stores the value on which
 * `addControlOperations` depends.
 */
#include "tWatchdogTaskInteractionSubExpert.h"

namespace nKVOVX100 {
namespace {
constexpr u32 kBeginKeepingMessages = 473, kEndKeepingMessages = 474;
}

void tWatchdogTaskInteractionSubExpert::initialize(iTaskFacade* task, const tGUID& chassis, tStatus2& status) {
  persistence.initialize(task, chassis, {.supervisor = "nKVOVR100::tBrindleMessagePersistenceSupervisor"}, status);
  manager.initialize(task, chassis, {.supervisor = nKVYUDK100::kBRXChassisWatchdogManagerSupervisor}, status);
  if (!status.isFatal()) persistence.getSettings().device = manager.getSettings().runtimeData.device = chassis;
}

void tWatchdogTaskInteractionSubExpert::setTaskInteraction(u32 value, tStatus2& status) {
  if (status.isFatal()) return;
  manager.getSettings().primData.interaction = interaction = value;
  manager.commit(status, kUpdateFlagClear);
  if (interaction == kHiddenTask) persistence.commit(status, kUpdateFlagClear);
}

void tWatchdogTaskInteractionSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  // Until `setTaskInteraction` has been called the task counts as ordinary, so nothing is added.
  // The persistence settings are committed under the same condition.
  if (interaction != kHiddenTask) return;
  if (code == nKVWAJ100::kControlCommit) adder.add({persistence.getPrimitiveID(), kBeginKeepingMessages}, status);
  if (code == nKVWAJ100::kControlUncommit) adder.add({persistence.getPrimitiveID(), kEndKeepingMessages}, status);
}
}
KV_REGISTER_CLASS(nKVOVX100::tWatchdogTaskInteractionSubExpert);
