/*
 * Runs whole tasks over several chassis against simulated hardware, a manual clock and a simulated
 * time service. The fixture adds the devices, builds a task over their first channels, and reads
 * back which strategy was chosen, which attributes each device got and which requests went to the
 * driver. Fixtures derived from it play short scripts of user settings, compare a changed task
 * with a new one, and compare the starts of devices with different rates. A task has to be gone
 * before its hardware, and the record of service calls or requests is emptied before the part that
 * a test looks at.
 */
#include <thread>
#include "analogInputSettings.h"
#include "kvvux/typedStreams.h"
#include "lackOfMemory.h"
#include "synchronizationSettings.h"
#include "tAcquisition.h"
#include "tLineTask.h"
#include "tTestDevices.h"
#include "times.h"

namespace nHostTest {
namespace {
using nKVTOQ100::iTask;
using testing::Each, testing::ElementsAre, testing::HasSubstr;
constexpr u32 kOVP4410 = 0x7945, kOVP4420 = 0x7941, kOVP4450 = 0x7943, kOVP4420Bank = 0x7940;
constexpr i32 kUsageNotSupported = -200077;  // a bridge's bank knows no plain voltage
constexpr f64 kRate = 5e4;
// The chassis counts 40 million ticks a second since 1970. The clock stands at 3800000000 s since
// 1904, which is 1717155200 s since 1970, so three seconds later it is 1717155203 * 40000000
// ticks.
constexpr u64 kTicksInThreeSeconds = 68686208120000000;  // of the chassis, from where the clock stands

// A user's task over "ai0" of the first banks of "Dev1", "Dev2" and so on.
struct synchronizedTasks : testing::Test {
  // The task goes first, since it holds objects of the service while it lives; what is still
  // counted afterwards was leaked.
  ~synchronizedTasks() override {
    task.reset();
    EXPECT_EQ(getSyncServiceObjectCount(), 0u);
  }
  // Names go on from the devices already there, so a second call adds "Dev2" to "Dev1". A test
  // that needs other devices puts them into the list itself and passes none. Calls made while the
  // task was built are dropped at the end, so a test sees just those of its own steps.
  void open(std::initializer_list<u32> products, f64 rate = 1000.0) {  // rate 0: the timing stays as it is
    for (const u32 product : products) devices.push_back(hardware.addDevice(formatWide("Dev%zu", devices.size() + 1), product));
    tStatus2 status;
    hardware.open(status);
    ASSERT_EQ(status, 0);
    startAnew(rate);
    takeSyncServiceCalls();
  }
  void startAnew(f64 rate) { startAnew(rate, devices.size()); }
  // Builds a new task in place of the old one, which is destroyed before. A channel that refuses
  // plain voltage is added once more as a strain gage, after the error is cleared, because the
  // task would otherwise carry it along.
  void startAnew(f64 rate, std::size_t count) {
    task.emplace();
    for (std::size_t i = 0; i < count; ++i) {
      task->add(channelOf(i));
      if (task->status == kUsageNotSupported) task->status.clear(), task->add(channelOf(i), kStrainGage);
    }
    if (rate > 0.0) task->setFinite(rate, 100);
  }
  static tCIWString channelOf(std::size_t device) { return formatWide("Dev%zuBank1/ai0", device + 1); }
  nKVQYAI100::tTask& host() { return *task->task.get(); }

  // A device without the attribute is left out, not filled in, so an index into the result is the
  // index of the device just when all devices have the attribute.
  template <class K>
  auto all(tAttributeKey<K> key) {  // of each device that has it, as the latest verify left it; texts as they print
    std::vector<std::conditional_t<std::is_same_v<K, tCIWString>, std::string, tValueOf<K>>> values;
    for (std::size_t i = 0; i < devices.size(); ++i) {
      tVector<iAttribute*> found;
      tStatus2 lacking;
      nKVQYAI100::getTimingAttributePtrList(&host(), {channelOf(i)}, key, found, lacking);
      const auto* attribute = found.empty() ? nullptr : objectCast<tAttribute<tValueOf<K>>>(found.front());
      if (!attribute) continue;
      if constexpr (std::is_same_v<K, tCIWString>)
        values.emplace_back(toNarrow(attribute->getCoercedValue()).view());
      else
        values.push_back(attribute->getCoercedValue());
    }
    return values;
  }
  // With no channels named the whole task is asked. An attribute that the task keeps for itself
  // counts once, one that belongs to the devices counts once for each of them.
  std::size_t countAttributes(u32 id) {
    tVector<iAttribute*> found;
    nKVQYAI100::getTimingAttributePtrList(&host(), {}, id, found, task->status);
    return found.size();
  }
  // sizeof counts the terminating zero, so with one colon it gives 11, the length of the namespace
  // with both colons. Without a strategy the name is empty.
  std::string getStrategyName() {
    const auto* strategy = getSyncStrategy(host());
    i32 status = 0;
    return strategy ? std::string(strategy->getClass(status).getName().substr(sizeof "nKVOVX100:").view()) : "";
  }
  i32 wait(i32 event, f64 timeout, tJZTimeAbsolute& time) {
    tStatus2 status;
    using nKVVIQ200::iWaitForValidTimestamp;
    if (auto* waiter = objectCast<iWaitForValidTimestamp>(host().queryInterface(nKVVUX100::classOf<iWaitForValidTimestamp>(), status), status))
      waiter->waitForValidTimestamp(event, timeout, time, status);
    return status;
  }
  // Requests with the right code but another size are skipped, so T must be exactly the type that
  // the request carries: u64 for the times in ticks, u32 for the timeouts. The bytes are copied
  // because the buffer need not be aligned for T.
  template <class T>
  std::vector<T> listRequestValues(u32 code) {  // while no monitor runs
    std::vector<T> values;
    for (const tRecordedRequest& request : recorder.getRequests())
      if (request.code == code && request.request.size() == sizeof(T)) std::memcpy(&values.emplace_back(), request.request.data(), sizeof(T));
    return values;
  }
  // The comma ends the number, so that code 3 isn't found in a longer code that begins with 3. One
  // is added to the text so that the last request can match too.
  std::size_t countSubsystemRequests(u32 code) {
    const std::string requests = std::string(recorder.listRequests().view()) + ",", wanted = "AISubsystemSupervisor " + std::to_string(code) + ",";
    std::size_t count = 0;
    for (std::size_t at = requests.find(wanted); at != std::string::npos; at = requests.find(wanted, at + 1)) ++count;
    return count;
  }

  template <class K>
  void setOn(std::size_t device, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    nKVQYAI100::setTaskTimingAttribute<tValueOf<K>>(&host(), {channelOf(device)}, key, value, task->status);
  }
  // No channels means the whole task. The attributes are reset directly, so the task has to be
  // told that it is no longer verified, or the next verify could rely on the old result.
  template <class K>
  void reset(tAttributeKey<K> key, const tVector<tCIWString>& channels = {}) {
    tVector<iAttribute*> found;
    nKVQYAI100::getTimingAttributePtrList(&host(), channels, key, found, task->status);
    for (iAttribute* attribute : found) nKVVIQ200::castToAttribute<tValueOf<K>>(attribute, task->status)->resetToDefaultAndCommit(task->status);
    nKVQYAI100::setAttributeStateNotVerified(&host(), task->status);
  }
  iTimingExpert* timingOf(std::size_t device) {
    return objectCast<iTimingExpert>(
        getDeviceExpert(host(), devices[device].device)->queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), task->status));
  }
  void saveAndLoad() { saveAndLoad(devices.size()); }
  // Each stream holds pairs of an attribute ID and a value, and just what the user has set. The
  // new task gets the rate kRate before the streams are read in, and they are read from the last
  // device to the first, so nothing may depend on their order. Reading ends at the first status
  // other than 0.
  void saveAndLoad(std::size_t count) {  // what the user has set for the devices, into a new task; a host may begin with any device
    std::vector<nKVVUX100::tTypedStream> saved(count);
    for (std::size_t i = 0; i < count; ++i) timingOf(i)->exportTimingAttributes(saved[i], task->status);
    startAnew(kRate, count);
    for (std::size_t i = count; i-- > 0;)
      while (!saved[i].isAtEnd() && task->status == 0)
        timingOf(i)->queryTimingAttributePtr(saved[i].readU32(task->status), task->status)->importUserDesiredValue(saved[i], task->status);
  }

  // All that decides when the devices take their samples: what they get, and what the task tells.
  std::string describe() {
    // Two tasks are equal for these tests when their texts are. The result of the verify is kept
    // before takeError(), which clears the status. After a failure just the error and the
    // strategy's name are compared, since the settings would be those of an unfinished verify.
    std::ostringstream text;
    task->verify();
    const bool isVerified = !task->status.isFatal();
    text << task->takeError() << " by " << getStrategyName();
    if (!isVerified) return text.str();
    const auto tell = [&](const auto& name, const auto& value) { text << "\n" << name << " " << testing::PrintToString(value); };
    // Asks for the settings by index until there are none, so a missing or an extra engine also
    // changes the text.
    for (std::size_t i = 0; const auto* device = task->findSettings<nKVOVR100::tKorrimAISubsystemSettings>(i); ++i)
      tell("engine", std::tuple(device->subsystem.timing.sampleClockDivisor, device->subsystem.timing.sampleDelay, device->subsystem.timing.isClocked,
                                device->subsystem.timing.pretriggerSamples));
    for (std::size_t i = 0; const auto* module = task->findSettings<nKVOVR100::tInputTimingControllerSettings>(i); ++i)
      tell("module", std::tuple(module->timing.timerDivisor, module->timing.oversampling, module->timing.startDelay));
    for (std::size_t i = 0; const auto* pulse = task->findSettings<nKVOVR100::tBRXChassisSyncPulseGeneratorSettings>(i); ++i)
      tell("pulse", std::tuple(pulse->isEnabled, pulse->delay));
    const auto tellAll = [&](auto... keys) { (tell(keys.id, all(keys)), ...); };
    tellAll(kSampleRate, kSampleTimebaseRate, kSampleTimebaseSource, kSampleClockSource, kFilterDelay, kExtraSyncDelay, kStartDelay, kStartDelayUnits,
            kStartTriggerType, kStartTriggerSource, kStartTriggerTimescale, kStartTriggerTime, kReferenceTriggerType, kSyncPulseType,
            kSyncPulseSource, kSyncPulseTimescale, kSyncPulseTime, kSyncPulseDelay, kSyncRole, kStartTriggerTimestampEnable,
            kStartTriggerTimestampTimescale, kSampleClockTimestampEnable, kSampleClockTimestampTimescale, kReferenceTriggerTimestampEnable,
            kStartTriggerExports, kReferenceTriggerExports, kSampleClockExports, kSampleTimebaseExports, kSyncPulseExports);
    return text.str();
  }

  const tLentObjects lent;
  tManualClock clock;
  tSimulatedHardware hardware;
  tRecorder recorder;
  std::vector<tConfiguredDevice> devices;
  std::optional<tAcquisition> task;
};

TEST_F(synchronizedTasks, startAtOneTime) {
  open({kOVP4420, kOVP4420});
  // Fills all bytes of a sample with 1 for "Dev1" and 2 for "Dev2", so a raw sample of the second
  // is twice that of the first. The last pair that is read, samples 198 and 199, must show this
  // ratio, which proves the order of the channels and that both devices deliver.
  for (const u8 i : {0, 1}) hardware.getChassis(devices[i].device).makeSample = [i](u64, u8* sample, u32 size) { std::memset(sample, i + 1, size); };
  ASSERT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRXTimeSyncStrategy");
  std::string addresses;
  std::vector<std::string> functions;
  for (const tSyncServiceCall& call : takeSyncServiceCalls()) {
    functions.emplace_back(call.function.view());
    // Collects the last digit of each address, and so tells which device a call was about.
    // Creating the domain and the correlator is done for the first device alone, while loading and
    // adding happen for both: 1, 1, 1 and 1, then 2 and 2, then 1 for the correlator. Calls that
    // just carry the domain's URI add nothing.
    if (const std::size_t at = call.arguments.back().find("10.0.0."); at != tNString::npos) addresses += call.arguments.back()[at + 7];
  }
  EXPECT_THAT(functions, ElementsAre("getCurrentTimescale", "syncDomain_create", "loadResources", "syncDomain_addSyncableDevice", "loadResources",
                                     "syncDomain_addSyncableDevice", "syncDomain_start", "timestampCorrelator_create", "syncDomain_isCoherent"));
  EXPECT_EQ(addresses, "1111221");
  EXPECT_THAT(all(kStartTriggerType), ElementsAre(kTime, kTime));
  EXPECT_THAT(all(kStartTriggerTimescale), Each(kDeviceTimescale));
  EXPECT_THAT(all(kSyncDomainURI), Each(testing::AllOf(all(kSyncDomainURI)[0], testing::Ne(""))));
  // Both devices share one coordinator, so their start needs a single time, as the one request
  // below shows.
  EXPECT_THAT(all(kStartTriggerCoordinatorID), Each(testing::AllOf(all(kStartTriggerCoordinatorID)[0], testing::Ne(kAllOnes))));

  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  // The start is chosen at the commit, three seconds ahead of the clock, to leave the devices time
  // to get ready.
  EXPECT_THAT(listRequestValues<u64>(1300), ElementsAre(kTicksInThreeSeconds));
  ASSERT_EQ(task->start(), 0);
  tJZTimeAbsolute first;
  EXPECT_EQ(wait(kSampleClockEvent, 10.0, first), 0);
  EXPECT_EQ(first, (tJZTimeAbsolute{0, 3800000003}));
  const std::vector<f64> samples = task->read(100, 2);
  ASSERT_EQ(samples.size(), 200u);
  EXPECT_GT(samples[0], 0.0);
  EXPECT_NEAR(samples[199] / samples[198], 2.0, 0.01);

  ASSERT_EQ(task->stop(), 0);
  clock.advance(10000);
  EXPECT_EQ(task->start() | task->stop(), 0);
  // The second start can't use the old time. The clock has moved by 10 s, which are 400000000
  // ticks, and the new time lies just as far behind the first.
  EXPECT_THAT(listRequestValues<u64>(1300), ElementsAre(kTicksInThreeSeconds, kTicksInThreeSeconds + 400000000));
}

TEST_F(synchronizedTasks, letDeltaSigmaFiltersSettleBeforeTheStart) {
  open({kOVP4410, kOVP4410}, 5e4);
  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRX_DSATimeSyncStrategy");
  EXPECT_THAT(all(kSampleTimebaseSource), ElementsAre("/Dev1/12.8MHzTimebase", "/Dev2/12.8MHzTimebase"));
  EXPECT_DOUBLE_EQ(task->getTiming(kFilterDelay), 0.0026771421875);
  // The start comes 107486 ticks after the sync pulse. That is the filter delay of 2677142.1875 ns
  // and another 10000 ns, divided by 25 ns and rounded up: 107485.6875 becomes 107486. The request
  // for the start comes before that for the pulse.
  EXPECT_THAT(listRequestValues<u64>(1300), ElementsAre(68686208120107486, kTicksInThreeSeconds));
  EXPECT_THAT(listConnections(), testing::AllOf(HasSubstr("/Dev2/TimeTrigger0 >"), HasSubstr("/Dev2/TimeTrigger1 >")));
  task->setTiming(kSyncPulseDelay, 1.0);  // the task's own attributes are locked like the others
  EXPECT_EQ(std::exchange(task->status, {}), -200557);

  task->run(&iTask::unreserve);
  recorder.clear();
  task->setTiming(kStartTriggerType, kTime);
  task->setTiming(kStartTriggerTime, {0, 3800000100});
  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  // A time from the user is settled by the verify, so the commit has none to choose and sends no
  // such request.
  EXPECT_THAT(listRequestValues<u64>(1300), ElementsAre());
  // Here the pulse is counted back from the start: it comes 2687142 ns earlier, on both devices.
  EXPECT_THAT(all(kSyncPulseTime), ElementsAre(fromNanoseconds(3800000100000000000 - 2687142, kSince1904), all(kSyncPulseTime)[0]));
}

TEST_F(synchronizedTasks, startAtTheTimeChosenAtTheCommitWhileItIsAhead) {
  open({kOVP4410, kOVP4410}, 5e4);
  constexpr u64 kLead = 107486, kTicksPerMillisecond = 40000;  // the lead: from the sync pulse, which comes 3 s after the choice, to the start
  u64 chosen = kTicksInThreeSeconds;
  // A pause of 1499 ms leaves 1501 ms of the three seconds, and the times of the commit are kept.
  // With 2999 ms just 1 ms is left, with 3001 ms the time has passed, and in both cases the start
  // chooses anew, so the two requests appear a second time.
  for (const u32 pause : {1499, 2999, 3001, 60000}) {  // ms from the commit to the start
    recorder.clear();
    ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
    clock.advance(pause);
    ASSERT_EQ(task->start() | task->stop(), 0) << task->takeError();
    const u64 later = chosen + pause * kTicksPerMillisecond;
    std::vector<u64> expected{chosen + kLead, chosen};
    if (pause > 1500) expected.insert(expected.end(), {later + kLead, later});  // or the devices would have little time to get ready
    EXPECT_EQ(listRequestValues<u64>(1300), expected) << pause;
    task->run(&iTask::unreserve);
    // The next commit happens at the moment of this start, so it chooses the same time.
    chosen = later;
  }

  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  recorder.clear();
  // The clock goes back by 3600 s, and the committed time now lies more than an hour ahead. The
  // start mustn't wait for that, so it chooses again, three seconds after the new present.
  const tManualClock setBack({0, 3799996400});
  ASSERT_EQ(task->start() | task->stop(), 0) << task->takeError();
  const u64 anHourEarlier = kTicksInThreeSeconds - 3600000 * kTicksPerMillisecond;
  EXPECT_THAT(listRequestValues<u64>(1300), ElementsAre(anHourEarlier + kLead, anHourEarlier));
}

TEST_F(synchronizedTasks, refuseAStartWhoseTimeHasPassedSinceTheVerify) {
  // Each pass adds a device, so the first runs with "Dev1" alone and the second with both.
  for (int deviceCount = 1; deviceCount <= 2; ++deviceCount) {
    open({kOVP4410});
    task->setTiming(kStartTriggerType, kTime);
    for (const i32 timescale : {kHostTimescale, kDeviceTimescale}) {
      // Ten seconds ahead: the commit and nine more seconds leave one second, and the start is
      // accepted at exactly the user's time. After one more second the time has come, and a start
      // is refused, since a time given by the user isn't moved the way a chosen one is.
      const tJZTimeAbsolute start{0, tGUFSysInfo::getTime().seconds + 10};
      tJZTimeAbsolute first;
      task->setTiming(kStartTriggerTimescale, timescale);
      task->setTiming(kStartTriggerTime, start);
      ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
      clock.advance(9000);
      ASSERT_EQ(task->start(), 0) << task->takeError();
      EXPECT_EQ(wait(kSampleClockEvent, 10.0, first), 0);
      EXPECT_EQ(first, start);
      ASSERT_EQ(task->stop(), 0);
      clock.advance(1000);
      EXPECT_EQ(task->start(), -209840) << timescale;
      task->status.clear();
      task->run(&iTask::unreserve);
    }
  }
}

TEST_F(synchronizedTasks, runOtherConvertersAtTheRateOfTheDeltaSigmaMaster) {
  open({kOVP4410, kOVP4420}, 0.0);
  task->setTiming(kSampleTimingType, kSampleClock);
  nKVQYAI100::setTaskTimingAttribute<f64>(&host(), {channelOf(0)}, kSampleRate, 5e4, task->status);
  // Read before the verify, so that it can show that the strategy leaves the delay of the first
  // device alone.
  const f64 ownDelay = all(kStartDelay)[0];
  ASSERT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRXMixedTimeSyncStrategy");
  EXPECT_THAT(all(kSampleRate), ElementsAre(5e4, 5e4));
  // The second device got no rate and takes that of the first. It starts half a sample period
  // later, which is 10 microseconds at 50 kHz.
  EXPECT_THAT(all(kStartDelay), ElementsAre(ownDelay, 0.5));
  EXPECT_EQ(all(kStartDelayUnits)[1], kSamplePeriods);

  // On the master's clock the half period has no place.
  task->setTiming(kStartTriggerType, kDigitalEdge);
  task->setTiming(kStartTriggerSource, u"/Dev1/PFI0");
  ASSERT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRX_AIMixedSyncStrategy");
  EXPECT_NE(all(kStartDelayUnits)[1], kSamplePeriods);
}

TEST_F(synchronizedTasks, goOverToSignalsForADigitalTrigger) {
  open({kOVP4410, kOVP4410}, 5e4);
  // This verify puts a strategy for start by time in place. The trigger set afterwards forces
  // another choice, and nothing the first strategy has set may remain.
  task->verify();
  task->setTiming(kStartTriggerType, kDigitalEdge);
  task->setTiming(kStartTriggerSource, u"/Dev1/PFI0");
  ASSERT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRX_AI_DSASyncStrategy");
  // The first device is the master. The second takes its timebase, its sync pulse and its start
  // trigger from there and has none of its own.
  EXPECT_THAT(all(kSyncRole), ElementsAre(kClockMaster, kClockSlave));
  EXPECT_EQ(all(kSyncPulseSource)[1], "/Dev1/SyncPulse?");
  EXPECT_THAT(all(kStartTriggerSource), ElementsAre("/Dev1/PFI0", "/Dev1/?/StartTrigger"));
  EXPECT_THAT(all(kSyncPulseType), Each(testing::Ne(kTime)));
  EXPECT_EQ(all(kSampleTimebaseSource)[1], "/Dev1/12.8MHzTimebase");
  // A domain and a correlator. The strategy that was replaced has given its own two back, or there
  // would be four.
  EXPECT_EQ(getSyncServiceObjectCount(), 2u);
  EXPECT_EQ(task->start() | task->stop(), 0) << task->takeError();
}

// The user's terminal is on the slave, but the trigger still goes through the master: "Dev1"
// watches PFI0 of "Dev2" and passes its own start trigger back. The falling edge holds for the
// user's signal alone, so the slave listens for a rising one.
TEST_F(synchronizedTasks, relayTheUsersEdgeFromASlave) {
  open({kOVP4410, kOVP4410}, 5e4);
  task->setTiming(kStartTriggerType, kDigitalEdge);
  task->setTiming(kStartTriggerSource, u"/Dev2/PFI0");
  task->setTiming(kStartTriggerEdge, kFalling);
  ASSERT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_EQ(all(kSampleTimebaseSource)[1], "/Dev1/12.8MHzTimebase");
  EXPECT_THAT(all(kStartTriggerSource), ElementsAre("/Dev2/PFI0", "/Dev1/?/StartTrigger"));
  EXPECT_THAT(all(kStartTriggerEdge), ElementsAre(kFalling, kRising));
  EXPECT_EQ(task->start() | task->stop(), 0) << task->takeError();
}

TEST_F(synchronizedTasks, haveAttributesOfTheirOwn) {
  open({kOVP4410, kOVP4410, kOVP4410}, 5e4);
  task->setTiming(kSyncPulseDelay, 5e-3);
  // The second verify starts from what the first has written to the devices. A delay that a
  // strategy took for the user's and added to would grow here.
  for (int verify = 0; verify < 2; ++verify) {
    nKVQYAI100::setAttributeStateNotVerified(&host(), task->status);
    ASSERT_EQ(task->verify(), 0) << task->takeError();
    EXPECT_THAT(all(kSyncPulseDelay), ElementsAre(5e-3, 5e-3, 5e-3));
  }
  // The start trigger and the sync pulse delay belong to the task as a whole, the clock source to
  // each of the three devices.
  EXPECT_EQ(countAttributes(kStartTriggerType), 1u);
  EXPECT_EQ(countAttributes(kSampleClockSource), 3u);
  EXPECT_EQ(countAttributes(kSyncPulseDelay), 1u);
}

TEST_F(synchronizedTasks, takeOneMoreDeviceAfterAVerify) {
  open({kOVP4410, kOVP4410, kOVP4410}, 0.0);
  // Begins with an empty task. It first runs with one device, then with two and three, so the
  // strategy has to be chosen again after the task has already run. Domain and correlator are made
  // for the task, so the count stays at 2 with every device.
  task.emplace();
  for (std::size_t i = 0; i < devices.size(); ++i) {
    task->add(channelOf(i));
    task->setFinite(5e4, 100);
    EXPECT_EQ(task->start() | task->stop(), 0) << i << ": " << task->takeError();
    EXPECT_EQ(getSyncServiceObjectCount(), 2u);
  }
  EXPECT_THAT(all(kStartTriggerType), ElementsAre(kTime, kTime, kTime));
}

TEST_F(synchronizedTasks, giveSignalsToAChassisThatKeepsNoTime) {
  constexpr u32 kTimeless = 0x7F17, kBank = 0x7944;
  // A copy of a product without its time sync, under an ID of its own. It is known to the system
  // just as long as the object below lives, which is shorter than the fixture. That is why task
  // and hardware are closed before the test ends.
  tProductVariant timeless(kOVP4410, kTimeless);
  timeless.chassis.timeSync = nullptr;
  const tAddedProduct added{timeless.product, timeless.defaults};
  devices = {hardware.addDevice(u"Dev1", kOVP4410), hardware.addDevice(u"Dev2", kOVP4410), hardware.addChassis(u"Dev3", kTimeless, {kBank})};
  open({}, 5e4);
  EXPECT_EQ(task->start() | task->stop(), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRX_DSAHybridTimeSyncStrategy");
  // The two chassis that keep time start by time, each on its own timebase. The third gets a
  // digital edge and runs on the timebase of "Dev1".
  EXPECT_THAT(all(kStartTriggerType), ElementsAre(kTime, kTime, kDigitalEdge));
  EXPECT_THAT(all(kSampleTimebaseSource), ElementsAre("/Dev1/12.8MHzTimebase", "/Dev2/12.8MHzTimebase", "/Dev1/12.8MHzTimebase"));
  task.reset();
  tStatus2 status;
  hardware.close(status);  // while its product is known
}

TEST_F(synchronizedTasks, stayUsableAfterARefusal) {
  open({kOVP4420, kOVP4420}, 0.0);
  // Takes the error out of the task along with the code, so that the next step begins with a clear
  // status.
  const auto refusal = [&] { return task->verify(), std::exchange(task->status, {}).getCode(); };
  EXPECT_EQ(refusal(), -200262);
  task->setFinite(1000.0, 100);
  // All devices must move their data the same way: set for one alone it is refused, set for the
  // whole task it passes.
  task->set(kInputTransferMechanism, kNetworkDMA, {channelOf(0)});
  EXPECT_EQ(refusal(), -201117);
  task->set(kInputTransferMechanism, kNetworkDMA);

  // One request fails in the middle of the commit. The task must then have gone back, with its
  // attributes open to changes again, and the next start must succeed without further help.
  hardware.failRequest("nKVOVR100::tKernelModeTimeTriggerCoordinatorSupervisor", 1300, -200324);
  EXPECT_EQ(task->run(&iTask::commit), -200324);
  task->status.clear();
  EXPECT_FALSE(getTaskObject(host()).areAttributesLocked(task->status));
  EXPECT_EQ(task->start() | task->stop(), 0) << task->takeError();

  task->setTiming(kStartTriggerType, kDigitalEdge);  // these banks have no sync cables
  task->setTiming(kStartTriggerSource, u"/Dev1/PFI0");
  EXPECT_EQ(refusal(), -201483);
  // Names the synchronization source of the class and connects the bank of "Dev1" to that of
  // "Dev2". The refusal above came from the lack of this, and the same trigger now finds a
  // strategy.
  setStoredValue(getDeviceClass(kOVP4420Bank), nKVZODCF100::kClassSynchronizationSource, i64{1});
  setStoredValue(devices[0].banks[0], nKVZODCF100::kSyncConnections, tVector<tWString>{u"None", u"Dev2Bank1/port0", u"None"});
  EXPECT_EQ(task->start() | task->stop(), 0) << task->takeError();
  EXPECT_EQ(getStrategyName(), "tBRX_AISyncStrategy");

  // No strategy takes a pause trigger. After it is taken back the task verifies as before.
  task->setTiming(kPauseTriggerType, kDigitalLevel);
  EXPECT_EQ(refusal(), -50256);
  task->setTiming(kPauseTriggerType, kNone);
  EXPECT_EQ(refusal(), 0);
}

// The first verify is refused at 1000 Hz for the second device, after delays may already have been
// worked out for it. If one of them stayed in the attributes, the second verify would find it and
// fail too.
TEST_F(synchronizedTasks, forgetTheDelayThatASlowerDeviceNeeded) {
  open({kOVP4410, kOVP4410}, 5e4);
  const auto verifyAt = [&](f64 rate) {
    nKVQYAI100::setTaskTimingAttribute<f64>(&host(), {channelOf(1)}, kSampleRate, rate, task->status);
    task->verify();
    return std::exchange(task->status, {}).getCode();
  };
  EXPECT_EQ(verifyAt(1000.0), -200077);
  EXPECT_EQ(verifyAt(5e4), 0);
}

TEST_F(synchronizedTasks, letTheUserAskForTheTransferThatTheOthersHave) {
  // The user names the mechanism that the device has anyway. This must not count as a difference
  // between the devices, unlike the case of one device with another mechanism.
  open({kOVP4420, kOVP4420});
  const i32 chosen = task->get(kInputTransferMechanism);
  task->set(kInputTransferMechanism, chosen, {channelOf(0)});
  EXPECT_EQ(task->verify(), 0) << task->takeError();
}

TEST_F(synchronizedTasks, areRefusedWhenNoStrategyTakesThem) {
  open({kOVP4420, kOVP4420}, 0.0);
  // Counters of two chassis, for which none of the strategies accepts the task. Besides the error,
  // no half-chosen strategy may stay in the task.
  tAcquisition pulses;
  for (const char16_t* counter : {u"Dev1/_ctr0", u"Dev2/_ctr0"})
    pulses.task.addChannels(counter, kCounterOutput, kPulseOutputFrequency, pulses.status);
  ASSERT_EQ(pulses.status, 0) << pulses.takeError();
  EXPECT_EQ(pulses.verify(), -50256);
  EXPECT_FALSE(getSyncStrategy(*pulses.task.get()));
}

TEST(taskOfLinesOnTwoChassis, isRefusedSinceNobodyServesItsStrategies) {
  tLineWorld world({tLineWorld::kParallel});
  world.hardware.addChassis(u"Dev2", tTestProducts::kChassis, {tLineWorld::kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0/line0", u"Dev2Bank1/port0/line0"});
  for (const u64 samples : {100, 200}) {  // it stays open to changes
    task.useClock(samples);
    ASSERT_EQ(task.result(), "0");
    EXPECT_EQ(task.start(), "-50256");
    EXPECT_FALSE(getSyncStrategy(*task.task));
    EXPECT_EQ(getSyncServiceObjectCount(), 0u);
  }
}

TEST_F(synchronizedTasks, chooseAnewWithoutMemory) {
  open({kOVP4410, kOVP4410}, 5e4);
  // Brings the task to the moment at which a strategy stands and another one is needed: verified
  // for a start by time, then given an edge trigger. The sync pulse delay is there as a value of
  // the user that has to survive the change.
  const auto prepare = [&] {
    task.emplace(u"Dev1Bank1/ai0, Dev2Bank1/ai0");
    task->setFinite(5e4, 100);
    task->setTiming(kSyncPulseDelay, 5e-3);
    task->verify();
    task->setTiming(kStartTriggerType, kDigitalEdge);
    task->setTiming(kStartTriggerSource, u"/Dev1/PFI0");
  };
  const auto observe = [&] {
    // Of the service's objects just the upper limit is observed: there may be fewer after a
    // failure, but never more than one domain and one correlator.
    return getStrategyName() + testing::PrintToString(std::tuple(all(kSyncPulseDelay), all(kSyncPulseType), all(kStartTriggerSource),
                                                                 all(kStartTriggerCoordinatorID), getSyncServiceObjectCount() <= 2));
  };
  task.reset();
  EXPECT_EQ(sweepAllocations({.prepare = prepare,
                              .work = [&](tStatus2& status) { host().verify(status); },
                              .observe = observe,
                              .cleanUp = [&] { task.reset(); },
                              .stride = 97}),
            "");
}

// What is set without naming a channel is for all devices of the task, also for one that joins later. What names a channel is for its device.

struct tWords {
  const char* steps;    // "+" adds the next device, "*=a" sets the first of two values for the whole task, "2=b" the second for "Dev2", "*=-" resets
  const char* outcome;  // what each device then has; "-": nothing that the user has set
};
// The later word counts for the devices it reaches. In "+ + *=a 2=b verify *=a verify" the second
// "*=a" also reaches "Dev2" and gives "aa". In "+ *=a + verify" the word is for the whole task and
// the new device has it too, "aa", while "+ 1=a + verify" names "Dev1", so "Dev2" has nothing:
// "a-".
constexpr tWords kWords[] = {{"+ + 2=b 1=a verify", "ab"},
                             {"+ + 1=a 2=b verify", "ab"},
                             {"+ + 1=a verify", "a-"},
                             {"+ + *=a 2=b verify *=a verify", "aa"},
                             {"+ + *=a 2=b verify *=a verify 1=b verify", "ba"},
                             {"+ + verify 1=a verify", "a-"},
                             {"+ + verify *=a 1=b verify", "ba"},
                             {"+ + verify 1=b *=a 2=b verify", "ab"},
                             {"+ + *=a verify 1=b save", "ba"},
                             {"+ + 2=b 1=a save verify", "ab"},
                             {"+ + verify *=a save verify 2=b verify", "ab"},
                             {"+ + *=a verify *=- 2=b verify", "-b"},
                             {"+ + *=a verify 1=- verify", "-a"},
                             {"+ *=a + verify", "aa"},
                             {"+ *=a verify 1=b + verify", "ba"},
                             {"+ 1=a + verify", "a-"},
                             {"+ *=a *=- + verify", "--"},
                             {"+ *=a *=- 1=b + verify", "b-"},
                             {"+ + verify *=a 2=b + verify", "aba"},
                             {"+ + *=a verify save + verify", "aaa"},
                             {"+ + 1=a 2=b save + verify", "ab-"},
                             {"+ + save 1=a + verify", "a--"},
                             {"+ + *=a verify 1=b 2=b verify + verify", "bba"}};

struct wordsOfTheUser : synchronizedTasks {
  template <class K>
  void checkAll(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& a, const std::type_identity_t<tValueOf<K>>& b) {
    for (const tWords& words : kWords) EXPECT_EQ(live(key, a, b, words.steps), words.outcome) << key.id << ": " << words.steps;
  }
  // Plays the steps on a new task and gives one letter for each device. If a step fails, the text
  // names it with its error instead, so the comparison in checkAll() fails and shows the place.
  template <class K>
  std::string live(tAttributeKey<K> key, const tValueOf<K>& a, const tValueOf<K>& b, const char* steps) {
    task.emplace();
    std::size_t count = 0;
    std::istringstream words(steps);
    for (std::string word; words >> word;) {
      // "*" stands for the whole task and gives an empty list, "2" gives the channel of "Dev2".
      // For "+", "verify" and "save" the list means nothing and isn't used.
      const tVector<tCIWString> channels = word[0] == '*' ? tVector<tCIWString>() : tVector<tCIWString>{channelOf(word[0] - '1')};
      if (word == "+") {
        task->add(channelOf(count++));
        task->setFinite(kRate, 100);
      } else if (word == "verify") {
        task->verify();
      } else if (word == "save") {
        saveAndLoad(count);
      } else if (word.back() == '-') {
        reset(key, channels);
      } else {
        nKVQYAI100::setTaskTimingAttribute<tValueOf<K>>(&host(), channels, key, word.back() == 'a' ? a : b, task->status);
      }
      if (task->status.isFatal()) return word + " gives " + task->takeError();
    }
    std::string outcome;
    // Looks at each device directly and not through the task, since an attribute of the task would
    // give one answer for all.
    for (std::size_t i = 0; i < count; ++i) outcome += describeWish(*timingOf(i)->queryTimingAttributePtr(key, task->status), a, b);
    return outcome;
  }
  // Compares exported values, because the export holds just the wish of the user and not what the
  // attribute was coerced to. An attribute of the same ID is given each of the two values, and its
  // stream serves as the pattern. An empty stream means that the user has set nothing, "?" that it
  // is neither value. The two values must differ, or "a" would stand for both.
  template <class T>
  static char describeWish(const iAttribute& attribute, const T& a, const T& b) {  // whatever a strategy has made of it
    tStatus2 status;
    nKVVUX100::tTypedStream saved, likeA, likeB;
    attribute.exportUserDesiredValue(saved, status);
    for (const auto& [value, stream] : {std::pair(&a, &likeA), std::pair(&b, &likeB)}) {
      tAttribute<T> other(attribute.getID());
      other.setValue(nKVVIQ200::kStateUser, *value, status);
      other.exportUserDesiredValue(*stream, status);
    }
    return saved.isAtEnd() ? '-' : saved.getValues() == likeA.getValues() ? 'a' : saved.getValues() == likeB.getValues() ? 'b' : '?';
  }
};

TEST_F(wordsOfTheUser, reachThoseWhomTheyName) {
  open({kOVP4410, kOVP4410, kOVP4410}, 0.0);
  checkAll(kExtraSyncDelay, 1e-3, 2e-3);
  // Played once more so that the task is left in this state for the look at the settings;
  // checkAll() ends with another row.
  EXPECT_EQ(live(kExtraSyncDelay, 1e-3, 2e-3, "+ + *=a 2=b verify *=a verify"), "aa");
  const auto delayOf = [&](std::size_t device) { return task->findSettings<nKVOVR100::tInputTimingControllerSettings>(device)->timing.startDelay; };
  // Both modules must really wait equally long, not just show the same attribute.
  EXPECT_EQ(delayOf(1), delayOf(0));  // it is more than a word
  checkAll(kStartTriggerTimescale, kHostTimescale, kDeviceTimescale);
  checkAll(kSampleClockTimestampEnable, 0, 1);
}

TEST_F(wordsOfTheUser, letEachDeviceExportToTerminalsOfItsOwn) {
  using tNames = tVector<tCIWString>;
  open({kOVP4410, kOVP4410}, kRate);
  // The devices are named once in each order, and the result must be the same.
  for (const std::size_t first : {0, 1}) {
    startAnew(kRate);
    for (const std::size_t device : {first, 1 - first}) setOn(device, kSampleClockExports, {formatWide("/Dev%zu/PFI1", device + 1)});
    EXPECT_EQ(task->verify(), 0) << task->takeError();
    EXPECT_THAT(all(kSampleClockExports), ElementsAre(tNames{u"/Dev1/PFI1"}, tNames{u"/Dev2/PFI1"}));
  }
  // Set for the whole task, a terminal replaces what was said for single devices. It lies on
  // "Dev1", so that device exports the clock and "Dev2" exports nothing, while the task itself
  // still reads back the user's list.
  task->setTiming(kSampleClockExports, {u"/Dev1/PFI0"});
  EXPECT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_THAT(all(kSampleClockExports), ElementsAre(tNames{u"/Dev1/PFI0"}, tNames{}));
  EXPECT_EQ(task->getTiming(kSampleClockExports), tNames{u"/Dev1/PFI0"});
}

TEST_F(wordsOfTheUser, canBeRepeatedWhileTheTaskIsCommitted) {
  open({kOVP4410, kOVP4410}, kRate);
  // Sets the same values each time. The terminal of the trigger is set outside, so it is said just
  // once.
  const auto say = [&] {
    task->setTiming(kStartTriggerType, kDigitalEdge);
    task->setTiming(kSyncPulseDelay, 5e-3);
    task->setTiming(kSampleClockExports, {u"/Dev1/PFI1"});
    setOn(1, kSyncPulseDelay, 5e-3);
  };
  say();
  task->setTiming(kStartTriggerSource, u"/Dev1/PFI0");
  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  recorder.clear();
  // None of these settings changes a value. The task stays committed, and the driver gets no
  // request, neither now nor at the verify.
  say();
  EXPECT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_EQ(recorder.listRequests(), "");  // it wasn't taken down for that
}

struct devicesWithoutARate : synchronizedTasks, testing::WithParamInterface<u32> {};

TEST_P(devicesWithoutARate, runAtThatOfTheFirst) {
  open({GetParam(), GetParam()}, 0.0);
  for (const f64 rate : {10.0, 5e4}) {
    task->setTiming(kSampleTimingType, kSampleClock);
    setOn(0, kSampleRate, rate);
    EXPECT_EQ(task->verify(), 0) << task->takeError();
    // Compared with the first device and not with the wanted rate, which a device may have to
    // round.
    EXPECT_THAT(all(kSampleRate), Each(all(kSampleRate)[0]));
  }
  // From here on the second device has a rate of its own. The first keeps the 50 kHz of the last
  // pass.
  setOn(1, kSampleRate, 25e3);
  EXPECT_EQ(task->verify(), 0) << task->takeError();
  EXPECT_THAT(all(kSampleRate), ElementsAre(5e4, 25e3));
}
INSTANTIATE_TEST_SUITE_P(ofOneKind, devicesWithoutARate, testing::Values(kOVP4410, kOVP4420));

// A task that was verified, and then changed or saved, is like a new one.

struct tChange {
  const char* name;
  std::initializer_list<u32> devices;
  void (*before)(synchronizedTasks&);  // null: nothing
  void (*change)(synchronizedTasks&);
};
const auto triggerOnAnEdge = [](synchronizedTasks& test) {
  test.task->setTiming(kStartTriggerType, kDigitalEdge);
  test.task->setTiming(kStartTriggerSource, u"/Dev1/PFI0");
};
// Devices whose converters run from a sample clock share it over cables when there is a trigger.
const auto useCables = [](synchronizedTasks& test) {
  setStoredValue(getDeviceClass(kOVP4420Bank), nKVZODCF100::kClassSynchronizationSource, i64{1});
  setStoredValue(test.devices[0].banks[0], nKVZODCF100::kSyncConnections, tVector<tWString>{u"None", u"Dev2Bank1/port0", u"None"});
  triggerOnAnEdge(test);
};
// Key and value are template arguments, so that each combination is a plain function that fits
// into a row of the table.
template <auto& tKey, auto tValue>
void setOnTask(synchronizedTasks& test) {
  test.task->setTiming(tKey, tValue);
}
template <auto& tKey>
void exportSignal(synchronizedTasks& test) {
  test.task->setTiming(tKey, {u"/Dev1/PFI1"});
}
// Takes back what was set on the whole task, through the fixture's reset(), which also marks the
// task as not verified.
template <auto& tKey>
void resetOnTask(synchronizedTasks& test) {
  test.reset(tKey);
}

// clang-format off
const tChange kChanges[] = {
    // What a strategy has set doesn't pass for the user's.
    {"timebaseWithoutDivisor", {kOVP4410, kOVP4450}, nullptr, [](auto& test) { test.task->setTiming(kSampleTimebaseSource, u"100kHzTimebase"); }},
    {"timebaseByName", {kOVP4410, kOVP4450}, nullptr, [](auto& test) { test.task->setTiming(kSampleTimebaseSource, u"13.1072MHzTimebase"); }},
    {"timebaseByRate", {kOVP4410, kOVP4450}, nullptr, setOnTask<kSampleTimebaseRate, 13.1072e6>},
    {"edgeTrigger", {kOVP4410, kOVP4450}, nullptr, triggerOnAnEdge},
    {"edgeTriggerOfMixedDevices", {kOVP4410, kOVP4420}, nullptr, triggerOnAnEdge},
    {"sameTimebase", {kOVP4410, kOVP4450}, nullptr, [](auto& test) { test.setOn(0, kSampleTimebaseSource, u"/Dev1/12.8MHzTimebase"); triggerOnAnEdge(test); }},
    {"outsideClock", {kOVP4410, kOVP4420}, [](auto& test) { test.setOn(1, kSampleClockSource, u"/Dev2/PFI0"); }, setOnTask<kSamplesPerChannel, 200>},

    {"namedClockOverCables", {kOVP4420, kOVP4420},
     [](auto& test) { useCables(test); setOnTask<kRequestedTimingEngine, 2>(test); test.task->setTiming(kSampleClockSource, u"OnboardClock"); },
     setOnTask<kSamplesPerChannel, 200>},
    {"engineNamedLater", {kOVP4420, kOVP4420}, useCables, setOnTask<kRequestedTimingEngine, 2>},
    {"engineOpenAgain", {kOVP4420, kOVP4420}, [](auto& test) { useCables(test); setOnTask<kRequestedTimingEngine, 2>(test); }, resetOnTask<kRequestedTimingEngine>},
    {"outsideClockNamedLater", {kOVP4420, kOVP4420}, useCables, [](auto& test) { test.task->setTiming(kSampleClockSource, u"/Dev1/PFI1"); }},

    // Once a strategy stands, what is set on the task reaches every device, and so does a reset.
    {"extraDelay", {kOVP4410, kOVP4450}, nullptr, setOnTask<kExtraSyncDelay, 1e-3>},
    {"extraDelayOfMixedDevices", {kOVP4410, kOVP4410, kOVP4420}, nullptr, setOnTask<kExtraSyncDelay, 1e-3>},
    {"noExtraDelay", {kOVP4410, kOVP4450}, setOnTask<kExtraSyncDelay, 1e-3>, resetOnTask<kExtraSyncDelay>},
    {"extraDelayOfOne", {kOVP4410, kOVP4450}, setOnTask<kExtraSyncDelay, 1e-3>, [](auto& test) { test.setOn(1, kExtraSyncDelay, 2e-3); }},
    {"pulseSource", {kOVP4410, kOVP4450}, triggerOnAnEdge, [](auto& test) { test.task->setTiming(kSyncPulseSource, u"/Dev1/PFI3"); }},
    {"pulseTimescale", {kOVP4410, kOVP4450}, nullptr, setOnTask<kSyncPulseTimescale, kHostTimescale>},
    {"startTimestamp", {kOVP4410, kOVP4450}, triggerOnAnEdge, setOnTask<kStartTriggerTimestampEnable, 1>},
    {"startTimestampTimescale", {kOVP4410, kOVP4450}, nullptr, setOnTask<kStartTriggerTimestampTimescale, kDeviceTimescale>},
    {"noSampleTimestamp", {kOVP4410, kOVP4450}, nullptr, setOnTask<kSampleClockTimestampEnable, 0>},
    {"sampleTimestampTimescale", {kOVP4410, kOVP4450}, nullptr, setOnTask<kSampleClockTimestampTimescale, kDeviceTimescale>},
    {"startTimeAgainOpen", {kOVP4410, kOVP4450}, [](auto& test) { setOnTask<kStartTriggerType, kTime>(test); test.task->setTiming(kStartTriggerTime, {0, 3800000100}); },
     resetOnTask<kStartTriggerType>},
    {"missingTimeTakenBack", {kOVP4410, kOVP4420}, setOnTask<kStartTriggerType, kTime>, resetOnTask<kStartTriggerType>},
    {"edgeTriggerTakenBack", {kOVP4410, kOVP4450}, triggerOnAnEdge, resetOnTask<kStartTriggerType>},

    // The same for the attributes of which the task has its own.
    {"pulseDelay", {kOVP4410, kOVP4450}, setOnTask<kSyncPulseDelay, 5e-3>, setOnTask<kSyncPulseDelay, 6e-3>},
    {"noPulseDelay", {kOVP4410, kOVP4450}, setOnTask<kSyncPulseDelay, 5e-2>, resetOnTask<kSyncPulseDelay>},
    {"noStartExport", {kOVP4410, kOVP4450}, exportSignal<kStartTriggerExports>, resetOnTask<kStartTriggerExports>},
    {"noReferenceExport", {kOVP4410, kOVP4450}, exportSignal<kReferenceTriggerExports>, resetOnTask<kReferenceTriggerExports>},
    {"noClockExport", {kOVP4410, kOVP4450}, exportSignal<kSampleClockExports>, resetOnTask<kSampleClockExports>},
    {"noPulseExport", {kOVP4410, kOVP4450}, exportSignal<kSyncPulseExports>, resetOnTask<kSyncPulseExports>},
    {"noTimebaseExport", {kOVP4410, kOVP4450}, exportSignal<kSampleTimebaseExports>, resetOnTask<kSampleTimebaseExports>},
    {"noPretriggerSamples", {kOVP4410, kOVP4450}, [](auto& test) {
       // The reset at the end of the row takes back the 50 samples alone; the reference trigger
       // remains in both tasks that are compared.
       setOnTask<kReferenceTriggerType, kDigitalEdge>(test);
       test.task->setTiming(kReferenceTriggerSource, u"/Dev1/PFI1");
       setOnTask<kPretriggerSamples, 50>(test);
     }, resetOnTask<kPretriggerSamples>}};
// clang-format on

void PrintTo(const tChange& change, std::ostream* to) { *to << change.name; }

struct aChangedTask : synchronizedTasks, testing::WithParamInterface<tChange> {
  void SetUp() override {
    open(GetParam().devices, kRate);
    takeBefore();
  }
  void takeBefore() {
    if (GetParam().before) GetParam().before(*this);
  }
  // Describes the changed task first, then builds a new one that gets the same settings in the
  // same order but with no verify or saving in between. Any difference comes from what the earlier
  // verify has left behind.
  void compareWithNewTask() {
    const std::string changed = describe();
    startAnew(kRate);
    takeBefore();
    GetParam().change(*this);
    EXPECT_EQ(changed, describe());
  }
};

TEST_P(aChangedTask, isLikeANewOne) {
  task->verify();
  // The first verify may fail by intent, as with a start by time that has no time yet. The error
  // mustn't keep the change from being made.
  task->status.clear();
  GetParam().change(*this);
  compareWithNewTask();
}
TEST_P(aChangedTask, isLikeANewOneWhenItWasSavedBefore) {
  task->verify();
  task->status.clear();
  // The loaded task has never been verified, so a value of a strategy that slipped into the
  // streams would now pass for one of the user.
  saveAndLoad();
  GetParam().change(*this);
  compareWithNewTask();
}
TEST_P(aChangedTask, isLikeANewOneWhenItIsSavedBeforeTheNextVerify) {
  task->verify();
  task->status.clear();
  GetParam().change(*this);
  // Saved while the change is made but not yet worked into the devices, so it has to be in the
  // streams already.
  saveAndLoad();
  compareWithNewTask();
}
INSTANTIATE_TEST_SUITE_P(ofSeveralDevices, aChangedTask, testing::ValuesIn(kChanges), testing::PrintToStringParamName());

TEST_F(synchronizedTasks, shareTheClockThatTheUserHasNamedAlsoWithADeviceThatJoinsLater) {
  open({kOVP4410, kOVP4420}, 0.0);
  // The second device joins a task that is new, one that was verified, and one that was verified,
  // saved and loaded. In all three the name "OnboardClock" means the clock of "Dev1", which the
  // second device then shares.
  for (const char* const first : {"", "verify", "save"}) {
    startAnew(kRate, 1);
    triggerOnAnEdge(*this);
    task->setTiming(kSampleClockSource, u"OnboardClock");
    if (*first) task->verify();
    if (first == std::string("save")) saveAndLoad(1);
    task->add(channelOf(1));
    EXPECT_EQ(task->verify(), 0) << task->takeError();
    EXPECT_THAT(all(kSampleClockSource), ElementsAre("/Dev1Bank1/ai/SampleClock", "/Dev1/?/SampleClock")) << first;
  }
}

TEST_F(synchronizedTasks, needASampleClockForEachDeviceAlsoWhenTheFirstHasRunAlone) {
  open({kOVP4410, kOVP4410}, 0.0);
  // The first device has a rate but was never told to use a sample clock; just the second was. The
  // refusal must be the same whether or not the first had a verify of its own before.
  for (const bool isVerified : {false, true}) {
    startAnew(0.0, 1);
    task->setTiming(kSampleRate, kRate);
    if (isVerified) task->verify();
    task->add(channelOf(1));
    setOn(1, kSampleTimingType, kSampleClock);
    EXPECT_EQ(task->verify(), -200262);
  }
}

// Whatever rates and delays the user gives to the devices, they take their samples at the same moments.

struct tRates {
  const char* name;
  std::vector<u32> devices;
  // With a kOVP4420 among them all devices run at the rate of the first, so a wish for 25 kHz ends
  // at 50 kHz. Devices that are all of the delta-sigma kind keep their different rates.
  std::vector<f64> wanted, reached;  // Hz, of each device
  void (*change)(synchronizedTasks&);
  // An extra delay of 1 ms is 80000 ticks, so 692 becomes 80692. In the row "alike" the device at
  // 50 kHz waits 214827 ticks and that at 25 kHz just 1377: the difference of about 2.67 ms makes
  // up for the longer filter delay of the slower one.
  std::vector<u32> startDelays;  // of the delta-sigma banks, in ticks of 12.5 ns from the sync pulse
};
void PrintTo(const tRates& rates, std::ostream* to) { *to << rates.name; }

// clang-format off
const tRates kRateRows[] = {
    {"mixed", {kOVP4410, kOVP4410, kOVP4420}, {5e4, 25e3, 1e3}, {5e4, 5e4, 5e4}, nullptr, {692, 692}},
    {"mixedSlowly", {kOVP4410, kOVP4410, kOVP4420}, {5e4, 2e3, 5e4}, {5e4, 5e4, 5e4}, nullptr, {692, 692}},
    {"mixedAtAnEdge", {kOVP4410, kOVP4410, kOVP4420}, {5e4, 25e3, 5e4}, {5e4, 5e4, 5e4}, triggerOnAnEdge, {692, 692}},
    {"mixedWithADivisor", {kOVP4410, kOVP4420}, {5e4, 5e4}, {625, 625}, setOnTask<kSampleTimebaseDivisor, 40000>, {54813}},
    {"mixedWithADelay", {kOVP4410, kOVP4410, kOVP4420}, {5e4, 25e3, 5e4}, {5e4, 5e4, 5e4}, setOnTask<kExtraSyncDelay, 1e-3>, {80692, 80692}},
    {"alike", {kOVP4410, kOVP4410}, {5e4, 25e3}, {5e4, 25e3}, nullptr, {214827, 1377}},
    {"alikeWithADelay", {kOVP4410, kOVP4410}, {5e4, 25e3}, {5e4, 25e3}, setOnTask<kExtraSyncDelay, 1e-3>, {294827, 81377}}};
// clang-format on

struct devicesOfOneTask : synchronizedTasks, testing::WithParamInterface<tRates> {};

TEST_P(devicesOfOneTask, startTogether) {
  const tRates& row = GetParam();
  // Added here, since open() takes a fixed list and the row holds a vector.
  for (const u32 product : row.devices) devices.push_back(hardware.addDevice(formatWide("Dev%zu", devices.size() + 1), product));
  open({}, kRate);
  for (std::size_t i = 0; i < devices.size(); ++i) setOn(i, kSampleRate, row.wanted[i]);
  task->setTiming(kSyncPulseDelay, 0.3);
  if (row.change) row.change(*this);
  // The second verify has to give the same delays, although the devices already carry those of the
  // first.
  for (int verify = 0; verify < 2; ++verify) {
    nKVQYAI100::setAttributeStateNotVerified(&host(), task->status);
    ASSERT_EQ(task->verify(), 0) << task->takeError();
    EXPECT_EQ(all(kSampleRate), row.reached);
    EXPECT_THAT(all(kSyncPulseDelay), Each(0.3));
    const std::vector<f64> filters = all(kFilterDelay), leads = all(kExtraSyncDelay);
    std::vector<u32> startDelays;
    for (std::size_t i = 0; i < filters.size(); ++i) {
      // Filter delay and extra delay together are the way from the sync pulse to the first sample.
      // The sum must agree within 0.1 microseconds, however different its parts are.
      EXPECT_NEAR(filters[i] + leads[i], filters[0] + leads[0], 1e-7) << i;
      startDelays.push_back(task->findSettings<nKVOVR100::tInputTimingControllerSettings>(i)->timing.startDelay);
    }
    EXPECT_EQ(startDelays, row.startDelays);
  }
  EXPECT_EQ(task->start() | task->stop(), 0) << task->takeError();
}
INSTANTIATE_TEST_SUITE_P(atAnyRate, devicesOfOneTask, testing::ValuesIn(kRateRows), testing::PrintToStringParamName());

TEST_F(synchronizedTasks, startBehindTheClocksOfTheDeltaSigmaDevices) {
  for (const f64 delay : {0.0, 1e-3}) {
    if (devices.empty()) open({kOVP4410, kOVP4420}, kRate);
    recorder.clear();
    task->setTiming(kExtraSyncDelay, delay);
    ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
    const std::vector<u64> ticks = listRequestValues<u64>(1300);  // of the start, then of the pulse
    ASSERT_EQ(ticks.size(), 2u);
    // Ticks of 25 ns. Without an extra delay the start comes 107486 ticks after the pulse, which
    // is 2.68715 ms and within the tolerance, and with 1 ms more the distance grows by just that.
    EXPECT_NEAR((ticks[0] - ticks[1]) * 25e-9, 0.0026871421875 + delay, 1e-7);
    task->run(&iTask::unreserve);
  }
}

TEST_F(synchronizedTasks, areRefusedWhenOneCannotRunAtTheRateOfTheFirst) {
  // Both devices must reach the rate of the first by dividing their timebase by a whole number.
  open({kOVP4410, kOVP4420}, kRate);
  triggerOnAnEdge(*this);
  setOn(1, kSampleTimebaseSource, u"/Dev2/PFI1");
  setOn(1, kSampleTimebaseRate, 3.14e6);  // 62.8 times the rate
  EXPECT_EQ(task->verify(), -200077);
  EXPECT_THAT(task->takeError(), HasSubstr("43=property 4932, 36=50000"));
  // 3100000 / 50000 is exactly 62, so the second device can follow.
  setOn(1, kSampleTimebaseRate, 3.1e6);
  EXPECT_EQ(task->verify(), 0) << task->takeError();
}

TEST_F(synchronizedTasks, areRefusedWhenTheFirstCannotMakeTheSyncPulse) {
  // The order decides: with the delta-sigma device in first place the same pair is accepted, but
  // here the first device would have to make a pulse that it can't. The error carries the ID of
  // that device.
  open({kOVP4420, kOVP4410});
  EXPECT_EQ(task->verify(), -201484);
  EXPECT_THAT(task->takeError(), HasSubstr(" 1=" + std::string(devices[0].device.toString().view())));
}

// Where the sync pulse comes from that each bank gets.
std::vector<std::string> listPulseOrigins(std::size_t deviceCount) {
  std::vector<std::string> origins;
  const auto connections = getConnections();
  for (std::size_t i = 1; i <= deviceCount; ++i) {
    // Follows the routes backwards: from the terminal of the bank to the source that leads there,
    // and on from that source until nothing leads to it. The lambda refers to the terminal, so
    // each search uses the latest one. Routes in a circle would never end it, and a bank without
    // any route gives its own terminal.
    tCIWString terminal = formatWide("/Dev%zuBank1/SyncPulse", i);
    const auto leadsThere = [&](const auto& route) { return std::ranges::count(route.destinations, terminal) != 0; };
    for (auto route = std::ranges::find_if(connections, leadsThere); route != connections.end();
         route = std::ranges::find_if(connections, leadsThere))
      terminal = route->source;
    origins.emplace_back(toNarrow(terminal).view());
  }
  return origins;
}

TEST_F(synchronizedTasks, waitForTheOnePulseThatReadsBack) {
  // What the user names as the source, what the first device reads back, and where the pulse
  // really starts. An empty text read back means that the name stood for the device's own pulse.
  struct tRow {
    const char16_t* source;
    const char *readBack, *origin;
  };
  constexpr const char* kOwn = "/Dev1/Software";
  open({kOVP4410, kOVP4450}, kRate);
  for (const bool hasTrigger : {true, false})
    for (const tRow& row : {tRow{u"", "", kOwn},
                            {u"SyncPulse", "", kOwn},
                            {u"Software", "", kOwn},
                            {u"OnboardClock", "", kOwn},
                            {u"SyncPulse0", "/Dev1/SyncPulse?", kOwn},
                            {u"SyncPulse1", "/Dev1/SyncPulse1", kOwn},
                            {u"PFI3", "/Dev1/PFI3", "/Dev1/PFI3"},
                            {u"/Dev2/PFI3", "/Dev2/PFI3", "/Dev2/PFI3"}}) {
      startAnew(kRate);
      if (hasTrigger) triggerOnAnEdge(*this);
      task->setTiming(kSyncPulseSource, row.source);
      // Without a trigger and with no foreign source each chassis makes the pulse itself at an
      // agreed time, so the two origins differ. In all other rows both banks hang on one origin.
      const bool isByTime = !hasTrigger && !*row.readBack;
      for (int verify = 0; verify < 2; ++verify) {
        ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
        EXPECT_EQ(all(kSyncPulseSource)[0], row.readBack);
        EXPECT_THAT(listPulseOrigins(2), ElementsAre(isByTime ? "/Dev1/TimeTrigger1" : row.origin, isByTime ? "/Dev2/TimeTrigger1" : row.origin));
        task->run(&iTask::unreserve);
        nKVQYAI100::setAttributeStateNotVerified(&host(), task->status);
      }
    }

  startAnew(kRate);
  // A source for the second device alone is refused, since the first would make a pulse of its own
  // and the two would not be the same.
  setOn(1, kSyncPulseSource, u"/Dev2/PFI3");
  EXPECT_EQ(task->verify(), -200106);
  EXPECT_THAT(task->takeError(), HasSubstr("property 8765, 83=\"/Dev2/PFI3\""));

  // One generator may be wired to both.
  triggerOnAnEdge(*this);
  // With a terminal named for each device both are taken as they are, and every bank gets the
  // pulse from its own chassis.
  setOn(0, kSyncPulseSource, u"/Dev1/PFI3");
  for (int verify = 0; verify < 2; ++verify) {
    ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
    EXPECT_THAT(all(kSyncPulseSource), ElementsAre("/Dev1/PFI3", "/Dev2/PFI3"));
    EXPECT_THAT(listPulseOrigins(2), ElementsAre("/Dev1/PFI3", "/Dev2/PFI3"));
    task->run(&iTask::unreserve);
    nKVQYAI100::setAttributeStateNotVerified(&host(), task->status);
  }
  setOn(1, kSyncPulseSource, u"PFI4");  // without a device's name it is the first one's
  EXPECT_EQ(task->verify(), -200106);
}

// One device

TEST_F(synchronizedTasks, startOneDeviceOnATickOfItsClock) {
  open({kOVP4420});
  task->setTiming(kStartTriggerType, kTime);
  task->setTiming(kStartTriggerTimescale, kDeviceTimescale);
  // The clock of the device ticks every 25 ns, and a time between two ticks goes up to the next:
  // 30 ns become 50 ns. In ticks that is 40000000 for the second and 2 more.
  task->setTiming(kStartTriggerTime, fromNanoseconds(1000000030, kSince1970));
  EXPECT_EQ(task->getTiming(kStartTriggerTime), fromNanoseconds(1000000050, kSince1970));
  ASSERT_EQ(task->status, 0) << task->takeError();
  EXPECT_EQ(task->findSettings<nKVOVR100::tChassisCorratTimeTriggerSettings>()->time, 40000002u);

  tJZTimeAbsolute time;
  // Before the commit there is nothing to wait for, which gives another error than a wait that
  // runs out.
  EXPECT_EQ(wait(kSampleClockEvent, 2.5, time), -200475);
  ASSERT_EQ(task->run(&iTask::commit), 0);
  EXPECT_EQ(wait(kSampleClockEvent, 2.5, time), -209844);
  // A wait of 2.5 s goes to the driver in pieces of at most 1000 ms: 1000, 1000 and 500.
  EXPECT_THAT(listRequestValues<u32>(1001), ElementsAre(1000, 1000, 500));
  // 4294967.5 s are 4294967500 ms, more than 32 bits can hold, so the wait is refused and not cut
  // short.
  EXPECT_EQ(wait(kSampleClockEvent, 4294967.5, time), -200453);
  EXPECT_EQ(wait(kStartTriggerEvent, 0.0, time), -209842);
  EXPECT_EQ(wait(kArmStartEvent, 0.0, time), -200452);

  constexpr f64 kWithoutLimit = -1.0;
  // The wait below has no limit, so the abort alone can end it. The abort may come before the wait
  // has begun or after, and must be noticed in both cases. It lasts until the task is unreserved:
  // after the new commit a wait simply runs out again.
  std::thread aborter([this] {
    tStatus2 own;
    host().abort(own);
  });
  EXPECT_EQ(wait(kSampleClockEvent, kWithoutLimit, time), -200983);
  aborter.join();
  task->run(&iTask::unreserve);
  ASSERT_EQ(task->run(&iTask::commit), 0);
  EXPECT_EQ(wait(kSampleClockEvent, 0.0, time), -209844);
}

TEST_F(synchronizedTasks, refuseTimesThatCannotBeKept) {
  open({kOVP4410}, 5e4);
  const auto verifyAt = [&](const tJZTimeAbsolute& start) {
    task->setTiming(kStartTriggerTime, start);
    return task->verify(), std::exchange(task->status, {}).getCode();
  };
  task->setTiming(kStartTriggerType, kTime);
  // This is the present moment of the clock, which is already too late for a start.
  EXPECT_EQ(verifyAt({0, 3800000000}), -209840);
  // Fails a single call. The error names the failed conversion of the time, and the same time
  // passes at the next verify.
  failSyncService("timestampCorrelator_correlate", -52020);
  EXPECT_EQ(verifyAt({0, 3800000003}), -209848);
  EXPECT_EQ(verifyAt({0, 3800000003}), 0);
  EXPECT_EQ(task->findSettings<nKVOVR100::tChassisCorratTimeTriggerSettings>()->time, kTicksInThreeSeconds);

  task->setTiming(kSyncPulseType, kTime);
  task->setTiming(kSyncPulseTime, {0, 3800000003});
  // The start must follow the pulse by at least the filter delay of 2677142.1875 ns. With 2677142
  // ns it comes a fraction too early, with 2677143 ns it is accepted.
  EXPECT_EQ(verifyAt(fromNanoseconds(3800000003002677142, kSince1904)), -209841);
  EXPECT_EQ(verifyAt(fromNanoseconds(3800000003002677143, kSince1904)), 0);
  // Just the start moves to the other timescale, and the pulse stays on its own, so the two can no
  // longer be compared.
  task->setTiming(kStartTriggerTimescale, kDeviceTimescale);
  EXPECT_EQ(verifyAt({0, 3800000004}), -209837);
  EXPECT_EQ(verifyAt({0, kSecondsFrom1904To1970}), -209840);
}

TEST_F(synchronizedTasks, ofOneDeviceTellOfAFailingService) {
  open({kOVP4420});
  for (const char* function : {"getCurrentTimescale", "syncDomain_create", "loadResources", "syncDomain_addSyncableDevice", "syncDomain_start",
                               "timestampCorrelator_create"}) {
    // Every step of the setup fails once in turn. Whatever the steps before it had made must be
    // gone again, which the count of 0 shows, and the next verify starts from nothing.
    failSyncService(function, -52031);
    EXPECT_EQ(task->verify(), -209836) << function;
    EXPECT_EQ(getSyncServiceObjectCount(), 0u) << function;
    task->status.clear();
  }
  EXPECT_EQ(task->verify(), 0);
  EXPECT_EQ(getSyncServiceObjectCount(), 2u);
}

TEST_F(synchronizedTasks, ofASimulatedDeviceAskNobodyForTheTime) {
  devices = {hardware.addDevice(u"Dev1", kOVP4420, true)};
  open({});
  task->setTiming(kStartTriggerType, kTime);  // long past
  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  // Not zero at first, so that the comparison shows that the wait has written the time.
  tJZTimeAbsolute time{1, 1};
  EXPECT_EQ(wait(kSampleClockEvent, 1.0, time), 0);
  EXPECT_EQ(time, tJZTimeAbsolute());
  EXPECT_EQ(task->getOfDevice(kInputSyncLost.status), 0u);
  EXPECT_EQ(takeServiceFunctions(), "");
}

// Both defaults depend on there being a sample clock: without one there is nothing to stamp or to
// monitor. A timestamp that the user asks for in a task on demand is an error and isn't dropped in
// silence.
TEST_F(synchronizedTasks, getTimestampAndMonitorBackWithTheirClock) {
  open({kOVP4420}, 0.0);
  EXPECT_EQ(task->getTiming(kSampleClockTimestampEnable), 0u);
  EXPECT_EQ(task->get(kSyncUnlockBehavior), kIgnoreSync);
  task->setClock(1000.0);
  EXPECT_EQ(task->getTiming(kSampleClockTimestampEnable), 1u);
  EXPECT_EQ(task->get(kSyncUnlockBehavior), kMonitorSync);

  task->setTiming(kSampleTimingType, kOnDemand);
  task->setTiming(kSampleClockTimestampEnable, 1);
  EXPECT_EQ(task->verify(), -201298);
}

TEST_F(synchronizedTasks, makeNoRouteForATimestampThatIsSwitchedOffAgain) {
  open({kOVP4420});
  // The last pass shows that the route comes back after it was left out.
  for (const u32 isEnabled : {1, 0, 1}) {
    task->setTiming(kSampleClockTimestampEnable, isEnabled);
    ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
    EXPECT_EQ(listConnections().find("Timestamp") != std::string::npos, isEnabled != 0) << listConnections();
    task->run(&iTask::unreserve);
  }
}

// The monitor

TEST_F(synchronizedTasks, monitorTellsEachDeviceOfALossWhileTheUserReads) {
  open({kOVP4420, kOVP4420});
  task->setTiming(kSampleMode, kContinuous);
  ASSERT_EQ(task->start(), 0) << task->takeError();
  EXPECT_EQ(task->getOfDevice(kInputSyncLost.status), 0u);
  setSyncDomainsCoherent(false);
  tJZTimeAbsolute first;
  do {
    ASSERT_EQ(task->read(1, 2).size(), 2u);
    // A positive code is a warning: the time is still given, but the domain is no longer coherent.
    ASSERT_EQ(wait(kSampleClockEvent, 1.0, first), 209804);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  } while (countSubsystemRequests(1200) < 2);
  EXPECT_EQ(task->getOfDevice(kInputSyncLost.status), 1u);
  EXPECT_EQ(task->stop(), 0);
  // The monitor has told each device once and not again at later queries, although the loss went
  // on until the stop.
  EXPECT_EQ(countSubsystemRequests(1200), 2u);
}

TEST_F(synchronizedTasks, monitorThatCannotAskStillLetsTheDevicesStop) {
  open({kOVP4420, kOVP4420});
  ASSERT_EQ(task->run(&iTask::commit), 0) << task->takeError();
  takeSyncServiceCalls();
  // Fails every time and not just once, so the monitor can't recover before the task is stopped.
  failSyncService("syncDomain_isCoherent", -52031, kAllOnes);
  ASSERT_EQ(task->start(), 0);
  while (takeServiceFunctions().find("isCoherent") == std::string::npos) std::this_thread::yield();
  // The stop passes on the error of the monitor, but both devices still get their stop request,
  // and neither is told of a loss that nobody could establish.
  EXPECT_EQ(task->stop(), -209836);
  EXPECT_EQ(countSubsystemRequests(1200), 0u);
  EXPECT_EQ(countSubsystemRequests(3), 2u);
}

TEST_F(synchronizedTasks, monitorOutlivesAnAbortButNotItsTask) {
  open({kOVP4420, kOVP4420});
  ASSERT_EQ(task->start(), 0) << task->takeError();
  tStatus2 ofAbort;
  // Aborts from another thread, which has ended before the stop begins. The monitor must end
  // cleanly and be able to run again at the next start.
  std::thread([&] { host().abort(ofAbort); }).join();
  EXPECT_EQ(task->stop() | ofAbort, 0);
  EXPECT_EQ(task->start(), 0);
  // Destroyed while it runs, without a stop. The calls up to this point are dropped, so any that
  // follow come from a monitor that is still alive.
  task.reset();
  takeSyncServiceCalls();
  std::this_thread::sleep_for(std::chrono::milliseconds(120));  // two queries of a thread that was left running
  EXPECT_EQ(takeServiceFunctions(), "");
}
}
}
