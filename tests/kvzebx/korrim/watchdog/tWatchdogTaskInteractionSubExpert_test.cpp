/*
 * Compiles the control operations of a task for two interaction values and checks the settings and
 * operations that result. Value 0 adds message persistence settings and the operations 473 and 474
 * on them; value 1 adds no operation. One sub-expert serves all the calls, so going from 1 to 0
 * and back to 1 is covered too.
 */
#include "tWatchdogTaskInteractionSubExpert.h"
#include <gmock/gmock.h>
#include "tTestWorld.h"

using namespace nKVOVX100;
using nKVOVR100::tBrindleMessagePersistenceSettings, nKVYUDK100::tBRXChassisWatchdogManagerSettings;
using testing::ElementsAre, testing::IsEmpty;

TEST(aTasksWordWithTheWatchdog, letsOnlyHiddenTasksKeepTheirMessages) {
  nHostTest::tTestWorld world(0x7945, {});
  tWatchdogTaskInteractionSubExpert interaction;
  interaction.initialize(&world.task, world.chassis, world.status);
  // Gathers the operations of all four phases in one list, in call order, and checks each time
  // that the manager settings carry the value and the chassis.
  const auto compile = [&](u32 value) {
    nKVVIQ200::tItemList<tControlOperation> operations;
    interaction.setTaskInteraction(value, world.status);
    interaction.addCommitControlOperations(operations, world.status);
    interaction.addStartControlOperations(operations, world.status);
    interaction.addStopControlOperations(operations, world.status);
    interaction.addUncommitControlOperations(operations, world.status);
    const auto* manager = world.task.findSettings<tBRXChassisWatchdogManagerSettings>();
    EXPECT_TRUE(manager && manager->primData.interaction == value && manager->runtimeData.device == world.chassis);
    return operations.items;
  };

  EXPECT_THAT(compile(1), IsEmpty());
  EXPECT_EQ(world.task.getTaskSettings().size(), 1u);

  const auto operations = compile(0);
  const auto* persistence = world.task.findSettings<tBrindleMessagePersistenceSettings>();
  ASSERT_TRUE(persistence);
  EXPECT_EQ(persistence->device, world.chassis);
  const u32 id = persistence->getRuntimePrimitiveID(world.status);
  EXPECT_THAT(operations, ElementsAre(tControlOperation{id, 473}, tControlOperation{id, 474}));

  EXPECT_THAT(compile(1), IsEmpty());
  // The persistence settings stay in the task after the return to 1; they just get no operations
  // any more.
  EXPECT_EQ(world.task.getTaskSettings().size(), 2u);
  EXPECT_EQ(world.task.getTaskSettings()[0]->updateFlag, 0u);
  EXPECT_EQ(world.status.getCode(), 0);
}
