/*
 * Checks that a tHiddenTask without a task behind it gives kStatusNullReference instead of failing
 * harder, both before one is made and after destroy. A second test runs a whole reading, from
 * making the task to destroying it, under sweepAllocations to see how it takes a lack of memory.
 */
#include "tHiddenTask.h"
#include <gtest/gtest.h>
#include "kvqyai/hostTest.h"
#include "kvqyrl/scalingStrategies.h"
#include "kvtoq/iTask.h"
#include "lackOfMemory.h"
#include "tTestWorld.h"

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

TEST(tHiddenTask, readsOrTellsOfLackOfMemory) {
  const nHostTest::tTestWorld world(0x7941, {0x7940});
  nHostTest::addPlainChannels(u"Dev1Bank1", u"aLongNameForAnInput0:1");
  const nHostTest::tPlainSamples samples(2.5);
  std::array<f64, 4> values;
  const tWString names = u"Dev1Bank1/aLongNameForAnInput0:1";
  const auto work = [&](tStatus2& status) {
    tHiddenTask task(u"", u"", status);
    task.addChannels(names, kAnalogInput, kVoltage, status);
    task.run(&nKVTOQ100::iTask::start, status);
    nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values.data());
    // Skipped after an error, since task may then have nothing behind it; destroy still runs.
    if (!status.isFatal()) task->getReader(status)->read(1, 2, strategy, nullptr, nullptr, status);
    task.destroy(status);
  };
  // The values are zeroed before a run, so that observe cannot show those of an earlier one.
  EXPECT_EQ(nHostTest::sweepAllocations({.prepare = [&] { values = {}; }, .work = work, .observe = [&] { return testing::PrintToString(values); }}),
            "");
}
