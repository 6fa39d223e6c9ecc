/*
 * Checks the two managers that read and write data sheets through supervisors in a runtime. Each
 * call commits what it needs, sends its one request and takes everything down again.
 * tBRXCartridgeTEDSRuntimeManager also brings up the module's bus, misc settings and processor in
 * a batch, while tTEDSRuntimeManager does with the data sheet supervisor alone. Both need
 * initialize before use.
 */
#include "tTEDSRuntimeManager.h"
#include <gmock/gmock.h>
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;

namespace {
class aDataSheetManager : public testing::Test {
 protected:
  tStatus2 status;
  tTestWorld world{0x7943, {0x7942, 0x7942}};
  const tProductDescriptor& product = *findProductDescriptor(0x7942, status);
};
}

TEST_F(aDataSheetManager, readsAndWritesThroughTheModulesProcessor) {
  tBRXCartridgeTEDSRuntimeManager manager;
  manager.initialize("", world.modules[1], product, status);
  const tRecorder recorder;
  const u8 written[] = {5, 4, 3, 2, 1};
  manager.writeTEDSBytes(16, 7, 5, written, status);
  // Requests 490 and 491 enclose each batch. The data sheet supervisor is committed first and
  // taken down last, outside the batches; inside them, code 4 goes to the parts in the reverse
  // order of code 1.
  EXPECT_EQ(recorder.listRequests(),
            "tBRXCartridgeTEDSSupervisor 1, tBrindleBatchSupervisor 490, tBRXCartridgeSPISupervisor 1, tBRXCartridgeMiscSupervisor 1, "
            "tBRXCartridgeProcessorSupervisor 1, tBrindleBatchSupervisor 491, tBRXCartridgeTEDSSupervisor 411, tBrindleBatchSupervisor 490, "
            "tBRXCartridgeProcessorSupervisor 4, tBRXCartridgeMiscSupervisor 4, tBRXCartridgeSPISupervisor 4, tBrindleBatchSupervisor 491, "
            "tBRXCartridgeTEDSSupervisor 4");
  // Entry 6 is request 411: the numbers 16, 7 and 5 as 32-bit words with the low byte first, then
  // the five bytes.
  EXPECT_THAT(recorder.getRequests()[6].request, testing::ElementsAre(16, 0, 0, 0, 7, 0, 0, 0, 5, 0, 0, 0, 5, 4, 3, 2, 1));
  const auto* bus = recorder.findSettings<tBRXCartridgeSPISettings>("nKVOVR100::tBRXCartridgeSPISupervisor");
  const auto* misc = recorder.findSettings<tBRXCartridgeMiscSettings>("nKVOVR100::tBRXCartridgeMiscSupervisor");
  const auto* dataSheets = recorder.findSettings<tTEDSSettings>("nKVOVR100::tBRXCartridgeTEDSSupervisor");
  ASSERT_TRUE(bus && misc && dataSheets);
  EXPECT_EQ(std::tuple(bus->mode, bus->clockDivisor, bus->chipSelect, bus->pins), std::tuple(3, 16u, 1, 1008u));
  EXPECT_EQ(bus->user, u"OV-P4450_Bank");
  EXPECT_EQ(misc->mode, 2);
  EXPECT_EQ(dataSheets->batchID, bus->batchID);
  EXPECT_TRUE(dataSheets->identifier == nKVWAJ100::tGeneralIdentifier(world.modules[1], "TEDSCommunicator", 0, status));

  u8 read[8] = {};
  // Starts one byte after the write at 16, so it gets 4, 3, 2 and leaves the rest of the buffer at
  // 0.
  manager.readTEDSBytes(17, 3, 0, read, status);
  EXPECT_THAT(read, testing::ElementsAre(4, 3, 2, 0, 0, 0, 0, 0));
  // With a count of 0 a null buffer is allowed.
  manager.readTEDSBytes(17, 0, 0, nullptr, status);
  // Blocks have eight bytes, so block 2 starts at 2 * 8 = 16, where the five bytes were written.
  manager.readTEDSBlockA(2, read, status);
  EXPECT_THAT(read, testing::ElementsAre(5, 4, 3, 2, 1, 0, 0, 0));
  manager.writeTEDSBlock(3, read, status);
  u8 copy[8] = {};
  manager.readTEDSBlockB(3, copy, status);
  EXPECT_THAT(copy, testing::ElementsAreArray(read));
  world.hardware.setReply("nKVOVR100::tBRXCartridgeTEDSSupervisor", 415, 0x12345678);
  EXPECT_EQ(manager.queryTEDSValue(1, status), 0x12345678u);
  EXPECT_EQ(status, 0);
}

TEST_F(aDataSheetManager, worksWithoutAProcessorToo) {
  tTEDSRuntimeManager manager;
  manager.queryTEDSValue(1, status);
  EXPECT_EQ(status, kStatusNullReference);  // as made by class name
  manager.initialize("", world.modules[0], product, status.clear());
  const tRecorder recorder;
  manager.queryTEDSValue(1, status);
  EXPECT_EQ(recorder.listRequests(), "tBRXCartridgeTEDSSupervisor 1, tBRXCartridgeTEDSSupervisor 415, tBRXCartridgeTEDSSupervisor 4");
  EXPECT_EQ(status, 0);
}

TEST_F(aDataSheetManager, leavesNoRuntimeBehindWhateverFails) {
  tBRXCartridgeTEDSRuntimeManager manager;
  manager.initialize("", world.modules[0], product, status);
  for (const tRuntimeStep step : {kStepApply, kStepReserve, kStepCommit, kStepControl}) {
    failRuntimeStep(step, -50999);
    // The manager is not initialized again between rounds, so each failure has to leave it fit for
    // the next call, with value 0 and no runtime alive.
    EXPECT_EQ(manager.queryTEDSValue(1, status.clear()), 0u);
    EXPECT_EQ(status, -50999);
    EXPECT_EQ(getRuntimeCount(), 0u);
  }
  tTEDSRecord record = *product.teds;
  // Changed in a copy, so the shared descriptor keeps its bus.
  record.bus = nullptr;
  tProductDescriptor other = product;
  other.teds = &record;
  manager.initialize("", world.modules[0], other, status.clear());
  manager.queryTEDSValue(1, status);
  EXPECT_EQ(status, kStatusNullReference);
}
