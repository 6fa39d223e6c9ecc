#pragma once
#include "names.h"

namespace nKVOVR100 {
struct tBRXSyncConnectionHelper {
  // Tells a device to which ports of others its synchronization ports are cabled: for each "None", or name and port, "Dev2/port1".
  static void sendConnections(const tGUID& device, const tNString& hostName, const tVector<tWString>& cables, tStatus2& status);
};
}
