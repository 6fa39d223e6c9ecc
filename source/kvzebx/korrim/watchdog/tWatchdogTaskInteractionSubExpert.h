#pragma once
#include "controlOperations.h"
#include "kvviq/iDeviceExpert.h"
#include "kvyudk/settings.h"
#include "tSettingsManager.h"
#include "watchdogSettings.h"

namespace nKVOVX100 {
// Tells the watchdog of a chassis that a task is there. The device expert of every task on such a chassis has one.
// What the watchdog's own hidden tasks send is kept by the chassis, which plays it when the watchdog expires.
class tWatchdogTaskInteractionSubExpert : public tControlProvider {
 public:
  static constexpr u32 kHiddenTask = 0, kOrdinaryTask = 1;  // values of kWatchdogInteraction

  void initialize(iTaskFacade* task, const tGUID& chassis, tStatus2& status);
  void setTaskInteraction(u32 value, tStatus2& status);  // at each compile; hands the settings to the task

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  u32 interaction = kOrdinaryTask;
  tSettingsManager<nKVOVR100::tBrindleMessagePersistenceSettings> persistence;
  tSettingsManager<nKVYUDK100::tBRXChassisWatchdogManagerSettings> manager;
};
}
