#include "cartridgeDetection.h"
#include <gtest/gtest.h>
#include "kvvux/tKernelClassLoader.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;

namespace {
constexpr char kDispatcher[] = "nKVOVR100::tBRXCartridgeDetectionThreadBrokerDispatcher";

class theCartridgeDetection : public testing::Test {
 protected:
  ~theCartridgeDetection() override {
    EXPECT_EQ(status, 0);
    EXPECT_EQ(getLoads(), 0u);
  }
  static u32 getLoads() { return getKernelClassLoads("nKVOVR100::tBRXCartridgeDetectionThread"); }

  tSimulatedHardware hardware;
  const tGUID chassis = tGUID::createNew(0), other = tGUID::createNew(0);
  tStatus2 status;
};
}

TEST_F(theCartridgeDetection, keepsItsClassLoadedForRegisteredChassis) {
  const tRecorder recorder;
  registerChassis(chassis, status);
  registerChassis(chassis, status);
  registerChassis(other, status);
  EXPECT_EQ(getLoads(), 2u);
  registerChassisWithoutLoader(chassis, status);
  EXPECT_EQ(getLoads(), 1u);
  startDetection(chassis, status);
  EXPECT_EQ(hardware.isDetectionOn(chassis), 1u);
  unregisterChassis(chassis, status);
  unregisterChassis(chassis, status);
  EXPECT_EQ(hardware.isDetectionOn(chassis), 0u);

  hardware.failRequest(kDispatcher, 2, -50999);  // stays registered
  unregisterChassis(other, status);
  EXPECT_EQ(status, -50999);
  EXPECT_EQ(getLoads(), 1u);
  unregisterChassis(other, status.clear());

  tVector<u32> codes;
  for (const tRecordedRequest& request : recorder.getRequests()) {
    codes.push_back(request.code);
    EXPECT_EQ(request.request.size(), 80u);
  }
  EXPECT_EQ(codes, (std::initializer_list<u32>{1, 1, 1, 5, 4, 2, 2, 2, 2}));
}

TEST_F(theCartridgeDetection, leavesNothingBehindWhenARegistrationFails) {
  hardware.failRequest(kDispatcher, 1, -50999);
  registerChassis(chassis, status);
  EXPECT_EQ(status, -50999);
  EXPECT_EQ(getLoads(), 0u);

  u32 failures = 1;
  for (u32 successes = 0; failures > 0; ++successes) {
    status.clear();
    {
      const tFailAllocations failing(successes, 1);
      registerChassis(chassis, status);
      failures = failing.getFailureCount();
    }
    EXPECT_EQ(getLoads(), status == 0 ? 1u : 0u);
    EXPECT_TRUE(status == 0 || status == kStatusNoMemory);
  }
  EXPECT_EQ(status, 0);
  unregisterChassis(chassis, status);
}

TEST_F(theCartridgeDetection, tellsOfALackOfMemoryOnTheKernelSide) {
  const tGUID withModules = hardware.addDevice(u"Dev1", 0x7945).device;
  u32 failures = 1;
  for (u32 successes = 0; failures > 0; ++successes) {
    const tFailAllocations failing(successes);
    startDetection(withModules, status.clear());
    failures = failing.getFailureCount();
    EXPECT_TRUE(status == 0 || status == kStatusNoMemory) << status.getCode();
  }
}

TEST_F(theCartridgeDetection, reachesOtherHosts) {
  resumeDetection("far", chassis, status);
  EXPECT_EQ(status, -50405);
  hardware.serveHost("far");
  resumeDetection("far", chassis, status.clear());
  EXPECT_EQ(hardware.isDetectionOn(chassis), 1u);
  suspendDetection("", chassis, status);
  EXPECT_EQ(hardware.isDetectionOn(chassis), 0u);
}
