#include "tZEBEEPROMRuntimeManager.h"
#include <gmock/gmock.h>
#include "tTVRCartridgeEEPROMRuntimeManager.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;

namespace {
struct tSentRequest {
  u32 code;
  tVector<u8> request;
  friend bool operator==(const tSentRequest&, const tSentRequest&) = default;
};
std::vector<tSentRequest> listRequests(const tRecorder& recorder) {
  std::vector<tSentRequest> requests;
  for (const tRecordedRequest& request : recorder.getRequests()) requests.push_back({request.code, request.request});
  return requests;
}
}

TEST(tZEBEEPROMRuntimeManager, sendsEachOperationAsARequest) {
  tStatus2 status;
  tTestWorld world(0x7941, {0x7940});
  const tDriverProxy proxy(world.modules[0], status);
  const auto manager =
      std::unique_ptr<tZEBEEPROMRuntimeManager>(nKVVUX100::newInstanceAs<tZEBEEPROMRuntimeManager>("nKVOVR100::tZEBEEPROMRuntimeManager", status));
  ASSERT_TRUE(manager);
  manager->openRuntime(status);
  EXPECT_EQ(status, kStatusUnexpected);  // not bound yet
  manager->bindDriverProxy(&proxy, status.clear());
  manager->openRuntime(status);
  EXPECT_EQ(manager->getEEPROMSize(status), 1024u);

  const tRecorder recorder;
  manager->setCalibrationKind(kExternalCalibration, status);
  manager->writeEEPROMByte(kWriteNow, 6, 0xFF, status);
  u32 word = 0;
  manager->readEEPROMU32(4, word, status);
  manager->readEEPROMBlock({}, 9, status);
  manager->writeString(1, u"Letters", status);
  manager->writeString(2, u"", status);
  EXPECT_EQ(manager->readString(1, 4, status), tWString(u"Lett\0\0", 6));
  EXPECT_EQ(manager->readString(2, 1, status), tWString(u"\0\0\0", 3));
  EXPECT_THAT(listRequests(recorder),
              testing::ElementsAre(tSentRequest{255, {0x66, 0x39, 0, 0}}, tSentRequest{264, {6, 0, 0, 0, 1, 0, 0, 0, 0xFF}},
                                   tSentRequest{266, {4, 0, 0, 0, 4, 0, 0, 0}}, tSentRequest{268, {9, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}},
                                   tSentRequest{281, {1, 0, 0, 0, 10, 0, 0, 0, 'L', 0, 'e', 0, 't', 0, 't', 0, 'e', 0}},
                                   tSentRequest{281, {2, 0, 0, 0, 2, 0, 0, 0, 0, 0}}, tSentRequest{283, {1, 0, 0, 0, 8, 0, 0, 0}},
                                   tSentRequest{283, {2, 0, 0, 0, 2, 0, 0, 0}}));
  EXPECT_EQ(word, 0x40FF0000u);
  EXPECT_EQ(manager->getCalibrationKind(status), u32{kExternalCalibration});
  EXPECT_EQ(status, 0);

  EXPECT_FALSE(manager->checkCalibrationArea(status));
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_EQ(manager->getCalibrationKind(status), u32{kSelfCalibration});
  EXPECT_EQ(manager->getEEPROMSize(status), kAllOnes);
  manager->writeValue({}, nKVJOK100::tValue<u32>(), status.clear());
  EXPECT_EQ(status, kStatusNotSupportedValue);
}

// Early modules left the factory with a wrong checksum, which is known.
TEST(tTVRCartridgeEEPROMRuntimeManager, repairsAKnownChecksum) {
  tStatus2 status;
  tTestWorld world(0x7941, {0x7940});
  const tProductDescriptor& product = *findProductDescriptor(0x7940, status);
  constexpr tChecksumRepair kRepair{0, 0x1234};
  tEEPROMRecord record = *product.eeprom;
  record.checksumRepair = &kRepair;
  tProductDescriptor early = product;
  early.eeprom = &record;
  const tAddedProduct added(early, {});

  tVector<u8>& memory = world.hardware.getModule(world.modules[0]).eeprom;
  const tVector<u8> intact = memory;
  const tDriverProxy proxy(world.modules[0], status);
  for (const auto& [checksum, result] : {std::pair(0x34, 0), std::pair(0x35, 200045)}) {
    memory[86] = 0x12;
    memory[87] = static_cast<u8>(checksum);
    tTVRCartridgeEEPROMRuntimeManager manager;
    manager.bindDriverProxy(&proxy, status);
    manager.openRuntime(status);
    EXPECT_EQ(status, result);
    EXPECT_EQ(memory == intact, result == 0);
    status.clear();
  }
  tTVRCartridgeEEPROMRuntimeManager manager;
  manager.bindDriverProxy(&proxy, status);
  manager.openRuntime(status.clear());
  u8 last = 0;
  manager.readEEPROMByte(1023, last, status.clear());
  EXPECT_EQ(status, 0);
  manager.readEEPROMByte(1024, last, status);
  EXPECT_EQ(status, -50013);

  manager.commit(status.clear());  // nothing was written, so the wrong checksum goes on to tell of damage
  EXPECT_NE(memory, intact);
  manager.renewAllChecksums(status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(memory, intact);
}
