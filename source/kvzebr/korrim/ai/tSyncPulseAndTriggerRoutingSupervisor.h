#pragma once
#include "routingSettings.h"
#include "tRouteSpecifierProxy.h"
#include "tRoutingSupervisor.h"

namespace nKVOVR100 {
// Drives one terminal of a chassis: by the sync pulse while the task is committed, by its timing engine while it runs, by software in between.
class tSyncPulseAndTriggerRoutingSupervisor : public tRoutingSupervisor<tSyncPulseAndTriggerRoutingSupervisor, tSyncPulseAndTriggerRoutingSettings> {
 public:
  void abort(tStatus2& status) override;

  void askEngines(tControlBlock*, tControlBlock*, tStatus2& status);
  void forgetEngines(tControlBlock*, tControlBlock*, tStatus2&) { syncPulseText = engineText = u"?"; }
  void commit(tControlBlock*, tControlBlock*, tStatus2& status);
  void preStart(tControlBlock*, tControlBlock*, tStatus2&) {}
  void start(tControlBlock*, tControlBlock*, tStatus2& status);
  void stop(tControlBlock*, tControlBlock*, tStatus2& status);
  void postStop(tControlBlock*, tControlBlock*, tStatus2& status);
  void uncommit(tControlBlock*, tControlBlock*, tStatus2& status);
  static constexpr tStep kSteps[] = {{nKVWAJ100::kPhaseReserve, &tSyncPulseAndTriggerRoutingSupervisor::askEngines},
                                     {nKVWAJ100::kPhaseUnreserve, &tSyncPulseAndTriggerRoutingSupervisor::forgetEngines},
                                     {nKVWAJ100::kControlCommit, &tSyncPulseAndTriggerRoutingSupervisor::commit},
                                     {nKVWAJ100::kControlPreStart, &tSyncPulseAndTriggerRoutingSupervisor::preStart},
                                     {nKVWAJ100::kControlStart, &tSyncPulseAndTriggerRoutingSupervisor::start},
                                     {nKVWAJ100::kControlStop, &tSyncPulseAndTriggerRoutingSupervisor::stop},
                                     {nKVWAJ100::kControlPostStop, &tSyncPulseAndTriggerRoutingSupervisor::postStop},
                                     {nKVWAJ100::kControlUncommit, &tSyncPulseAndTriggerRoutingSupervisor::uncommit}};

 protected:
  void findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;

 private:
  void connectTo(const tWString& source, const tWString& engine, tStatus2& status);  // in place of the present route
  void removeRoute(tStatus2& status);                                                // runs whatever the status holds
  void armSyncPulse(tStatus2& status);

  nKVWAJ100::iPrimitiveSupervisor *syncPulse = nullptr, *timingEngine = nullptr, *timer = nullptr;
  tWString syncPulseText = u"?", engineText = u"?";
  std::optional<tRouteSpecifierProxy> present;  // the route that there is
  bool isUnwinding = false;
};
}
