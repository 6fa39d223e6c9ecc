/*
 * Compiles numbered routes, names the right segment in their terminals and lists the operations
 * that commit and uncommit them. Each number has a main route and, when a task spans both
 * segments, possibly a second one that brings the signal across. Behind each stands a strategy
 * that either routes at once or shares a proxy with deferred settings. Such a strategy is kept for
 * later compiles and is replaced when the deferred settings change. `initialize` supplies the
 * host, chassis and segment that the other steps use.
 */
#include "tRouteSet.h"
#include <algorithm>
#include <ranges>

namespace nKVHARLEK_1_0 {
using nKVDUZ220::tRouteSpecifier, nKVOVR100::tRouteSpecifierProxy;

namespace {
template <class tRoute>
void compileRoute(tRoute& route, const tRouteEnds& ends, tStatus2& status) {
  // The same route object is compiled repeatedly, so each end is set anew, defaults included;
  // otherwise a value of the previous compile would remain.
  route.setDefaultDevice(ends.device, status);
  route.setSource(ends.source, status);
  route.setDestinations(ends.destinations, status);
  route.setSignalModifiers(ends.modifiers, status);
  route.setPassthroughTerminalGroupName(ends.groupName, status);
  route.setErrorOnIdenticalTerminals(ends.mustDiffer, status);
  route.attachAttributeToSource(ends.sourceAttribute, status);
  route.attachAttributeToDestination(ends.destinationAttribute, status);
  route.attachAttributeToPolarity(ends.polarityAttribute, status);
  route.compile(status);
}

// For a route whose ends are known at the compile: it goes straight to the host's routing library.
class tDUZRouteSpecifierStrategy : public iRouteSpecifierStrategy {
 public:
  tDUZRouteSpecifierStrategy(iSettingsHost* host, tStatus2& status) { route.initialize(host, status); }
  void compile(const tRouteEnds& ends, tStatus2& status) override { compileRoute(route, ends, status); }
  void release(tStatus2& status) override { route.release(status); }
  const tRouteSpecifier* getRouteSpecifier() const override { return &route; }

 private:
  tRouteSpecifier route;
};

// For a route that only the runtime can settle: it shares the route with the settings that carry it there.
class tRouteSpecifierProxyStrategy : public iRouteSpecifierStrategy {
 public:
  tRouteSpecifierProxyStrategy(iSettingsHost* host, tStatus2& status) {
    tryAllocating(status, [&] { route = std::make_shared<tRouteSpecifierProxy>(); });
    if (route) route->setPrimitiveSettingsManager(host);
  }
  void compile(const tRouteEnds& ends, tStatus2& status) override {
    // The settings must be known to the proxy before `compileRoute` compiles it.
    route->attachCollector(ends.deferred);
    compileRoute(*route, ends, status);
  }
  void release(tStatus2& status) override { route->release(status); }
  // Null until the proxy is realized; `addCommit` and `addUncommit` then add nothing.
  const tRouteSpecifier* getRouteSpecifier() const override { return route->isRealized() ? route->getRouteSpecifier() : nullptr; }

 private:
  std::shared_ptr<tRouteSpecifierProxy> route;
};

void addCommit(const std::unique_ptr<iRouteSpecifierStrategy>& strategy, tControlOperationAdder& adder, tStatus2& status) {
  const tRouteSpecifier* route = strategy ? strategy->getRouteSpecifier() : nullptr;
  if (route && route->expectsCommitControlOperation(status)) adder.add(route->getCommitControlOperation(status), status);
}
void addUncommit(const std::unique_ptr<iRouteSpecifierStrategy>& strategy, tControlOperationAdder& adder, tStatus2& status) {
  const tRouteSpecifier* route = strategy ? strategy->getRouteSpecifier() : nullptr;
  if (route && route->expectsUncommitControlOperation(status)) adder.add(route->getUncommitControlOperation(status), status);
}
}

std::unique_ptr<iRouteSpecifierStrategy> createRouteSpecifierStrategy(iSettingsHost* host, bool useProxy, tStatus2& status) {
  std::unique_ptr<iRouteSpecifierStrategy> strategy;
  if (useProxy)
    strategy.reset(newObject<tRouteSpecifierProxyStrategy>(status, host, status));
  else
    strategy.reset(newObject<tDUZRouteSpecifierStrategy>(status, host, status));
  // A strategy whose constructor failed may lack its route. Dropping it here lets the strategies
  // use their route without a check.
  if (status.isFatal()) strategy.reset();
  return strategy;
}

void tRouteSet::initialize(iSettingsHost* newHost, const tDeviceIdentity& device, tStatus2& status) {
  if (!newHost) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  host = newHost;
  // A module's routes belong to its parent, the chassis.
  chassis = device.product->chassis ? device.device : device.parent;
  const tChassisRecord& record = *device.carrier->chassis;
  // With a single segment `terminals` stays null, which tells `placeInSegment` to leave the names
  // as they are.
  if (record.segmentCount > 1) terminals = openTerminals(host, status);
  if (!device.product->chassis) segment = slotOf(device.slotIndex, record, status).segment;
}

tRouteSet::tRoute* tRouteSet::select(u32 number, tDeferredRoutingSettings* deferred, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // The kind of strategy depends on `deferred`, and a proxy is bound to its settings, so a change
  // of either means releasing the old routes and starting afresh.
  if (const auto found = routes.find(number); found != routes.end() && found->second.deferred != deferred) {
    release(number, status);
    if (status.isFatal()) return nullptr;  // the task still has its settings: keep what can release them
    routes.erase(found);
  }
  tRoute* route = nullptr;
  tryAllocating(status, [&] { route = &routes[number]; });
  if (!route || status.isFatal()) return nullptr;
  route->deferred = deferred;
  if (!route->main) route->main = createRouteSpecifierStrategy(host, deferred, status);
  // If no strategy could be made, the entry remains with an empty `main`, which releasing and
  // listing skip.
  return route->main ? route : nullptr;
}

// Names the segment in all terminals. Gives the second route that a task on both segments needs; without destinations: none.
tRouteEnds tRouteSet::placeInSegment(tRouteEnds& ends, tStatus2& status) const {
  tRouteEnds crossing{.device = ends.device, .mustDiffer = ends.mustDiffer, .deferred = ends.deferred};
  if (!terminals) return crossing;
  const tTerminalNameBuilder names(*terminals, ends.device, chassis);
  for (tCIWString& destination : ends.destinations) {
    // Tested and built from the names as given, before this destination and, after the loop, the
    // source get their prefix.
    if (ends.spansSegments && names.isCrossSegmentSignal(destination, status)) {
      const auto [source, end, isParallel] = names.buildCrossSegmentRouteTerminals(ends.source, destination, segment, status);
      crossing.source = source;
      crossing.destinations.push_back(end);
      // A parallel route starts at the original source and needs the same inversion. Otherwise it
      // starts where the main route ends, with the signal already inverted, and a second inversion
      // would undo the first.
      crossing.modifiers = isParallel ? ends.modifiers : 0;
    }
    names.addSegmentPrefix(destination, segment, status);
  }
  names.addSegmentPrefix(ends.source, segment, status);
  crossing.destinations.checkAllocation(status);
  return crossing;
}

void tRouteSet::compile(u32 number, const tRouteEnds& ends, tStatus2& status) {
  // A copy, because placing the route changes the names, while the caller keeps its own for the
  // next compile.
  tRouteEnds main = ends;
  checkAllocations(status, main.source, main.destinations);
  // An empty name stands for no destination: "", "/Dev1/PFI0" leaves one.
  main.destinations.erase(std::remove(main.destinations.begin(), main.destinations.end(), u""), main.destinations.end());
  // Clearing the destinations thus takes back a route compiled earlier under this number; an
  // unused number does nothing.
  if (main.destinations.empty()) return release(number, status);
  if (main.device == tGUID()) main.device = chassis;
  const tRouteEnds crossing = placeInSegment(main, status);

  tRoute* route = select(number, ends.deferred, status);
  if (!route) return;
  route->main->compile(main, status);
  // Made when first needed and then kept. If a later compile has no crossing, the route is
  // released below, so that the old one does not stay in place.
  if (!crossing.destinations.empty() && !route->crossSegment) route->crossSegment = createRouteSpecifierStrategy(host, ends.deferred, status);
  if (!route->crossSegment) return;
  if (crossing.destinations.empty())
    route->crossSegment->release(status);
  else
    route->crossSegment->compile(crossing, status);
}

void tRouteSet::release(u32 number, tStatus2& status) {
  const auto found = routes.find(number);
  if (found == routes.end()) return;
  // The entry and its strategies stay in the map, ready to be compiled again.
  for (const auto* strategy : {&found->second.main, &found->second.crossSegment})
    if (*strategy) (*strategy)->release(status);
}

void tRouteSet::addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) const {
  for (const auto& [number, route] : routes) {
    // For routes 0 and 1, held in that order, the commit lists crossing 0, main 0, crossing 1,
    // main 1.
    addCommit(route.crossSegment, adder, status);
    addCommit(route.main, adder, status);
  }
}
void tRouteSet::addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) const {
  // The exact reverse of the commit: main 1, crossing 1, main 0, crossing 0. Change the two orders
  // together.
  for (const auto& [number, route] : routes | std::views::reverse) {
    addUncommit(route.main, adder, status);
    addUncommit(route.crossSegment, adder, status);
  }
}
}
