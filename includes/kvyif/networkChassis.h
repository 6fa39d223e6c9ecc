#pragma once
#include "kvgufu/package.h"
#include "kvhuv/networkDevices.h"
#include "kvyif/iEthernetBRXStateController.h"

namespace nKVYIF100 {
class tChassisConfiguration {  // what a chassis tells of itself
 public:
  explicit tChassisConfiguration(nKVJOXT100::tStatus2&) {}
  tJZVersion firmwareVersion{0};
  tVector<u32> slots;  // identity word of the module in each slot; 0: empty
};

// Takes a chassis on the network for this host, and gives it up. A chassis that isn't configured: -200324; one that isn't online: -201250.
class tChassisReserver {
 public:
  // Succeeds again for the holder. Held by another host: -201401, after a pause, so a caller may try again at once.
  static void reserveChassis(const nKVVUX100::tGUID& device, u32 first, u32 timeoutMilliseconds, const tReservationInfo& info, u32 flags,
                             nKVJOXT100::tStatus2& status);
  static void unreserveChassis(const nKVVUX100::tGUID& device, u32 timeoutMilliseconds, u32 flags, nKVJOXT100::tStatus2& status);
  static nKVHUV100::tReservationStatus getChassisReservationState(const nKVVUX100::tGUID& device, u32 timeoutMilliseconds,
                                                                  nKVJOXT100::tStatus2& status);
  static void getChassisConfigurationObject(const nKVVUX100::tGUID& device, u32 timeoutMilliseconds, tChassisConfiguration& configuration,
                                            nKVJOXT100::tStatus2& status);
  // The list of chassis that this host may reserve; `chassisName` is "{GUID}".
  static void addChassis(u32 productNumber, const tWString& chassisName, u32 address, const tWString& text, u32 value, nKVJOXT100::tStatus2& status);
  static void removeChassis(u32 productNumber, const tWString& chassisName, nKVJOXT100::tStatus2& status);
};

class tChassisIPAddressRetriever {  // the status is not last
 public:
  static u32 getChassisIPAddress(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status, u32 flag);  // 10.1.2.3: 0x0302010A
  static u32 getChassisIPAddress(const tWString& hostName, const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status, u32 flag);
  static void getChassisIPAddressString(const nKVVUX100::tGUID& device, tNString& address, nKVJOXT100::tStatus2& status, u32 flags);  // "10.1.2.3"
  static void getChassisIPAddressString(const tWString& hostName, const nKVVUX100::tGUID& device, tNString& address, nKVJOXT100::tStatus2& status,
                                        u32 flags);
  static u16 getChassisTCPPort(nKVJOXT100::tStatus2& status);  // 31415
  static void refreshConnectionInfo(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status);
};

// Gives a chassis's driver client the object that it hands out for updates of the firmware.
class tDeviceFirmwareManagerFactory {
 public:
  static nKVHUV100::iDeviceFirmwareManager2* create(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status);
  static void destroy(nKVHUV100::iDeviceFirmwareManager2* manager, nKVJOXT100::tStatus2& status);  // null allowed
};
}
