// How the device expert of lines settles transfer mechanism, buffer and waiting, once it knows the task's direction and timing type.
#include "attributeStates.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tQRT5CDIODeviceExpert.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorBufferAgainstMechanism = -200216, kErrorBufferWithSinglePoint = -200690;
constexpr i32 kErrorPortNotClocked = -201062, kErrorChannelNotBuffered = -200839;

// A size that nobody has set does not count as none, whatever its default is; only an explicit 0
// does.
bool isSetToNone(tAttribute<u64>& bufferSize, tStatus2& status) { return isSet(bufferSize) && bufferSize.getValue(status) == 0; }
}

// Both orders raise the same error about the same two settings; the flag decides which of them is
// named first.
void tQRT5CDIODeviceExpert::raiseMechanismConflict(bool namesBufferFirst, tStatus2& status) {
  tSide& side = getSide();
  const tSetting mechanism(side.mechanismID, static_cast<i32>(getMechanism().value));
  const tSetting buffer(side.bufferSize.getID(), side.bufferSize.getValue(status));
  if (namesBufferFirst)
    raiseConflict(refuse(kErrorBufferAgainstMechanism), status, buffer, mechanism);
  else
    raiseConflict(refuse(kErrorBufferAgainstMechanism), status, mechanism, buffer);
}

// Gives the first port that has lines in the task but whose lane has no clock, or null if there is
// none. Ports without lines are passed over, since they take no part in the timing.
const tSubdeviceNode* tQRT5CDIODeviceExpert::findUnclockedPort() const {
  for (const auto& [number, port] : lineTree->getSubdevices())
    if (!port->getLines().empty() && !device->getLane(number).isClocked) return port.get();
  return nullptr;
}

void tQRT5CDIODeviceExpert::checkPortsAreClocked(tStatus2& status) {
  // The message names the port's first line as an example. The map of lines has at least one
  // entry, because findUnclockedPort skips empty ports.
  if (const tSubdeviceNode* port = findUnclockedPort())
    refuse(kErrorPortNotClocked)
        .value(getDevice().device, kUsageDevice)
        .value(port->getLines().begin()->second->getName(), kUsageLineName)
        .raise(status);
}

// Changes can come with or without a buffer: whichever of mechanism and buffer size the user has chosen decides.
void tQRT5CDIODeviceExpert::agreeOnChangeTransfer(tStatus2& status) {
  tAgreedValue& mechanism = getMechanism();
  const bool wantsNoBuffer = isSetToNone(input.bufferSize, status);
  if (!mechanism.isSetByUser) {
    // With the mechanism left open, an explicit size of 0 selects polling; otherwise the mechanism
    // keeps the value it has.
    if (wantsNoBuffer) mechanism.value = kPolled;
  } else if (!isSet(input.bufferSize)) {
    // The user chose polling and no size, so the size follows as 0. Another mechanism leaves the
    // size open for later.
    if (mechanism.value == kPolled) input.bufferSize.setCoercedValue(0, status);
  } else if (wantsNoBuffer != (mechanism.value == kPolled)) {
    // Both were chosen, so they must agree: size 0 goes with polling and any other size goes
    // without it. Size 1000 with polling is refused, and so is size 0 with DMA.
    raiseMechanismConflict(true, status);
  }
}

// On demand, and for changes that come one by one.
void tQRT5CDIODeviceExpert::setUpWithoutBuffer(tStatus2& status) {
  if (status.isFatal()) return;
  tSide& side = getSide();
  tCDIOTimingExpert& timing = side.timing;
  if (timing.sampleMode.getValue(status) == kSinglePoint)
    refuse(kErrorSinglePointWithoutClock).conflicting(timing.timingType).conflicting(side.bufferSize).raise(status);
  // The timing is compiled for a buffer of 0. The transfer block size is checked after that, and
  // anything but 0 is refused because there is no buffer to move blocks from or to.
  timing.compile(0, status);
  if (timing.transferBlockSize.getValue(status) != 0) refuse(kErrorTransferBlockWithoutBuffer).raise(status);
  if (status.isFatal()) return;

  // Polling fills in wherever nothing was chosen, so a mechanism that still differs in the next
  // loop is a user's choice and can be reported as a conflict.
  for (tAgreedTransfer& transfer : node->transfers) transfer.mechanism.setUnlessChosen(kPolled);
  for (const tDirection direction : {kInput, kOutput})
    if (const auto mechanism = static_cast<i32>(node->transfers[direction].mechanism.value); mechanism != kPolled)
      raiseConflict(refuse(kErrorMechanismAgainstTiming), status, tSetting(kSampleTimingType, timing.timingType.getValue(status)),
                    tSetting((direction == kInput ? input : output).mechanismID, mechanism));
  // This must come after the mechanisms are settled, since waiting for changes depends on whether
  // they are polled.
  settleWaiting(status);
}

void tQRT5CDIODeviceExpert::checkSinglePointBuffer(tStatus2& status) {
  tSide& side = getSide();
  // An explicit 0 agrees with single point and passes; an unset size passes as well and is filled
  // in by the caller.
  if (isSet(side.bufferSize) && side.bufferSize.getValue(status) != 0)
    refuse(kErrorBufferWithSinglePoint).conflicting(side.timing.sampleMode).conflicting(side.bufferSize).raise(status);
}

// Inputs

void tQRT5CDIODeviceExpert::setUpInput(tStatus2& status) {
  checkPortsAreClocked(status);
  for (iChannelExpert* channel : channels)
    if (auto* mayBeBuffered = needAttribute(*channel, kLinesMayBeBuffered, status); mayBeBuffered && mayBeBuffered->getValue(status) == 0)
      refuse(kErrorChannelNotBuffered).conflicting(inputTiming.timingType).conflicting(*mayBeBuffered).raise(status);
  // The buffer size has to be final before the timing is compiled, because compile takes it as an
  // argument and the node keeps a copy for settleWaiting.
  settleInputBuffer(status);
  if (status.isFatal()) return;
  node->bufferSize = input.bufferSize.getValue(status);
  node->transfers[kInput].condition.value = kScanByScan;
  inputTiming.compile(node->bufferSize, status);
  if (status.isFatal()) return;

  // Continuous input and input with pretrigger samples keep writing while the buffer is full, so
  // old samples may be overwritten by default. A finite task with 100 pretrigger samples gets
  // kOverwrite, one with none gets kDoNotOverwrite, and a mode that is already set stays.
  const bool goesRound = inputTiming.sampleMode.getValue(status) == kContinuous || inputTiming.getPretriggerSamples(status) != 0;
  if (!isSet(overwriteMode)) overwriteMode.setCoercedValue(goesRound ? kOverwrite : kDoNotOverwrite, status);
  overwriteMode.setVerified(true);
  node->overwrites = overwriteMode.getValue(status) == kOverwrite;
  settleWaiting(status);
}

void tQRT5CDIODeviceExpert::settleInputBuffer(tStatus2& status) {
  if (status.isFatal()) return;
  tAgreedValue& mechanism = getMechanism();
  const bool wantsNoBuffer = isSetToNone(input.bufferSize, status);
  if (inputTiming.sampleMode.getValue(status) == kSinglePoint) {
    // Single point input uses DMA whatever mechanism was there before, and its buffer must be 0 or
    // unset.
    mechanism.value = kDMA;
    checkSinglePointBuffer(status);
  } else {
    // An explicit size of 0 leads to polling, anything else to the buffered mechanism, unless the
    // user has chosen one. The next line then refuses a chosen DMA that has no buffer.
    mechanism.setUnlessChosen(wantsNoBuffer ? kPolled : getBufferedMechanism());
    if (wantsNoBuffer && mechanism.value == kDMA) raiseMechanismConflict(false, status);
  }
  if (!isSet(input.bufferSize)) input.bufferSize.setCoercedValue(getDefaultInputBufferSize(status), status);
  if (status.isFatal()) return;
  input.bufferSize.setVerified(true);
  input.onboardBufferSize.setVerified(true);
}

u64 tQRT5CDIODeviceExpert::getDefaultInputBufferSize(tStatus2& status) {
  // The size used for continuous input when no sample rate has been set. The result is never below
  // samplesPerChannel: 2000 samples without a rate give 10000, while 50000 samples give 50000.
  // Finite input takes exactly its samples.
  constexpr u64 kWithoutRate = 10000;
  const i32 mode = inputTiming.sampleMode.getValue(status);
  const u64 samples = inputTiming.samplesPerChannel.getValue(status);
  if (mode == kSinglePoint) return 0;
  if (mode == kFinite) return samples;
  tAttribute<f64>* rate = needAttribute(inputTiming, kSampleRate, status);
  return std::max(rate && isSet(*rate) ? nKVQYEL200::getDefaultContinuousBufferSize(rate->getRequestedValue()) : kWithoutRate, samples);
}

// Outputs

void tQRT5CDIODeviceExpert::setUpOutput(tStatus2& status) {
  checkPortsAreClocked(status);
  const i32 mode = outputTiming.sampleMode.getValue(status);
  // Either branch settles the size of the output buffer, which the node, the onboard memory check
  // and the timing all read below.
  mode == kSinglePoint ? settleSinglePointOutput(status) : settleOutputBuffer(status);
  if (status.isFatal()) return;
  node->isOutputFinite = mode == kFinite;
  node->outputSamplesPerChannel = outputTiming.samplesPerChannel.getValue(status);
  node->bufferSize = output.bufferSize.getValue(status);

  tAgreedTransfer& transfer = node->transfers[kOutput];
  // Output from onboard memory repeats what lies there, so regeneration may not be forbidden and
  // the whole buffer must fit. With room for 2048 samples a buffer of 4096 is refused.
  if (transfer.usesOnboardMemory.value != 0) {
    if (regenerationMode.getValue(status) == kDoNotRegenerate) refuse(kErrorOnboardMemoryMustRegenerate).raise(status);
    if (const u64 room = output.onboardBufferSize.getValue(status); room < node->bufferSize)
      refuse(kErrorBufferExceedsFIFO).value(room, kUsageFIFOSize).value(node->bufferSize, kUsageBufferSize).raise(status);
  }
  if (status.isFatal()) return;

  output.bufferSize.setVerified(true);
  output.onboardBufferSize.setVerified(true);
  regenerationMode.setVerified(true);
  node->regenerates = regenerationMode.getValue(status) == kRegenerate;
  // The condition must be in the node before the timing is compiled, because the output timing
  // reads it from there when it fills its settings.
  transfer.condition.value = kOutputWithAnyRoom;
  outputTiming.compile(node->bufferSize, status);
  settleWaiting(status);
}

void tQRT5CDIODeviceExpert::settleOutputBuffer(tStatus2& status) {
  if (status.isFatal()) return;
  tAgreedTransfer& transfer = node->transfers[kOutput];
  if (!isSet(output.bufferSize)) {
    const u64 samples = outputTiming.samplesPerChannel.getValue(status), room = output.onboardBufferSize.getValue(status);
    // From onboard memory the default is cut to the room there: 10000 samples with room for 8191
    // give 8191. A default size can therefore not fail the room check in setUpOutput.
    output.bufferSize.setCoercedValue(transfer.usesOnboardMemory.value != 0 ? std::min(samples, room) : samples, status);
    return;
  }
  const bool wantsNoBuffer = output.bufferSize.getValue(status) == 0;
  transfer.mechanism.setUnlessChosen(wantsNoBuffer ? kPolled : getBufferedMechanism());
  // The two cases are not symmetrical: without a buffer only DMA is a conflict, while with one
  // every mechanism that is not buffered is.
  if (wantsNoBuffer ? transfer.mechanism.value == kDMA : !transfer.isBuffered()) raiseMechanismConflict(false, status);
}

void tQRT5CDIODeviceExpert::settleSinglePointOutput(tStatus2& status) {
  tAgreedValue& mechanism = getMechanism();
  // Unlike single point input, which is given DMA, single point output must be polled, and a
  // different choice is refused rather than replaced.
  mechanism.setUnlessChosen(kPolled);
  if (mechanism.value != kPolled)
    raiseConflict(refuse(kErrorMechanismAgainstTiming), status, tSetting(kSampleTimingType, outputTiming.timingType.getValue(status)),
                  tSetting(output.mechanismID, static_cast<i32>(mechanism.value)));
  checkSinglePointBuffer(status);
  if (!isSet(output.bufferSize)) output.bufferSize.setCoercedValue(0, status);
}

// Both

void tQRT5CDIODeviceExpert::settleWaiting(tStatus2& status) {
  if (status.isFatal()) return;
  tSide& side = getSide();
  const i32 type = side.timing.timingType.getValue(status);
  // Streamed means clocked or change-driven with a buffer. The size comes from the node, so the
  // callers that use a buffer store it there first.
  const bool isStreamed = type != kOnDemand && node->bufferSize != 0, isSinglePoint = node->sampleMode == kSinglePoint;
  if (isSetByUser(side.waitMode)) {
    const bool isPolledChange = type == kChangeDetection && getMechanism().value == kPolled;
    // Input may wait for buffered samples, for a single point or for a polled change. Output may
    // wait only for room in a buffer, so single point output cannot have a wait mode of the
    // user's.
    const bool canWait = getDirection() == kInput ? isStreamed || isSinglePoint || isPolledChange : isStreamed && !isSinglePoint;
    if (!canWait)
      return raiseConflict(refuse(kErrorWaitModeAgainstTiming), status, tSetting(side.waitMode.getID(), side.waitMode.getValue(status)),
                           tSetting(kSampleTimingType, type), tSetting(kSampleMode, node->sampleMode),
                           tSetting(side.bufferSize.getID(), node->bufferSize));
  } else {
    // Where there is no stream to wait for and the user asked for nothing, the node's wait mode
    // and time stay as they are.
    if (!isStreamed || isSinglePoint) return;
    side.waitMode.setCoercedValue(kWaitWithTime, status);
  }
  node->waitMode = side.waitMode.getValue(status);
  // Seconds become whole milliseconds: 0.5 gives 500. Saturation keeps a very long time at the
  // greatest u32 instead of letting it wrap: 5000000 seconds would be 5000000000 ms, which is more
  // than 32 bits hold.
  node->waitTime = saturateTo<u32>(side.waitTime.getValue(status) * kMillisecondsPerSecond);
}
}
