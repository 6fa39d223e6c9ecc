#include <gtest/gtest.h>
#include "routingSettings.h"
#include "taskPeers.h"

using namespace nHostTest;
using namespace nKVOVR100;
using namespace nKVWAJ100;

namespace {
constexpr const char *kSyncPulse = "/Dev1/SyncPulse1 /Dev1/Timer\n", *kEngine = "/Dev1/te1/StartTrigger /Dev1/Timer\n",
                     *kSoftware = "Software /Dev1/Timer\n";

struct syncPulseRouting : testing::Test, tTaskPeers {
  syncPulseRouting() {
    manager.initialize(task.getHost(), {}, {.supervisor = "nKVOVR100::tSyncPulseAndTriggerRoutingSupervisor", .where = kInProcess}, status);
    settings.device = world.chassis;
    settings.syncPulseQueryID = getID(0);
    settings.timingEngineQueryID = getID(1);
    settings.timerID = getID(2);
    settings.syncPulseSource = u"SyncPulse?";
    settings.triggerSource = u"?/StartTrigger";
    settings.destination = u"Timer";
    answer(0, 450, 1);
    answer(1, 440, 1);
  }
  void reserve() {
    task.stop(status);
    manager.commit(status, 0);
    task.start(status);
    supervisor = task.getRuntime()->getPrimitiveSupervisor(manager.getPrimitiveID(), status);
  }
  std::string control(u32 code) {  // what it asks for, and the connection that there is then
    const tRecorder recorder;
    supervisor->control(code, nullptr, nullptr, status);
    return std::string(recorder.listRequests().c_str()) + "; " + listConnections();
  }
  tSettingsManager<tSyncPulseAndTriggerRoutingSettings> manager;
  tSyncPulseAndTriggerRoutingSettings& settings = manager.getSettings();
  iPrimitiveSupervisor* supervisor = nullptr;
};
}

TEST_F(syncPulseRouting, followsTheTask) {
  reserve();
  for (int run = 0; run < 2; ++run) {
    const std::string prefix = "third 750, third 740, third 743, third 749, third 748, third 747, second 4107, second 4106, first 451; ";
    EXPECT_EQ(control(kControlCommit), prefix + kSyncPulse);
    EXPECT_EQ(control(kControlPreStart), std::string("; ") + kSyncPulse);
    EXPECT_EQ(control(kControlStart), std::string("second 4108, second 4109, second 4110, second 4111; ") + kEngine);
    EXPECT_EQ(control(kControlStop), std::string("; ") + kSoftware);
    EXPECT_EQ(control(kControlPostStop), std::string("second 4107, second 4106, first 451; ") + kSyncPulse);
    EXPECT_EQ(control(kControlUncommit), "second 4109, second 4110, second 4111; ");
  }
  settings.isEnabled = 0;
  reserve();
  EXPECT_EQ(control(kControlCommit).find("451"), std::string::npos);
  control(kControlPreStart);
  control(kControlStart);
  const tRecorder recorder;
  supervisor->abort(status);
  EXPECT_EQ(listConnections(), "");
  EXPECT_TRUE(recorder.getRequests().empty());
  task.stop(status);
  EXPECT_EQ(take(), 0);
  EXPECT_EQ(control(kControlCommit), "; ");  // the others may be gone
  EXPECT_EQ(take(), kStatusUnexpected);
}

TEST_F(syncPulseRouting, asksForItsEngines) {
  answer(0, 450, 2);
  const tRecorder recorder;
  reserve();
  EXPECT_EQ(take(), kStatusUnexpected);
  EXPECT_EQ(recorder.listRequests(), "first 450");
  answer(0, 450, 0);
  world.hardware.setReply("second", 440, tVector<u8>{});  // not answered
  reserve();
  settings.syncPulseQueryID = kAllOnes;
  take();
  reserve();
  EXPECT_EQ(take(), kStatusUnexpected);
}

TEST_F(syncPulseRouting, goesBackWhenAStepFails) {
  reserve();
  struct tFailure {
    const char* peer;  // null: a step of the runtime
    u32 code;
  };
  const auto failEach = [&](u32 control, std::initializer_list<tFailure> failures, const std::string& before) {
    for (const tFailure& failure : failures) {
      if (failure.peer)
        world.hardware.failRequest(failure.peer, failure.code, -50400);
      else
        failRuntimeStep(static_cast<tRuntimeStep>(failure.code), -50400);
      this->control(control);
      EXPECT_EQ(take(), -50400) << control << " " << failure.code;
      EXPECT_EQ(listConnections(), before) << control << " " << failure.code;
    }
    this->control(control);
    EXPECT_EQ(take(), 0);
  };
  failEach(kControlCommit,
           {{"third", 750},
            {"third", 747},
            {nullptr, kStepApply},
            {nullptr, kStepReserve},
            {nullptr, kStepCommit},
            {nullptr, kStepControl},
            {"second", 4107},
            {"second", 4106},
            {"first", 451}},
           "");
  EXPECT_EQ(listConnections(), kSyncPulse);
  control(kControlPreStart);
  failEach(kControlStart,
           {{"second", 4108}, {"second", 4111}, {nullptr, kStepApply}, {nullptr, kStepReserve}, {nullptr, kStepCommit}, {nullptr, kStepControl}},
           kSyncPulse);
  EXPECT_EQ(listConnections(), kEngine);
  failRuntimeStep(kStepReserve, -50400);
  control(kControlStop);
  EXPECT_EQ(take(), -50400);
  control(kControlPostStop);
  EXPECT_EQ(listConnections(), kSyncPulse);
  world.hardware.failRequest("second", 4109, -50400);
  control(kControlUncommit);
  EXPECT_EQ(take(), -50400);
  EXPECT_EQ(listConnections(), "");
}
