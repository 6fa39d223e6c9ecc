#include <gtest/gtest.h>
#include "routingSettings.h"
#include "tSignalFilter.h"
#include "tTwoSegmentChassis.h"
#include "taskPeers.h"

using namespace nHostTest;
using namespace nKVOVR100;

namespace {
struct filterRoutes : testing::Test, tTaskPeers {
  filterRoutes() {
    manager.initialize(task.getHost(), {}, {.supervisor = "nKVOVR100::tBRXDeferredFilterRouteSupervisor", .where = kInProcess}, status);
    settings.filterID = getID(0);
    settings.timingEngineQueryID = getID(1);
    settings.device = world.chassis;
  }
  tVector<u8> reserve() {  // the latest table that goes to the filters
    task.stop(status);
    manager.commit(status, 0);
    const tRecorder recorder;
    task.start(status);
    return getTable(recorder);
  }
  static tVector<u8> getTable(const tRecorder& recorder) {
    const auto& requests = recorder.getRequests();
    return requests.empty() || requests.back().code != 1937007432 ? tVector<u8>() : requests.back().request;
  }
  tSettingsManager<tBRXDeferredFilterRouteSettings> manager;
  tBRXDeferredFilterRouteSettings& settings = manager.getSettings();
};
}

TEST_F(filterRoutes, areWrittenAndCleared) {
  settings.terminals = {u"PFI3", u"/Dev1/PFI5", u"?/StartTrigger"};
  settings.filterLines = {8, 9, 10};
  answer(1, 440, 1);
  auto* terminals = nKVDUZ220::tTerminalUtilitiesFactory::createTerminalUtilities(status);
  const u32 code = terminals->getLineKey(world.chassis, "te1/StartTrigger", status);
  nKVDUZ220::tTerminalUtilitiesFactory::destroyTerminalUtilities(terminals, status);
  const u8 low = static_cast<u8>(code), high = static_cast<u8>(code >> 8), highest = static_cast<u8>(code >> 16);
  EXPECT_EQ(reserve(), (tVector<u8>{3, 0, 0, 0, 3, 0, 0, 0, 8, 0, 0, 0, 5, 0, 0, 0, 9, 0, 0, 0, low, high, highest, 0, 10, 0, 0, 0}));
  task.getRuntime()->performControlOperation({manager.getPrimitiveID(), 1}, nullptr, nullptr, status);
  EXPECT_EQ(take(), kStatusNotSupported);
  const tVector<u8> cleared{3, 0, 0, 0, 255, 255, 255, 255, 8, 0, 0, 0, 255, 255, 255, 255, 9, 0, 0, 0, 255, 255, 255, 255, 10, 0, 0, 0};
  const tRecorder recorder;
  task.stop(status);
  EXPECT_EQ(getTable(recorder), cleared);
  EXPECT_EQ(take(), 0);
  failRuntimeStep(kStepCommit, -50400);
  EXPECT_EQ(reserve(), cleared);
  EXPECT_EQ(take(), -50400);
}

TEST_F(filterRoutes, areRefusedWhole) {
  EXPECT_EQ(reserve(), (tVector<u8>{0, 0, 0, 0}));
  settings.terminals = {u"PFI3"};
  EXPECT_TRUE(reserve().empty());
  EXPECT_EQ(take(), kStatusUnexpected);
  settings.filterLines = {8};
  answer(1, 440, 3);
  EXPECT_FALSE(reserve().empty());  // needs no timing engine
  EXPECT_EQ(take(), 0);
  settings.terminals = {u"?/StartTrigger"};
  EXPECT_TRUE(reserve().empty());
  EXPECT_EQ(take(), kStatusUnexpected);
  settings.terminals = {u"/Nowhere/PFI3"};
  EXPECT_TRUE(reserve().empty());
  EXPECT_EQ(take(), -200220);
  settings.filterID = kAllOnes;
  settings.terminals = {u"PFI3"};
  EXPECT_TRUE(reserve().empty());
  EXPECT_EQ(take(), kStatusUnexpected);  // nobody to take them
}

TEST(filterRoutesOfASegment, reachThePrimitiveOfItsFilterLineManager) {
  const tTwoSegmentChassis added;
  tTestWorld world(tTwoSegmentChassis::kProduct, {0x7944});
  tStatus2& status = world.status;
  const tTerminals terminals(nKVDUZ220::tTerminalUtilitiesFactory::createTerminalUtilities(status));
  tSettingsManager<tBrindleBatchSettings> engine;
  engine.initialize(&world.task, {}, {.supervisor = "engine"}, status);
  engine.commit(status, 0);
  tSettingsManager<tBRXDeferredFilterRouteSettings> routes;
  routes.initialize(&world.task, {}, {.supervisor = "nKVOVR100::tBRXDeferredFilterRouteSupervisor", .where = kInProcess}, status);
  {
    const tFilterLines lines = openFilterLines(&world.task, identifyDevice(world.chassis, u"", status), *terminals, 1, status);
    ASSERT_TRUE(lines);
    tBRXDeferredFilterRouteSettings& settings = routes.getSettings();
    settings.filterID = lines->getTimingCode(1, status);
    EXPECT_EQ(lines->getTimingCode(1, status), settings.filterID);
    settings.timingEngineQueryID = engine.getPrimitiveID();
    settings.device = world.chassis;
    settings.terminals = {u"PFI3"};
    settings.filterLines = {2};
    routes.commit(status, 0);
    world.task.applyChanges(status);
    const tRecorder recorder;
    world.task.getRuntime(status)->reserve(status);
    ASSERT_EQ(status, 0);
    ASSERT_EQ(recorder.listRequests(), "engine 440, tFilterLineSupervisor 1937007432");
    EXPECT_EQ(recorder.getRequests()[1].runtimePrimitiveID, settings.filterID);
    EXPECT_EQ(recorder.getRequests()[1].request, (tVector<u8>{1, 0, 0, 0, 3, 0, 0, 0, 2, 0, 0, 0}));
    world.task.getRuntime(status)->unreserve(status);
  }
  EXPECT_EQ(world.task.getUsedIDCount(), 2u);
  EXPECT_EQ(world.task.getTaskSettings().size(), 2u);
}
