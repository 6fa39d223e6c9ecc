/*
 * Detects sync cables between modules with counter tasks, on lines that the test connects itself.
 * detect() passes the ports to the client, clears the status before each attempt and insists that
 * no task is left, whether the attempt succeeds or not. The recorded task calls show which
 * counters were used. Failure, abort and creation by class name are tested as well.
 */
#include "tBRXSyncDeviceClient.h"
#include <gmock/gmock.h>
#include "kvqyai/hostTest.h"
#include "tTestWorld.h"
#include <thread>

using namespace nKVOVR100;
using namespace nHostTest;
using testing::ElementsAre;

namespace {
class syncDetection : public testing::Test {
 protected:
  syncDetection() {
    world.hardware.addChassis(u"Dev2", 0x7945, {0x7944});
    // Empties the record, so that a test sees only its own calls.
    takeTaskCalls();
  }
  // Takes the cables away again, so that the next test starts without any.
  ~syncDetection() override { disconnectLines(); }
  tVector<tCIWString> detect(const std::set<tCIWString>& ports) {
    tVector<tCIWString> connections;
    client.detectSyncConnections(ports, connections, status.clear());
    EXPECT_EQ(getTaskCount(), 0u);
    return connections;
  }
  std::vector<std::string> takeChannels() {  // that were counted on or sent from, in order
    std::vector<std::string> channels;
    // Keeps ten characters from "Dev" on, the length of "Dev1/_ctr0", and passes over calls that
    // don't mention a channel.
    for (const tNString& call : takeTaskCalls())
      if (const std::size_t place = call.find("Dev"); place != call.npos && call.find("channel") != call.npos)
        channels.emplace_back(call.c_str() + place, 10);
    return channels;
  }

  tStatus2 status;
  tTestWorld world{0x7945, {0x7944, 0x7944, 0x7944, 0x7944}};
  tBRXSyncDeviceClient client;
};
}

TEST_F(syncDetection, findsTheCables) {
  connectLines(u"/Dev1Bank1/port1line0", u"/Dev2Bank1/port0line0");
  connectLines(u"/Dev2Bank1/port2line0", u"/Dev1Bank4/port0line0");
  // The outputs are Dev1Bank1/port1 and Dev2Bank1/port2. For the second, all four inputs of Dev1
  // come into question, one more than can be counted at once, so _ctr1 has to serve again at the
  // end.
  const auto connections = detect(
      {u"Dev1Bank1/port0", u"Dev1Bank1/port1", u"Dev1Bank2/port0", u"Dev1Bank3/port0", u"Dev1Bank4/port0", u"Dev2Bank1/port0", u"Dev2Bank1/port2"});
  EXPECT_EQ(status, 0);
  // The result is flat: each output is followed by the input it is cabled to, and ports without a
  // cable are missing.
  EXPECT_THAT(connections, ElementsAre(u"Dev1Bank1/port1", u"Dev2Bank1/port0", u"Dev2Bank1/port2", u"Dev1Bank4/port0"));
  // The second output needs a second pass: only three counters of a chassis can count.
  EXPECT_THAT(takeChannels(), ElementsAre("Dev1/_ctr0", "Dev1/_ctr1", "Dev1/_ctr2", "Dev1/_ctr3", "Dev2/_ctr1", "Dev2/_ctr0", "Dev1/_ctr1",
                                          "Dev1/_ctr2", "Dev1/_ctr3", "Dev1/_ctr1"));
}

TEST_F(syncDetection, countsOnlyWhereACableCanBe) {
  // Outputs alone, or an input alone, can't make a pair, so no channel is created.
  EXPECT_THAT(detect({u"Dev1Bank1/port1", u"Dev1Bank1/port2"}), testing::IsEmpty());
  EXPECT_THAT(detect({u"Dev1Bank1/port0"}), testing::IsEmpty());
  EXPECT_THAT(takeChannels(), testing::IsEmpty());
  EXPECT_THAT(detect({u"Dev1Bank1/port0", u"Dev1Bank1/port1"}), testing::IsEmpty());  // a module is not cabled to itself
  // The output is still sent from, but nothing counts, as the only input is on the same module.
  EXPECT_THAT(takeChannels(), ElementsAre("Dev1/_ctr0"));
  EXPECT_EQ(status, 0);
}

TEST_F(syncDetection, leavesNoTaskBehindWhenItFails) {
  world.hardware.addChassis(u"Dev3", tTestProducts::kChassis, {tTestProducts::kModule});  // its counters serve only its modules
  connectLines(u"/Dev1Bank1/port1line0", u"/Dev1Bank2/port0line0");
  detect({u"Dev1Bank1/port1", u"Dev1Bank2/port0", u"Dev3Bank1/port0"});
  EXPECT_LT(status, 0);
  disconnectLines();
  // The same client must work again after the failure, and finds nothing now that the cable is
  // gone.
  EXPECT_THAT(detect({u"Dev1Bank1/port1", u"Dev1Bank2/port0"}), testing::IsEmpty());
  EXPECT_EQ(status, 0);

  takeTaskCalls();
  detect({u"Dev1Bank1/port0", u"Dev1Bank1/port1", u"port2"});
  EXPECT_EQ(status, kStatusUnexpected);
  // An abort without a running detection is kept for the next one, which ends with -201452 before
  // it makes any task call. This uses the abort up, and the one after it succeeds.
  client.abortSyncConnectionDetection(status.clear());
  detect({u"Dev1Bank1/port1", u"Dev1Bank2/port0"});
  EXPECT_EQ(status, -201452);
  EXPECT_THAT(takeTaskCalls(), testing::IsEmpty());
  detect({u"Dev1Bank1/port1", u"Dev1Bank2/port0"});
  EXPECT_EQ(status, 0);
}

TEST_F(syncDetection, canBeAbortedFromAnotherThreadAtAnyTime) {
  // Has a status of its own, as the fixture's is in use by the detecting thread. The end of the
  // test requests the stop and joins the thread while the client still exists.
  const std::jthread aborter([&](const std::stop_token& end) {
    for (tStatus2 own; !end.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(500))) client.abortSyncConnectionDetection(own);
  });
  for (u32 i = 0; i < 50; ++i) {
    detect({u"Dev1Bank1/port1", u"Dev1Bank2/port0", u"Dev1Bank3/port0", u"Dev1Bank4/port1"});
    // An abort may come during a detection, between two or too late, so both results are right,
    // but no other.
    EXPECT_TRUE(status == 0 || status == -201452) << status.getCode();
  }
}

TEST_F(syncDetection, isOfferedByName) {
  auto* strategy = nKVVUX100::newInstanceAs<nKVHUV100::iSyncConnectionsConfigurationStrategy>("nKVOVR100::tBRXSyncDeviceClient", status);
  ASSERT_TRUE(strategy);
  using nKVHUV100::iRemoteTargetSupportInitialization;
  // This is a second interface of the same object, so only the strategy is deleted, and only after
  // the last call through target.
  auto* target = objectCast<iRemoteTargetSupportInitialization>(
      strategy->queryInterface(nKVVUX100::classOf<iRemoteTargetSupportInitialization>(), status), status);
  ASSERT_TRUE(target);
  target->initializeRemoteTargetSupport(nKVQY100::tURL(u"10.1.2.3"), status);
  nKVVUX100::deleteObject(strategy, status);
  EXPECT_EQ(status, 0);
}
