/*
 * Runs continuous acquisitions on simulated hardware and checks that repeated reads cost no
 * further memory. A helper opens the devices, starts a clocked task and hands its reader a buffer
 * sized beforehand, so that the buffer adds nothing to the counts. One test compares allocation
 * counts over reads of differing length, the other the resident size of the process over a long
 * run of short reads.
 */
#include <gtest/gtest.h>

#include <unistd.h>
#include <fstream>
#include "kvgufu/hostTest.h"
#include "kvgufu/text.h"
#include "lackOfMemory.h"
#include "tAcquisition.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
constexpr u32 kOVP4410 = 0x7945, kOVP4420 = 0x7941, kOVP4450 = 0x7943;
constexpr u64 kLongestRead = 5000;  // more than the host takes in one piece

// A running task over "ai0:1" of the first bank of each device.
class tContinuousRead {
 public:
  static constexpr f64 kVolts = 0.002;

  // Each product brings two channels, hence the factor of 2: two products need 5000 * 2 * 2 =
  // 20000 values for the longest read.
  tContinuousRead(const std::vector<u32>& products, i32 usage) : volts(kLongestRead * 2 * products.size()) {
    for (std::size_t i = 0; i < products.size(); ++i) {
      const tConfiguredDevice device = hardware.addDevice(formatWide("Dev%zu", i), products[i]);
      hardware.getModule(device.banks[0]).inputs[0].signal = makeSteady(kVolts);
    }
    hardware.open(task.status);
    for (std::size_t i = 0; i < products.size(); ++i) task.add(formatWide("Dev%zuBank1/ai0:1", i), usage);
    task.setClock(50);
    task.setTiming(kSampleMode, kContinuous);
    task.start();
    reader = task.task->getReader(task.status);
  }

  bool read(u64 samples) {  // true: all came, and the first is right
    nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, volts.data());
    u64 count = 0;
    // Cleared so that a value left by an earlier read cannot pass for a new one.
    volts[0] = 0;
    if (reader) reader->read(1, samples, strategy, &count, nullptr, task.status);
    return task.status == 0 && count == samples && std::abs(volts[0] - kVolts) < 1e-5;
  }

 private:
  // Members are destroyed from the last to the first, so the task goes before the hardware it runs
  // on.
  const tLentObjects lent;
  tSimulatedHardware hardware;
  tAcquisition task;
  nKVQYAI100::tReader* reader = nullptr;
  std::vector<f64> volts;
};

u64 getProcessSize() {  // bytes in memory
  u64 pages = 0, residentPages = 0;
  std::ifstream("/proc/self/statm") >> pages >> residentPages;
  return residentPages * sysconf(_SC_PAGESIZE);
}

TEST(continuousRead, allocatesNothingAfterTheFirst) {
  const std::pair<std::vector<u32>, i32> rows[] = {
      {{kOVP4410}, kVoltage}, {{kOVP4420}, kThermocouple}, {{kOVP4450}, kStrainGage}, {{kOVP4410, kOVP4420}, kVoltage}};
  for (const auto& [products, usage] : rows) {
    SCOPED_TRACE(testing::PrintToString(products));
    tContinuousRead task(products, usage);
    const u64 atStart = getAllocationCount();
    ASSERT_TRUE(task.read(10));
    const u64 afterFirst = getAllocationCount();
    // Shows that the counter does count; without this the equality below could hold for a counter
    // that stands still.
    EXPECT_GT(afterFirst, atStart);
    for (const u64 samples : {u64{10}, u64{1}, kLongestRead, u64{300}}) EXPECT_TRUE(task.read(samples));
    EXPECT_EQ(getAllocationCount(), afterFirst);
  }
}

TEST(continuousRead, leavesTheProcessNoLarger) {
  const u32 readCount = 1000000 / getSweepStride(500);
  constexpr u64 kNoise = 256 * 1024;  // of the measurement, and of the thread that watches the common time
  tContinuousRead task({kOVP4410}, kVoltage);
  ASSERT_TRUE(task.read(4));
  const u64 size = getProcessSize(), allocationCount = getAllocationCount();
  for (u32 i = 0; i < readCount; ++i) ASSERT_TRUE(task.read(4)) << i;
  EXPECT_EQ(getAllocationCount(), allocationCount);
  const u64 finalSize = getProcessSize();
  EXPECT_LE(finalSize, size + kNoise);
  // The unsigned difference wraps if the process shrank; the cast turns it back into a negative
  // number.
  RecordProperty("growth", std::to_string(static_cast<i64>(finalSize - size)));
}
}
}
