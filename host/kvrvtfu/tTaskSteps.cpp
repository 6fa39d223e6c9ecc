/*
 * Moves a task one state at a time between idle, reserved, committed and running. `raiseTo`
 * verifies the task when its channels or settings have changed, then climbs; a step that fails
 * undoes itself, and `lowerTo` takes back the states gained before it. Each phase goes through
 * `perform`, which collects control operations from the outermost devices and the strategy and
 * hands them to the runtime by way of `tPhaseExecutor`. The executor also holds the error rule:
 * going up, nothing runs behind a fatal error; going down, each piece still runs.
 */
#include "tTaskSteps.h"

#include <algorithm>
#include "kvzodcf/tObjectTable.h"

namespace nKVQYAI100 {
using nKVJOXT100::tLocalStatus;
using nKVVIQ200::iControlProviderExpert;
using nKVWAJ100::tControlOperation;

namespace {
constexpr const char* kComponent = "kvrvtfu";
constexpr i32 kRuntimeCannotReserve = -88708, kDeviceNotUsable = -200324;

// Gives the control operations of one phase to the runtime.
class tPhaseExecutor : public nKVTOQ100::iControlOperationExecutor {
 public:
  tPhaseExecutor(nKVWAJ110::iRuntime* runtime, tTaskPhase phase) : runtime(runtime), isWayUp(phase == kCommitPhase || phase == kStartPhase) {}

  // One piece of the phase. On the way down it runs also behind an error: what it would have stopped would keep running.
  template <class tStep>
  void step(tStatus2& status, const tStep& run) const {
    // Each piece gets a status of its own, so that going down an earlier error doesn't keep it
    // from working.
    if (isWayUp && status.isFatal()) return;
    tLocalStatus own(status);
    run(own);
  }

  u32 performControlOperations(const tVector<tControlOperation>& operations, tStatus2& status) override {
    // Returns 1 only if the status is free of errors at the end. With three operations of which
    // the second fails, the third is skipped on the way up but still performed on the way down;
    // both cases end in a discard and 0.
    if (!runtime) return 0;
    for (const tControlOperation& operation : operations)
      step(status, [&](tStatus2& own) { runtime->performControlOperation(operation, nullptr, nullptr, own); });
    if (!status.isFatal()) return 1;
    tStatus2 own;  // the first error counts
    runtime->discardControlOperations(own);
    return 0;
  }

 private:
  nKVWAJ110::iRuntime* runtime;
  bool isWayUp;
};

void performOfDevice(iDeviceExpert& device, tTaskPhase phase, tPhaseExecutor& executor, tStatus2& status) {
  // Indexed by `tTaskPhase`, so the order must be that of the enum: `kStopPhase` is 2 and picks
  // `addStopControlOperations`.
  static constexpr void (iControlProviderExpert::*kLists[])(nKVVIQ200::tControlOperationAdder&, tStatus2&) = {
      &iControlProviderExpert::addCommitControlOperations, &iControlProviderExpert::addStartControlOperations,
      &iControlProviderExpert::addStopControlOperations, &iControlProviderExpert::addUncommitControlOperations};
  nKVVIQ200::tItemList<tControlOperation> list;
  executor.step(status, [&](tStatus2& own) {
    if (auto* provider = queryExpert<iControlProviderExpert>(device, own)) (provider->*kLists[phase])(list, own);
  });
  // Going down, operations that were listed before an error are still performed.
  executor.performControlOperations(list.items, status);
}

void performOfStrategy(tTaskStrategy& strategy, tTaskPhase phase, tPhaseExecutor& executor, tStatus2& status) {
  tTaskStrategy::tOperations operations;
  // The list owns the operations, so it has to outlive the loop that performs them.
  executor.step(status, [&](tStatus2& own) { operations = strategy.listOperations(phase, own); });
  for (const auto& operation : operations) executor.step(status, [&](tStatus2& own) { operation->perform(executor, own); });
}
}

void tTaskSteps::abort(tStatus2& status) {
  if (status.isFatal()) return;
  // Set before the lock is taken, so `isEnded` tells of the abort even while this thread still
  // waits.
  isAborted = true;
  // Supervisors need the configuration. Taken later, the task's thread could hold it while it waits for the abort to end.
  const std::lock_guard configuration(nKVZODCF100::tObjectTable::getInstance().getLock());
  // Loaded once, so the null check and the call see the same pointer.
  if (nKVWAJ110::iRuntime* present = runtime) present->abort(status);
}

void tTaskSteps::run(tStatus2& status) {
  // A second `run` must not get further, or `stateBeforeStart` would become `kRunning` and
  // `endRun` would stop nothing.
  if (state == kRunning) return;
  stateBeforeStart = state;
  raiseTo(kRunning, status);
}
void tTaskSteps::endRun(tStatus2& status) {
  if (state == kRunning) lowerTo(stateBeforeStart, status);
}

void tTaskSteps::raiseTo(tState wanted, tStatus2& status) {
  if (status.isFatal() || state == kRunning) return;
  const tState before = state;
  if (state == kIdle && areSettingsBehind) setNotVerified();
  // An empty `verifiedRevision` equals no revision, so `setNotVerified` is enough to force a new
  // analysis.
  if (verifiedRevision != channels.getRevision()) {  // what has changed reaches the runtime from below only
    lowerTo(kIdle, status);
    analyzeAndCompile(status);
  }
  // A task taken down for the analysis climbs back to where it stood: committed before and only
  // reserved wanted, it ends committed.
  while (!status.isFatal() && state < std::max(wanted, before)) {
    if (state == kIdle)
      reserveRuntime(status);
    else if (state == kReserved)
      commitRuntime(status);
    else
      startDevices(status);
    // Counted up only behind a successful step. A failed step must therefore clean up after
    // itself, as `lowerTo` won't undo a state that was never reached.
    if (!status.isFatal()) state = static_cast<tState>(state + 1);
  }
  taskObject.setRunning(isRunning());
  // A start that fails from reserved goes from committed back to reserved. If the analysis failed,
  // the task is already idle and stays there.
  if (status.isFatal()) lowerTo(before, status);
}

void tTaskSteps::lowerTo(tState wanted, tStatus2& status) {
  for (; state > wanted; state = static_cast<tState>(state - 1)) {
    taskObject.setRunning(false);
    if (state == kRunning)
      perform(kStopPhase, status);
    else if (state == kCommitted)
      uncommitRuntime(status);
    else
      unreserveRuntime(status);
  }
}

void tTaskSteps::analyzeAndCompile(tStatus2& status) {
  setNotVerified();
  areSettingsBehind = false;
  const std::vector<tTaskDevice>& devices = channels.getDevices();  // by index: a hidden channel may bring another
  for (std::size_t i = devices.size(); i-- > 0;) devices[i].expert->analyzeChannels(status);
  strategy.choose(status);
  strategy.analyzeTiming(status);
  for (std::size_t i = 0; i < devices.size(); ++i)
    if (!devices[i].parent) devices[i].expert->analyzeTiming(status);
  if (strategy.get()) strategy.get()->compile(status);
  for (std::size_t i = 0; i < devices.size(); ++i) devices[i].expert->compile(status);
  // Read at the end, so that channels which the analysis itself has added don't make the task
  // unverified again.
  if (!status.isFatal()) verifiedRevision = channels.getRevision();
}

void tTaskSteps::reserveRuntime(tStatus2& status) {
  taskObject.setReserved(true);
  // Without devices no runtime is made, yet the state advances; the other steps therefore check
  // for null.
  if (!channels.getDevices().empty()) {
    runtime = taskObject.getRuntime(status);
    taskObject.applyChanges(status);
    if (!status.isFatal()) runtime.load()->reserve(status);
  }
  if (status.isFatal()) taskObject.setReserved(false);
}

void tTaskSteps::commitRuntime(tStatus2& status) {
  nKVWAJ110::iRuntime* present = runtime;
  if (!present) return;
  present->commit(status);
  if (status == kRuntimeCannotReserve) status.clear().setCode(kDeviceNotUsable, kComponent);
  if (status.isFatal()) return;
  perform(kCommitPhase, status);
  // The runtime is committed by now but `state` is still `kReserved`, so only this call can take
  // the commit back.
  if (status.isFatal()) uncommitRuntime(status);
}

void tTaskSteps::startDevices(tStatus2& status) {
  // An abort of an earlier run must not make the new one look ended.
  isAborted = false;
  channels.getPlainDevice().start();
  perform(kStartPhase, status);
  if (!status.isFatal()) afterStart(status);
  // Also covers an error of `afterStart`, when the devices already run but `state` isn't
  // `kRunning` yet.
  if (status.isFatal()) perform(kStopPhase, status);
}

void tTaskSteps::uncommitRuntime(tStatus2& status) {
  perform(kUncommitPhase, status);
  tLocalStatus own(status);
  if (runtime) runtime.load()->uncommit(own);
}

void tTaskSteps::unreserveRuntime(tStatus2& status) {
  tLocalStatus own(status);
  if (runtime) runtime.load()->unreserve(own);
  taskObject.setReserved(false);
}

void tTaskSteps::perform(tTaskPhase phase, tStatus2& status) {
  tPhaseExecutor executor(runtime, phase);
  // The strategy goes first only at the start; in the other phases it follows the devices.
  if (phase == kStartPhase) performOfStrategy(strategy, phase, executor, status);
  for (const tTaskDevice& device : channels.getDevices())
    if (!device.parent) performOfDevice(*device.expert, phase, executor, status);
  if (phase != kStartPhase) performOfStrategy(strategy, phase, executor, status);
}
}
