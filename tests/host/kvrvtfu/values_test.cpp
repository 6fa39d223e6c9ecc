#include "kvjok/tValue.h"

#include <gtest/gtest.h>

namespace {
using namespace nKVJOK100;

TEST(Values, AreNeverConverted) {
  tStatus2 status;
  tValue<u32> number(7);
  tValue<f64> other;
  other.assign(number, status);
  EXPECT_EQ(status, -89000);
  tValue<u32> same;
  same.assign(number, status);  // also after an error
  EXPECT_EQ(same.get(), 7u);
  EXPECT_TRUE(same.equals(number));
  EXPECT_FALSE(other.equals(number));
  EXPECT_NE(other.lessThan(number), number.lessThan(other));  // one order for all types
}

TEST(Values, AreCopiedWithTheirOwner) {
  tStatus2 status;
  const tValuePtr first(newObject<tValue<tCIWString>>(status, u"Dev1"));
  tValuePtr copy(first);
  EXPECT_NE(copy.get(), first.get());
  EXPECT_TRUE(copy.get()->equals(tValue<tCIWString>(u"DEV1")));
  const nHostTest::tFailAllocations none;
  copy = first;
  EXPECT_TRUE(copy.isEmpty());
}
}
