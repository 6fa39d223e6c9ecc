#include "tRoutingSession.h"
#include <gtest/gtest.h>
#include "kvwaj/hostTest.h"

using namespace nKVOVR100;

namespace {
struct tLateManager : tRoutingSessionManager {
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
  for (u32 successes = 0;; ++successes) {
    tStatus2 status;
    u32 handle = 0;
    {
      const nHostTest::tFailAllocations failing(successes, 1);
      handle = sessions.createSession(status);
    }
    EXPECT_EQ(handle == 0, status.isFatal());
    EXPECT_EQ(nHostTest::getRuntimeCount(), handle ? 1u : 0u);
    if (handle) break;
    EXPECT_EQ(status, kStatusNoMemory);
  }
}
