#include <gmock/gmock.h>
#include "iAORuntimeManager.h"
#include "kvduz/tRouteSpecifier.h"
#include "outputSettings.h"
#include "tTestWorld.h"

using namespace nHostTest;
using namespace nKVOVR100;
using namespace testing;

namespace {
const tVector<u8> kConstants = makeCalibrationData({{1500, 305176}, {-3000, 305176}, {0, 305176}, {100, 0}}, 4, 2);
const auto kZeroCodes = ElementsAre(65531, 10, 0, 0);

std::unique_ptr<iAORuntimeManager> make(const tProductDescriptor& product, const tNString& hostName, tTestWorld& world) {
  std::unique_ptr<iAORuntimeManager> manager(nKVVUX100::newInstanceAs<iAORuntimeManager>(product.analogOutput->runtimeManager, world.status));
  manager->initialize(hostName, world.modules.back(), product, world.status);
  return manager;
}
std::vector<std::pair<u32, std::vector<u8>>> listBlocks(const tRecorder& recorder) {  // of requests that have one
  std::vector<std::pair<u32, std::vector<u8>>> blocks;
  for (const tRecordedRequest& one : recorder.getRequests())
    if (!one.request.empty()) blocks.emplace_back(one.code, std::vector(one.request.begin(), one.request.end()));
  return blocks;
}
}

TEST(tBRXCartridgeAORuntimeManager, putsOutputsAtZeroAtBringUpAndReset) {
  tTestWorld world(tTestProducts::kChassis, {0x7944, tTestProducts::kModule});
  world.setEEPROM(world.modules[1], makeEEPROMImage(tTestProducts::kModule, kConstants, kConstants));
  auto* client = objectCast<nKVWAJ120::iDriverClient>(openDriver(world.modules[1], world.status));
  ASSERT_EQ(world.status, 0);
  EXPECT_THAT(world.hardware.takeWrittenCodes(), kZeroCodes);
  client->reset(world.status);
  EXPECT_THAT(world.hardware.takeWrittenCodes(), kZeroCodes);
}

TEST(tBRXCartridgeAORuntimeManager, loadsTheModuleAndWritesThroughEitherProxy) {
  for (const char* hostName : {"", "elsewhere"}) {
    tTestWorld world(tTestProducts::kChassis, {0x7944, tTestProducts::kModule});
    const auto manager = make(tTestProducts::getModule(), hostName, world);
    tRecorder recorder;
    manager->loadValues(0, kConstants, world.status);
    manager->start(world.status);
    ASSERT_EQ(world.status, 0);
    EXPECT_THAT(recorder.listRequests().c_str(),
                ContainsRegex(
                    "DataMemorySupervisor 703, .*tTestConverterSupervisor 1, tTestScanListSupervisor 1, tBrindleBatchSupervisor 490, "
                    "tBRXCartridgeSPISupervisor 1, tBRXCartridgeMiscSupervisor 1, tBRXCartridgeProcessorSupervisor 1, tBrindleBatchSupervisor 491$"));
    EXPECT_THAT(listBlocks(recorder), Contains(Pair(703, SizeIs(520))));
    const auto& channels = recorder.findSettings<tAORefactorDACSettings>("nKVOVR100::tTestConverterSupervisor")->channels;
    EXPECT_EQ(std::tuple(channels.size(), channels.front().address, channels.back().address), std::tuple(4, 32, 35));
    EXPECT_THAT(recorder.findSettings<tBRXCartridgeAOScanlistSettings>("nKVOVR100::tTestScanListSupervisor")->addresses, ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(recorder.findSettings<nKVWAJ100::iPrimitiveSettings>("nKVQYRL100::tOutputStreamNetworkProxyPrimitiveSupervisor") != nullptr,
              *hostName != 0);
    EXPECT_EQ(getConnections().size(), 3);
    recorder.clear();
    manager->start(world.status);
    EXPECT_STREQ(recorder.listRequests().c_str(), "tBRXCartridgeDataMemorySupervisor 703");
    manager->writeOutputs(world.status);
    manager->stop(world.status);
    EXPECT_EQ(world.status, 0);
    EXPECT_THAT(world.hardware.takeWrittenCodes(), kZeroCodes);
    EXPECT_TRUE(getConnections().empty());
  }
}

TEST(tBRXCartridgeAORuntimeManager, resumesAfterAFailure) {
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
  const auto manager = make(tTestProducts::getModule(), "", world);
  manager->loadValues(0, kConstants, world.status);
  failRuntimeStep(kStepCommit, -88708);
  world.hardware.failRequest("nKVOVR100::tBRXCartridgeMiscSupervisor", 1, -50405);
  for (const i32 result : {-200324, -50405, 0}) {
    manager->start(world.status.clear());
    EXPECT_EQ(world.status, result);
  }
  manager->writeOutputs(world.status);
  EXPECT_THAT(world.hardware.takeWrittenCodes(), kZeroCodes);
  manager->loadValues(20, kConstants, world.status);
  EXPECT_EQ(world.status, -200152);
  manager->stop(world.status);
  manager->start(world.status.clear());
  EXPECT_EQ(world.status, -50150);
}

TEST(tBRXCartridgeAORuntimeManager, refusesAProductThatLacksARecord) {
  const std::pair<void (*)(tProductVariant&), i32> cases[] = {{[](tProductVariant& module) { module.product.analogOutput = nullptr; }, -50256},
                                                              {[](tProductVariant& module) { module.product.calibration = nullptr; }, -50004},
                                                              {[](tProductVariant& module) { module.calibration.outputConstants = nullptr; }, -50004},
                                                              {[](tProductVariant& module) { module.processor.bus = nullptr; }, -50004}};
  const tProductVariant& model = tTestProducts::get(tTestProducts::kModule);
  for (const auto& [remove, error] : cases) {
    tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
    tProductVariant module(model.product, model.defaults, tTestProducts::kModule);
    remove(module);
    const auto manager = make(model.product, "", world);
    manager->initialize("", world.modules[0], module.product, world.status);
    EXPECT_EQ(world.status, error);
  }
}

TEST(tBRXCartridgeDSA_AORuntimeManager, writesItsRecordAndActionBit) {
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kDeltaSigmaModule});
  tProductDescriptor product = tTestProducts::get(tTestProducts::kDeltaSigmaModule).product;
  const tOutputDeltaSigmaRecord deltaSigma{.divisors = {}, .actionBit = 3, .memoryAddress = 64};
  tOutputRecord output = *product.analogOutput;
  output.channelCount = 2;
  output.deltaSigma = &deltaSigma;
  product.analogOutput = &output;
  const auto manager = make(product, "", world);
  tVector<u8> image(16);
  for (const u8 byte : {0xFF, 0xFF, 0xFE, 0, 1, 0}) image.push_back(byte);
  tRecorder recorder;
  manager->loadValues(0, image, world.status);
  manager->start(world.status);
  manager->writeOutputs(world.status);
  const auto mask = ElementsAre(8, 0, 0, 0);
  EXPECT_THAT(listBlocks(recorder),
              ElementsAre(Pair(703, ElementsAreArray({64, 0, 0, 0, 4, 0, 0, 0, 0, 0xFF, 0xFF, 0xFE, 0, 0, 1, 0, 0, 0, 0, 0x17, 0, 6, 0, 0})),
                          Pair(724, mask), Pair(726, mask), Pair(727, ElementsAre(8, 0, 0, 0, 0x10, 0x27, 0, 0))));
  recorder.clear();
  manager->stop(world.status);
  EXPECT_THAT(recorder.listRequests().c_str(), StartsWith("tBRXCartridgeActionBitSupervisor 723, tBrindleBatchSupervisor 490"));
  EXPECT_EQ(world.status, 0);
}
