/*
 * A tSupStateTracker turns the codes of finished operations into a state, which rises up to 70 and
 * falls again. Flags tell in which operations a supervisor takes part, and they decide how far
 * down one code can lead. unwindSupervisorControlOperations uses both: it asks the supervisor for
 * the operations that are still to be undone, and the supervisor reports each back to its tracker.
 */
#include "tSupStateTracker.h"
#include <gtest/gtest.h>

using namespace nKVYOSK100;

TEST(tSupStateTracker, followsPhasesAndOperations) {
  // Ended in this order, these codes bring a new tracker to 70, where each case begins.
  const std::initializer_list<i32> kUp = {4096, 4097, 4098, 4099, 1, 4100, 2};
  // A flagged operation holds the state up until it has ended itself. Code 3 leads from 70 to 40
  // without flags, but stops at 50 when 1 or 4 is flagged and at 60 when 4100 or 4101 is. The
  // unknown code 77 changes nothing.
  const struct {
    std::initializer_list<u32> flags;
    i32 last;
    i32 state;
  } kCases[] = {{{}, 77, 70},       {{}, 3, 40},        {{1}, 3, 50},   {{4}, 3, 50},   {{4101}, 3, 60}, {{4100}, 3, 60}, {{1, 2, 3}, 4101, 50},
                {{4101}, 4101, 40}, {{1, 4100}, 4, 40}, {{}, 4102, 30}, {{}, 4103, 20}, {{}, 4104, 10},  {{}, 4105, 40}};
  for (const auto& one : kCases) {
    tSupStateTracker tracker;
    tStatus2 status;
    for (const u32 code : one.flags) tracker.setTakesPartIn(code, status);
    for (const i32 code : kUp) tracker.endControlOperation(code, status);
    EXPECT_EQ(tracker.getState(), 70);
    tracker.endControlOperation(one.last, status);
    EXPECT_EQ(tracker.getState(), one.state) << one.last;
  }
}

TEST(tSupStateTracker, anErrorStopsOnlyTheWayUp) {
  tSupStateTracker tracker;
  tStatus2 status;
  tracker.endControlOperation(4098, status);
  status.setCode(-1, "test");
  // With an error in the status a step up doesn't count, so the state stays at 30; the step down
  // to 20 below does count.
  tracker.endControlOperation(4099, status);
  EXPECT_EQ(tracker.getState(), 30);
  tracker.endControlOperation(4105, status);
  EXPECT_EQ(tracker.getState(), 30);
  tracker.endControlOperation(4103, status);
  EXPECT_EQ(tracker.getState(), 20);
  tracker.setTakesPartInStop(1, status);
  EXPECT_EQ(tracker.takesPartIn(3), 0u);
  status.clear();
  // Any number but 0 sets the flag, and it is read back as 1. Stop is code 3 and uncommit is code
  // 4.
  tracker.setTakesPartInStop(5, status);
  tracker.setTakesPartInUncommit(1, status);
  tracker.setTakesPartInUncommit(0, status);
  EXPECT_EQ(tracker.takesPartIn(3), 1u);
  EXPECT_EQ(tracker.takesPartIn(4), 0u);
  EXPECT_EQ(tracker.takesPartIn(4096), 0u);
}

namespace {
// Fails every operation with the negated code but still reports it to the tracker, so the
// unwinding has to go on in spite of errors.
class tSupervisor : public nKVWAJ100::iPrimitiveSupervisor {
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings&, nKVVUX100::tObject*, tStatus2&) override {}
  void updateSettings(const nKVWAJ100::iPrimitiveSettings&, tStatus2&) override {}
  void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock*, tStatus2& status) override {
    // An error from one operation must not reach the next.
    EXPECT_EQ(status, 0);
    codes.push_back(code);
    status.setCode(-static_cast<i32>(code), "test");
    tracker.endControlOperation(static_cast<i32>(code), status);
  }
  tSupStateTracker tracker;
  tVector<u32> codes;
};
}

TEST(tSupStateTracker, unwindsWhatTheSupervisorHasDone) {
  // The state reached decides where the undoing begins: after 2 it runs 3, 4101 and 4, after 4100
  // it leaves out 3, after 1 just 4 remains, and after 4099 nothing does.
  const struct {
    std::initializer_list<u32> flags;
    i32 reached;
    tVector<u32> undone;
  } kCases[] = {{{3, 4101, 4}, 2, {3, 4101, 4}}, {{4}, 2, {4}}, {{3, 4101, 4}, 4100, {4101, 4}}, {{3, 4101, 4}, 1, {4}}, {{3, 4101, 4}, 4099, {}}};
  for (const auto& one : kCases) {
    tSupervisor supervisor;
    tStatus2 status;
    for (const u32 code : one.flags) supervisor.tracker.setTakesPartIn(code, status);
    supervisor.tracker.endControlOperation(one.reached, status);
    unwindSupervisorControlOperations(supervisor.tracker, supervisor, status);
    EXPECT_EQ(supervisor.codes, one.undone);
    // The first error stays, so {3, 4101, 4} ends with -3.
    EXPECT_EQ(status, one.undone.empty() ? 0 : -static_cast<i32>(one.undone[0]));
  }
}
