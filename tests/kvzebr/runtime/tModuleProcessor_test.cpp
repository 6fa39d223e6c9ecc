/*
 * Checks which settings tModuleProcessor leaves in a task for a module with a high-speed bus, and
 * which misc words setOutputMiscWords derives from an output record. The bus and the FIFO are
 * added first and then committed, each with its own commit, and both must carry the ID of the
 * processor's batch.
 */
#include "tModuleProcessor.h"
#include <gtest/gtest.h>
#include "tRuntimeHolder.h"
#include "tTestWorld.h"

using namespace nHostTest;

TEST(aModuleProcessor, takesAHighSpeedBusInPlaceOfTheSerialOne) {
  static constexpr tHighSpeedBusRecord kBus{.clockDivisor = 5, .laneCode = 2, .mode = 6, .options = 1};
  tProductVariant bank(0x7944, 0x7944);
  bank.processor.highSpeedBus = &kBus;
  bank.processor.fastBus = "fastBus";
  const tAddedProduct added{bank.product, bank.defaults};
  tTestWorld world(0x7945, {0x7940, 0x7944});
  tStatus2& status = world.status;
  tModuleProcessor processor;
  processor.initialize(&world.task, identifyDevice(world.modules[1], u"", status), nullptr, status);
  processor.addHighSpeedBus(status);
  processor.addFIFO(status);
  processor.commit(status, 1);
  processor.fifo.commit(status, 0);
  ASSERT_EQ(status, 0);
  // The serial bus must not be set up beside the high-speed one.
  EXPECT_FALSE(world.task.findSettings<nKVOVR100::tBRXCartridgeSPISettings>());
  const auto* bus = world.task.findSettings<nKVOVR100::tBRXCartridgeHSISettings>();
  const auto* fifo = world.task.findSettings<nKVOVR100::tBRXCartridgeFIFOSettings>();
  ASSERT_TRUE(bus && fifo);
  EXPECT_EQ(std::tuple(bus->isEnabled, bus->clockDivisor, bus->transferMode, bus->laneCode, bus->mode, bus->options),
            std::tuple(1u, 5u, 2, 2, 6u, 1));
  EXPECT_TRUE(bus->identifier == nKVWAJ100::tGeneralIdentifier(world.chassis, "brxCartridgeHSI", 1, status));
  EXPECT_TRUE(fifo->runtimeData.identifier == nKVWAJ100::tGeneralIdentifier(world.chassis, "brxCartridgeDataMemory", 1, status));
  EXPECT_EQ(bus->batchID, processor.batch.getPrimitiveID());
  EXPECT_EQ(fifo->runtimeData.batchID, processor.batch.getPrimitiveID());

  tModuleProcessor serial;
  serial.initialize(&world.task, identifyDevice(world.modules[0], u"", status), nullptr, status);
  // The product 0x7940 is used as it stands, without the record that was given to the other bank,
  // so there is nothing to take the bus from.
  serial.addHighSpeedBus(status);
  EXPECT_EQ(status, kStatusNullReference);
}

// Just one polarity has to be set: bipolar gives the flag 0 and unipolar gives 1, while both or
// neither give -50256. The mode 3 that was there before must stay.
TEST(theMiscWordsOfAnOutputModule, tellItsOnePolarity) {
  const struct {
    bool isUnipolar, isBipolar;
    i32 flag, result;
  } cases[] = {{false, true, 0, 0}, {true, false, 1, 0}, {true, true, 0, -50256}, {false, false, 0, -50256}};
  tProductDescriptor module = tTestProducts::getModule();
  tOutputRecord output = *module.analogOutput;
  EXPECT_TRUE(output.isBipolar && !output.isUnipolar);
  // The module points to the local copy, so the changes made in the loop are seen without setting
  // the pointer again.
  module.analogOutput = &output;
  for (const auto& one : cases) {
    output.isUnipolar = one.isUnipolar;
    output.isBipolar = one.isBipolar;
    nKVOVR100::tBRXCartridgeMiscSettings settings;
    settings.mode = 3;
    tStatus2 status;
    setOutputMiscWords(module, settings, status);
    EXPECT_EQ(status, one.result);
    if (status.isFatal()) continue;
    EXPECT_EQ(std::tuple(settings.hasConverterProgram, settings.resolution, settings.mode), std::tuple(one.flag, 16u, 3));
    EXPECT_NE(settings.kindCount, 0u);
  }
}
