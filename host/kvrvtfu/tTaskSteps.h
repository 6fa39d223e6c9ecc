#pragma once
#include "tTaskStrategy.h"

#include <atomic>
#include <optional>

namespace nKVQYAI100 {
// Leads a task's experts, strategy and runtime up and down through its states. The way up ends at the first error and is taken back;
// the way down goes on whatever fails, and keeps the first error. Only `abort` may come from another thread.
class tTaskSteps {
 public:
  enum tState { kIdle, kReserved, kCommitted, kRunning };
  using tStartHook = std::function<void(tStatus2& status)>;  // behind the start operations; its error stops the devices again

  tTaskSteps(nHostTest::tTaskObject& taskObject, tTaskChannels& channels, tTaskStrategy& strategy, tStartHook afterStart)
      : taskObject(taskObject), channels(channels), strategy(strategy), afterStart(std::move(afterStart)) {}

  void raiseTo(tState wanted, tStatus2& status);  // verifies first if need be; a task that stands higher stays there
  void lowerTo(tState wanted, tStatus2& status);  // whatever the status holds
  void run(tStatus2& status);
  void endRun(tStatus2& status);  // back to where `run` found the task
  void abort(tStatus2& status);
  void setNotVerified() { verifiedRevision.reset(); }
  void setSettingsBehind() { areSettingsBehind = true; }  // the devices have a value that no compile has seen; the next reserve would undo it
  bool isRunning() const { return state == kRunning; }
  bool isEnded() const { return isAborted || !isRunning(); }

 private:
  void analyzeAndCompile(tStatus2& status);
  void reserveRuntime(tStatus2& status);
  void commitRuntime(tStatus2& status);
  void startDevices(tStatus2& status);
  void uncommitRuntime(tStatus2& status);
  void unreserveRuntime(tStatus2& status);
  void perform(tTaskPhase phase, tStatus2& status);

  nHostTest::tTaskObject& taskObject;
  tTaskChannels& channels;
  tTaskStrategy& strategy;
  tStartHook afterStart;
  std::atomic<nKVWAJ110::iRuntime*> runtime = nullptr;  // null: no device expert was reserved yet
  tState state = kIdle;
  tState stateBeforeStart = kIdle;
  std::optional<u32> verifiedRevision;  // of the channels
  bool areSettingsBehind = false;
  std::atomic<bool> isAborted = false;
};
}
