#include "tSyncPulseAndTriggerRoutingSupervisor.h"
#include "engineQueries.h"

KV_REGISTER_CLASS(nKVOVR100::tSyncPulseAndTriggerRoutingSupervisor);

namespace nKVOVR100 {
// What each of these requests does is the business of the supervisor that gets it. Here only their order and their moment count.
constexpr u32 kEngineBeforePulse[] = {4107, kControlBeforeTiming}, kGeneratorBeforePulse[] = {451};
constexpr u32 kEngineAtStart[] = {4108, 4109, 4110, 4111}, kEngineAtUncommit[] = {4109, 4110, 4111};

static void setUpTimer(tControlTarget timer, tStatus2& status) {  // the same holds for these
  timer.send(750, std::tuple(u32{1}), status);
  timer.send(740, std::tuple(u8{0}), status);
  timer.send(743, std::tuple(), status);
  timer.send(749, std::tuple(u32{1}), status);
  timer.send(748, std::tuple(u32{0}), status);
  timer.send(747, std::tuple(), status);
}

static void send(nKVWAJ100::iPrimitiveSupervisor* supervisor, std::span<const u32> codes, tStatus2& status) {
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
  send(timingEngine, kEngineBeforePulse, status);
  if (settings.isEnabled) send(syncPulse, kGeneratorBeforePulse, status);
}

void tSyncPulseAndTriggerRoutingSupervisor::commit(tControlBlock*, tControlBlock*, tStatus2& status) {
  setUpTimer(tControlTarget(timer), status);
  connectTo(settings.syncPulseSource, syncPulseText, status);
  armSyncPulse(status);
  if (status.isFatal()) removeRoute(status);
}

void tSyncPulseAndTriggerRoutingSupervisor::start(tControlBlock*, tControlBlock*, tStatus2& status) {
  send(timingEngine, kEngineAtStart, status);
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
  if (!isUnwinding) send(timingEngine, kEngineAtUncommit, status);
  connectTo(u"Software", u"", status);
  removeRoute(status);
}

void tSyncPulseAndTriggerRoutingSupervisor::abort(tStatus2& status) {
  isUnwinding = true;
  tSupervisor::abort(status);
  isUnwinding = false;
}
}
