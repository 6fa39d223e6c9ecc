#pragma once
#include "kvyif/tConnectionReestablishingSettings.h"
#include "tDeviceIdentity.h"
#include "tWatchdogTaskInteractionSubExpert.h"

namespace nKVHARLEK_1_0 {
// What every task on a chassis has, whatever it measures: a network connection that is made again when it breaks, a sentinel that notices
// a reset of the device, and a word with the watchdog. The chassis's device expert owns it.
class tChassisServices : public tControlProvider {
 public:
  void initialize(iTaskFacade* task, const tDeviceIdentity& chassis, tStatus2& status);
  void compile(iTimingExpert& timing, tStatus2& status);  // `timing` tells kWatchdogInteraction, where the chassis has a watchdog
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;  // first at commit, last at uncommit

 private:
  tSettingsManager<nKVYIF100::tConnectionReestablishingSettings> connection;
  tSettingsManager<nKVYUDK100::tChassisDeviceResetSentinelSettings> sentinel;
  nKVOVX100::tWatchdogTaskInteractionSubExpert watchdog;
  bool isOnNetwork = false, hasWatchdog = false;
};
}
