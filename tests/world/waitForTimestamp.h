#pragma once
#include "kvtoq/iTask.h"
#include "kvviq/iDeviceExpert.h"

namespace nHostTest {
// The time of an event, as a user asks the task for it.
inline tJZTimeAbsolute waitForTimestamp(nKVTOQ100::iTask& task, i32 event, nKVJOXT100::tStatus2& status) {
  using nKVVIQ200::iWaitForValidTimestamp;
  tJZTimeAbsolute time;
  auto* waiter = nKVVUX100::objectCast<iWaitForValidTimestamp>(task.queryInterface(nKVVUX100::classOf<iWaitForValidTimestamp>(), status), status);
  if (waiter) waiter->waitForValidTimestamp(event, 1.0, time, status);
  return time;
}
}
