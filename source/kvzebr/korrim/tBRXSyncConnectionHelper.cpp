/*
 * Turns a list of cables into one control request, `kSetSyncConnections`, for the device. Names of
 * peer modules are resolved in the storage of the device's host.
 */
#include "tBRXSyncConnectionHelper.h"
#include "deviceClients.h"
#include "nParseUtilities.h"
#include "nString.h"
#include "synchronizationSettings.h"
#include "tDeviceIdentity.h"

namespace nKVOVR100 {
void tBRXSyncConnectionHelper::sendConnections(const tGUID& device, const tNString& hostName, const tVector<tWString>& cables, tStatus2& status) {
  constexpr u32 kBytesPerPort = 88;
  tWString wideHostName;
  convertToWideString(hostName, wideHostName, status);
  tBRXSyncConnectionSettings settings;
  {
    // The reader lives in this block, so storage is released before the driver is called.
    const tStorageReader storage(wideHostName, status);
    for (const tWString& cable : cables) {
      tGUID peer;
      tWString name, port;
      u32 portNumber = 0;
      if (tCIWString(cable) != u"None") {
        nParseUtilities::parseDevicePortName(cable, name, port, portNumber, status);
        peer = storage->getObjectGUIDFromName(nKVZODCF100::kStorageClassModule, name, status);
      }
      // An uncabled port gets an entry too, because the position in the list is the port number:
      // "None", "Dev2/port1" fill ports 0 and 1.
      settings.ports.push_back(static_cast<u32>(settings.devices.size()));
      settings.devices.push_back(peer);
      settings.devicePorts.push_back(portNumber);
    }
  }
  // The size grows with the list: two cables need 2 * 88 = 176 bytes.
  nKVWAJ100::tFixedSizeControlParameterBlock request(static_cast<u32>(kBytesPerPort * cables.size()), status);
  settings.writeExternal(request, status);
  nKVWAJ120::tDriverBroker::controlDriver(device, hostName, kSetSyncConnections, &request, nullptr, status);
}
}
