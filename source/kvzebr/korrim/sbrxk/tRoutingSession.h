#pragma once
#include "tSessionManager.h"

namespace nKVOVR100 {
// Holds routes between terminals that stand without a task. The exported routing functions add them, and reserve and commit them together.
class tRoutingSession : public tSession {
 public:
  enum tState : u32 { kIdle, kReserved, kCommitted };

  explicit tRoutingSession(tStatus2& status);
  ~tRoutingSession() override;

  // `nameTerminals(tRouteSpecifier&, status)` sets both ends. The ID is told at once, also when the route fails later on.
  template <class tNameTerminals>
  void addRoute(const tNameTerminals& nameTerminals, u32 modifiers, u32& id, tStatus2& status) {
    std::unique_ptr<tRoute> route = createRoute(id, status);
    if (!route) return;
    route->getSettings().setSignalModifiers(modifiers, status);
    nameTerminals(route->getSettings(), status);
    addChild(id, std::move(route), status);
  }
  void removeRoute(u32 id, tStatus2& status);
  void setState(u32 target, tStatus2& status) override;  // step by step; one that fails takes itself back

 private:
  using tRoute = tRuntimeSettingsManager<nKVDUZ220::tRouteSpecifier>;
  std::unique_ptr<tRoute> createRoute(u32& id, tStatus2& status);
  void refuseWhenCommitted(tStatus2& status) const;

  void reserveRoutes(tStatus2& status);
  void commitRoutes(tStatus2& status);
  void uncommitRoutes(tStatus2& status);
  void unreserveRoutes(tStatus2& status);

  bool hasNewRoutes = false;  // which the runtime doesn't know yet
};

// Makes the sessions of the exported routing functions, and finds them again by their handles.
class tRoutingSessionManager : public tSessionManager {
 public:
  u32 createSession(tStatus2& status) override;
};
}
