#pragma once
#include "engineQueries.h"
#include "tDeferredRoutingSettings.h"
#include "tRoutingSupervisor.h"

namespace nKVOVR100 {
struct tDeferredRoutingQueries {  // what fills the "?" of sources and destinations
  tEngineQuery source, destination;
  bool isSourceOptional = false, isDestinationOptional = false;  // the peer need not answer unless a route has a "?" for it
};

// Makes the routes of a task whose terminals only the device knows. Supervisors of the task tell them at each reserve; routes stay as long
// as the answers do.
class tDeferredRoutingSupervisor : public tRoutingSupervisor<tDeferredRoutingSupervisor, tDeferredRoutingSettings> {
 public:
  ~tDeferredRoutingSupervisor() override;

  void abort(tStatus2&) override {}  // the task stays committed, and may start again

  void reserveRoutes(tControlBlock*, tControlBlock*, tStatus2& status);
  void unreserveRoutes(tControlBlock*, tControlBlock*, tStatus2& status) { runtime.stop(status); }
  void commitRoutes(tControlBlock* request, tControlBlock* reply, tStatus2& status);
  void uncommitRoutes(tControlBlock* request, tControlBlock* reply, tStatus2& status) { uncommit(built, request, reply, status); }
  static constexpr tStep kSteps[] = {{nKVWAJ100::kPhaseReserve, &tDeferredRoutingSupervisor::reserveRoutes},
                                     {nKVWAJ100::kPhaseUnreserve, &tDeferredRoutingSupervisor::unreserveRoutes},
                                     {nKVWAJ100::kControlCommit, &tDeferredRoutingSupervisor::commitRoutes},
                                     {nKVWAJ100::kControlUncommit, &tDeferredRoutingSupervisor::uncommitRoutes}};

 protected:
  explicit tDeferredRoutingSupervisor(const tDeferredRoutingQueries& queries) : queries(queries) {}
  void findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;

 private:
  struct tBuiltRoute {
    std::shared_ptr<tRouteSpecifierProxy> route;
    tRouteOperations operations;
  };
  struct tAnswers {
    tWString source, destination;
    u32 destinationEngine = kAllOnes;
    friend bool operator==(const tAnswers&, const tAnswers&) = default;
  };
  tAnswers askPeers(tStatus2& status);
  void dropRoutes(tStatus2& status);
  void buildRoutes(tStatus2& status);
  void refuseConflict(tStatus2& status) const;
  void uncommit(std::span<const tBuiltRoute> routes, tControlBlock* request, tControlBlock* reply, tStatus2& status);

  const tDeferredRoutingQueries& queries;
  nKVWAJ100::iPrimitiveSupervisor *source = nullptr, *destination = nullptr;
  tAnswers answers;  // of the latest reserve
  tVector<tBuiltRoute> built;
};
}
