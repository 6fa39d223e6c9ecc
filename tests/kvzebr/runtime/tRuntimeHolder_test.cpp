/*
 * Checks how tRuntimeHolder loads a module's program into a runtime, unloads it and recovers from
 * failures. loadProgram fills the runtime's host with the settings of a tModuleProcessor, starts
 * the runtime and begins the load operations. The unload operations are handed over at the same
 * time and run on stop. The settings outlast a stop or a failure, so start can be called again
 * without adding them anew.
 */
#include "tRuntimeHolder.h"
#include <gtest/gtest.h>
#include "kernel/tSimulatedHardware.h"
#include "lackOfMemory.h"
#include "tModuleProcessor.h"

using namespace ::nKVHARLEK_1_0;
using namespace nHostTest;

namespace {
class aRuntime : public testing::Test {
 protected:
  void SetUp() override { module = identifyDevice(hardware.addDevice(u"Dev1", 0x7943).banks[1], u"", status); }
  // Runs after the holders of a test body are gone, so any runtime or primitive ID still counted
  // was leaked.
  void TearDown() override {
    EXPECT_EQ(getRuntimeCount(), 0u);
    EXPECT_EQ(getRuntimePrimitiveIDCount(), 0u);
  }
  tStatus2 status;
  tSimulatedHardware hardware;
  tDeviceIdentity module;
};

void loadProgram(tRuntimeHolder& runtime, tModuleProcessor& processor, const tDeviceIdentity& module, tStatus2& status) {
  processor.initialize(runtime.getHost(), module, module.product->processor->firmware, status);
  processor.addBus(u"Test", status);
  processor.addMisc(status);
  processor.addWatchdogManager(status);
  // The settings have to be complete here, before start passes them on; only then are the load
  // operations of use to begin.
  processor.commit(status, 0);
  runtime.start(status);
  runtime.begin(processor.getLoadOperations(), processor.getUnloadOperations(), status);
}
}

TEST_F(aRuntime, loadsTheProgramOfAModuleAndUnloadsIt) {
  const tRecorder recorder;
  tRuntimeHolder runtime("", status);
  tModuleProcessor processor;
  loadProgram(runtime, processor, module, status);
  ASSERT_EQ(status, 0);
  // Bus, misc and processor are loaded in this order within one batch, and unloaded in the reverse
  // order below.
  EXPECT_EQ(recorder.listRequests(),
            "tBrindleBatchSupervisor 490, tBRXCartridgeSPISupervisor 1, tBRXCartridgeMiscSupervisor 1, tBRXCartridgeProcessorSupervisor 1, "
            "tBrindleBatchSupervisor 491");
  const auto* program = recorder.findSettings<nKVOVR100::tBRXCartridgeProcessorSettings>("nKVOVR100::tBRXCartridgeProcessorSupervisor");
  ASSERT_TRUE(program);
  EXPECT_EQ(program->program.size(), 157u);
  EXPECT_EQ(program->jumpInstruction, 0x3404Bu);
  EXPECT_EQ(program->jumpAddress, 0x1FFu);
  EXPECT_TRUE(program->runtimeData.identifier == nKVWAJ100::tGeneralIdentifier(module.parent, "brxCartridgeProcessor", 1, status));
  const auto* bus = recorder.findSettings<nKVOVR100::tBRXCartridgeSPISettings>("nKVOVR100::tBRXCartridgeSPISupervisor");
  ASSERT_TRUE(bus);
  EXPECT_EQ(std::tuple(bus->mode, bus->clockDivisor, bus->chipSelect, bus->pins, bus->options), std::tuple(1, 16u, 1, 1008u, 0));
  EXPECT_EQ(std::tuple(bus->chassis.slotCount, bus->chassis.segmentCount, bus->chassis.slotsPerSegment), std::tuple(4u, 1u, 4u));
  EXPECT_EQ(bus->userCode, 267);
  EXPECT_EQ(bus->user, u"Test");
  EXPECT_EQ(bus->batchID, processor.batch.getPrimitiveID());

  tRecorder end;
  runtime.stop(status);
  EXPECT_EQ(end.listRequests(),
            "tBrindleBatchSupervisor 490, tBRXCartridgeProcessorSupervisor 4, tBRXCartridgeMiscSupervisor 4, tBRXCartridgeSPISupervisor 4, "
            "tBrindleBatchSupervisor 491");
  EXPECT_EQ(runtime.getRuntime()->getState(status), nKVWAJ110::kRuntimeNew);
  // No settings are added again, yet the runtime gets back to the committed state.
  runtime.start(status);
  EXPECT_EQ(runtime.getRuntime()->getState(status), nKVWAJ110::kRuntimeCommitted);
  EXPECT_EQ(status, 0);
}

TEST_F(aRuntime, goesBackFromWhereverItStands) {
  for (const tRuntimeStep step : {kStepApply, kStepReserve, kStepCommit, kStepControl}) {
    tRuntimeHolder runtime("", status.clear());
    // Declared after runtime, so it is destroyed first, while the host it was initialized with
    // still exists.
    tModuleProcessor processor;
    failRuntimeStep(step, -88708);
    loadProgram(runtime, processor, module, status);
    EXPECT_EQ(status, -88708);
    // When the control step fails the runtime has already been committed and stays so; a failure
    // in an earlier step takes it back to new.
    EXPECT_EQ(runtime.getRuntime()->getState(status.clear()), step == kStepControl ? nKVWAJ110::kRuntimeCommitted : nKVWAJ110::kRuntimeNew);
    runtime.start(status.clear());  // the settings are still to be had
    runtime.begin(processor.getLoadOperations(), processor.getUnloadOperations(), status);
    EXPECT_EQ(status, 0) << step;
  }
  tRuntimeHolder runtime("", status);
  tModuleProcessor processor;
  loadProgram(runtime, processor, module, status);
  // With its runtime gone, stop must neither send the unload requests nor report an error.
  loseRuntimes();
  const tRecorder recorder;
  runtime.stop(status);
  EXPECT_EQ(recorder.listRequests(), "");
  EXPECT_EQ(status, 0);
}

TEST_F(aRuntime, forgetsALackOfMemory) {
  std::optional<tRuntimeHolder> runtime;
  std::optional<tModuleProcessor> processor;
  // Makes both objects anew and loads the program once with the fixture's status, so that only the
  // further begin in work meets the lack of memory.
  const auto prepare = [&] { runtime.emplace("", status), loadProgram(*runtime, processor.emplace(), module, status); };
  const auto work = [&](tStatus2& own) { runtime->begin(processor->getLoadOperations(), processor->getUnloadOperations(), own); };
  // The processor goes before the runtime that it was initialized with.
  EXPECT_EQ(sweepAllocations({.prepare = prepare, .work = work, .cleanUp = [&] { processor.reset(), runtime.reset(); }}), "");
  EXPECT_EQ(status, 0);
}
