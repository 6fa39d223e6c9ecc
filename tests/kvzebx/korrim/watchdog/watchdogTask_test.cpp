/*
 * Runs watchdog tasks through the task API on simulated hardware and checks what happens on
 * expiry, which requests go out and which errors come back. tWatchdogUser holds the task, its
 * status and a recorder; the fixtures add a world of one chassis and its modules. Reserving a
 * watchdog sends 475, runs short-lived hidden tasks that give the expiration states of outputs and
 * lines, and ends with 476. Tests read the hidden tasks' calls with takeHiddenCalls and the
 * requests with takeRequests; both empty what they read, so each check covers just the steps since
 * the last one.
 */
#include <gmock/gmock.h>
#include "describeStatus.h"
#include "kvqyai/genericAttributes.h"
#include "kvqyai/hostTest.h"
#include "kvqyai/watchdog.h"
#include "lackOfMemory.h"
#include "tBRXChassisWatchdogTimerDeviceExpert.h"
#include "tError.h"
#include "tHiddenTask.h"
#include "tLineTask.h"
#include "tTestWorld.h"

// Watchdog tasks as a user has them, from the task API to the kernel side.
namespace nHostTest {
namespace {
using namespace nKVQYAI100;
using namespace nKVOVR100;
using testing::ElementsAre, testing::EndsWith, testing::IsEmpty, testing::StartsWith;
constexpr char kWatchdog[] = "nKVOVR100::tBRXChassisWatchdogSupervisor", kPersistence[] = "nKVOVR100::tBrindleMessagePersistenceSupervisor";

struct tWatchdogUser {
  // Replaces the task held before, which is destroyed then. The calls logged so far are dropped,
  // so the next one logged must be the watchdog's own, as takeHiddenCalls expects.
  void create(const char16_t* device = u"Dev1") {
    tTask* created = nullptr;
    MAPICreateWatchdogTask(created, u"", device, u"", status);
    task = tHandle<&destroyHiddenTask>(created);
    takeTaskCalls();
  }
  template <class K>
  void set(const char16_t* channels, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    // A create that fails can leave task null with a fatal status; the test on status keeps such a
    // task from being used.
    if (!status.isFatal()) setTaskChannelAttribute<tValueOf<K>>(task.get(), {channels}, key, value, status);
  }
  void setOutput(const char16_t* channels, i32 type, f64 value) {
    set(channels, kWatchdogOutputType, type);
    set(channels, kWatchdogOutputValue, value);
  }
  void setTimeout(f64 seconds) { setTaskDeviceAttribute<f64>(task.get(), {}, kWatchdogTimeout, seconds, status); }
  // Hands out the error and resets status, so one refusal doesn't hide what the next step does.
  std::string takeResult() { return describe(std::exchange(status, {})); }
  std::string verify() { return task->verify(status), takeResult(); }
  std::string reserve() { return task->reserve(status), takeResult(); }
  template <class T>
  const T* find(std::size_t index = 0) {
    return getTaskObject(*task).findSettings<T>(index);
  }
  static std::string takeHiddenCalls() {  // each task on a line; the watchdog task is the first of all
    std::string text, own, last;
    for (const tNString& call : takeTaskCalls()) {
      const std::string_view number = call.view().substr(0, call.find(' ')), what = call.view().substr(number.size() + 1);
      // Each call is a task number, a space and the text. The first number is taken as the
      // watchdog's, and its calls are left out; calls of the same hidden task in a row are joined
      // with commas.
      if (own.empty()) own = number;
      if (number == own) continue;
      text += std::string(text.empty() ? "" : number == last ? ", " : "\n") + std::string(what);
      last = number;
    }
    return text;
  }
  std::vector<u32> listInteractions() const {  // what tasks have told the watchdog manager of themselves
    std::vector<u32> values;
    for (const tRecordedSettings& one : recorder.getSettings())
      if (auto* manager = dynamic_cast<const nKVYUDK100::tBRXChassisWatchdogManagerSettings*>(one.settings.get()))
        values.push_back(manager->primData.interaction);
    return values;
  }
  // Clears the recorder as well, so a test that wants listInteractions or recorded settings too
  // asks for those first.
  std::vector<u32> takeRequests() {  // to the watchdog, and those that keep messages for it
    std::vector<u32> codes;
    for (const tRecordedRequest& request : recorder.getRequests())
      if (request.supervisorClassName == kWatchdog || request.supervisorClassName == kPersistence) codes.push_back(request.code);
    recorder.clear();
    return codes;
  }

  // Members are destroyed in reverse order, so the task goes while the recorder and status still
  // exist.
  tStatus2 status;
  tRecorder recorder;
  tHandle<&destroyHiddenTask> task;
};

// A base and not a member, so that it can stand before tWatchdogUser: the world is there before
// the task and outlives it.
template <u32 kChassis, u32... kModules>
struct tWorldOf {
  tTestWorld world{kChassis, {kModules...}};
};
// The plain channels include _ctr4 to _ctr7 and a bare _ctr, which exist as names but which the
// watchdog has no code for.
struct aWatchdog : testing::Test, tWorldOf<0x7941, 0x7940>, tWatchdogUser {
  aWatchdog() {
    addPlainChannels(u"Dev1", u"_ctr0:7, _ctr");
    create();
  }
  ~aWatchdog() override { EXPECT_EQ(takeResult(), "0"); }
};
// The modules become Dev1Bank1 to Dev1Bank3 in this order. Just the first gets plain channels; the
// second, the delta-sigma one, has a watchdog of its own.
struct watchedModules : testing::Test,
                        tWorldOf<tTestProducts::kChassis, tTestProducts::kModule, tTestProducts::kDeltaSigmaModule, 0x7944>,
                        tWatchdogUser {
  watchedModules() {
    addPlainChannels(u"Dev1Bank1", u"ao0:3, port0/line0:3");
    create();
  }
  ~watchedModules() override { EXPECT_EQ(takeResult(), "0"); }
  // One case of each sort. ao2 has a value but no type and line2 is not to change, so neither gets
  // a hidden task. line1 is set twice in different case: it counts as one line, and the later
  // state, low, wins.
  void setAllKinds() {
    setOutput(u"Dev1Bank1/ao0", kCurrent, 0.004);
    setOutput(u"Dev1Bank1/ao1", kVoltage, 2.5);
    set(u"Dev1Bank1/ao2", kWatchdogOutputValue, 1.0);
    set(u"Dev1Bank1/port0/line0", kWatchdogLineState, kTristate);
    set(u"dev1bank1/PORT0/line1", kWatchdogLineState, kHigh);
    set(u"Dev1Bank1/port0/line1", kWatchdogLineState, kLow);
    set(u"Dev1Bank1/port0/line2", kWatchdogLineState, kNoChange);
  }
  // The types go to all four channels first, as this module needs a voltage for each; then ao0 and
  // ao1 get values of their own.
  void setDeltaSigma() {
    setOutput(u"Dev1Bank2/ao0:3", kVoltage, 0.0);
    set(u"Dev1Bank2/ao0", kWatchdogOutputValue, 1.0);
    set(u"Dev1Bank2/ao1", kWatchdogOutputValue, -1.0);
  }
};
}

TEST_F(aWatchdog, runsWithItsTimeoutAndCounterStates) {
  setTimeout(1.0);
  set(u"Dev1/_ctr3", kWatchdogCounterState, kLow);
  EXPECT_EQ(verify(), "0");
  // A counter just needs its hidden task verified, not reserved or run, since the state itself
  // goes into the watchdog's settings.
  EXPECT_EQ(takeHiddenCalls(),
            "create, channel Dev1/_ctr3 10119 10132, set 4472 1, set 4470 0.5, set 665 0, set 4464 10214, set 6357 10373, verify, destroy");
  EXPECT_EQ(find<nKVYIF100::tConnectionReestablishingSettings>()->runtimeData.device, world.chassis);
  EXPECT_FALSE(find<tBRXCartridgeRemovalSettings>());

  // Start goes through reserve by itself, hence 475 and 476 ahead of 1 and 2 in the requests.
  task->start(status);
  const auto* settings = recorder.findSettings<tBRXChassisWatchdogSettings>(kWatchdog);
  ASSERT_TRUE(settings);
  // A tick is 1 / 40 MHz, or 25 ns, so 1 s is 40,000,000 ticks.
  EXPECT_EQ(settings->timeout, 40'000'000u);
  // One state for each of _ctr0 to _ctr3: 0 is low, 1 is high and 2 is no change, which is also
  // what an unset counter gets.
  EXPECT_THAT(settings->counterStates, ElementsAre(2, 2, 2, 0));
  EXPECT_EQ(settings->identifier, tGeneralIdentifier(world.chassis, "brxChassisWatchdogTimer", 0, status));
  EXPECT_THAT(takeRequests(), ElementsAre(475, 476, 1, 2));
  task->stop(status);
  EXPECT_THAT(takeRequests(), ElementsAre(3, 4));
  EXPECT_EQ(takeHiddenCalls(), "");

  set(u"Dev1/_ctr0:1", kWatchdogCounterState, kHigh);
  verify();
  // _ctr3 is still low from the first set: new states are added to those set before.
  EXPECT_THAT(find<tBRXChassisWatchdogSettings>()->counterStates, ElementsAre(1, 1, 2, 0));
  set(u"Dev1/_ctr0", kWatchdogCounterState, kNoChange);
  EXPECT_EQ(verify(), "0");
  EXPECT_THAT(find<tBRXChassisWatchdogSettings>()->counterStates, ElementsAre(2, 1, 2, 0));
}

// Without plain channels the real experts judge the names, so _ctr4 is refused as an unknown
// channel, -200170, and not with the -50150 of the fixture above.
TEST(watchedCounter, isCheckedByTheExpertsOfTheTimingEngine) {
  const tTestWorld world(0x7941, {0x7940});
  tWatchdogUser user;
  user.create();
  user.set(u"Dev1/_ctr3", kWatchdogCounterState, kLow);
  EXPECT_EQ(user.reserve(), "0");
  EXPECT_THAT(user.takeHiddenCalls(), testing::AllOf(StartsWith("create, channel Dev1/_ctr3 10119 10132"), EndsWith("verify, destroy")));
  EXPECT_THAT(user.find<tBRXChassisWatchdogSettings>()->counterStates, ElementsAre(2, 2, 2, 0));
  user.task->unreserve(user.status);
  user.set(u"Dev1/_ctr4", kWatchdogCounterState, kLow);
  EXPECT_THAT(user.verify(), StartsWith("-200170"));
}

TEST_F(aWatchdog, countsItsTimeoutInWholeTicks) {
  // -1 turns the timeout off and is sent as 0 ticks. Other values are cut to whole ticks: 4.9e-8 s
  // is 1.96 ticks and becomes 1. The longest is 4294967295 ticks, all 32 bits set.
  for (const auto& [seconds, ticks] : {std::pair(-1.0, 0u), {1 / 40e6, 1}, {4.9e-8, 1}, {4294967295 / 40e6, kAllOnes}}) {
    setTimeout(seconds);
    EXPECT_EQ(verify(), "0");
    EXPECT_EQ(find<tBRXChassisWatchdogSettings>()->timeout, ticks) << seconds;
  }
  // Out of range on each side: 108 s is above 107.374182375 s, 2e-8 s is less than one tick, and
  // of the negative values -1 alone has a meaning. Setting them works; verify is what refuses
  // them.
  for (const f64 seconds : {108.0, 0.0, 2e-8, -2.0}) {
    setTimeout(seconds);
    tStatus2 expected;
    tError(-200668).property(8617).value(seconds, 36).value(107.374182375, 115).value(2.5e-8, 116).raise(expected);
    EXPECT_EQ(verify(), describe(expected)) << seconds;
  }
  // Not a number is refused by the set itself, with no verify needed.
  setTimeout(std::numeric_limits<f64>::quiet_NaN());
  EXPECT_THAT(takeResult(), StartsWith("-200077"));
}

TEST_F(aWatchdog, takesActionsAndTellsItsStateWhileReserved) {
  auto* actions = objectCast<nKVVIQ200::iWatchdogExpert>(task->queryInterface(nKVVUX100::classOf<nKVVIQ200::iWatchdogExpert>(), status));
  ASSERT_TRUE(actions);
  u32 hasExpired = 7;
  // Neither an action nor the question of expiry works before the task is reserved; each has an
  // error of its own.
  actions->watchdogControl470(status);
  EXPECT_EQ(takeResult(), "-200475");
  getTaskDeviceAttribute(task.get(), {}, kWatchdogExpired, hasExpired, status);
  EXPECT_EQ(takeResult(), "-200973");

  task->start(status);
  takeRequests();
  actions->watchdogControl470(status);
  actions->watchdogControl471(status);
  for (const u32 answer : {1, 0}) {
    world.hardware.setReply(kWatchdog, 472, answer);
    getTaskDeviceAttribute(task.get(), {}, kWatchdogExpired, hasExpired, status);
    EXPECT_EQ(hasExpired, answer);
  }
  // Two reads of the attribute make two requests 472, so the state is asked of the device each
  // time and not kept.
  EXPECT_THAT(takeRequests(), ElementsAre(470, 471, 472, 472));
}

// Action 470 feeds: it restarts the count but doesn't undo an expiry. Action 471 clears an expiry
// and starts the count afresh, but does nothing while there is none.
TEST_F(aWatchdog, expiresUnlessItIsFed) {
  auto* actions = objectCast<nKVVIQ200::iWatchdogExpert>(task->queryInterface(nKVVUX100::classOf<nKVVIQ200::iWatchdogExpert>(), status));
  const auto expiresAfter = [&](f64 seconds) {
    world.hardware.passTime(seconds);
    // 7 is no valid answer, so it would show that the attribute wasn't written.
    u32 hasExpired = 7;
    getTaskDeviceAttribute(task.get(), {}, kWatchdogExpired, hasExpired, status);
    return hasExpired;
  };
  setTimeout(0.5);
  task->reserve(status);
  EXPECT_EQ(expiresAfter(1), 0u);  // not started
  task->start(status);
  // Asking for the state doesn't feed: nine steps of 0.05 s with a question after each still add
  // up, and the tenth expires.
  for (int i = 0; i < 9; ++i) EXPECT_EQ(expiresAfter(0.05), 0u) << i;
  EXPECT_EQ(expiresAfter(0.05), 1u);  // though the sum is a little less than 0.5
  actions->watchdogControl471(status);
  // 0.375 and 0.125 are exact in binary, so together they make exactly the timeout of 0.5 s.
  EXPECT_EQ(expiresAfter(0.375), 0u);
  actions->watchdogControl471(status);  // nothing to clear, and it doesn't feed
  EXPECT_EQ(expiresAfter(0.125), 1u);
  actions->watchdogControl471(status);
  EXPECT_EQ(expiresAfter(0.375), 0u);
  actions->watchdogControl470(status);
  EXPECT_EQ(expiresAfter(0.375), 0u);
  EXPECT_EQ(expiresAfter(0.125), 1u);
  actions->watchdogControl470(status);
  // Already expired, so feeding comes too late and the state stays 1 without more time passing.
  EXPECT_EQ(expiresAfter(0), 1u);
  actions->watchdogControl471(status);
  EXPECT_EQ(expiresAfter(0.375), 0u);
  task->stop(status);
  task->unreserve(status);
  // The timeout is changed after unreserve; with -1 even 1e9 s bring no expiry.
  setTimeout(-1);
  task->start(status);
  EXPECT_EQ(expiresAfter(1e9), 0u);
}

TEST_F(aWatchdog, refusesCountersThatItHasNoCodeFor) {
  for (const auto& [name, state, result] : {std::tuple(u"Dev1/_ctr4", kLow, "-50150"),
                                            {u"Dev1/_ctr", kLow, "-50150"},
                                            {u"Dev1/_ctr0", kTristate, "-50150"},
                                            {u"Dev1/nothing1", kLow, "-200170"}}) {
    // A new task each round, so the bad counter of the round before isn't verified again.
    create();
    set(name, kWatchdogCounterState, state);
    EXPECT_THAT(verify(), StartsWith(result));
    // The watchdog alone is left: a hidden task is destroyed also when its verify fails.
    EXPECT_EQ(getTaskCount(), 1u);
  }
}

TEST_F(aWatchdog, isOnlyOfAChassis) {
  create(u"Dev1Bank1");
  EXPECT_THAT(takeResult(), StartsWith("-223747"));
  // The task of the fixture is gone too, since create replaces it even when it gets no new one.
  EXPECT_EQ(getTaskCount(), 0u);
}

// Outputs share one hidden task with voltages ahead of currents, so ao1 comes before ao0 and the
// write is 2.5 0.004. Tristate lines and driven lines get a task each; the tristate one has
// nothing to write. A line keeps the spelling of its first set.
TEST_F(watchedModules, learnTheirStatesFromHiddenTasks) {
  setAllKinds();
  EXPECT_EQ(reserve(), "0");
  EXPECT_EQ(takeHiddenCalls(),
            "create, channel Dev1Bank1/ao1 10322 10102, set 4486 10, set 4487 -10, channel Dev1Bank1/ao0 10134 10102, set 4486 10, set 4487 -10, "
            "set 8608 1, set 12385 0, verify, reserve, commit, write 2.5 0.004, uncommit, unreserve, destroy\n"
            "create, channel Dev1Bank1/port0/line0 10421 10153, set 6387 1, set 12385 0, verify, reserve, commit, uncommit, unreserve, destroy\n"
            "create, channel dev1bank1/PORT0/line1 10421 10153, set 12385 0, verify, reserve, commit, write 0, uncommit, unreserve, destroy");
  EXPECT_THAT(takeRequests(), ElementsAre(475, 476));
  EXPECT_EQ(getTaskCount(), 1u);
  ASSERT_TRUE(find<tBRXCartridgeRemovalSettings>());
  EXPECT_EQ(find<tBRXCartridgeRemovalSettings>()->identifier, tGeneralIdentifier(world.modules[0], "Removal", 0, status));
  // There is one removal record for the module, however many of its channels are watched.
  EXPECT_FALSE(find<tBRXCartridgeRemovalSettings>(1));

  task->unreserve(status);
  set(u"Dev1Bank1/port0/line0", kWatchdogLineState, kHigh);
  verify();
  // line0 has moved from the tristate list to the driven lines: all ones is high, 0 is low.
  EXPECT_THAT(find<tBRXChassisWatchdogTaskCreationSettings>()->lineStates, ElementsAre(kAllOnes, 0));
  EXPECT_THAT(find<tBRXChassisWatchdogTaskCreationSettings>()->tristateLines, IsEmpty());
  EXPECT_FALSE(find<tBRXCartridgeRemovalSettings>(1));
}

TEST(watchedOutput, isWrittenByItsOwnExpertsWhileTheChassisKeepsTheMessages) {
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
  tWatchdogUser user;
  user.create();
  user.setOutput(u"Dev1Bank1/ao0", kVoltage, 2.5);
  user.setTimeout(0.5);
  // The failure holds for one request, so the second reserve below goes through.
  world.hardware.failRequest(kPersistence, 473, -50400);
  EXPECT_EQ(user.reserve(), "-50400");
  EXPECT_THAT(world.hardware.takeWrittenCodes(), IsEmpty());

  user.recorder.clear();
  EXPECT_EQ(user.reserve(), "0");
  EXPECT_THAT(world.hardware.takeWrittenCodes(), IsEmpty());
  EXPECT_THAT(user.listInteractions(), testing::AllOf(testing::Not(IsEmpty()), testing::Each(0u)));
  // The messages are kept, 473 and 474, inside the bracket of 475 and 476.
  EXPECT_THAT(user.takeRequests(), ElementsAre(475, 473, 474, 476));
  user.task->start(user.status);
  world.hardware.passTime(0.5);
  // Written on expiry and not before. 2.5 V of a 10 V range is 2.5 / 10 * 32768 = 8192.
  EXPECT_THAT(world.hardware.takeWrittenCodes(), ElementsAre(8192));
}

TEST(watchedLines, areWrittenByTheirOwnExpertsWhileTheChassisKeepsTheMessages) {
  tLineWorld world({tLineWorld::kParallel});
  tWatchdogUser idle;  // another watchdog of the device, which must not get them
  idle.create();
  EXPECT_EQ(idle.reserve(), "0");
  idle.task->unreserve(idle.status);
  tWatchdogUser user;
  user.create();
  user.set(u"Dev1Bank1/port0/line0", kWatchdogLineState, kTristate);
  user.set(u"Dev1Bank1/port0/line1", kWatchdogLineState, kLow);
  user.set(u"Dev1Bank1/port0/line2", kWatchdogLineState, kHigh);
  user.setTimeout(0.5);
  // Bit n is line n, so line1 starts high. That shows the change on expiry, when line1 goes low
  // and line2 high.
  world.lines(2) = 0b0010;
  EXPECT_EQ(user.reserve(), "0");
  EXPECT_THAT(user.listInteractions(), testing::AllOf(testing::Not(IsEmpty()), testing::Each(0u)));
  // The pair 473 and 474 comes twice, once for the hidden task of the tristate line and once for
  // that of the driven lines.
  EXPECT_THAT(user.takeRequests(), ElementsAre(475, 473, 474, 473, 474, 476));
  user.task->start(user.status);
  EXPECT_EQ(world.lines(2), 0b0010u);
  world.hardware.passTime(0.5);
  EXPECT_EQ(world.lines(2), 0b0100u);
}

TEST_F(watchedModules, endTheBracketWhateverFails) {
  setAllKinds();
  // 476 is sent even if 475 fails, but the hidden tasks run just when 475 succeeded.
  for (const u32 code : {475, 476}) {
    world.hardware.failRequest(kWatchdog, code, -50400);
    EXPECT_EQ(reserve(), "-50400");
    EXPECT_THAT(takeRequests(), ElementsAre(475, 476));
    EXPECT_EQ(takeHiddenCalls().empty(), code == 475);
  }
  setOutput(u"Dev1Bank1/ao9", kVoltage, 1.0);
  // Two errors at once: the earlier one, of the bad channel, is reported and not that of the
  // closing request.
  world.hardware.failRequest(kWatchdog, 476, -50400);
  EXPECT_EQ(reserve(), "-200170 0=Dev1Bank1/ao9");
  EXPECT_THAT(takeRequests(), ElementsAre(475, 476));
  EXPECT_EQ(getTaskCount(), 1u);
  set(u"Dev1Bank1/ao9", kWatchdogOutputType, kNoChange);
  EXPECT_EQ(reserve(), "0");
}

TEST_F(watchedModules, keepNothingOfARefusedRequest) {
  set(u"Dev1Bank3/ao0", kWatchdogOutputValue, 1.0);
  EXPECT_EQ(takeResult(), "-200662 0=Dev1Bank3");
  set(u"Dev9/ao0", kWatchdogOutputValue, 1.0);
  EXPECT_EQ(takeResult(), "-200662 0=Dev9");
  for (const char16_t* name : {u"Dev1Bank2/ao8", u"Dev1Bank2/ao00", u"Dev1Bank2/x/ao0", u"Dev1Bank2/ao"}) {
    set(name, kWatchdogOutputValue, 1.0);
    EXPECT_THAT(takeResult(), StartsWith("-200648 108=Dev1Bank2/"));
  }
  set(u"Dev1Bank1/ao0", kOutputMaximum, 1.0);
  EXPECT_THAT(takeResult(), StartsWith("-200452"));
  setTaskChannelAttribute<i32>(task.get(), {}, kWatchdogLineState, kLow, status);
  EXPECT_EQ(takeResult(), "-200099");
  task->start(status);
  // A refused set that left a record behind would use more IDs than these.
  EXPECT_EQ(getTaskObject(*task).getUsedIDCount(), 3u);
  task->stop(status);

  set(u"Dev1Bank1/port0/line0", kWatchdogLineState, kLow);
  set(u"Dev1Bank1/port0/line0", kWatchdogOutputType, kVoltage);
  EXPECT_THAT(takeResult(), StartsWith("-200452"));
}

TEST_F(watchedModules, mustBeOfTheWatchdogsChassis) {
  world.hardware.addChassis(u"Dev2", tTestProducts::kChassis, {tTestProducts::kModule});
  setOutput(u"Dev2Bank1/ao0", kVoltage, 1.0);
  // The set takes a module of another chassis; the comparison with the watchdog's own chassis
  // comes in verify.
  EXPECT_THAT(verify(), testing::AllOf(StartsWith("-200648 1="), EndsWith("108=Dev2Bank1/ao0")));
  create();
  set(u"Dev2/port0/line0", kWatchdogLineState, kLow);
  EXPECT_THAT(verify(), StartsWith("-200648"));
}

TEST_F(watchedModules, stayThoseOfARenamedChassis) {
  setOutput(u"Dev1Bank1/ao0", kVoltage, 1.0);
  EXPECT_EQ(verify(), "0");
  // Renames the chassis behind the task's back. A check against the old name would now refuse the
  // module that the first verify took.
  const_cast<tCIWString&>(nKVZODCF100::tObjectTable::getInstance().find(world.chassis)->name) = u"Turbine";
  setTimeout(2.0);
  EXPECT_EQ(verify(), "0");
}

TEST_F(watchedModules, withAWatchdogOfTheirOwnGetCodes) {
  const auto data = makeCalibrationData({{0, 1192, 1}, {0, 1192, -2}, {0, 1192, 3}, {0, 1192, 4}}, 4, 3);
  world.setEEPROM(world.modules[1], makeEEPROMImage(tTestProducts::kDeltaSigmaModule, data, data));
  setDeltaSigma();
  EXPECT_EQ(reserve(), "0");
  EXPECT_EQ(takeHiddenCalls(), "");
  const auto* settings = recorder.findSettings<tBRXCartridgeAO_DSAWatchdogSettings>("nKVOVR100::tTestOutputWatchdogSupervisor");
  ASSERT_TRUE(settings);
  // -1 V is the code of 1 V negated, in 32-bit two's complement: 4294967296 - 838926 = 4294128370.
  // The channels at 0 V get 0.
  EXPECT_THAT(settings->expirationCodes, ElementsAre(838926, 4294128370u, 0, 0));
  // The third number of each channel's calibration data, in channel order.
  EXPECT_THAT(settings->calibrationWords, ElementsAre(1, -2, 3, 4));
  EXPECT_EQ(settings->identifier, tGeneralIdentifier(world.modules[1], "AOWatchdog", 0, status));
  EXPECT_EQ(settings->managerPool, tGeneralIdentifier(world.chassis, "brxChassisWatchdogManagerPool", 0, status));
  const auto* misc = find<tBRXCartridgeMiscSettings>();
  const auto* processor = find<tBRXCartridgeProcessorSettings>();
  EXPECT_THAT(
      (std::array{settings->module.miscID, settings->module.processorID, settings->module.busID, settings->batchID}),
      ElementsAre(misc->getRuntimePrimitiveID(status), processor->getRuntimePrimitiveID(status),
                  find<tBRXCartridgeSPISettings>()->getRuntimePrimitiveID(status), find<tBrindleBatchSettings>()->getRuntimePrimitiveID(status)));
  EXPECT_EQ(std::tuple(misc->mode, misc->resolution, processor->isWatchdogManaged, processor->program.empty()), std::tuple(3, 24u, 1u, false));

  task->unreserve(status);
  const std::size_t count = getTaskObject(*task).getTaskSettings().size();
  set(u"Dev1Bank2/ao0:3", kWatchdogOutputType, kNoChange);
  EXPECT_EQ(verify(), "200079");
  // Five is the number of the module's watchdog settings and the four settings that they refer to
  // by ID.
  EXPECT_EQ(getTaskObject(*task).getTaskSettings().size(), count - 5);
  set(u"Dev1Bank2/ao0:3", kWatchdogOutputType, kVoltage);
  EXPECT_EQ(reserve(), "0");
  EXPECT_EQ(getTaskObject(*task).getTaskSettings().size(), count);
}

TEST_F(watchedModules, withAWatchdogOfTheirOwnNeedAVoltageForEachChannel) {
  setOutput(u"Dev1Bank2/ao0:2", kVoltage, 10.0);
  // Three of four channels have a type, and all are needed; further down, a mix of types and then
  // four currents are refused with codes of their own.
  EXPECT_EQ(verify(), "-209813 1=Dev1Bank2");
  set(u"Dev1Bank2/ao1", kWatchdogOutputType, kCurrent);
  EXPECT_EQ(verify(), "-209817 1=Dev1Bank2");
  set(u"Dev1Bank2/ao0:3", kWatchdogOutputType, kCurrent);
  EXPECT_EQ(verify(), "-200432 166=4360, 36=10134, 19=10322");
  set(u"Dev1Bank2/ao0:3", kWatchdogOutputType, kVoltage);
  // ao3 has a type now but never got a value, and that is enough. The others sit at 10 V, so the
  // limit itself is allowed.
  EXPECT_EQ(verify(), "0");
  set(u"Dev1Bank2/ao3", kWatchdogOutputValue, -10.5);
  EXPECT_EQ(verify(), "-200561 195=-10.5, 37=-10, 38=10");
  set(u"Dev1Bank2/ao3", kWatchdogOutputValue, std::numeric_limits<f64>::quiet_NaN());
  EXPECT_THAT(verify(), StartsWith("-200561"));
}

TEST_F(watchedModules, getNoTaskFromSettingsThatDoNotHoldTogether) {
  task->reserve(status);
  tBRXChassisWatchdogTaskCreationSettings good = *find<tBRXChassisWatchdogTaskCreationSettings>();
  good.lines = {u"Dev1Bank1/port0/line0"};
  good.lineStates = {0};
  auto withoutState = good;
  withoutState.lineStates.clear();
  // Two ways to be unusable: sound settings in a supervisor that was never connected, and a
  // connected one whose line has no state. Both must fail before a hidden task is created.
  for (const auto& [settings, isConnected] : {std::pair(&good, false), {&withoutState, true}}) {
    const std::unique_ptr<nKVWAJ100::iPrimitiveSupervisor> supervisor(
        nKVVUX100::newInstanceAs<nKVWAJ100::iPrimitiveSupervisor>("nKVOVR100::tBRXChassisWatchdogTaskCreationSupervisor", status));
    supervisor->initialize(*settings, nullptr, status);
    if (isConnected) supervisor->connect(*getTaskObject(*task).getRuntime(status), status);
    takeTaskCalls();
    supervisor->reserve(status);
    EXPECT_EQ(takeResult(), "-50150");
    EXPECT_THAT(takeTaskCalls(), IsEmpty());
  }
}

TEST_F(watchedModules, tellOfLackOfMemory) {
  addPlainChannels(u"Dev1", u"_ctr1");
  // Closes the fixture's task so that work makes its own, and creation is part of the sweep too.
  task.close(status);
  const auto work = [&](tStatus2& result) {
    if (!task) create();
    set(u"Dev1/_ctr1", kWatchdogCounterState, kHigh);
    setAllKinds();
    setDeltaSigma();
    // task may be null after a create that ran out of memory, so it is touched only while status
    // is good.
    if (!status.isFatal()) task->reserve(status);
    result = std::exchange(status, {});
  };
  const auto observe = [&] {
    // Follows the pointers from find without a check, so it needs a task that has got its settings
    // from reserve.
    const auto& lists = *find<tBRXChassisWatchdogTaskCreationSettings>();
    return testing::PrintToString(std::tuple(lists.voltages, lists.currents, lists.lineStates, lists.tristateLines.size(),
                                             find<tBRXChassisWatchdogSettings>()->counterStates, getTaskObject(*task).getUsedIDCount(),
                                             find<tBRXCartridgeAO_DSAWatchdogSettings>()->expirationCodes));
  };
  EXPECT_EQ(sweepAllocations({.work = work, .observe = observe, .cleanUp = [&] { task.close(status), recorder.clear(); }, .stride = 13}), "");
}
}
