#include "tBRXCartridgeCalKOJLoader.h"
#include <gtest/gtest.h>
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using namespace nKVZODCF100;

namespace {
class aLoader : public testing::Test {
 protected:
  aLoader() {
    setStoredValue(module, kPropertyEEPROMImage, tVector<u8>());
    manager.bindDriverProxy(&proxy, status);
    manager.openRuntime(status);
  }
  void load(const tProductDescriptor& loaded) { tBRXCartridgeCalKOJLoader::load(module, "", manager, loaded, image, status); }
  tVector<u8> getStoredImage() const { return std::get<tVector<u8>>(*tObjectTable::getInstance().findValue(module, kPropertyEEPROMImage)); }

  tStatus2 status;
  tTestWorld world{0x7941, {0x7940}};
  const tGUID module = world.modules[0];
  tDriverProxy proxy{module, status};
  tZEBEEPROMRuntimeManager manager;
  const tProductDescriptor& product = *findProductDescriptor(0x7940, status);
  tVector<u8> image;
};
}

TEST_F(aLoader, givesTheImageToTheConfiguration) {
  load(product);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(image, makeEEPROMImage(0x7940));
  EXPECT_EQ(getStoredImage(), image);
}

TEST_F(aLoader, endsItsAccessWhateverFails) {
  constexpr char kEEPROM[] = "nKVOVR100::tBRXCartridgeEEPROMSupervisor";
  const struct {
    u32 request;
    const char* requests;
  } cases[] = {{286, "286"}, {261, "286 261"}, {267, "286 261 267 263"}};
  for (const auto& [request, requests] : cases) {
    const tRecorder recorder;
    world.hardware.failRequest(kEEPROM, request, -50999);
    load(product);
    EXPECT_EQ(status, -50999);
    std::string sent;
    for (const tRecordedRequest& one : recorder.getRequests()) sent += (sent.empty() ? "" : " ") + std::to_string(one.code);
    EXPECT_EQ(sent, requests);
    EXPECT_TRUE(getStoredImage().empty());
    status.clear();
  }
}

TEST_F(aLoader, refusesWhatTheConfigurationDoesNotKeep) {
  tEEPROMRecord record = *product.eeprom;
  record.kind = 2;
  tProductDescriptor other = product;
  other.eeprom = &record;
  load(other);
  EXPECT_EQ(status, kStatusNotSupported);
  for (const u32 failing : {0u, u32{kPropertyEEPROMImage}}) {  // 0: the module itself
    failStorage(module, failing, kResultStorageGone);
    status.clear();
    load(product);
    EXPECT_EQ(status, kStatusStorageGone);
    failStorage(module, failing, 0);
  }
  EXPECT_TRUE(getStoredImage().empty());
}
