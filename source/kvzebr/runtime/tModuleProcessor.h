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
  // In place of the serial bus, set up for samples and used by whom the host describes. The product has none: -50004.
  // `hasNoOversampling` is the caller's.
  void addHighSpeedBus(tStatus2& status);
  void addFIFO(tStatus2& status);  // direction and sizes are the caller's
  void addMisc(tStatus2& status);
  void addWatchdogManager(tStatus2& status);  // none when the chassis has no watchdog
  // Misc, processor, bus, batch, watchdog manager. The FIFO is left to its users, and so is any other order: commit the parts one by one.
  void commit(tStatus2& status, u32 updateFlag);
  tPrimitiveRegistration& getActiveBus();                // the high-speed bus once it is added, else the serial one
  tVector<tControlOperation> getLoadOperations() const;  // of a runtime of one's own
  tVector<tControlOperation> getUnloadOperations() const;
  // In a task, of a module that delivers samples. Its parts are committed and uncommitted as one batch.
  void addInputOperations(u32 code, tControlOperationAdder& adder, tStatus2& status);

  tSettingsManager<nKVOVR100::tBRXCartridgeProcessorSettings> processor;
  tSettingsManager<nKVOVR100::tBRXCartridgeSPISettings> bus;
  tSettingsManager<nKVOVR100::tBRXCartridgeHSISettings> highSpeedBus;
  tSettingsManager<nKVOVR100::tBRXCartridgeFIFOSettings> fifo;
  tSettingsManager<nKVOVR100::tBRXCartridgeMiscSettings> misc;
  tSettingsManager<nKVOVR100::tBrindleBatchSettings> batch;
  tSettingsManager<nKVYUDK100::tBRXChassisWatchdogManagerSettings> watchdogManager;

 private:
  tSupervisorPlace placeInSlot(const char* supervisor, const char* kind) const { return {supervisor, kind, static_cast<i32>(module.slotIndex)}; }
  template <class tBusSettings>
  void describeBus(tBusSettings& settings, const tWString& user, tStatus2& status) const;

  iSettingsHost* host = nullptr;
  tDeviceIdentity module;
};

// What the misc settings tell of a module with analog outputs: its kind, polarity and resolution. `mode` stays the caller's.
// Both polarities or none: -50256.
void setOutputMiscWords(const tProductDescriptor& module, nKVOVR100::tBRXCartridgeMiscSettings& settings, tStatus2& status);
}
