#pragma once
#include "names.h"

namespace nKVOVR100 {
// Used by a module's driver client, and by the provider through which a configuration tool changes cables.
struct tBRXSyncConnectionHelper {
  // Tells a device to which ports of others its synchronization ports are cabled: for each "None", or name and port, "Dev2/port1".
  static void sendConnections(const tGUID& device, const tNString& hostName, const tVector<tWString>& cables, tStatus2& status);
};
}
