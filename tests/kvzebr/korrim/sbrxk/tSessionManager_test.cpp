/*
 * Checks how the manager numbers, closes and cleans up sessions, and how a session owns its
 * children. The number of live runtimes shows whether anything was left behind.
 */
#include "tRoutingSession.h"
#include <gtest/gtest.h>
#include "kvwaj/hostTest.h"

using namespace nKVOVR100;

namespace {
struct tLateManager : tRoutingSessionManager {
  // Starts just below the end of the range, so that three sessions reach the wrap: kAllOnes - 2,
  // kAllOnes - 1, then 1. kAllOnes and 0 are skipped, as 0 stands for failure.
  tLateManager() { nextHandle = kAllOnes - 2; }
};
}

TEST(tSessionManager, givesHandlesBackAsLateAsPossible) {
  tStatus2 status;
  {
    tLateManager sessions;
    EXPECT_EQ(sessions.createSession(status), kAllOnes - 2);
    EXPECT_EQ(sessions.createSession(status), kAllOnes - 1);
    EXPECT_EQ(sessions.createSession(status), 1u);
    sessions.destroySession(1, status);
    // Handle 1 is free again, but the count goes on to 2, so that an old handle doesn't soon name
    // a new session.
    EXPECT_EQ(sessions.createSession(status), 2u);
    EXPECT_EQ(status, 0);
    sessions.destroySession(1, status);
    EXPECT_EQ(status, -229852);
    EXPECT_EQ(nHostTest::getRuntimeCount(), 3u);
  }
  EXPECT_EQ(nHostTest::getRuntimeCount(), 0u);  // its end closes them
  tSessionManager none;
  EXPECT_EQ(none.createSession(status.clear()), 0u);
  EXPECT_EQ(status, kStatusNotSupported);
}

TEST(tSessionManager, keepsNothingOfASessionWithoutMemory) {
  tRoutingSessionManager sessions;
  // Moves the failing allocation one further each round until creation succeeds. Every failure
  // before that must give handle 0, kStatusNoMemory and no runtime.
  for (u32 successes = 0;; ++successes) {
    tStatus2 status;
    u32 handle = 0;
    {
      // Its scope ends before the checks, which may allocate themselves.
      const nHostTest::tFailAllocations failing(successes, 1);
      handle = sessions.createSession(status);
    }
    EXPECT_EQ(handle == 0, status.isFatal());
    EXPECT_EQ(nHostTest::getRuntimeCount(), handle ? 1u : 0u);
    if (handle) break;
    EXPECT_EQ(status, kStatusNoMemory);
  }
}

TEST(tSession, ownsItsChildren) {
  using tChild = tRuntimeSettingsManager<nKVDUZ220::tRouteSpecifier>;
  tStatus2 status;
  tSession session(status);
  tRuntimeHolder runtime("", status);
  auto first = std::make_unique<tChild>();
  // Ownership moves to the session below, so a plain pointer is kept to compare the IDs.
  const tChild* kept = first.get();
  first->getSettings().initialize(runtime.getHost(), status);
  session.addChild(5, std::move(first), status);
  session.addChild(5, std::make_unique<tChild>(), status);  // the first of an ID stays
  EXPECT_EQ(session.getChildOperationID(5, status), kept->getRuntimePrimitiveID(status));
  session.removeChild(5, status);
  EXPECT_EQ(status, 0);
  session.removeChild(5, status);
  EXPECT_EQ(status, -229851);
  EXPECT_EQ(session.getChildOperationID(5, status), kAllOnes);

  // All three entries of 7 go and the others keep their order; a second call finds none and
  // returns false.
  tVector<tControlOperation> list{{7, 1}, {8, 1}, {7, 2}, {9, 1}, {7, 4}};
  EXPECT_TRUE(session.eraseListEntries(list, 7, status.clear()));
  EXPECT_EQ(list, (tVector<tControlOperation>{{8, 1}, {9, 1}}));
  EXPECT_FALSE(session.eraseListEntries(list, 7, status));
}
