/*
 * Runs the network chassis initializer against simulated hardware and checks what it sends, who
 * holds the device afterwards and which reservation values are stored. Bring-up reads those
 * values, carries out a pending request, connects and writes the outcome back, so that one run
 * sets the conditions for the next. Failing to connect costs a real chassis its reservation but is
 * not reported as an error; what goes wrong earlier is reported.
 */
#include <gmock/gmock.h>
#include "kvgufu/iDeviceTree.h"
#include "kvgufu/windows.h"
#include "names.h"
#include "tTestWorld.h"

using namespace nHostTest;
using namespace nKVHARLEK_1_0;
using namespace nKVZODCF100;

namespace {
constexpr char kDispatcher[] = "nKVOVR100::tBRXCartridgeDetectionThreadBrokerDispatcher";

class aNetworkChassis : public testing::Test {
 protected:
  void configure(bool isSimulated = false) {
    device = hardware.addDevice(u"Dev1", 0x7945, isSimulated).device;
    network = &getNetworkChassis(device);
  }
  // Each call uses a new initializer and a new proxy, like a fresh start of the device; only
  // stored values, simulated hardware and process-wide state carry over.
  tNString bringUp() {
    const tRecorder recorder;
    const std::unique_ptr<nKVWAJ100::iDriverInitializer> initializer(
        nKVVUX100::newInstanceAs<nKVWAJ100::iDriverInitializer>("nKVOVR100::tPardoxDriverInitializer", status));
    tDriverProxy proxy(device, status);
    initializer->initialize(proxy, status);
    // Picks out the four address bytes sent with request 3. Without such a request the address of
    // an earlier run stays.
    for (const tRecordedRequest& request : recorder.getRequests())
      if (request.code == 3 && request.request.size() == 4) address = request.request;
    return recorder.listRequests();
  }
  i64 stored(u32 id) const { return std::get<i64>(*tObjectTable::getInstance().findValue(device, id)); }

  // Built first and destroyed last, so it outlasts the hardware and the clock.
  const tLentObjects lent;
  tManualClock clock;
  tSimulatedHardware hardware;
  tGUID device;
  tNetworkChassis* network = nullptr;
  tVector<u8> address;
  tStatus2 status;
};
using aNetworkChassisDeathTest = aNetworkChassis;
}

TEST_F(aNetworkChassis, comesUpReservedAsItWas) {
  configure();
  network->holder = kHeldByNobody;
  // The number must reach the device's node in the tree as four bytes, lowest first: 77, 0, 0, 0.
  setStoredValue(device, kDeviceTreeValue, i64{77});
  EXPECT_EQ(bringUp(),
            "device 19, device 11, device 8, tBRXCartridgeDetectionThreadBrokerDispatcher 5, device 3, device 32, "
            "tBRXCartridgeDetectionThreadBrokerDispatcher 4");
  EXPECT_EQ(status, 0);
  EXPECT_EQ(network->holder, kHeldByThisHost);
  EXPECT_THAT(address, testing::ElementsAre(10, 0, 0, 1));
  EXPECT_EQ(stored(kReservedFlag), 1);

  tVector<iDeviceNode*> nodes;
  tVector<u8> value;
  iDeviceTree::getDeviceTree(status)->getNodes(kDeviceTreeAllNodes, nodes, status);
  nodes[0]->getProperty(kDeviceNodeAttribute, value, status);
  EXPECT_THAT(value, testing::ElementsAre(77, 0, 0, 0));
}

TEST_F(aNetworkChassis, carriesOutWhatWasAskedFor) {
  // 15955 takes the reservation and 15956 gives it up, whatever the stored flag said; 15954 leaves
  // things as they were. Each run ends with 15954 stored, so that a request is carried out once
  // and not at every start. Losing to another host clears the flag but is no error.
  const struct {
    i32 request;
    tChassisHolder holder;
    bool wasReserved;
    tChassisHolder newHolder;
    bool isReserved;
  } cases[] = {{15955, kHeldByNobody, false, kHeldByThisHost, true},
               {15955, kHeldByAnotherHost, false, kHeldByAnotherHost, false},
               {15956, kHeldByThisHost, true, kHeldByNobody, false},
               {15954, kHeldByNobody, false, kHeldByNobody, false}};
  configure();
  for (const auto& one : cases) {
    setStoredValue(device, kReservationRequest, i64{one.request});
    setStoredValue(device, kReservedFlag, i64{one.wasReserved});
    network->holder = one.holder;
    bringUp();
    EXPECT_EQ(std::tuple(status.getCode(), network->holder, stored(kReservedFlag), stored(kReservationRequest)),
              std::tuple(0, one.newHolder, i64{one.isReserved}, i64{15954}));
  }
}

TEST_F(aNetworkChassis, isNotReservedAnyMoreWhenItDoesNotConnect) {
  configure();
  const auto expectRelease = [&](const char* step) {
    const tNString requests = bringUp();
    EXPECT_EQ(std::tuple(status.getCode(), stored(kReservedFlag)), std::tuple(0, i64{0})) << step;
    // The failed run has cleared the flag, so without setting it again the next run would not try
    // to reserve at all.
    setStoredValue(device, kReservedFlag, i64{1});
    bringUp();  // the next try works
    EXPECT_EQ(std::tuple(status.getCode(), stored(kReservedFlag)), std::tuple(0, i64{1})) << step;
    return requests;
  };
  for (const u32 code : {3u, 32u}) {
    hardware.failRequest("device", code, -50999);
    expectRelease("request");
  }
  // Detection fails when the device is already connected, so request 2 has to follow to undo the
  // connection.
  hardware.failRequest(kDispatcher, 4, -50999);
  EXPECT_TRUE(expectRelease("detection").ends_with("device 2"));
  // A chassis that cannot detect its modules is treated like one that failed to connect.
  hardware.getChassis(device).hasModuleDetection = false;
  bringUp();
  EXPECT_EQ(std::tuple(status.getCode(), stored(kReservedFlag)), std::tuple(0, i64{0}));
}

TEST_F(aNetworkChassis, reportsWhatItCannotComeUpWithout) {
  configure();
  // These steps come before the reservation, and their failures are reported to the caller.
  for (const u32 code : {19u, 11u, 8u}) {
    hardware.failRequest("device", code, -50999);
    bringUp();
    EXPECT_EQ(status, -50999);
    status.clear();
  }
  hardware.failRequest(kDispatcher, 5, -50999);
  bringUp();
  EXPECT_EQ(status, -50999);
  status.clear();
  // The damage done from here on stays in place. Each later case is met at an earlier step of the
  // bring-up, so it hides the ones before it.
  setStoredValue(device, kReservedFlag, tWString());                                                 // no number
  EXPECT_TRUE(bringUp().ends_with("Dispatcher 5, tBRXCartridgeDetectionThreadBrokerDispatcher 2"));  // unregistered again
  EXPECT_EQ(status, -201266);
  status.clear();
  hardware.setReply("device", 11, 0x7944);  // a module
  EXPECT_EQ(bringUp(), "device 19, device 11");
  EXPECT_EQ(status, -223747);
  status.clear();
  // Sending nothing shows that the device tree is dealt with before the first request.
  setStoredValue(device, kDeviceTreeValue, tWString());  // no number
  EXPECT_EQ(bringUp(), "");
  EXPECT_EQ(status, -201266);
  status.clear();
  clearDeviceTree();
  EXPECT_EQ(bringUp(), "");
  EXPECT_EQ(status, -50202);
}

TEST_F(aNetworkChassis, readsItsTimeoutAtEachBringUp) {
  constexpr char16_t kParameters[] = u"SYSTEM\\CurrentControlSet\\Services\\kvovrk\\Parameters", kName[] = u"ConnectionTimeout";
  configure();
  network->holder = kHeldByAnotherHost;
  const tTimerTimebaseEfficient timer(status);
  // Must go by the same manual clock as the initializer for the elapsed time to match exactly.
  for (const u32 timeout : {70, 30}) {
    setRegistryDword(kParameters, kName, timeout);
    // The run before gave the reservation up when its time ran out; without the flag there would
    // be nothing to wait for.
    setStoredValue(device, kReservedFlag, i64{1});
    const u64 start = timer.read(status);
    bringUp();
    EXPECT_EQ(std::tuple(status.getCode(), timer.read(status) - start), std::tuple(0, u64{timeout}));
  }

  // A text where a number is expected stops the bring-up before any request, and unlike a failed
  // connection it leaves the flag alone.
  setRegistryText(kParameters, kName, u"soon");
  setStoredValue(device, kReservedFlag, i64{1});
  EXPECT_EQ(bringUp(), "");
  EXPECT_EQ(std::tuple(status.getCode(), stored(kReservedFlag)), std::tuple(kStatusNotFound, i64{1}));  // the next start may try again
}

TEST_F(aNetworkChassis, needsNoNetworkWhenItIsSimulated) {
  configure(true);
  EXPECT_EQ(bringUp(), "device 19, device 8, device 3, device 32");
  // There is no network to address, so request 3 carries zeros.
  EXPECT_THAT(address, testing::ElementsAre(0, 0, 0, 0));
  // The simulated chassis is disconnected again with request 2, still without an error.
  hardware.getChassis(device).hasModuleDetection = false;
  EXPECT_EQ(bringUp(), "device 19, device 8, device 3, device 32, device 2");
  EXPECT_EQ(status, 0);
  // Unlike on a real chassis, a failure to connect is reported here.
  hardware.failRequest("device", 3, -50999);
  EXPECT_EQ(bringUp(), "device 19, device 8, device 3, device 2");
  EXPECT_EQ(status, -50999);
}

// A process of its own: only its first reservation tries again.
TEST_F(aNetworkChassisDeathTest, waitsForTheNetworkOnlyWhenTheHostStarts) {
  // In this style the child process starts the test program anew, so it has not made any
  // reservation yet.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  configure();
  const auto reserveTwice = [&] {
    bool isRight = true;
    for (const i64 isReserved : {1, 0}) {
      // Four busy answers are outlasted by the first bring-up of the process, which ends reserved.
      // The second meets the same four, does not keep trying and loses the flag.
      network->busyCount = 4;
      bringUp();
      isRight = isRight && stored(kReservedFlag) == isReserved && status == 0;
    }
    // Leaves without running destructors or the rest of the test. Code 7 stands for the right
    // outcome, so an ordinary exit with 0 cannot pass for it.
    std::_Exit(isRight ? 7 : 1);
  };
  EXPECT_EXIT(reserveTwice(), testing::ExitedWithCode(7), "");
  const auto runOutOfTime = [&] {
    network->busyCount = 1000;
    bringUp();
    // Even the first reservation gives up: 1000 - 990 = 10 tries were made.
    std::_Exit(stored(kReservedFlag) == 0 && network->busyCount == 990 ? 7 : 1);
  };
  EXPECT_EXIT(runOutOfTime(), testing::ExitedWithCode(7), "");
}
