#include <gtest/gtest.h>
#include <set>
#include "cartridgeDetection.h"
#include "lackOfMemory.h"
#include "tDeviceIdentity.h"
#include "tTestWorld.h"

using namespace nHostTest;
using namespace nKVHARLEK_1_0;

namespace {
using tStep = std::pair<tNString, u32>;  // who gets which request
std::set<tStep> listSteps(const tRecorder& recorder) {
  std::set<tStep> steps;
  for (const tRecordedRequest& request : recorder.getRequests())
    steps.emplace(request.supervisorClassName.empty() ? "device" : request.supervisorClassName, request.code);
  return steps;
}

void live(tSimulatedHardware& hardware, const tGUID& device, tStatus2& status) {  // up, a reset, and down again
  hardware.open(status);
  if (auto* client = objectCast<nKVWAJ120::iDriverClient>(openDriver(device, status))) client->reset(status);
  hardware.close(status);
}
}

TEST(aDevice, livesAgainAfterAFailureOfAnyRequest) {
  const tManualClock clock;
  const tLentObjects lent;
  for (const bool isSimulated : {false, true}) {
    tSimulatedHardware hardware;
    const tConfiguredDevice configured = hardware.addDevice(u"Dev1", 0x7945, isSimulated);
    tStatus2 status;
    std::set<tStep> steps;
    {
      const tRecorder recorder;
      live(hardware, configured.device, status);
      ASSERT_EQ(status, 0);
      steps = listSteps(recorder);
    }
    EXPECT_GT(steps.size(), isSimulated ? 8u : 20u);
    for (const auto& [target, code] : steps) {
      SCOPED_TRACE(testing::Message() << std::string(target.c_str()) << " " << code);
      for (const i32 failure : {-50999, -201190}) {
        hardware.failRequest(target, code, failure);
        live(hardware, configured.device, status);
        hardware.failRequest(target, code, 0, 0);
        setStoredValue(configured.device, nKVZODCF100::kReservedFlag, i64{1});
        live(hardware, configured.device, status.clear());
        ASSERT_EQ(status, 0);
        EXPECT_EQ(std::tuple(getRuntimeCount(), getRuntimePrimitiveIDCount()), std::tuple(0u, 0u));
      }
    }
  }
}

TEST(aDevice, livesAgainAfterLackOfMemory) {
  const tManualClock clock;
  std::optional<tSimulatedHardware> hardware;
  tConfiguredDevice configured;
  const auto prepare = [&] {
    configured = hardware.emplace().addDevice(u"Dev1", 0x7945);
    hardware->getModule(configured.banks[0]).ledMask = 0xFF;
  };
  const auto observe = [&] {  // what a life leaves at the device and in the configuration
    const tGUID& bank = configured.banks[0];
    tStatus2 status;
    const tStorageReader storage(u"", status);
    const std::tuple left(hardware->getModule(bank).ledMask, hardware->getChassis(configured.device).isConnected,
                          hardware->isDetectionOn(configured.device), getNetworkChassis(configured.device).holder,
                          storage->getAttributeU32(bank, nKVZODCF100::kPropertyPresent, status));
    return testing::PrintToString(left);
  };
  EXPECT_EQ(sweepAllocations({.prepare = prepare,
                              .work = [&](tStatus2& status) { live(*hardware, configured.device, status); },
                              .observe = observe,
                              .recover = [&] { setStoredValue(configured.device, nKVZODCF100::kReservedFlag, i64{1}); },
                              .cleanUp = [&] { hardware.reset(); },
                              .stride = 37}),
            "");
}

TEST(aDevice, findsItsBanksOrTellsOfLackOfMemory) {
  tSimulatedHardware hardware;
  const tConfiguredDevice configured = hardware.addDevice(u"Dev1", 0x7945);
  const auto observe = [&] {
    return testing::PrintToString(
        std::get<i64>(*nKVZODCF100::tObjectTable::getInstance().findValue(configured.banks[0], nKVZODCF100::kPropertyPresent)));
  };
  EXPECT_EQ(sweepAllocations({.prepare = [&] { setStoredValue(configured.banks[0], nKVZODCF100::kPropertyPresent, i64{0}); },
                              .work = [&](tStatus2& status) { nKVOVR100::startDetection(configured.device, status); },
                              .observe = observe}),
            "");
}
