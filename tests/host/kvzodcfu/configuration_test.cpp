#include <gmock/gmock.h>
#include <thread>
#include "kvgufu/iDeviceTree.h"
#include "kvzodcf/hostTest.h"

using namespace nKVZODCF100;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using testing::ElementsAre;

namespace {
struct tConfigurationTest : testing::Test {
  ~tConfigurationTest() override { nHostTest::clearConfiguration(); }
  i64 readNumber(const tGUID& object, u32 id) {
    const tStoredValue* value = tObjectTable::getInstance().findValue(object, id);
    return value ? std::get<i64>(*value) : -1;
  }
  i32 takeCode() {
    const i32 code = status;
    status.clear();
    return code;
  }
  tStatus2 status;
};
}

TEST_F(tConfigurationTest, TakesBackWhatIsNotSaved) {
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
  for (const bool isSaved : {false, true}) {
    IkojObjectEZPtr bank;  // outlives its configuration
    tZODConfiguration configuration;
    configuration.initialize(u"", 0, status);
    ASSERT_EQ(configuration.getStorage(status)->openObject(dev.banks[0], bank), 0);
    EXPECT_EQ(bank->setU32(kPropertyPresent, 0), 0);
    EXPECT_EQ(bank->setU32(kPropertyPresent, 2), 0);
    EXPECT_EQ(readNumber(dev.banks[0], kPropertyPresent), 2);  // seen by everyone at once
    if (isSaved) configuration.saveConfiguration(status);
    configuration.finalize(status);
    EXPECT_EQ(readNumber(dev.banks[0], kPropertyPresent), isSaved ? 2 : 1);
  }
  EXPECT_EQ(nHostTest::openStorageObject(dev.banks[0])->setU32(kPropertyPresent, 5), 0);  // without a configuration
  EXPECT_EQ(readNumber(dev.banks[0], kPropertyPresent), 5);
  EXPECT_EQ(status, 0);
}

TEST_F(tConfigurationTest, RevertsAddedObjectsAndSharedValues) {
  const tGUID device = nHostTest::addConfiguredDevice(u"Dev1", 0x7945).device;
  tGUID accessory;
  {
    tTableEdit edit;
    edit.setValue(device, kPropertyReservationRequest, i64{15955}, status);
    EXPECT_EQ(readNumber(device, kReservationRequest), 15955);
    accessory = edit.addAccessory(nHostTest::getDeviceClass(77), device, 3, status);
    EXPECT_EQ(readNumber(accessory, kPropertyProductNumber), 77);
    edit.setValue(accessory, kPropertyPresent, i64{1}, status);
    EXPECT_EQ(takeCode(), 0);
    edit.addAccessory(nHostTest::getDeviceClass(77), tGUID(), 0, status);
    EXPECT_EQ(takeCode(), kStatusStorageGone);
    const nHostTest::tFailAllocations failure;
    edit.setValue(device, kPropertyChassisText, tWString(), status);
    EXPECT_EQ(takeCode(), kStatusNoMemory);
  }
  EXPECT_EQ(tObjectTable::getInstance().find(accessory), nullptr);
  EXPECT_EQ(readNumber(device, kReservationRequest), 15954);
}

TEST_F(tConfigurationTest, FindsDevicesBanksAndAccessories) {
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7943, true);
  const tGUID accessory = nHostTest::addAccessory(0x11, dev.device, 2);
  tZODConfiguration configuration;
  const tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
  tVector<tGUID> all, accessories, sides;
  devices.getDevices(all, 1, status);
  EXPECT_THAT(all, ElementsAre(dev.device, dev.banks[0], dev.banks[1]));
  EXPECT_EQ(devices.getDeviceGuidByDeviceIdentifier(u"DEV1bank2", status), dev.banks[1]);
  EXPECT_EQ(devices.getDeviceIdentifier(dev.device, status), u"Dev1");
  EXPECT_EQ(devices.getProductNumber(dev.banks[0], status), 0x7942u);
  EXPECT_EQ(configuration.getBRXConfiguration().getBRXChassisGUIDFromBRXModule(dev.banks[0], status), dev.device);
  devices.getConnectedAccessoriesForDevice(dev.device, accessories, sides, status);
  EXPECT_THAT(accessories, ElementsAre(accessory));
  EXPECT_EQ(devices.getProductNumber(accessory, status), 0x11u);
  EXPECT_EQ(readNumber(sides[0], kPropertyConnectorNumber), 2);
  EXPECT_EQ(takeCode(), 0);
  EXPECT_EQ(tObjectTable::getInstance().findByName(kStorageClassDevice, u"Dev1Bank1"), nullptr);
  EXPECT_EQ(devices.getProductNumber(tGUID(), status), 0u);
  EXPECT_EQ(takeCode(), -200220);
  devices.getDeviceGuidByDeviceIdentifier(u"Dev2", status);
  EXPECT_EQ(takeCode(), -200220);
}

TEST_F(tConfigurationTest, ReadsPropertiesThroughObjects) {
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
  const IkojObjectEZPtr device = nHostTest::openStorageObject(dev.device);
  IkojObjectEZPtr linked, capability, bank = nHostTest::openStorageObject(dev.banks[0]);
  ASSERT_EQ(device->getObject(kPropertyNetworkObject, linked), 0);
  tVector<IkojObjectEZPtr> children;
  ASSERT_EQ(linked->getObjectList(kPropertyNetworkChildren, children), 0);
  tWString address;
  EXPECT_EQ(children[0]->getText(kPropertyIPv4Address, address), 0);
  EXPECT_EQ(address, u"10.0.0.1");

  EXPECT_FALSE(tZODConfiguration::getCapabilityByCLSID(device, kCalibrationCapability, capability, status));
  EXPECT_TRUE(tZODConfiguration::getCapabilityByCLSID(bank, kCalibrationCapability, capability, status));
  EXPECT_EQ(takeCode(), 0);
  IkojByteSourceEZPtr image;
  ASSERT_EQ(capability->getByteSource(kPropertyEEPROMImage, image), 0);
  const u8 written[] = {1, 2, 3};
  u8 read[4] = {};
  u32 count = 9;
  EXPECT_EQ(image->read(0, nullptr, count), 0);
  EXPECT_EQ(count, 0u);
  EXPECT_EQ(image->write(3, written), 0);
  EXPECT_EQ(image->read(4, read, count), 0);
  EXPECT_EQ(count, 3u);
  EXPECT_THAT(read, ElementsAre(1, 2, 3, 0));

  u32 number = 7;
  EXPECT_EQ(device->getU32(kSlotNumber, number), 0);  // not held
  EXPECT_EQ(number, 0u);
  EXPECT_EQ(device->getByteSource(kPropertyEEPROMImage, image), kResultStorageGone);
  EXPECT_EQ(device->getObject(kPropertyAccessory, linked), kResultStorageGone);
  nHostTest::failStorage(dev.device, kPropertyPresent, -5);
  nHostTest::failStorage(dev.banks[0], 0, kResultStorageGone);
  EXPECT_EQ(device->getU32(kPropertyPresent, number = 7), -5);
  EXPECT_EQ(number, 7u);
  EXPECT_EQ(nHostTest::openStorageObject(dev.banks[0]), nullptr);
  nHostTest::clearConfiguration();
  EXPECT_EQ(device->getU32(kPropertyPresent, number), kResultStorageGone);
  IkojStorageEZPtr storage;
  device->getStorage(storage);
  EXPECT_EQ(storage->openObject(dev.device, linked), kResultNoObject);
}

TEST_F(tConfigurationTest, OpensOneConfigurationForTheWholeProcess) {
  tZODConfiguration configuration;
  configuration.finalize(status);
  EXPECT_EQ(configuration.getStorage(status), nullptr);
  configuration.initialize2(nullptr, status);
  EXPECT_EQ(takeCode(), kStatusNullReference);
  configuration.initialize(u"10.1.2.3", 0, status);
  tZODConfiguration second;
  second.initialize2(configuration.getStorage(status), status);
  EXPECT_EQ(second.getSystemHostname(), u"10.1.2.3");

  tZODConfiguration* found[2] = {};
  std::thread other([&] {
    tStatus2 own;
    found[0] = getZODConfigInstanceNoDelay(u"a", own);
  });
  found[1] = getZODConfigInstanceNoDelay(u"b", status);
  other.join();
  EXPECT_NE(found[0], nullptr);
  EXPECT_EQ(found[0], found[1]);
  EXPECT_EQ(status, 0);
}
