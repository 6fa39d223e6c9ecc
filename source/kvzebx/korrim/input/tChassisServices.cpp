#include "tChassisServices.h"
#include "attributeAccess.h"
#include "dataTransfers.h"

namespace nKVHARLEK_1_0 {
void tChassisServices::initialize(iTaskFacade* task, const tDeviceIdentity& chassis, tStatus2& status) {
  if (status.isFatal()) return;
  const tProductDescriptor& product = *chassis.product;
  isOnNetwork = product.transfer && product.transfer->connection == tConnection::kNetworkChassis;
  hasWatchdog = product.chassis && product.chassis->watchdog;
  connection.initialize(task, chassis.device, {.supervisor = "nKVYIF100::tConnectionReestablishingSupervisor", .where = kInProcess}, status);
  sentinel.initialize(task, chassis.device, {.supervisor = nKVYUDK100::kChassisDeviceResetSentinelSupervisorClassName}, status);
  connection.getSettings().runtimeData.device = sentinel.getSettings().runtimeData.device = chassis.device;
  if (hasWatchdog) watchdog.initialize(task, chassis.device, status);
}

void tChassisServices::compile(iTimingExpert& timing, tStatus2& status) {
  sentinel.commit(status, kUpdateFlagSet);
  if (isOnNetwork) connection.commit(status, kUpdateFlagSet);
  if (hasWatchdog) watchdog.setTaskInteraction(readValue(timing, kWatchdogInteraction, status), status);
}

void tChassisServices::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  watchdog.addControlOperations(code, adder, status);
}
}
