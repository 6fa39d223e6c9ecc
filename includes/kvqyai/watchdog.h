#pragma once
#include "kvqyai/tTask.h"

namespace nKVQYAI100 {
// A task with the watchdog of a device and no channels; `MAPIDestroyTask` ends it. Its device attributes are the watchdog's. Its channel
// attributes tell what an output does at the expiration, and are asked for by the names of physical channels: "Dev1Bank1/ao0:3".
// Its `queryInterface` also gives `iWatchdogExpert`.
void MAPICreateWatchdogTask(tTask*& task, const tWString& name, const tCIWString& device, const tWString& targetURL, tStatus2& status);
}
