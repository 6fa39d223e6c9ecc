#include "kvqy/storageSessions.h"
#include "kvzodcf/hostTest.h"

#include <gtest/gtest.h>
#include <thread>

namespace {
using namespace nKVQY100;
using namespace nKVZODCF100;

struct tStorageSessions : testing::Test {
  ~tStorageSessions() override {
    nKVJOXT100::tLocalStatus own(status);
    tStorageSessionBuilderAndBroker::releaseSession(session, own);
    nHostTest::clearConfiguration();
  }
  nKVJOXT100::tStatus2 status;
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7943);
  iStorageSession* session = tStorageSessionBuilderAndBroker::getSession(tURL(u"http://10.1.2.3:80/kv"), status);
};

TEST_F(tStorageSessions, FindProductOfTheDeviceThatHoldsABank) {
  const tStorageSessionReaderWithLock reader(session, status);
  const tGUID device = reader.getParent(dev.banks[1], status);
  EXPECT_EQ(device, dev.device);
  EXPECT_EQ(tCapabilitiesAccessor::getClassU32Attribute(tURL(), reader.getClassIDForObject(device, status), kClassProductNumber, status), 0x7943u);
  EXPECT_EQ(reader.getObjectGUIDFromName(kStorageClassModule, u"DEV1BANK2", status), dev.banks[1]);
  EXPECT_EQ(nStorageSessionOrvel::getBank(reader, device, 2, status), dev.banks[1]);
  tVector<tGUID> children;
  reader.getChildren(device, children, status);
  EXPECT_EQ(children, dev.banks);
  EXPECT_EQ(reader.getHostURL(status).getIPv4NetworkAddressPortion(status), u"10.1.2.3");
  EXPECT_EQ(status, 0);
}

TEST_F(tStorageSessions, TakeBackWhatIsNotSaved) {
  const tStorageSessionReaderWithLock reader(session, status);  // a writer may live inside it
  {
    tStorageSessionWriterWithLock writer(session, 1, status);
    writer.setAttributeI32(dev.device, kReservationRequest, -15955, status);
    EXPECT_EQ(reader.getAttributeI32(dev.device, kPropertyReservationRequest, status), -15955);  // one value under two numbers
  }
  EXPECT_EQ(reader.getAttributeU32(dev.device, kReservationRequest, status), 15954u);
  {
    tStorageSessionWriterWithLock writer(session, 1, status);
    writer.setAttributeU32(dev.device, kReservationRequest, 15956, status);
    writer.save(status);
  }
  EXPECT_EQ(reader.getAttributeU32(dev.device, kReservationRequest, status), 15956u);
  EXPECT_EQ(status, 0);
}

TEST_F(tStorageSessions, KeepOtherThreadsOut) {
  std::thread other;
  {
    const tStorageSessionReaderWithLock reader(session, status);
    other = std::thread([this] {
      nKVJOXT100::tStatus2 own;
      tStorageSessionWriterWithLock writer(session, 1, own);
      writer.setAttributeU32(dev.device, kDeviceTreeValue, 7, own);
      writer.save(own);
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(reader.getAttributeU32(dev.device, kDeviceTreeValue, status), 1u);
  }
  other.join();
  EXPECT_EQ(tStorageSessionReaderWithLock(session, status).getAttributeU32(dev.device, kDeviceTreeValue, status), 7u);
}

TEST_F(tStorageSessions, ConnectAccessories) {
  const tGUID accessoryClass = nHostTest::getDeviceClass(0x1234);
  nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7943), kClassAccessories, tVector<tGUID>{accessoryClass});
  nHostTest::setStoredValue(accessoryClass, kClassAccessoryName, tWString(u"Block"));
  tStorageSessionReaderWithLock reader(session, status);
  EXPECT_TRUE(nStorageSessionAccessory::getConnectedAccessory(reader, dev.device, 0, status).isNull());
  tVector<tGUID> classes;
  nStorageSessionAccessory::getSupportedClassIDs(reader, dev.device, 0, classes, status);
  ASSERT_EQ(classes, tVector<tGUID>{accessoryClass});
  EXPECT_EQ(tCapabilitiesAccessor::getClassStringAttribute(tURL(), classes[0], kClassAccessoryName, status), u"Block");

  tStorageSessionWriterWithLock writer(session, 1, status);
  const tGUID accessory = nStorageSessionAccessory::createAccessory(writer, accessoryClass, dev.device, 1, status);
  writer.save(status);
  EXPECT_EQ(nStorageSessionAccessory::getConnectedAccessory(reader, dev.device, 1, status), accessory);
  EXPECT_TRUE(nStorageSessionAccessory::getConnectedAccessory(reader, dev.device, 0, status).isNull());
  EXPECT_EQ(status, 0);
}

TEST_F(tStorageSessions, TellWhatIsMissing) {
  const auto codeOf = [this](auto step) {
    nKVJOXT100::tStatus2 own;
    const tStorageSessionReaderWithLock reader(session, own);
    step(reader, own);
    return own.getCode();
  };
  EXPECT_EQ(codeOf([](auto& reader, auto& own) { reader.getName(tGUID::createNew(0), own); }), -200220);
  EXPECT_EQ(codeOf([](auto& reader, auto& own) { reader.getObjectGUIDFromName(kStorageClassDevice, u"Dev2", own); }), -200220);
  EXPECT_EQ(codeOf([this](auto& reader, auto& own) { nStorageSessionOrvel::getBank(reader, dev.device, 3, own); }), -200220);
  EXPECT_EQ(codeOf([this](auto& reader, auto& own) { reader.getAttributeU32(dev.device, 9999, own); }), -201266);
  EXPECT_EQ(codeOf([this](auto&, auto& own) { tStorageSessionWriterWithLock(session, 1, own).setAttributeU32(tGUID::createNew(0), 1, 1, own); }),
            -200220);
  tStorageSessionReaderWithLock(nullptr, status);
  EXPECT_EQ(status, -50004);
  status.clear();
}
}
