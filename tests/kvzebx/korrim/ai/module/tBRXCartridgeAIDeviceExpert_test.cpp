/*
 * Runs tasks on the inputs of a simulated bank and checks what reaches the hardware, what the
 * settings hold and which errors come out. A tBankTask fixes the kind of bank and its channels,
 * attributes are set on it, and then either a whole task action or a single step such as compile
 * does the work. Results are read from the recorded requests, from settings looked up by type and
 * from the task's status, which takeError turns into text and clears. Several tests change one
 * task repeatedly, so the order of their calls is part of what they check.
 */
#include "kvvux/typedStreams.h"
#include "lackOfMemory.h"
#include "tBankTask.h"

using namespace nHostTest;

namespace {
constexpr char kFrontEnd[] = "nKVOVR100::tBRXCartridgeAIScanningFrontEndSupervisor";

// Probes a fixed set of ids and keeps those for which the device returns a pointer. The result
// follows the order of the ids below, so expected lists must be ascending too.
std::vector<u32> listOffered(tBankTask& task) {
  std::vector<u32> offered;
  for (const u32 id : {10727, 10762, 10903, 10905, 12425, 12545, 12569})
    if (task.getDevice().queryDeviceAttributePtr(id, task.status)) offered.push_back(id);
  return offered;
}
}

TEST(moduleInputDevice, configuresTheBankInOneBatch) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0:2");
  tRecorder recorder;
  task.setClock(5);
  task.run(&iTask::start);
  task.run(&iTask::stop);
  task.run(&iTask::unreserve);
  ASSERT_EQ(task.takeError(), "0");
  const std::string requests(recorder.listRequests());
  // The matched text is contiguous, so another request between 490 and 491 would fail the test.
  // The second batch below sends request 4 to three of these supervisors in the reverse order,
  // without the FIFO.
  EXPECT_THAT(requests, HasSubstr("tBrindleBatchSupervisor 490, tBRXCartridgeMiscSupervisor 1, tBRXCartridgeSPISupervisor 1, "
                                  "tBRXCartridgeProcessorSupervisor 1, tBRXCartridgeFIFOSupervisor 1, tBrindleBatchSupervisor 491"));
  // Only the order of these two matters here; other requests may stand between them.
  EXPECT_THAT(requests, testing::ContainsRegex("FIFOSupervisor 4100.*FIFOSupervisor 4101"));
  EXPECT_THAT(requests, HasSubstr("tBrindleBatchSupervisor 490, tBRXCartridgeProcessorSupervisor 4, tBRXCartridgeSPISupervisor 4, "
                                  "tBRXCartridgeMiscSupervisor 4, tBrindleBatchSupervisor 491"));

  const auto& misc = *task.findSettings<tBRXCartridgeMiscSettings>();
  const auto& processor = *task.findSettings<tBRXCartridgeProcessorSettings>();
  const auto& fifo = *task.findSettings<tBRXCartridgeFIFOSettings>();
  EXPECT_EQ(std::tuple(misc.kindCount, misc.hasNoConverterProgram, misc.resolution, misc.mode), std::tuple(18u, 1, 24u, 2));
  // Three channels of 32 bits make the 12 bytes of a scan.
  EXPECT_EQ(std::tuple(fifo.transferKind, fifo.bytesPerScan, fifo.sampleWidth), std::tuple(1, 12, 32));
  EXPECT_FALSE(processor.program.empty());
  EXPECT_EQ(processor.isWatchdogManaged, 1u);
  const auto* subsystem = task.findSettings<tAISubsystemSettings>();
  // Must stop the test on null, because the next line dereferences the pointer.
  ASSERT_TRUE(subsystem);
  EXPECT_TRUE(subsystem->identifier.device.value == subsystem->inputSubsystem.device.value);

  // The settings find each other.
  const u32 processorID = processor.getRuntimePrimitiveID(task.status), miscID = misc.getRuntimePrimitiveID(task.status);
  // The ids are compared with those that the primitives report at run time, so a setting that
  // refers to another instance would be noticed.
  EXPECT_EQ(task.findSettings<tOrvelChannelLEDSettings>()->processorID, processorID);
  EXPECT_EQ(task.findSettings<tAIScanningFrontEndSettings>()->module.processorID, processorID);
  EXPECT_EQ(task.findSettings<tInputTimingControllerSettings>()->module.miscID, miscID);
  EXPECT_EQ(task.findSettings<tAI_ADCSettings>()->miscID, miscID);
  EXPECT_FALSE(task.findSettings<tBRXCartridgeHSISettings>());
  EXPECT_FALSE(task.findSettings<tAIPoweredSensorSettings>());
}

TEST(moduleInputDevice, aHighSpeedBusTakesThePlaceOfTheSerialOne) {
  tBankTask task(tTestBank::kHighSpeedBus, u"Dev1Bank1/ai0");
  tRecorder recorder;
  task.setClock(1000);
  ASSERT_EQ(task.run(&iTask::commit), 0);
  // The high-speed bus sits between Misc and Processor, which is where the serial one stands in
  // the batch of the test above.
  EXPECT_THAT(std::string(recorder.listRequests()), HasSubstr("MiscSupervisor 1, tTestHighSpeedBusSupervisor 1, tBRXCartridgeProcessorSupervisor 1"));
  // The lookup gives null for settings that the task doesn't have, so this proves that the two
  // buses don't exist side by side.
  EXPECT_FALSE(task.findSettings<tBRXCartridgeSPISettings>());
  EXPECT_EQ(task.findSettings<tBRXCartridgeHSISettings>()->hasNoOversampling, 0u);
  EXPECT_EQ(task.findSettings<tBRXCartridgeFIFOSettings>()->transferKind, 0);
  EXPECT_EQ(task.findSettings<tAIScanningFrontEndSettings>()->hasNoOversampling, 0u);
  EXPECT_EQ(task.getScan().timingDivider, 2u);
}

TEST(moduleInputDevice, dividesTheScanOfAHighSpeedBus) {
  tBankTask task(tTestBank::kHighSpeedBus, u"Dev1Bank1/ai0:1");
  // 4 lanes of 160 MHz; a scan of two channels takes 23 clocks and the divider.
  EXPECT_DOUBLE_EQ(task.getDevice().computeModuleScanTiming(1, 2, 2, task.status), 16e6);
  task.set(kPerChannelScanTime, 7.9e6);
  // 640e6 / 7.9e6 is 81.01, which is cut to 81. One channel then takes 640e6 / 81, about 7.901e6
  // and so not below the wanted value, and the result for two channels is twice that.
  EXPECT_DOUBLE_EQ(task.getDevice().computeModuleScanTiming(1, 2, 2, task.status), 1280e6 / 81);
  task.set(kPerChannelScanTime, 26e6);
  // A refused value gives 0 and an error that carries the limits: 13061224 is 640e6 / 49, and 9763
  // is 640e6 / 65555.
  EXPECT_EQ(task.getDevice().computeModuleScanTiming(1, 2, 4, task.status), 0);
  EXPECT_EQ(task.takeError(), "-200077 43=property 12567, 36=26000000, 115=13061224, 116=9763");

  task.getDevice().disableChannel(u"Dev1Bank1/ai0", task.status);
  task.getDevice().disableChannel(u"Dev1Bank1/ai1", task.status);
  // Without channels the result is 0 as well, but no error is set, even though the value refused
  // above is still in place. Callers can't take 0 alone as a sign of failure.
  EXPECT_EQ(task.getDevice().computeModuleScanTiming(1, 0, 4, task.status), 0);
  EXPECT_EQ(task.takeError(), "0");
}

TEST(moduleInputDevice, poweredSensorsHaveSettingsOfTheirOwn) {
  tBankTask task(tTestBank::kPoweredSensors, u"Dev1Bank1/ai0");
  task.setClock(1000);
  ASSERT_EQ(task.verify(), 0);
  const auto& frontEnd = *task.findSettings<tAIScanningFrontEndSettings>();
  EXPECT_EQ(frontEnd.hasPoweredSensors, 1u);
  // The flag alone isn't enough: the front end must also carry the id of the sensor settings that
  // belong to the same task.
  EXPECT_EQ(frontEnd.poweredSensorID, task.findSettings<tAIPoweredSensorSettings>()->getRuntimePrimitiveID(task.status));
}

TEST(moduleInputDevice, offersTheStatusListsOfItsModel) {
  // Vectors are compared element by element, so an extra id fails as well as a lacking one. 10762
  // and 10905 are probed but expected of none of these models.
  const std::pair<tTestBank::tKind, std::vector<u32>> kCases[] = {{tTestBank::kP4410, {12425}},
                                                                  {tTestBank::kP4420, {10903, 12425}},
                                                                  {tTestBank::kP4450, {10727, 12425, 12545}},
                                                                  {tTestBank::kReferenceClock, {12425, 12569}}};
  for (const auto& [kind, ids] : kCases) {
    // The channel type has to suit the model: the P4450 gets bridge channels, the others voltage.
    tBankTask task(kind, u"Dev1Bank1/ai0", kind == tTestBank::kP4450 ? kBridge : kVoltage);
    EXPECT_EQ(listOffered(task), ids);
  }
}

TEST(moduleInputDevice, namesTheChannelsThatTheBankFlags) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai5, Dev1Bank1/ai1, Dev1Bank1/ai3");
  task.run(&iTask::reserve);
  task.world.hardware.setReply(kFrontEnd, 431, tVector<u8>{1, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0});
  u32 isAnyFlagged = 0;
  tVector<tCIWString> names;
  // Reading the flag comes first, since the list of names depends on it.
  nKVQYAI100::get2A96(task.task.get(), isAnyFlagged, task.status);
  nKVQYAI100::get2A97(task.task.get(), names, task.status);
  EXPECT_EQ(isAnyFlagged, 1u);
  // ai3 isn't flagged and is left out. ai1 comes before ai5 although the task was given ai5 first.
  EXPECT_THAT(names, ElementsAre(u"Dev1Bank1/ai1", u"Dev1Bank1/ai5"));
  // One read uses the list up. Asking again without reading the flag anew gives -201194.
  nKVQYAI100::get2A97(task.task.get(), names, task.status);
  EXPECT_THAT(task.takeError(), StartsWith("-201194"));

  // A request that fails leaves the list alone.
  tAttribute<tVector<tCIWString>>& list = *needAttribute(task.getDevice(), kInputStatus10902.channels, task.status);
  task.world.hardware.setReply(kFrontEnd, 431, 0);
  task.world.hardware.failRequest(kFrontEnd, 431, -50400);
  // The failed read still returns the two old names along with its error. The next read gets
  // through, and the reply of zero empties the list.
  EXPECT_EQ(list.getValue(task.status).size(), 2u);
  EXPECT_THAT(task.takeError(), StartsWith("-50400"));
  EXPECT_TRUE(list.getValue(task.status).empty());
}

TEST(moduleInputDevice, refusesAnInputThatIsTakenAndLeavesNothingBehind) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0");
  // Both places pair an input of the module with one of the chassis. The first asks for AI0, which
  // the task's own channel holds already; the second names no input on the module at all.
  const tVector<nKVVIQ200::tPhysicalChannelConfiguration> places[] = {{{task.world.modules[0], {u"AI0"}}, {task.world.chassis, {u"_ai1"}}},
                                                                      {{task.world.modules[0], {}}, {task.world.chassis, {u"_ai1"}}}};
  EXPECT_FALSE(task.getDevice().createChannel(u"twin", nKVVIQ200::tPhysicalChannelConfigurationItr(places[0]), task.status));
  EXPECT_THAT(task.takeError(), StartsWith(R"(-200072 0="Dev1Bank1/ai0", 31="twin", 108="AI0", 1=)"));
  EXPECT_FALSE(task.getDevice().createChannel(u"nameless", nKVVIQ200::tPhysicalChannelConfigurationItr(places[1]), task.status));
  EXPECT_THAT(task.takeError(), StartsWith("-50150"));

  // The count and the scan still show only the first channel, so a refused channel must be undone
  // completely, including whatever was entered before the error was found.
  EXPECT_EQ(task.getOfBank(kModuleChannelCount), 1u);
  ASSERT_EQ(task.verify(), 0);
  EXPECT_EQ(task.findSettings<tKorrimAISubsystemSettings>()->subsystem.scan.channels.size(), 1u);
}

TEST(moduleInputDevice, theHiddenGroundComesFirstAndGoesWithItsLastUser) {
  tBankTask task(tTestBank::kMultiplexed, u"Dev1Bank1/ai2, Dev1Bank1/ai0");
  task.set(kAutoZeroMode, kEverySample);
  ASSERT_EQ(task.verify(), 0);
  // 257 is the hidden ground. It precedes the user's channels, which keep the order of the task, 2
  // before 0.
  EXPECT_THAT(task.listInputs(), ElementsAre(257, 2, 0));
  task.set(kAutoZeroMode, kNone, {u"Dev1Bank1/ai2"});
  // ai0 still needs the ground, so the bank counts two channels and the hidden one. It may go only
  // when the last user gives it up, as the next step does.
  EXPECT_EQ(task.getOfBank(kModuleChannelCount), 3u);
  task.set(kAutoZeroMode, kNone);
  ASSERT_EQ(task.verify(), 0);
  EXPECT_THAT(task.listInputs(), ElementsAre(2, 0));

  // The task ends with it.
  task.set(kAutoZeroMode, kEverySample);
  // The ground is in use again when the task is destroyed, so the teardown has to cope with an
  // input that the user never added.
  EXPECT_EQ(task.verify(), 0);
}

TEST(moduleInputDevice, aFilteredScanNeedsTheRateOfItsFilter) {
  tBankTask task(tTestBank::kReferenceClock, u"Dev1Bank1/ai0");
  task.bank.frontEnd.hasCommonFilter = true;
  task.setClock(1000);
  task.set(kFilterEnable, 1);
  ASSERT_EQ(task.verify(), 0);
  EXPECT_EQ(task.getScan().converterDelay, 1000000u);
  // A rate of zero for the filter is refused at verify with -50150, although the same task passed
  // before.
  task.bank.frontEnd.scanFilterRate = 0;
  task.setClock(2000);
  EXPECT_EQ(task.verify(), -50150);
}

TEST(moduleInputDevice, aBankWithoutChannelsStaysOutOfTheTask) {
  tBankTask task(tTestBank::kP4410, u"Dev1Bank1/ai0");
  task.getDevice().disableChannel(u"Dev1Bank1/ai0", task.status);
  task.analyzeBank();
  // Calls the steps directly on the device instead of verifying the whole task.
  task.getDevice().compile(task.status);
  // All ones is the id of settings that were never made.
  EXPECT_EQ(readValue(task.getDevice(), kFrontEndSettingsID, task.status), kAllOnes);
  EXPECT_EQ(task.getOfBank(kModuleChannelCount), 0u);
  // The sync pulse source is still offered for the bank, while the sample rate below is gone.
  EXPECT_TRUE(task.getClocks().queryTimingAttributePtr(kSyncPulseSource, u"dev1bank1", task.status));
  EXPECT_FALSE(task.getClocks().queryTimingAttributePtr(kSampleRate, task.status));
  EXPECT_TRUE(getTaskObject(*task.task.get()).getTaskSettings().empty());
  EXPECT_EQ(task.takeError(), "0");
}

TEST(moduleInputDevice, timingThatTheUserSetOnABankCannotBeSaved) {
  tBankTask task(tTestBank::kP4420, u"Dev1Bank1/ai0");
  task.verify();
  nKVVUX100::tTypedStream writer;
  task.getClocks().exportTimingAttributes(writer, task.status);
  // Values that verify worked out by itself don't stand in the way of an export. Only the one set
  // explicitly on the bank below does, and the error names its property.
  EXPECT_EQ(task.takeError(), "0");
  task.setOnBank(kAutomaticConvertTiming, 0);
  task.getClocks().exportTimingAttributes(writer, task.status);
  EXPECT_THAT(task.takeError(), testing::MatchesRegex("-201099 1=.*166=property 10626"));
}

TEST(moduleInputDevice, aFailedVerifyLeavesNoTrace) {
  // Verifies the task and gathers eight values that the analysis derives, so that two states can
  // be compared in one go.
  const auto describe = [](tBankTask& task) {
    EXPECT_EQ(task.verify(), 0);
    const tTimingControllerRecord& record = task.getRecord();
    return std::tuple(task.getTiming(kSampleRate), task.getTiming(kMaximumSampleRate), task.getScan().adcTimingCode, record.convertDivisor,
                      record.oversampling, record.timerDivisor, record.startDelay, record.samplePeriod);
  };
  for (const tTestBank::tKind kind : {tTestBank::kP4410, tTestBank::kP4420, tTestBank::kMultiplexed}) {
    tBankTask task(kind, u"Dev1Bank1/ai0:1");
    task.setClock(700);
    const auto ofNewTask = describe(task);
    task.setClock(30000);
    // The result isn't checked; this run serves to leave values of another rate behind before the
    // failing one.
    task.verify();
    task.setClock(1e6);
    EXPECT_LT(task.verify(), 0);
    // Drops the error so that the next verify starts from a clean status.
    task.takeError();
    task.setClock(700);
    // Anything kept from 30000 Hz or from the failed 1 MHz would make this differ from the values
    // of the new task.
    EXPECT_EQ(describe(task), ofNewTask) << kind;
  }
}

TEST(moduleInputDevice, aDamagedSelfCalibrationIsOnlyAWarning) {
  tBankWorld one(tTestBank::kP4420);
  tVector<u8> image = one.world.hardware.getModule(one.world.modules[0]).eeprom;
  constexpr u32 kSelfCalibrationData = 185;
  // Flips a single bit of the stored data. The image goes back before the task is made, so that
  // adding the channel meets the damage.
  image[kSelfCalibrationData] ^= 1;
  one.world.setEEPROM(one.world.modules[0], image);
  tInputTask task(u"Dev1Bank1/ai0");
  // The code is positive, a warning, so the start below still returns 0.
  EXPECT_THAT(task.takeError(), StartsWith("200047"));
  one.world.hardware.open(one.world.status);
  EXPECT_EQ(task.run(&iTask::start), 0);
}

TEST(moduleInputDevice, survivesLackOfMemory) {
  const tWString channels = u"Dev1Bank1/ai0:1";
  for (const tTestBank::tKind kind : {tTestBank::kP4410, tTestBank::kP4420, tTestBank::kMultiplexed, tTestBank::kReferenceClock}) {
    tBankWorld one(kind);
    one.world.hardware.open(one.world.status);
    // Declared after the world, so it is also destroyed before it if the loop body is left early.
    std::optional<tInputTask> task;
    bool hasChannels = false;
    const auto prepare = [&] { task.emplace(), hasChannels = false; };
    const auto work = [&](tStatus2& status) {  // the next try is on the same task
      if (!hasChannels) task->add(channels);
      // Set only when adding worked. A try that failed while adding adds the channels again, and
      // one that failed later must not add them twice.
      hasChannels = !task->status.isFatal();
      task->setClock(1000);
      task->verify();
      // Hands the outcome to the sweep and leaves the task a fresh status, because an old error
      // would otherwise carry over into the next try.
      status.merge(std::exchange(task->status, tStatus2()));
    };
    const auto observe = [&] {
      const auto& timing = task->findSettings<tInputTimingControllerSettings>()->timing;
      return testing::PrintToString(std::tuple(timing.convertDivisor, timing.startDelay, getTaskObject(*task->task.get()).getTaskSettings().size(),
                                               task->findSettings<tAIScanningFrontEndSettings>()->scan.channels.size()));
    };
    EXPECT_EQ(sweepAllocations({.prepare = prepare, .work = work, .observe = observe, .cleanUp = [&] { task.reset(); }, .stride = 131}), "") << kind;
  }
}
