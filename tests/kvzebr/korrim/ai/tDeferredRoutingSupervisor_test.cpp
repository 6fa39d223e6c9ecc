#include "tDeferredRoutingSupervisor.h"
#include <gtest/gtest.h>
#include "taskPeers.h"

using namespace nHostTest;
using namespace nKVOVR100;

namespace {
class deferredRouting : public testing::Test, protected tTaskPeers {
 protected:
  deferredRouting() {
    settings.sourceQueryPrimitiveID = getID(0);
    settings.destinationQueryPrimitiveID = getID(1);
    addRoute(u"/Dev1/from?", u"/Dev1/to?");
  }
  ~deferredRouting() override { EXPECT_EQ(status, 0); }
  void addRoute(const char16_t* source, const char16_t* destination) {
    routes.push_back(std::make_shared<tRouteSpecifierProxy>());
    routes.back()->attachCollector(&settings);
    routes.back()->setSource(source, status);
    routes.back()->setDestination(destination, status);
    routes.back()->compile(status);
  }
  std::unique_ptr<nKVWAJ100::iPrimitiveSupervisor> open(const char* variant) {
    task.start(status);
    std::unique_ptr<nKVWAJ100::iPrimitiveSupervisor> supervisor(
        nKVVUX100::newInstanceAs<nKVWAJ100::iPrimitiveSupervisor>(tNString("nKVOVR100::") + variant, status));
    supervisor->initialize(settings, nullptr, status);
    supervisor->connect(*task.getRuntime(), status);
    return supervisor;
  }
  tDeferredRoutingSettings settings;
  std::vector<std::shared_ptr<tRouteSpecifierProxy>> routes;
};
}

TEST_F(deferredRouting, fillsInWhatTheDeviceUses) {
  constexpr struct {
    const char* variant;
    u32 sourceCode;
    u16 source;
    u32 destinationCode;
    u16 destination;
    i32 result;
    const char* connections;
  } kCases[] = {{"tUnknownSyncPulseDeferredRoutingSupervisor", 450, 1, 450, 0, 0, "/Dev1/from1 /Dev1/to0\n"},
                {"tUnknownSyncPulseDeferredRoutingSupervisor", 450, 2, 450, 0, -50150, ""},
                {"tUnknownTimeSyncPulseDeferredRoutingSupervisor", 1100, 4, 450, 1, 0, "/Dev1/from4 /Dev1/to1\n"},
                {"tUnknownTimeSyncPulseDeferredRoutingSupervisor", 1100, 5, 450, 1, -50150, ""},
                {"tUnknownTimingEngineDeferredRoutingSupervisor", 440, 0, 440, 2, 0, "/Dev1/fromte0 /Dev1/toai\n"},
                {"tUnknownTimingEngineDeferredRoutingSupervisor", 440, 0, 440, 3, -50150, ""},
                {"tUnknownTimestampDeferredRoutingSupervisor", 440, 1, 1000, 3, 0, "/Dev1/fromte1 /Dev1/to3\n"},
                {"tUnknownTimestampDeferredRoutingSupervisor", 440, 9, 1000, 3, 0, "/Dev1/from? /Dev1/to3\n"},
                {"tUnknownTimeTriggerDeferredRoutingSupervisor", 1100, 2, 440, 1, 0, "/Dev1/from2 /Dev1/tote1\n"},
                {"tUnknownTimeTriggerDeferredRoutingSupervisor", 1100, 2, 440, 9, 0, "/Dev1/from2 /Dev1/to?\n"}};
  for (const auto& one : kCases) {
    answer(0, one.sourceCode, one.source);
    answer(1, one.destinationCode, one.destination);
    const tNString name = tNString("nKVOVR100::") + one.variant;
    tRuntimeSettingsManager<tDeferredRoutingSettings> manager;
    manager.initialize(task.getHost(), {}, {.supervisor = name.c_str(), .where = kInProcess}, status);
    const u32 id = manager.getPrimitiveID();
    manager.getSettings() = settings;
    manager.getSettings().setRuntimePrimitiveID(id, status);
    manager.commit(status, 0);
    task.start(status);
    EXPECT_EQ(status, one.result) << one.variant;
    task.begin({{id, 1}}, {{id, 4}}, status);
    EXPECT_EQ(listConnections(), one.connections) << one.variant;
    task.stop(status);
    EXPECT_EQ(listConnections(), "");
    EXPECT_EQ(take(), one.result);
    manager.finalize(status);
    task.apply(status);
  }
}

TEST_F(deferredRouting, doesWithoutTheTimingEngineOnlyWhereNoRouteNamesIt) {
  answer(1, 1000, 3);
  for (const auto& [source, result] : {std::pair(u"/Dev1/from?", -50405), std::pair(u"/Dev1/PFI0", 0)}) {
    routes[0]->setSource(source, status);
    routes[0]->compile(status);
    const auto supervisor = open("tUnknownTimestampDeferredRoutingSupervisor");
    world.hardware.failRequest("first", 440, -50405);
    supervisor->reserve(status);
    EXPECT_EQ(take(), result);
    supervisor->unreserve(status);
    supervisor->disconnect(status);
  }
}

TEST_F(deferredRouting, buildsAnewOnlyWhatChanged) {
  addRoute(u"/Dev1/PFI0", u"/Dev1/also?");
  const auto supervisor = open("tUnknownSyncPulseDeferredRoutingSupervisor");
  const auto reserve = [&] {
    supervisor->unreserve(status);
    takeCompiledRoutes();
    supervisor->reserve(status);
    return takeCompiledRoutes().size();
  };
  const auto listCommitted = [&] {
    supervisor->control(1, nullptr, nullptr, status);
    const std::string list = listConnections();
    supervisor->control(4, nullptr, nullptr, status);
    EXPECT_EQ(listConnections(), "");
    return list;
  };
  EXPECT_EQ(reserve(), 2u);
  EXPECT_EQ(reserve(), 0u);
  EXPECT_EQ(listCommitted(), "/Dev1/from0 /Dev1/to0\n/Dev1/PFI0 /Dev1/also0\n");
  answer(1, 450, 1);
  EXPECT_EQ(reserve(), 2u);
  EXPECT_EQ(listCommitted(), "/Dev1/from0 /Dev1/to1\n/Dev1/PFI0 /Dev1/also1\n");
  routes[0]->release(status);
  EXPECT_EQ(reserve(), 0u);
  answer(1, 450, 0);
  EXPECT_EQ(reserve(), 1u);  // not the one that was released
  EXPECT_EQ(listCommitted(), "/Dev1/PFI0 /Dev1/also0\n");
  routes[0]->compile(status);
  EXPECT_EQ(reserve(), 1u);
  settings.removeRouteSpecifier(routes[1], status);
  supervisor->updateSettings(settings, status);
  reserve();
  EXPECT_EQ(listCommitted(), "/Dev1/from0 /Dev1/to0\n");
  supervisor->control(2, nullptr, nullptr, status);
  EXPECT_EQ(take(), kStatusNotSupported);
}

TEST_F(deferredRouting, leavesNothingAfterAFailure) {
  addRoute(u"/Dev1/PFI0", u"/Dev1/PFI1");
  for (int round = 0; round < 2; ++round) {  // the second supervisor gets the routes of the first
    const auto supervisor = open("tUnknownTimingEngineDeferredRoutingSupervisor");
    routes[1]->setDestination(u"/Nowhere/PFI1", status);
    routes[1]->compile(status);
    supervisor->reserve(status);
    EXPECT_EQ(take(), -200220);
    routes[1]->setDestination(u"/Dev1/PFI1", status);
    for (const tRuntimeStep step : {kStepApply, kStepReserve, kStepCommit}) {
      failRuntimeStep(step, -50400);
      supervisor->reserve(status);
      EXPECT_EQ(take(), -50400) << step;
    }
    for (const char* peer : {"first", "second"}) {
      world.hardware.failRequest(peer, 440, -50405);
      supervisor->reserve(status);
      EXPECT_EQ(take(), -50405);
    }
    settings.conflictValue = 3;
    settings.conflictKind = 2;
    supervisor->updateSettings(settings, status);
    failRuntimeStep(kStepUncommit, -50405);  // met on the way back
    supervisor->reserve(status);
    ASSERT_TRUE(status.getDescription());
    EXPECT_EQ(status.getDescription()->getReportItemCount(), 4u);
    EXPECT_EQ(take(), -200375);
    supervisor->unreserve(status);
    EXPECT_EQ(take(), 0);
    settings.conflictKind = 1;
    supervisor->updateSettings(settings, status);

    supervisor->reserve(status);
    failRuntimeStep(kStepControl, -50400);
    supervisor->control(1, nullptr, nullptr, status);
    EXPECT_EQ(take(), -50400);
    EXPECT_EQ(listConnections(), "");
    supervisor->control(1, nullptr, nullptr, status);
    EXPECT_EQ(listConnections(), "/Dev1/fromte0 /Dev1/tote0\n/Dev1/PFI0 /Dev1/PFI1\n");
    supervisor->control(4, nullptr, nullptr, status);
    EXPECT_EQ(listConnections(), "");
  }
}
