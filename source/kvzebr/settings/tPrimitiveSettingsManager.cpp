/*
 * Takes a runtime as remote unless its host name is a loopback one.
 */
#include "tPrimitiveSettingsManager.h"
#include "nParseUtilities.h"

namespace nKVOVR100 {
u32 tPrimitiveSettingsManager::isRemote(tStatus2& status) { return !isLoopbackHost(hostName, status); }
}
