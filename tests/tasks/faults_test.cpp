// Faults at every step of a task's life: it ends with an error that names the cause, or does all that it does otherwise.
// With KV_FULL_SWEEPS=1 in the environment every request and allocation of each kind of task fails in turn, else a selection.
#include <gtest/gtest.h>
#include "describeStatus.h"
#include "lackOfMemory.h"
#include "tUserTask.h"

namespace nHostTest {
namespace {
using nKVTOQ100::iTask;

// Takes one kind of task through its life: goUp makes, starts and transfers, goDown stops and
// destroys, and live does both. The rig with its simulated hardware stays the same from one life
// to the next, so what a task fails to give back can show in the following one.
class aTask : public testing::TestWithParam<tTaskKind> {
 protected:
  void goUp(tStatus2& status) {
    // emplace first destroys a task left from an earlier life.
    task.emplace(rig, status).setUp(status);
    task->run(&iTask::start, status);
    task->transfer(status);
  }
  void goDown(tStatus2& status) {
    task->run(&iTask::stop, status);
    // The optional stays filled after this. The next goUp or a reset empties it.
    task->destroy(status);
  }
  tFacts live(tStatus2& status) {
    const tLentObjects lent;
    goUp(status);
    // The state has to be read before goDown. After a fatal error there are no facts to compare.
    const tFacts facts = status.isFatal() ? tFacts() : task->tellState();
    goDown(status);
    return facts;
  }

  // Declared before the task that is built on it, so it is destroyed after that task.
  tTaskRig rig{GetParam()};
  std::optional<tUserTask> task;
};

// Routes of timestamps and time triggers that name no timing engine do without its number. A watchdog's hidden task has done its work
// when it is uncommitted.
bool mayFailUntold(const tTaskKind& kind, u32 code) {
  constexpr u32 kTimingEngineQuery = 440, kOfUncommit[] = {nKVWAJ100::kControlUncommit, 474, 490, 491};
  // The timing engine query is excused for all kinds, the other codes for a watchdog alone.
  return code == kTimingEngineQuery || (kind.channelType == tTaskKind::kWatchdog && std::ranges::count(kOfUncommit, code) > 0);
}

// One undisturbed life gives the expected facts. Then the request with number n fails, for growing
// n, until a life ends before its nth request comes. Each failure is followed by a life without
// one, which must match the expected facts again.
TEST_P(aTask, tellsOfEachRequestThatFails) {
  constexpr i32 kCause = -50400;
  constexpr u32 kQuickStride = 29;
  tStatus2 status;
  const tFacts expected = live(status);
  ASSERT_EQ(describe(status), "0");
  u32 tried = 0;
  for (const bool isLasting : {false, true})
    for (u32 failing = 1 + isLasting * (getSweepStride(kQuickStride) / 2);; failing += getSweepStride(kQuickStride), ++tried) {
      const tRecorder recorder;
      rig.hardware.failNthRequest(failing, kCause, isLasting);
      const tFacts facts = live(status.clear());
      // Asked while the failure is still set, because the next line takes it away for the lives
      // that follow.
      const bool hasFailed = rig.hardware.hasNthRequestCome();
      rig.hardware.failNthRequest(0, 0);
      if (!hasFailed) break;
      // The recorder was made just before this life, so request n stands at index n - 1.
      const tRecordedRequest request = recorder.getRequests()[failing - 1];
      SCOPED_TRACE(testing::Message() << "request " << failing << (isLasting ? " and all behind it: " : ": ") << request.supervisorClassName.c_str()
                                      << " " << request.code);
      // A fatal end must carry exactly the injected code. An end without error is accepted only
      // for an excused request, and only if the state is the same as without the failure.
      if (status.isFatal()) {
        EXPECT_EQ(status, kCause) << describe(status);
      } else {
        EXPECT_TRUE(mayFailUntold(GetParam(), request.code));
        EXPECT_EQ(describe(findDifferences(facts, expected)), "");
      }
      EXPECT_EQ(describe(findDifferences(live(status.clear()), expected)), "");
      ASSERT_EQ(describe(status), "0");
    }
  EXPECT_GT(tried, 0u);
  if (std::getenv("KV_FULL_SWEEPS")) std::printf("%s: %u failures of requests tried\n", GetParam().name, tried);
}

TEST_P(aTask, transfersNothingWithoutAModule) {
  if (GetParam().channelType == tTaskKind::kWatchdog) GTEST_SKIP();
  tStatus2 status;
  goUp(status);
  ASSERT_EQ(describe(status), "0");
  // The slots are emptied after the start, so that the transfer is the first to meet the gap. Only
  // channels on a bank then give an error.
  getNetworkChassis(rig.devices.front().device).slots.clear();
  task->transfer(status);
  const bool isOnModule = rig.kind.channels.front().name.find(u"Bank") != tWString::npos;
  EXPECT_EQ(describe(status), isOnModule ? "-200324" : "0");
}

TEST_P(aTask, tellsOfLackOfMemoryOnItsWayUp) {
  const auto work = [&](tStatus2& status) { goUp(status); };
  // The work ends with the task still up, so its state can be read here before cleanUp drops it.
  const auto observe = [&] { return describe(task->tellState()); };
  EXPECT_EQ(sweepAllocations({.work = work, .observe = observe, .cleanUp = [&] { task.reset(); }, .stride = 1999}), "");
}

// The way up belongs to the preparation, and only goDown is the work under test. The same
// preparation serves as recovery: a new task must come up without error after a way down that ran
// short.
TEST_P(aTask, leavesNothingBehindWithoutMemoryOnItsWayDown) {
  const auto prepare = [&] {
    tStatus2 status;
    goUp(status);
    ASSERT_EQ(describe(status), "0");
  };
  EXPECT_EQ(sweepAllocations({.prepare = prepare,
                              .work = [&](tStatus2& status) { goDown(status); },
                              .recover = prepare,
                              .cleanUp = [&] { task.reset(); },
                              .stride = 127}),
            "");
}

std::vector<tTaskKind> chooseKinds() {
  constexpr std::string_view kQuick[] = {"P4410", "twoSlowDevices", "outputs", "counters", "lineInputs", "lineOutputs", "watchdog"};
  std::vector<tTaskKind> kinds = getTaskKinds();
  // The variable only has to exist; its value is not looked at. The names are compared as text,
  // since the list holds string views.
  if (!std::getenv("KV_FULL_SWEEPS")) std::erase_if(kinds, [&](const tTaskKind& kind) { return std::ranges::count(kQuick, kind.name) == 0; });
  return kinds;
}
INSTANTIATE_TEST_SUITE_P(ofEachKind, aTask, testing::ValuesIn(chooseKinds()), testing::PrintToStringParamName());
}
}
