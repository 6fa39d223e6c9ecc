#pragma once
#include "deviceClients.h"
#include "kvyif/networkChassis.h"
#include "owned.h"
#include "tBRXChassisDriverClient.h"

namespace nKVOVR100 {
// An open chassis on the network. It stays reserved for this host and connected; a lost connection comes back with the next step that needs it.
class tPardoxDriverClient : public tBRXChassisDriverClient,
                            public virtual nKVYIF100::iEthernetBRXStateController,
                            public virtual nKVHUV100::iNetworkDeviceController2,
                            public virtual nKVHUV100::iDeviceAttributes,
                            public virtual nKVHUV100::iDeviceFirmwareVersionProvider {
 public:
  void initialize(tDriverProxy& device, tStatus2& status) override;
  void finalize(tStatus2& status) override;
  void reset(tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

  void reconnect(tStatus2& status) override;
  void prepareForDisconnect(tStatus2& status) override;
  void getReservationInfo(nKVYIF100::tReservationInfo& info, tStatus2& status) override;
  void resetIfNeeded(tStatus2& status) override;
  void isResetNeeded(u32* answer, tStatus2& status, u32 flag) override;
  u32 isConnected(tStatus2& status) override;
  void resetAndRedetect(tStatus2& status) override;

  u32 isReachable(u32 word, tStatus2& status) override;
  nKVHUV100::tReservationStatus getReservationStatus(u32 timeoutMilliseconds, tStatus2& status) override;
  void reserve(u32 first, u32 timeoutMilliseconds, tStatus2& status) override;
  void unreserve(u32 timeoutMilliseconds, tStatus2& status) override;
  void operation5(tStatus2& status) override;
  void refreshConnectionInfo(tStatus2& status) override;
  void operation2(u32 a, u32 b, tStatus2& status) override;

  void getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) override;
  void getFirmwareVersion(tWString& version, tStatus2& status) override;

 protected:
  void sendReset(tStatus2& status) override;

 private:
  u32 getAddress(tStatus2& status) const;
  u32 askWithReconnect(tDeviceRequest request, u32 address, tStatus2& status);
  void ensureConnected(tStatus2& status);
  void reset(bool mayReconnect, tStatus2& status);
  void resetAndRedetect(bool mayReconnect, tStatus2& status);

  // Modules after a reset or reconnection: their marks are cleared, and the driver sets them again as it finds the modules.
  tVector<tGUID> listModules(bool onlyDetected, tStatus2& status) const;
  void clearDetectionMarks(const tVector<tGUID>& modules, tStatus2& status) const;
  u32 countExpectedModules(const tVector<tGUID>& modules, tStatus2& status) const;
  void waitForModules(u32 count, tStatus2& status) const;

  tHandle<&nKVYIF100::tDeviceFirmwareManagerFactory::destroy> firmwareManager;
};
}
