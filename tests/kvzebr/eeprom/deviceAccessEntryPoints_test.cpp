#include <gmock/gmock.h>
#include "kvovru.h"
#include "tTestWorld.h"

using namespace nHostTest;
using testing::ElementsAre, testing::ElementsAreArray;

namespace {
constexpr const char* kBank =
    "Br\xC3\xBC"
    "ckeBank1";
constexpr const char* kEEPROM = "nKVOVR100::tBRXCartridgeEEPROMSupervisor";

class deviceAccess : public testing::Test {
 protected:
  std::vector<u32> takeCodes() {  // of the requests to the EEPROM's supervisor behind its opening
    std::vector<u32> codes;
    for (const tRecordedRequest& request : recorder.getRequests())
      if (request.supervisorClassName == kEEPROM) codes.push_back(request.code);
    recorder.clear();
    constexpr u32 kOpening[] = {1, 261, 286, 267, 263};
    if (codes.size() < std::size(kOpening) || !std::equal(std::begin(kOpening), std::end(kOpening), codes.begin())) return codes;
    EXPECT_EQ(codes.back(), 4u);
    return {codes.begin() + std::size(kOpening), codes.end() - 1};
  }
  tSimulatedHardware hardware;
  tConfiguredDevice device = hardware.addDevice(u"Br\u00FCcke", 0x7941);
  tVector<u8>& memory = hardware.getModule(device.banks[0]).eeprom;
  tRecorder recorder;
};
}

TEST_F(deviceAccess, readsAndWritesTheEEPROM) {
  u8 bytes[2] = {};
  EXPECT_EQ(readEEPROM_MultiByte(kBank, 6, bytes, 2), 0);
  EXPECT_THAT(bytes, ElementsAre(0x79, 0x40));
  EXPECT_THAT(takeCodes(), ElementsAre(261, 268, 263));
  EXPECT_EQ(readEEPROM(kBank, 7, bytes), 0);
  EXPECT_EQ(bytes[0], 0x40);
  takeCodes();

  EXPECT_EQ(writeEEPROM(kBank, 1000, 9), 0);
  EXPECT_THAT(takeCodes(), ElementsAre(262, 264, 263));
  const u8 values[] = {7, 8};
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 1022, values, 2), 0);
  EXPECT_THAT(takeCodes(), ElementsAre(262, 265, 265, 269, 263));
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 1022, nullptr, 0), 0);
  EXPECT_THAT(takeCodes(), ElementsAre(262, 269, 263));
  EXPECT_EQ(setEEPROM(kBank, 60, values), 0);  // in an area with a checksum of two bytes
  EXPECT_THAT(takeCodes(), ElementsAre(262, 265, 265, 269, 263));
  EXPECT_EQ(memory[60], 7);
  EXPECT_EQ(memory[1000], 9);
  EXPECT_EQ(memory[1023], 8);
  EXPECT_EQ(readEEPROM(kBank, 0, bytes), 0);  // the checksums are right
}

TEST_F(deviceAccess, renewsNoChecksumWhereItHasNotWritten) {
  constexpr u32 kText = 60, kGain = 106, kOtherGain = 112;  // the gains are in one section
  const u8 value = 7;
  u8 byte = 0;
  memory[kGain] ^= 1;
  tVector<u8> expected = memory;
  EXPECT_EQ(setEEPROM(kBank, kText, &value), 200046);
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 1000, &value, 1), 200046);
  EXPECT_EQ(readEEPROM(kBank, 0, &byte), 200046);
  expected[kText] = expected[1000] = value;
  for (const u32 ofChecksum : {86, 87}) expected[ofChecksum] = memory[ofChecksum];
  EXPECT_EQ(memory, expected);

  EXPECT_EQ(writeEEPROM_MultiByte(kBank, kOtherGain, &value, 1), 200046);
  EXPECT_EQ(readEEPROM(kBank, 0, &byte), 0);
  EXPECT_EQ(writeEEPROM(kBank, kText, 8), 0);
  EXPECT_EQ(writeEEPROM(kBank, kGain, 8), 200045);
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 0, nullptr, 0), 200045);  // seals all
  EXPECT_EQ(readEEPROM(kBank, 0, &byte), 0);
}

TEST_F(deviceAccess, reachesAModuleWhateverStandsInItsEEPROM) {
  constexpr u32 kDirectory = 216, kDirectoryEnd = 232;  // the end of the header
  const tVector<u8> good = memory;
  using tWriter = i32 (*)(u32 address, u8 value);
  constexpr tWriter write = [](u32 address, u8 value) { return writeEEPROM(kBank, address, value); };
  constexpr tWriter set = [](u32 address, u8 value) { return setEEPROM(kBank, address, &value); };
  constexpr std::pair<tWriter, tWriter> kWays[] = {{write, write}, {write, set}, {set, set}};
  for (u32 address = 0; address < kDirectoryEnd; address == 110 ? address = kDirectory : ++address)
    for (const u8 damage : {0x01, 0xFF})
      for (const auto& [spoil, mend] : kWays) {
        ASSERT_GE(spoil(address, good[address] ^ damage), 0) << address;
        ASSERT_GE(mend(address, good[address]), 0) << address;
        ASSERT_EQ(memory, good) << address;
      }
  memory = tVector<u8>(1024);  // as it leaves the factory
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 0, good.data(), 1024), 0);
  EXPECT_EQ(memory, good);
}

TEST_F(deviceAccess, refusesBeforeAnythingIsSent) {
  u8 bytes[2] = {};
  EXPECT_EQ(writeEEPROM(kBank, 1024, 1), -50013);
  EXPECT_EQ(setEEPROM(kBank, kAllOnes, bytes), -50013);
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 1023, bytes, 2), -50013);
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 65535, bytes, 2), -50013);
  EXPECT_EQ(readEEPROM_MultiByte(kBank, kAllOnes, bytes, 2), -50013);
  EXPECT_EQ(readEEPROM(kBank, 0, nullptr), kStatusNullReference);
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 0, nullptr, 1), kStatusNullReference);
  EXPECT_EQ(setEEPROM(kBank, 0, nullptr), kStatusNullReference);
  EXPECT_EQ(writeEEPROM(nullptr, 0, 1), kStatusNullReference);
  EXPECT_LT(writeEEPROM("Nobody", 0, 1), 0);
  EXPECT_TRUE(recorder.getRequests().empty());
  EXPECT_EQ(getRuntimeCount(), 0u);
}

TEST_F(deviceAccess, endsTheAccessWhateverFails) {
  const u8 values[] = {1, 2, 3};
  i32 status = 0;
  hardware.failRequest(kEEPROM, 265, -50400);
  EXPECT_EQ(writeEEPROM_MultiByte(kBank, 1000, values, 3), -50400);
  EXPECT_THAT(takeCodes(), ElementsAre(262, 265, 265, 263));  // the second one puts the old byte back

  tProductDescriptor product = *findProductDescriptor(0x7940, status);
  tEEPROMRecord eeprom = *product.eeprom;
  product.eeprom = &eeprom;
  eeprom.manager = "nKVOVR100::tZEBEEPROMRuntimeManager";  // whose opening has no access of its own to end
  const tAddedProduct added(product, {});
  hardware.failRequest(kEEPROM, 263, -50400, 2);
  EXPECT_EQ(writeEEPROM(kBank, 1000, 9), 0);
  EXPECT_EQ(setEEPROM(kBank, 1000, values), -50400);
  EXPECT_EQ(getRuntimeCount(), 0u);
}

TEST_F(deviceAccess, sendsFirmwareAndMessages) {
  const char* name =
      "Br\xC3\xBC"
      "cke";
  i32 status = 0;
  const u8 data[] = {1, 2, 3};
  u8 reply[4] = {};
  hardware.setReply("device", 25, 0x04030201);
  downloadFlash(name, -2, data, 3, &status);
  downloadFlash(name, 5, nullptr, 0, &status);
  forceFirmwareUpdate(name, &status);
  forceBootstrapUpdate(name, nullptr);
  sendBrindleMessage(name, 9, 0x102, 3, 4, 2, 4, data, reply, &status);
  sendBrindleMessage(name, 9, 0x102, 3, 4, 0, 4, data, nullptr, &status);
  sendBrindleMessage(name, 9, 0x102, 3, 4, 0, 0, nullptr, reply, &status);
  EXPECT_EQ(status, 0);
  EXPECT_THAT(reply, ElementsAre(1, 2, 3, 4));
  const struct {
    u32 code;
    tVector<u8> request;
    std::size_t replySize;
  } kExpected[] = {{10, {0xFE, 0xFF, 0xFF, 0xFF, 3, 0, 0, 0, 1, 2, 3}, 0},
                   {10, {5, 0, 0, 0, 0, 0, 0, 0}, 0},
                   {23, {}, 0},
                   {24, {}, 0},
                   {25, {9, 2, 1, 3, 0, 4, 0, 2, 0, 4, 0, 1, 2}, 4},
                   {25, {9, 2, 1, 3, 0, 4, 0, 0, 0, 4, 0}, 0},
                   {25, {9, 2, 1, 3, 0, 4, 0, 0, 0, 0, 0}, 0}};
  ASSERT_EQ(recorder.getRequests().size(), std::size(kExpected));
  for (std::size_t i = 0; i < std::size(kExpected); ++i) {
    const tRecordedRequest& request = recorder.getRequests()[i];
    EXPECT_EQ(request.device, device.device);
    EXPECT_EQ(request.code, kExpected[i].code);
    EXPECT_EQ(request.request, kExpected[i].request) << i;
    EXPECT_EQ(request.reply.size(), kExpected[i].replySize) << i;
  }
  recorder.clear();
  downloadFlash(name, 0, data, 0xFFFFFFFC, &status);
  EXPECT_EQ(std::exchange(status, 0), kStatusOverflow);
  downloadFlash(name, 0, nullptr, 3, &status);
  EXPECT_EQ(std::exchange(status, 0), kStatusNullReference);
  downloadFlash(nullptr, 0, data, 3, &status);
  EXPECT_EQ(status, kStatusNullReference);
  forceFirmwareUpdate(name, &status);  // holds an error
  EXPECT_EQ(status, kStatusNullReference);
  EXPECT_TRUE(recorder.getRequests().empty());
}

TEST(modulesWithoutEEPROM, areToldSo) {
  tProductVariant variant(0x7940, 0x7940);
  variant.product.eeprom = nullptr;
  const tAddedProduct added{variant.product, variant.defaults};
  const tTestWorld world(0x7941, {0x7940});
  u8 byte = 0;
  EXPECT_EQ(readEEPROM("Dev1Bank1", 0, &byte), -200152);
  EXPECT_EQ(getRuntimeCount(), 0u);
}
