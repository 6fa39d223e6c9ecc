/*
 * Moves a set of routes up and down between idle, reserved and committed. Reserving compiles the
 * routes and starts the runtime; committing sends each route's own commit operation to it.
 * `setState` chains these steps, and adding or removing a route is refused once they are
 * committed, so the set can't change under standing connections.
 */
#include "tRoutingSession.h"

namespace nKVOVR100 {
using nKVDUZ220::tRouteSpecifier;

constexpr i32 kErrorNoRoutes = -224623, kErrorCommitted = -224626;

tRoutingSession::tRoutingSession(tStatus2& status) : tSession(status) {
  // Until here `state` is all ones, which tells the destructor that there is nothing to take down.
  if (!status.isFatal()) state = kIdle;
}

tRoutingSession::~tRoutingSession() {
  tStatus2 dropped;  // nobody is left to hear of it
  if (state != kAllOnes) setState(kIdle, dropped);
}

void tRoutingSession::refuseWhenCommitted(tStatus2& status) const {
  if (state >= kCommitted) status.setCode(kErrorCommitted, "kvovru");
}

std::unique_ptr<tRoutingSession::tRoute> tRoutingSession::createRoute(u32& id, tStatus2& status) {
  refuseWhenCommitted(status);
  std::unique_ptr<tRoute> route(newObject<tRoute>(status));
  if (!route) return nullptr;
  route->getSettings().initialize(runtime.getHost(), status);
  id = route->getRuntimePrimitiveID(status);
  hasNewRoutes = true;
  return route;
}

static tRouteSpecifier& getRoute(iRuntimeSettingsManager& child) {
  return static_cast<tRuntimeSettingsManager<tRouteSpecifier>&>(child).getSettings();
}

void tRoutingSession::removeRoute(u32 id, tStatus2& status) {
  refuseWhenCommitted(status);
  // The release comes before `removeChild`, which destroys the route. In a committed session the
  // error makes `findChild` give null, and the route stays.
  if (iRuntimeSettingsManager* route = findChild(id, status)) getRoute(*route).release(status);  // what the runtime has of it goes next time
  removeChild(id, status);
}

// Climbing stops at the first error, descending doesn't. On the way from `kIdle` to `kCommitted`,
// a commit that fails leaves the session at `kReserved`.
void tRoutingSession::setState(u32 target, tStatus2& status) {
  if (state < target && children.empty()) status.setCode(kErrorNoRoutes, "kvovru");
  while (state < target && !status.isFatal()) state == kIdle ? reserveRoutes(status) : commitRoutes(status);
  while (state > target) state == kCommitted ? uncommitRoutes(status) : unreserveRoutes(status);
}

void tRoutingSession::reserveRoutes(tStatus2& status) {
  for (const auto& [id, route] : children) getRoute(*route).compile(status);
  runtime.start(status);
  if (status.isFatal()) return;
  state = kReserved;
  hasNewRoutes = false;
}

void tRoutingSession::commitRoutes(tStatus2& status) {
  // The runtime doesn't know routes added since its last start, so it is stopped and started with
  // all of them; if that fails, the session is left idle.
  if (hasNewRoutes) {
    unreserveRoutes(status);
    reserveRoutes(status);
    if (status.isFatal()) return;
  }
  state = kCommitted;
  for (const auto& [id, route] : children) forwardToRuntime(getRoute(*route).getCommitControlOperation(status), nullptr, nullptr, status);
  // If the second of three routes fails, all three are released.
  if (status.isFatal()) uncommitRoutes(status);
}

// Both run whatever the status holds.
void tRoutingSession::uncommitRoutes(tStatus2& status) {
  for (const auto& [id, route] : children) {
    tLocalStatus own(status);
    getRoute(*route).release(own);
  }
  state = kReserved;
}
void tRoutingSession::unreserveRoutes(tStatus2& status) {
  runtime.stop(status);
  state = kIdle;
}

u32 tRoutingSessionManager::createSession(tStatus2& status) {
  std::unique_ptr<tRoutingSession> session(newObject<tRoutingSession>(status, status));
  return status.isFatal() ? 0 : addSession(std::move(session), status);
}
}
