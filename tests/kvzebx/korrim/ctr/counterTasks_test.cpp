// Whole tasks on the counters of modules: channels, frames, timing and arm start.
#include <gmock/gmock.h>
#include "attributeAccess.h"
#include "counterCodes.h"
#include "counterInputSettings.h"
#include "kvnuhsapi/hostTest.h"
#include "kvqyel/tTerminal.h"
#include "lackOfMemory.h"
#include "moduleSettings.h"
#include "routingSettings.h"
#include "synchronizationSettings.h"
#include "tCounterTask.h"
#include "tDefault.h"
#include "tTwoSegmentChassis.h"

using namespace nKVOVX100;
using namespace nKVOVR100;
using namespace nHostTest;
using testing::AllOf, testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::StartsWith;
using testing::UnorderedElementsAre, testing::UnorderedElementsAreArray;

namespace {
constexpr u32 kChassis = tTestProducts::kChassis, kModule = tTestProducts::kModule;
constexpr char kSubsystem[] = "nKVOVR100::tPardoxCISubsystemSupervisor";
constexpr char kChassisExpert[] = "nKVOVX100::tBRXChassisCIDeviceExpert", kModuleExpert[] = "nKVOVX100::tBRXCartridgeCIDeviceExpert";

// Dereferences what findSettings gives without a check, as countersOf does, so the task must hold
// these settings already. The callers verify, commit or read first.
const tKorrimCISubsystemRecord& subsystemOf(const tCounterTask& task) { return task.findSettings<tKorrimCISubsystemSettings>()->subsystem; }
// Modules are numbered in the order in which the task came to name them, not by slot: when
// Dev1Bank2 is added before Dev1Bank1, index 1 is Dev1Bank1. The default 0 serves tasks on one
// module.
const tCICounterList& countersOf(const tCounterTask& task, std::size_t module = 0) {
  return task.findSettings<tBRXCartridgeCICounterSettings>(module)->list;
}
// The comma runs verify first and then hands out the error it left as text, with the code in
// front. Taking it out of the task lets a test correct the setting and go on with the same task.
std::string refusal(tCounterTask& task) { return task.verify(), task.takeError(); }

// Keeps a route if a wanted line stands at either end, so "/Dev1/Slot2/Oversample >
// /Dev1Bank2/ci/ArmStartTrigger" stays because of its source. "/Timer" doesn't match
// "/TimeTrigger0"; a route from there stays only if its other end matches. The order of the routes
// is kept.
std::vector<std::string> listArmStartRoutes() {
  std::vector<std::string> routes = listCounterRoutes();
  std::erase_if(routes, [](const std::string& route) {
    return !std::ranges::any_of(std::array{"/Timer", "/Oversample", "/Ready"}, [&](const char* line) { return route.find(line) != route.npos; });
  });
  return routes;
}

// The error text is taken only on failure, since the streamed part isn't evaluated otherwise. On
// failure ASSERT_EQ returns from the enclosing function, which must therefore return void; inside
// a lambda it leaves just the lambda.
#define ASSERT_RUNS(task, step) ASSERT_EQ((task).step(), 0) << (task).takeError()

// Each test gets a world of its own, with one chassis and two equal modules that the tests address
// as Dev1Bank1 and Dev1Bank2. The recorder is declared after the world, so it is created later and
// destroyed earlier.
class counterTasks : public testing::Test {
 protected:
  tTestWorld world{kChassis, {kModule, kModule}};
  tRecorder recorder;
};

// Change the product, the processor or the defaults between construction and `add`. The optional
// puts off the registration until then, and as the last member it is destroyed before the records
// in the base that it was made from.
struct tVariant : tProductVariant {  // stands in for a test product from `add` on
  explicit tVariant(u32 number) : tProductVariant(tTestProducts::get(number).product, tTestProducts::get(number).defaults, number) {}
  void add() { added.emplace(product, defaults); }
  std::optional<tAddedProduct> added;
};
}

// With neither clock nor rate set, the task samples on demand. The test follows one counter of the
// second module through the module's settings, the chassis settings, the routes and a reading.
TEST_F(counterTasks, countOnDemand) {
  tCounterTask task(u"Dev1Bank2/ctr3");
  ASSERT_RUNS(task, commit);
  const tCICounterList& list = countersOf(task);
  ASSERT_EQ(list.counters.size(), 1u);
  const tCICounterRecord& r = list.counters[0];
  // The record's slotIndex is the 3 of ctr3. As the only counter it is also the last of its list.
  EXPECT_THAT((std::vector<i64>{r.isLast, r.slotIndex, r.mode, r.first.line, r.first.filter, list.sharedLevel}), ElementsAre(1, 3, 0, 6, 2, 0x2000));
  EXPECT_EQ(task.findSettings<tBRXCartridgeFIFOSettings>()->bytesPerScan, 8);
  // The module's requests stand between the batch requests 490 and 491, and the subsystem gets its
  // own after the batch. HasSubstr needs the whole run without a gap, so a request in between
  // would fail the test.
  EXPECT_THAT(recorder.listRequests().c_str(),
              HasSubstr("tBrindleBatchSupervisor 490, tBRXCartridgeMiscSupervisor 1, tBRXCartridgeHSISupervisor 1, "
                        "tBRXCartridgeProcessorSupervisor 1, tBRXCartridgeFIFOSupervisor 1, tBrindleBatchSupervisor 491, "
                        "tPardoxCISubsystemSupervisor 1"));

  const auto& misc = *task.findSettings<tBRXCartridgeMiscSettings>();
  EXPECT_THAT((std::vector<i64>{misc.hasNoConverterProgram, misc.hasConverterProgram, misc.isKindNine, misc.resolution, misc.mode}),
              ElementsAre(1, 0, 1, 32, 0));

  const auto& chassis = *task.findSettings<tKorrimCISubsystemSettings>();
  EXPECT_EQ(chassis.subsystem.transferKind, 0);
  ASSERT_EQ(chassis.subsystem.list.counters.size(), 1u);
  // In the chassis's list the same field holds 1 instead of the 3 in the module's list, which fits
  // the second module counted from zero.
  EXPECT_EQ(chassis.subsystem.list.counters[0].slotIndex, 1u);
  // The chassis refers to the module's settings by their runtime IDs. The expected values are
  // therefore asked from the settings themselves and not written as numbers.
  EXPECT_THAT(chassis.bank.frontEndIDs, ElementsAre(task.findSettings<tBRXCartridgeCICounterSettings>()->getRuntimePrimitiveID(task.status)));
  EXPECT_THAT(chassis.bank.timingIDs, ElementsAre(task.findSettings<tInputTimingControllerSettings>()->getRuntimePrimitiveID(task.status)));
  EXPECT_EQ(task.getOfDevice(kInputOnboardBufferSize), 1023u);
  // Read as a chain, the routes go from Software to Timer, to Oversample, to ArmStartTrigger.
  // ElementsAre also fixes the order in which they are listed, which begins with the middle link.
  EXPECT_THAT(listArmStartRoutes(), ElementsAre("/Dev1/Slot2/Timer > /Dev1/Slot2/Oversample", "/Dev1/Software > /Dev1/Slot2/Timer",
                                                "/Dev1/Slot2/Oversample > /Dev1Bank2/ci/ArmStartTrigger"));

  sendWords(world, {1234});
  // Forgets the requests of the commit, so that what follows shows the requests of the read alone.
  recorder.clear();
  EXPECT_THAT(task.read(), ElementsAre(1234));
  // Nobody called start, so the read starts and stops the task itself. The requests nest: the FIFO
  // gets 4100 before the subsystem does, and the subsystem gets 4101 before the FIFO.
  EXPECT_THAT(recorder.listRequests().c_str(), HasSubstr("tBRXCartridgeFIFOSupervisor 4100, tPardoxCISubsystemSupervisor 4100, "
                                                         "tPardoxCISubsystemSupervisor 3, tPardoxCISubsystemSupervisor 4101, "
                                                         "tBRXCartridgeFIFOSupervisor 4101"));
}

TEST_F(counterTasks, measureByTheClockWhenOnlyARateIsSet) {
  // Must be set before the commit asks for it. The routes expected below run from te1, while the
  // clocked tests that leave this reply alone see te0.
  world.hardware.setReply(kSubsystem, 440, 1);
  tCounterTask task(u"Dev1Bank1/ctr0", kFrequency);
  task.set(kCounterMinimum, 10.0);
  task.set(kCounterMaximum, 1e6);
  task.setTiming(kSampleRate, 1000.0);
  ASSERT_RUNS(task, commit);
  // A divisor of 80000 for 1000 samples per second means a timebase of 80 MHz.
  const tTimingControllerRecord timing = subsystemOf(task).timing;
  EXPECT_EQ(subsystemOf(task).transferKind, 5);
  EXPECT_TRUE(task.findDMA());
  EXPECT_EQ(task.getOfDevice(kInputBufferSize), 10000u);
  EXPECT_THAT((std::vector<u32>{timing.sampleClockDivisor, timing.convertDelay, timing.convertDivisor, timing.sampleDelay}),
              ElementsAre(80000, 10, 3, 4));
  // The times are in ticks of 10 ns. A sample period at 1000 Hz has 100000 ticks, and 66667 is two
  // thirds of it; the longest period, at the minimum of 10 Hz, has 10000000 ticks, and the timeout
  // of 15000000 is one and a half times that.
  const tCICounterRecord r = countersOf(task).counters[0];
  EXPECT_THAT((std::vector<u32>{r.divisor, r.measurementTime, r.timeout}), ElementsAre(100, 66667, 15000000));
  // The two routes form one chain: the engine's sample clock drives the module's ConvertPulse
  // line, which in turn feeds the module's own SampleClock.
  EXPECT_THAT(listCounterRoutes("Slot1/ConvertPulse"),
              ElementsAre("/Dev1/te1/SampleClock !> /Dev1/Slot1/ConvertPulse", "/Dev1/Slot1/ConvertPulse > /Dev1Bank1/ci/SampleClock"));
  EXPECT_THAT(listCounterRoutes(), Contains("/Dev1/te1/SampleClock > /Dev1/Slot1/ActionBitZero"));
  EXPECT_EQ(task.getTiming(kSampleClockTerminal), u"/Dev1/te1/SampleClock");

  // A frequency sample takes two words, ticks and periods. 100 periods in 200000 ticks of 100 MHz
  // make 100 * 100000000 / 200000 = 50000 Hz; in ticks the same words make 200000 / 100 = 2000.
  // They serve the later reads too, without being sent again.
  sendWords(world, {200000, 100});
  ASSERT_RUNS(task, start);
  EXPECT_THAT(task.read(), ElementsAre(50000));
  task.stop();
  task.unreserve();
  task.set(kFrequencyUnits, kTicks);
  EXPECT_THAT(task.read(), ElementsAre(2000));

  task.setTiming(kSampleRate, 200000.0);
  task.verify();
  // Asked while the error is still in the task's status; takeError on the next line takes it out.
  EXPECT_STREQ(task.status.getSourceFile(), "source/kvzebx/korrim/ctr/tBRXChassisCISampleClockSubExpert");
  EXPECT_THAT(task.takeError(), AllOf(StartsWith("-200332"), HasSubstr("115=160000")));  // the module's limit
  // The refused rate of 200000 stays set. It no longer matters on demand, so the task works again
  // and gives up its DMA transfer.
  task.setTiming(kSampleTimingType, kOnDemand);
  EXPECT_THAT(task.read(), ElementsAre(2000));
  EXPECT_EQ(subsystemOf(task).transferKind, 0);
  EXPECT_FALSE(task.findDMA());
}

// A module whose counter is read with status sends one more sample behind its counters. Three
// counters and one status sample at 8 bytes make 32 bytes per scan, 24 of them from Dev1Bank1,
// which has index 1 because Dev1Bank2 was added first.
TEST_F(counterTasks, putEachModulesStatusBehindItsCounters) {
  tCounterTask task(u"Dev1Bank2/ctr0");
  task.add(u"Dev1Bank1/ctr1", kFrequency);
  task.set(kCounterReadingMode, kReadWithStatus, {u"Dev1Bank1/ctr1"});
  task.add(u"Dev1Bank1/ctr0");
  task.setClock(1000);
  ASSERT_RUNS(task, verify);
  EXPECT_EQ(task.get(kGroundReferenceChannel, {u"Dev1Bank1/ctr1"}), u"Dev1Bank1/_ctrStatus");
  EXPECT_EQ(subsystemOf(task).control.bytesPerScan, 32u);
  EXPECT_EQ(subsystemOf(task).list.counters.size(), 3u);
  EXPECT_EQ(task.findSettings<tBRXCartridgeFIFOSettings>(1)->bytesPerScan, 24);
  EXPECT_EQ(countersOf(task, 1).counters[0].isDataMasked, 1u);

  // The status sample has 64 bits with the high word second, so bit 51 is bit 51 - 32 = 19 of that
  // word. It belongs to ctr1: set, the measurement counts; clear, the reading is NaN.
  constexpr u32 kBit51 = 1u << 19;
  // The data come by slot: ctr1, ctr0 and the status of Dev1Bank1, two words each, then ctr0 of
  // Dev1Bank2. The reading is in the order of the task instead, so 22 from the last pair comes
  // first.
  sendWords(world, {200000, 100, 11, 0, 0, kBit51, 22, 0});
  EXPECT_THAT(task.read(3), ElementsAre(22, 50000, 11));
  // Every status bit but 51 is set, so a look at any other bit would let the value through.
  sendWords(world, {200000, 100, 11, 0, kAllOnes, ~kBit51, 22, 0});
  EXPECT_THAT(task.read(3), ElementsAre(22, testing::IsNan(), 11));
  // The words are the same, and 22 is still found in the seventh. The status sample thus keeps its
  // place in the scan, and only its verdict on ctr1 is left out.
  task.set(kCounterReadingMode, kNone, {u"Dev1Bank1/ctr1"});
  EXPECT_THAT(task.read(3), ElementsAre(22, 50000, 11));

  task.set(kCounterReadingMode, kReadWithStatus, {u"Dev1Bank1/ctr0"});
  EXPECT_THAT(task.takeError(), StartsWith("-200452 43=property 12435"));  // a count can't time out
}

// The task names the second module first, yet the first module must have the smaller conversion
// offset. The second rate makes sure that the order also holds when the offsets are worked out
// again.
TEST_F(counterTasks, latchModuleByModuleWhateverOrderTheTaskNames) {
  tCounterTask task(u"Dev1Bank2/ctr0, Dev1Bank1/ctr0");
  for (const f64 rate : {1000.0, 2000.0}) {
    task.setClock(rate);
    EXPECT_LT(task.get(kConversionOffset, {u"Dev1Bank1/ctr0"}), task.get(kConversionOffset, {u"Dev1Bank2/ctr0"})) << task.takeError();
  }
}

// Starts with two period counters read with status, one edge counter and the shared status sample.
// Without ctr0 there remain ctr1, ctr2 and the status, 3 * 8 = 24 bytes. Without ctr1 nobody needs
// the status any more, which leaves 8 bytes and not 16.
TEST_F(counterTasks, dropTheStatusChannelWithItsLastUser) {
  tCounterTask task(u"Dev1Bank1/ctr0:1", kPeriod);
  task.add(u"Dev1Bank1/ctr2");
  task.setClock(1000);
  task.set(kCounterReadingMode, kReadWithStatus, {u"Dev1Bank1/ctr0", u"Dev1Bank1/ctr1"});
  nKVVIQ200::iDeviceExpert& module = *getDeviceExpert(*task.task.get(), world.modules[0]);
  const auto expectSizeWithout = [&](const char16_t* channel, u32 size) {
    module.disableChannel(channel, task.status);
    // The channel was disabled at the module's expert, past the task. The task has to be marked as
    // not verified, so that the next verify works out the sizes anew.
    nKVQYAI100::setAttributeStateNotVerified(task.task.get(), task.status);
    ASSERT_RUNS(task, verify);
    EXPECT_EQ(subsystemOf(task).control.bytesPerScan, size);
    EXPECT_EQ(task.findSettings<tBRXCartridgeFIFOSettings>()->bytesPerScan, size);
  };
  expectSizeWithout(u"Dev1Bank1/ctr0", 24);
  expectSizeWithout(u"Dev1Bank1/ctr1", 8);

  task.add(u"Dev1Bank2/_ctrStatus");  // of a module that has no counter in the task, and so sends nothing
  ASSERT_RUNS(task, verify);
  EXPECT_EQ(subsystemOf(task).control.bytesPerScan, 8u);
}

// Moves the arm start of one task from a module's line to the chassis, back again and then to a
// time. Each set of routes is compared as a whole, so a route left over from the source before
// would fail the test.
TEST_F(counterTasks, armAllModulesFromWhereverTheSourceIsNow) {
  tCounterTask task(u"Dev1Bank1/ctr0, Dev1Bank2/ctr0");
  // Uses EXPECT_EQ and not ASSERT_RUNS because the lambda returns a value, which a fatal assertion
  // doesn't allow.
  const auto commitSelects = [&] {
    EXPECT_EQ(task.commit(), 0) << task.takeError();
    return std::vector<u32>{countersOf(task, 0).armStartSelect, countersOf(task, 1).armStartSelect};
  };
  // Whatever the source, each module takes the arm start from the Oversample line of its own slot.
  const auto withLastSteps = [](std::vector<std::string> routes) {
    routes.push_back("/Dev1/Slot1/Oversample > /Dev1Bank1/ci/ArmStartTrigger");
    routes.push_back("/Dev1/Slot2/Oversample > /Dev1Bank2/ci/ArmStartTrigger");
    return UnorderedElementsAreArray(routes);
  };
  // A source on the chassis enters through the Timer line of the first slot and goes from there to
  // the Oversample lines of both slots, that of Slot1 included.
  const auto fromChassis = [&](const std::string& source) {
    return withLastSteps(
        {source + " > /Dev1/Slot1/Timer", "/Dev1/Slot1/Timer > /Dev1/Slot1/Oversample", "/Dev1/Slot1/Timer > /Dev1/Slot2/Oversample"});
  };
  // A source on the second module goes out through TriggerToBp and passes Ready, Timer and
  // Oversample of its own slot before it reaches the first slot.
  const auto fromModule = withLastSteps({"/Dev1Bank2/ci/TriggerToBp > /Dev1/Slot2/Ready", "/Dev1/Slot2/Ready > /Dev1/Slot2/Timer",
                                         "/Dev1/Slot2/Timer > /Dev1/Slot2/Oversample", "/Dev1/Slot2/Oversample > /Dev1/Slot1/Oversample"});

  task.setTiming(kArmStartSource, u"/Dev1Bank2/PFI7");
  task.setTiming(kArmStartEdge, kFalling);
  // The selects depend on where the source is and not on its edge: the same 10 and 7 come back
  // further down with a rising edge.
  EXPECT_THAT(commitSelects(), ElementsAre(10, 7));
  EXPECT_EQ(countersOf(task, 1).isArmStartRising, 0u);
  EXPECT_THAT(listArmStartRoutes(), fromModule);

  // Gives up the routes of the last commit before the source moves, as ahead of each change that
  // follows.
  task.unreserve();
  task.setTiming(kArmStartSource, u"/Dev1/PFI0");
  task.setTiming(kArmStartEdge, kRising);
  EXPECT_THAT(commitSelects(), ElementsAre(9, 9));
  EXPECT_EQ(countersOf(task, 1).isArmStartRising, 1u);
  EXPECT_THAT(listArmStartRoutes(), fromChassis("/Dev1/PFI0"));

  task.unreserve();
  task.setTiming(kArmStartSource, u"/Dev1Bank2/PFI7");
  EXPECT_THAT(commitSelects(), ElementsAre(10, 7));
  EXPECT_THAT(listArmStartRoutes(), fromModule);

  task.unreserve();
  task.setTiming(kArmStartType, kTime);
  task.setTiming(kArmStartTimescale, kDeviceTimescale);
  task.setTiming(kArmStartTime, {0, kSecondsFrom1904To1970 + 1});
  EXPECT_THAT(commitSelects(), ElementsAre(0, 0));
  // The time set is one second past 1970, and it comes out as 40000000, so the trigger counts in
  // steps of 25 ns.
  EXPECT_EQ(task.findSettings<tChassisCorratTimeTriggerSettings>()->time, 40000000u);
  EXPECT_THAT(listArmStartRoutes(), fromChassis("/Dev1/TimeTrigger0"));
  recorder.clear();
  ASSERT_RUNS(task, start);
  // The time trigger must get both of its requests before the subsystem is started, or the
  // subsystem would run ahead of the trigger that it waits for.
  EXPECT_THAT(recorder.listRequests().c_str(),
              HasSubstr("tChassisCorratTimeTriggerSupervisor 4100, tChassisCorratTimeTriggerSupervisor 2, tPardoxCISubsystemSupervisor 4100"));
}

// The channel was created to count edges, and another usage is refused whether it is one for
// counters or not. Setting the old usage again is enough to make the same task read.
TEST_F(counterTasks, measureOnlyWhatTheyWereMadeFor) {
  tCounterTask task(u"Dev1Bank1/ctr0");
  ASSERT_RUNS(task, verify);
  sendWords(world, {1234});
  for (const i32 usage : {kFrequency, kVoltage}) {
    task.set(kCounterUsage, usage);
    EXPECT_THAT(refusal(task), AllOf(StartsWith("-200077 43=property 6304, 36="), HasSubstr("0=\"Dev1Bank1/ctr0\"")));
    task.set(kCounterUsage, kCountEdges);
    EXPECT_THAT(task.read(), ElementsAre(1234)) << task.takeError();
  }
}

TEST_F(counterTasks, refuseAnArmStartThatTheModuleCannotTake) {
  tCounterTask task(u"Dev1Bank1/ctr0");
  task.setTiming(kArmStartSource, u"/Dev1Bank1/Ctr1TerminalCount");
  EXPECT_THAT(refusal(task), StartsWith("-200254 43=property 5143, 83=\"/Dev1Bank1/Ctr1TerminalCount\""));
  task.setTiming(kArmStartSource, u"/Dev1Bank1/PFI0");  // single-ended, while the counter takes the line as differential
  EXPECT_THAT(refusal(task), StartsWith("-201508"));
  // With the counter's own input single-ended as well, the two uses of PFI0 agree and the task
  // starts.
  task.set(kCountInput.configuration, kReferenced);
  ASSERT_RUNS(task, start);
}

TEST_F(counterTasks, takeTriggersTimebasesAndTimestampsFromTheChassis) {
  // Drops the calls recorded so far, so that the list taken further down begins with this test.
  takeSyncServiceCalls();
  tCounterTask task(u"Dev1Bank1/ctr0");
  task.setClock(1000);
  task.setTiming(kSamplesPerChannel, 100);
  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  task.setTiming(kReferenceTriggerSource, u"PFI0");
  task.setTiming(kPretriggerSamples, 10);
  // A reference trigger doesn't go with the sample mode that the task has by default. The finite
  // mode set next clears this refusal, and the one after it comes from the timebase alone.
  EXPECT_THAT(refusal(task), StartsWith("-200358"));
  task.setTiming(kSampleMode, kFinite);
  task.setTiming(kSampleTimebaseSource, u"/Dev1Bank2/12.8MHzTimebase");  // a module's: its rate is not known
  EXPECT_THAT(refusal(task), StartsWith("-200132"));
  task.setTiming(kSampleTimebaseSource, u"12.8MHzTimebase");
  task.setTiming(kSampleClockTimestampEnable, 1);
  ASSERT_RUNS(task, start);

  const tTimingControllerRecord& timing = subsystemOf(task).timing;
  // Of the 100 samples 10 come before the trigger, which leaves 90 after it. The divisor is 12.8
  // MHz / 1000 = 12800.
  EXPECT_THAT((std::vector<i64>{timing.acquisitionMode, timing.pretriggerSamples, timing.posttriggerSamples, timing.sampleClockDivisor}),
              ElementsAre(2, 10, 90, 12800));
  EXPECT_THAT(listCounterRoutes(), testing::IsSupersetOf({"/Dev1/12.8MHzTimebase > /Dev1/te0/SampleClockTimebaseHF",
                                                          "/Dev1/PFI0 > /Dev1/te0/ReferenceTrigger", "/Dev1/te0/SampleClock > /Dev1/Timestamp0"}));
  // Seconds are counted from 1904 here, so a larger value means a time after 1970 and not an empty
  // timestamp.
  EXPECT_GT(task.waitForTimestamp(world.chassis, kSampleClockEvent).seconds, kSecondsFrom1904To1970);
  EXPECT_EQ(task.takeError(), "0");
  EXPECT_EQ(getSyncServiceObjectCount(), 2u);  // one domain and its correlator
  const auto calls = takeSyncServiceCalls();
  // The function that the service was asked for first must not be called again, however many
  // settings need the service.
  EXPECT_EQ(std::ranges::count(calls, calls[0].function, &tSyncServiceCall::function), 1);

  recorder.clear();
  task.stop();
  EXPECT_THAT(recorder.listRequests().c_str(), HasSubstr("tChassisCorratTimestampSupervisor 4101"));
  task.setTiming(kSampleTimebaseExports, {u"PFI1"});
  EXPECT_THAT(refusal(task), StartsWith("-200452 43=property 6393"));
}

TEST_F(counterTasks, areWatchedAndTimedOnlyWithAClock) {
  tCounterTask task(u"Dev1Bank1/ctr0");
  task.setTiming(kStartTriggerTimestampEnable, 1);
  EXPECT_THAT(refusal(task), StartsWith("-201298 166=property 12618"));
  // Withdraws the first cause, so that the second refusal can come only from the sync monitor.
  task.setTiming(kStartTriggerTimestampEnable, 0);
  task.set(kSyncUnlockBehavior, kMonitorSync);
  EXPECT_THAT(refusal(task), StartsWith("-201298 166=property 12604"));
  task.setClock(1000);
  ASSERT_RUNS(task, start);
  const auto* monitor = task.findSettings<tBRXChassisSyncMonitorSettings>();
  ASSERT_TRUE(monitor);
  // The monitor finds what it watches by runtime ID, here that of the chassis's counter subsystem.
  EXPECT_EQ(monitor->watchedID, task.findSettings<tKorrimCISubsystemSettings>()->getRuntimePrimitiveID(task.status));
  EXPECT_EQ(task.getOfDevice(kInputSyncLost.status), 0u);
}

TEST_F(counterTasks, runUnwatchedOnAnotherHost) {
  tCounterTask task;
  // Replaces the underlying task before the first channel is added, since channels belong to the
  // task in which they are created.
  task.task = tHiddenTask(u"Task", u"bench7", task.status);
  task.add(u"Dev1Bank1/ctr0");
  task.setClock(1000);
  sendWords(world, {1234});
  EXPECT_THAT(task.read(), ElementsAre(1234)) << task.takeError();
  task.set(kSyncUnlockBehavior, kMonitorSync);
  EXPECT_THAT(refusal(task), StartsWith("-50256"));
}

TEST_F(counterTasks, refuseTransfersThatDoNotFitTheTiming) {
  tCounterTask task(u"Dev1Bank1/ctr0:1");
  task.setOnDevice(kInputBufferSize, 100);
  EXPECT_THAT(refusal(task), StartsWith("-200217"));
  task.setClock(1000);
  ASSERT_RUNS(task, verify);
  // The mechanism must be the same for all channels. With just ctr1 on polling, the refusal names
  // ctr1; with both on polling they agree, and the next refusal is about polling with a clock.
  task.set(kCounterTransferMechanism, kPolled, {u"Dev1Bank1/ctr1"});
  EXPECT_THAT(refusal(task), AllOf(StartsWith("-200106 43=property 512"), HasSubstr("0=\"Dev1Bank1/ctr1\"")));
  task.set(kCounterTransferMechanism, kPolled);
  EXPECT_THAT(refusal(task), StartsWith("-201026"));
  // Both channels still ask for polling, but with no counts in the scan their wish is passed over
  // and the task gets network DMA.
  task.set(kCountsInScan, 0);  // no channel has a say now
  ASSERT_RUNS(task, start);
  EXPECT_EQ(task.get(kCounterTransferMechanism), kNetworkDMA);
  task.stop();
  task.set(kCounterBulkTransferSize, 1024);
  EXPECT_THAT(task.takeError(), StartsWith("-200452"));  // only on a bus
}

// The record is declared ahead of the variant that points to it and so outlives it. The variant
// must be added before the task is created, as the task takes its chassis from the products known
// by then.
TEST_F(counterTasks, haveBulkSettingsOnABus) {
  constexpr tTransferRecord kBus{.connection = tConnection::kBus, .dmaChannelCount = 4, .bulkTransferCount = 4};
  tVariant chassis(kChassis);
  chassis.product.transfer = &kBus;
  chassis.add();
  tCounterTask task(u"Dev1Bank1/ctr0");
  task.set(kCounterBulkTransferSize, 1024);
  EXPECT_THAT(refusal(task), StartsWith("-200455 43=property 10894"));
  task.setClock(1000);
  ASSERT_RUNS(task, verify);
  task.add(u"Dev1Bank1/ctr1");
  EXPECT_EQ(task.get(kCounterBulkTransferSize), 1024u);  // a new channel joins in
}

// A refused channel may leave nothing in the task: the scan stays at the 8 bytes of one counter,
// and the bank lists one front end.
TEST_F(counterTasks, goOnAfterARefusedChannel) {
  tCounterTask task(u"Dev1Bank1/ctr0");
  task.add(u"Dev1Bank2/ctr0", kSemiPeriod);
  EXPECT_THAT(task.takeError(), StartsWith("-50150"));
  task.setTiming(kArmStartSource, u"PFI0");
  task.setClock(1000);
  sendWords(world, {5});
  EXPECT_THAT(task.read(), ElementsAre(5));  // the second module stays behind without a channel
  EXPECT_EQ(task.takeError(), "0");
  EXPECT_EQ(subsystemOf(task).control.bytesPerScan, 8u);
  EXPECT_EQ(task.findSettings<tKorrimCISubsystemSettings>()->bank.frontEndIDs.size(), 1u);

  task.add(u"Dev1Bank2/ctr0", kVoltage);
  task.set(kCounterMinimum, 1.0);
  EXPECT_THAT(task.takeError(), StartsWith("-223744"));

  tCounterTask onChassis(u"Dev1/_ctr0");
  EXPECT_THAT(refusal(onChassis), AllOf(StartsWith("-50150"), HasSubstr("0=\"Dev1/_ctr0\"")));
  tCounterTask onlyStatus(u"Dev1Bank1/_ctrStatus");
  EXPECT_THAT(refusal(onlyStatus), StartsWith("-200478"));
}

TEST_F(counterTasks, checkTheNamesOfChannelsAndLeaveNoHalfBehind) {
  auto* chassis = world.openExpert<nKVVIQ200::iDeviceExpert>(kChassisExpert, world.chassis);
  auto* module = world.openExpert<nKVVIQ200::iDeviceExpert>(kModuleExpert, world.modules[0]);
  ASSERT_EQ(world.status, 0);
  // Calls the module's expert directly with a chain of two links, the module's counter and the
  // chassis's internal channel. Each call has its own status, so one refusal can't hide the next.
  // Success reads "0 " with the space, because there is no description behind it.
  const auto create = [&](const char16_t* name, const tVector<tCIWString>& physicalNames) {
    const tVector<nKVVIQ200::tPhysicalChannelConfiguration> chain{{world.modules[0], physicalNames, u"Dev1Bank1"}, {world.chassis, {u"_ctr0"}}};
    tStatus2 status;
    module->createChannel(name, nKVVIQ200::tPhysicalChannelConfigurationItr(chain), status);
    return std::to_string(status.getCode()) + " " + (status.getDescription() ? status.getDescription()->toText().c_str() : "");
  };
  EXPECT_THAT(create(u"a", {}), StartsWith("-200170"));
  EXPECT_THAT(create(u"a", {u"ctr4"}), AllOf(StartsWith("-200461"), HasSubstr("0=\"a\"")));
  EXPECT_THAT(create(u"a", {u"12"}), StartsWith("-50150"));
  EXPECT_THAT(create(u"a", {u"ctr"}), StartsWith("-200170 1=\"Dev1Bank1\", 30=\"ctr\""));
  // The name "a" was refused four times above. It is free now only if none of those attempts left
  // a half of the channel behind.
  EXPECT_EQ(create(u"a", {u"ctr1"}), "0 ");
  // Counter names are compared without regard to case: CTR1 is the ctr1 that "a" already has.
  EXPECT_THAT(create(u"b", {u"CTR1"}), StartsWith("-200072 0=\"a\", 31=\"b\", 108=\"CTR1\", 1="));

  // Nothing is compiled yet.
  nKVVIQ200::tItemList<tControlOperation> operations;
  nKVVIQ200::tItemList<const nKVQYEL200::tTerminal*> terminals;
  u32 changed = 0;
  using tProvider = nKVVIQ200::iControlProviderExpert;
  // Two experts with four kinds of operations make eight calls into one list, so a single check
  // for an empty list covers them all.
  for (auto* expert : {chassis, module})
    for (const auto add : {&tProvider::addCommitControlOperations, &tProvider::addStartControlOperations, &tProvider::addStopControlOperations,
                           &tProvider::addUncommitControlOperations})
      (objectCast<tProvider>(expert)->*add)(operations, world.status);
  objectCast<nKVQYEL200::iTerminalProviderExpert>(chassis)->addTerminals(terminals, changed, world.status);
  EXPECT_TRUE(operations.items.empty() && terminals.items.empty());

  module->disableChannel(u"A", world.status);
  EXPECT_EQ(world.status, 0);
  tStatus2 status;
  // Disabling "A" at the module has removed "a" from the chassis too: its compile ends with
  // -200478, the same as for a task that has just a status channel.
  chassis->compile(status);
  EXPECT_EQ(status, -200478);
}

// Each case takes one record away from the chassis or the module and names the error that must
// come of it, in place of a crash. The lambdas have no captures, so that they fit a plain function
// pointer; shortLists is static because one of them refers to it.
TEST_F(counterTasks, needTheirProductsRecords) {
  static constexpr const char* kOneLine[] = {"PFI0"};
  static tCounterRecord shortLists;
  shortLists = *tTestProducts::getModule().counters;
  // A single line is too few for ctr1, which is why the tasks below use ctr1 and not ctr0.
  shortLists.terminals[0] = kOneLine;
  struct tCase {
    u32 product;
    void (*change)(tVariant&);
    const char* error;
  };
  const tCase kCases[] = {{kChassis, [](tVariant& v) { v.product.counters = nullptr; }, "-50256"},
                          {kChassis, [](tVariant& v) { v.product.analogInput = nullptr; }, "-50256"},
                          {kChassis, [](tVariant& v) { v.product.timebases = nullptr; }, "-50256"},
                          {kModule, [](tVariant& v) { v.product.counters = nullptr; }, "-50256"},
                          {kModule, [](tVariant& v) { v.product.timebases = nullptr; }, "-50256"},
                          {kModule, [](tVariant& v) { v.processor.highSpeedBus = nullptr; }, "-50256"},
                          {kChassis, [](tVariant& v) { v.defaults.timingCI = {}; }, "-223747"},
                          {kChassis, [](tVariant& v) { v.defaults.channelCI = {}; }, "-223747"},
                          {kModule, [](tVariant& v) { v.defaults.deviceCI = {}; }, "-223747"},
                          {kModule, [](tVariant& v) { v.defaults.eventCounting = {}; }, "-223747"},
                          {kModule, [](tVariant& v) { v.product.counters = &shortLists; }, "-200077 43=property 6343, 83=\"\""}};
  for (const tCase& one : kCases) {
    // Declared before the task and so destroyed after it: the records stay registered for as long
    // as the task may use them.
    tVariant variant(one.product);
    one.change(variant);
    variant.add();
    tCounterTask task(u"Dev1Bank1/ctr1");
    // The pointer difference prints the index of the case that failed.
    EXPECT_THAT(refusal(task), StartsWith(one.error)) << &one - kCases;
  }

  const tConfiguredDevice family = world.hardware.addDevice(u"Dev2", 0x7941);
  EXPECT_THAT(tCounterTask(u"Dev2/_ctrStatus").takeError(), StartsWith("-50256"));
  // Each expert is opened on a device that isn't its own: the module's on a bank of another
  // family, the chassis's on a module. The exchange empties the world's status, so that the second
  // pass starts without the error of the first.
  for (const auto& [name, device] : {std::pair(kModuleExpert, family.banks[0]), std::pair(kChassisExpert, world.modules[0])}) {
    world.openExpert<nKVVIQ200::iDeviceExpert>(name, device);
    EXPECT_EQ(std::exchange(world.status, tStatus2()), -50256);
  }
}

// Lets the first request fail, then the second, and so on, until a start and stop get by with
// fewer than n requests. The failure may strike in either call, so it is the error in the task
// that is checked. After each one, unreserve must leave no route.
TEST_F(counterTasks, tellOfEveryFailedRequest) {
  tCounterTask task(u"Dev1Bank1/ctr0", kFrequency);
  task.setClock(1000);
  for (u32 n = 1;; ++n) {
    world.hardware.failNthRequest(n, -50405);
    task.start();
    task.stop();
    if (!world.hardware.hasNthRequestCome()) break;
    EXPECT_THAT(task.takeError(), StartsWith("-50405")) << n;
    task.unreserve();
    EXPECT_THAT(listCounterRoutes(), IsEmpty()) << n;
  }
  // The last pass ended without a failure, but the order to fail is still in force and must be
  // withdrawn before the runtime step is made to fail instead.
  world.hardware.failNthRequest(0, 0);
  EXPECT_EQ(task.takeError(), "0");
  failRuntimeStep(kStepReserve, -50103);
  EXPECT_EQ(task.start(), -50103);
}

TEST_F(counterTasks, surviveLackOfMemory) {
  // Word 3 and 4 are the status sample of the first module. Bit 12 of the high word is bit 44 and
  // vouches for ctr0, as bit 51 does for ctr1. The 7 is the count of the second module.
  sendWords(world, {200000, 100, 0, 1u << 12, 7});
  std::optional<tCounterTask> task;
  const auto build = [&] {
    // emplace destroys the task of the run before, if there is one, before it builds the next.
    tCounterTask& own = task.emplace(u"Dev1Bank1/ctr0", kFrequency);
    own.set(kCounterReadingMode, kReadWithStatus);
    own.add(u"Dev1Bank2/ctr0");
    own.setTiming(kArmStartSource, u"/Dev1Bank2/PFI7");
    own.setClock(1000);
  };
  // Hands the error to the sweep and leaves the task with an empty status, so that the reading
  // that follows isn't held up by it.
  const auto start = [&](tStatus2& status) {
    task->start();
    status = std::exchange(task->status, tStatus2());
  };
  // Joins the readings and the routes in one text, so that a difference in either of them shows.
  const auto observe = [&] { return testing::PrintToString(task->read(2)) + testing::PrintToString(listCounterRoutes()); };
  const auto buildAnew = [&](tStatus2& status) {
    build();
    status = std::exchange(task->status, tStatus2());
  };
  // The first sweep lets memory run out while the task is built, the second while a finished task
  // starts.
  EXPECT_EQ(sweepAllocations({.work = buildAnew, .observe = observe, .cleanUp = [&] { task.reset(); }, .stride = 53}), "");
  EXPECT_EQ(sweepAllocations({.prepare = build, .work = start, .observe = observe, .cleanUp = [&] { task.reset(); }, .stride = 97}), "");
}

// Bank6 is the second slot of the second segment, as the first segment has four slots. The
// subsystem counts segments from zero and so has 1. The chassis must be registered before the
// world is made from its number, hence the order of the first two lines.
TEST(counterSegments, filterTheArmStartAndTheClock) {
  const tTwoSegmentChassis twoSegments;
  tTestWorld world(tTwoSegmentChassis::kProduct, {kModule, kModule, kModule, kModule, kModule, kModule});
  tCounterTask task(u"Dev1Bank6/ctr0");
  ASSERT_RUNS(task, commit);
  EXPECT_EQ(subsystemOf(task).segment, 1u);
  EXPECT_THAT(listArmStartRoutes(), Contains("/Dev1/Software > /Dev1/Segment2/Slot2/Timer"));
  EXPECT_EQ(task.getTiming(kArmStartTerminal), u"/Dev1/Segment2/Slot2/Oversample");

  task.unreserve();
  task.setTiming(kArmStartSource, u"/Dev1Bank6/PFI7");
  task.setTiming(kArmStartFilter.enable, 1);
  task.setTiming(kArmStartFilter.minimumPulseWidth, 1e-8);
  // The module filters in steps of 8 ticks of its 100 MHz timebase, 80 ns each. The limits are 1
  // step, 8e-08 s, and 65535 steps, 0.0052428 s; 10 ns lies below.
  EXPECT_THAT(refusal(task), StartsWith("-200077 43=property 8750, 36=1e-08, 115=0.0052428, 116=8e-08"));
  // 2.02e-6 / 8e-8 = 25.25, which becomes 25 steps, and 25 * 80 ns = 2e-6 s is what the property
  // then reports.
  task.setTiming(kArmStartFilter.minimumPulseWidth, 2.02e-6);
  EXPECT_DOUBLE_EQ(task.getTiming(kArmStartFilter.minimumPulseWidth), 2e-6);
  EXPECT_EQ(countersOf(task).armStartFilter, 1);
  EXPECT_EQ(countersOf(task).armStartFilterCount, 25u);
  task.setTiming(kArmStartFilter.timebaseSource, u"20MHzTimebase");
  EXPECT_THAT(refusal(task), StartsWith("-200452 166=property 8751"));
  // The timebase source stays set but is refused only while the filter is on. Switched off, the
  // record has 2 in place of 1 and a count of 0.
  task.setTiming(kArmStartFilter.enable, 0);
  ASSERT_RUNS(task, verify);
  EXPECT_EQ(countersOf(task).armStartFilter, 2);
  EXPECT_EQ(countersOf(task).armStartFilterCount, 0u);

  // Now the source is a terminal of the chassis. The filter's 20MHzTimebase from above still
  // applies, and what a module's line couldn't have is accepted here.
  task.setTiming(kArmStartSource, u"PFI1");
  task.setTiming(kArmStartFilter.enable, 1);
  task.setClock(1000);
  task.setTiming(kSampleClockSource, u"PFI0");
  task.setTiming(kSampleClockFilter.enable, 1);
  task.setTiming(kSampleClockFilter.minimumPulseWidth, 1e-6);
  ASSERT_RUNS(task, commit);
  // Asks for the routes themselves, as the group that a route passes through is what shows that
  // the arm start is filtered on the chassis.
  const tVector<nKVDUZ220::tRoute> routes = getConnections();
  const auto filtered = std::ranges::find(routes, u"/Dev1/PFI1", &nKVDUZ220::tRoute::source);
  ASSERT_NE(filtered, routes.end());
  EXPECT_EQ(filtered->passthroughTerminalGroupName, "Segment2FilterableInternalTrigger");
  ASSERT_TRUE(task.findSettings<tBRXDeferredFilterRouteSettings>());
  EXPECT_THAT(task.findSettings<tBRXDeferredFilterRouteSettings>()->terminals, ElementsAre(u"/Dev1/Segment2/?/SampleClock"));
  task.unreserve();
  task.setTiming(kSampleClockFilter.enable, 0);
  ASSERT_RUNS(task, commit);
  EXPECT_FALSE(task.findSettings<tBRXDeferredFilterRouteSettings>());

  task.unreserve();
  task.setTiming(kSampleClockTimestampEnable, 1);
  task.setTiming(kStartTriggerTimestampEnable, 1);
  task.setTiming(kArmStartTimestampEnable, 1);
  ASSERT_RUNS(task, commit);
  // The numbers follow neither the order of the calls above nor that of the events: the arm start
  // gets Timestamp0, the sample clock 1 and the start trigger 2.
  EXPECT_THAT(listCounterRoutes("Timestamp"),
              ElementsAre("/Dev1/Segment2/Slot2/Oversample > /Dev1/Timestamp0", "/Dev1/Segment2/te0/SampleClock > /Dev1/Timestamp1",
                          "/Dev1/Segment2/te0/StartTrigger > /Dev1/Timestamp2"));
}

// The filter's step is 8 ticks of the module that has the source. At 1 MHz that is 8 us, and 10 us
// / 8 us = 1.25 becomes 1 step or 8 us. At 100 MHz it is 80 ns, and 10 us are exactly 125 steps.
// Moving the source must therefore bring the width back to 10 us.
TEST(counterSegments, filterTheArmStartOnTheTimebaseOfItsModule) {
  const tTwoSegmentChassis twoSegments;
  constexpr u32 kSlowModule = 0x7F13;
  tProductVariant slow(tTestProducts::getModule(), tTestProducts::get(kModule).defaults, kSlowModule);
  tCounterRecord counters = *slow.product.counters;
  counters.timebaseRate = 1e6;
  slow.product.counters = &counters;
  const tAddedProduct added(slow.product, slow.defaults);
  tTestWorld world(tTwoSegmentChassis::kProduct, {kSlowModule, kModule});
  tCounterTask task(u"Dev1Bank1/ctr0, Dev1Bank2/ctr0");
  task.setTiming(kArmStartFilter.enable, 1);
  task.setTiming(kArmStartFilter.minimumPulseWidth, 10e-6);
  task.setTiming(kArmStartSource, u"/Dev1Bank1/PFI7");
  ASSERT_RUNS(task, verify);
  EXPECT_DOUBLE_EQ(task.getTiming(kArmStartFilter.minimumPulseWidth), 8e-6);
  EXPECT_EQ(countersOf(task, 0).armStartFilterCount, 1u);
  task.setTiming(kArmStartSource, u"/Dev1Bank2/PFI7");
  EXPECT_DOUBLE_EQ(task.getTiming(kArmStartFilter.minimumPulseWidth), 10e-6);
  EXPECT_EQ(countersOf(task, 1).armStartFilterCount, 125u);
}

TEST(counterSegments, armAModuleFromTheOtherSegment) {
  const tTwoSegmentChassis twoSegments;
  tTestWorld world(tTwoSegmentChassis::kProduct, {kModule, kModule, kModule, kModule, kModule, kModule});
  tCounterTask task(u"Dev1Bank6/ctr0, Dev1Bank1/ctr0");
  task.setTiming(kArmStartSource, u"/Dev1Bank6/PFI7");
  ASSERT_RUNS(task, commit);
  // The task names Dev1Bank6 first, yet the subsystem goes to the segment of Dev1Bank1. The arm
  // start has to cross over to it from the second segment.
  EXPECT_EQ(subsystemOf(task).segment, 0u);
  EXPECT_EQ(subsystemOf(task).control.spansSegments, 1u);
  EXPECT_THAT(listArmStartRoutes(), Contains("/Dev1/Segment2/Slot2/Oversample > /Dev1/Segment1/Slot1/Oversample"));
}

// One task goes through all the changes in turn, and after each its trace must equal that of a new
// task with this change alone. Anything that survives from an earlier change shows up as a
// difference.
TEST(counterSegments, comeOutLikeNewTasksAfterEveryChange) {
  const tTwoSegmentChassis twoSegments;
  tTestWorld world(tTwoSegmentChassis::kProduct, {kModule, kModule, kModule, kModule, kModule, kModule});
  // Static, like filterArmStart, because the changes are plain function pointers and can't
  // capture.
  static constexpr tJZTimeAbsolute kSomeTime{0, kSecondsFrom1904To1970 + 1000};
  static constexpr auto filterArmStart = [](tCounterTask& task, const char16_t* source) {
    task.setTiming(kArmStartSource, source);
    task.setTiming(kArmStartFilter.enable, 1);
    task.setTiming(kArmStartFilter.minimumPulseWidth, 2e-6);
  };
  using tChange = void (*)(tCounterTask&);
  const tChange kChanges[] = {[](tCounterTask&) {},
                              [](tCounterTask& task) { task.setTiming(kSampleRate, 500.0); },
                              [](tCounterTask& task) { filterArmStart(task, u"/Dev1Bank6/PFI7"); },
                              [](tCounterTask& task) { filterArmStart(task, u"PFI1"); },
                              [](tCounterTask& task) {
                                task.setTiming(kArmStartType, kTime);
                                task.setTiming(kArmStartTimescale, kDeviceTimescale);
                                task.setTiming(kArmStartTime, kSomeTime);
                              },
                              [](tCounterTask& task) {
                                task.setClock(2000);
                                task.setTiming(kRequestedTimingEngine, 1);
                                task.setTiming(kSampleClockSource, u"PFI0");
                              },
                              [](tCounterTask& task) {
                                task.setClock(100);
                                task.setTiming(kStartTriggerType, kTime);
                                task.setTiming(kStartTriggerTimescale, kDeviceTimescale);
                                task.setTiming(kStartTriggerTime, kSomeTime);
                              }};
  // Resets the properties that switch a feature on or choose its source. Widths and times set by a
  // change may stay, since they have no effect once their feature is off. A new change that
  // switches on anything else needs its property added here.
  const auto undo = [&](tCounterTask& task) {
    using nKVVIQ200::iTimingExpert;
    tObject* offered = getDeviceExpert(*task.task.get(), world.chassis)->queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), task.status);
    const auto reset = [&](auto... keys) {
      (needAttribute(*objectCast<iTimingExpert>(offered), keys, task.status)->resetToDefault(task.status), ...);
    };
    reset(kSampleTimingType, kSampleRate, kSampleClockSource, kRequestedTimingEngine, kStartTriggerType, kArmStartType, kArmStartSource,
          kArmStartFilter.enable);
    // The resets went to the expert directly, so the task must be told that it is no longer
    // verified.
    nKVQYAI100::setAttributeStateNotVerified(task.task.get(), task.status);
  };
  const auto trace = [](tCounterTask& task) {
    task.run(&nKVTOQ100::iTask::reserve);  // asks its questions in the order in which the settings first came
    // Created after the reserve, so that it records just the requests from start to unreserve. The
    // routes are listed in between, while the task still holds them.
    const tRecorder recorder;
    task.start();
    std::vector<std::string> lines = listCounterRoutes();
    for (std::string& route : lines)  // a task keeps every time trigger that it has had, so their numbers differ
      if (route.starts_with("/Dev1/TimeTrigger")) route.erase(route.find(" > ") - 1, 1);
    // Sorted after the numbers are gone, since they could affect the order. The requests are added
    // later and unsorted, because their order does matter.
    std::ranges::sort(lines);
    task.stop();
    task.unreserve();
    EXPECT_EQ(task.takeError(), "0");
    lines.push_back(recorder.listRequests().c_str());
    for (const std::size_t module : {0, 1}) {
      const tCICounterList& list = countersOf(task, module);
      const tCICounterRecord& r = list.counters[0];
      lines.push_back(testing::PrintToString(std::vector<i64>{list.armStartSelect, list.isArmStartRising, list.armStartFilter,
                                                              list.armStartFilterCount, r.divisor, r.measurementTime, r.timeout}));
    }
    const tTimingControllerRecord& timing = subsystemOf(task).timing;
    lines.push_back(testing::PrintToString(std::vector<i64>{subsystemOf(task).transferKind, timing.sampleClockDivisor, timing.sampleDelay}));
    return lines;
  };

  constexpr char16_t kChannels[] = u"Dev1Bank6/ctr0, Dev1Bank5/ctr1";
  std::vector<std::vector<std::string>> expected;
  for (const tChange change : kChanges) {
    tCounterTask fresh(kChannels, kFrequency);
    change(fresh);
    expected.push_back(trace(fresh));
  }
  tCounterTask changing(kChannels, kFrequency);
  // For each pair the task goes from `before` to `after`. The step to the next pair adds ways
  // back: the indices run 0, 1, 0, 2, 0, 3 and so on. That makes 21 pairs and 42 traces for the
  // seven changes.
  for (std::size_t before = 0; before < std::size(kChanges); ++before)
    for (std::size_t after = before + 1; after < std::size(kChanges); ++after)
      for (const std::size_t now : {before, after}) {
        undo(changing);
        kChanges[now](changing);
        ASSERT_EQ(trace(changing), expected[now]) << now << " of " << before << ", " << after;
      }
}
