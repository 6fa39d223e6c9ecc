/*
 * Checks a calibration context as a map from numeric keys to typed values: setting, replacing,
 * listing and copying them, and the errors for a value that is absent, empty, of another type or
 * impossible to allocate.
 */
#include "kvwez/tCalibrationContext.h"
#include <gmock/gmock.h>
#include "names.h"

using namespace ::nKVHARLEK_1_0;
using nKVWEZ110::tCalibrationContext;

TEST(tCalibrationContext, holdsOneValueForEachKey) {
  tStatus2 status;
  tCalibrationContext context;
  context.setValue(kTextField, kInfoText, status);
  context.setValue(kInputRangeHigh, 10.0, status);
  context.setValue(kPhysicalChannel, u"ai0", status);
  context.setValue(kSelfCalibrationDate, {}, status);
  context.setValue(kTextField, kPassword, status);
  EXPECT_EQ(context.getValue(kTextField, status), kPassword);
  // The channel was set as `ai0`; the context hands it out in upper case.
  EXPECT_EQ(context.getValue(kPhysicalChannel, status), u"AI0");
  tVector<i32> keys;
  for (const auto& [key, value] : context.getValues()) keys.push_back(key);
  // Five calls leave four keys, since the second text replaced the first. They are listed in
  // ascending order and not in the order they were set.
  EXPECT_THAT(keys, testing::ElementsAre(6165, 6242, 6389, 10719));

  const tCalibrationContext copy = context;
  context.setValue(kInputRangeHigh, 5.0, status);
  EXPECT_EQ(copy.getValue(kInputRangeHigh, status), 10.0);
  EXPECT_EQ(status, 0);
}

TEST(tCalibrationContext, tellsWhatItLacks) {
  tStatus2 status;
  tCalibrationContext context;
  context.setValue(kConstantKind.id, {}, status);
  EXPECT_EQ(status, 0);
  nKVJOK100::tValuePtr found;
  // An empty value counts as present for `findValue`, but `getValue` fails on it and returns -1.
  EXPECT_TRUE(context.findValue(kConstantKind, found));
  EXPECT_TRUE(found.isEmpty());
  EXPECT_EQ(context.getValue(kConstantKind, status), -1);
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_EQ(context.getValue(kFilterEnable, status.clear()), 0u);
  EXPECT_EQ(status, kStatusUnexpected);
  // The key is read as a floating-point number, so an `i32` stored under it is there but cannot be
  // handed out.
  context.setValue(kInputRangeHigh.id, nKVJOK100::tValuePtr(new nKVJOK100::tValue<i32>(1)), status.clear());
  context.getValue(kInputRangeHigh, status);
  EXPECT_EQ(status, kStatusNoInterface);

  const nHostTest::tFailAllocations noMemory;
  context.setValue(kTextField, kPassword, status.clear());
  EXPECT_EQ(status, kStatusNoMemory);
}
