// The counters that every device of the family has in its timing engine.
#include <gmock/gmock.h>
#include <thread>
#include "describeStatus.h"
#include "kvnuhsapi/hostTest.h"
#include "kvqrt5r/tCounterSettings.h"
#include "lackOfMemory.h"
#include "synchronizationSettings.h"
#include "tCounterTask.h"

using namespace nHostTest;
using nKVOVR100::tBRXChassisSyncMonitorSettings;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::StartsWith;

namespace {
constexpr u32 kDevice = 0x7941, kBank = 0x7940;
// The first field is a fraction of a second in units of 2^-64, the second counts whole seconds
// from 1904. This is 1000 seconds after the start of 1970.
constexpr tJZTimeAbsolute kSomeTime{0, kSecondsFrom1904To1970 + 1000};

class engineCounters : public testing::Test {
 protected:
  // Cables and the state of the sync domains are set through free functions and not through the
  // world, so they are put back here, even after a failed test, before the world itself is
  // destroyed.
  ~engineCounters() override {
    disconnectLines();
    setSyncDomainsCoherent(true);
  }
  // The result of verify is dropped by the comma and the error is taken out of the task, which
  // leaves it ready for the next attempt.
  static std::string refusal(tCounterTask& task) { return task.verify(), task.takeError(); }
  // Sets an arm start on the device's timescale. A start trigger by time must then use that
  // timescale as well, as the test of outputs below shows.
  static void armByTime(tCounterTask& task) {
    task.setTiming(kArmStartType, kTime);
    task.setTiming(kArmStartTimescale, kDeviceTimescale);
    task.setTiming(kArmStartTime, kSomeTime);
  }

  tTestWorld world{kDevice, {kBank}};
};
}

TEST_F(engineCounters, countThePulsesOfACable) {
  tCounterTask input(u"Dev1/_ctr1:2");
  EXPECT_EQ(input.get(kCountInput.terminal, {u"Dev1/_ctr1"}), u"_Ctr1A");
  EXPECT_EQ(input.get(kCounterMaximum), 125e6);
  EXPECT_EQ(input.getTiming(kArmStartSource), u"PFI0");
  EXPECT_EQ(input.getOfDevice(kInputOnboardBufferSize), 255u);
  EXPECT_EQ(input.get(kSyncUnlockBehavior), kIgnoreSync);  // without a clock
  EXPECT_EQ(input.getOfDevice(kInputSyncLost.status), 0u);

  // The second counter alone gets a cable, so the first one shows what a counter reads without
  // pulses.
  connectLines(u"_Ctr0Out", u"_Ctr2A");
  tCounterTask output(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput);
  output.set(kPulseFirstTicks, 100);
  const tRecorder recorder;
  output.start();  // these come before the count begins
  output.stop();
  EXPECT_EQ(recorder.listRequests(), "tCounterSupervisor 1, tCounterSupervisor 2, tCounterSupervisor 3, tCounterSupervisor 4");
  input.start();
  EXPECT_EQ(output.start(), 0);
  // The pulses of the first run came before the count began and are not in it: 0 for the counter
  // without a cable, 100 for the other.
  EXPECT_THAT(input.read(2), ElementsAre(0, 100));
  EXPECT_EQ(input.takeError(), "0");
  // Taken offline while both tasks are running. The read gives no values at all, and the flag is
  // set back before the tasks are destroyed at the end of the test.
  getNetworkChassis(world.chassis).isOnline = false;
  EXPECT_THAT(input.read(2), IsEmpty());
  EXPECT_THAT(input.takeError(), StartsWith("-201190"));
  getNetworkChassis(world.chassis).isOnline = true;
}

TEST_F(engineCounters, countFromTheirInitialValueUpOrDown) {
  connectLines(u"_Ctr0Out", u"_Ctr1A");
  connectLines(u"_Ctr0Out", u"_Ctr2A");
  tCounterTask input(u"Dev1/_ctr1:2"), output(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput);
  output.set(kPulseFirstTicks, 100);
  input.set(kCountInitialValue, 1000);
  // The list limits the direction to the second counter. From 1000, the same 100 pulses lead the
  // first up to 1100 and the second down to 900.
  input.set(kCountDirection, kCountDown, {u"Dev1/_ctr2"});
  input.start();
  output.start();
  EXPECT_THAT(input.read(2), ElementsAre(1100, 900));
  input.stop();
  input.set(kCountInitialValue, 0);
  // Starting again loads the new initial value and drops the old count. The output is not started
  // again, so both stay at 0.
  input.start();
  EXPECT_THAT(input.read(2), ElementsAre(0, 0));
  EXPECT_EQ(input.takeError(), "0");

  input.stop();
  input.set(kCountDirection, kCountByTerminal);
  input.read(2);
  EXPECT_THAT(input.takeError(), StartsWith("-200077 43=property 1686"));  // cables carry pulses, no levels
}

TEST_F(engineCounters, giveNoCountForAFrequency) {  // the simulated device has nothing else
  tCounterTask task(u"Dev1/_ctr1", kFrequency);
  EXPECT_EQ(task.getTiming(kArmStartSource), u"PFI0");  // its settings can still be tried
  task.read();
  EXPECT_THAT(task.takeError(), StartsWith("-200077 43=property 6304"));
}

TEST_F(engineCounters, refuseTerminalsThatTheDeviceLacks) {
  // Each terminal is tried as the input of a count, the output of pulses, the source of an arm
  // start and a sample clock. The report gives the full name with its device even if the short one
  // was set, and pfi7 shows that case does not matter.
  for (const auto& [terminal, result] :
       {std::pair(u"PFI99", "-299003 5=/Dev1/PFI99"), {u"/Dev1/Nowhere", "-299003 5=/Dev1/Nowhere"}, {u"pfi7", "0"}}) {
    tCounterTask input(u"Dev1/_ctr1"), output(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput), armed(u"Dev1/_ctr2"), clocked(u"Dev1/_ctr3");
    input.set(kCountInput.terminal, terminal);
    output.set(kPulseOutputTerminal, terminal);
    // A source without a trigger type is not looked at, so even a terminal that does not exist
    // passes until the type is set below.
    armed.setTiming(kArmStartSource, terminal);
    EXPECT_EQ(refusal(armed), "0");  // there is no arm start
    armed.setTiming(kArmStartType, kDigitalEdge);
    clocked.setClock(1000);
    clocked.setTiming(kSampleClockSource, terminal);
    // All four tasks share the terminal, which is no conflict as long as they are only verified.
    // Taking the status out leaves an empty one in the task.
    for (tCounterTask* task : {&input, &output, &armed, &clocked}) {
      task->verify();
      EXPECT_THAT(describe(std::exchange(task->status, {})), StartsWith(result));
    }
  }
}

TEST_F(engineCounters, leaveALineToWhoeverDrivesIt) {
  // Sets the terminal and starts the task, because the line is claimed on the way to the start.
  const auto sendTo = [](tCounterTask& task, const tWString& terminal) {
    task.set(kPulseOutputTerminal, terminal);
    return task.start();
  };
  tCounterTask first(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput), second(u"Dev1/_ctr1", kPulseOutputTicks, kCounterOutput);
  EXPECT_EQ(sendTo(first, u"PFI2"), 0) << first.takeError();
  // Another spelling of the line that the first task holds, so names must be resolved before they
  // are compared.
  EXPECT_EQ(sendTo(second, u"/Dev1/pfi2"), -299002);
  EXPECT_THAT(second.takeError(), StartsWith("-299002 409=\"/Dev1/pfi2\""));
  EXPECT_EQ(sendTo(second, u"PFI3"), 0) << second.takeError();
  // Both tasks give up their lines here; without this the second could not take PFI2 from the
  // first.
  first.run(&nKVTOQ100::iTask::unreserve);
  second.run(&nKVTOQ100::iTask::unreserve);
  EXPECT_EQ(sendTo(second, u"PFI2"), 0) << second.takeError();
}

TEST_F(engineCounters, areNotWatchedOnAnotherHost) {
  tCounterTask task;
  // The task is replaced before any channel is added, since channels belong to the task object and
  // would be lost with the old one.
  task.task = tHiddenTask(u"Task", u"bench7", task.status);
  task.add(u"Dev1/_ctr1");
  EXPECT_EQ(refusal(task), "0");
  task.setClock(1000);
  // A clock alone brings no watching here, and start creates no service objects. Asking for it
  // explicitly is refused further down.
  EXPECT_EQ(task.get(kSyncUnlockBehavior), kIgnoreSync);
  EXPECT_EQ(task.start(), 0) << task.takeError();
  EXPECT_EQ(getSyncServiceObjectCount(), 0u);
  task.stop();
  task.set(kSyncUnlockBehavior, kMonitorSync);
  EXPECT_THAT(refusal(task), StartsWith("-50256"));
}

TEST_F(engineCounters, areWatchedWhileTheyHaveAClock) {
  tCounterTask task(u"Dev1/_ctr1");
  task.verify();
  EXPECT_FALSE(task.findSettings<tBRXChassisSyncMonitorSettings>());
  task.setClock(1000);
  ASSERT_EQ(task.commit(), 0) << task.takeError();
  EXPECT_EQ(getSyncServiceObjectCount(), 2u);  // one domain and its correlator
  // The ids are looked up in the settings after commit, because the order of operations below can
  // be checked only against the ids of this very task.
  const u32 counterID = task.findSettings<nKVQRT5R100::tCounterSettings>()->getRuntimePrimitiveID(task.status);
  const u32 monitorID = task.findSettings<tBRXChassisSyncMonitorSettings>()->getRuntimePrimitiveID(task.status);

  auto* device = objectCast<nKVVIQ200::iControlProviderExpert>(getDeviceExpert(*task.task.get(), world.chassis));
  nKVVIQ200::tItemList<tControlOperation> operations;
  // Start and stop operations go into one list, so a single comparison covers both. The counter
  // starts before its monitor and stops after it, which keeps the monitor within the counter's
  // run.
  device->addStartControlOperations(operations, task.status);
  device->addStopControlOperations(operations, task.status);
  std::vector<u32> order;
  for (const tControlOperation& operation : operations.items) order.push_back(operation.runtimePrimitiveID);
  EXPECT_THAT(order, ElementsAre(counterID, monitorID, monitorID, counterID));

  setSyncDomainsCoherent(false);
  const tRecorder recorder;
  task.start();
  // The loss is reported some time after the start, so the test looks again every 10 ms and gives
  // up after 1000 turns, about ten seconds. The check after stop tells which of the two ended the
  // loop.
  for (u32 turn = 0; turn < 1000 && recorder.listRequests().find("1200") == tNString::npos; ++turn)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  task.stop();
  EXPECT_THAT(recorder.listRequests().c_str(), HasSubstr("tCounterSupervisor 1200"));
  EXPECT_EQ(task.getOfDevice(kInputSyncLost.status), 1u);
  setSyncDomainsCoherent(true);
  // The loss is remembered: the domain is coherent again, but the task still reports what happened
  // during its run.
  EXPECT_EQ(task.getOfDevice(kInputSyncLost.status), 1u);
  EXPECT_THAT(task.getOfDevice(kInputSyncLost.channels), ElementsAre(u"Dev1/_ctr1"));

  task.unreserve();
  task.set(kSyncUnlockBehavior, kMonitorSync);
  // Watching that was asked for explicitly is refused without a clock, whereas the default simply
  // falls away.
  task.setTiming(kSampleTimingType, kUnclocked);
  EXPECT_THAT(refusal(task), StartsWith("-201298 166=property 12604"));
}

TEST_F(engineCounters, areArmedByTimeAndTellWhen) {
  tCounterTask task(u"Dev1/_ctr1");
  task.setClock(1000);
  task.setTiming(kArmStartTimestampEnable, 1);
  task.setTiming(kArmStartTimestampTimescale, kDeviceTimescale);
  EXPECT_THAT(refusal(task), StartsWith("-201298 166=property 12595"));  // there is no arm start
  armByTime(task);
  ASSERT_EQ(task.start(), 0) << task.takeError();
  // The time trigger arms the counter, and the arm start in turn goes to the timestamp, which is
  // why the time read back is exactly the one that was set.
  EXPECT_THAT(listCounterRoutes(), ElementsAre("/Dev1/TimeTrigger0 > /Dev1/_Ctr1ArmStartTrigger", "/Dev1/_Ctr1ArmStartTrigger > /Dev1/Timestamp0"));
  EXPECT_EQ(task.waitForTimestamp(world.chassis, kArmStartEvent), kSomeTime);
  // No timestamp was enabled for this event, so waiting for it is an error.
  task.waitForTimestamp(world.chassis, kReferenceTriggerEvent);
  EXPECT_THAT(task.takeError(), StartsWith("-200452"));

  task.stop();
  task.setTiming(kArmStartType, kNone);
  // Has to go together with the arm start, because a timestamp without one is refused, as seen
  // above.
  task.setTiming(kArmStartTimestampEnable, 0);
  ASSERT_EQ(task.start(), 0) << task.takeError();
  EXPECT_THAT(listCounterRoutes(), IsEmpty());
  task.stop();
  task.setTiming(kSampleClockTimestampEnable, 1);
  task.setTiming(kSampleTimingType, kUnclocked);
  EXPECT_THAT(refusal(task), StartsWith("-201298 166=property 12601"));
}

TEST_F(engineCounters, startOutputsByTimeButNotBeforeTheyAreArmed) {
  tCounterTask task(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput);
  task.add(u"Dev1/_ctr2");
  armByTime(task);
  task.setTiming(kStartTriggerType, kTime);
  task.setTiming(kStartTriggerTime, kSomeTime);
  // The start trigger has no timescale set yet while the arm start uses the device's.
  EXPECT_THAT(refusal(task), StartsWith("-209837"));
  task.setTiming(kStartTriggerTimescale, kDeviceTimescale);
  // 2^62 of 2^64 parts is 0.25, so the outputs would be armed after they should start. Equal
  // times, set next, are accepted.
  task.setTiming(kArmStartTime, {u64{1} << 62, kSomeTime.seconds});  // a quarter of a second later
  EXPECT_THAT(refusal(task), StartsWith("-209849 43=property 12593"));
  task.setTiming(kArmStartTime, kSomeTime);
  ASSERT_EQ(task.commit(), 0) << task.takeError();
  // Both counters are armed by one shared time trigger, but the start trigger is routed to the
  // first counter alone.
  EXPECT_THAT(listCounterRoutes(), ElementsAre("/Dev1/TimeTrigger0 > /Dev1/_Ctr0StartTrigger", "/Dev1/TimeTrigger1 > /Dev1/_Ctr0ArmStartTrigger",
                                               "/Dev1/TimeTrigger1 > /Dev1/_Ctr2ArmStartTrigger"));
}

TEST_F(engineCounters, knowNothingOfTimeWhereTheChassisKeepsNone) {
  tProductVariant device(kDevice, kDevice);
  // Without this record the clocked task still reads, but it is not watched, and the attributes
  // that concern time are refused instead of giving a default.
  device.chassis.timeSync = nullptr;
  const tAddedProduct added(device.product, device.defaults);
  tCounterTask task(u"Dev1/_ctr1");
  task.setClock(1000);
  EXPECT_THAT(task.read(), ElementsAre(0));
  EXPECT_EQ(getSyncServiceObjectCount(), 0u);
  task.get(kSyncUnlockBehavior);
  EXPECT_THAT(task.takeError(), StartsWith("-200452"));
  task.getOfDevice(kInputSyncLost.status);
  EXPECT_THAT(task.takeError(), StartsWith("-200452"));
  task.getTiming(kArmStartTime);
  EXPECT_THAT(task.takeError(), StartsWith("-200452"));
}

TEST_F(engineCounters, surviveLackOfMemory) {
  // Lives outside the lambdas because work builds it, observe reads it and cleanUp destroys it
  // before the next round.
  std::optional<tCounterTask> task;
  const auto work = [&](tStatus2& status) {
    tCounterTask& own = task.emplace(u"Dev1/_ctr1");
    armByTime(own);
    own.commit();
    // Hands the task's own error to the sweep, which sees no other sign of a failure inside the
    // task.
    status = std::exchange(own.status, tStatus2());
  };
  const auto observe = [&] { return testing::PrintToString(listCounterRoutes()) + toNarrow(task->get(kCountInput.terminal)).c_str(); };
  EXPECT_EQ(sweepAllocations({.work = work, .observe = observe, .cleanUp = [&] { task.reset(); }, .stride = 41}), "");
}
