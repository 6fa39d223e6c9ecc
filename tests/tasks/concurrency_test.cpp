// Tasks side by side, for the thread sanitizer above all.
#include <gtest/gtest.h>
#include <atomic>
#include <thread>
#include "askDevice.h"
#include "describeStatus.h"
#include "kvqyai/watchdog.h"
#include "tAcquisition.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
using nKVTOQ100::iTask;

// Four threads work at once: one aborts the Dev1 task at odd moments while another runs it, a
// third queries both devices, and a fourth runs new tasks on Dev2. Only the Dev2 runs must give
// all 10 samples. The aborted task may give fewer, but each value it gives must be right.
TEST(twoTasks, runWhileOneIsAbortedAndTheirDevicesAreAsked) {
  constexpr u32 kP4410 = 0x7945, kRounds = 20, kSamples = 10;
  // A value may be off by 21.002 / 16777215, about 1.25e-6.
  constexpr f64 kVolts = 1.5, kStep = 21.002 / 16777215;
  const tLentObjects lent;
  tSimulatedHardware hardware;
  const tConfiguredDevice devices[] = {hardware.addDevice(u"Dev1", kP4410), hardware.addDevice(u"Dev2", kP4410)};
  for (const tConfiguredDevice& device : devices) hardware.getModule(device.banks[0]).inputs[0].signal = makeSteady(kVolts);
  tStatus2 status;
  hardware.open(status);
  ASSERT_EQ(status, 0);

  const auto runOnce = [&](tAcquisition& task, u32 round) {  // gives the number of samples
    // Even rounds run at 50000 and odd ones at 1000, so ten samples nominally span 0.2 ms or 10
    // ms, and aborts meet both short and long runs.
    task.setClock(round % 2 ? 1000 : 50000);
    task.start();
    const std::vector<f64> values = task.read(kSamples, 1);
    for (const f64 value : values) EXPECT_NEAR(value, kVolts, kStep);
    task.stop();
    // The aborted task passes through this check too, so an abort in the middle of a round must
    // not be left behind as an error.
    EXPECT_EQ(task.takeError(), "0");
    return values.size();
  };
  // Stands outside the block of the threads, so it outlives them and can run once more after they
  // have been joined.
  tAcquisition aborted(u"Dev1Bank1/ai0");
  {
    // The order of the four threads matters. They are destroyed last to first, so the two with a
    // fixed number of rounds are joined before the asker and this one are told to stop. Declared
    // behind them, the aborter would end before they were done.
    const std::jthread aborter([&](const std::stop_token& end) {
      for (u32 turn = 0; !end.stop_requested(); ++turn) {
        tStatus2 own;
        aborted.task->abort(own);
        EXPECT_EQ(own, 0);
        // The pauses go from 0 to 1400 microseconds in steps of 200 and then start over, so that
        // aborts fall into different phases of a run.
        std::this_thread::sleep_for(std::chrono::microseconds(turn % 8 * 200));
      }
    });
    const std::jthread asker([&](const std::stop_token& end) {
      tStatus2 own;
      // Opens the driver anew for each question, so the opening itself also runs beside the tasks.
      const auto open = [&](const tGUID& device) {
        auto* client = objectCast<nKVWAJ120::iDriverClient>(openDriver(device, own), own);
        return objectCast<nKVHUV100::iDeviceAttributes>(client->queryInterface(nKVVUX100::classOf<nKVHUV100::iDeviceAttributes>(), own), own);
      };
      while (!end.stop_requested())
        for (const tConfiguredDevice& device : devices) {
          EXPECT_EQ(ask(*open(device.banks[0]), kDeviceInputSingleChannelRate, own), 100000.0);
          EXPECT_NE(ask(*open(device.device), kDeviceInputTimingEngines, own).size(), 0u);
          // A failed assertion returns from this lambda only: the asker ends, while the other
          // threads go on to their own end.
          ASSERT_EQ(own, 0);
          std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
    });
    const std::jthread first([&] {
      for (u32 round = 0; round < kRounds; ++round) runOnce(aborted, round);
    });
    const std::jthread second([&] {
      for (u32 round = 0; round < kRounds; ++round) {
        tAcquisition task(u"Dev2Bank1/ai0");
        EXPECT_EQ(runOnce(task, round), kSamples);
      }
    });
  }
  // No abort can come any more, so the task that was aborted so often must now give all its
  // samples.
  EXPECT_EQ(runOnce(aborted, 0), kSamples);
}

// For each pair of rivals the first task takes the hardware, the second is refused with an error
// that names the resource and the device, and once the first is unreserved the second starts.
TEST(twoTasks, cannotHaveTheSameHardware) {
  constexpr u32 kP4410 = 0x7945;
  constexpr f64 kVolts = 1.5;
  const tLentObjects lent;
  tSimulatedHardware hardware;
  const tConfiguredDevice configured = hardware.addDevice(u"Dev1", kP4410);
  hardware.getModule(configured.banks[0]).inputs[0].signal = makeSteady(kVolts);
  tStatus2 status;
  hardware.open(status);

  const auto makeWatchdog = [&] {
    nKVQYAI100::tTask* task = nullptr;
    MAPICreateWatchdogTask(task, u"", u"Dev1", u"", status);
    return tHandle<&destroyHiddenTask>(task);
  };
  tAcquisition input(u"Dev1Bank1/ai0"), ofOtherBank(u"Dev1Bank2/ai0");
  // The two inputs share no channel or bank. With a sample clock each, what they compete for is
  // the one engine of the device.
  for (tAcquisition* task : {&input, &ofOtherBank}) task->setClock(1000);
  const auto watchdog = makeWatchdog(), otherWatchdog = makeWatchdog();
  tHiddenTask counters[3];
  for (u32 i = 0; i < 3; ++i) {
    counters[i] = tHiddenTask(u"", u"", status);
    // Tasks 0 and 1 both count on _ctr1 and are rivals. Task 2 is alone on _ctr2 and must start
    // beside task 0.
    counters[i].addChannels(i < 2 ? u"Dev1/_ctr1" : u"Dev1/_ctr2", kCounterInput, kCountEdges, status);
  }
  const struct {
    nKVQYAI100::tTask *first, *second;
    const char* resource;
  } rivals[] = {{input.task.get(), ofOtherBank.task.get(), "engine for analog inputs"},
                {watchdog.get(), otherWatchdog.get(), "watchdog"},
                {counters[0].get(), counters[1].get(), "counter 1"}};
  for (const auto& pair : rivals) pair.first->start(status);
  counters[2].run(&iTask::start, status);
  // The status has gathered whatever went wrong since the hardware was opened, so this one check
  // covers the creation of the tasks and the first starts.
  ASSERT_EQ(describe(status), "0");
  for (const auto& [first, second, resource] : rivals) {
    second->start(status);
    // The exchange empties the status, so the expected error of one pair does not reach the start
    // of the next.
    EXPECT_EQ(describe(std::exchange(status, {})), std::string("-299002 409=") + resource + ", 1=" + std::string(configured.device.toString()));
  }
  // The refused start of its rival must not have disturbed the task that holds the engine.
  EXPECT_NEAR(input.read(1, 1).at(0), kVolts, 1e-5);
  for (const auto& [first, second, resource] : rivals) {
    first->unreserve(status);
    second->start(status);
    EXPECT_EQ(describe(std::exchange(status, {})), "0") << resource;
  }
}
}
}
