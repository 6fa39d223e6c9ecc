#include "attributeAccess.h"
#include <gtest/gtest.h>
#include "kvviq/hostTest.h"

using namespace nKVHARLEK_1_0;

TEST(aLockedAttribute, passesOnlyWhatAnExpertPushedBefore) {
  nHostTest::tTaskObject task;
  tStatus2 status;
  tAttribute<f64> pushed(kSampleRate), ofUser(kSampleRate);
  pushed.setOwner(&task);
  ofUser.setOwner(&task);
  pushValue(pushed, 100.0, status);
  ofUser.setAndCommit(nKVVIQ200::kStateUser, 100.0, status);
  task.setReserved(true);
  pushValue(pushed, 100.0, status);
  EXPECT_EQ(status, 0);
  pushValue(pushed, 200.0, status);
  EXPECT_EQ(status, -200557);
  pushValue(ofUser, 100.0, status.clear());
  EXPECT_EQ(status, -200557);
}
