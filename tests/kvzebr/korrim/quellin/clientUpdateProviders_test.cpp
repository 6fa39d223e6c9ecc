#include <gtest/gtest.h>
#include "kvqy/iDAVQClientUpdateResourceProvider.h"
#include "names.h"
#include "tTestWorld.h"

using namespace nHostTest;
using namespace nKVHARLEK_1_0;
using namespace nKVZODCF100;
using nKVQY100::iDAVQClientUpdateResourceProvider;
using tObjects = tVector<IkojObjectEZPtr>;

namespace {
class aClientUpdateProvider : public testing::Test {
 protected:
  ~aClientUpdateProvider() override { EXPECT_EQ(status, 0); }
  std::unique_ptr<iDAVQClientUpdateResourceProvider> make(const char* className) {
    return std::unique_ptr<iDAVQClientUpdateResourceProvider>(nKVVUX100::newInstanceAs<iDAVQClientUpdateResourceProvider>(className, status));
  }
  static tObjects open(std::initializer_list<tGUID> devices) {
    tObjects objects;
    for (const tGUID& device : devices) objects.push_back(openStorageObject(device));
    return objects;
  }
  tSimulatedHardware hardware;
  const tConfiguredDevice first = hardware.addDevice(u"Dev1", 0x7945), second = hardware.addDevice(u"Dev2", 0x7941),
                          simulated = hardware.addDevice(u"Dev3", 0x7943, true);
  tStatus2 status;
};
}

TEST_F(aClientUpdateProvider, keepsTheListOfNetworkChassis) {
  const auto provider = make("nKVOVR100::tPardoxDAVQClientUpdateResourceProvider");
  setStoredValue(first.device, kPropertyChassisText, tWString(u"Lab"));
  setStoredValue(first.device, kPropertyChassisValue, i64{9});
  for (const tGUID& device : {second.device, simulated.device}) {
    setStoredValue(device, kPropertyChassisText, tWString());
    setStoredValue(device, kPropertyChassisValue, i64{0});
  }
  const tObjects all = open({first.device, second.device, simulated.device});
  failStorage(second.device, kPropertyChassisText, -50999);  // does not stop the others
  provider->addResources(open({second.device, first.device, simulated.device}), status);
  failStorage(second.device, kPropertyChassisText, 0);
  tVector<tListedChassis> listed = getListedChassis();
  ASSERT_EQ(listed.size(), 1u);
  EXPECT_EQ(std::tuple(listed[0].productNumber, listed[0].address, listed[0].text, listed[0].value),
            std::tuple(0x7945u, 0x0100000Au, tWString(u"Lab"), 9u));
  EXPECT_EQ(listed[0].chassisName, toWide("{" + std::string(first.device.toString().c_str()) + "}"));

  provider->refreshResources(all, status);
  EXPECT_EQ(getListedChassis().size(), 2u);
  provider->removeResources(all, status);
  EXPECT_EQ(getListedChassis().size(), 0u);
}

TEST_F(aClientUpdateProvider, listsAChassisAgainWhenItsReservationIsAskedFor) {
  const auto provider = make("nKVOVR100::tPardoxDAVQClientUpdateResourceProvider");
  setStoredValue(first.device, kPropertyChassisText, tWString());
  setStoredValue(first.device, kPropertyChassisValue, i64{0});
  const auto modify = [&](u32 property, i64 request) {
    setStoredValue(first.device, kReservationRequest, request);
    tVector<nKVQY100::tResourceModification> modifications;
    modifications.push_back({openStorageObject(first.device), tVector<u32>(1, property)});
    provider->modifyResources(modifications, status);
    return getListedChassis().size();
  };
  EXPECT_EQ(modify(kPropertyPresent, 15955), 0u);
  EXPECT_EQ(modify(kPropertyReservationRequest, 15954), 0u);
  EXPECT_EQ(modify(kPropertyReservationRequest, 15955), 1u);
  const auto& parts = std::get<tVector<tGUID>>(*tObjectTable::getInstance().findValue(first.device, kPropertyNetworkChildren));
  setStoredValue(parts[0], kPropertyIPv4Address, tWString(u"10.0.1"));
  EXPECT_EQ(modify(kPropertyReservationRequest, 15956), 0u) << "without an address";
}

TEST_F(aClientUpdateProvider, tellsPresentDevicesOfTheirCables) {
  const auto provider = make("nKVOVR100::tBRXSyncDAVQClientUpdateResourceProvider");
  const auto setCables = [](const tGUID& device, std::initializer_list<tWString> cables) {
    setStoredValue(device, kSyncConnections, tVector<tWString>(cables.begin(), cables.end()));
  };
  setCables(first.device, {u"None", u"Dev2Bank1/port2"});
  setCables(second.device, {u"nonsense"});
  setCables(simulated.device, {u"None"});
  setStoredValue(simulated.device, kPropertyPresent, i64{0});

  const tObjects all = open({second.device, first.device, simulated.device, first.banks[0]});
  const tRecorder recorder;
  provider->addResources(all, status);
  provider->removeResources(all, status);
  tVector<nKVQY100::tResourceModification> modifications;
  modifications.push_back({all[1], {}});
  provider->modifyResources(modifications, status);
  provider->refreshResources(all, status);
  ASSERT_EQ(recorder.listRequests(), "device 73, device 73, device 73");
  EXPECT_EQ(recorder.getRequests()[0].device, first.device);
  EXPECT_EQ(recorder.getRequests()[0].request.size(), 176u);
}
