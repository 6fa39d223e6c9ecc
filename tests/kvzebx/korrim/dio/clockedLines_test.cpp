// Lines of modules under a sample clock or change detection, from the task down to the kernel side.
#include <gmock/gmock.h>
#include "digitalSettings.h"
#include "kvnuhsapi/hostTest.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "lackOfMemory.h"
#include "moduleSettings.h"
#include "outputSettings.h"
#include "synchronizationSettings.h"
#include "attributeAccess.h"
#include "tLineTask.h"
#include "testKinds.h"
#include "waitForTimestamp.h"

namespace nHostTest {
namespace {
using namespace nKVOVR100;
using namespace nKVPUQDR100;
using testing::AllOf, testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsSupersetOf, testing::StartsWith;
constexpr u32 kParallel = tLineWorld::kParallel, kSerial = tLineWorld::kSerial;
constexpr std::initializer_list<u32> kSixParallel = {kParallel, kParallel, kParallel, kParallel, kParallel, kParallel};

void countBytes(tLineWorld& world) {  // byte k of sample i is i + 16 k
  // The cast wraps at 256: sample 300 has 44 in byte 0 and 60 in byte 1.
  world.hardware.getChassis(world.chassis).makeSample = [](u64 index, u8* sample, u32 size) {
    for (u32 k = 0; k < size; ++k) sample[k] = static_cast<u8>(index + 16 * k);
  };
}
// Lets a test match settings with the operations and settings that carry the same ID. The status
// is dropped, so callers compare nothing but the ID.
u32 idOf(const nKVWAJ100::iPrimitiveSettings& settings) {
  i32 status = 0;
  return settings.getRuntimePrimitiveID(status);
}

TEST(clockedInput, takesAByteOfEachSampleFromEachModule) {
  tLineWorld world({kParallel, kParallel, kParallel});
  countBytes(world);
  tRecorder recorder;
  // Slot 2 holds a module that the task does not use, so the checks can tell slots from positions:
  // the slot mask is 0x5, bits 0 and 2, while slot 3 delivers byte 1 of the sample.
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0", u"Dev1Bank3/port0"});
  task.useClock();
  ASSERT_EQ(task.commit(), "0");
  // 80000 ticks for each sample at 1000 samples a second come from a timebase of 80 MHz.
  EXPECT_EQ(task.settings<tQRT5InputTimingControllerSettings>().divisor, 80000u);
  EXPECT_EQ(task.getTiming(kMaximumSampleRate), 10e6);
  EXPECT_EQ(task.getDevice(kInputBufferSize), 1000u);
  const auto& stream = task.settings<tDMATransferSettings>();
  EXPECT_THAT((std::vector{stream.get(kDMASampleSize), stream.get(kDMATransferType), stream.get(kDMAWaitTime)}), ElementsAre(4, 11, 1));
  ASSERT_EQ(task.findAll<tBRX_DMAAdaptorSettings>().size(), 1u);
  const tDMAAdaptorRecord& adaptor = task.settings<tBRX_DMAAdaptorSettings>().adaptor;
  EXPECT_TRUE(adaptor.slotMask == 0x5 && adaptor.reserved == 0 && adaptor.isInput == 1);
  EXPECT_EQ(task.settings<tBRXChassisImmedDigSettings>().accessKind, 6u);
  EXPECT_THAT(listLineRoutes(), IsSupersetOf({"di/SampleClock>Slot1/DIConvert", "di/SampleClock>Slot1/ActionBitZero",
                                              "di/SampleClock>Slot3/DIConvert", "di/SampleClock>Slot3/ActionBitZero"}));

  recorder.clear();
  ASSERT_EQ(task.start(), "0");
  EXPECT_EQ(takeLineRequests(recorder), "fifo 4100, fifo 4100, T 4100, A 4100, P 4100, S 2, P 2, T 2");
  // One more than the 1000 samples of the task is asked for, and what there is comes back, two
  // values a sample. Value 2i is i and value 2i + 1 is i + 16, both modulo 256.
  const std::vector<u32> values = task.read(1001);
  ASSERT_EQ(values.size(), 2000u);
  for (u32 i = 0; i < 1000; ++i) ASSERT_TRUE(values[2 * i] == i % 256 && values[2 * i + 1] == (i + 16) % 256) << i;
  EXPECT_EQ(task.stop(), "0");
  // The stop undoes the start from back to front, with 3 for each 2 and 4101 for each 4100. There
  // are two fifo requests because two modules are in use.
  EXPECT_EQ(takeLineRequests(recorder), "T 3, P 3, S 3, P 4101, A 4101, T 4101, fifo 4101, fifo 4101");
}

TEST(clockedInput, hasTriggersTimestampsAndAWatchOnItsDomain) {
  tManualClock clock;
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  task.useClock();
  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  task.setTiming(kPretriggerSamples, 100);
  task.setTiming(kStartTriggerTimestampEnable, 1);
  task.setTiming(kStartTriggerTimestampTimescale, kDeviceTimescale);
  ASSERT_EQ(task.verify(), "0");
  // Counted after the first verify and again after a new rate and a commit: going through the
  // settings twice must not leave a second domain behind.
  const u32 serviceObjects = getSyncServiceObjectCount();
  task.setTiming(kSampleRate, 500.0);
  ASSERT_EQ(task.commit(), "0");
  EXPECT_TRUE(serviceObjects == 2 && getSyncServiceObjectCount() == 2);  // one domain with its correlator
  // The 1000 samples of the task less the 100 before the reference trigger.
  EXPECT_EQ(task.settings<tQRT5InputTimingControllerSettings>().posttriggerSamples, 900u);
  EXPECT_EQ(task.getDevice(kOverwriteMode), kOverwrite);

  auto* operations = objectCast<nKVVIQ200::iControlProviderExpert>(
      getDeviceExpert(*task.task, world.chassis)->queryExpertInterface(nKVVUX100::classOf<nKVVIQ200::iControlProviderExpert>(), task.status));
  nKVVIQ200::tItemList<tControlOperation> up, down;
  operations->addStartControlOperations(up, task.status);
  operations->addStopControlOperations(down, task.status);
  const u32 monitor = idOf(task.settings<tBRXChassisSyncMonitorSettings>());
  // The monitor has to be the last to start and the first to stop, so that it watches only while
  // the other operations of this expert are in force.
  EXPECT_TRUE(up.items.back().runtimePrimitiveID == monitor && down.items.front().runtimePrimitiveID == monitor);

  clock.advance(5000);
  // The clock is advanced before and after the start, so a time taken at the commit or at the read
  // would differ from this one.
  const tJZTimeAbsolute started = tGUFSysInfo::getTime();
  ASSERT_EQ(task.start(), "0");
  clock.advance(5000);
  EXPECT_EQ(task.getTiming(kStartTriggerTimestamp).seconds, started.seconds);
  EXPECT_EQ(waitForTimestamp(*task.task, kStartTriggerEvent, task.status).seconds, started.seconds);

  tRecorder recorder;
  // A new rate on a running task is a single request with the new divisor, low byte first: 80 MHz
  // / 2000 = 40000 = 0x9C40.
  task.setTiming(kSampleRate, 2000.0);
  ASSERT_EQ(recorder.getRequests().size(), 1u);
  EXPECT_EQ(recorder.getRequests()[0].request, (tVector<u8>{0x40, 0x9C, 0, 0}));

  EXPECT_EQ(task.getDevice(kInputSyncLost.status), 0u);
  setSyncDomainsCoherent(false);
  EXPECT_EQ(task.getDevice(kInputSyncLost.status), 1u);
  // The loss is remembered: the status stays 1 although the domains are coherent again.
  setSyncDomainsCoherent(true);
  EXPECT_EQ(task.getDevice(kInputSyncLost.status), 1u);
  EXPECT_EQ(task.result(), "0");
}

TEST(clockedOutput, ofAParallelModuleGoesThroughTheChassisPort) {
  tLineWorld world({kParallel, kParallel});
  tRecorder recorder;
  tLineTask task(kDigitalOutput, {u"Dev1Bank2/port0"});
  task.useClock(2);
  task.write({0xA5, 0x3C});
  ASSERT_EQ(task.result(), "0");
  EXPECT_THAT(takeLineRequests(recorder), HasSubstr("priming 460, port 1, P 1, S 1, T 1"));
  // Each sample is 32 bits wide, low word first. The module in slot 2 has byte 1, so 0xA5 becomes
  // 0xA500, followed by an empty high word.
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0xA500, 0, 0x3C00, 0}));

  ASSERT_EQ(task.findAll<tBRXChassisImmedDigSettings>().size(), 1u);
  const auto& port = task.settings<tBRXChassisImmedDigSettings>();
  EXPECT_TRUE(port.identifier.index.value == 1 && port.lineMask == 0xFF00 && port.accessKind == 7);
  for (u32 line = 0; line < 8; ++line) EXPECT_THAT(listLineRoutes(), Contains("QRT5DigitalFifoLane1>_slot2/port0/line" + std::to_string(line)));
  const auto& priming = task.settings<tTessikChassisDOPrimingSettings>();
  // Only lane 1 is in use, so laneMask has just bit 1 and lineMasks a single entry, in the
  // module's own lines and not shifted to 0xFF00. The stream ID is all ones here; with serial
  // modules it is the ID of the adaptor.
  EXPECT_TRUE(priming.laneMask == 0x2 && priming.lineMasks == tVector<u32>{0xFF} && priming.streamID == kAllOnes);
  const auto& timing = task.settings<tOutputTimingControllerSettings>();
  // A count that fits into one block needs no reload: 2 samples, once.
  EXPECT_THAT((std::vector{timing.firstCount, timing.reloadCount, timing.iterations}), ElementsAre(2, 0, 1));
  EXPECT_EQ(task.settings<tDMATransferSettings>().get(kDMAEndpointBufferSize), 73724);
  EXPECT_EQ(task.settings<tDMATransferSettings>().configuration.getValues().size(), 4u);

  world.lines(1) = 0x5A00;
  EXPECT_THAT(task.read(), ElementsAre(0x5A));
  EXPECT_EQ(task.result(), "0");
}

struct tWideChassis : tProductVariant {  // eight slots in one segment
  static constexpr u32 kProduct = 0x7F2F;
  // The base fills chassis, then slots copies its records, and only then does the body change
  // them. The product is added at the very end, when everything is in place, which is why added is
  // an optional and not built with the other members.
  tWideChassis() : tProductVariant(tTwoSegmentChassis::get().product, tTwoSegmentChassis::get().defaults, kProduct) {
    chassis.segmentCount = 1;
    chassis.slotsPerSegment = 8;
    chassis.firstSegmentSlots = 0xFF;
    for (tSlotRecord& slot : slots) slot.portNumber -= 2;  // one segment has two ports fewer in front of them
    // From here on the chassis refers to the copy in this object, so the object has to outlive the
    // tasks made with it.
    chassis.slots = slots;
    addLinesToChassis(*this);
    added.emplace(product, defaults);
  }
  std::vector<tSlotRecord> slots{chassis.slots.begin(), chassis.slots.end()};
  std::optional<tAddedProduct> added;
};

TEST(clockedOutput, ofMoreThanFourSlotsTakesTheSecondPortOfTheChassis) {
  const tWideChassis wide;
  tLineWorld world(kSixParallel, wide.kProduct);

  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0", u"Dev1Bank6/port0"});
  task.useClock(2);
  task.write({0x11, 0x66});
  ASSERT_EQ(task.result(), "0");
  // Slot 6 has byte 1 of the second port and slot 1 has byte 0 of the first. The word of the
  // second port comes first in the stream, so 0x6600 stands before 0x11.
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0x6600, 0, 0x11, 0}));
  EXPECT_EQ(task.getDevice(kOutputOnboardBufferSize), 1023u);

  task.task->unreserve(task.status);
  task.setTiming(kSampleTimingType, kOnDemand);
  task.write({0x12, 0x67});
  EXPECT_EQ(task.result(), "0");
  // On demand, each module is written at a port of its own, one above its slot number: slot 1 is
  // port 2 and slot 6 is port 7.
  EXPECT_THAT((std::vector{world.lines(2), world.lines(7)}), ElementsAre(0x12, 0x67));
}

TEST(clockedOutput, repeatsOnlyWhatTheChassisHasRoomFor) {
  const tWideChassis wide;
  tLineWorld world(kSixParallel, wide.kProduct);
  tLineTask task(kDigitalOutput, {u"Dev1Bank6/port0"});
  task.useClock();
  task.setChannel(kDigitalRegenerateOnboard, 1);
  // Regenerating on board means that the whole buffer has to fit into the chassis. There is room
  // for 1023 samples, so 2000 are refused and exactly 1023 still pass.
  task.setDevice(kOutputBufferSize, 2000);
  EXPECT_EQ(task.verify(), "-200341 141=1023, 100=2000");
  task.setDevice(kOutputBufferSize, 1023);
  EXPECT_EQ(task.verify(), "0");
}

TEST(clockedOutput, takesMoreChannelsAfterItsLinesWereMoved) {
  tLineWorld world({kParallel, kParallel});
  tLineTask task(kDigitalOutput, {u"Dev1Bank2/port0/line0:1", u"Dev1Bank2/port0/line1:2"});  // they share a line
  task.useClock(2);
  ASSERT_EQ(task.verify(), "0");
  // The verify has already moved the lines of slot 2 to the port of the chassis; a channel in
  // another slot now has to join them there.
  task.add(u"Dev1Bank1/port0/line7");
  task.write({0b11, 0b11, 1, 0b01, 0b00, 0});
  EXPECT_EQ(task.result(), "0");
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0x0780, 0, 0x0100, 0}));
  // There is one mask for each lane, not for each channel: the two channels of slot 2 fold into
  // 0x07.
  EXPECT_EQ(task.settings<tTessikChassisDOPrimingSettings>().lineMasks, (tVector<u32>{0x80, 0x07}));
}

TEST(clockedOutput, cutsLongCountsIntoBlocks) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalOutput, {u"Dev1Bank1/port0"});
  // A fixed size keeps the buffer independent of the huge sample counts below.
  task.setDevice(kOutputBufferSize, 100);
  const auto countsOf = [&](u64 samples, i32 mode = kFinite) {
    task.useClock(samples, mode);
    EXPECT_EQ(task.verify(), "0");
    const auto& timing = task.settings<tOutputTimingControllerSettings>();
    return std::vector{timing.firstCount, timing.reloadCount, timing.iterations};
  };
  // A continuous task has no total to cut up; all three fields get 0xFFFFFFFE.
  EXPECT_THAT(countsOf(10, kContinuous), ElementsAre(0xFFFFFFFE, 0xFFFFFFFE, 0xFFFFFFFE));
  EXPECT_THAT(countsOf(0xFFFFFFFF), ElementsAre(kAllOnes, 0, 1));
  // The first block takes what is left over, the others are full, and iterations counts them all.
  // 8589934590 is 2 * 0xFFFFFFFF, so both blocks are full; 4294967296 is 0xFFFFFFFF + 1, so a
  // block of 1 sample comes before a full one.
  EXPECT_THAT(countsOf(8589934590), ElementsAre(kAllOnes, kAllOnes, 2));
  EXPECT_THAT(countsOf(4294967296), ElementsAre(1, kAllOnes, 2));
  // The stream gets the whole count undivided; only the timing works in blocks.
  EXPECT_EQ(task.settings<tDMATransferSettings>().get(kDMASamplesPerChannel), 4294967296);

  // With an endpoint buffer size this close to the limit of 32 bits, verify has to fail even for
  // 10 samples.
  world.hardware.getChassis(world.chassis).endpointBufferSizes = {0xFFFFFF00};
  task.useClock(10);
  EXPECT_EQ(task.verify(), "-50175");
}

TEST(clockedOutput, ofSerialModulesGoesThroughAnAdaptor) {
  tLineWorld world({kSerial, kParallel, kSerial});
  tLineTask task(kDigitalOutput, {u"Dev1Bank3/port0", u"Dev1Bank1/port0"});
  task.useClock(2);
  task.write({0xAABBCCDD, 0x11223344});
  ASSERT_EQ(task.result(), "0");
  // The task names slot 3 before slot 1, but the stream follows the slots: 0x11223344 of slot 1
  // comes first, and in each value the low word comes before the high one.
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0x3344, 0x1122, 0xCCDD, 0xAABB}));
  EXPECT_EQ(task.getDevice(kLargestLineCount), 32u);
  EXPECT_EQ(task.getDevice(kOutputOnboardBufferSize), 64u);
  // The parameter is the place among the modules in use, not the slot: slot index 0 gives 0 and
  // slot index 2 gives 1.
  for (const u32 slot : {0, 2}) EXPECT_EQ(readValue(*getDeviceExpert(*task.task, world.modules[slot]), kSerialLineParameter, task.status), slot / 2);
  const auto& stream = task.settings<tDMATransferSettings>();
  // The sample has 8 bytes, 4 for each of the two modules.
  EXPECT_TRUE(stream.get(kDMASampleSize) == 8 && stream.get(kDMAEndpointBufferSize) == 65792);
  EXPECT_THAT(listLineRoutes(),
              IsSupersetOf({"do/SampleClock>Slot3/ConvertPulse", "Slot3/ConvertPulse>/Dev1Bank3/dio/SampleClock", "Slot3/PicoBlaze>Slot3/Timer",
                            "do/SampleClock>Slot3/ActionBitZero", "do/SampleClock>Slot3/ActionBitOne", "do/SampleClock>Slot1/ActionBitOne"}));
  for (const auto* fifo : task.findAll<tBRXCartridgeFIFOSettings>())
    EXPECT_TRUE(fifo->isOutput && fifo->sampleWidth == 32 && fifo->bytesPerScan == 4);
  const auto& priming = task.settings<tTessikChassisDOPrimingSettings>();
  // Priming names the adaptor as its stream, so the two IDs have to agree.
  EXPECT_TRUE(priming.mode == 7 && priming.streamID == idOf(task.settings<tBRX_DMAAdaptorSettings>()));

  tRecorder recorder;
  ASSERT_EQ(task.start(), "0");
  // Priming is the last step before T 2. For a parallel module the request was 460 and came before
  // the port was started.
  EXPECT_EQ(takeLineRequests(recorder), "fifo 4100, fifo 4100, T 4100, A 4100, P 4100, S 2, P 2, priming 462, T 2");
}

TEST(changeDetection, withoutABufferGivesASampleForEachWatchedEdge) {
  tLineWorld world({kParallel, kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0/line0:3"});
  task.setDevice(kInputBufferSize, 0);
  task.detectChanges({u"Dev1Bank2/port0/line6"});
  ASSERT_EQ(task.verify(), "0");
  // The task is only verified so far, and the overflow cannot be read before the start.
  task.getTiming(kChangeDetectionOverflow);
  EXPECT_EQ(task.result(), "-200973");
  // These lists replace the earlier ones: line6 of slot 2 no longer shows in the masks below. The
  // first list is for lines going high, the second for lines going low.
  task.detectChanges({u"Dev1Bank1/port0/line0", u"Dev1Bank2/port0/line7"}, {u"Dev1Bank1/port0/line3"});
  tRecorder recorder;
  ASSERT_EQ(task.start(), "0");
  EXPECT_THAT(takeLineRequests(recorder), HasSubstr("port 1, port 1, lanes 1, lane 1, lane 1, fifo 4100, lanes 2, lane 2, lane 2"));

  std::map<i32, std::pair<u32, u32>> masks;
  for (const auto* lane : task.findAll<tQRT5ChangeDetectionSettings>()) masks[lane->identifier.index.value] = {lane->firstMask, lane->secondMask};
  EXPECT_THAT(masks, ElementsAre(std::pair(0, std::pair(0x1u, 0x8u)), std::pair(1, std::pair(0x80u, 0u))));
  // Slot 2 has no channel in the task, only a watched line, and still gets a port: number 3, with
  // just that line in its mask.
  const auto& outside = task.settings<tBRXChassisImmedDigSettings>(1);
  EXPECT_TRUE(outside.identifier.index.value == 3 && outside.lineMask == 0x80);
  EXPECT_EQ(task.settings<tBRXMultiCartridgeChangeDetectionSettings>().moduleIDs.size(), 2u);

  for (const u32 lines : {1, 3, 0xB, 3}) world.hardware.setLines(world.chassis, 2, lines);
  EXPECT_THAT(task.read(5), ElementsAre(1, 3));
  constexpr char kLanes[] = "nKVOVR100::tBRXMultiCartridgeChangeDetectionSupervisor";
  // The reply is 7 on purpose: the attribute has to turn it into a plain 1.
  world.hardware.setReply(kLanes, 256, 7);
  EXPECT_EQ(task.getTiming(kChangeDetectionOverflow), 1u);
  world.hardware.failRequest(kLanes, 256, -50150);
  task.getTiming(kChangeDetectionOverflow);
  EXPECT_EQ(task.result(), "-50150");

  // A lane that is watched no more leaves the task.
  task.stop();
  task.detectChanges({u"Dev1Bank1/port0/line0"});
  ASSERT_EQ(task.verify(), "0");
  EXPECT_TRUE(task.findAll<tQRT5ChangeDetectionSettings>().size() == 1 && task.findAll<tBRXChassisImmedDigSettings>().size() == 1);
}

TEST(changeDetection, givesWayToAnotherStreamWithOrWithoutABuffer) {
  tLineWorld world({kParallel, kParallel});
  // Describes a run by its requests and by the number of settings the task has after unreserve.
  // The braces of the vector matter, as they guarantee that start is evaluated before stop.
  const auto describeRun = [](tLineTask& task) {
    tRecorder recorder;
    EXPECT_THAT((std::vector{task.start(), task.stop()}), testing::Each("0"));
    task.task->unreserve(task.status);
    return takeLineRequests(recorder) + "; " + std::to_string(task.countSettings());
  };
  for (const auto& [type, bufferSize] : {std::pair(kOnDemand, 0), {kSampleClock, 100}, {kChangeDetection, 100}}) {
    // Runs change detection first, with the given buffer size, and then the other timing on the
    // same task. The two descriptions compared below may not differ, since a difference would be
    // something left over from the first run.
    const auto runAfterChanges = [&](u64 earlierBufferSize) {
      tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
      task.detectChanges({u"Dev1Bank1/port0/line0", u"Dev1Bank2/port0/line7"});
      task.setDevice(kInputBufferSize, earlierBufferSize);
      // The description is dropped; the run only has to have taken place before the timing
      // changes.
      describeRun(task);
      task.setTiming(kSampleTimingType, type);
      task.setDevice(kInputBufferSize, bufferSize);
      return describeRun(task);
    };
    EXPECT_EQ(runAfterChanges(0), runAfterChanges(100)) << type;
  }
}

TEST(twoSegments, eachBeginAWordOfTheSample) {
  tLineWorld world(kSixParallel, tTwoSegmentChassis::kProduct);
  countBytes(world);
  {
    tLineTask input(kDigitalInput, {u"Dev1Bank1/port0", u"Dev1Bank6/port0"});
    input.useClock();
    input.setTiming(kPauseTriggerType, kDigitalLevel);
    input.setTiming(kPauseTriggerSource, u"PFI0");
    EXPECT_EQ(input.commit(), "0");
    // One clock and one pause trigger serve both segments: the first segment passes them on to the
    // second.
    EXPECT_THAT(listLineRoutes(),
                IsSupersetOf({"Segment1/di/SampleClock>Segment2/di/SampleClock", "Segment1/di/PauseTrigger>Segment2/di/PauseTrigger"}));
    // The modules in use are packed within each segment, so slot 6 is byte 0 of the second word,
    // byte 4 of the sample. countBytes gives that byte the value i + 64, hence 0, 64, 1, 65.
    EXPECT_THAT(input.read(2), ElementsAre(0, 64, 1, 65));
    EXPECT_EQ(input.result(), "0");
    EXPECT_EQ(input.settings<tDMATransferSettings>().get(kDMASampleSize), 8);
    EXPECT_EQ(input.findAll<tBRX_DMAAdaptorSettings>().size(), 2u);
  }
  tLineTask output(kDigitalOutput, {u"Dev1Bank1/port0", u"Dev1Bank6/port0"});
  output.useClock(2);
  output.write({0x11, 0x66});
  EXPECT_EQ(output.result(), "0");
  // On output a byte belongs to a slot, whether its neighbours are in use or not: slot 6 is the
  // second of its segment, so 0x66 lands in byte 1 of the second word.
  EXPECT_EQ(world.hardware.takeWrittenCodes(), (tVector<u16>{0x11, 0, 0x6600, 0}));
}

TEST(twoSegments, passChangesOnToTheSegmentOfTheTask) {
  tLineWorld world(kSixParallel, tTwoSegmentChassis::kProduct);
  tLineTask task(kDigitalInput, {u"Dev1Bank6/port0"});
  task.detectChanges({u"Dev1Bank6/port0/line2"});
  ASSERT_EQ(task.commit(), "0");
  // Segments count from 0 in the settings but from 1 in the names of terminals, so this is
  // Segment2.
  EXPECT_EQ(task.settings<tQRT5InputTimingControllerSettings>().segment, 1u);
  // This lane is not the one of the watched line2, whose mask would be 0x4. The change event
  // arises in segment 1 and reaches the segment of the task over the Slot4/Oversample terminals.
  const auto& last = task.settings<tQRT5ChangeDetectionSettings>(1);
  EXPECT_TRUE(last.identifier.index.value == 7 && last.firstMask == 0x1);
  EXPECT_THAT(listLineRoutes(),
              IsSupersetOf({"Segment1/ChangeDetectionEvent>Segment1/Slot4/Oversample", "Segment1/Slot4/Oversample>Segment2/Slot4/Oversample"}));
}

TEST(twoSegments, filterAndExportInTheSegmentOfTheTask) {
  tLineWorld world(kSixParallel, tTwoSegmentChassis::kProduct);
  tLineTask task(kDigitalInput, {u"Dev1Bank6/port0"});
  task.useClock();
  task.setTiming(kStartTriggerType, kDigitalEdge);
  task.setTiming(kStartTriggerSource, u"ai/StartTrigger");
  task.setTiming(kStartTriggerFilter.enable, 1);
  task.setTiming(kSampleClockExports, {u"PFI0"});
  ASSERT_EQ(task.commit(), "0");
  // Slot 6 lies in segment 2, so the exported clock has to leave from there, and the filtered
  // start trigger has to pass through the terminal group of the same segment.
  EXPECT_THAT(listLineRoutes(), Contains("Segment2/di/SampleClock>PFI0"));
  EXPECT_THAT(getConnections(),
              Contains(testing::Field(&nKVDUZ220::tRoute::passthroughTerminalGroupName, tNString("Segment2FilterableInternalTrigger"))));
}

TEST(twoSegments, takeTheTimesOfSignalsInTheSegmentOfTheTask) {
  tLineWorld world(kSixParallel, tTwoSegmentChassis::kProduct);
  for (const i32 type : {kDigitalInput, kDigitalOutput}) {
    tLineTask task(type, {u"Dev1Bank6/port0"});
    task.useClock();
    task.setTiming(kSampleClockTimestampEnable, 1);
    task.setTiming(kStartTriggerTimestampEnable, 1);
    // Only the input has a reference trigger here, so it has three routes to a timestamp and the
    // output two.
    if (type == kDigitalInput) task.setTiming(kReferenceTriggerType, kDigitalEdge);
    if (type == kDigitalInput) task.setTiming(kReferenceTriggerTimestampEnable, 1);
    ASSERT_EQ(task.commit(), "0");
    std::vector<std::string> timed;
    for (const std::string& route : listLineRoutes())
      if (route.find(">Timestamp") != route.npos) timed.push_back(route);
    // The count is needed beside the next check, because Each is also content with an empty list.
    EXPECT_EQ(timed.size(), type == kDigitalInput ? 3u : 2u);
    EXPECT_THAT(timed, testing::Each(StartsWith(type == kDigitalInput ? "Segment2/di/" : "Segment2/do/")));
  }
}

TEST(taskOfLines, changesItsTimingAsOftenAsTheUserLikes) {
  tLineWorld world({kParallel});
  countBytes(world);
  world.lines(2) = 0x77;
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  // The values tell where a read came from: on demand gives the 0x77 of port 2, while a buffered
  // read gives samples 0 and 1 of countBytes.
  const auto goRound = [&] {
    task.setTiming(kSampleTimingType, kOnDemand);
    EXPECT_THAT(task.read(2), ElementsAre(0x77, 0x77));
    task.useClock();
    EXPECT_THAT(task.read(2), ElementsAre(0, 1));
    task.detectChanges({u"Dev1Bank1/port0/line0"});
    EXPECT_THAT(task.read(2), ElementsAre(0, 1));
    EXPECT_EQ(task.getTiming(kSampleClockSource), u"ChangeDetectionEvent");
    task.useClock();
    EXPECT_THAT(task.read(2), ElementsAre(0, 1));
    // The source has to return by itself from the change event to the timebase, and the divisor
    // with it.
    EXPECT_EQ(task.getTiming(kSampleClockSource), u"di/SampleClockTimebase");
    EXPECT_EQ(task.settings<tQRT5InputTimingControllerSettings>().divisor, 80000u);
    task.setTiming(kSampleTimingType, kOnDemand);
    EXPECT_THAT(task.read(), ElementsAre(0x77));
    EXPECT_EQ(task.result(), "0");
    // The second round has to end with the same numbers of settings and used IDs as the first;
    // otherwise each change of timing would leave something behind.
    return std::pair(task.countSettings(), getTaskObject(*task.task).getUsedIDCount());
  };
  const auto first = goRound();
  EXPECT_EQ(goRound(), first);
}

TEST(taskOfLines, keepsToItsFastestRateWhileItRuns) {
  tLineWorld world({kParallel});
  for (const i32 type : {kDigitalInput, kDigitalOutput}) {
    tLineTask task(type, {u"Dev1Bank1/port0"});
    task.useClock(1000, kContinuous);
    // The limit is 10 MHz. Before the start, verify refuses a higher rate; while the task runs,
    // the set itself does, with the limit in the error, and the old rate stays. Exactly 10 MHz is
    // accepted.
    task.setTiming(kSampleRate, 40e6);
    EXPECT_THAT(task.verify(), StartsWith("-200332"));
    task.setTiming(kSampleRate, 1000.0);
    if (type == kDigitalOutput) task.write({1, 2});
    ASSERT_EQ(task.start(), "0");
    task.setTiming(kSampleRate, 40e6);
    EXPECT_THAT(task.result(), AllOf(StartsWith("-200490"), HasSubstr("180=10000000")));
    EXPECT_EQ(task.getTiming(kSampleRate), 1000.0);
    task.setTiming(kSampleRate, 10e6);
    EXPECT_EQ(task.getTiming(kSampleRate), 10e6);
    EXPECT_EQ(task.result(), "0");
  }
}

TEST(taskOfLines, givesUpItsTimestampWithItsClock) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  task.useClock();
  task.setTiming(kSampleClockTimestampEnable, 1);
  EXPECT_EQ(task.read().size(), 1u);
  EXPECT_EQ(task.settings<tDMATransferSettings>().get(kDMATimestampControlCode), 1002);
  // The timestamp is switched off before the clock goes, and the read on demand after that has to
  // work without either.
  task.setTiming(kSampleClockTimestampEnable, 0);
  task.setTiming(kSampleTimingType, kOnDemand);
  EXPECT_EQ(task.read().size(), 1u);
  EXPECT_EQ(task.result(), "0");
}

TEST(taskOfLines, bringsMovedLinesBackForWritingOnDemand) {
  tLineWorld world({kParallel, kParallel});
  tLineTask task(kDigitalOutput, {u"Dev1Bank2/port0"});
  task.useClock(2);
  ASSERT_EQ(task.verify(), "0");
  const std::size_t count = task.countSettings();
  // Another sample count is verified on lines that are already moved. They must not be moved
  // twice: the number of settings stays the same and there is still a single mask.
  task.useClock(4);
  ASSERT_EQ(task.verify(), "0");
  EXPECT_EQ(task.countSettings(), count);
  EXPECT_EQ(task.settings<tTessikChassisDOPrimingSettings>().lineMasks, tVector<u32>{0xFF});
  task.setTiming(kSampleTimingType, kOnDemand);
  task.write({0x42});
  EXPECT_EQ(task.result(), "0");
  // On demand, slot 2 is written at its own port 3 again; port 1, which the clocked stream would
  // use, stays at 0.
  EXPECT_TRUE(world.lines(3) == 0x42 && world.lines(1) == 0);
}

TEST(taskOfLines, leavesNothingRunningWhenARequestFails) {
  tLineWorld world({kParallel});
  tLineTask task(kDigitalInput, {u"Dev1Bank1/port0"});
  task.useClock();
  ASSERT_EQ(task.verify(), "0");
  // Each round fails a request one place further on. The loop ends with the first start that needs
  // fewer than n requests, so each request of a start has failed once.
  for (u32 n = 1;; ++n) {
    tRecorder recorder;
    world.hardware.failNthRequest(n, -50150);
    const std::string result = task.start();
    if (!world.hardware.hasNthRequestCome()) break;
    EXPECT_THAT(result, StartsWith("-50150")) << n;
    std::map<u32, bool> isRunning;
    // Code 2 starts a primitive and code 3 stops it. Refused requests change nothing, so the last
    // accepted one for an ID tells whether it still runs.
    for (const tRecordedRequest& request : recorder.getRequests())
      if (request.result == 0 && (request.code == 2 || request.code == 3)) isRunning[request.runtimePrimitiveID] = request.code == 2;
    // When the failure comes before anything was started, the map is empty and the check passes
    // too.
    EXPECT_THAT(isRunning, testing::Each(testing::Pair(testing::_, false))) << n;
    EXPECT_THAT(listLineRoutes(), testing::IsEmpty()) << n;
  }
}

TEST(taskOfLines, tellsOfEveryLackOfMemory) {
  struct tCase {
    i32 type;
    u32 module;
    i32 timingType;
  };
  for (const tCase one :
       {tCase{kDigitalOutput, kParallel, kSampleClock}, {kDigitalOutput, kSerial, kSampleClock}, {kDigitalInput, kParallel, kChangeDetection}}) {
    tLineWorld world({one.module});
    std::optional<tLineTask> task;
    // The work can run more than once on the same task. The flag keeps a later call from adding
    // the line a second time, and it stays false when the add itself failed, so that the next call
    // tries again.
    bool hasChannel = false;
    const auto work = [&](tStatus2& status) {
      if (!hasChannel) task->add(u"Dev1Bank1/port0/line2");
      hasChannel = !task->status.isFatal();
      task->setTiming(kSampleTimingType, one.timingType);
      if (one.timingType == kChangeDetection) task->setTiming(kChangeDetectionLines1, {u"Dev1Bank1/port0/line3"});
      task->task->start(task->status);
      // The caller gets the error, and the task's own status is cleared, because a fatal error
      // left in it would still be there in the next call.
      status.merge(task->status);
      task->status.clear();
    };
    // The observed text holds the numbers of chassis ports and of routes after the work, which
    // tells a task built only in part from a whole one.
    EXPECT_EQ(
        sweepAllocations(
            {.prepare = [&] { task.emplace(one.type, std::initializer_list<const char16_t*>{}), hasChannel = false; },
             .work = work,
             .observe =
                 [&] { return std::to_string(task->findAll<tBRXChassisImmedDigSettings>().size()) + " " + std::to_string(listLineRoutes().size()); },
             .cleanUp = [&] { task.reset(); },
             .stride = 499}),
        "");
  }
}
}
}
