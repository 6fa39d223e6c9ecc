// Tasks of lines beyond one run on one local chassis: saved, remote, started by time, over two devices, changed between runs.
#include <gmock/gmock.h>
#include "attributeAccess.h"
#include "digitalSettings.h"
#include "kvnuhsapi/hostTest.h"
#include "kvvux/typedStreams.h"
#include "kvzodcf/hostTest.h"
#include "synchronizationSettings.h"
#include "tBRXCartridgeDIODeviceExpert.h"
#include "tLineTask.h"
#include "tZEBDigDeviceCapabilities.h"

namespace nHostTest {
namespace {
using namespace nKVOVR100;
using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::Not, testing::StartsWith;
constexpr u32 kParallel = tLineWorld::kParallel, kSerial = tLineWorld::kSerial;

// The cast leaves its failure in task.status as well, so a missing interface shows up both as a
// null pointer and as an error in the task. Callers here use the pointer without a check, which
// means that T must be an interface that the chassis' expert offers.
template <class T>
T* queryChassis(tLineTask& task, const tLineWorld& world) {
  return objectCast<T>(getDeviceExpert(*task.task, world.chassis)->queryExpertInterface(nKVVUX100::classOf<T>(), task.status), task.status);
}

// The IDs of the attributes that an export holds, in its order. Each begins with its ID, its state and a version of 16 bits.
template <class tExport>
std::vector<u32> listExported(tLineTask& task, const tExport& exportTo) {
  nKVVUX100::tTypedStream stream;
  exportTo(stream);
  EXPECT_EQ(task.result(), "0");
  std::vector<u32> ids;
  const auto& values = stream.getValues();
  // A u16 marks the version, and the ID stands two values before it, so the search starts at 2.
  // For the values 6387, 1, then 1 as u16, the marker is at index 2 and values[0], 6387, is taken.
  // An attribute whose own value were a u16 would be counted by mistake.
  for (std::size_t i = 2; i < values.size(); ++i)
    if (std::holds_alternative<u16>(values[i])) ids.push_back(std::get<u32>(values[i - 2]));
  return ids;
}

// ElementsAre compares order as well as content, so an attribute that is added, lost or moved
// breaks the test. The channel's attributes are set here in another order than the one expected
// below, which shows that the export does not follow the order of the calls.
TEST(savedLines, holdWhatTheUserSetInAFixedOrder) {
  tLineWorld world({kSerial});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line0:1"});
  task.useClock();
  task.setDevice(kOutputWaitTime, 0.5);
  task.setDevice(kOutputBufferSize, 100);
  task.setChannel(kDigitalRegenerateOnboard, 0);
  task.setChannel(kDigitalOutputTransferMechanism, kDMA);
  task.setChannel(kModuleLineFilterWidth, 1.0);
  ASSERT_EQ(task.verify(), "0");

  auto* chassis = getDeviceExpert(*task.task, world.chassis);
  auto* timing = queryChassis<iTimingExpert>(task, world);
  auto* channel = objectCast<iChannelExpert>(queryChainToParent<nKVVIQ200::iChannelExpertMultiAttributeAccessor>(
      getTaskObject(*task.task).getChannelExpert(u"Dev1Bank1/port0/line0:1", task.status), task.status));  // the module's
  EXPECT_THAT(listExported(task, [&](auto& to) { chassis->exportDeviceAttributes(to, task.status); }), ElementsAre(6253, 8882));
  EXPECT_THAT(listExported(task, [&](auto& to) { timing->exportTimingAttributes(to, task.status); }), ElementsAre(4864, 4880, 4935));
  EXPECT_THAT(listExported(task, [&](auto& to) { channel->exportChannelAttributes(to, task.status); }),
              ElementsAre(6389, 10886, 10885, 8806, 8805, 6271));
}

TEST(remoteLines, runWithoutADomainAndCannotBeMonitored) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"}, u"bench7");
  task.useClock();
  ASSERT_EQ(task.verify(), "0");
  EXPECT_EQ(task.getChannel(kSyncUnlockBehavior), kIgnoreSync);
  // Both sides are checked: no object of the sync service exists, and the compiled task holds no
  // settings for monitoring.
  EXPECT_TRUE(getSyncServiceObjectCount() == 0 && task.findAll<tBRXChassisSyncMonitorSettings>().empty());
  task.getDevice(kInputSyncLost.status);
  EXPECT_THAT(task.result(), StartsWith("-200452"));

  // Monitoring is now asked for explicitly, which must fail. The task is verified directly because
  // the source file of the error has to be read from its status, not just the text that result()
  // gives.
  task.setChannel(kSyncUnlockBehavior, kMonitorSync);
  task.task->verify(task.status);
  EXPECT_THAT(task.status.getSourceFile(), HasSubstr("tTessikChassisCDIODeviceExpert"));
  EXPECT_EQ(task.result(), "-50256");
}

TEST(clockedLines, startAtATime) {
  // Declared first, the clock is destroyed last, after the world and the tasks that may still ask
  // for the time.
  tManualClock clock;
  tLineWorld world({kParallel});
  for (const auto& [type, route] : {std::pair{kDigitalInput, "TimeTrigger0>di/StartTrigger"}, {kDigitalOutput, "TimeTrigger0>do/StartTrigger"}}) {
    tLineTask task(type, {u"Dev1Bank1/port0"});
    task.useClock(2);
    task.setTiming(kStartTriggerType, kTime);
    // The start lies 60 seconds ahead of the host's present time, so it has not passed when the
    // task starts.
    task.setTiming(kStartTriggerTime, {0, tGUFSysInfo::getTime().seconds + 60});
    if (type == kDigitalOutput) task.write({1, 2});
    ASSERT_EQ(task.start(), "0");
    EXPECT_THAT(listLineRoutes(), Contains(route));
    // The route must not outlive its trigger. The task gives up its reservation, loses the trigger
    // and is committed again, and that commit must not bring the route back.
    task.stop();
    task.task->unreserve(task.status);
    task.setTiming(kStartTriggerType, kNone);
    ASSERT_EQ(task.commit(), "0");
    EXPECT_THAT(listLineRoutes(), Not(Contains(route)));
  }
}

// The strategies that join devices with lines belong to another library.
TEST(linesOfTwoDevices, offerTheirStrategiesAndNeedAHostThatHasOne) {
  tLineWorld world({kParallel});
  world.hardware.addChassis(u"Dev2", tTestProducts::kChassis, {kParallel});
  for (const auto& [type, bySignals] :
       {std::pair{kDigitalInput, "nKVZEP100::tBRX_DISyncStrategy"}, {kDigitalOutput, "nKVZEP100::tBRX_DOSyncStrategy"}}) {
    tLineTask task(type, {u"Dev1Bank1/port0", u"Dev2Bank1/port0"});
    task.useClock();
    nKVVIQ200::tItemList<tNString> names;
    queryChassis<nKVVIQ200::iSupportedSyncStrategies>(task, world)->getSupportedSyncStrategies(names, task.status);
    // The first two strategies are the same for inputs and outputs; just the last depends on the
    // direction.
    EXPECT_THAT(names.items, ElementsAre("nKVZEP100::tBRXTimeSyncStrategy", "nKVZEP100::tBRXHybridTimeSyncStrategy", bySignals));
    EXPECT_EQ(task.verify(), "-50256");
    EXPECT_EQ(getSyncServiceObjectCount(), 0u);
  }
}

TEST(chassisOfLines, refusesASlotThatItLacksAndHasNoLaneBeyondItsTable) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  task.setChannel(kSlotNumber, 4);
  EXPECT_EQ(task.verify(), "-50150");
  task.setChannel(kSlotNumber, 0);
  // The slot is now wrong in the module's own expert, while the channel's value is valid again.
  // The same error must come out whichever of the two holds the 4.
  pushValue(*needAttribute(*getDeviceExpert(*task.task, world.modules[0]), kSlotNumber, task.status), 4u, task.status);
  EXPECT_EQ(task.verify(), "-50150");

  nKVOVX100::tZEBDigDeviceCapabilities lanes;
  // Asking before initialize is an error, whereas an index past the table, such as 10 below, gives
  // an empty name and cleared flags without one. Code that walks the lanes can therefore stop at
  // the first empty name.
  EXPECT_TRUE(lanes.getLaneName(0, task.status).empty());
  EXPECT_EQ(task.result(), "-50004");
  lanes.initialize(openStorageObject(world.chassis), task.status);
  EXPECT_TRUE(!lanes.getLaneName(9, task.status).empty() && lanes.getLane(9).isClocked);
  EXPECT_TRUE(lanes.getLaneName(10, task.status).empty() && !lanes.getLane(10).isClocked && !lanes.getLane(10).isAccessible);
  EXPECT_EQ(task.result(), "0");
}

TEST(changesToRunningLines, outlastARestartAndReachASerialModuleBesideAParallelOne) {
  tLineWorld world({kParallel, kSerial});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0/line3", u"Dev1Bank2/port0/line4"});
  // The comma operator stops the task first and then returns the result of the start.
  const auto restart = [&] { return task.task->stop(task.status), task.start(); };
  ASSERT_EQ(task.start(), "0");
  task.setChannel(kLineTristate, 1, {u"Dev1Bank1/port0/line3"});
  ASSERT_EQ(restart(), "0");
  EXPECT_EQ(task.settings<tBRXCartridgeDIODirectionSettings>().drivenMask, 0u);

  tRecorder recorder;
  task.setChannel(kModuleLineFilterWidth, 1.0, {u"Dev1Bank2/port0/line4"});
  // The change reaches the running module in one request, without a restart. The restart below
  // then shows that the compiled settings hold it too: a width of 1.0 in steps of 0.02 gives 50.
  EXPECT_EQ(takeLineRequests(recorder), "port 422");
  ASSERT_EQ(restart(), "0");
  EXPECT_EQ(task.settings<tBRXChassisImmedDigSettings>(1).filterCounts[4], 50u);
}

TEST(changesToRunningLines, neverMakeAnInputDrive) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  ASSERT_EQ(task.start(), "0");
  tRecorder recorder;
  // Turning tristate off would make an output drive. For an input no request may go out at all.
  task.setChannel(kLineTristate, 0);
  EXPECT_EQ(takeLineRequests(recorder), "");
}

TEST(earlierVerifications, leaveNothingThatGetsInTheWay) {
  tLineWorld world({kParallel, kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0/line0"});
  task.useClock(2, kContinuous);
  task.setChannel(kDigitalInputTransferCondition, 10237);  // which a clock overrides
  task.setTiming(kSampleRate, 1e6);
  // Kept to compare with the size after the change detection below, whose verification must not
  // leave its own size behind.
  const u64 bufferSize = task.getDevice(kInputBufferSize);
  task.add(u"Dev1Bank1/port0/line1");
  task.setChannel(kDigitalInputTransferCondition, 10237);
  EXPECT_EQ(task.verify(), "0");

  task.detectChanges({u"Dev1Bank1/port0/line0"});  // has no rate
  ASSERT_EQ(task.verify(), "0");
  task.useClock(2, kContinuous);
  EXPECT_EQ(task.getDevice(kInputBufferSize), bufferSize);

  // Without a clock the triggers' terminals are free for others.
  task.setTiming(kSampleTimingType, kOnDemand);
  ASSERT_EQ(task.start(), "0");
  // Both tasks are alive on the same chassis, and the first is running. The second can start with
  // both triggers only if the first one let go of their terminals when it lost its clock.
  tLineTask triggered(kDigitalInput, {u"Dev1Bank2/port0"});
  triggered.useClock();
  triggered.setTiming(kStartTriggerType, kDigitalEdge);
  triggered.setTiming(kReferenceTriggerType, kDigitalEdge);
  EXPECT_EQ(triggered.start(), "0");
}
}
}
