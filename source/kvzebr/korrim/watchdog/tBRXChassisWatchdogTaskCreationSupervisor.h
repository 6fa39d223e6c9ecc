#pragma once
#include "tSupervisor.h"
#include "watchdogSettings.h"

namespace nKVOVR100 {
// Teaches the chassis what its outputs and lines do when the watchdog expires. While the watchdog task is reserved it writes those values
// once, by hidden tasks; between two requests to the watchdog, the chassis keeps their messages for the expiration.
class tBRXChassisWatchdogTaskCreationSupervisor
    : public tSupervisor<tBRXChassisWatchdogTaskCreationSupervisor, tBRXChassisWatchdogTaskCreationSettings> {
  void findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;
  void writeExpirationStates(tControlBlock*, tControlBlock*, tStatus2& status);
  void writeOutputs(tStatus2& status) const;
  void tristateLines(tStatus2& status) const;
  void writeLines(tStatus2& status) const;

  nKVWAJ100::iPrimitiveSupervisor* watchdog = nullptr;

 public:
  static constexpr tStep kSteps[] = {{nKVWAJ100::kPhaseReserve, &tBRXChassisWatchdogTaskCreationSupervisor::writeExpirationStates}};
};
}
