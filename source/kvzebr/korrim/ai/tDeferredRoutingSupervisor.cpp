#include "tDeferredRoutingSupervisor.h"
#include "inputTimingSettings.h"
#include "slotTerminals.h"
#include "tError.h"
#include <algorithm>

namespace nKVOVR100 {
constexpr i32 kErrorTimingEngineConflict = -200375;

tDeferredRoutingSupervisor::~tDeferredRoutingSupervisor() {
  for (const tBuiltRoute& one : built) one.route->dropRouteSpecifier();  // the next supervisor gets the same routes
}

void tDeferredRoutingSupervisor::findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) {
  source = lookup.getPrimitiveSupervisor(settings.sourceQueryPrimitiveID, status);
  destination = lookup.getPrimitiveSupervisor(settings.destinationQueryPrimitiveID, status);
}

tDeferredRoutingSupervisor::tAnswers tDeferredRoutingSupervisor::askPeers(tStatus2& status) {
  tAnswers result;
  const auto ask = [&](auto* peer, const tEngineQuery& query, bool isOptional, bool (tRouteSpecifierProxy::*isOpen)() const, tWString& text) {
    tStatus2 dropped;
    tStatus2& own = isOptional ? dropped : status;
    const u32 engine = askEngine(peer, query, own);
    const bool isAnswered = !own.isFatal();
    const auto needsAnswer = [&](const auto& route) { return !route->isReleased && (*route.*isOpen)(); };
    if (!isAnswered && std::ranges::any_of(settings.routeSpecifiers, needsAnswer)) status.merge(dropped);
    text = nameEngine(query, static_cast<u16>(engine), own);
    text.checkAllocation(status);
    return isAnswered ? engine : kAllOnes;
  };
  ask(source, queries.source, queries.isSourceOptional, &tRouteSpecifierProxy::isSourceOpen, result.source);
  result.destinationEngine =
      ask(destination, queries.destination, queries.isDestinationOptional, &tRouteSpecifierProxy::isDestinationOpen, result.destination);
  return result;
}

void tDeferredRoutingSupervisor::dropRoutes(tStatus2& status) {  // those that the task has given up
  const auto isGivenUp = [&](const tBuiltRoute& one) {
    const auto& wanted = settings.routeSpecifiers;
    if (!one.route->isReleased && std::ranges::count(wanted, one.route)) return false;
    tLocalStatus own(status);
    if (auto* specifier = one.route->getRouteSpecifier()) specifier->release(own);
    one.route->dropRouteSpecifier();
    return true;
  };
  built.erase(std::remove_if(built.begin(), built.end(), isGivenUp), built.end());
}

void tDeferredRoutingSupervisor::buildRoutes(tStatus2& status) {
  dropRoutes(status);
  const tAnswers previous = std::exchange(answers, settings.routeSpecifiers.empty() ? tAnswers() : askPeers(status));
  for (const auto& route : settings.routeSpecifiers) {
    if (route->isReleased || (!route->isPending && answers == previous)) continue;
    route->restorePlaceholders(status);
    if (!route->isPending || status.isFatal()) continue;  // an expert has made it by now
    auto place = std::ranges::find(built, route, &tBuiltRoute::route);
    if (place == built.end()) place = built.insert(place, {route, {}});
    built.checkAllocation(status);
    built.clearAllocationFailed();  // the list is as it was, and good for another try
    route->resolvePlaceholders(answers.source, answers.destination, status);
    if (!status.isFatal()) place->operations = route->materializeAndCompile(runtime.getHost(), status);
  }
}

void tDeferredRoutingSupervisor::refuseConflict(tStatus2& status) const {
  const bool isTimingEngine = queries.destination.code == kTimingEngineQuery.code && answers.destinationEngine < kEngineAI;
  if (!isTimingEngine || settings.conflictValue == kAllOnes || settings.conflictKind != u32{kSampleCompleteMode}) return;
  tError(kErrorTimingEngineConflict)
      .property(kRequestedTimingEngine)
      .value(answers.destinationEngine, kUsageConflictingValue)
      .property(kSignalKind)
      .enumeration(kSignalKind, kSampleCompleteSignal, kUsageEnumValue)
      .raise(status);
}

void tDeferredRoutingSupervisor::reserveRoutes(tControlBlock*, tControlBlock*, tStatus2& status) {
  buildRoutes(status);
  runtime.start(status);
  refuseConflict(status);
  if (!status.isFatal()) return;
  runtime.stop(status);
  answers = {};  // so that all routes are built anew
}

void tDeferredRoutingSupervisor::commitRoutes(tControlBlock* request, tControlBlock* reply, tStatus2& status) {
  std::size_t count = 0;
  for (; count < built.size() && !status.isFatal(); ++count)
    if (const auto& operation = built[count].operations.commit) runtime.getRuntime()->performControlOperation(*operation, request, reply, status);
  if (status.isFatal()) uncommit(std::span(built.data(), count - 1), request, reply, status);
}

void tDeferredRoutingSupervisor::uncommit(std::span<const tBuiltRoute> routes, tControlBlock* request, tControlBlock* reply, tStatus2& status) {
  for (const tBuiltRoute& one : routes) {
    tLocalStatus own(status);
    if (const auto& operation = one.operations.uncommit) runtime.getRuntime()->performControlOperation(*operation, request, reply, own);
  }
}

namespace {
constexpr tDeferredRoutingQueries kSyncPulseQueries{kSyncPulseQuery, kSyncPulseQuery}, kTimeSyncPulseQueries{kTimeTriggerQuery, kSyncPulseQuery},
    kTimingEngineQueries{kTimingEngineQuery, kTimingEngineQuery},
    kTimestampQueries{.source = kTimingEngineQuery, .destination = kTimestampQuery, .isSourceOptional = true},
    kTimeTriggerQueries{.source = kTimeTriggerQuery, .destination = kTimingEngineQuery, .isDestinationOptional = true};

// Binds the supervisor to one set of queries, so that the host can make it by a class name alone.
template <const tDeferredRoutingQueries& kQueries>
class tVariant : public tDeferredRoutingSupervisor {
 public:
  tVariant() : tDeferredRoutingSupervisor(kQueries) {}
};
}
using tUnknownSyncPulseDeferredRoutingSupervisor = tVariant<kSyncPulseQueries>;
using tUnknownTimeSyncPulseDeferredRoutingSupervisor = tVariant<kTimeSyncPulseQueries>;
using tUnknownTimingEngineDeferredRoutingSupervisor = tVariant<kTimingEngineQueries>;
using tUnknownTimestampDeferredRoutingSupervisor = tVariant<kTimestampQueries>;
using tUnknownTimeTriggerDeferredRoutingSupervisor = tVariant<kTimeTriggerQueries>;
}

KV_REGISTER_ABSTRACT_CLASS(nKVOVR100::tDeferredRoutingSupervisor);
KV_REGISTER_CLASS(nKVOVR100::tUnknownSyncPulseDeferredRoutingSupervisor);
KV_REGISTER_CLASS(nKVOVR100::tUnknownTimeSyncPulseDeferredRoutingSupervisor);
KV_REGISTER_CLASS(nKVOVR100::tUnknownTimingEngineDeferredRoutingSupervisor);
KV_REGISTER_CLASS(nKVOVR100::tUnknownTimestampDeferredRoutingSupervisor);
KV_REGISTER_CLASS(nKVOVR100::tUnknownTimeTriggerDeferredRoutingSupervisor);
