// Whole tasks on the family's devices: from a channel's name to its volts, and the way back.
#include <gtest/gtest.h>
#include <cmath>
#include <numbers>
#include "analogInputSettings.h"
#include "kvqyel/tTerminal.h"
#include "lackOfMemory.h"
#include "tAcquisition.h"
#include "tTestBank.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"

namespace nHostTest {
namespace {
using namespace nKVPUQDR100;
using nKVOVR100::tKorrimAISubsystemSettings, nKVTOQ100::iTask;

constexpr u32 kP4420 = 0x7941, kP4450 = 0x7943, kP4410 = 0x7945, kP4420Bank = 0x7940, kP4410Bank = 0x7944;
// One step of a 24-bit converter, the span in volts over 2^24 - 1 codes. It serves as the
// tolerance for readings.
constexpr f64 kP4420Step = 0.15625 / 16777215, kP4410Step = 21.002 / 16777215;
constexpr u32 kEngineQuery = 440;
constexpr char kSubsystem[] = "nKVOVR100::tPardoxAISubsystemSupervisor";

// Members are initialized in order, and device is made by hardware, so hardware must come first.
// The EEPROM image has to be in place before open, which brings the device up.
struct tBench {  // "Dev1", brought up
  explicit tBench(u32 product, const tVector<u8>& firstEEPROM = {}) : device(hardware.addDevice(u"Dev1", product)) {
    if (!firstEEPROM.empty()) hardware.getModule(device.banks[0]).eeprom = firstEEPROM;
    tStatus2 status;
    hardware.open(status);
    EXPECT_EQ(status, 0);
  }
  // Both numbers count from zero: input(1, 1) is Dev1Bank2/ai1.
  tSimulatedInput& input(u32 bank, u32 number) { return hardware.getModule(device.banks[bank]).inputs[number]; }

  tSimulatedHardware hardware;
  const tConfiguredDevice device;
};

// Stays inside the kP4420's span of 0.15625 V, about 0.078 V to either side.
void setNarrowRange(tAcquisition& task) {
  task.set(kInputMinimum, -0.075);
  task.set(kInputMaximum, 0.075);
}

// Keeps the order of the requests, so callers can compare a whole sequence. The engine query is
// left out, since it is not part of the subsystem's sequence of states that they check.
std::vector<u32> codesFor(const tRecorder& recorder, std::string_view supervisor) {
  std::vector<u32> codes;
  for (const tRecordedRequest& request : recorder.getRequests())
    if (request.supervisorClassName.view() == supervisor && request.code != kEngineQuery) codes.push_back(request.code);
  return codes;
}

TEST(ChassisAnalogInput, ReadsOnDemandWithoutAnyTiming) {
  tBench bench(kP4420);
  bench.input(0, 0).signal = makeSteady(0.05);
  bench.input(0, 1).signal = makeSteady(-0.02);
  tAcquisition task(u"Dev1Bank1/ai0:1");
  setNarrowRange(task);
  const tRecorder recorder;
  ASSERT_EQ(task.start(), 0) << task.takeError();
  // Without a clock each read asks for a fresh sample, so the task must go on answering after the
  // first.
  for (int i = 0; i < 3; ++i) {
    const auto volts = task.read(1, 2);
    ASSERT_EQ(volts.size(), 2u) << task.takeError();
    EXPECT_NEAR(volts[0], 0.05, kP4420Step);
    EXPECT_NEAR(volts[1], -0.02, kP4420Step);
  }

  // No buffer is set up for on demand: the samples do not pass through DMA, and the subsystem is
  // told so by transfer kind 0.
  EXPECT_FALSE(task.findDMA());
  const auto& subsystem = task.findSettings<tKorrimAISubsystemSettings>()->subsystem;
  EXPECT_EQ(subsystem.header.transferKind, 0);
  EXPECT_EQ(subsystem.timing.isOnDemand, 1u);
  EXPECT_EQ(task.getTiming(kSampleClockSource), u"/Dev1/Software");
  EXPECT_EQ(task.get(kSyncUnlockBehavior), kIgnoreSync);
  EXPECT_EQ(task.getOfDevice(kInputOnboardBufferSize), 1023u);
  EXPECT_EQ(codesFor(recorder, kSubsystem), (std::vector<u32>{1, 4106, 4100}));
  EXPECT_NE(recorder.listRequests().view().find("tBrindleBatchSupervisor 491, tPardoxAISubsystemSupervisor 1"), std::string_view::npos)
      << recorder.listRequests().c_str();
}

TEST(ChassisAnalogInput, CorrectsTheConvertersErrorWithTheConstantsInTheEEPROM) {
  const auto readWithGain = [](u32 gain) {
    tVector<tSimulatedConstants> constants(10, {8388608, 5592405});
    tVector<u8> external = makeCalibrationData(constants, 3);
    // The external table is already built, so the new gain goes into the module's own table alone.
    // A changed reading therefore proves which of the two is used.
    constants[0].gain = gain;
    tVector<u8> own = makeCalibrationData(constants, 3);
    for (auto* table : {&external, &own}) table->resize(table->size() + 6);
    tBench bench(kP4420, makeEEPROMImage(kP4420Bank, external, own));
    // The input reads 1.25 times too high: 0.05 V comes out as 0.0625. The gain 4473924 is 0.8
    // times 5592405 and cancels that. ai1 has no such error and must read the same in both runs.
    bench.input(0, 0) = {.signal = makeSteady(0.05), .slope = 1.25};
    bench.input(0, 1).signal = makeSteady(-0.02);
    tAcquisition task(u"Dev1Bank1/ai0:1");
    setNarrowRange(task);
    return task.read(1, 2);
  };
  for (const auto& [gain, expected] : {std::pair(5592405u, 0.0625), std::pair(4473924u, 0.05)}) {
    const auto volts = readWithGain(gain);
    ASSERT_EQ(volts.size(), 2u);
    EXPECT_NEAR(volts[0], expected, kP4420Step);
    EXPECT_NEAR(volts[1], -0.02, kP4420Step);
  }
}

TEST(ChassisAnalogInput, ReadsAFiniteNumberFromBothBanksInTheOrderOfTheTask) {
  tBench bench(kP4410);
  const auto sine = [](u32 input, f64 seconds) { return (1 + input) * std::sin(2 * std::numbers::pi * (100 + 50 * input) * seconds); };
  // Amplitude and frequency differ for every input, so a reading in the wrong place would be
  // noticed. Inputs 0 to 3 belong to the first bank, 4 to 7 to the second.
  for (u32 input = 0; input < 8; ++input) bench.input(input / 4, input % 4).signal = [=](f64 seconds) { return sine(input, seconds); };
  tAcquisition task(u"Dev1Bank1/ai2:3, Dev1Bank2/ai0:3, Dev1Bank1/ai0:1");
  // The input behind each place of a scan, in the order in which the task names the channels.
  constexpr u32 kInputs[] = {2, 3, 4, 5, 6, 7, 0, 1};
  task.setFinite(30000, 1000);
  ASSERT_EQ(task.start(), 0) << task.takeError();
  objectCast<nKVTOQ100::iTaskDoneAccessor>(task.task->queryInterface(nKVVUX100::classOf<nKVTOQ100::iTaskDoneAccessor>(), task.status))
      ->waitUntilDone(1, task.status);
  const auto volts = task.read(1000, 8);
  ASSERT_EQ(volts.size(), 8000u) << task.takeError();
  // The 30000 Hz asked for become 12.8e6 / 384, about 33333 Hz, and the signal has to be computed
  // at that rate. i / 8 is an integer division on purpose: all eight channels of a scan are
  // sampled at the same moment.
  for (u32 i = 0; i < volts.size(); ++i) ASSERT_NEAR(volts[i], sine(kInputs[i % 8], i / 8 / (12.8e6 / 384)), kP4410Step) << i;

  EXPECT_EQ(task.getTiming(kSampleClockSource), u"/Dev1Bank1/ai/SampleClock");
  const tDMATransferSettings& dma = *task.findDMA();
  // A sample here is a whole scan: eight channels of 4 bytes make 32. The buffer holds the 1000
  // scans of the finite task.
  for (const auto& [parameter, value] :
       {std::pair(kDMASampleSize, 32), {kDMABufferSize, 1000}, {kDMATransferType, 11}, {kDMANetworkPort, 31415}, {kDMAWaitMode, 3}})
    EXPECT_EQ(dma.get(parameter), value) << parameter;
  const auto& settings = *task.findSettings<tKorrimAISubsystemSettings>();
  EXPECT_EQ(settings.bank.converterIDs.size(), 2u);
  EXPECT_EQ(settings.subsystem.endpointBufferSize, 8184u);
  // A finite task must keep every sample, whereas the continuous one in the next test may
  // overwrite.
  EXPECT_EQ(task.getOfDevice(kOverwriteMode), kDoNotOverwrite);
  EXPECT_EQ(task.getTiming(kSyncPulseMinimumDelay), 0.005);
  EXPECT_EQ(task.getTiming(kSyncPulseDelay), 0.005);
  EXPECT_EQ(task.status, 0);
}

TEST(ChassisAnalogInput, ReadsABridgeContinuouslyUntilSamplesOrTheDeviceAreLost) {
  tBench bench(kP4450);
  bench.input(1, 1).signal = makeSteady(0.01);
  tAcquisition task(u"Dev1Bank2/ai1", kStrainGage);
  task.set(kBridgeConfiguration, kFullBridge);
  task.set(kExcitationValue, 5.0);
  task.setClock(10000);
  ASSERT_EQ(task.start(), 0) << task.takeError();
  // 25 reads of 1000 samples go two and a half times through the buffer of 10000 checked below, so
  // the wrap-around is covered as well.
  for (int i = 0; i < 25; ++i) {
    const auto volts = task.read(1000, 1);
    ASSERT_EQ(volts.size(), 1000u) << task.takeError();
    // The span grows with the excitation: 0.076 times 5 V is 0.38 V, divided by the 24-bit codes.
    for (const f64 value : volts) ASSERT_NEAR(value, 0.01, 0.076 * 5 / 16777215);
  }
  EXPECT_EQ(task.getOfDevice(kInputBufferSize), 10000u);
  EXPECT_EQ(task.getOfDevice(kOverwriteMode), kOverwrite);

  // Each fault is undone before the next one is set, and std::exchange clears the status in
  // between, so that every read reports its own cause: chassis offline, then bank gone from its
  // slot, then samples lost.
  getNetworkChassis(bench.device.device).isOnline = false;
  EXPECT_TRUE(task.read(1000, 1).empty());
  EXPECT_EQ(std::exchange(task.status, {}), -201190);
  getNetworkChassis(bench.device.device).isOnline = true;
  const u32 bank = std::exchange(getNetworkChassis(bench.device.device).slots[1], 0);
  EXPECT_TRUE(task.read(1000, 1).empty());
  EXPECT_EQ(std::exchange(task.status, {}), -200324);
  getNetworkChassis(bench.device.device).slots[1] = bank;
  bench.hardware.getChassis(bench.device.device).hasLostSamples = true;
  EXPECT_TRUE(task.read(1000, 1).empty());
  EXPECT_EQ(task.status, -200361);
}

TEST(ChassisAnalogInput, ClocksASlowBankByARateAloneAndRunsAgainAtAnother) {
  tBench bench(kP4420);
  bench.input(0, 0).signal = [](f64 seconds) { return 0.01 * seconds; };
  tAcquisition task(u"Dev1Bank1/ai0");
  setNarrowRange(task);
  ASSERT_EQ(task.verify(), 0) << task.takeError();  // on demand, which must not stay
  task.setTiming(kSampleRate, 5.0);
  task.setTiming(kSampleMode, kFinite);
  task.setTiming(kSamplesPerChannel, 10);
  EXPECT_EQ(task.getTiming(kSampleTimebaseSource), u"/Dev1/80MHzTimebase");
  // 80e6 / 5 gives the divisor.
  EXPECT_EQ(task.getTiming(kSampleTimebaseDivisor), 16000000u);
  EXPECT_EQ(task.findSettings<nKVOVR100::tAIScanningFrontEndSettings>()->scan.isSlow, 1u);
  // The terminal is not known until the task is reserved. The error must be cleared, or it would
  // remain in the status for the calls that follow.
  task.getTiming(kSampleClockTerminal);
  EXPECT_EQ(std::exchange(task.status, {}), -200983);
  task.run(&iTask::reserve);
  EXPECT_EQ(task.getTiming(kSampleClockTerminal), u"/Dev1/ai/SampleClock");

  task.run(&iTask::unreserve);

  // A reference to the task's own list, so the checks at the end see what the later runs did to
  // it.
  const auto& compiled = getTaskObject(*task.task.get()).getTaskSettings();
  const auto isSubsystem = [](const auto& one) { return one->supervisorClassName == kSubsystem; };
  const u32 updates = (*std::ranges::find_if(compiled, isSubsystem))->updateCount;
  // The task is already compiled for 5 Hz, so the first run changes nothing and only 50 Hz causes
  // an update. Hence one update more at the end, in the same settings rather than in a second
  // copy.
  for (const f64 rate : {5.0, 50.0}) {
    task.setTiming(kSampleRate, rate);
    task.start();
    const auto volts = task.read(10, 1);
    ASSERT_EQ(volts.size(), 10u) << task.takeError();
    // The signal rises by 0.01 V a second, so sample n shows at which moment it was taken: at 5 Hz
    // the last one is 0.018 V, at 50 Hz 0.0018 V.
    for (u32 n = 0; n < 10; ++n) EXPECT_NEAR(volts[n], 0.01 * n / rate, kP4420Step);
    EXPECT_EQ(task.stop(), 0);
  }
  EXPECT_EQ(std::ranges::count_if(compiled, isSubsystem), 1);
  EXPECT_EQ((*std::ranges::find_if(compiled, isSubsystem))->updateCount, updates + 1);
}

TEST(ChassisAnalogInput, LeavesNothingBehindWhateverRequestFails) {
  tBench bench(kP4410);
  // Taken before any task exists. Every run has to come back to these counts.
  const u32 runtimes = getRuntimeCount(), ids = getRuntimePrimitiveIDCount();
  for (const bool stopsFirst : {true, false}) {
    u32 failing = 1;
    // Fails the first request, then the second and so on, until a run ends before the chosen
    // request has come. That last run has no failure and has to succeed.
    for (bool hasFailed = true; hasFailed; ++failing) {
      SCOPED_TRACE(failing);
      {
        // The inner block destroys the task, the recorder and the lent objects before anything is
        // counted.
        const tLentObjects lent;  // with sync domains
        tAcquisition task(u"Dev1Bank1/ai0");
        task.setClock(1000);
        ASSERT_EQ(task.verify(), 0) << task.takeError();
        const tRecorder recorder;
        // Set after verify, so the counting begins with the requests of start.
        bench.hardware.failNthRequest(failing, -50400);
        const bool hasStarted = task.start() == 0;
        // A start that fails must take back the routes it has already made.
        EXPECT_EQ(getConnections().empty(), !hasStarted);
        if (stopsFirst) {
          task.stop();
          EXPECT_EQ(listConnections(), "");
        }
        // Destroyed by hand so that errors from the teardown reach the status as well. Without a
        // stop before it, this has to stop the task too.
        task.task.destroy(task.status);
        hasFailed = bench.hardware.hasNthRequestCome();
        const auto isOptional = [](const tRecordedRequest& one) { return one.result < 0 && one.code == kEngineQuery; };  // routes may do without
        // A failed engine query may leave the status at 0, and then nothing is compared. In other
        // cases the status must be the injected error if the request came, else 0.
        if (task.status != 0 || std::ranges::none_of(recorder.getRequests(), isOptional)) {
          EXPECT_EQ(task.status, hasFailed ? -50400 : 0);
        }
        if (hasStarted) {
          // The first three codes belong to the start, as the on-demand test shows; the other four
          // come from stopping and releasing. All are sent even if one of the later requests
          // fails.
          EXPECT_EQ(codesFor(recorder, kSubsystem), (std::vector<u32>{1, 4106, 4100, 2, 3, 4101, 4}));
        }
        bench.hardware.failNthRequest(0, 0);
      }
      EXPECT_EQ(listConnections(), "");
      EXPECT_EQ(getRuntimeCount(), runtimes);
      EXPECT_EQ(getRuntimePrimitiveIDCount(), ids);
    }
    // With N requests the loop ends at N + 2, so this demands at least 29 of them and guards
    // against a sweep that stops too early.
    EXPECT_GT(failing, 30u);
  }

  tAcquisition task(u"Dev1Bank1/ai0");
  task.setClock(1000);
  task.run(&iTask::commit);
  EXPECT_NE(listConnections().find("/Dev1Bank1/ai/SampleClock > /Dev1/ai/SampleClock\n"), std::string::npos) << listConnections();
  // Unreserving alone has to remove the routes, without the task being destroyed.
  EXPECT_EQ(task.run(&iTask::unreserve), 0);
  EXPECT_EQ(listConnections(), "");
}

TEST(ChassisAnalogInput, PutsTheTaskIntoTheSegmentOfItsChannels) {
  // Has to exist before the world, which looks up the chassis by this product.
  const tTwoSegmentChassis twoSegments;
  tTestWorld world(tTwoSegmentChassis::kProduct, {kP4410Bank, kP4410Bank, kP4410Bank, kP4410Bank, kP4410Bank, kP4410Bank});
  world.hardware.getModule(world.modules[5]).inputs[1].signal = makeSteady(6);
  tAcquisition task(u"Dev1Bank5/ai0, Dev1Bank6/ai1");
  task.setClock(1000);
  // The attribute counts segments from 0, while the terminals below call the same one Segment2.
  EXPECT_EQ(task.getTiming(kSegment), 1u);
  const auto volts = task.read(1, 2);
  ASSERT_EQ(volts.size(), 2u) << task.takeError();
  EXPECT_NEAR(volts[1], 6, kP4410Step);
  task.setTiming(kStartTriggerTimestampEnable, 1);
  EXPECT_EQ(task.run(&nKVTOQ100::iTask::commit), 0) << task.takeError();
  for (const char* signal : {"SampleClock", "StartTrigger"})
    EXPECT_NE(listConnections().find(std::string("/Dev1/Segment2/ai/") + signal + " > /Dev1/Timestamp"), std::string::npos) << signal;

  const auto& settings = *task.findSettings<tKorrimAISubsystemSettings>();
  const auto& adaptor = settings.subsystem.taskSegmentAdaptor;
  // The mask counts from the segment's first slot: banks 5 and 6 are its first two, giving 1 + 2 =
  // 3. The other segment takes no part, so its mask is 0.
  EXPECT_EQ(std::tuple(adaptor.slotMask, adaptor.reserved, adaptor.transferCode, adaptor.isInput), std::tuple(3u, 0, 2, 1));
  EXPECT_EQ(settings.bank.taskSegmentAdaptor.index.value, 1);
  EXPECT_EQ(settings.subsystem.otherSegmentAdaptor.slotMask, 0u);
  EXPECT_EQ(settings.subsystem.timing.spansSegments, 0u);
}

TEST(ChassisAnalogInput, PadsNarrowSamplesWhereTheSegmentChanges) {
  const tTwoSegmentChassis twoSegments;
  tTestBank bank(tTestBank::kP4420);
  // The records must be changed before the world opens the modules.
  bank.converter.resolution = 16;
  tTestWorld world(tTwoSegmentChassis::kProduct, {kP4420Bank, kP4420Bank, kP4420Bank, kP4420Bank, kP4420Bank});
  world.hardware.getModule(world.modules[0]).inputs[0].signal = makeSteady(0.01);
  world.hardware.getModule(world.modules[4]).inputs[0].signal = makeSteady(-0.02);
  world.hardware.getModule(world.modules[4]).inputs[1].signal = makeSteady(0.03);
  // Starts in the second segment and goes back to the first, so the values show that the order of
  // the task is kept across the change.
  tAcquisition task(u"Dev1Bank5/ai0:1, Dev1Bank1/ai0");
  setNarrowRange(task);
  task.setClock(10);
  const auto volts = task.read(1, 3);
  ASSERT_EQ(volts.size(), 3u) << task.takeError();
  for (const auto& [place, expected] : {std::pair(0, -0.02), {1, 0.03}, {2, 0.01}}) EXPECT_NEAR(volts[place], expected, 0.15625 / 65535);
  // Three samples of 16 bits are 6 bytes, but a scan takes 8. The read has to skip the padding to
  // get all three values right.
  EXPECT_EQ(task.findDMA()->get(kDMASampleSize), 8);
  EXPECT_EQ(task.get(kSampleWidth), 16u);
  EXPECT_EQ(task.findSettings<tKorrimAISubsystemSettings>()->subsystem.timing.spansSegments, 1u);
}

TEST(ChassisAnalogInput, RefusesToCompileWithoutChannels) {
  tTestWorld world(kP4410, {kP4410Bank});
  // The expert is opened directly, since a task would bring channels with it.
  auto* expert = world.openExpert<nKVVIQ200::iDeviceExpert>("nKVOVX100::tBRXChassisAIDeviceExpert", world.chassis);
  ASSERT_EQ(world.status, 0);
  nKVVIQ200::tItemList<tControlOperation> operations;
  objectCast<nKVVIQ200::iControlProviderExpert>(expert)->addCommitControlOperations(operations, world.status);
  EXPECT_TRUE(operations.items.empty());

  // Two statuses, so that the error for asking too early does not hide the one from compiling.
  tStatus2 early, empty;
  nKVVIQ200::tItemList<const nKVQYEL200::tTerminal*> terminals;
  u32 changed = 0;
  objectCast<nKVQYEL200::iTerminalProviderExpert>(expert)->addTerminals(terminals, changed, early);
  EXPECT_EQ(early, -50150);
  expert->analyzeChannels(empty);
  expert->analyzeTiming(empty);
  expert->compile(empty);
  EXPECT_EQ(empty, -200478);
}

TEST(ChassisAnalogInput, TellsOfLackOfMemoryFromTheFirstChannelToTheFirstRead) {
  // Covers both ways of reading: the kP4410 with a sample clock and the kP4420 on demand.
  for (const u32 product : {kP4410, kP4420}) {
    tBench bench(product);
    bench.input(0, 1).signal = makeSteady(0.05);
    std::optional<tAcquisition> task;
    std::vector<f64> volts;
    // Built outside the sweep, so its own allocation is not among those that fail.
    const tWString channels = u"Dev1Bank1/ai0:1";
    // Sweeps failing allocations through the work, from adding the channels to reading. The task
    // itself is made in prepare and made anew in recover, so a failed run leaves no state to the
    // next. An empty string is the expected result.
    EXPECT_EQ(sweepAllocations({.prepare = [&] { task.emplace(); },
                                .work =
                                    [&](tStatus2& status) {
                                      task->add(channels);
                                      if (product == kP4410) task->setClock(1000);
                                      if (product == kP4420) setNarrowRange(*task);
                                      volts = task->read(1, 2);
                                      status = task->status;
                                    },
                                .observe = [&] { return volts.size() == 2 ? std::to_string(volts[1]) : "none"; },
                                .recover = [&] { task.emplace(); },
                                .cleanUp = [&] { task.reset(); },
                                .stride = getSweepStride(97)}),
              "");
  }
}
}
}
