#pragma once
#include "kvyudk/settings.h"
#include "moduleSettings.h"
#include "tDeviceIdentity.h"
#include "tSettingsManager.h"

namespace nKVHARLEK_1_0 {
// A module's program and what it needs, over a task or a runtime of one's own. Users add the parts that they have, and fill in what is
// their own before they commit. Other settings name the IDs of these.
class tModuleProcessor {
 public:
  void initialize(iSettingsHost* host, const tDeviceIdentity& module, const char* firmware, tStatus2& status);  // processor and batch
  void setFirmware(const char* name, tStatus2& status);                                                         // null: leaves the program alone
  void addBus(const tWString& user, tStatus2& status);  // as the product has it; "": the user that the host describes
  void addBus(const tBusRecord& record, const tWString& user, tStatus2& status);
  void addMisc(tStatus2& status);
  void addWatchdogManager(tStatus2& status);  // none when the chassis has no watchdog
  void commit(tStatus2& status, u32 updateFlag);
  tVector<tControlOperation> getLoadOperations() const;  // of a runtime of one's own
  tVector<tControlOperation> getUnloadOperations() const;

  tSettingsManager<nKVOVR100::tBRXCartridgeProcessorSettings> processor;
  tSettingsManager<nKVOVR100::tBRXCartridgeSPISettings> bus;
  tSettingsManager<nKVOVR100::tBRXCartridgeMiscSettings> misc;
  tSettingsManager<nKVOVR100::tBrindleBatchSettings> batch;
  tSettingsManager<nKVYUDK100::tBRXChassisWatchdogManagerSettings> watchdogManager;

 private:
  iSettingsHost* host = nullptr;
  tDeviceIdentity module;
};
}
