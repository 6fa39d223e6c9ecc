/*
 * Gives buffered streams of both directions their DMA side, while a derived class supplies the
 * transfer settings and makes the expert. `setUpTransfer` prepares both, and `configureDMA` opens
 * each compile by checking what the timing left in the device node and passing it on. Terminals
 * and control operations come from the expert only while the transfer settings are committed.
 */
#include "tDMAStreamBuilder.h"

#include "dataTransfers.h"
#include "digitalErrors.h"
#include "errorCodes.h"
#include "runtimeNames.h"

namespace nKVOVX100 {
using namespace nKVPUQDR100;

void tDMAStreamBuilder::setUpTransfer(const char* supervisor, tStatus2& status) {
  // Leaves `dma` null without an error. `configureDMA` raises one if a buffered stream is compiled
  // all the same.
  if (!capabilities->isOnBus() && capabilities->getConnection() != tConnection::kNetworkChassis) return;
  getTransfer().initialize(task, getDevice().device, {supervisor, kEndpointManagerKind}, status);
  dma.reset(createDMAExpert(status));
  if (dma) dma->initialize(task, status);
}

bool tDMAStreamBuilder::configureDMA(tStatus2& status) {
  if (deviceNode->bufferSize == 0) errorOf(side.sourceFile, kErrorClockWithoutBuffer).raise(status);
  if (!dma) errorOf(side.sourceFile, kStatusUnexpected).raise(status);
  // Covers both checks above, so `dma` can be used unchecked from here on.
  if (status.isFatal()) return false;

  const u64 blockSize = deviceNode->transferBlockSize;
  setTransferBlock(*dma, side.blockSizeID, blockSize, deviceNode->bufferSize, errorOf(side.sourceFile, kErrorBufferNotMultipleOfBlock), status);
  // The node holds 64-bit sizes, but each must fit into 32 bits: 4294967295 passes and 4294967296
  // does not.
  if (blockSize > kAllOnes || deviceNode->bufferSize > kAllOnes) errorOf(side.sourceFile, kStatusOverflow).raise(status);
  setWaiting(status);
  dma->setDeviceGUID(getDevice().device, status);
  dma->setSampleRate(deviceNode->sampleRate, status);
  dma->set(kDMASampleSize, getRawDataWidth(status), status);
  dma->set(kDMABufferSize, static_cast<i64>(deviceNode->bufferSize), status);
  dma->set(kDMAEndpointWidth, getWordSize(), status);
  dma->set(kDMATransferOption1, kFamilyTransferOption1, status);
  dma->set(kDMATransferOption2, kFamilyTransferOption2, status);
  return !status.isFatal();
}

void tDMAStreamBuilder::setWaiting(tStatus2& status) {
  const i32 mode = deviceNode->waitMode;
  if (mode == kWaitForInterrupt)
    raiseConflict(errorOf(side.sourceFile, kErrorWaitModeWithBuffer), status, tSetting(side.waitModeID, mode),
                  tSetting(kSampleMode, deviceNode->sampleMode), tSetting(side.bufferSizeID, deviceNode->bufferSize));
  // The 0.0 is only a placeholder; the real time follows, and just for the mode that waits by
  // time.
  setWaitMode(*dma, mode, 0.0, status);
  if (mode == kWaitWithTime) dma->set(kDMAWaitTime, deviceNode->waitTime, status);  // as whole milliseconds, which seconds would not keep
}

// Uses `dma` unchecked, so call it only after `configureDMA` has returned true.
void tDMAStreamBuilder::setBusOptions(tDirection direction, tStatus2& status) {
  dma->set(kDMARequestSize, deviceNode->transfers[direction].bulkSize.value, status);
  dma->set(kDMATransferCount, deviceNode->transfers[direction].bulkCount.value, status);
}

void tDMAStreamBuilder::setDataPath(tStatus2& status) {
  // A product whose path lies beyond the last known one leaves the expert's setting untouched.
  if (const u32 path = getDevice().product->transfer->dataPath; path <= kLastDataPath) dma->set(kDMALocalSubKind, path, status);
}

// A sample is a single word here, so both sizes are the same. The alignment is four bytes whatever
// the word's width.
tDMAConfigParamBlock tDMAStreamBuilder::describeWords(tStatus2& status) const {
  enum : tDMAU32Attr { kBytesOfSample = 0, kBytesOfValue = 2, kAlignment = 3 };
  tDMAConfigParamBlock block;
  block.set(kBytesOfValue, getWordSize(), status);
  block.set(kAlignment, sizeof(u32), status);
  block.set(kBytesOfSample, getWordSize(), status);
  return block;
}

tWString tDMAStreamBuilder::getHostName() const {
  tWString name;
  task->getHostName(name);
  return name;
}

void tDMAStreamBuilder::addTerminals(tTerminalAdder& adder, u32& changed, tStatus2& status) {
  if (status.isFatal()) return;
  // `dma` is not checked, so a derived class may commit its transfer settings only when it has an
  // expert.
  if (getTransfer().isCommitted()) return dma->addTerminals(adder, changed, status);
  changed = 1;
  // The adder takes a pointer, hence a member and not a local object.
  adder.add(&terminalWithoutStream, status);
}

void tDMAStreamBuilder::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  if (getTransfer().isCommitted()) addDMAOperations(code, getTransfer(), *dma, adder, status);
}

void tDMAStreamBuilder::removeAllSettingsFromRuntime(tStatus2& status) {
  // The settings are withdrawn before the expert is released, and `dma` may be null on a
  // connection without DMA.
  withdrawAll({&getTransfer()}, status);
  if (dma) dma->release(status);
}
}
