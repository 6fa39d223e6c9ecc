#include "tDeviceIdentity.h"
#include <gtest/gtest.h>
#include "errorCodes.h"
#include "kvzodcf/hostTest.h"

namespace nKVHARLEK_1_0 {
namespace {
struct tDeviceIdentityTest : testing::Test {
  ~tDeviceIdentityTest() override { nHostTest::clearConfiguration(); }
  i32 identifyWithSlot(i64 slotNumber) {
    nHostTest::setStoredValue(dev.banks[1], nKVZODCF100::kSlotNumber, slotNumber);
    tStatus2 own;
    identifyDevice(dev.banks[1], u"", own);
    return own.getCode();
  }
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7945, true);
  tStatus2 status;
};

TEST_F(tDeviceIdentityTest, tellsAModuleAndItsChassis) {
  for (const tDeviceIdentity& bank :
       {identifyDevice(dev.banks[1], u"", status), identifyDevice(nHostTest::openStorageObject(dev.banks[1]), status)}) {
    ASSERT_EQ(status.getCode(), 0);
    EXPECT_EQ(bank.device, dev.banks[1]);
    EXPECT_EQ(bank.parent, dev.device);
    EXPECT_EQ(bank.name, u"Dev1Bank2");
    EXPECT_EQ(bank.slotIndex, 1u);
    EXPECT_TRUE(bank.isSimulated);
    EXPECT_STREQ(bank.product->name, "OV-P4410_Bank");
    EXPECT_STREQ(bank.carrier->name, "OV-P4410");
  }
  const tDeviceIdentity chassis = identifyDevice(dev.device, u"", status);
  EXPECT_EQ(chassis.parent, tGUID());
  EXPECT_EQ(chassis.slotIndex, kAllOnes);
  EXPECT_EQ(chassis.carrier, chassis.product);
  EXPECT_STREQ(chassis.product->name, "OV-P4410");
  EXPECT_EQ(status.getCode(), 0);
}

TEST_F(tDeviceIdentityTest, refusesWhatCannotBe) {
  EXPECT_EQ(identifyWithSlot(4), 0);
  EXPECT_EQ(identifyWithSlot(5), kStatusUnexpected);
  EXPECT_EQ(identifyWithSlot(0), kStatusUnexpected);
  identifyDevice(IkojObjectEZPtr(), status);
  EXPECT_EQ(status.getCode(), kStatusNullReference);

  tStatus2 own;
  nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7945), nKVZODCF100::kClassProductNumber, i64{0x7946});
  EXPECT_FALSE(identifyDevice(dev.device, u"", own).product);
  EXPECT_EQ(own.getCode(), kErrorProductNotInTable);
}

TEST_F(tDeviceIdentityTest, readsStoredPropertiesAndTellsWhatFailed) {
  const IkojObjectEZPtr object = nHostTest::openStorageObject(dev.device);
  EXPECT_EQ(getStorageObjectU32(object, nKVZODCF100::kPropertyProductNumber, status), 0x7945u);
  EXPECT_TRUE(getStorageObjectList(object, nKVZODCF100::kPropertySensors, status).empty());
  EXPECT_EQ(status.getCode(), 0);

  for (const auto& [result, code] : {std::pair{kResultStorageGone, i32{kStatusStorageGone}}, std::pair{-7, -7}}) {
    nHostTest::failStorage(dev.device, nKVZODCF100::kPropertyProductNumber, result);
    tStatus2 own;
    EXPECT_EQ(getStorageObjectU32(object, nKVZODCF100::kPropertyProductNumber, own), 0u);
    EXPECT_EQ(own.getCode(), code);
  }
  getStorageObjectList(nullptr, nKVZODCF100::kPropertySensors, status);
  EXPECT_EQ(status.getCode(), kStatusNullReference);
}

TEST_F(tDeviceIdentityTest, takesBackWhatIsNotSaved) {
  const auto write = [&](bool isSaved) {
    const tStorageWriter storage(u"", status);
    storage->setAttributeU32(dev.device, nKVZODCF100::kReservedFlag, isSaved ? 2 : 1, status);
    if (isSaved) storage->save(status);
  };
  const auto read = [&] { return tStorageReader(u"", status)->getAttributeU32(dev.device, nKVZODCF100::kReservedFlag, status); };
  write(true);
  write(false);
  EXPECT_EQ(read(), 2u);
  EXPECT_EQ(status.getCode(), 0);
}
}
}
