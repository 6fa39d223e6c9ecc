/*
 * Checks the strategies that synchronize a task over several devices, each chosen by name and run
 * against three simulated ones. Strategies by signals let the first device lead and route its
 * clock, timebase, pulse and triggers to the others; those by time start each device at an agreed
 * moment; hybrids use time where a device keeps it and signals elsewhere. Calling verify with a
 * name makes the strategy, and calling it without one runs the present strategy again, so many
 * tests verify repeatedly to show that derived values do not pile up or replace what the user set.
 * Failures of the synchronization service, missing attributes and lack of memory are tried as
 * well.
 */
#include "kvqrt5x/tShadowedTimingAttributes.h"
#include "kvvux/typedStreams.h"
#include "lackOfMemory.h"
#include "synchronizationSettings.h"
#include "tTestDevices.h"
#include "times.h"

namespace nHostTest {
namespace {
using nKVVIQ200::kStateDefault, nKVVIQ200::kStateUser;
using testing::Each, testing::ElementsAre;
constexpr i32 kDeclined = tTestDevices::kDeclined;

// The name selects the strategy in verify, and the channel type is what the test devices are built
// with, since a strategy fits one kind of channel.
struct tKind {
  const char* name;
  i32 channelType;
};
// Tests pick entries by position: the first eight work by signals, and the last three are the
// hybrids. A new entry must keep that order, or the indexes and last(3) below select the wrong
// kinds.
constexpr tKind kAllStrategies[] = {{"tBRX_AISyncStrategy", kAnalogInput},
                                    {"tBRX_AI_DSASyncStrategy", kAnalogInput},
                                    {"tBRX_AIMixedSyncStrategy", kAnalogInput},
                                    {"tBRX_AOSyncStrategy", kAnalogOutput},
                                    {"tBRX_AO_DSASyncStrategy", kAnalogOutput},
                                    {"tBRX_AOMixedSyncStrategy", kAnalogOutput},
                                    {"tBRX_DISyncStrategy", kDigitalInput},
                                    {"tBRX_DOSyncStrategy", kDigitalOutput},
                                    {"tBRXTimeSyncStrategy", kAnalogInput},
                                    {"tBRX_DSATimeSyncStrategy", kAnalogInput},
                                    {"tBRXMixedTimeSyncStrategy", kAnalogInput},
                                    {"tBRXHybridTimeSyncStrategy", kAnalogInput},
                                    {"tBRX_DSAHybridTimeSyncStrategy", kAnalogInput},
                                    {"tBRXMixedHybridTimeSyncStrategy", kAnalogInput}};

// By signals

TEST(signalStrategies, shareWhatTheirKindOfTaskNeeds) {
  // One row holds what a strategy passes on to the slaves. The engine is the name part of the
  // terminals, with \"?\" where no engine is settled yet. The agreement is the ID of an attribute
  // that must be equal on all devices, or 0 if there is none, and exports lists the IDs that
  // slaves must give up.
  struct tRow {
    tKind kind;
    std::string engine;
    bool sharesClock, sharesTimebase, hasRoles, hasReference, relays, sharesPretrigger, refusesPause;
    u32 agreement;
    std::vector<u32> exports;
  };
  const std::vector<u32> ofDeltaSigma{1412, 1424, 5731, 6393, 8764};
  const tRow rows[] = {{kAllStrategies[0], "?", true, false, true, true, true, true, true, 6177, {1412, 1424, 5731, 5767, 6393}},
                       {kAllStrategies[1], "?", false, true, true, true, true, true, true, 0, ofDeltaSigma},
                       {kAllStrategies[2], "?", true, true, true, true, true, true, true, 0, ofDeltaSigma},
                       {kAllStrategies[3], "ao", true, false, false, false, false, false, true, 308, {1412, 5731}},
                       {kAllStrategies[4], "ao", false, true, true, false, true, false, false, 0, ofDeltaSigma},
                       {kAllStrategies[5], "ao", true, true, true, false, true, false, true, 0, ofDeltaSigma},
                       {kAllStrategies[6], "di", true, false, false, true, false, false, true, 8803, {1412, 1424, 5731}},
                       {kAllStrategies[7], "do", true, false, false, false, false, false, true, 8806, {1412, 5731}}};
  constexpr u32 kExports[] = {1412, 1424, 5731, 5767, 6393, 8764};
  for (const tRow& row : rows) {
    SCOPED_TRACE(row.kind.name);
    tTestDevices task(row.kind.channelType);
    task.set(kReferenceTriggerType, kDigitalEdge);
    task.set(kReferenceTriggerSource, u"/Dev1/PFI1");
    // Set on the master alone, so that a slave showing 50 must have received it from there.
    task[0].set(kPretriggerSamples, 50);
    for (const u32 id : kExports) task.set(tAttributeKey<tVector<tCIWString>>{id}, {u"/Dev1/PFI0"});
    ASSERT_EQ(task.verify(row.kind.name), 0);

    const std::string engine = "/Dev1/" + row.engine;
    // The master's own source stays empty, since it makes the signal; the two slaves name its
    // terminal if the signal is shared.
    const auto onSlaves = [](bool isShared, const std::string& terminal) {
      return ElementsAre("", isShared ? terminal : "", isShared ? terminal : "");
    };
    EXPECT_THAT(task.all(kSampleClockSource), onSlaves(row.sharesClock, engine + "/SampleClock"));
    EXPECT_THAT(task.all(kSyncPulseSource), onSlaves(row.sharesTimebase, "/Dev1/SyncPulse?"));
    EXPECT_THAT(task.all(kSampleTimebaseSource), Each(row.sharesTimebase ? "/Dev1/12.8MHzTimebase" : ""));
    EXPECT_THAT(task.all(kSampleTimebaseRate), Each(row.sharesTimebase ? 12.8e6 : 0.0));
    EXPECT_EQ(task[0][kSyncRole], row.hasRoles ? kClockMaster : kNotSynchronized);
    EXPECT_EQ(task[2][kSyncRole], row.hasRoles ? kClockSlave : kNotSynchronized);
    // A subsystem is taken where the engine is still open, and all ones stand for none.
    EXPECT_EQ(task[2][kSubsystemInUse], row.engine == "?" ? 101 : kAllOnes);
    EXPECT_EQ(task[2][kSyncPulseGeneratorInUse], row.sharesTimebase ? 201 : kAllOnes);
    EXPECT_THAT(task.all(kStartTriggerType), ElementsAre(kNone, kDigitalEdge, kDigitalEdge));
    EXPECT_EQ(task[2][kStartTriggerSource], engine + "/StartTrigger");
    EXPECT_EQ(task[0][kStartTriggerSource], row.engine == "di" ? "/Dev1/Software" : "");
    EXPECT_EQ(task[2][kReferenceTriggerSource], row.hasReference ? engine + "/ReferenceTrigger" : "/Dev1/PFI1");
    // The user set no such terminal; the strategy supplies the name as the coerced value of the
    // attribute of the task.
    EXPECT_EQ(task.taskAttribute(kStartTriggerTerminal).getCoercedValue(), toWide(engine + "/StartTrigger"));
    EXPECT_EQ(task.taskAttribute(kReferenceTriggerTerminal).getCoercedValue().empty(), !row.hasReference);
    EXPECT_EQ(task[2][kPretriggerSamples], row.sharesPretrigger ? 50u : 0u);
    for (const u32 id : kExports) {
      const tAttributeKey<tVector<tCIWString>> key{id};
      EXPECT_EQ(task[0][key].size(), 1u);
      // Both sides are true or both false: a slave's export is emptied exactly when the row lists
      // its ID. The master keeps its export in either case.
      EXPECT_EQ(task[1][key].empty(), std::ranges::count(row.exports, id) == 1) << id;
    }
    EXPECT_THAT(task.all(kSyncDomainStarted), Each(1u));

    // A pause trigger on one slave only is enough for a refusal.
    task[1].set(kPauseTriggerType, kDigitalLevel);
    EXPECT_EQ(task.verify(), row.refusesPause ? -50256 : 0);
    task[1].set(kPauseTriggerType, kNone);
    // One slave departs from the others in one attribute at a time, and only the row's own ID may
    // lead to an error. Each is put back to polling so that it does not disturb the next.
    for (const u32 id : {6177u, 308u, 8803u, 8806u}) {
      task[1].set(tAttributeKey<i32>{id}, kNetworkDMA);
      EXPECT_EQ(task.verify(), id == row.agreement ? -201117 : 0) << id;
      task[1].set(tAttributeKey<i32>{id}, kPolled);
    }
    task[0].set(kStartTriggerType, kAnalogEdge);
    // The analog source lies on Dev3, so the master cannot watch it itself. A strategy that relays
    // turns the master's trigger into a digital edge; the others leave it analog.
    task[0].set(kStartAnalogSource, task[2].channel);
    // The reference trigger set at the beginning is removed, which leaves the start trigger as the
    // one under test.
    task.set(kReferenceTriggerType, kNone);
    EXPECT_EQ(task.verify(), 0);
    EXPECT_EQ(task[0][kStartTriggerType], row.relays ? kDigitalEdge : kAnalogEdge);
    // After all these verifies there are still just two service objects, so a repeated verify does
    // not add to them.
    EXPECT_EQ(getSyncServiceObjectCount(), 2u);

    // The stored connections of the master's bank stop the strategies that share no timebase,
    // while those that share one still pass.
    setStoredValue(task[0].place.banks[0], nKVZODCF100::kSyncConnections, tVector<tWString>{u"Dev2Bank1/port0", u"None", u"NONE"});
    EXPECT_EQ(task.verify(), row.sharesTimebase ? 0 : -201483);
  }
}

TEST(signalStrategies, nameTheMastersEngineAndLeaveTheUsersClock) {
  tTestDevices task;
  // Asking for engine 1 puts te1 into the terminal names in place of the question mark, and no
  // subsystem is then taken on any device.
  task.set(kRequestedTimingEngine, 1);
  // The onboard clock counts as the default whatever its case, so it gives way to the master's
  // clock; PFI0 on Dev3 is a real choice and stays.
  task[1].set(kSampleClockSource, u"onboardclock");
  task[2].set(kSampleClockSource, u"PFI0");
  ASSERT_EQ(task.verify("tBRX_AISyncStrategy"), 0);
  EXPECT_THAT(task.all(kSampleClockSource), ElementsAre("", "/Dev1/te1/SampleClock", "PFI0"));
  // The master alone gets a delay, of 22 ticks.
  EXPECT_THAT(task.all(kStartDelay), ElementsAre(22.0, 0.0, 0.0));
  EXPECT_EQ(task[0][kStartDelayUnits], kTicks);
  EXPECT_THAT(task.all(kSubsystemInUse), Each(kAllOnes));
}

// The trigger makes a detour: Dev3 compares the analog signal, the master starts on Dev3's
// comparison event, and Dev2 starts on the master's start trigger. Dev3 keeps its analog type, but
// compile replaces its source with the master's terminal.
TEST(signalStrategies, relayAnAnalogTriggerOfASlaveAtEachVerify) {
  for (const char* name : {"tBRX_AISyncStrategy", "tBRX_AI_DSASyncStrategy"}) {
    tTestDevices task;
    task.set(kRequestedTimingEngine, 1);
    task.set(kStartTriggerType, kAnalogEdge);
    // Written in capitals to show that the device is found regardless of case, and that the user's
    // spelling comes back unchanged.
    task.set(kStartAnalogSource, u"DEV3Bank1/ai0");
    tStatus2 status;
    task.make(name, status);
    // The second round matters because compile has overwritten Dev3's source; analyzeTiming must
    // bring back the user's channel before it works out the route again.
    for (int verify = 0; verify < 2; ++verify) {
      task.strategy->analyzeTiming(status);
      EXPECT_THAT(task.all(kStartTriggerType), ElementsAre(kDigitalEdge, kDigitalEdge, kAnalogEdge));
      EXPECT_THAT(task.all(kStartTriggerSource), ElementsAre("/Dev3Bank1/AnalogComparisonEvent", "/Dev1/te1/StartTrigger", ""));
      EXPECT_EQ(task[2][kStartAnalogSource], "DEV3Bank1/ai0");
      task.strategy->compile(status);
      EXPECT_EQ(task[2][kStartAnalogSource], "/Dev1/te1/StartTrigger");
    }
    // A reset undoes the relay, and all three devices show the analog trigger as the user set it.
    task.strategy->reset(status);
    EXPECT_THAT(task.all(kStartTriggerType), Each(kAnalogEdge));
    EXPECT_THAT(task.all(kStartAnalogSource), Each("DEV3Bank1/ai0"));
    EXPECT_EQ(status, 0);

    ASSERT_EQ(task.verify(), 0);
    // The master now has no trigger of its own, so nothing is left to relay; the slaves still
    // follow its start terminal, and Dev3 turns digital as well.
    task[0].set(kStartTriggerType, kNone);  // the user's latest word holds
    ASSERT_EQ(task.verify(), 0);
    EXPECT_THAT(task.all(kStartTriggerType), ElementsAre(kNone, kDigitalEdge, kDigitalEdge));
  }
}

TEST(signalStrategies, keepADigitalStartBesideAnAnalogReference) {
  tTestDevices task;
  task.set(kStartTriggerType, kDigitalEdge);
  task.set(kStartTriggerSource, u"/Dev2/PFI0");
  task.set(kStartTriggerEdge, kFalling);
  task.set(kReferenceTriggerType, kAnalogEdge);
  task.set(kReferenceAnalogSource, task[2].channel);
  ASSERT_EQ(task.verify("tBRX_AISyncStrategy"), 0);
  EXPECT_THAT(task.all(kStartTriggerSource), ElementsAre("/Dev2/PFI0", "/Dev1/?/StartTrigger", "/Dev1/?/StartTrigger"));
  // The falling edge belongs to the user's source, which the master alone watches. The slaves
  // follow the master's own start terminal on its rising edge.
  EXPECT_THAT(task.all(kStartTriggerEdge), ElementsAre(kFalling, kRising, kRising));
  // The reference trigger takes the relay through Dev3 and the master while the start trigger
  // stays digital, so the two are handled apart from each other.
  EXPECT_THAT(task.all(kReferenceTriggerSource), ElementsAre("/Dev3Bank1/AnalogComparisonEvent", "/Dev1/?/ReferenceTrigger", ""));
  EXPECT_EQ(task[2][kReferenceAnalogSource], "/Dev1/?/ReferenceTrigger");
}

TEST(signalStrategies, takeTimebaseAndPulseFromWhereTheUserSays) {
  tTestDevices task;
  task[0].remove(kStartTriggerTime);  // then it has no timebase of its own, and nobody joins a domain
  task[1].set(kSyncPulseSource, u"SyncPulse1");
  // Named on a slave, the sample clock timebase still gives way to the shared one; PFI3 on Dev3 is
  // kept, and its rate stays 0 because the strategy does not know it.
  task[1].set(kSampleTimebaseSource, u"SampleClockTimebase");
  task[2].set(kSampleTimebaseSource, u"PFI3");
  ASSERT_EQ(task.verify("tBRX_AI_DSASyncStrategy"), 0);
  // A pulse named on one slave holds for all devices, the master included, and is written out in
  // full with the master's name.
  EXPECT_THAT(task.all(kSyncPulseSource), Each("/Dev1/SyncPulse1"));
  EXPECT_THAT(task.all(kSampleTimebaseSource), ElementsAre("/Dev1Bank1/12.8MHzTimebase", "/Dev1Bank1/12.8MHzTimebase", "PFI3"));
  EXPECT_EQ(task[2][kSampleTimebaseRate], 0.0);
  // With no device in a domain, the service was not called at all.
  EXPECT_EQ(takeServiceFunctions(), "");

  // SyncPulse0 is treated like no choice: the master's source becomes empty again and the slaves
  // get the open name.
  task[1].set(kSyncPulseSource, u"SyncPulse0");
  ASSERT_EQ(task.verify(), 0);
  EXPECT_THAT(task.all(kSyncPulseSource), ElementsAre("", "/Dev1/SyncPulse?", "/Dev1/SyncPulse?"));

  task.strategy.reset();  // it goes before the attributes do
  for (const auto& device : task.devices) device->remove(kSyncPulseSource);
  EXPECT_EQ(task.verify("tBRX_AIMixedSyncStrategy"), -201484);
}

TEST(signalStrategies, alignDelaysAndRates) {
  tTestDevices task;
  task[0].set(kSampleRate, 5e4);
  task[0].set(kFilterDelay, 1e-3);
  task[1].set(kFilterDelay, 2.5e-3);
  task[2].set(kFilterDelay, 2.5e-3);
  task[1].set(kSyncPulseMinimumDelay, 4e-3);
  task.set(kSyncPulseDelay, 3e-3);
  ASSERT_EQ(task.verify("tBRX_AIMixedSyncStrategy"), 0);
  // The longest filter delay is 2.5 ms, so the master with 1 ms waits another 1.5 ms and the
  // slaves wait no longer. Each device ends up at the same total.
  EXPECT_THAT(task.all(kExtraSyncDelay), ElementsAre(testing::DoubleEq(1.5e-3), 0.0, 0.0));
  // Dev2 needs at least 4 ms, more than the 3 ms the user asked for, so all devices are raised to
  // 4 ms.
  EXPECT_THAT(task.all(kSyncPulseDelay), Each(4e-3));
  // The slaves take over the master's rate of 50 kHz.
  EXPECT_THAT(task.all(kSampleRate), Each(5e4));
  EXPECT_EQ(task.taskAttribute(kFilterDelay).getCoercedValue(), 2.5e-3);

  // Now the master is the slowest, and the slaves must wait 3.5 - 2.5 = 1 ms. Its former extra
  // delay is dropped, not added.
  task[0].set(kFilterDelay, 3.5e-3);
  ASSERT_EQ(task.verify(), 0);
  EXPECT_THAT(task.all(kExtraSyncDelay), ElementsAre(0.0, testing::DoubleEq(1e-3), testing::DoubleEq(1e-3)));
}

// By time

TEST(timeStrategies, declineWhatOnlyAWireCanShare) {
  // Each row makes one change to a task that would otherwise pass. The two results are for the
  // clocked and the delta-sigma strategy; kDeclined means that the strategy does not fit, while
  // the other codes are errors.
  struct tRow {
    void (*change)(tTestDevices&);
    i32 clocked, deltaSigma;
  };
  const tRow rows[] = {{[](tTestDevices& task) { task.set(kStartTriggerType, kNone); }, 0, 0},
                       {[](tTestDevices& task) { task[2].set(kStartTriggerType, kDigitalEdge); }, kDeclined, kDeclined},
                       {[](tTestDevices& task) { task.set(kReferenceTriggerType, kTime); }, 0, 0},
                       {[](tTestDevices& task) { task[0].set(kReferenceTriggerType, kTime); }, kDeclined, kDeclined},
                       {[](tTestDevices& task) { task.set(kSampleClockSource, u"ONBOARDclock"); }, 0, 0},
                       {[](tTestDevices& task) { task.set(kSampleClockSource, u"PFI0"); }, kDeclined, 0},
                       {[](tTestDevices& task) { task.set(kSyncPulseType, kDigitalEdge); }, 0, kDeclined},
                       {[](tTestDevices& task) { task.set(kSampleTimebaseSource, u"/Dev1/10MHzTimebase"); }, kDeclined, 0},
                       {[](tTestDevices& task) { task.set(kSampleTimebaseSource, u"/Dev2/10MHzTimebase"); }, kDeclined, kDeclined},
                       {[](tTestDevices& task) { task.set(kSampleTimebaseRate, 12800000.5); }, 0, kDeclined},
                       {[](tTestDevices& task) { task[1].set(kChannelType, kAnalogOutput); }, kDeclined, kDeclined},
                       {[](tTestDevices& task) { task[1].set(kPauseTriggerType, kDigitalLevel); }, 0, -50256},
                       {[](tTestDevices& task) { task[1].set(kInputTransferMechanism, kNetworkDMA); }, -201117, 0},
                       {[](tTestDevices& task) { task[0].set(kSampleRate, 0.0); }, 0, -200077},
                       {[](tTestDevices& task) { task[0].product = &tTestProducts::getModule(); }, -89000, -89000}};
  // Both strategies get a fresh task for each row, so no change carries over to the next. The
  // distance from the first row gives the row number in a message.
  for (const tRow& row : rows)
    for (const auto& [name, result] : {std::pair("tBRXTimeSyncStrategy", row.clocked), std::pair("tBRX_DSATimeSyncStrategy", row.deltaSigma)}) {
      tTestDevices task;
      row.change(task);
      EXPECT_EQ(task.verify(name), result) << name << ", row " << &row - rows;
      EXPECT_THAT(task.all(kNoSyncDomain), Each(0u));
    }
}

TEST(timeStrategies, giveEachDeviceItsOwnTimebaseOfOneRate) {
  // A null source leaves the attribute alone, while an empty one is set as such, and both must
  // give the same result. Rows with an error keep the default empty timebase and rate 0, as
  // nothing may be written then.
  struct tRow {
    const char16_t* source;
    f64 rate;
    i32 result;
    std::string timebase = "";
    f64 sharedRate = 0;
  };
  const tRow rows[] = {{nullptr, 0, 0, "/Dev3/12.8MHzTimebase", 12.8e6},
                       {u"", 0, 0, "/Dev3/12.8MHzTimebase", 12.8e6},
                       {u"12.288mhzTimebase", 0, 0, "/Dev3/12.288MHzTimebase", 12.288e6},
                       {nullptr, 10.24e6, 0, "/Dev3/10.24MHzTimebase", 10.24e6},
                       {u"SampleClockTimebase", 10.24e6, 0, "/Dev3/SampleClockTimebase", 10.24e6},
                       {u"/Dev1/12.288MHzTimebase", 12.8e6, -200308},
                       {u"PFI0", 0, -201088},
                       {nullptr, 12e6, -201089}};
  // The source alone decides the rate, and the rate alone decides the source. Naming 12.288 MHz
  // beside a rate of 12.8 MHz is a conflict, and 12 MHz belongs to no timebase.
  for (const tRow& row : rows) {
    tTestDevices task;
    if (row.source) task[0].set(kSampleTimebaseSource, row.source);
    if (row.rate > 0) task[0].set(kSampleTimebaseRate, row.rate);
    tStatus2 status;
    task.make("tBRX_DSATimeSyncStrategy", status);
    task.strategy->analyzeTiming(status);
    EXPECT_EQ(status, row.result) << &row - rows;
    // The choice was made on Dev1, yet Dev3 names a terminal of its own with the same rate, as no
    // wire joins the devices.
    EXPECT_EQ(task[2][kSampleTimebaseSource], row.timebase);
    EXPECT_EQ(task[2][kSampleTimebaseRate], row.sharedRate);
  }
}

TEST(timeStrategies, placePulseAndStartByWhatTheUserGave) {
  constexpr tJZTimeAbsolute kGiven{0, 3800000100};
  // Both times are subtracted as raw fixed-point bits before the conversion to nanoseconds, so the
  // fraction is not lost in a float.
  const auto offsetOf = [&](const tJZTimeAbsolute& time) {
    return convertFixed64x64ToCount(tFixed64x64(tFixed64x64(time).getBits() - tFixed64x64(kGiven).getBits()), kNanoseconds, kToNearestEven);
  };
  struct tRow {
    bool hasStart, hasPulse;
    i32 timescale;
    i64 pulse, start;  // ns from the given time
  };
  // The pulse comes before the start by the longest filter delay and 0.5 ms more: 1.5 s + 0.0005 s
  // = 1500500000 ns. The start is given and the pulse derived, or the other way round. On the host
  // timescale the derived time differs by 1 ns.
  for (const tRow& row : {tRow{true, false, kDeviceTimescale, -1500500000, 0}, tRow{true, false, kHostTimescale, -1500499999, 0},
                          tRow{false, true, kDeviceTimescale, 0, 1500500000}, tRow{false, true, kHostTimescale, 0, 1500500001}}) {
    tTestDevices task;
    // One slow slave is enough to set the distance for all devices.
    task[1].set(kFilterDelay, 1.5);
    ASSERT_EQ(task.verify("tBRX_DSATimeSyncStrategy"), 0);
    const auto* chosen = task.taskObject.findSettings<nKVOVR100::tUserModeTimeTriggerCoordinatorSettings>();
    // With neither time given, the coordinator is told to wait 4.5005 s, which is 3 s more than
    // the 1.5005 s from pulse to start.
    EXPECT_EQ(std::pair(chosen->coordinator.delaySeconds, chosen->coordinator.delayNanoseconds), std::pair(u64{4}, 500500000u));

    task[0].set(row.hasStart ? kStartTriggerType : kSyncPulseType, kTime);
    task[0].set(row.hasStart ? kStartTriggerTime : kSyncPulseTime, kGiven);
    // The host timescale is left unset in the rows that expect it, which shows that it is the
    // default.
    if (row.timescale != kHostTimescale) task[0].set(row.hasStart ? kStartTriggerTimescale : kSyncPulseTimescale, row.timescale);
    ASSERT_EQ(task.verify(), 0);
    for (const auto& time : task.all(kSyncPulseTime)) EXPECT_EQ(offsetOf(time), row.pulse);
    for (const auto& time : task.all(kStartTriggerTime)) EXPECT_EQ(offsetOf(time), row.start);
    EXPECT_THAT(task.all(kSyncPulseTimescale), Each(row.timescale));
    EXPECT_THAT(task.all(kStartTriggerCoordinatorID), Each(kAllOnes));
    // Only a time on the host timescale needs the correlator, so its failure must not touch the
    // rows on the device timescale.
    failSyncService("timestampCorrelator_correlate", -52020);
    EXPECT_EQ(task.verify(), row.timescale == kHostTimescale ? -209836 : 0);
  }

  tTestDevices task;
  task[1].set(kFilterDelay, 1.5);
  task.set(kStartTriggerType, kTime);
  task.set(kSyncPulseType, kTime);
  task.set(kSyncPulseTime, kGiven);
  // When the user gives both times, the filter delay of 1.5 s must fit between them: 1.499999999 s
  // is refused and exactly 1.5 s passes. The extra 0.5 ms is not demanded here.
  task.set(kStartTriggerTime, fromNanoseconds(3800000101499999999, kSince1904));
  EXPECT_EQ(task.verify("tBRX_DSATimeSyncStrategy"), -209841);
  task[0].set(kStartTriggerTime, fromNanoseconds(3800000101500000000, kSince1904));
  EXPECT_EQ(task.verify(), 0);
  // The pulse is now on the device timescale and the start still on the host's, and two times on
  // different scales are refused.
  task[0].set(kSyncPulseTimescale, kDeviceTimescale);
  EXPECT_EQ(task.verify(), -209837);
}

TEST(timeStrategies, hybridsGiveSignalsToDevicesThatKeepNoTime) {
  struct tRow {
    const char* name;
    bool sharesClock, sharesTimebase;
  };
  for (const tRow& row : {tRow{"tBRXHybridTimeSyncStrategy", true, false}, tRow{"tBRX_DSAHybridTimeSyncStrategy", false, true},
                          tRow{"tBRXMixedHybridTimeSyncStrategy", true, true}}) {
    SCOPED_TRACE(row.name);
    tTestDevices task;
    // Without a start time Dev3 cannot join the domain, so it has to be served by signals.
    task[2].remove(kStartTriggerTime);
    // The master lacks a filter delay, and the hybrids must do without it.
    task[0].remove(kFilterDelay);
    // The second pass gives no name and so reuses the strategy, which must not take its own
    // results for the user's settings.
    for (int verify = 0; verify < 2; ++verify) {
      ASSERT_EQ(task.verify(verify == 0 ? row.name : nullptr), 0);
      EXPECT_THAT(task.all(kSyncDomainStarted), ElementsAre(1u, 1u, 0u));
      EXPECT_THAT(task.all(kStartTriggerType), ElementsAre(kTime, kTime, kDigitalEdge));
      EXPECT_THAT(task.all(kStartTriggerSource), ElementsAre("", "", "/Dev1/?/StartTrigger"));
      EXPECT_THAT(task.all(kSampleClockSource), ElementsAre("", "", row.sharesClock ? "/Dev1/?/SampleClock" : ""));
      EXPECT_EQ(task[2][kSampleTimebaseSource], row.sharesTimebase ? "/Dev1/12.8MHzTimebase" : "");
      EXPECT_EQ(task[1][kSampleTimebaseSource], row.sharesTimebase ? "/Dev2/12.8MHzTimebase" : "");
      EXPECT_THAT(task.all(kSyncPulseSource), ElementsAre("", "", row.sharesTimebase ? "/Dev1/SyncPulse?" : ""));
      // The master's delay is 22 without a shared timebase, 0.5 with both clock and timebase
      // shared, and 0 with the timebase alone. Dev2 has 22 or 0, and Dev3, which starts by signal,
      // has none.
      EXPECT_THAT(task.all(kStartDelay), ElementsAre(!row.sharesTimebase ? 22.0 : row.sharesClock ? 0.5 : 0.0, row.sharesTimebase ? 0.0 : 22.0, 0.0));
    }
    const auto calls = takeSyncServiceCalls();
    // Two devices keep time and two verifies have run, so a count of 2 means that each joined once
    // and the domain was used again.
    EXPECT_EQ(std::ranges::count(calls, tNString("syncDomain_addSyncableDevice"), &tSyncServiceCall::function), 2);

    task[0].set(kStartTriggerType, kDigitalEdge);  // must not silently become a time
    EXPECT_EQ(task.verify(), kDeclined);
  }
}

TEST(timeStrategies, hybridsNeedTwoDevicesThatKeepTimeAndAKindWithSignals) {
  // Relies on the hybrids standing last in the table.
  for (const tKind& kind : std::span(kAllStrategies).last(3)) {
    {
      tTestDevices task;
      // With Dev1 alone keeping time there is nothing to synchronize by time, so the strategy
      // declines. A counter task fails with an error instead.
      task[1].remove(kStartTriggerTime);
      task[2].remove(kStartTriggerTime);
      EXPECT_EQ(task.verify(kind.name), kDeclined);
    }
    EXPECT_EQ(tTestDevices(kCounterInput).verify(kind.name), -50256);
  }
}

// All of them

TEST(strategies, leaveNothingBehindWhenTheServiceFails) {
  // One service function fails at a time. The strategies that need the domain decline, while the
  // one by signals goes on without it and succeeds.
  for (const char* function : {"getCurrentTimescale", "syncDomain_create", "loadResources", "syncDomain_addSyncableDevice", "syncDomain_start",
                               "timestampCorrelator_create", "syncDomain_isCoherent"})
    for (const auto& [name, result] : {std::pair("tBRXTimeSyncStrategy", kDeclined), std::pair("tBRX_DSAHybridTimeSyncStrategy", kDeclined),
                                       std::pair("tBRX_AISyncStrategy", 0)}) {
      SCOPED_TRACE(std::string(name) + ", " + function);
      tTestDevices task;
      failSyncService(function, -52031);
      EXPECT_EQ(task.verify(name), result);
      EXPECT_THAT(task.all(kNoSyncDomain), Each(1u));
      EXPECT_THAT(task.all(kSyncDomainStarted), Each(0u));
      // The signal strategy is the one that still runs, so its devices alone are told that the
      // state of synchronization is unavailable.
      EXPECT_THAT(task.all(kInputSyncLost.status), Each(result == 0 ? 1u : 0u));
      // Repeating the failed setup must neither change the result nor leave more service objects
      // behind each time.
      for (int verify = 0; verify < 3; ++verify) EXPECT_EQ(task.verify(), result);
      EXPECT_LE(getSyncServiceObjectCount(), 2u);
    }
}

TEST(strategies, refuseTasksWithoutClockChannelsOrDevices) {
  for (const tKind& kind : kAllStrategies) {
    SCOPED_TRACE(kind.name);
    tTestDevices task(kind.channelType);
    // One device without a clock is enough to refuse the whole task; giving the clock back mends
    // it without making a new strategy.
    task[1].set(kSampleTimingType, kOnDemand);
    EXPECT_EQ(task.verify(kind.name), -200262);
    task[1].set(kSampleTimingType, kSampleClock);
    EXPECT_EQ(task.verify(), 0);
    task.hasChannels = false;
    EXPECT_EQ(task.verify(kind.name), kDeclined);
    // Devices and their identifiers are cleared together, as the two lists describe the same
    // devices.
    task.devices.clear();
    task.guids.clear();
    EXPECT_EQ(task.verify(kind.name), kDeclined);
  }
}

TEST(strategies, tellOfMissingAttributes) {
  for (const tKind& kind : {kAllStrategies[0], kAllStrategies[2], kAllStrategies[8], kAllStrategies[13]}) {
    // The IDs come from a fresh device, so an attribute added to the test devices is covered
    // without a change here.
    const std::vector<u32> ids = tTestDevices()[0].listIDs();
    int refusals = 0;
    for (const u32 id : ids) {
      tTestDevices task;
      // The attribute is taken from all three devices, so none can stand in for another. The
      // result must be a pass or one of the known codes.
      for (const auto& device : task.devices) device->remove(id);
      const i32 result = task.verify(kind.name);
      EXPECT_THAT(result, testing::AnyOf(0, kDeclined, -89000, -50004, -201484)) << kind.name << " without " << id;
      refusals += result == -89000;
    }
    // At least eight attributes must prove indispensable; otherwise the loop could pass without
    // reaching a refusal.
    EXPECT_GE(refusals, 8) << kind.name;
  }
}

TEST(strategies, leaveTheDevicesAsTheUserSetThemAtAReset) {
  tTestDevices task;
  task.set(kSyncPulseDelay, 5e-3);
  ASSERT_EQ(task.verify("tBRX_DSATimeSyncStrategy"), 0);
  tStatus2 status;
  // An export set for the whole task reaches the devices as the user's wish, so it has to survive
  // the reset.
  task.taskAttribute(kSampleClockExports).setAndCommit(kStateUser, {u"/Dev1/PFI0"}, status);
  task.strategy->reset(status);
  EXPECT_EQ(status, 0);
  // These attributes were set by the strategy and must return to the default state, not merely to
  // a default value.
  for (const u32 id : {5011, 12342, 12598, 12600, 12614, 12615, 12616, 12617, 12637, 12638, 12639})
    EXPECT_EQ(objectCast<nKVVIQ200::tAttributeBase>(task[1].queryTimingAttributePtr(id, status))->getState(), kStateDefault) << id;
  // The delay was the user's from the beginning, so both its state and its value stay.
  EXPECT_EQ(task[2].attribute(kSyncPulseDelay).getState(), kStateUser);
  EXPECT_THAT(task.all(kSyncPulseDelay), Each(5e-3));
  EXPECT_EQ(task[2][kSampleClockExports].size(), 1u);
}

TEST(strategies, answerForTheTaskAsAWhole) {
  tTestDevices task;
  // Two devices lack one attribute each, so the answers below must skip them without an error.
  task[1].remove(kInputSyncLost.status);
  task[2].remove(kStartDelay);
  ASSERT_EQ(task.verify("tBRXTimeSyncStrategy"), 0);
  tStatus2 status;
  tObject* whole = task.strategy->queryInterface(nKVVUX100::classOf<nKVTOQ100::iMultiDeviceTimingExpert>(), status);
  auto* timing = objectCast<nKVTOQ100::iMultiDeviceTimingExpert>(whole);
  auto* devices = objectCast<nKVTOQ100::iMultiDeviceDeviceAttributeAccessor>(whole);
  // Successive queries append to this list, and the expected order is the order of the calls.
  tVector<iAttribute*> found;
  timing->queryTimingAttributePtr(kStartTriggerType, found, status);
  timing->queryTimingAttributePtr(kStartDelay, u"", found, status);
  timing->queryTimingAttributePtr(kSyncPulseDelay, found, status);
  devices->queryDeviceAttributePtr(kInputSyncLost.status, found, status);
  // The start delay comes from Dev1 and Dev2, and the lost-sync status from the two devices other
  // than Dev2. The other two attributes are answered once, by the task itself.
  EXPECT_THAT(found, ElementsAre(&task.taskAttribute(kStartTriggerType), &task[0].attribute(kStartDelay), &task[1].attribute(kStartDelay),
                                 &task.taskAttribute(kSyncPulseDelay), testing::_, &task[2].attribute(kInputSyncLost.status)));
  // No device has this attribute, so the query fails and also empties the list that earlier calls
  // filled.
  devices->queryDeviceAttributePtr(kSyncUnlockBehavior, found, status);
  EXPECT_EQ(status, -200452);
  EXPECT_TRUE(found.empty());
  // The status is cleared first, since the error before would otherwise remain. The start delay
  // cannot be asked for by channel.
  timing->queryTimingAttributePtr(kStartDelay, task[0].channel, found, status.clear());
  EXPECT_EQ(status, -201207);
}

TEST(strategies, answerForTheirMasterAndTellAllDevicesWhatIsSetForTheTask) {
  tTestDevices task;
  task[1].remove(kInputSyncLost.status);
  ASSERT_EQ(task.verify("tBRXTimeSyncStrategy"), 0);
  tStatus2 status;
  auto* whole = objectCast<nKVQRT5X100::iShadowedTimingAttributes>(task.strategy->queryInterface(nKVVUX100::classOf<iAttributeProvider>(), status));
  // A question about the clock or trigger master is answered with the attribute of Dev1 itself,
  // not with that of the task.
  EXPECT_EQ(whole->queryClockMasterTimingAttributePtr(kSampleRate, status), &task[0].attribute(kSampleRate));
  EXPECT_EQ(whole->queryTriggerMasterTimingAttributePtr(kStartDelay, status), &task[0].attribute(kStartDelay));
  EXPECT_EQ(whole->queryBufferAttributePtr(kInputSyncLost.status, u"", status), &task[0].attribute(kInputSyncLost.status));
  tVector<iAttribute*> found;
  whole->queryDeviceAttributePtrErrorOnNoDeviceSupport(kInputSyncLost.status, found, status);
  // Although one channel of Dev2 is named, the segment attribute of all three devices is appended.
  whole->queryDeviceAttributePtr(kSegment, task[1].channel, found, status);
  EXPECT_THAT(found, ElementsAre(&task[0].attribute(kInputSyncLost.status), &task[2].attribute(kInputSyncLost.status), &task[0].attribute(kSegment),
                                 &task[1].attribute(kSegment), &task[2].attribute(kSegment)));

  task.taskAttribute(kSyncPulseDelay).setAndCommit(kStateUser, 0.25, status);
  EXPECT_THAT(task.all(kSyncPulseDelay), Each(0.25));
  nKVVUX100::tTypedStream saved;
  task.strategy->exportTimingAttributes(saved, status);
  EXPECT_TRUE(saved.isAtEnd());  // each device is saved with it
  EXPECT_EQ(status, 0);

  static constexpr nKVVIQ200::tContinuousRangeFlyweight<f64> kUpToOne{0.0, 1.0, 0};
  // Only Dev3 is limited to 1.0, so the value 2.0 below is acceptable to the others and fails on
  // this device alone.
  task[2].attribute(kExtraSyncDelay).setRange(kUpToOne, status);
  // The result tells whether something changed: true for the first 0.5 and false for the second,
  // with no error in either case.
  EXPECT_TRUE(task.taskAttribute(kExtraSyncDelay).setAndCommit(kStateUser, 0.5, status));
  EXPECT_FALSE(task.taskAttribute(kExtraSyncDelay).setAndCommit(kStateUser, 0.5, status));  // all have it
  task.taskAttribute(kExtraSyncDelay).setAndCommit(kStateUser, 2.0, status);
  EXPECT_EQ(std::exchange(status, {}), -200077);
  EXPECT_THAT(task.all(kExtraSyncDelay), Each(0.5));  // what one refuses changes none
  whole->queryDeviceAttributePtrErrorOnNoDeviceSupport(kSyncUnlockBehavior, found, status);
  EXPECT_EQ(status, -200452);
}

TEST(strategies, surviveLackOfMemory) {
  for (const tKind& kind : {kAllStrategies[0], kAllStrategies[2], kAllStrategies[11], kAllStrategies[13]})
    for (const bool isTimeGiven : {false, true}) {
      // The name tells whether the strategy works by time, which decides how the task is prepared.
      const bool isByTime = std::string_view(kind.name).find("Time") != std::string_view::npos;
      // Held in an optional so that each round of the sweep can build a new task and destroy it at
      // the end.
      std::optional<tTestDevices> task;
      EXPECT_EQ(sweepAllocations({.prepare =
                                      [&] {
                                        task.emplace();
                                        // The strategies by time tried here are hybrids, and one
                                        // device without a start time makes them use their signals
                                        // too.
                                        if (isByTime) (*task)[2].remove(kStartTriggerTime);
                                        if (!isByTime) task->set(kStartTriggerType, kAnalogEdge);
                                        // Comes after the analog trigger and replaces it, so the
                                        // order of these two lines matters.
                                        if (isTimeGiven) task->set(kStartTriggerType, kTime);
                                        (*task)[0].set(kStartTriggerTime, {0, 3800000100});
                                        task->set(kStartAnalogSource, (*task)[2].channel);
                                        task->set(kSampleClockExports, {u"/Dev1/PFI0"});
                                      },
                                  .work =
                                      [&](tStatus2& status) {
                                        // A strategy left from an earlier attempt is kept and
                                        // verified again; only a missing one is made.
                                        if (!task->strategy) task->make(kind.name, status);
                                        if (task->strategy) status.setCode(task->verify(), "test");
                                        // Whether or not the work succeeds, a start time chosen by
                                        // the user must remain the master's trigger type.
                                        EXPECT_TRUE(!isTimeGiven || (*task)[0][kStartTriggerType] == kTime);
                                      },
                                  .observe =
                                      [&] {
                                        // The state is gathered into one string from the service
                                        // objects, the sources on all devices and the started
                                        // domains, so that a leftover in any of them shows up.
                                        std::string seen = std::to_string(getSyncServiceObjectCount());
                                        for (const auto key : {kStartTriggerSource, kStartAnalogSource, kSampleClockSource, kSampleTimebaseSource,
                                                               kSyncPulseSource, kDeviceTimescaleURI})
                                          seen += testing::PrintToString(task->all(key));
                                        return seen + testing::PrintToString(task->all(kSyncDomainStarted));
                                      },
                                  .cleanUp = [&] { task.reset(); },
                                  .stride = 7}),
                "")
          << kind.name;
    }
}
}
}
