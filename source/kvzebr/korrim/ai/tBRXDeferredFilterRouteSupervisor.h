#pragma once
#include "routingSettings.h"
#include "tSupervisor.h"

namespace nKVOVR100 {
// Tells the filters of a chassis which terminals they serve, as long as the task is reserved.
class tBRXDeferredFilterRouteSupervisor : public tSupervisor<tBRXDeferredFilterRouteSupervisor, tBRXDeferredFilterRouteSettings> {
 public:
  void writeRoutes(tControlBlock*, tControlBlock*, tStatus2& status);
  void clearRoutes(tControlBlock*, tControlBlock*, tStatus2& status);
  static constexpr tStep kSteps[] = {{nKVWAJ100::kPhaseReserve, &tBRXDeferredFilterRouteSupervisor::writeRoutes},
                                     {nKVWAJ100::kPhaseUnreserve, &tBRXDeferredFilterRouteSupervisor::clearRoutes}};

 protected:
  void findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;

 private:
  tVector<u32> findTerminalCodes(tStatus2& status) const;
  void write(const tVector<u32>& terminalCodes, tStatus2& status);

  nKVWAJ100::iPrimitiveSupervisor *filters = nullptr, *timingEngine = nullptr;
};
}
