#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvwaj/tFixedSizeControlParameterBlock.h"

namespace nKVWAJ120 {
// The handle on one device, for numbered requests to the kernel side. A device that isn't known there: -200324.
class tDriverProxy {
 public:
  tDriverProxy(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) : tDriverProxy(device, tNString(), status) {}
  tDriverProxy(const nKVVUX100::tGUID& device, const tNString& hostName, nKVJOXT100::tStatus2& status);
  virtual ~tDriverProxy() = default;
  void checkAllocation(i32& status) const { hostName.checkAllocation(status); }
  virtual tDriverProxy* clone(nKVJOXT100::tStatus2& status) const;  // the caller owns it
  virtual nKVVUX100::tGUID getDeviceGUID(nKVJOXT100::tStatus2& status) const;
  virtual tNString getHostname(nKVJOXT100::tStatus2& status) const;  // "": this host
  virtual void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock* request, nKVWAJ100::tFixedSizeControlParameterBlock* reply,
                       nKVJOXT100::tStatus2& status);  // either block may be null

 private:
  nKVVUX100::tGUID device;
  tNString hostName;
};

// Answers for a device while it is open. The host creates it by name behind the device's initializer, and calls `finalize` before it deletes it. A
// chassis comes up before its modules and goes down after them.
class iDriverClient : public virtual nKVVUX100::tObject {
 public:
  virtual void initialize(tDriverProxy& proxy, nKVJOXT100::tStatus2& status) = 0;  // keeps a clone
  virtual void finalize(nKVJOXT100::tStatus2& status) = 0;
  virtual void reset(nKVJOXT100::tStatus2& status) = 0;
  virtual nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass& wanted, nKVJOXT100::tStatus2& status) = 0;  // the client's; null: not offered
};
// The last step when a device goes down, behind its client. Created by name, run once, deleted.
class iDriverFinalizer : public virtual nKVVUX100::tObject {
 public:
  virtual void finalize(tDriverProxy& proxy, nKVJOXT100::tStatus2& status) = 0;
};

// Reaches a device by its GUID alone.
class tDriverBroker {
 public:
  // A new client each time, initialized; the caller gives it to `destroyDriverClient`, which doesn't finalize it. An unknown device: -200220.
  static nKVVUX100::tObject* createDriverClient(const nKVVUX100::tGUID& device, const tNString& hostName, nKVJOXT100::tStatus2& status);
  static nKVVUX100::tObject* createDriverClient(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) {
    return createDriverClient(device, tNString(), status);
  }
  static void destroyDriverClient(nKVVUX100::tObject* client, nKVJOXT100::tStatus2& status);
  static void controlDriver(const nKVVUX100::tGUID& device, const tNString& driverAddress, u32 code,
                            nKVWAJ100::tFixedSizeControlParameterBlock* request, nKVWAJ100::tFixedSizeControlParameterBlock* reply,
                            nKVJOXT100::tStatus2& status);
  static void controlDriver(const nKVVUX100::tGUID& device, u32 code, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                            nKVWAJ100::tFixedSizeControlParameterBlock* reply, nKVJOXT100::tStatus2& status) {
    controlDriver(device, tNString(), code, request, reply, status);
  }
};

// A device's GUID and its name, "Dev1".
class tDeviceIdentifier {
 public:
  void setDeviceGUID(const nKVVUX100::tGUID& guid, nKVJOXT100::tStatus2& status);
  void setDeviceName(const tWString& name, nKVJOXT100::tStatus2& status);
  nKVVUX100::tGUID getDeviceGUID(nKVJOXT100::tStatus2& status) const;
  tWString getDeviceName(nKVJOXT100::tStatus2& status) const;

 private:
  nKVVUX100::tGUID device;
  tWString deviceName;
};
// Tells the user's name of a device to those who have only its GUID.
class tDeviceIdentifierManager {
 public:
  static void queryDeviceIdentifierByDeviceGUID(tDeviceIdentifier& identifier, nKVJOXT100::tStatus2& status);  // fills in the name
};
}

namespace nKVWAJ100 {
using tDriverProxy = nKVWAJ120::tDriverProxy;

// The first step when a device comes up. Created by name, run once, deleted; after an error the device stays down.
class iDriverInitializer : public virtual nKVVUX100::tObject {
 public:
  virtual void initialize(tDriverProxy& proxy, nKVJOXT100::tStatus2& status) = 0;
};
class iDriverClient : public virtual nKVVUX100::tObject {  // older form, asked for before the newer one
 public:
  virtual void reset(nKVJOXT100::tStatus2& status) = 0;
};
// Offered by driver clients: the two calls stand around a reset of the device.
class iDriverClientCompatibilityAdapter : public virtual nKVVUX100::tObject {
 public:
  virtual void preReset(nKVJOXT100::tStatus2& status) = 0;
  virtual void postReset(nKVJOXT100::tStatus2& status) = 0;
};
}
