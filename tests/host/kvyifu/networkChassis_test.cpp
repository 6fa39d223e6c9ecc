#include "kvyif/networkChassis.h"

#include <gmock/gmock.h>

#include "kvgufu/clock.h"
#include "kvgufu/iDeviceTree.h"
#include "kvyif/hostTest.h"
#include "kvzodcf/hostTest.h"

using namespace nKVYIF100;

namespace {
struct networkChassis : testing::Test {
  ~networkChassis() override {
    nHostTest::clearNetworkChassis();
    nHostTest::clearConfiguration();
    nHostTest::clearDeviceTree();
  }
  nKVJOXT100::tStatus2 status;
  const nHostTest::tConfiguredDevice device = nHostTest::addConfiguredDevice(u"Dev1", 0x7943);
};

TEST_F(networkChassis, tellsOfItselfWhileOnline) {
  tChassisConfiguration configuration(status);
  tChassisReserver::getChassisConfigurationObject(device.device, 1000, configuration, status);
  EXPECT_THAT(configuration.slots, testing::ElementsAre(0x7942, 0x7942));
  EXPECT_EQ(configuration.firmwareVersion.toString(), "17.1.0d0");
  tNString address;
  tChassisIPAddressRetriever::getChassisIPAddressString(device.device, address, status, 0);
  EXPECT_EQ(address, "10.0.0.1");
  EXPECT_EQ(tChassisIPAddressRetriever::getChassisIPAddress(device.device, status, 0), 0x0100000Au);
  EXPECT_EQ(status, 0);

  nHostTest::getNetworkChassis(device.device).isOnline = false;
  EXPECT_EQ(tChassisIPAddressRetriever::getChassisIPAddress(device.device, status, 0), 0u);
  EXPECT_EQ(status, -201250);
  tChassisReserver::unreserveChassis(nKVVUX100::tGUID::createNew(0), 1000, 0, status.clear());
  EXPECT_EQ(status, -200324);
}

TEST_F(networkChassis, isReservedByOneHost) {
  const nHostTest::tManualClock clock;
  const tJZTimeAbsolute start = tGUFSysInfo::getTime();
  nHostTest::tNetworkChassis& chassis = nHostTest::getNetworkChassis(device.device);
  EXPECT_EQ(tChassisReserver::getChassisReservationState(device.device, 1000, status), nKVHUV100::kReservedByThisHost);
  tChassisReserver::unreserveChassis(device.device, 1000, 0, status);
  EXPECT_EQ(tChassisReserver::getChassisReservationState(device.device, 1000, status), nKVHUV100::kNotReservedByThisHost);
  chassis.busyCount = 2;
  for (int i = 0; i < 2; ++i) {
    tChassisReserver::reserveChassis(device.device, 1, 5000, {}, 0, status);
    EXPECT_EQ(status, -201401);
    status.clear();
  }
  EXPECT_EQ(tGUFSysInfo::getTime().seconds - start.seconds, 1);  // each failure takes its time
  tChassisReserver::reserveChassis(device.device, 1, 5000, {}, 0, status);
  EXPECT_EQ(chassis.holder, nHostTest::kHeldByThisHost);
  EXPECT_EQ(status, 0);
}

TEST_F(networkChassis, isListedOnce) {
  tChassisReserver::addChassis(0x7943, u"{A}", 1, u"old", 0, status);
  tChassisReserver::addChassis(0x7943, u"{A}", 2, u"new", 0, status);
  ASSERT_EQ(nHostTest::getListedChassis().size(), 1u);
  EXPECT_EQ(nHostTest::getListedChassis()[0].address, 2u);
  tChassisReserver::removeChassis(0x7943, u"{A}", status);
  EXPECT_TRUE(nHostTest::getListedChassis().empty());
}
}
