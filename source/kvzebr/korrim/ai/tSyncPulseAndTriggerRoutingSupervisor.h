#pragma once
#include "routingSettings.h"
#include "tRouteSpecifierProxy.h"
#include "tRoutingSupervisor.h"

namespace nKVOVR100 {
// Drives one terminal of a chassis: by the sync pulse while the task is committed, by its timing engine while it runs, by software in between.
class tSyncPulseAndTriggerRoutingSupervisor : public tRoutingSupervisor<tSyncPulseAndTriggerRoutingSupervisor, tSyncPulseAndTriggerRoutingSettings> {
 public:
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& newSettings, tStatus2& status) override;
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
  using tRoute = std::shared_ptr<tRouteSpecifierProxy>;
  tRoute createRoute(const tWString& source, tStatus2& status) const;
  void connectTo(const tRoute& route, const tWString& engine, tStatus2& status);  // in place of the present one
  void disconnect(tStatus2& status);                                              // runs whatever the status holds
  void armSyncPulse(tStatus2& status);

  nKVWAJ100::iPrimitiveSupervisor *syncPulse = nullptr, *timingEngine = nullptr, *timer = nullptr;
  tWString syncPulseText = u"?", engineText = u"?";
  tRoute syncPulseRoute, timingEngineRoute, softwareRoute;
  tRoute present;  // null: none
  bool isUnwinding = false;
};
}
