/*
 * Runs the timestamp correlation, the two coordinators and the chassis sync monitor on simulated
 * hardware, with a fake peer at the far end of their calls. The fixture starts a sync domain. Then
 * make() creates a supervisor by class name, initializes and connects it, and numeric control
 * codes drive it. What a supervisor tells its neighbour lands in the peer's fields, which the
 * tests compare with worked-out values. The monitor has a thread of its own, so its tests wait for
 * recorded service calls or for the peer's counter before they judge.
 */
#include <gmock/gmock.h>
#include <thread>
#include "kvnuhsapi/hostTest.h"
#include "tSyncDomain.h"
#include "tTestWorld.h"
#include "tTimestampCorrelationSupervisor.h"
#include "times.h"

namespace nHostTest {
namespace {
using namespace nKVOVR100;
using nKVWAJ100::iPrimitiveSupervisor;

struct tPeer : iPrimitiveSupervisor {  // on the kernel side
  void initialize(const nKVWAJ100::iPrimitiveSettings&, tObject*, tStatus2&) override {}
  void updateSettings(const nKVWAJ100::iPrimitiveSettings&, tStatus2&) override {}
  void control(u32 code, tControlBlock* request, tControlBlock* reply, tStatus2& status) override {
    if (code == 1200) ++losses;
    if (code == 1300) ticks.push_back(request->readU64(status));
    if (code == 1001)
      for (const i64 time : times) reply->writeI64(time, status);
    // Set after the work for the code, so a peer told to fail has still counted the loss or kept
    // the tick.
    status.setCode(result, "test");
  }
  // Atomic because the monitor's thread raises it while the test polls it.
  std::atomic<int> losses = 0;
  std::vector<u64> ticks;
  i64 times[2] = {};
  i32 result = 0;
};

// A device in a running domain. Primitive 0 is the peer, and the supervisors follow as they are made.
struct syncSupervisors : testing::Test, nKVWAJ100::iSupervisorLookup {
  syncSupervisors() {
    const tGUID device = hardware.addDevice(u"Dev1", 0x7945).device;
    domain.create(u"", device, status);
    domain.start(u"", {&device, 1}, status);
    domain.createCorrelator(status);
  }
  iPrimitiveSupervisor* getPrimitiveSupervisor(u32 id, tStatus2&) override {
    // Ids follow the order of the make() calls: id 1 is made[0], and an id past the end finds
    // nothing.
    return id == 0 ? &peer : id <= made.size() ? made[id - 1].get() : nullptr;
  }
  iPrimitiveSupervisor& make(const char* className, const nKVWAJ100::iPrimitiveSettings& settings) {
    // The status is cleared first, so what it holds afterwards comes from this supervisor.
    // References returned earlier stay valid when the vector grows, as it moves the pointers and
    // not the objects.
    made.emplace_back(nKVVUX100::newInstanceAs<iPrimitiveSupervisor>(tNString("nKVOVR100::") + className, status.clear()));
    made.back()->initialize(settings, nullptr, status);
    made.back()->connect(*this, status);
    return *made.back();
  }
  static i32 send(iPrimitiveSupervisor& supervisor, u32 code) {
    tStatus2 own;
    supervisor.control(code, nullptr, nullptr, own);
    return own;
  }
  iPrimitiveSupervisor& makeMonitor(u32 isCoherent = 1) {
    tBRXChassisSyncMonitorSettings settings;
    settings.watchedID = 0;
    settings.syncDomainURI = domain.getURI();
    settings.isCoherent = isCoherent;
    // Drops the calls recorded so far, so that those of an earlier monitor cannot satisfy
    // awaitQuery().
    takeSyncServiceCalls();
    return make("tBRXChassisSyncMonitorSupervisor", settings);
  }
  static void awaitQuery() {
    while (takeSyncServiceCalls().empty()) std::this_thread::yield();
  }

  tManualClock clock{{0, kSecondsFrom1904To1970 + 10}};
  tSimulatedHardware hardware;
  tStatus2 status;
  nKVOVX100::tSyncDomain domain;
  tPeer peer;
  std::vector<std::unique_ptr<iPrimitiveSupervisor>> made;
};

TEST_F(syncSupervisors, timestampsAreCorrelatedToTheNanosecond) {
  constexpr i64 kTaken = 1717155200999999999, kFallback = 1500000000;  // an f64 would round the first up to a full second
  struct tRow {
    u32 timescale, isUncorrelated;
    i32 serviceResult, result;
    i64 time;
  };
  peer.times[0] = kTaken, peer.times[1] = kFallback;
  // A good correlation gives the taken time, -52020 becomes a warning with the fallback, and
  // -52031 an error without a time. In the last two rows the service is set to fail too, yet the
  // result is 0, because an uncorrelated timestamp or the device timescale does not depend on it.
  for (const tRow& row :
       {tRow{kHostTimescale, 0, 0, 0, kTaken}, tRow{kHostTimescale, 0, -52020, 209804, kFallback}, tRow{kHostTimescale, 0, -52031, -209836, 0},
        tRow{kHostTimescale, 1, -52031, 0, kTaken}, tRow{kDeviceTimescale, 0, -52031, 0, kTaken}}) {
    tTimestampCorrelationSettings settings;
    settings.timestampID = 0;
    settings.deviceTimescaleURI = domain.getDeviceTimescale();
    settings.systemTimescaleURI = domain.getSystemTimescale();
    settings.timescale = row.timescale;
    settings.isUncorrelated = row.isUncorrelated;
    iPrimitiveSupervisor& correlation = make("tTimestampCorrelationSupervisor", settings);
    failSyncService("timestampCorrelator_correlate", row.serviceResult, row.serviceResult != 0);
    tJZTimeAbsolute time;
    tControlBlock request(4, status), reply(&time, sizeof time);
    reply.clear();
    correlation.control(1002, &request, &reply, status);
    EXPECT_EQ(status, row.result);
    EXPECT_EQ(time, row.time ? fromNanoseconds(static_cast<u64>(row.time), kSince1970) : tJZTimeAbsolute());
    EXPECT_EQ(send(correlation, 1002), -50004);
    EXPECT_EQ(send(correlation, 1), -50256);
  }
}

TEST_F(syncSupervisors, coordinatorsChooseATimeAtTheCommitAndBeforeEachLaterStart) {
  tUserModeTimeTriggerCoordinatorSettings ofStart;
  tUserModeTimeSyncPulseCoordinatorSettings ofPulse;
  // The clock stands 10 s after 1970. Adding 3 s and 200000050 ns gives 13.20000005 s, or
  // 132000000.5 ticks of 100 ns, which becomes 132000001. The pulse leads by 9766 ns, or 97.66
  // ticks, and comes 98 ticks earlier.
  ofStart.coordinator = {0, domain.getDeviceTimescale(), 3, 200000050, 100};
  ofPulse.coordinator = {0, domain.getDeviceTimescale(), 0, 9766, 100};
  ofPulse.timeTriggerCoordinatorID = 1;
  iPrimitiveSupervisor &start = make("tUserModeTimeTriggerCoordinatorSupervisor", ofStart),
                       &pulse = make("tUserModeTimeSyncPulseCoordinatorSupervisor", ofPulse);
  // Code 1 chooses the time that the first 4100 uses, so three rounds give two pairs of ticks. The
  // second 4100 comes 900 ms after the commit, hence 9000000 ticks later.
  for (const u32 code : {1, 4100, 4100}) {
    EXPECT_EQ(send(start, code) | send(pulse, code), 0);
    clock.advance(450);
  }
  EXPECT_THAT(peer.ticks, testing::ElementsAre(132000001, 132000001 - 98, 141000001, 141000001 - 98));
  EXPECT_EQ(send(start, 2), -50256);

  ofStart.coordinator.tickPeriod = 0;
  EXPECT_EQ(send(make("tUserModeTimeTriggerCoordinatorSupervisor", ofStart), 1), -50150);
  // Id 0 is the peer, which is no trigger coordinator, so making the supervisor already fails and
  // its commit sends no tick.
  ofPulse.timeTriggerCoordinatorID = 0;
  iPrimitiveSupervisor& lone = make("tUserModeTimeSyncPulseCoordinatorSupervisor", ofPulse);
  EXPECT_EQ(status, -89000);
  EXPECT_EQ(send(lone, 1), -50004);
  EXPECT_EQ(peer.ticks.size(), 4u);
}

TEST_F(syncSupervisors, monitorTellsOfALossOnceForEachStart) {
  iPrimitiveSupervisor& monitor = makeMonitor();
  const tJZTimeAbsolute before = tGUFSysInfo::getTime();
  EXPECT_EQ(send(monitor, 2), 0);
  awaitQuery();
  EXPECT_EQ(peer.losses, 0);
  // Set while the domain is still coherent, so that the report of the loss meets the failure and
  // the stop can hand it on.
  peer.result = -200324;
  setSyncDomainsCoherent(false);
  while (peer.losses == 0) std::this_thread::yield();
  EXPECT_EQ(send(monitor, 3), -200324);
  EXPECT_EQ(peer.losses, 1);
  EXPECT_EQ(tGUFSysInfo::getTime(), before);

  peer.result = 0;
  // A domain that had lost its coherence before the start is reported without a query.
  iPrimitiveSupervisor& lostBefore = makeMonitor(0);
  EXPECT_EQ(send(lostBefore, 2) | send(lostBefore, 3), 0);
  EXPECT_EQ(peer.losses, 2);
  EXPECT_TRUE(takeSyncServiceCalls().empty());
}

TEST_F(syncSupervisors, monitorKeepsAFailedQueryForTheStop) {
  iPrimitiveSupervisor& monitor = makeMonitor();
  failSyncService("syncDomain_isCoherent", -52031);
  EXPECT_EQ(send(monitor, 2), 0);
  awaitQuery();
  // The service's -52031 comes out translated, and a failed query does not count as a loss.
  EXPECT_EQ(send(monitor, 3), -209836);
  EXPECT_EQ(peer.losses, 0);
}

TEST_F(syncSupervisors, monitorEndsItsThreadWhicheverWayItIsLeft) {
  iPrimitiveSupervisor& monitor = makeMonitor();
  // A stop before the first start is accepted, while a second stop after a run is an error.
  EXPECT_EQ(send(monitor, 3), 0);
  EXPECT_EQ(send(monitor, 2) | send(monitor, 3), 0);
  EXPECT_EQ(send(monitor, 3), -50150);
  EXPECT_EQ(send(monitor, 2) | send(monitor, 2), 0);
  std::thread([&] { monitor.abort(status); }).join();
  EXPECT_EQ(send(monitor, 3), 0);
  EXPECT_EQ(send(monitor, 4), -50256);

  EXPECT_EQ(send(monitor, 2), 0);
  // Neither of these two monitors gets a stop: the first is left by disconnect(), the second by
  // its destruction in pop_back().
  monitor.disconnect(status);
  EXPECT_EQ(send(makeMonitor(), 2), 0);
  made.pop_back();
  setSyncDomainsCoherent(false);
  std::this_thread::sleep_for(std::chrono::milliseconds(120));  // two queries of a thread that was left running
  EXPECT_EQ(peer.losses, 0);

  // A start that gets no memory has to answer with an error code.
  const tFailAllocations none;
  EXPECT_EQ(send(monitor, 2), -50352);
}
}
}
