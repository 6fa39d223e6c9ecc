#include "kvwezgu/kvwezgu.h"

#include <gtest/gtest.h>

TEST(doubleMean, addsInOrder) {
  const f64 values[] = {1e16, 1.0, -1e16, 3.0};  // the 1 is lost
  i32 status = 0;
  EXPECT_EQ(nKVWEZG100_doubleMean(values, 4, &status), 0.75);
  EXPECT_EQ(nKVWEZG100_doubleMean(values, 0, &status), 0.0);
  EXPECT_EQ(status, kStatusUnexpected);
}
