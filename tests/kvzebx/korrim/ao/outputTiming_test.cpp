/*
 * Checks how clocked analog outputs are set up, started, stopped and changed on simulated
 * hardware. A test sets clock, trigger or transfer attributes on a tOutputTask, verifies or
 * commits it, and then reads the settings that result, the routes and the requests seen by a
 * recorder. traceRun() condenses a whole run into one text, so that a task with a past can be
 * compared with a fresh one. The later tests add a delta-sigma module, whose own divisors shape
 * the rate, and then make requests and allocations fail one after another to see that a task
 * recovers.
 */
#include "kvnuhsapi/hostTest.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "lackOfMemory.h"
#include "synchronizationSettings.h"
#include "tOutputTask.h"
#include "tTwoSegmentChassis.h"
#include "waitForTimestamp.h"

using namespace nHostTest;
using namespace nKVPUQDR100;
using testing::IsSupersetOf;

namespace {
constexpr char kController[] = "nKVOVR100::tOutputTimingControllerSupervisor";

// The time must still lie ahead when the task is committed and started.
tJZTimeAbsolute inAMinute() { return {0, tGUFSysInfo::getTime().seconds + 60}; }

// All that the hardware sees of a run with one write.
std::string traceRun(tOutputTask& output, tSimulatedHardware& hardware, const std::vector<f64>& sample) {
  output.verify();
  tRecorder recorder;
  output.run(&iTask::commit);
  std::vector<std::string> connections = listRoutes();
  std::ranges::sort(connections);
  output.write(sample);
  for (const auto step : {&iTask::start, &iTask::stop, &iTask::unreserve}) output.run(step);
  EXPECT_EQ(output.takeStatus(), "0");
  return testing::PrintToString(connections) + testing::PrintToString(hardware.takeWrittenCodes()) + takeRequests(recorder);
}

struct tClockedOutputs : testing::Test, tOutputWorld {};

TEST_F(tClockedOutputs, StreamABuffer) {
  tOutputTask output(u"Dev1Bank2/ao1, Dev1Bank1/ao0");
  output.setClock(1000);
  output.setTiming(kSampleMode, kFinite);
  tRecorder recorder;
  output.write({5.0, -2.5});
  ASSERT_EQ(output.takeStatus(), "0");
  // Codes go out in the order of the converter addresses, not of the task: first -2.5 * 3276.8 =
  // -8192 for address 0, then 5 * 3276.8 = 16384 for address 33.
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(static_cast<u16>(-8192), 16384));
  // The write may commit the task but not start it. The added comma lets the search also find a
  // start request at the very end of the list.
  EXPECT_THAT(takeRequests(recorder) + ",", Not(HasSubstr(" 2,")));

  EXPECT_THAT(output.settings<tMultiAO_DACSettings>().addresses, ElementsAre(0, 33));
  const auto controller = output.settings<tOutputTimingControllerSettings>();
  // 80 MHz / 1000 Hz gives the divisor of 80000. The 1000 samples fit into one count, so nothing
  // is reloaded.
  EXPECT_EQ(std::tuple(controller.divisor, controller.firstCount, controller.reloadCount, controller.iterations), std::tuple(80000, 1000, 0, 1));
  EXPECT_EQ(controller.isBuffered, 1);
  EXPECT_EQ(output.getOfDevice(kOutputOnboardBufferSize), 128u);
  // Bits 0 and 1 stand for the two slots in use. One adaptor serves both.
  EXPECT_EQ(output.settings<tBRX_DMAAdaptorSettings>().adaptor.slotMask, 3u);
  EXPECT_FALSE(output.findSettings<tBRX_DMAAdaptorSettings>(1));
  const auto dma = output.settings<tDMATransferSettings>();
  // A sample of both channels takes 2 * 2 bytes. The endpoint buffer is 65536 bytes plus the 128
  // onboard samples of 4 bytes: 65536 + 512 = 66048.
  EXPECT_EQ(std::tuple(dma.get(kDMASampleSize), dma.get(kDMAEndpointBufferSize), dma.get(kDMAEndpointBlockSize), dma.get(kDMATransferType)),
            std::tuple(4, 66048, 64, 12));
  EXPECT_EQ(output.settings<tBRXCartridgeFIFOSettings>().bytesPerScan, 2);

  // The controller has to start last, after the transfer that feeds it. Otherwise it could ask for
  // samples before there are any.
  output.run(&iTask::start);
  EXPECT_THAT(takeRequests(recorder),
              testing::EndsWith("tBRXCartridgeFIFO 4100, tBRXCartridgeFIFO 4100, tOutputTimingController 4100, tBRX_DMAAdaptor 4100, "
                                "tTestTransfer 4100, tOutputDMATransfer 2, tTestTransfer 2, tOutputTimingController 2"));

  // Another rate while it runs
  output.setTiming(kSampleRate, 2000);
  // Taking the requests above has emptied the recorder, so this one comes from the new rate alone.
  ASSERT_EQ(recorder.getRequests().size(), 1u);
  EXPECT_EQ(recorder.getRequests()[0].code, 257u);
  // 80 MHz / 2000 Hz is 40000, sent as four bytes with the lowest first.
  EXPECT_THAT(recorder.getRequests()[0].request, ElementsAre(40000 & 0xFF, 40000 >> 8, 0, 0));
  hardware.failRequest(kController, 257, -50405);
  output.setTiming(kSampleRate, 4000);
  EXPECT_THAT(output.takeStatus(), StartsWith("-50405"));
  // When the hardware refuses the new rate, the attributes must go on telling what it really runs
  // at.
  EXPECT_EQ(std::pair(output.getTiming(kSampleRate), output.getTiming(kSampleTimebaseDivisor)), std::pair(2000.0, 40000u));

  // Drops the failed request, so that the list begins with the stop.
  recorder.clear();
  output.run(&iTask::stop);
  // The controller stops first and is released last, the reverse of its place at the start.
  EXPECT_THAT(takeRequests(recorder),
              StartsWith("tOutputTimingController 3, tTestTransfer 3, tOutputDMATransfer 3, tTestTransfer 4101, tBRX_DMAAdaptor 4101, "
                         "tBRXCartridgeFIFO 4101, tBRXCartridgeFIFO 4101, tOutputTimingController 4101"));
}

TEST_F(tClockedOutputs, ChooseTimebaseAndDivisor) {
  tOutputTask output(u"Dev1Bank1/ao0");
  // 80 MHz would need a divisor of 8000000000, which is more than 32 bits hold. With 20 MHz it is
  // 2000000000.
  output.setClock(0.01);
  EXPECT_EQ(output.getTiming(kSampleTimebaseSource), u"20MHzTimebase");
  EXPECT_EQ(output.getTiming(kSampleTimebaseDivisor), 2000000000u);
  output.setClock(200000);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200332 43=4932, 83=200000, 115=100000"));

  // What one timebase has made of the rate doesn't bind the next.
  output.setClock(70);
  output.setTiming(kSampleTimebaseRate, 100e3);
  // 100000 / 70 is 1428.57, rounded to 1429, so the actual rate is slightly below 70 Hz.
  EXPECT_EQ(output.getTiming(kSampleRate), 100e3 / 1429);
  output.setTiming(kSampleTimebaseRate, 30e6);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200308 43=4872, 25=OnboardClock, 43=4867"));
  output.setTiming(kSampleTimebaseRate, 80e6);
  // Computed from the wanted 70 Hz: 80000000 / 70 is 1142857. Starting from the rate that the 100
  // kHz timebase had made of it would give 1143200.
  EXPECT_EQ(output.getTiming(kSampleTimebaseDivisor), 1142857u);

  output.setTiming(kSampleTimebaseDivisor, 100);
  // Positive codes are warnings. 80 MHz / 100 is faster than the 100 kHz promised above, but a
  // divisor that the user has set is accepted with a warning as long as it is at least 5.
  EXPECT_EQ(output.takeVerdict(), "200040");
  EXPECT_EQ(output.getTiming(kSampleRate), 800e3);
  output.setTiming(kSampleTimebaseDivisor, 2);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200332 43=6379, 83=2, 116=5"));

  // On demand the divisor has no timebase, also where a clock had one.
  output.setTiming(kSampleTimingType, kOnDemand);
  output.setTiming(kSampleRate, 20e6);
  EXPECT_EQ(output.takeVerdict(), "200040");
}

TEST_F(tClockedOutputs, KeepToTheirFastestRateWhileTheyRun) {
  tModuleVariant chassis(tTestProducts::kChassis);
  // Lowers the smallest divisor so far that 80 MHz / 4 = 20 MHz would pass the divisor check. What
  // refuses it now is the limit on the rate.
  chassis.record.sampleClockDivisor.minimum = 2;
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(20e6);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200332"));
  output.setClock(1000);
  output.write({1});
  output.run(&iTask::start);
  ASSERT_EQ(output.takeStatus(), "0");
  output.setTiming(kSampleRate, 20e6);
  // The limit is 80 MHz / 5 = 16 MHz. The refused rate may not replace the old one, and the limit
  // itself is still allowed.
  EXPECT_THAT(output.takeStatus(), testing::AllOf(StartsWith("-200490"), HasSubstr("180=16000000")));
  EXPECT_EQ(output.getTiming(kSampleRate), 1000);
  output.setTiming(kSampleRate, 16e6);
  EXPECT_EQ(output.getTiming(kSampleRate), 16e6);
}

TEST_F(tClockedOutputs, CountSamplesInBlocks) {
  // A count holds at most 2^24 samples, so longer runs are made of several counts.
  constexpr u32 kBlock = 1 << 24;
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  // Verifies first, because the settings are worked out then.
  const auto count = [&] {
    EXPECT_EQ(output.takeVerdict(), "0");
    const auto controller = output.settings<tOutputTimingControllerSettings>();
    return std::array{controller.firstCount, controller.reloadCount, controller.iterations};
  };
  EXPECT_THAT(count(), ElementsAre(kBlock - 1, kBlock - 1, 255));
  output.setTiming(kSampleMode, kFinite);
  // The odd part comes first and full blocks follow. One sample more than a block is 1, then 2^24,
  // in 2 iterations. The largest number, 2^32 - 1, is 2^24 - 1 and then 255 full blocks, 256
  // iterations in all. With a single iteration the reload count is 0.
  const std::pair<u64, std::array<u32, 3>> kCases[] = {
      {kBlock, {kBlock, 0, 1}}, {kBlock + 1, {1, kBlock, 2}}, {2 * kBlock, {kBlock, kBlock, 2}}, {kAllOnes, {kBlock - 1, kBlock, 256}}};
  for (const auto& [samples, blocks] : kCases) {
    output.setTiming(kSamplesPerChannel, samples);
    EXPECT_EQ(count(), blocks);
  }
}

TEST_F(tClockedOutputs, RegenerateOnboard) {
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  EXPECT_EQ(output.takeVerdict(), "0");
  output.set(kRegenerateOnboard, 1);
  output.add(u"Dev1Bank1/ao1");  // follows the first
  // Both modules' worth of streaming parts fall away with the samples kept onboard: there is no
  // adaptor and just one transfer. Its endpoint buffer is again 65536 bytes plus the onboard
  // samples, here 4096 * 4 bytes.
  EXPECT_EQ(output.getOfDevice(kOutputOnboardBufferSize), 4096u);
  EXPECT_FALSE(output.findSettings<tBRX_DMAAdaptorSettings>() || output.findSettings<tDMATransferSettings>(1));
  EXPECT_EQ(output.settings<tDMATransferSettings>().get(kDMAEndpointBufferSize), 81920);
  EXPECT_EQ(output.settings<tOutputTimingControllerSettings>().isRegenerated, 1u);
  // Everything that is repeated must fit onboard: 5000 samples for 2 channels are 10000, and there
  // is room for 4096 * 2 = 8192.
  output.setOnDevice(kOutputBufferSize, 5000);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200341 141=8192, 100=10000"));
  output.setOnDevice(kRegenerationMode, kDoNotRegenerate);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200656"));
}

TEST_F(tClockedOutputs, RegenerateOnlySoManyChannels) {
  tModuleVariant onChassis(tTestProducts::kChassis);
  // Two channels are still allowed and the third exceeds the limit. On demand nothing is
  // regenerated, so the same task verifies again.
  onChassis.record.regenerationChannelLimit = 2;
  tOutputTask output(u"Dev1Bank1/ao0:1");
  output.setClock(1000);
  output.set(kRegenerateOnboard, 1);
  EXPECT_EQ(output.takeVerdict(), "0");
  output.add(u"Dev1Bank2/ao0");
  EXPECT_THAT(output.takeVerdict(), StartsWith("-201365"));
  output.setTiming(kSampleTimingType, kOnDemand);
  EXPECT_EQ(output.takeVerdict(), "0");
}

TEST_F(tClockedOutputs, RegenerateOnlyWhereAllModulesCan) {
  tModuleVariant module;
  // Only 0 remains as a choice when a module can't regenerate.
  module.record.supportsOnboardRegeneration = false;
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.set(kRegenerateOnboard, 1);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200077 43=6202, 36=1, 19=0"));
}

TEST_F(tClockedOutputs, OnABusHaveBulkSettingsAndNoAddress) {
  tModuleVariant onChassis(tTestProducts::kChassis);
  // The product only points to its transfer record, so a changed copy takes its place. The copy is
  // declared before the task because it has to outlive it.
  tTransferRecord link = *onChassis.product.transfer;
  link.connection = tConnection::kBus;
  onChassis.product.transfer = &link;
  tOutputTask output(u"Dev1Bank1/ao0");
  const auto getBulkSettings = [&] {
    EXPECT_EQ(output.takeVerdict(), "0");
    const auto dma = output.settings<tDMATransferSettings>();
    return std::array{dma.get(kDMARequestSize), dma.get(kDMATransferCount)};
  };
  output.setClock(1000);
  EXPECT_THAT(getBulkSettings(), ElementsAre(32768, 4));
  output.set(kOutputBulkTransferSize, 2048);
  // The new channel must take over the size of 2048. A differing value within one task is an
  // error, as the transfer count shows below.
  output.add(u"Dev1Bank2/ao0");  // follows the first
  EXPECT_THAT(getBulkSettings(), ElementsAre(2048, 4));
  EXPECT_THAT(traceRun(output, hardware, {5.0, 0.0}), testing::AllOf(HasSubstr("{ 16384, 0 }"), Not(HasSubstr("ConnectionReestablishing"))));

  // The bulk size is still set and makes no sense without a buffer.
  output.setOnDevice(kOutputBufferSize, 0);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200454 43=10895"));
  // The buffer is still missing, but the disagreement between the channels is found first.
  output.set(kOutputBulkTransferCount, 8, {u"Dev1Bank2/ao0"});
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200106 43=12289"));
}

TEST_F(tClockedOutputs, OnAnotherHostRunWithoutADomainAndCannotBeMonitored) {
  tOutputTask output;
  // Replaces the task by one that belongs to another host before any channel is added.
  output.task = tHiddenTask(u"Task", u"bench7", output.status);
  output.add(u"Dev1Bank1/ao0");
  output.setClock(1000);
  EXPECT_THAT(traceRun(output, hardware, {5.0}), HasSubstr("{ 16384"));
  // A run on another host may not create synchronization objects on this one.
  EXPECT_EQ(getSyncServiceObjectCount(), 0u);
  output.getOfDevice(kOutputSyncLost.status);
  EXPECT_THAT(output.takeStatus(), StartsWith("-200452"));
  output.set(kSyncUnlockBehavior, kMonitorSync);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-50256"));
}

TEST_F(tClockedOutputs, TellWhenTheyStarted) {
  tManualClock clock;
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.setTiming(kStartTriggerTimestampEnable, 1);
  output.setTiming(kStartTriggerTimestampTimescale, kDeviceTimescale);
  output.write({1.0});
  // The clock moves both before the start and after it, so neither the time of creation nor the
  // time of the query can pass for the timestamp.
  clock.advance(5000);
  const tJZTimeAbsolute started = tGUFSysInfo::getTime();
  output.run(&iTask::start);
  clock.advance(5000);
  EXPECT_EQ(waitForTimestamp(*output.task.get(), kStartTriggerEvent, output.status).seconds, started.seconds);
  EXPECT_EQ(output.takeStatus(), "0");
}

TEST_F(tClockedOutputs, CountTheEdgeOfAnOutsideTimebase) {
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.setTiming(kSampleTimebaseSource, u"PFI0");
  output.setTiming(kSampleTimebaseRate, 1e6);
  // The closing quote matters: for the rising edge it rules out that the route goes on with
  // "inverted", since the trace prints each route in quotes.
  for (const auto& [edge, route] : {std::pair(kFalling, "\"/Dev1/PFI0 -> /Dev1/ao/SampleClockTimebase inverted\""),
                                    {kRising, "\"/Dev1/PFI0 -> /Dev1/ao/SampleClockTimebase\""}}) {
    output.setTiming(kSampleTimebaseEdge, edge);
    EXPECT_THAT(traceRun(output, hardware, {1.0}), HasSubstr(route));
    // The divisor follows from the rate stated for the outside timebase: 1e6 / 1000.
    EXPECT_EQ(output.settings<tOutputTimingControllerSettings>().divisor, 1000u);
  }
}

TEST_F(tClockedOutputs, StayOnOneChassis) {
  // The second module needs a valid image, or adding its channel would fail before the task could
  // be verified.
  setEEPROM(hardware.addChassis(u"Dev2", tTestProducts::kChassis, {tTestProducts::kModule}).banks[0], makeEEPROMImage(tTestProducts::kModule));
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.add(u"Dev2Bank1/ao0");
  EXPECT_THAT(output.takeVerdict(), StartsWith("-50256"));  // no strategy that the experts offer is registered

  // Of another chassis a task takes only the timebases that are kept in step.
  tOutputTask borrowing(u"Dev1Bank1/ao0");
  borrowing.setClock(1000);
  borrowing.setTiming(kSampleTimebaseSource, u"/Dev2/20MHzTimebase");
  borrowing.setTiming(kSampleTimebaseRate, 20e6);
  EXPECT_THAT(borrowing.takeVerdict(), StartsWith("-200077 166=4872, 83=/Dev2/20MHzTimebase"));
}

TEST_F(tClockedOutputs, RefuseWhatDoesNotGoTogether) {
  // Each change is a lambda without captures, so it converts to a plain function pointer. The
  // error is compared by its beginning only.
  struct tCase {
    bool isClocked;
    void (*change)(tOutputTask&);
    const char* error;
  };
  // Every case gets a fresh task with two channels, so that settings for just one of them can
  // disagree. Values of 2^32 are chosen because they don't fit the 32 bits of the settings. Where
  // a case first sets the buffer size to 0, it does so to get past the checks on the buffer.
  static const tCase kCases[] = {
      {true, [](tOutputTask& t) { t.set(kOutputTransferMechanism, kPolled); }, "-201026"},
      {true, [](tOutputTask& t) { t.set(kOutputTransferCondition, 10239, {u"Dev1Bank1/ao1"}); }, "-200106 43=6204"},
      {true, [](tOutputTask& t) { t.set(kOutputOption, 1); }, "-50256"},
      {true, [](tOutputTask& t) { t.get(kOutputBulkTransferSize); }, "-200452"},
      {true, [](tOutputTask& t) { t.getTiming(kSyncPulseSource); }, "-200452"},
      {true, [](tOutputTask& t) { t.setTiming(kHardwareTimedOnDemand, 1); }, "-200831"},
      {true, [](tOutputTask& t) { t.setTiming(kOutputTransferBlockSize, 3); }, "-200877 166=8981, 36=3, 84=1000"},
      {true, [](tOutputTask& t) { t.setOnDevice(kOutputBufferSize, 0), t.setTiming(kOutputTransferBlockSize, u64{1} << 32); }, "-50175"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleTimebaseSource, u"PFI0"); }, "-200132"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleTimebaseSource, u"/Dev1Bank1/12.8MHzTimebase"); }, "-200132"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleTimebaseSource, u"20MHzTimebase"), t.setTiming(kSampleTimebaseRate, 80e6); }, "-200308 43=4872"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleTimebaseSource, u"10MHzTimebase"), t.setTiming(kSampleTimebaseRate, 5e6); }, "-200308 43=4872"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleTimebaseExports, {u"PFI0"}); }, "-200452 166=6393"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleClockSource, u"PFI0"), t.setTiming(kSampleRate, 11e6); }, "-200332 43=4932"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleClockSource, u"100kHzTimebase"); }, "-201002 81=1000, 5=100kHzTimebase"},
      {true, [](tOutputTask& t) { t.setTiming(kSampleMode, kFinite), t.setTiming(kSamplesPerChannel, 1); },
       "-200077 43=4880, 36=1, 115=4294967295, 116=2"},
      {true, [](tOutputTask& t) { t.setOnDevice(kOutputOnboardBufferSize, 127); }, "-200077"},
      {true, [](tOutputTask& t) { t.setOnDevice(kOutputBufferSize, u64{1} << 32); }, "-50175"},
      {true, [](tOutputTask& t) { t.setOnDevice(kOutputBufferSize, 0), t.setOnDevice(kOutputWaitMode, 12525); }, "-200923"},
      {false, [](tOutputTask& t) { t.setOnDevice(kOutputWaitMode, 12524); }, "-200923"},
      {false, [](tOutputTask& t) { t.setOnDevice(kOutputBufferSize, 10); }, "-200217 43=6253, 25=10, 43=4935"},
      {false, [](tOutputTask& t) { t.setOnDevice(kOutputBufferSize, 0); }, "-200768"},
      {false, [](tOutputTask& t) { t.set(kRegenerateOnboard, 1), t.set(kOutputTransferMechanism, kPolled); }, "-200819"},
      {false, [](tOutputTask& t) { t.set(kSyncUnlockBehavior, kMonitorSync); }, "-201298"},
      {false, [](tOutputTask& t) { t.setTiming(kStartTriggerTimestampEnable, 1); }, "-201298 166=12618"},
      {false, [](tOutputTask& t) { t.setTiming(kSampleMode, kSinglePoint); }, "-200997"},
      {false, [](tOutputTask& t) { t.setTiming(kStartTriggerType, kDigitalEdge); }, "-200262 43=5011"},
      {false, [](tOutputTask& t) { t.setTiming(kPauseTriggerType, kDigitalLevel); }, "-200262 43=4966"}};
  for (const tCase& one : kCases) {
    tOutputTask output(u"Dev1Bank1/ao0:1");
    if (one.isClocked) output.setClock(1000);
    one.change(output);
    EXPECT_THAT(output.takeVerdict(), StartsWith(one.error));
  }

  // The endpoint buffer alone is almost 2^32 bytes, so adding the share for the onboard samples
  // overflows 32 bits. That has to be an error and not a small wrapped size.
  hardware.getChassis(chassis).endpointBufferSizes = {kAllOnes - 1};
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-50175"));
}

TEST_F(tClockedOutputs, ChangeTheirKindLikeNewTasks) {
  tModuleVariant onChassis(tTestProducts::kChassis);
  onChassis.record.prefersNetworkDMA = false;
  // Sets both attributes each time, so that the changing task can't keep the flag of the kind
  // before.
  const auto become = [](tOutputTask& output, i32 type, u32 isClockedOnDemand) {
    output.setTiming(kSampleTimingType, type);
    output.setTiming(kHardwareTimedOnDemand, isClockedOnDemand);
  };
  // Tells only whether there is a transfer, since the ID itself differs from task to task. Without
  // a controller the result is all zeros.
  const auto describeController = [](tOutputTask& output) {
    const auto* found = output.findSettings<tOutputTimingControllerSettings>();
    return found ? std::array<u32, 4>{found->transferID == kAllOnes, static_cast<u32>(found->transferCondition), found->isOnDemand, found->divisor}
                 : std::array<u32, 4>{};
  };
  tOutputTask changing(u"Dev1Bank1/ao0");
  // There are three kinds: clocked, on demand, and on demand with hardware timing. This order
  // passes through all six changes from one kind to another.
  for (const auto& [type, flag] :
       {std::pair(kSampleClock, 0u), {kOnDemand, 0}, {kOnDemand, 1}, {kSampleClock, 0}, {kOnDemand, 1}, {kOnDemand, 0}, {kSampleClock, 0}}) {
    tOutputTask fresh(u"Dev1Bank1/ao0");
    become(changing, type, flag);
    become(fresh, type, flag);
    const std::string expected = traceRun(fresh, hardware, {5.0});
    EXPECT_THAT(expected, HasSubstr("{ 16384"));
    // Makes sure that the traces are worth comparing: the clock route has to appear exactly for
    // the two kinds that use a clock.
    EXPECT_EQ(expected.find("\"/Dev1/ao/SampleClockTimebase -> /Dev1/ao/SampleClock\"") != expected.npos, type == kSampleClock || flag);
    EXPECT_EQ(traceRun(changing, hardware, {5.0}), expected);
    EXPECT_EQ(describeController(changing), describeController(fresh));
  }
}

TEST_F(tClockedOutputs, StartOnAnEdge) {
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.setTiming(kStartTriggerType, kDigitalEdge);
  output.setTiming(kStartTriggerSource, u"PFI0");
  output.setTiming(kStartDelayUnits, kSeconds);
  output.setTiming(kStartDelay, 1e-6);
  output.setTiming(kSampleClockExports, {u"PFI1"});
  EXPECT_EQ(output.run(&iTask::commit), 0);
  // The delay is counted in ticks of the sample clock timebase: 1e-6 s * 80 MHz = 80.
  EXPECT_EQ(output.settings<tOutputTimingControllerSettings>().startDelay, 80u);
  // Without a pause trigger its line is tied to a constant level. The exported clock is a route of
  // its own beside the one to the module.
  EXPECT_THAT(listRoutes(),
              IsSupersetOf({"/Dev1/80MHzTimebase -> /Dev1/ao/SampleClockTimebase", "/Dev1/ao/SampleClockTimebase -> /Dev1/ao/SampleClock",
                            "/Dev1/PFI0 -> /Dev1/ao/StartTrigger", "/Dev1/High -> /Dev1/ao/PauseTrigger inverted",
                            "/Dev1/ao/SampleClock -> /Dev1/PFI1", "/Dev1/ao/SampleClock -> /Dev1/Slot1/ActionBitZero"}));
}

TEST_F(tClockedOutputs, StartAtATimeAndLeaveNothingOfIt) {
  tOutputTask output(u"Dev1Bank1/ao0"), plain(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.setTiming(kStartTriggerType, kTime);
  output.setTiming(kStartTriggerTime, inAMinute());
  output.setTiming(kStartTriggerTimestampEnable, 1);
  // The start trigger comes from a time trigger line and goes on to a timestamp line. Both are
  // taken only for these features.
  EXPECT_THAT(traceRun(output, hardware, {1.0}),
              testing::AllOf(HasSubstr("/Dev1/TimeTrigger0 -> /Dev1/ao/StartTrigger"), HasSubstr("/Dev1/ao/StartTrigger -> /Dev1/Timestamp0")));
  // Once both are switched off, no trace of the lines may remain, neither with a clock nor on
  // demand.
  output.setTiming(kStartTriggerType, kNone);
  output.setTiming(kStartTriggerTimestampEnable, 0);
  for (const i32 type : {kSampleClock, kOnDemand}) {
    output.setTiming(kSampleTimingType, type);
    plain.setTiming(kSampleTimingType, type);
    EXPECT_EQ(traceRun(output, hardware, {1.0}), traceRun(plain, hardware, {1.0}));
  }
}

TEST_F(tClockedOutputs, AreMonitoredWhileTheyRun) {
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(1000);
  output.set(kSyncUnlockBehavior, kMonitorSync);
  // The settings and the ID of the monitor exist only after verifying.
  ASSERT_EQ(output.takeVerdict(), "0");
  auto* provider = objectCast<nKVVIQ200::iControlProviderExpert>(getDeviceExpert(*output.task.get(), chassis));
  nKVVIQ200::tItemList<tControlOperation> start, stop;
  provider->addStartControlOperations(start, status);
  provider->addStopControlOperations(stop, status);
  const u32 monitor = output.settings<tBRXChassisSyncMonitorSettings>().getRuntimePrimitiveID(status);
  // The monitor starts after everything else and stops before everything else. Otherwise it would
  // watch clocks that are not yet or no longer running.
  EXPECT_EQ(start.items.back().runtimePrimitiveID, monitor);
  EXPECT_EQ(stop.items.front().runtimePrimitiveID, monitor);
  EXPECT_EQ(output.run(&iTask::start), 0);
  EXPECT_EQ(output.getOfDevice(kOutputSyncLost.status), 0u);
}

TEST(outputsOnTwoSegments, HaveAnAdaptorInEach) {
  const tTwoSegmentChassis product;
  constexpr u32 kModule = tTestProducts::kModule;
  // Six modules are needed to reach the second segment, in which Bank6 is the second slot.
  tTestWorld world(tTwoSegmentChassis::kProduct, {kModule, kModule, kModule, kModule, kModule, kModule});
  {
    // The inner block ends the first task, so its lines and converters are free for the second.
    tOutputTask output(u"Dev1Bank6/ao0, Dev1Bank1/ao0");
    output.setClock(1000);
    ASSERT_EQ(output.run(&iTask::commit), 0);
    // The sixth module begins at 5 * 32 = 160. Addresses count across both segments.
    EXPECT_THAT(output.settings<tMultiAO_DACSettings>().addresses, ElementsAre(0, 160));
    for (const u32 segment : {0, 1}) {
      const auto adaptor = output.settings<tBRX_DMAAdaptorSettings>(segment);
      // Slots count anew in each segment. Bank1 is slot 1 of the first, mask 1, and Bank6 is slot
      // 2 of the second, mask 2.
      EXPECT_EQ(std::tuple(adaptor.identifier.index.value, adaptor.adaptor.slotMask), std::tuple(segment, segment + 1));
    }
    // Two channels on a single adaptor make 4 bytes. With an adaptor in each of the two segments
    // it is 8.
    EXPECT_EQ(output.settings<tDMATransferSettings>().get(kDMASampleSize), 8);
    EXPECT_THAT(listRoutes(), Contains(testing::EndsWith("-> /Dev1/Segment2/Slot2/Convert")));
  }
  tOutputTask output(u"Dev1Bank6/ao0");
  output.setClock(1000);
  // The filter is set for an internal source, so the route has to go through a filterable line.
  // Both timestamps must also start from the terminals of the second segment.
  output.setTiming(kSampleClockFilter.enable, 1);
  output.setTiming(kSampleClockSource, u"ai/SampleClock");
  output.setTiming(kSampleClockTimestampEnable, 1);
  output.setTiming(kStartTriggerTimestampEnable, 1);
  EXPECT_EQ(output.run(&iTask::commit), 0);
  EXPECT_THAT(listRoutes(),
              IsSupersetOf<testing::Matcher<std::string>>({testing::EndsWith("-> /Dev1/Segment2/ao/SampleClock by Segment2FilterableInternalTrigger"),
                                                           StartsWith("/Dev1/Segment2/ao/SampleClock -> /Dev1/Timestamp"),
                                                           StartsWith("/Dev1/Segment2/ao/StartTrigger -> /Dev1/Timestamp")}));
  output.run(&iTask::unreserve);
  output.setTiming(kSampleClockSource, u"PFI0");
  EXPECT_EQ(output.run(&iTask::commit), 0);
  EXPECT_THAT(listRoutes(), Contains("/Dev1/PFI0 -> /Dev1/Segment2/ao/SampleClock"));
}

struct tMixedWorld : tTestWorld {
  // The delta-sigma module is in the first slot and the plain one in the second. Tests of mixed
  // tasks depend on this order.
  tMixedWorld() : tTestWorld(tTestProducts::kChassis, {tTestProducts::kDeltaSigmaModule, tTestProducts::kModule}) {}
};
struct tDeltaSigmaOutputs : testing::Test, tMixedWorld {
  // The channels are named out of order on purpose, so that the order of the task and that of the
  // addresses can be told apart.
  tOutputTask output{u"Dev1Bank1/ao2, Dev1Bank1/ao0"};
  auto getModuleTiming() const { return output.settings<tBRXCartridgeDSA_AOTimingControllerSettings>(); }
  // Asks the chassis expert, whose answer depends on the modules that have channels in the task.
  std::vector<std::string> listStrategies() {
    nKVVIQ200::tItemList<tNString> names;
    tObject* offered =
        getDeviceExpert(*output.task.get(), chassis)->queryExpertInterface(nKVVUX100::classOf<nKVVIQ200::iSupportedSyncStrategies>(), status);
    objectCast<nKVVIQ200::iSupportedSyncStrategies>(offered)->getSupportedSyncStrategies(names, status);
    std::vector<std::string> texts;
    for (const tNString& name : names.items) texts.push_back(name.c_str());
    return texts;
  }
};

TEST_F(tDeltaSigmaOutputs, RunOnATimebaseOfTheChassis) {
  output.setTiming(kSampleTimingType, kSampleClock);
  // The type alone isn't enough. A rate has to be set.
  EXPECT_THAT(output.takeVerdict(), StartsWith("-201087"));
  output.setClock(9000);
  // The module oversamples by 256, so 12.8 MHz gives 50000 Hz undivided. 50000 / 9000 is 5.6. The
  // divisor 5 is taken because 6 would be slower than asked, and the result is 10000 Hz.
  EXPECT_EQ(output.getTiming(kSampleRate), 10000);
  EXPECT_DOUBLE_EQ(output.get(kOutputWidth), 2.01);
  const auto module = getModuleTiming();
  EXPECT_EQ(std::tuple(module.divisor, module.ticksPerTimebasePeriod, module.delayCount, module.timebaseCode), std::tuple(5, 7, 5, 0));
  EXPECT_THAT(module.channels, ElementsAre(2, 0));
  // One entry for each of the module's four channels. ao0 and ao2, which are in the task, differ
  // from the two that are not.
  EXPECT_THAT(module.idleOutputCodes, ElementsAre(0, 3, 0, 3));
  EXPECT_EQ(module.calibrationWords.size(), 4u);
  // The chassis controller counts the same period directly: 12.8 MHz / 1280 is 10000 Hz, the 256 *
  // 5 of the module.
  EXPECT_EQ(output.settings<tOutputTimingControllerSettings>().divisor, 1280u);
  EXPECT_THAT(output.settings<tMultiAO_DACSettings>().addresses, ElementsAre(0, 2));
  EXPECT_EQ(output.settings<tBRXChassisSyncPulseGeneratorSettings>().delay, 4u);

  output.write({0.0, 1.0});
  // Codes of this module take 32 bits and go out as two halves, the low one first. 1 V for ao0 is
  // 0x000CCD0E. ao2 follows with 0 although it comes first in the task.
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(0xCD0E, 0x000C, 0, 0));
  EXPECT_EQ(output.run(&iTask::start), 0);
  EXPECT_THAT(listRoutes(),
              IsSupersetOf({"/Dev1/12.8MHzTimebase -> /Dev1/ao/SampleClockTimebaseHF",
                            "/Dev1/12.8MHzTimebase -> /Dev1/Slot1/ExportOversampleHF inverted", "/Dev1/Software -> /Dev1/SyncPulse0",
                            "/Dev1/SyncPulse0 -> /Dev1/Slot1/ConvertPulse inverted", "/Dev1Bank1/ao/SampleClock -> /Dev1/ao/SampleClock inverted"}));
  EXPECT_EQ(output.getTiming(kSyncPulseTerminal), u"/Dev1/SyncPulse0");
  output.setTiming(kSampleRate, 20000);  // the module has its divisor already
  EXPECT_THAT(output.takeStatus(), StartsWith("-200557"));
  EXPECT_EQ(output.getTiming(kSampleRate), 10000);
}

TEST_F(tDeltaSigmaOutputs, WaitAsLongAsTheyCanCount) {
  output.setClock(9000);
  output.setTiming(kExtraSyncDelay, 1e-4);
  EXPECT_EQ(output.takeVerdict(), "0");
  // The extra delay is counted at 80 MHz: 1e-4 s adds 8000 ticks to the 5 that are there anyway.
  // 60 s would be 4800000000 ticks, which don't fit 32 bits.
  EXPECT_EQ(getModuleTiming().delayCount, 8005u);
  output.setTiming(kExtraSyncDelay, 60);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200077 36=12157"));
  output.setTiming(kExtraSyncDelay, 0);
  EXPECT_EQ(output.getTiming(kSyncPulseDelay), 0.004);
}

TEST_F(tDeltaSigmaOutputs, FollowTheTimebaseThatTheUserChooses) {
  output.setClock(50001);
  // 12.8 MHz / 256 is 50000 Hz, so 50001 is just too fast.
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200332 166=4932, 36=50001"));
  output.setTiming(kSampleTimebaseRate, 13.1072e6);
  output.setClock(12000);
  // Naming a rate is enough to choose the timebase. 13.1072 MHz / 256 is 51200 Hz, and a divisor
  // of 4 makes it 12800, the next rate that isn't below 12000.
  EXPECT_EQ(output.getTiming(kSampleTimebaseSource), u"/Dev1/13.1072MHzTimebase");
  EXPECT_EQ(output.getTiming(kSampleRate), 12800);
  EXPECT_EQ(output.getTiming(kMaximumSampleRate), 51200);

  output.setTiming(kSampleTimebaseSource, u"12.8MHzTimebase");
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200308 166=4872"));
  output.setTiming(kSampleTimebaseSource, u"/Dev1Bank1/ao/SampleClockTimebase");
  // The module's own timebase is found, but the rate of 13.1072 MHz set earlier doesn't belong to
  // it. With 12.8 MHz it does.
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200308 43=4872"));
  output.setTiming(kSampleTimebaseRate, 12.8e6);
  EXPECT_EQ(output.run(&iTask::commit), 0);
  EXPECT_EQ(getModuleTiming().timebaseCode, 1u);
  // On its own timebase the module needs nothing from the chassis to oversample with.
  EXPECT_THAT(listRoutes(), Not(Contains(HasSubstr("ExportOversample"))));

  output.run(&iTask::unreserve);
  // The divisor includes the oversampling, so it must be a multiple of 256. 255 is not, while 2048
  // is 256 * 8 and gives 6250 Hz.
  output.setTiming(kSampleTimebaseDivisor, 255);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200332 166=6379, 83=255"));
  output.setTiming(kSampleTimebaseDivisor, 2048);
  EXPECT_EQ(output.getTiming(kSampleRate), 6250);
  output.setTiming(kSampleClockSource, u"PFI0");
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200414 166=6226, 83=PFI0"));
}

TEST(deltaSigmaOutputs, AreLimitedToTheFastestRateThatTheirProductAllows) {
  static constexpr u32 kOddDivisors[] = {1, 3, 5};
  tMixedWorld world;
  tModuleVariant module(tTestProducts::kDeltaSigmaModule);  // allows 100 kHz
  // The variant points to this copy, so the loop below can change the divisors between tasks.
  tOutputDeltaSigmaRecord converter = *module.record.deltaSigma;
  converter.oversampling = 32;  // 400 kHz, undivided
  converter.divisorCount = 8;
  module.record.deltaSigma = &converter;
  // With 1, 3 and 5 the fastest allowed rate is 400000 / 5 = 80000, because 400000 / 3 exceeds 100
  // kHz. An empty list allows every divisor up to the count, so 4 gives 100000. With 1 and 3 alone
  // the limit is 400000 / 3.
  const std::pair<std::span<const u32>, const char*> kCases[] = {
      {kOddDivisors, "115=80000"}, {{}, "115=100000"}, {std::span(kOddDivisors).first(2), "115=133333"}};  // none suffices: the largest
  for (const auto& [divisors, limit] : kCases) {
    converter.divisors = divisors;
    tOutputTask output(u"Dev1Bank1/ao0");
    output.setClock(150000);
    EXPECT_THAT(output.takeVerdict(), testing::AllOf(StartsWith("-200332 166=4932"), HasSubstr(limit)));
  }
}

TEST(deltaSigmaOutputs, LendTheirTimebaseToAChassisThatKeepsNoTime) {
  tMixedWorld world;
  tModuleVariant onChassis(tTestProducts::kChassis);
  // Takes away the timebases that the chassis keeps in step. The direction then turns round, and
  // the module's timebase feeds the chassis.
  onChassis.chassis.timeSync = {};
  tOutputTask output(u"Dev1Bank1/ao0");
  output.setClock(9000);
  EXPECT_THAT(traceRun(output, world.hardware, {0}),
              testing::AllOf(HasSubstr("/Dev1Bank1/ao/SampleClockTimebase -> /Dev1/ao/SampleClockTimebase"), Not(HasSubstr("ExportOversample"))));
  EXPECT_EQ(output.getTiming(kSampleRate), 10000);

  output.setTiming(kSampleTimebaseSource, u"PFI0");
  output.setTiming(kSampleTimebaseRate, 5.12e6);
  output.setClock(4000);
  output.setTiming(kSyncRole, kClockMaster);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200077 43=4867"));  // too slow for the lines between devices
}

TEST(outputTasks, KeepNothingOfAModuleThatHasLostItsLastChannel) {
  tMixedWorld world;
  // Each module is once the one that stays, since the delta-sigma module leaves behind different
  // settings than the plain one.
  for (const auto& [kept, lost] : {std::pair(u"Dev1Bank2/ao0", u"Dev1Bank1/ao0"), {u"Dev1Bank1/ao0", u"Dev1Bank2/ao0"}}) {
    tOutputTask output(kept), fresh(kept);
    output.add(lost);
    for (tOutputTask* task : {&output, &fresh}) task->setClock(9000);
    const std::string withBoth = traceRun(output, world.hardware, {1, 1});
    getTaskObject(*output.task.get()).channelDisabler(lost, output.status);
    // The task has already been verified. Without this mark the next run could reuse what was
    // worked out for both modules.
    nKVQYAI100::setAttributeStateNotVerified(output.task.get(), output.status);
    EXPECT_EQ(traceRun(output, world.hardware, {1}), traceRun(fresh, world.hardware, {1}));
    // The trace shows only what reaches the hardware. Counting the settings also finds objects
    // that are left in the task unused.
    EXPECT_EQ(getTaskObject(*output.task.get()).getTaskSettings().size(), getTaskObject(*fresh.task.get()).getTaskSettings().size());
    output.add(lost);
    EXPECT_EQ(traceRun(output, world.hardware, {1, 1}), withBoth);
  }
}

TEST_F(tDeltaSigmaOutputs, TakeTheirSyncPulseFromElsewhere) {
  output.setClock(9000);
  output.setTiming(kSyncPulseExports, {u"PFI1"});
  EXPECT_THAT(traceRun(output, hardware, {0, 0}), HasSubstr("/Dev1/SyncPulse0 -> /Dev1/PFI1"));

  output.setTiming(kSyncPulseSource, u"SyncPulse1");
  EXPECT_THAT(traceRun(output, hardware, {0, 0}), testing::AllOf(HasSubstr("/Dev1/SyncPulse1 -> /Dev1/Slot1/ConvertPulse"), Not(HasSubstr("PFI1"))));
  const auto generator = output.settings<tBRXChassisSyncPulseGeneratorSettings>();
  EXPECT_EQ(std::tuple(generator.isEnabled, generator.isLineDeferred, generator.identifier.index.value), std::tuple(0, 0, 1));

  output.setTiming(kSyncPulseSource, u"");
  output.setTiming(kSyncPulseType, kTime);
  output.setTiming(kSyncPulseTime, inAMinute());
  // The time trigger takes the place of the software route to the sync pulse line. Both at once
  // would drive the same line.
  EXPECT_THAT(traceRun(output, hardware, {0, 0}),
              testing::AllOf(HasSubstr("/Dev1/TimeTrigger0 -> /Dev1/SyncPulse0"), Not(HasSubstr("Software -> /Dev1/Sync"))));
  output.setTiming(kStartTriggerType, kTime);
  // A start at the very time of the sync pulse is refused, so the error is expected and cleared
  // here.
  output.setTiming(kStartTriggerTime, output.getTiming(kSyncPulseTime));
  EXPECT_TRUE(std::exchange(output.status, {}).isFatal());
}

TEST_F(tDeltaSigmaOutputs, SwitchOffWhenSynchronized) {
  output.setClock(9000);
  output.setTiming(kSyncRole, kClockMaster);
  // In a synchronized task the idle behavior has a different default, and the other value is no
  // longer among the choices.
  EXPECT_EQ(output.get(kOutputIdleBehavior), 12526);
  output.set(kOutputIdleBehavior, 12527);
  EXPECT_THAT(output.takeVerdict(), StartsWith("-200077 166=8768"));
}

TEST_F(tDeltaSigmaOutputs, ShareATaskWithOthers) {
  EXPECT_THAT(listStrategies(), Contains("nKVZEP100::tBRX_AO_DSASyncStrategy"));
  output.add(u"Dev1Bank2/ao0");
  // With a plain module in the task the strategy for delta-sigma modules alone must disappear. The
  // exact list matters here, not just its members.
  EXPECT_THAT(listStrategies(), ElementsAre("nKVZEP100::tBRXMixedTimeSyncStrategy", "nKVZEP100::tBRXMixedHybridTimeSyncStrategy",
                                            "nKVZEP100::tBRX_AOMixedSyncStrategy"));

  // Wider codes that come later widen all places.
  tOutputTask growing(u"Dev1Bank2/ao0");
  growing.setClock(9000);
  EXPECT_EQ(growing.takeVerdict(), "0");
  growing.add(u"Dev1Bank1/ao0");
  growing.write({5.0, 1.0});
  // 16384 for 5 V now takes two places like the code of the other module, and the delta-sigma
  // module comes first by its address.
  EXPECT_THAT(hardware.takeWrittenCodes(), ElementsAre(0xCD0E, 0x000C, 16384, 0));
  EXPECT_EQ(growing.getTiming(kSampleRate), 10000);
}

void setUpMixedTask(tOutputTask& output) {
  output.setClock(9000);
  output.setTiming(kStartTriggerTimestampEnable, 1);
}

TEST(outputTasks, RunAfterAnyRequestHasFailed) {
  tMixedWorld world;
  tOutputTask output(u"Dev1Bank2/ao1, Dev1Bank1/ao0");
  setUpMixedTask(output);
  const std::string expected = traceRun(output, world.hardware, {1, 1});
  // Fails the first request, then the second and so on. The loop ends when a run has made fewer
  // than n requests.
  for (u32 n = 1;; ++n) {
    // Forces a new verification, so that each round makes its requests again instead of skipping
    // work done in the round before.
    nKVQYAI100::setAttributeStateNotVerified(output.task.get(), output.status);
    world.hardware.failNthRequest(n, -50405);
    const i32 result = output.run(&iTask::start);
    const bool hasFailed = world.hardware.hasNthRequestCome();
    // Disarms the failure before anything else runs, as the recovery makes requests too.
    world.hardware.failNthRequest(0, 0);
    if (!hasFailed) break;
    output.status.clear();
    if (result == 0) output.run(&iTask::stop);  // nobody needed its answer
    // Stops at the first difference, because the rounds after it would start from a task that is
    // already wrong.
    ASSERT_EQ(traceRun(output, world.hardware, {1, 1}), expected) << n;
  }
}

TEST(outputTasks, GoOnAfterLackOfMemory) {
  tMixedWorld world;
  for (const bool isClocked : {false, true}) {
    std::optional<tOutputTask> output;
    const tWString channels[] = {u"Dev1Bank2/ao1", isClocked ? u"Dev1Bank1/ao0" : u"Dev1Bank2/ao0"};
    // The sample and the names are made outside of work(), so their allocations aren't among those
    // made to fail.
    const std::vector<f64> sample{1.0, 2.0};
    std::size_t channelCount = 0;
    const auto work = [&](tStatus2& status) {
      // Goes on with the first channel that is still missing. When the work is repeated after a
      // failure, channels that were added stay and aren't added twice.
      for (; channelCount < std::size(channels); ++channelCount) {
        output->add(channels[channelCount]);
        if (output->status.isFatal()) break;
      }
      if (isClocked) setUpMixedTask(*output);
      output->run(&iTask::commit);
      output->write(sample);
      // Hands the error to the sweep and leaves the task with a good status for the next attempt.
      status = std::exchange(output->status, {});
    };
    const auto prepare = [&] {
      output.emplace();
      channelCount = 0;
    };
    // Releases what the failed attempt has reserved and drops its codes, which would otherwise
    // show up in the next observation.
    const auto recover = [&] {
      output->run(&iTask::unreserve);
      world.hardware.takeWrittenCodes();
    };
    const auto observe = [&] { return testing::PrintToString(world.hardware.takeWrittenCodes()) + testing::PrintToString(listRoutes()); };
    EXPECT_EQ(sweepAllocations({prepare, work, observe, recover, [&] { output.reset(); }, isClocked ? 61u : 23u}), "");
  }
}
}
