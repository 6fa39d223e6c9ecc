// What a task of lines may ask for, and a device with a port of its own.
#include <gmock/gmock.h>
#include "digitalSettings.h"
#include "expertInterfaces.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvqyel/expressions.h"
#include "kvvux/typedStreams.h"
#include "tLineTask.h"

namespace nHostTest {
namespace {
using namespace nKVOVR100;
using namespace nKVPUQDR100;
using testing::ElementsAre, testing::StartsWith;
// The module types that the worlds below are filled with. In a list of both, the parallel one
// becomes Dev1Bank1 and the serial one Dev1Bank2, and the terminal names in the rows rely on that
// order.
constexpr u32 kParallel = tLineWorld::kParallel, kSerial = tLineWorld::kSerial;

using tStep = std::function<void(tLineTask&)>;
// The key and the value are captured by copy, so a step can sit in a table and be run later on
// whichever task it is given.
template <class K>
tStep channel(tAttributeKey<K> key, tValueOf<K> value) {
  return [=](tLineTask& task) { task.setChannel(key, value); };
}
template <class K>
tStep timing(tAttributeKey<K> key, tValueOf<K> value) {
  return [=](tLineTask& task) { task.setTiming(key, value); };
}
template <class K>
tStep device(tAttributeKey<K> key, tValueOf<K> value) {
  return [=](tLineTask& task) { task.setDevice(key, value); };
}
// The step keeps the pointer and not the text, so the text must outlive the step. The callers here
// pass literals, which last as long as the program.
tStep changesOf(const char16_t* lines) {
  return [=](tLineTask& task) { task.detectChanges({lines}); };
}
// Used both to set a task up and to put it right: settings that need a sample clock are cured by
// kClock, settings that clash with one by kNoClock.
const tStep kClock = [](tLineTask&task) { task.useClock(); }, kNoClock = timing(kSampleTimingType, kOnDemand);
// kSinglePoints and kEndless write the same attribute, so running the second replaces the first.
// That is why kEndless can be the remedy for kSinglePoints.
const tStep kChanges = changesOf(u"Dev1Bank1/port0/line0"), kSinglePoints = timing(kSampleMode, kSinglePoint),
            kEndless = timing(kSampleMode, kContinuous);

// One row of a table: the wrong steps run in their order on a new task, verify must then give a
// report with this beginning, and the single remedy must be enough to make the same task pass. The
// report is compared as a prefix, so the rest of the text may vary without failing the row.
struct tRefusal {
  const char* report;  // how it begins
  std::vector<tStep> wrong;
  tStep remedy;
};
// Runs all rows in one world but gives each a task of its own, so no setting carries over from row
// to row. Each task holds port0 of Dev1Bank1. Dev2 is there for rows that name lines of another
// chassis.
void expectRefusals(i32 channelType, const std::vector<tRefusal>& refusals) {
  tLineWorld world({kParallel, kSerial});
  world.hardware.addChassis(u"Dev2", tTestProducts::kChassis, {kParallel});
  for (const tRefusal& refusal : refusals) {
    // Adds the expected report to each failure message, since the checks below look alike for
    // every row.
    SCOPED_TRACE(refusal.report);
    tLineTask task(channelType, {u"Dev1Bank1/port0"});
    for (const tStep& step : refusal.wrong) step(task);
    // The wrong steps must be accepted when they are set, so that the refusal is known to come
    // from verify. A failure here leaves the function, and the remaining rows are not tried.
    ASSERT_EQ(task.result(), "0");
    EXPECT_THAT(task.verify(), StartsWith(refusal.report));
    // Applied to the task that was just refused and not to a new one, which also shows that a
    // refusal leaves nothing behind that would spoil the next verify.
    refusal.remedy(task);
    EXPECT_EQ(task.verify(), "0");
  }
}

// Negative codes are errors and positive ones warnings, and a warning counts as a refusal here
// too. A rate of 16e6 is an error by default but a warning once the clock comes from PFI0, and 2e6
// is a warning even without that source.
TEST(inputLines, refuseWhatDoesNotFitUntilItIsPutRight) {
  const auto mechanism = [](i32 value) { return channel(kDigitalInputTransferMechanism, value); };
  // Takes 64 bits so that a row can ask for u64{1} << 32, which is 4294967296 and one more than 32
  // bits can hold. The same number is tried as a count of samples.
  const auto buffer = [](u64 size) { return device(kInputBufferSize, size); };
  // retrigger is refused with a clock alone and also by itself. It is cured by adding startEdge in
  // the first case and by setting the attribute back to 0 in the second.
  const tStep startEdge = timing(kStartTriggerType, kDigitalEdge), retrigger = timing(kRetriggerable, 1);
  // Limits are tried close to their edge. Of 1000 samples, 999 before the reference trigger leave
  // 1 and are refused, while 998 leave 2 and pass. A block of 300 does not divide 1000, a block of
  // 250 goes into it four times. Two rows call verify between their steps, so that the later steps
  // change a task that has already been verified under other settings. Keep the order of steps in
  // those rows, since it is part of what they test.
  expectRefusals(
      kDigitalInput,
      {{"-200218 43=4935, 25=10390, 43=8803, 25=10054", {mechanism(kDMA)}, mechanism(kPolled)},
       {"-200997 43=4935, 25=10390, 43=6252, 25=0", {kSinglePoints}, kEndless},
       {"-200848", {timing(kInputTransferBlockSize, 10)}, kClock},
       {"-200923 43=8754, 25=12525, 43=4935, 25=10390, 43=4864", {device(kInputWaitMode, 12525)}, kClock},
       {"-200923 43=8754, 25=12525, 43=4935, 25=10390, 43=4864, 25=10178",
        {kClock, kSinglePoints, [](tLineTask& task) { task.verify(); }, kNoClock, kEndless, device(kInputWaitMode, 12525)},
        kClock},
       {"-200262 43=5011, 83=10150, 43=4935, 83=10390", {startEdge}, kClock},
       {"-200262 43=5145", {timing(kReferenceTriggerType, kDigitalEdge)}, kClock},
       {"-201298 166=12604", {channel(kSyncUnlockBehavior, kMonitorSync)}, kClock},
       {"-201298 166=12618", {timing(kStartTriggerTimestampEnable, 1)}, kClock},
       {"-200216 43=8803, 25=10054, 43=6252, 25=0", {kClock, mechanism(kDMA), buffer(0)}, buffer(10)},
       {"-201025", {kClock, buffer(0)}, buffer(10)},
       {"-201025", {kClock, [](tLineTask& task) { task.verify(); }, mechanism(kPolled)}, mechanism(kDMA)},
       {"-200690 43=4864, 25=12522, 43=6252, 25=10", {kClock, kSinglePoints, buffer(10)}, kEndless},
       {"-200839 43=4935, 25=10388, 43=6288, 25=0", {kClock, channel(kLinesMayBeBuffered, 0)}, kNoClock},
       {"-200877 166=8980, 36=300, 84=1000", {kClock, timing(kInputTransferBlockSize, 300)}, timing(kInputTransferBlockSize, 250)},
       {"-200691 43=8754, 25=12523, 43=4864, 25=10178, 43=6252, 25=1000", {kClock, device(kInputWaitMode, 12523)}, device(kInputWaitMode, 12524)},
       {"-50175", {kClock, buffer(10), timing(kSamplesPerChannel, u64{1} << 32)}, kEndless},
       {"-50175", {kClock, buffer(u64{1} << 32)}, buffer(10)},
       {"-200332 43=4932, 83=", {kClock, timing(kSampleRate, 16e6)}, timing(kSampleRate, 1e6)},
       {"200036", {kClock, timing(kSampleRate, 2e6)}, timing(kSampleRate, 1e6)},
       {"200036 43=4932", {kClock, timing(kSampleClockSource, u"PFI0"), timing(kSampleRate, 16e6)}, timing(kSampleRate, 1e6)},
       {"-201320 43=5011, 25=10230, 43=6415, 25=1", {kClock, retrigger}, startEdge},
       {"-201320 43=5011, 25=10230, 43=6415, 25=1", {retrigger}, timing(kRetriggerable, 0)},
       {"-201320 43=4864", {kClock, retrigger, startEdge, kEndless}, kClock},
       {"-200213 43=5189, 83=999, 43=4880, 83=1000, 85=2",
        {kClock, timing(kReferenceTriggerType, kDigitalEdge), timing(kPretriggerSamples, 999)},
        timing(kPretriggerSamples, 998)},
       {"-200987 43=8783, 36=12511", {kClock, timing(kSignalKind, kChangeDetectionSignal)}, kChanges},
       {"-200751 1=", {timing(kSampleTimingType, kChangeDetection)}, kChanges},
       {"-200751", {changesOf(u"Nowhere/port0")}, kChanges},
       {"-200648 1=", {changesOf(u"Dev2Bank1/port0/line0")}, kChanges},
       {"-201020", {changesOf(u"Dev1Bank2/port0/line0")}, kChanges},
       {"-200216 43=6252, 25=10, 43=8803, 25=10264", {kChanges, mechanism(kPolled), buffer(10)}, buffer(0)},
       {"-200216 43=6252, 25=0, 43=8803, 25=10054", {kChanges, mechanism(kDMA), buffer(0)}, mechanism(kPolled)},
       {"-201025", {kChanges, kSinglePoints}, kEndless},
       {"-201025", {kChanges, kSinglePoints, mechanism(kPolled)}, kEndless},
       {"-200077 43=8803, 36=10204", {kChanges, mechanism(10204)}, mechanism(kPolled)},
       {"-201122 43=4935, 25=12504, 43=6226, 25=PFI0", {kChanges, timing(kSampleClockSource, u"PFI0")}, kClock},
       {"-201399", {kClock, [](tLineTask& task) { task.add(u"Dev1Bank2/port0"); }}, kNoClock}});
}

// The counterpart for outputs. The helpers have the same names as in the test for inputs but write
// the output attributes, so rows can't be moved between the tables without checking their numbers.
TEST(outputLines, refuseWhatDoesNotFitUntilItIsPutRight) {
  const auto mechanism = [](i32 value) { return channel(kDigitalOutputTransferMechanism, value); };
  const auto buffer = [](u64 size) { return device(kOutputBufferSize, size); };
  // Needs a clock, and is refused together with kDoNotRegenerate. It also bounds the buffer: 3000
  // is refused with 2047 in the report, and exactly 2047 passes.
  const tStep onboard = channel(kDigitalRegenerateOnboard, 1);
  // Mechanism and buffer must agree: DMA with a buffer of 0 is cured by a buffer of 10, and
  // polling with a buffer of 10 is cured by DMA. Where kClock is the remedy after kSinglePoints or
  // after a sample count of 1, it works by setting the clocked timing anew over what the earlier
  // step wrote.
  expectRefusals(kDigitalOutput, {{"-200218 43=4935, 25=10390, 43=8806, 25=10054", {mechanism(kDMA)}, kClock},
                                  {"-200452 166=8805, 83=1, 171=0", {onboard}, kClock},
                                  {"-200216 43=8806, 25=10054, 43=6253, 25=0", {kClock, mechanism(kDMA), buffer(0)}, buffer(10)},
                                  {"-200216 43=8806, 25=10264, 43=6253, 25=10", {kClock, mechanism(kPolled), buffer(10)}, mechanism(kDMA)},
                                  {"-201025", {kClock, buffer(0)}, buffer(10)},
                                  {"-200218 43=4935, 25=10388", {kClock, kSinglePoints, mechanism(kDMA)}, kClock},
                                  {"-200690 43=4864, 25=12522, 43=6253, 25=10", {kClock, kSinglePoints, buffer(10)}, kClock},
                                  {"-200656", {kClock, onboard, device(kRegenerationMode, kDoNotRegenerate)}, device(kRegenerationMode, kRegenerate)},
                                  {"-200341 141=2047, 100=3000", {kClock, onboard, buffer(3000)}, buffer(2047)},
                                  {"-200077 43=4880, 36=1, 115=18446744065119617024, 116=2", {kClock, timing(kSamplesPerChannel, 1)}, kClock},
                                  {"-200262 43=4966", {timing(kPauseTriggerType, kDigitalLevel)}, kClock},
                                  {"200036", {kClock, timing(kSampleRate, 2e6)}, timing(kSampleRate, 1e6)}});
}

TEST(channelsOfLines, mustAgreeOnTheirTransfer) {
  tLineWorld world({kParallel, kSerial});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0/line0"});
  ASSERT_EQ(task.verify(), "0");
  // Nothing was set, so this is the default of a task without a clock.
  EXPECT_EQ(task.getChannel(kDigitalInputTransferMechanism), kPolled);
  task.add(u"Dev1Bank1/port0/line1");
  EXPECT_EQ(task.verify(), "0");  // nobody has set anything

  // Passing this list limits a setting to the second line and leaves the first as it was, which is
  // how the two channels come to differ.
  const tVector<tCIWString> second{u"Dev1Bank1/port0/line1"};
  // This is the value that the first line has by default, yet the report names two attributes:
  // setting one channel explicitly and leaving the other alone is already a disagreement.
  task.setChannel(kDigitalInputTransferMechanism, kPolled, second);
  task.setChannel(kDigitalInputTransferCondition, 10237, second);
  EXPECT_THAT(task.verify(), testing::AllOf(StartsWith("-200106 43=8803, 43=8804, 1="), testing::EndsWith("0=Dev1Bank1/port0/line1")));
  // The ids are wrapped in a new key type so that attributes of different kinds fit one loop. Both
  // are refused at the moment they are set, so result is asked and verify is not needed.
  for (const u32 hidden : {kDigitalOutputTransferMechanism.id, kDigitalInputBulkTransferSize.id}) {
    task.setChannel(tAttributeKey<u32>{hidden}, 0);
    EXPECT_THAT(task.result(), StartsWith("-200452"));
  }

  // The reverse of the row above that watches Dev1Bank2 from Dev1Bank1: now the serial module's
  // task watches a line of the parallel one, and the code is the same.
  tLineTask serial(kDigitalInput, {u"Dev1Bank2/port0"});
  serial.detectChanges({u"Dev1Bank1/port0/line0"});
  EXPECT_THAT(serial.verify(), StartsWith("-201020 1="));
}

TEST(inputLines, haveDefaultsForBufferAndWaiting) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  // A small task gets a buffer larger than it asks for, 10000 for 200 samples, while 50000 samples
  // raise the default to 50000.
  for (const auto& [samples, expected] : {std::pair<u64, u64>{200, 10000}, {50000, 50000}}) {
    task.useClock(samples, kContinuous);
    EXPECT_EQ(task.getDevice(kInputBufferSize), expected);
  }
  EXPECT_EQ(task.getDevice(kInputWaitMode), kWaitWithTime);
  // Seconds become whole milliseconds with the fraction cut off: 0.0015 s is 1.5 ms and gives 1.
  // The largest case, 4294967000, lies just below 2^32, so it would come out negative if it passed
  // through a signed 32-bit value.
  for (const auto& [seconds, expected] : {std::pair<f64, i64>{0.0015, 1}, {0.0, 0}, {4294967.0, 4294967000}}) {
    task.setDevice(kInputWaitTime, seconds);
    ASSERT_EQ(task.verify(), "0");
    EXPECT_EQ(task.settings<tDMATransferSettings>().get(kDMAWaitTime), expected);
  }
  // The settings use a numbering of their own for the modes, so the attribute's value must be
  // translated and not copied.
  for (const auto& [mode, expected] : {std::pair(kWaitByYielding, 2), {kWaitWithTime, 3}, {kWaitByPolling, 4}}) {
    task.setDevice(kInputWaitMode, mode);
    ASSERT_EQ(task.verify(), "0");
    EXPECT_EQ(task.settings<tDMATransferSettings>().get(kDMAWaitMode), expected);
  }
}

TEST(deviceWithAPort, writesAndReadsOnDemandAndByItsClock) {
  tLineWorld world({}, tLineProducts::kDeviceWithPort);
  tLineTask output(kDigitalOutput, {u"Dev1/port0/line8:23"}), input(kDigitalInput, {u"Dev1/port0"});
  output.write({0xBEEF});
  EXPECT_THAT(input.read(), ElementsAre(0xBEEF00));
  output.useClock(2);
  output.write({0x1234, 0xFFFF});
  // Each sample is shifted by eight bits and sent as two words, the low one first: 0x1234 becomes
  // 0x123400 and then 0x3400, 0x12.
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0x3400, 0x12, 0xFF00, 0xFF}));
  EXPECT_EQ(output.result(), "0");
  input.useClock();
  // With a clock the simulated input delivers a running count and no longer the state of the
  // lines.
  EXPECT_THAT(input.read(3), ElementsAre(0, 1, 2));
  EXPECT_EQ(input.result(), "0");
}

TEST(deviceWithAPort, onABusStartsItsStreamFirst) {
  tLineWorld world({}, tLineProducts::kBusDeviceWithPort);
  tLineTask task(kDigitalInput, {u"Dev1/port0"});
  task.useClock();
  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  ASSERT_EQ(task.commit(), "0");
  // The task never chose a mechanism; on the bus device a clocked input gets this one by default.
  EXPECT_EQ(task.getChannel(kDigitalInputTransferMechanism), kNetworkDMA);
  EXPECT_EQ(task.getChannel(kDigitalInputBulkTransferCount), 16u);
  EXPECT_EQ(task.settings<tDMATransferSettings>().get(kDMATransferType), 7);
  // Made after commit, so that the requests of commit stay out of the list and those of start
  // remain.
  tRecorder recorder;
  ASSERT_EQ(task.start(), "0");
  // The whole text is compared, so an additional request fails the test as surely as a changed
  // order.
  EXPECT_EQ(takeLineRequests(recorder), "P 4100, S 2, P 2, T 4100, T 2");

  tLineTask changes(kDigitalInput, {u"Dev1/port0/line0"});
  changes.detectChanges({u"Dev1/port0/line0"});
  // Change detection without a buffer needs no transfer in the background, so neither kind of
  // stream settings may be present after verify.
  changes.setDevice(kInputBufferSize, 0);
  EXPECT_EQ(changes.verify(), "0");
  EXPECT_TRUE(changes.findAll<nKVJWR100::tImmedDigStreamSettings>().empty() && changes.findAll<tDMATransferSettings>().empty());
}

TEST(deviceWithAPort, onABusSendsItsOutputInBulk) {
  tLineWorld world({}, tLineProducts::kBusDeviceWithPort);
  tLineTask task(kDigitalOutput, {u"Dev1/port0"});
  task.useClock(2);
  task.setChannel(kDigitalOutputBulkTransferSize, 2048);
  task.setChannel(kDigitalOutputBulkTransferCount, 3);
  task.write({0x12345678});
  ASSERT_EQ(task.result(), "0");
  // One 32-bit sample leaves as two 16-bit words, the low one first.
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0x5678, 0x1234}));
  // The size and count set on the channel must arrive here unchanged. The transfer type is 8 for
  // this output, where the input above has 7.
  const auto& stream = task.settings<tDMATransferSettings>();
  EXPECT_THAT((std::vector{stream.get(kDMATransferType), stream.get(kDMARequestSize), stream.get(kDMATransferCount)}), ElementsAre(8, 2048, 3));
}

TEST(deviceWithAPort, offersNoInputBelowAClockedOutput) {
  tLineWorld world({}, tLineProducts::kDeviceWithPort);
  tLineTask task(kDigitalOutput, {u"Dev1/port0"});
  // Climbs from the port's channel to the expert that provides output, then looks below that one
  // for a provider of input. The channel is fetched anew on each call, after a verify, so that the
  // answer fits the current timing.
  const auto isOffered = [&] {
    EXPECT_EQ(task.verify(), "0");
    auto* channel = objectCast<iChannelExpert>(
        queryChainToParent<nKVQYEL200::iOutputProviderExpert>(getTaskObject(*task.task).getChannelExpert(u"Dev1/port0", task.status), task.status));
    return queryChainToChild<nKVQYEL200::iInputProviderExpert>(channel, task.status) != nullptr;
  };
  EXPECT_TRUE(isOffered());
  task.useClock(2);
  EXPECT_FALSE(isOffered());
}

TEST(deviceWithAPort, savesTheLinesThatDriveNothing) {
  tLineWorld world({}, tLineProducts::kDeviceWithPort);
  tLineTask task(kDigitalOutput, {u"Dev1/port0"});
  task.setChannel(kLineTristate, 1);
  nKVVUX100::tTypedStream saved;
  getTaskObject(*task.task).getChannelExpert(u"Dev1/port0", task.status)->exportChannelAttributes(saved, task.status);
  // Looks for the attribute's id among the saved values; the value stored with it is not checked.
  EXPECT_THAT(saved.getValues(), testing::Contains(nKVVUX100::tTypedValue(u32{kLineTristate})));
  EXPECT_EQ(task.result(), "0");
}

TEST(deviceWithAPort, refusesWhatItsRecordsDoNotAllow) {
  const tProductVariant& model = tLineProducts::get(tLineProducts::kDeviceWithPort);
  tProductVariant variant(model.product, model.defaults, 0x7F2F);
  // The model's records are reached through pointers and shared with other tests, so the ones to
  // be altered are copied first and the copies linked to each other.
  tPortRecord port[] = {model.product.digital->ports[0]};
  tDigitalRecord digital = *model.product.digital;
  tTransferRecord transfer = *model.product.transfer;
  digital.ports = port;
  variant.product.digital = &digital;
  variant.product.transfer = &transfer;
  // Declared before the world and after the records, so it is destroyed after the world and before
  // the records it points to. The changes further down take effect through those pointers, without
  // adding the product again.
  const tAddedProduct added{variant.product, variant.defaults};
  tLineWorld world({}, 0x7F2F);
  // Each call builds a new task, so the records are consulted afresh and no earlier refusal is
  // left in its status.
  const auto verify = [](const std::vector<tStep>& steps) {
    tLineTask task(kDigitalInput, {u"Dev1/port0/line1"});
    for (const tStep& step : steps) step(task);
    return task.verify();
  };

  transfer.connection = tConnection::kNetworkModule;
  EXPECT_EQ(verify({kClock}), "-50150");
  // The connection set above stays in place, yet the report changes, so a port without a clock is
  // noticed before the connection is.
  port[0].isClocked = false;
  EXPECT_THAT(verify({kClock}), testing::AllOf(StartsWith("-201062 1="), testing::EndsWith("108=port0/line1")));
  EXPECT_THAT(verify({changesOf(u"Dev1/port0"), kSinglePoints}), StartsWith("-200452 166=4864, 83=12522, 1="));
  // This alone refuses a task with no settings at all.
  port[0].isAccessible = false;
  EXPECT_EQ(verify({}), "-201130 108=Dev1/port0/line1, 43=10602");
}
}
}
