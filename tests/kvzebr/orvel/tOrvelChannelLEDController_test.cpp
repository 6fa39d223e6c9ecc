/*
 * Checks that a list of LED states becomes a bit mask in the simulated bank, one bit for each
 * channel, and that the mask is read back as states. State 8 is on and 0 is off. The controller
 * loads the bank's processor for a request and unloads it afterwards, and no runtime may be left
 * when one of these steps fails.
 */
#include "tOrvelChannelLEDController.h"
#include <gmock/gmock.h>
#include "moduleSettings.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;

namespace nKVHUV100 {
// Stands in the namespace of tLEDState, because the matchers find it there by argument-dependent
// lookup.
static bool operator==(const tLEDState& a, const tLEDState& b) {
  return std::tie(a.kind, a.channelIndex, a.state) == std::tie(b.kind, b.channelIndex, b.state);
}
}
using nKVHUV100::tLEDState;

namespace {
class aLEDController : public testing::Test {
 protected:
  aLEDController() { controller.initialize("", world.modules[1], *findProductDescriptor(0x7944, status), status); }

  tStatus2 status;
  tTestWorld world{0x7945, {0x7944, 0x7944}};
  u32& mask = world.hardware.getModule(world.modules[1]).ledMask;
  tOrvelChannelLEDController controller;
};
}

TEST_F(aLEDController, switchesAndReadsTheLEDsOfChannels) {
  const tRecorder recorder;
  // Channels 0 and 2 give 1 + 4 = 5.
  controller.setLEDState({{1, 0, 8}, {1, 2, 8}}, status);
  EXPECT_EQ(mask, 5u);
  EXPECT_EQ(recorder.listRequests(),
            "tBrindleBatchSupervisor 490, tBRXCartridgeSPISupervisor 1, tBRXCartridgeProcessorSupervisor 1, tBrindleBatchSupervisor 491, "
            "tOrvelChannelLEDControllerSupervisor 1501, tBrindleBatchSupervisor 490, tBRXCartridgeProcessorSupervisor 4, "
            "tBRXCartridgeSPISupervisor 4, tBrindleBatchSupervisor 491");
  const auto* bus = recorder.findSettings<tBRXCartridgeSPISettings>("nKVOVR100::tBRXCartridgeSPISupervisor");
  ASSERT_TRUE(bus);
  EXPECT_EQ(bus->user, u"Orvel LED Control");

  // This entry has to be replaced by the four real channels, not added to.
  tVector<tLEDState> states{{1, 9, 8}};
  controller.getLEDState(states, status);
  EXPECT_THAT(states, testing::ElementsAre(tLEDState{1, 0, 8}, tLEDState{1, 1, 0}, tLEDState{1, 2, 8}, tLEDState{1, 3, 0}));
  controller.resetChannelLEDs(status);
  EXPECT_EQ(mask, 0u);
  EXPECT_EQ(status, 0);
}

TEST_F(aLEDController, buildsTheMaskInTheOrderOfTheList) {
  constexpr i32 kNeitherOnNorOff = -209818;
  tVector<tLEDState> all;
  for (u32 i = 0; i < 32; ++i) all.push_back({1, i, 8});
  // Channel 33 wraps round to bit 33 - 32 = 1, so the mask is 2. In the second case the later
  // entry for channel 1 wins and only channel 3 stays on, which gives 8. An empty list turns all
  // LEDs off. State 1 and a list of 32 entries are refused.
  const struct {
    tVector<tLEDState> states;
    u32 mask;
    i32 status;
  } cases[] = {
      {{{1, 33, 8}}, 2, 0}, {{{1, 1, 8}, {1, 1, 0}, {1, 3, 8}}, 8, 0}, {{}, 0, 0}, {{{1, 0, 1}}, 7, kNeitherOnNorOff}, {all, 7, kNeitherOnNorOff}};
  for (const auto& [states, expected, code] : cases) {
    const tRecorder recorder;
    // A mask that no accepted case gives, so a refused list is seen to leave it alone.
    mask = 7;
    controller.setLEDState(states, status.clear());
    EXPECT_EQ(mask, expected);
    EXPECT_EQ(status, code);
    EXPECT_EQ(recorder.getSettings().empty(), code != 0);
  }
}

TEST_F(aLEDController, leavesNothingBehindWhenABankCannotBeReached) {
  const struct {
    tRuntimeStep step;
    i32 code, status;
  } cases[] = {{kStepReserve, -88708, -200324}, {kStepReserve, -50999, -50999}, {kStepCommit, -50999, -50999}, {kStepControl, -50999, -50999}};
  for (const auto& [step, code, expected] : cases) {
    failRuntimeStep(step, code);
    tVector<tLEDState> states{{1, 9, 8}};
    controller.getLEDState(states, status.clear());
    EXPECT_EQ(status, expected);
    // A failed read keeps the caller's list as it was.
    EXPECT_EQ(states.size(), 1u);
    EXPECT_EQ(getRuntimeCount(), 0u);
    controller.getLEDState(states, status.clear());
    EXPECT_EQ(status, 0);
  }
  tOrvelChannelLEDController unused;  // as made by class name
  unused.resetChannelLEDs(status);
  EXPECT_EQ(status, kStatusNullReference);
}
