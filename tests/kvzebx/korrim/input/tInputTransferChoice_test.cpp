/*
 * Checks how an analog input task chooses between polling and DMA, and how buffer size, wait mode
 * and transfer settings must agree with its timing. Tasks of two channels run in a simulated
 * chassis; each test changes attributes, lets the task verify or start, and compares the error
 * text or the values chosen. Some tests replace the chassis record with an altered copy to reach
 * limits that the plain product lacks. Errors stay in the task's status until takeError is called,
 * so a refusal is taken before the next step.
 */
#include <gtest/gtest.h>
#include "analogInputSettings.h"
#include "attributeAccess.h"
#include "dataTransfers.h"
#include "tAcquisition.h"
#include "tDefault.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
using namespace nKVPUQDR100;
using nKVOVR100::tKorrimAISubsystemSettings;

constexpr u32 kChassis = 0x7941, kBank = 0x7940;  // an OV-P4420, which reads with a clock or without

struct tTwoInputs : tAcquisition {
  tTwoInputs() : tAcquisition(u"Dev1Bank1/ai0:1") {
    set(kInputMinimum, -0.075);
    set(kInputMaximum, 0.075);
  }
};

TEST(InputTransferChoice, RefusesWhatDoesNotFitTheTimingAndWorksOnceMended) {
  using tChange = void (*)(tAcquisition&);
  // Each row spoils a task with change, expects the error and then repairs the same task with
  // mend. The error is the beginning of the expected text, so what follows it may differ.
  const struct {
    bool isClocked;
    tChange change, mend;
    std::string error;
  } cases[] = {
      {true, [](auto& task) { task.setOnDevice(kInputBufferSize, 0); }, [](auto& task) { task.setOnDevice(kInputBufferSize, 100); },
       "-201025 43=property 4935"},
      {true, [](auto& task) { task.set(kInputTransferMechanism, kPolled); }, [](auto& task) { task.set(kInputTransferMechanism, kNetworkDMA); },
       "-201026 43=property 4935"},
      {true, [](auto& task) { task.setOnDevice(kInputWaitMode, kWaitForInterrupt); },
       [](auto& task) { task.setOnDevice(kInputWaitMode, kWaitByYielding); }, "-200691 43=property 8754"},
      {true, [](auto& task) { task.setTiming(kInputTransferBlockSize, 3); }, [](auto& task) { task.setTiming(kInputTransferBlockSize, 4); },
       "-200877 166=property 8980, 36=3, 84=10000"},
      {true, [](auto& task) { task.setOnDevice(kInputBufferSize, u64{1} << 32); }, [](auto& task) { task.setOnDevice(kInputBufferSize, 100); },
       "-50175"},
      {false, [](auto& task) { task.setOnDevice(kInputBufferSize, 100); }, [](auto& task) { task.setOnDevice(kInputBufferSize, 0); },
       "-200217 43=property 6252, 25=100, 43=property 4935"},
      {false, [](auto& task) { task.set(kInputTransferMechanism, kNetworkDMA); }, [](auto& task) { task.setClock(10); }, "-200218 43=property 4935"},
      {false, [](auto& task) { task.setOnDevice(kInputWaitMode, kWaitWithTime); }, [](auto& task) { task.setClock(10); }, "-200924 36="},
      {false, [](auto& task) { task.set(kInputTransferMechanism, kNetworkDMA, {u"Dev1Bank1/ai1"}); },
       [](auto& task) { task.set(kInputTransferMechanism, kPolled); }, "-200106 43=property 6177"},
      {false, [](auto& task) { task.set(kSyncUnlockBehavior, kMonitorSync); }, [](auto& task) { task.setClock(10); }, "-201298 166=property 12604"}};

  tTestWorld world(kChassis, {kBank});
  for (const auto& [isClocked, change, mend, error] : cases) {
    const tRecorder recorder;
    tTwoInputs task;
    // Rows without a clock start on demand; some of them are mended by adding the clock that the
    // setting needs.
    if (isClocked) task.setClock(10);
    change(task);
    task.start();
    EXPECT_EQ(task.takeError().substr(0, error.size()), error);
    // The recorder holds no request, so the refusal came before anything was asked of the device.
    EXPECT_EQ(recorder.listRequests(), "") << error;
    mend(task);
    // One sample from each of two channels makes two values, which proves that the refused task
    // can still run.
    EXPECT_EQ(task.read(1, 2).size(), 2u) << error << ": " << task.takeError();
  }
}

TEST(InputTransferChoice, ChoosesAnewOnceAChannelIsReset) {
  tTestWorld world(kChassis, {kBank});
  tTwoInputs task;
  task.setClock(10);
  EXPECT_EQ(task.get(kInputTransferMechanism), kNetworkDMA);
  iChannelExpert* channel = getTaskObject(*task.task.get()).getChannelExpert(u"Dev1Bank1/ai0", task.status);
  // The reset goes to the attribute of one channel directly, past the task, so the task is then
  // marked as not verified to make it choose again.
  needAttribute(*channel, kInputTransferMechanism, task.status)->resetToDefault(task.status);
  nKVQYAI100::setAttributeStateNotVerified(task.task.get(), task.status);
  EXPECT_EQ(task.get(kInputTransferMechanism), kNetworkDMA) << task.takeError();

  // Nor is what it has chosen a wish of the other channel: the task is refused like a new one.
  task.set(kInputTransferMechanism, kNetworkDMA, {u"Dev1Bank1/ai1"});
  // This is the error that a fresh task gets when ai1 alone asks for DMA. Had the earlier choice
  // for ai0 counted as a wish, both channels would agree and the task would pass.
  EXPECT_EQ(task.verify(), -200106);
  task.takeError();
}

TEST(InputTransferChoice, RefusesAConditionValueBesideABuffer) {
  tTestWorld world(kChassis, {kBank});
  tAcquisition task(u"Dev1Bank1/ai0", kThermocouple);
  iChannelExpert* channel = getTaskObject(*task.task.get()).getChannelExpert(u"Dev1Bank1/ai0", task.status);
  needAttribute(*channel, kInputTransferConditionValue, task.status)->setRange(kOneOf<0u, 4>, task.status);  // the family has only 0
  task.set(kInputTransferConditionValue, 4);
  // Without a clock or a buffer the value 4 is accepted, so the refusals below come from what is
  // added afterwards.
  EXPECT_EQ(task.verify(), 0);
  const auto expectRefusal = [&](const std::string& error) {
    task.verify();
    EXPECT_EQ(task.takeError().substr(0, error.size()), error);
  };
  task.setClock(10);
  expectRefusal("-200260 43=property 6284, 25=4, 43=property 6177");
  task.setOnDevice(kInputBufferSize, 100);
  // Once the user gives a buffer size, the error names that size and no longer the transfer
  // mechanism.
  expectRefusal("-200215 43=property 6252, 25=100, 43=property 6284, 25=4");
  // Taking the clock away does not help, because the user's buffer size of 100 still stands.
  task.setTiming(kSampleTimingType, kOnDemand);
  expectRefusal("-200215 43=property 6252, 25=100, 43=property 6284, 25=4");
}

TEST(InputTransferChoice, TakesOneSampleCountForTheScanThatFitsTheChassisMemory) {
  // The records are copied and the copies altered, so the shared product data stays as it is. The
  // copies are declared before the world and therefore outlive it.
  tProductVariant chassis(kChassis, kChassis);
  tInputRecord input = *chassis.product.analogInput;
  tInputTransferRecord transfer = *input.transfer;
  transfer.hasTransfer8972 = true;
  // 2000 / 4 = 500 entries, which is the limit that the error below reports for a request of 501.
  const tInputBufferRecord memory{.size = 2000, .entrySize = 4};
  input.transfer = &transfer;
  input.buffer = &memory;
  chassis.product.analogInput = &input;
  const tAddedProduct added{chassis.product, chassis.defaults};
  tTestWorld world(kChassis, {kBank});
  tTwoInputs task;
  task.setClock(10);
  task.set(kInputTransfer8972, 501);
  task.verify();
  EXPECT_EQ(task.takeError(), "-200077 0=\"Dev1Bank1/ai0\"\n43=property 8972, 36=501, 115=500");
  // Set for one channel only, the count differs between the two channels, and that is refused as
  // well.
  task.set(kInputTransfer8972, 500, {u"Dev1Bank1/ai0"});
  EXPECT_EQ(task.verify(), -200106);
  task.takeError();
  task.set(kInputTransfer8972, 500);
  // A request of 500 reads back as 501. If that result were taken as the next request, the second
  // pass would exceed the limit of 500 and fail, so two rates are tried.
  for (const f64 rate : {10, 20}) {  // what one compile makes of it is no wish for the next
    task.setTiming(kSampleRate, rate);
    EXPECT_EQ(task.get(kInputTransfer8972), 501u) << task.takeError();
  }
}

TEST(InputTransferChoice, SizesTheBufferAndForgetsItWithTheClock) {
  tTestWorld world(kChassis, {kBank});
  tTwoInputs task;
  task.setFinite(10, 10);
  task.setOnDevice(kInputWaitTime, 0.25);
  EXPECT_EQ(task.getOfDevice(kInputBufferSize), 34u);
  // The wait time is given as 0.25 and reaches the DMA channel as 250, a thousand times as much.
  EXPECT_EQ(task.findDMA()->get(kDMAWaitTime), 250);
  EXPECT_EQ(task.findDMA()->get(kDMATimestampControlCode), 1002);

  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  // With a reference trigger the samples before it are of unknown number, so old ones must be
  // overwritten until it comes.
  EXPECT_EQ(task.getOfDevice(kOverwriteMode), kOverwrite);
  EXPECT_EQ(task.findDMA()->get(kDMAPretriggerSamples), 2);
  EXPECT_EQ(task.findDMA()->get(kDMAReferenceMode), kReferenceTrigger);

  task.setTiming(kReferenceTriggerType, kNone);
  // The trigger is removed before the mode changes, so the size below follows from continuous
  // sampling and the 20000 samples per channel alone.
  task.setTiming(kSampleMode, kContinuous);
  task.setTiming(kSamplesPerChannel, 20000);
  EXPECT_EQ(task.getOfDevice(kInputBufferSize), 20000u);

  // With the clock goes all that was derived from it: the buffer, the DMA channel and the transfer
  // ID in the settings. The read at the end shows that polling then works.
  task.setTiming(kSampleTimingType, kOnDemand);
  EXPECT_EQ(task.getOfDevice(kInputBufferSize), 0u);
  EXPECT_EQ(task.get(kInputTransferMechanism), kPolled);
  EXPECT_FALSE(task.findDMA());
  const auto& settings = *task.findSettings<tKorrimAISubsystemSettings>();
  EXPECT_EQ(settings.bank.transferID, kAllOnes);
  EXPECT_EQ(settings.subsystem.taskSegmentAdaptor.transferCode, 0);
  EXPECT_EQ(task.read(1, 2).size(), 2u) << task.takeError();
}

TEST(InputTransferChoice, KeepsMoreTransfersUnderWayOnABusWhileSamplesWaitForATrigger) {
  tProductVariant chassis(kChassis, kChassis);
  // The record gives the connection alone and leaves its other fields at their defaults. It must
  // outlive the world, as the product keeps a pointer to it.
  const tTransferRecord bus{.connection = tConnection::kBus};
  chassis.product.transfer = &bus;
  const tAddedProduct added{chassis.product, chassis.defaults};
  tTestWorld world(kChassis, {kBank});
  tTwoInputs task;
  // Without a clock the bulk size is refused. The value stays set, and the same 2048 turns up as
  // the DMA request size once the task is clocked.
  task.set(kInputBulkTransferSize, 2048);
  EXPECT_EQ(task.verify(), -200455);
  task.takeError();

  task.setFinite(10, 200);
  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  EXPECT_EQ(task.get(kInputBulkTransferCount), 16u) << task.takeError();
  EXPECT_EQ(task.findDMA()->get(kDMARequestSize), 2048);
  EXPECT_EQ(task.findDMA()->get(kDMANetworkPort), 0);
  EXPECT_EQ(task.findSettings<tKorrimAISubsystemSettings>()->subsystem.transferSize, 16u);
}
}
}
