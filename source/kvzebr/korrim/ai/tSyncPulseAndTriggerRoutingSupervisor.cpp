#include "tSyncPulseAndTriggerRoutingSupervisor.h"
#include "engineQueries.h"

KV_REGISTER_CLASS(nKVOVR100::tSyncPulseAndTriggerRoutingSupervisor);

namespace nKVOVR100 {
static void send(nKVWAJ100::iPrimitiveSupervisor* supervisor, std::initializer_list<u32> codes, tStatus2& status) {
  for (const u32 code : codes) tControlTarget(supervisor).send(code, std::tuple(), status);
}

void tSyncPulseAndTriggerRoutingSupervisor::findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) {
  syncPulse = lookup.getPrimitiveSupervisor(settings.syncPulseQueryID, status);
  timingEngine = lookup.getPrimitiveSupervisor(settings.timingEngineQueryID, status);
  timer = lookup.getPrimitiveSupervisor(settings.timerID, status);
}

void tSyncPulseAndTriggerRoutingSupervisor::askEngines(tControlBlock*, tControlBlock*, tStatus2& status) {
  syncPulseText = nameEngine(kSyncPulseQuery, askEngine(syncPulse, kSyncPulseQuery, status), status);
  engineText = nameEngine(kTimingEngineQuery, askEngine(timingEngine, kTimingEngineQuery, status), status);
}

void tSyncPulseAndTriggerRoutingSupervisor::connectTo(const tWString& source, const tWString& engine, tStatus2& status) {
  removeRoute(status);
  if (status.isFatal()) return;
  tRouteSpecifierProxy& route = present.emplace();
  route.setDefaultDevice(settings.device, status);
  route.setSource(source, status);
  route.setDestination(settings.destination, status);
  route.setSignalModifiers(0, status);
  route.resolvePlaceholders(engine, u"", status);
  const tRouteOperations operations = route.materializeAndCompile(runtime.getHost(), status);
  const auto listOf = [](const std::optional<tControlOperation>& operation) {
    return operation ? tVector<tControlOperation>{*operation} : tVector<tControlOperation>();
  };
  runtime.start(status);
  runtime.begin(listOf(operations.commit), listOf(operations.uncommit), status);
  if (status.isFatal()) removeRoute(status);
}

void tSyncPulseAndTriggerRoutingSupervisor::removeRoute(tStatus2& status) {
  if (!present) return;
  runtime.stop(status);
  tLocalStatus releasing(status), applying(status);
  if (auto* specifier = present->getRouteSpecifier()) specifier->release(releasing);
  runtime.apply(applying);
  present.reset();
}

void tSyncPulseAndTriggerRoutingSupervisor::armSyncPulse(tStatus2& status) {
  send(timingEngine, {4107, 4106}, status);
  if (settings.isEnabled) send(syncPulse, {451}, status);
}

void tSyncPulseAndTriggerRoutingSupervisor::commit(tControlBlock*, tControlBlock*, tStatus2& status) {
  tControlTarget target(timer);
  target.send(750, std::tuple(u32{1}), status);
  target.send(740, std::tuple(u8{0}), status);
  target.send(743, std::tuple(), status);
  target.send(749, std::tuple(u32{1}), status);
  target.send(748, std::tuple(u32{0}), status);
  target.send(747, std::tuple(), status);
  connectTo(settings.syncPulseSource, syncPulseText, status);
  armSyncPulse(status);
  if (status.isFatal()) removeRoute(status);
}

void tSyncPulseAndTriggerRoutingSupervisor::start(tControlBlock*, tControlBlock*, tStatus2& status) {
  send(timingEngine, {4108, 4109, 4110, 4111}, status);
  if (status.isFatal()) return;
  connectTo(settings.triggerSource, engineText, status);
  if (!status.isFatal()) return;
  tLocalStatus own(status);  // back to what it was
  connectTo(settings.syncPulseSource, syncPulseText, own);
}

void tSyncPulseAndTriggerRoutingSupervisor::stop(tControlBlock*, tControlBlock*, tStatus2& status) { connectTo(u"Software", u"", status); }

void tSyncPulseAndTriggerRoutingSupervisor::postStop(tControlBlock*, tControlBlock*, tStatus2& status) {
  connectTo(settings.syncPulseSource, syncPulseText, status);
  if (!isUnwinding) armSyncPulse(status);
}

void tSyncPulseAndTriggerRoutingSupervisor::uncommit(tControlBlock*, tControlBlock*, tStatus2& status) {
  if (!isUnwinding) send(timingEngine, {4109, 4110, 4111}, status);
  connectTo(u"Software", u"", status);
  removeRoute(status);
}

void tSyncPulseAndTriggerRoutingSupervisor::abort(tStatus2& status) {
  isUnwinding = true;
  tSupervisor::abort(status);
  isUnwinding = false;
}
}
