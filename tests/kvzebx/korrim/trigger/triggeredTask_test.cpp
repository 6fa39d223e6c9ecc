/*
 * Commits an analog input task against a simulated bank and checks what reaches the device: the
 * terminal routes, the comparator settings and the error codes. The fixture holds bank, world,
 * recorder and task together, so a test just sets timing attributes and then calls commit, refuse
 * or read. Each of these leaves the task free to be set up anew, and several tests use that to
 * change the trigger of one task again and again. In the route texts "->" is a plain route and
 * "~>" an inverted one, as for a falling edge.
 */
#include "analogInputSettings.h"
#include "tInputTask.h"
#include "tTestBank.h"
#include "triggerRig.h"

// Analog input tasks with triggers as a user has them, from the task API to the kernel side.
namespace nHostTest {
namespace {
using testing::ElementsAre, testing::IsSupersetOf, testing::StartsWith;

// The world is built from the bank's chassis and number, so bank must stay the first member.
struct tBankWorld {
  tTestBank bank;
  tTestWorld world{bank.getChassis(), {bank.getNumber()}};
  tRecorder recorder{};
};

// The order of the bases matters: the world must exist before tInputTask names Dev1Bank1, and it
// outlives the task because bases are destroyed in reverse order.
struct triggeredTask : testing::Test, tBankWorld, tInputTask {
  explicit triggeredTask(tTestBank::tKind kind = tTestBank::kP4410) : tBankWorld{tTestBank(kind)}, tInputTask(u"Dev1Bank1/ai0:2") {
    set(kInputMaximum, 10.0);
    set(kInputMinimum, -10.0);
    setClock(1000);
    setTiming(kSampleMode, kFinite);
    setTiming(kSamplesPerChannel, 10);
    setTiming(kRequestedTimingEngine, 2);
  }
  // Fails a test that leaves an error behind, so an expected error has to be taken out with
  // refuse.
  ~triggeredTask() override { EXPECT_EQ(describe(status), "0"); }

  std::vector<std::string> commit(const std::string& end = "Trigger") {  // gives the routes to such terminals, and goes back
    task->commit(status);
    // The routes are listed while the task still holds them, ahead of unreserve.
    auto routes = listRoutes();
    std::erase_if(routes, [&](const std::string& route) { return !route.ends_with(end); });
    task->unreserve(status);
    return routes;
  }
  // The comma makes commit run first; the exchange then takes its error and leaves a clean status
  // for the next call.
  std::string refuse() { return commit(), describe(std::exchange(status, {})); }
  u64 read() {
    // Three channels, ai0:2, of 10 samples each; count comes back per channel, so a full read
    // gives 10 and not 30.
    f64 values[30];
    nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values);
    u64 count = 0;
    task->start(status);
    task->getReader(status)->read(1, 10, strategy, &count, nullptr, status);
    task->stop(status);
    return count;
  }
  // Looks in what was sent to the supervisor, not in the task's own settings, and gives null if
  // nothing was.
  const nKVOVR100::tAnalogTriggerSettings* findComparator() {
    return recorder.findSettings<nKVOVR100::tAnalogTriggerSettings>(bank.analogTrigger.supervisor);
  }
};
struct taskWithComparator : triggeredTask {
  taskWithComparator() : triggeredTask(tTestBank::kSharedComparator) {}
};
struct taskWithChannelComparators : triggeredTask {
  taskWithChannelComparators() : triggeredTask(tTestBank::kChannelComparators) {}
};
}

TEST_F(triggeredTask, startsAtOnceWithoutATrigger) {
  EXPECT_THAT(commit(),
              IsSupersetOf({"Software -> /Dev1/ai/StartTrigger", "Software -> /Dev1/ai/ReferenceTrigger", "/Dev1/High -> /Dev1/ai/PauseTrigger"}));
  EXPECT_EQ(getTiming(kStartTriggerTerminal), u"/Dev1/ai/StartTrigger");
}

// The source and the falling edge are set once and survive each change to a time trigger and back.
TEST_F(triggeredTask, startsOnAnEdgeThenByTimeThenOnTheEdgeAgain) {
  setTiming(kStartTriggerType, kDigitalEdge);
  setTiming(kStartTriggerSource, u"PFI0");
  setTiming(kStartTriggerEdge, kFalling);
  setTiming(kStartTriggerExports, {u"PFI3"});
  EXPECT_EQ(getTiming(kStartTriggerSource), u"/Dev1/PFI0");
  EXPECT_THAT(commit("PFI3"), ElementsAre("/Dev1/ai/StartTrigger -> /Dev1/PFI3"));
  EXPECT_EQ(read(), 10u);
  // The second round expects TimeTrigger0 again, which shows that the first round gave it back.
  for (int round = 0; round < 2; ++round) {
    tJZTimeAbsolute time = tGUFSysInfo::getTime();
    time.seconds += 10;
    setTiming(kStartTriggerType, kTime);
    setTiming(kStartTriggerTime, time);
    EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1/TimeTrigger0 -> /Dev1/ai/StartTrigger"));
    setTiming(kStartTriggerType, kDigitalEdge);
    // Drops the requests of the time trigger, so that the check below sees just those of the
    // commit that follows.
    recorder.clear();
    EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1/PFI0 ~> /Dev1/ai/StartTrigger"));
    EXPECT_THAT(recorder.listRequests().c_str(), testing::Not(testing::HasSubstr("TimeTriggerSupervisor")));
  }
}

// One task goes through three refusals, each with a different cause: an analog edge on this bank,
// a device that isn't there, and the start trigger as its own source.
TEST_F(triggeredTask, runsOnceABadSourceIsCorrected) {
  setTiming(kStartTriggerType, kAnalogEdge);
  setTiming(kStartAnalogSource, u"Dev1Bank1/ai0");
  EXPECT_THAT(refuse(), StartsWith("-200265 166=5016, 83=Dev1Bank1/ai0\n42="));
  setTiming(kStartTriggerType, kDigitalEdge);
  setTiming(kStartTriggerSource, u"/Dev9/PFI0");
  EXPECT_THAT(refuse(), StartsWith("-200220"));
  setTiming(kStartTriggerSource, u"ai/StartTrigger");
  EXPECT_THAT(refuse(), testing::HasSubstr("=5127"));
  setTiming(kStartTriggerSource, u"PFI1");
  EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1/PFI1 -> /Dev1/ai/StartTrigger"));
  // The source PFI1 stays set, but with no trigger type the read doesn't wait for it.
  setTiming(kStartTriggerType, kNone);
  EXPECT_EQ(read(), 10u);
}

TEST_F(triggeredTask, refusesTerminalsThatTheDeviceLacks) {
  setTiming(kStartTriggerType, kDigitalEdge);
  setTiming(kStartTriggerSource, u"PFI99");
  EXPECT_EQ(refuse(), "-299003 5=/Dev1/PFI99, 43=5127");
  setTiming(kStartTriggerSource, u"/Dev1/Nowhere");
  EXPECT_EQ(refuse(), "-299003 5=/Dev1/Nowhere, 43=5127");
  // The refusal now names the export, PFI8, and not the source.
  setTiming(kStartTriggerSource, u"PFI7");
  setTiming(kStartTriggerExports, {u"PFI8"});
  EXPECT_THAT(refuse(), StartsWith("-299003 5=/Dev1/PFI8"));
}

TEST_F(taskWithComparator, programsItAndRoutesItsEvent) {
  setTiming(kStartTriggerType, kAnalogEdge);
  setTiming(kStartAnalogSource, u"Dev1Bank1/ai0");
  setTiming(kStartAnalogLevel, 1.0);
  setTiming(kStartAnalogHysteresis, 0.1);
  EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1Bank1/AnalogComparisonEvent -> /Dev1/ai/StartTrigger"));
  ASSERT_TRUE(findComparator());
  // Codes spread 65536 steps over -10 to 10 V: 1.0 V is 11 / 20 * 65536 = 36044.8, rounded to
  // 36045. The hysteresis of 0.1 V is 327.68, rounded to 328 steps, which puts the lower code at
  // 35717.
  EXPECT_EQ(std::tuple(findComparator()->comparatorMode, findComparator()->upperCode, findComparator()->lowerCode), std::tuple(3, 36045u, 35717u));
  EXPECT_NE(findComparator()->module.processorID, kAllOnes);
  // Reading back gives the value of the rounded code: 36045 * 20 / 65536 - 10, and 328 * 20 /
  // 65536 for the hysteresis.
  EXPECT_EQ(getTiming(kStartAnalogLevel), 1.00006103515625);
  EXPECT_EQ(getTiming(kStartAnalogHysteresis), 0.10009765625);
  EXPECT_EQ(read(), 10u);
  // The top of the range would be code 65536, one more than 16 bits hold.
  setTiming(kStartAnalogLevel, 10.0);
  EXPECT_THAT(refuse(), StartsWith("-200077"));

  setTiming(kStartTriggerType, kAnalogWindow);
  setTiming(kStartWindowSource, u"Dev1Bank1/ai1");
  setTiming(kStartWindowTop, 2.0);
  setTiming(kStartWindowBottom, -2.0);
  setTiming(kStartWindowCondition, kLeavingWindow);
  EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1Bank1/AnalogComparisonEvent ~> /Dev1/ai/StartTrigger"));
  // 2 V is 39321.6 and -2 V is 26214.4, each rounded to the nearest code.
  EXPECT_EQ(std::tuple(findComparator()->comparatorMode, findComparator()->upperCode, findComparator()->lowerCode), std::tuple(2, 39322u, 26214u));

  setTiming(kStartTriggerType, kDigitalEdge);
  // No digital source was ever set here, so PFI0 is the default.
  EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1/PFI0 -> /Dev1/ai/StartTrigger"));
  // Asks the task itself, because the recorder hasn't been cleared since the analog commits.
  EXPECT_FALSE(findSettings<nKVOVR100::tAnalogTriggerSettings>());
}

TEST_F(taskWithChannelComparators, givesTheirRecordsToTheModulesTiming) {
  setTiming(kStartTriggerType, kAnalogMultiEdge);
  // The range runs downwards, so ai2 takes the first slope and ai1 the second; the records must
  // keep that order.
  setTiming(kStartMultiEdgeSources, u"Dev1Bank1/ai2:1");
  setTiming(kStartMultiEdgeSlopes, {kFalling, kRising});
  EXPECT_THAT(commit("ai/StartTrigger"), ElementsAre("/Dev1Bank1/AnalogComparisonEvent ~> /Dev1/ai/StartTrigger"));
  const auto* timing = findSettings<nKVOVR100::tInputTimingControllerSettings>();
  ASSERT_TRUE(timing);
  std::vector<std::pair<u32, i32>> records;
  for (const auto& one : timing->timing.comparators) records.emplace_back(one.multiplexerSelect, one.slope);
  EXPECT_THAT(records, ElementsAre(std::pair(2u, kFalling), std::pair(1u, kRising)));
  setTiming(kSampleMode, kContinuous);
  EXPECT_THAT(refuse(), StartsWith("-201298"));
}

// The edge is found on Dev2, yet it goes to the start trigger of Dev1 first, and Dev1 passes it on
// to Dev2, so both start on one signal.
TEST(taskOverTwoDevices, startsBothOnTheComparatorOfTheSlave) {
  tTestBank bank(tTestBank::kMultiplexed);
  bank.addComparator();
  tTestWorld world(bank.getChassis(), {bank.getNumber()});
  world.setEEPROM(world.hardware.addChassis(u"Dev2", bank.getChassis(), {bank.getNumber()}).banks[0], makeEEPROMImage(bank.getNumber()));
  // Set on the class, so it holds for both banks, which have the same number.
  setStoredValue(getDeviceClass(bank.getNumber()), nKVZODCF100::kClassSynchronizationSource, i64{1});  // a cable joins the banks
  setStoredValue(world.modules[0], nKVZODCF100::kSyncConnections, tVector<tWString>{u"None", u"Dev2Bank1/port0", u"None"});
  tInputTask task(u"Dev1Bank1/ai0, Dev2Bank1/ai0");
  task.set(kInputMaximum, 2.0);
  task.set(kInputMinimum, -2.0);
  task.setClock(100);
  task.setTiming(kStartTriggerType, kAnalogEdge);
  task.setTiming(kStartAnalogSource, u"Dev2Bank1/ai0");
  // The second level checks that the routes can be made again after unreserve.
  for (const f64 level : {1.0, 0.5}) {
    task.setTiming(kStartAnalogLevel, level);
    task.run(&nKVTOQ100::iTask::commit);
    EXPECT_THAT(listRoutes(),
                IsSupersetOf({"/Dev2Bank1/AnalogComparisonEvent -> /Dev1/ai/StartTrigger", "/Dev1/ai/StartTrigger -> /Dev2/ai/StartTrigger"}));
    task.run(&nKVTOQ100::iTask::unreserve);
    EXPECT_EQ(task.takeError(), "0");
  }
}
}
