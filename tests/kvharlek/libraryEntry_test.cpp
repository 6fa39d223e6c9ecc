#include "libraryEntry.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

static tVector<i32> getSteps() {  // messages count as -1
  tVector<i32> steps;
  for (const auto& event : nHostTest::takeEventLog()) steps.push_back(event.step);
  return steps;
}

TEST(libraryEntry, logsEachStepOfLoadAndUnload) {
  nHostTest::takeEventLog();
  {
    tLoadedLibrary library(&DllMain, "kvovru.dll");
    EXPECT_TRUE(library.isLoaded() && library.attachThread());
    library.detachThread();
    const auto events = nHostTest::takeEventLog();
    ASSERT_EQ(events.size(), 2u);
    EXPECT_EQ(events[0].step, 0);
    EXPECT_EQ(events[1].step, 2);
    EXPECT_EQ(events[0].module, "kvovru.dll");
    EXPECT_TRUE(events[0].text.starts_with("17.6.0f0 "));
    EXPECT_EQ(DllMain(nullptr, 77, nullptr), 1);
  }
  EXPECT_EQ(getSteps(), (tVector<i32>{3, 1}));
  EXPECT_EQ(DllMain(nullptr, 0, nullptr), 1);  // unloaded again: only a load forgets what has begun
  EXPECT_EQ(getSteps(), (tVector<i32>{3, 1}));
}

static i32 failingReason = 0;
static tVector<i32> mainCalls;
static i32 failingMain(i32 reason) {
  mainCalls.push_back(reason);
  return reason == failingReason ? -42 : 0;
}
static i32 enterFailing(tModule module, u32 reason, void*) {
  static tPackageEntry entry(&failingMain);
  return entry.enter(module, reason);
}

TEST(libraryEntry, aFailedStepFailsTheLoad) {
  const struct {
    i32 reason;
    tVector<i32> calls, steps;  // what has begun is undone
  } kCases[] = {{0, {0}, {0, -1}}, {2, {0, 2, 1}, {0, 2, -1, 1}}};
  for (const auto& one : kCases) {
    failingReason = one.reason;
    mainCalls.clear();
    nHostTest::takeEventLog();
    const tLoadedLibrary library(&enterFailing, "broken.dll");
    EXPECT_FALSE(library.isLoaded());
    EXPECT_EQ(mainCalls, one.calls);
    EXPECT_EQ(getSteps(), one.steps);
  }
  failingReason = 4;
  tLoadedLibrary library(&enterFailing, "broken.dll");
  nHostTest::takeEventLog();
  EXPECT_FALSE(library.attachThread());
  const auto events = nHostTest::takeEventLog();
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].text, "source/package/windows/tmplW32:94 - DllMain(DLL_THREAD_ATTACH) of broken.dll failed with status -42\n");
}
