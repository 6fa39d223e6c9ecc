#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvwaj/tFixedSizeControlParameterBlock.h"

namespace nKVWAJ120 {
class tDriverProxy {  // the handle on one device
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

class iDriverClient : public virtual nKVVUX100::tObject {  // lives as long as the device is open
 public:
  virtual void initialize(tDriverProxy& proxy, nKVJOXT100::tStatus2& status) = 0;  // keeps a clone
  virtual void finalize(nKVJOXT100::tStatus2& status) = 0;
  virtual void reset(nKVJOXT100::tStatus2& status) = 0;
  virtual nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass& wanted, nKVJOXT100::tStatus2& status) = 0;  // the client's; null: not offered
};
class iDriverFinalizer : public virtual nKVVUX100::tObject {
 public:
  virtual void finalize(tDriverProxy& proxy, nKVJOXT100::tStatus2& status) = 0;
};

class tDriverBroker {
 public:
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

class tDeviceIdentifier {
 public:
  void setDeviceGUID(const nKVVUX100::tGUID& guid, nKVJOXT100::tStatus2& status);
  void setHostname(const tNString& name, nKVJOXT100::tStatus2& status);
  void setDeviceName(const tWString& name, nKVJOXT100::tStatus2& status);
  nKVVUX100::tGUID getDeviceGUID(nKVJOXT100::tStatus2& status) const;
  tWString getDeviceName(nKVJOXT100::tStatus2& status) const;

 private:
  nKVVUX100::tGUID device;
  tNString hostName;
  tWString deviceName;
};
class tDeviceIdentifierManager {
 public:
  static void queryDeviceIdentifierByDeviceGUID(tDeviceIdentifier& identifier, nKVJOXT100::tStatus2& status);  // fills in the name
};
}

namespace nKVWAJ100 {
using tDriverProxy = nKVWAJ120::tDriverProxy;

class iDriverInitializer : public virtual nKVVUX100::tObject {
 public:
  virtual void initialize(tDriverProxy& proxy, nKVJOXT100::tStatus2& status) = 0;
};
class iDriverClient : public virtual nKVVUX100::tObject {  // older form, asked for before the newer one
 public:
  virtual void reset(nKVJOXT100::tStatus2& status) = 0;
};
class iDriverClientCompatibilityAdapter : public virtual nKVVUX100::tObject {
 public:
  virtual void preReset(nKVJOXT100::tStatus2& status) = 0;
  virtual void postReset(nKVJOXT100::tStatus2& status) = 0;
};
}
