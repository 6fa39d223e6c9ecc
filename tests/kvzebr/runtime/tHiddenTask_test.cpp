#include "tHiddenTask.h"
#include <gtest/gtest.h>
#include "kvtoq/iTask.h"

using namespace ::nKVHARLEK_1_0;

TEST(tHiddenTask, answersWithoutATask) {
  tStatus2 status;
  tHiddenTask task;
  for (const auto step : {&nKVTOQ100::iTask::verify, &nKVTOQ100::iTask::start}) {
    task.run(step, status.clear());
    EXPECT_EQ(status, kStatusNullReference);
  }
  task = tHiddenTask(u"", u"", status.clear());
  ASSERT_TRUE(task);
  task.addChannels(u"Nothing/ai0", kAnalogInput, kVoltage, status);
  EXPECT_LT(status, 0);
  task.destroy(status);
  EXPECT_FALSE(task);
  task.setOnTiming(kSampleRate, 100.0, status.clear());
  EXPECT_EQ(status, kStatusNullReference);
}
