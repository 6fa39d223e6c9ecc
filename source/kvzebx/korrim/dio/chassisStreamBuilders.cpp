/*
 * Sizes the samples of a chassis's timed digital streams and orders the work of setting up,
 * controlling and removing their parts. Each builder leaves the general work to its base class and
 * adds DMA adaptors, change detection lanes or both. The lanes are initialized in setUp; the
 * adaptors are built and committed once the base class has compiled, and are given the ID of the
 * DMA settings. The control operations of DMA are added within those of the adaptors, and removal
 * withdraws adaptors and lanes along with the base class's settings.
 */
#include "chassisStreamBuilders.h"

#include <bit>

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
const tChassisRecord& getChassis(const tCDIODeviceCapabilities& device) { return *device.getIdentity().product->chassis; }
bool usesEvenPort(const nKVJWX100::tLineTree& lines, u32 segment) { return lines.getSubdevices().contains(2 * segment); }

// The bytes of a sample: each segment with modules has whole words, as many as their bytes fill. Outputs (`outputLines`) may have two ports.
u32 sumSegmentWidths(const tCDIODeviceCapabilities& device, u32 bytesPerModule, const nKVJWX100::tLineTree* outputLines) {
  const tChassisRecord& chassis = getChassis(device);
  const u32 wordSize = device.digitalExtension->sampleWidth;
  u32 wordCount = 0;
  // A word size of 0 skips the loop, which would divide by it, and gives a width of 0. With words
  // of 4 bytes and 1 byte per module, segments of 5 and 1 modules take (5 + 3) / 4 = 2 and (1 + 3)
  // / 4 = 1 words, 12 bytes together. The minimum of one word counts when bytesPerModule is 0, as
  // for serial modules with fewer than 8 lines.
  for (u32 segment = 0; segment < chassis.segmentCount && wordSize != 0; ++segment) {
    const auto moduleCount = static_cast<u32>(std::popcount(getSlotsInSegment(chassis, device.moduleSlotMask, segment)));
    if (outputLines && usesEvenPort(*outputLines, segment))
      wordCount += 2;
    else if (moduleCount != 0)
      wordCount += std::max((moduleCount * bytesPerModule + wordSize - 1) / wordSize, 1u);
  }
  return wordCount * wordSize;
}
}

u32 getOutputBufferSamples(const tCDIODeviceCapabilities& chassis, const nKVJWX100::tLineTree& lines) {
  const u32 samples = chassis.digitalExtension->outputBufferSize;
  // One segment that uses its even port halves the count for the whole chassis: 2048 samples
  // become 1024.
  for (u32 segment = 0; segment < getChassis(chassis).segmentCount; ++segment)
    if (usesEvenPort(lines, segment)) return samples / 2;
  return samples;
}

// Inputs

void tTessikChassisCDIOInputStreamSettingsBuilder::setUp(tStatus2& status) {
  tQRT5CDIOInputStreamSettingsBuilder::setUp(status);
  dmaSettings.getSettings().hasWatchdog = getChassis(*capabilities).watchdog != nullptr;
  lanes.initialize(task, *capabilities, *deviceNode, status);
}

u32 tTessikChassisCDIOInputStreamSettingsBuilder::getRawDataWidth(tStatus2& status) const {
  constexpr u32 kBytesOfSerialModule = 4;
  return status.isFatal() ? 0 : sumSegmentWidths(*capabilities, deviceNode->hasSerialLines ? kBytesOfSerialModule : 1, nullptr);
}

void tTessikChassisCDIOInputStreamSettingsBuilder::compile(tStatus2& status) {
  if (status.isFatal()) return;
  tQRT5CDIOInputStreamSettingsBuilder::compile(status);
  adaptors.build(task, getDevice(), capabilities->moduleSlotMask, dmaSettings.getPrimitiveID(), tDMAAdaptorList::kInput, status);
  adaptors.commit(status);
}

void tTessikChassisCDIOInputStreamSettingsBuilder::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  adaptors.addOperationsAround(code, adder, status, [&] {
    // At commit and stop the lanes' operations come before those of DMA, for any other code after
    // them. So a stop reaches the lanes while DMA still runs.
    const bool haveLanesTheLead = code == kControlCommit || code == kControlStop;  // they are watched only while the stream runs
    if (haveLanesTheLead) lanes.addControlOperations(code, adder, status);
    tDMAStreamBuilder::addControlOperations(code, adder, status);
    if (!haveLanesTheLead) lanes.addControlOperations(code, adder, status);
  });
}

void tTessikChassisCDIOInputStreamSettingsBuilder::removeAllSettingsFromRuntime(tStatus2& status) {
  tQRT5CDIOInputStreamSettingsBuilder::removeAllSettingsFromRuntime(status);
  adaptors.withdraw(status);
  lanes.withdraw(status);
}

// Outputs

u32 tTessikChassisCDIOOutputStreamSettingsBuilder::getRawDataWidth(tStatus2& status) const {
  // Serial modules each take the bytes of the largest line count, such as 32 / 8 = 4, and parallel
  // ones 1. The line tree goes along because a segment that uses its even port takes two words
  // however few its modules.
  return status.isFatal() ? 0 : sumSegmentWidths(*capabilities, deviceNode->hasSerialLines ? deviceNode->largestLineCount / 8 : 1, lineTree);
}

u32 tTessikChassisCDIOOutputStreamSettingsBuilder::getDeviceBufferSamples() const { return getOutputBufferSamples(*capabilities, *lineTree); }

u32 tTessikChassisCDIOOutputStreamSettingsBuilder::getDeviceBufferBytes() const {
  constexpr u32 kStreamsSharingTheBuffer = 4;
  // One stream may count on a quarter of the chassis's buffer: 8192 bytes leave it 2048.
  if (deviceNode->isSerialThroughAdaptors()) return getChassis(*capabilities).outputBufferSize / kStreamsSharingTheBuffer;
  return tQRT5CDIOOutputStreamSettingsBuilder::getDeviceBufferBytes();
}

void tTessikChassisCDIOOutputStreamSettingsBuilder::compile(tStatus2& status) {
  if (status.isFatal()) return;
  dmaSettings.getSettings().hasWatchdog = getChassis(*capabilities).watchdog != nullptr;
  tQRT5CDIOOutputStreamSettingsBuilder::compile(status);
  // A mask of 0 names no slot for an adaptor, as parallel lines leave through the chassis's own
  // ports.
  const u32 slotMask = deviceNode->isSerialThroughAdaptors() ? capabilities->moduleSlotMask : 0;
  adaptors.build(task, getDevice(), slotMask, dmaSettings.getPrimitiveID(), tDMAAdaptorList::kOutput, status);
  adaptors.commit(status);
}

void tTessikChassisCDIOOutputStreamSettingsBuilder::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  adaptors.addOperationsAround(code, adder, status, [&] { tDMAStreamBuilder::addControlOperations(code, adder, status); });
}

void tTessikChassisCDIOOutputStreamSettingsBuilder::removeAllSettingsFromRuntime(tStatus2& status) {
  tQRT5CDIOOutputStreamSettingsBuilder::removeAllSettingsFromRuntime(status);
  adaptors.withdraw(status);
}

// Change detection without a buffer

void tTessikChassisProgIOChangeDetectionStreamSettingsBuilder::setUp(tStatus2& status) {
  tQRT5ProgIOChangeDetectionStreamSettingsBuilder::setUp(status);
  lanes.initialize(task, *capabilities, *deviceNode, status);
  lanes.all.getSettings().isPolled = 1;
  lanes.all.getSettings().hasSegments = getChassis(*capabilities).segmentCount > 1;
}

void tTessikChassisProgIOChangeDetectionStreamSettingsBuilder::compileStreamSettings(tStatus2& status) {
  nKVOVR100::tBRXMultiCartridgeChangeDetectionSettings& settings = lanes.all.getSettings();
  // Committing the readers yields the sample width that both the settings and the terminal need,
  // so it comes first.
  settings.sampleWidth = commitReaders(status);
  settings.readerID = getCombiningReaderID();
  settings.isFinite = deviceNode->sampleMode == kFinite;
  settings.samplesPerChannel = deviceNode->samplesPerChannel;
  setTerminal(settings.sampleWidth, lanes.all.getPrimitiveID(), status);
  channelGroup->setInputStreamID(lanes.all.getPrimitiveID(), status);
}

void tTessikChassisProgIOChangeDetectionStreamSettingsBuilder::removeAllSettingsFromRuntime(tStatus2& status) {
  // The lanes' settings hold the ID of the reader, so they go before those of the base class, the
  // reverse of the buffered input.
  lanes.withdraw(status);
  tQRT5ProgIOChangeDetectionStreamSettingsBuilder::removeAllSettingsFromRuntime(status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tTessikChassisCDIOInputStreamSettingsBuilder);
KV_REGISTER_CLASS(nKVOVX100::tTessikChassisCDIOOutputStreamSettingsBuilder);
KV_REGISTER_CLASS(nKVOVX100::tTessikChassisProgIOChangeDetectionStreamSettingsBuilder);
