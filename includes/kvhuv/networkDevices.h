#pragma once
#include "kvjoxt/tStatus2.h"

namespace nKVHUV100 {
enum tReservationStatus : i32 { kReservedByThisHost = 7000, kNotReservedByThisHost = 7001 };
// Offered by the driver client of a device on the network, which serves one host at a time: the one that has reserved it.
class iNetworkDeviceController : public virtual nKVVUX100::tObject {
 public:
  virtual u32 isReachable(u32 word, nKVJOXT100::tStatus2& status) = 0;
  virtual tReservationStatus getReservationStatus(u32 timeoutMilliseconds, nKVJOXT100::tStatus2& status) = 0;
  virtual void reserve(u32 first, u32 timeoutMilliseconds, nKVJOXT100::tStatus2& status) = 0;
  virtual void unreserve(u32 timeoutMilliseconds, nKVJOXT100::tStatus2& status) = 0;
  virtual void operation5(nKVJOXT100::tStatus2& status) = 0;  // -50256
};
// Lets the host's configuration tools have a chassis's driver client look up its connection again.
class iNetworkDeviceController2 : public virtual iNetworkDeviceController {
 public:
  virtual void refreshConnectionInfo(nKVJOXT100::tStatus2& status) = 0;
  virtual void operation2(u32 a, u32 b, nKVJOXT100::tStatus2& status) = 0;  // -50256
};
// Asked of a chassis's driver client by those who show or check what the device runs.
class iDeviceFirmwareVersionProvider : public virtual nKVVUX100::tObject {
 public:
  virtual void getFirmwareVersion(tWString& version, nKVJOXT100::tStatus2& status) = 0;
};
class iDeviceFirmwareManager2 : public virtual nKVVUX100::tObject {};  // made by kvyifu and handed on; no one calls it
}
