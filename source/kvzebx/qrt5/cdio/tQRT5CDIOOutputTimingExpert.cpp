/*
 * Adapts the shared digital timing expert to output. A constant traits record gives the base the
 * terminals, timestamps, block size, rate request and controller name, so the overrides here deal
 * with what is particular to output. They share the controller's settings: setUp writes the
 * simulation flag, and fillSettings later turns the node's agreed transfer and the timing
 * attributes into the rest. The sample counts are filled first, because a refused count ends the
 * work before another setting is touched.
 */
#include "tQRT5CDIOOutputTimingExpert.h"

#include "attributeHashes.h"
#include "dataTransfers.h"
#include "runtimeNames.h"

namespace nKVOVX100 {
namespace {
constexpr tTimingTerminal kTerminalAttributes[] = {{kSampleClockTerminal, nTerminals::kDOSampleClock},
                                                   {kSampleTimebaseTerminal, nTerminals::kDOSampleClockTimebase},
                                                   {kStartTriggerTerminal, nTerminals::kDOStartTrigger},
                                                   {kPauseTriggerTerminal, nTerminals::kDOPauseTrigger}};
// The start row is a general one bound to a terminal by from(), so here it refers to the start
// trigger of digital output.
constexpr tTimestampRow kTimestamps[] = {kSampleClockTimestampRow, kStartTimestampRow.from(nTerminals::kDOStartTrigger.data())};
const tCDIOTimingTraits kTraits{.sourceFile = "source/kvzebx/qrt5/cdio/tQRT5CDIOOutputTimingExpert",
                                .keys = kQRT5CDIOOutputTimingExpertAttributeHash,
                                .defaults = &tAttributeDefaults::outputTimingCDIO,
                                .sampleClock = nTerminals::kDOSampleClock,
                                .timebase = nTerminals::kDOSampleClockTimebase,
                                .startTrigger = nTerminals::kDOStartTrigger,
                                .pauseTrigger = nTerminals::kDOPauseTrigger,
                                .terminalAttributes = kTerminalAttributes,
                                .timestamps = kTimestamps,
                                .blockSize = kOutputTransferBlockSize,
                                .maximumRate = &tDigitalRecord::maximumOutputRate,
                                .rateRequest = tUpdateRateCommittalStrategy::kOutputRate,
                                .controller = {"nKVOVR100::tOutputTimingControllerSupervisor", kDigitalOutputTimingKind},
                                .syncStrategy = "nKVZEP100::tBRX_DOSyncStrategy"};
}

tQRT5CDIOOutputTimingExpert::tQRT5CDIOOutputTimingExpert() : tCDIOTimingExpert(kTraits) {}

void tQRT5CDIOOutputTimingExpert::setUp(tStatus2& status) {
  attributes.addAttribute(allowsDefaultRate, status);
  // fillSettings never writes this flag, so the value set here has to last for the later fillings.
  controller.getSettings().isSimulated = identity.isSimulated;
}

void tQRT5CDIOOutputTimingExpert::fillSettings(u64 bufferSize, tStatus2& status) {
  const i32 mode = node->sampleMode;
  // Without a buffer the counts are endless even in finite mode, while isContinuous below follows
  // the mode alone. A finite task with bufferSize 0 therefore has endless counts and isContinuous
  // false.
  fillCounts(mode == kContinuous || mode == kSinglePoint || bufferSize == 0, status);
  if (status.isFatal()) return;

  nKVOVR100::tOutputTimingControllerSettings& settings = controller.getSettings();
  const tAgreedTransfer& transfer = node->transfers[kOutput];
  // An external clock does not come from the timebase, so there is nothing to divide and the
  // divisor is 0.
  settings.divisor = isClockExternal ? 0 : timebaseDivisor.getValue(status);
  enum tConditionCode : i32 { kCodeRoomForBlock = 1, kCodeAnyRoom = 2 };
  // The two tests exclude each other, and a condition that matches neither leaves the setting as
  // it was.
  if (transfer.condition.value == kOutputWithRoomForBlock) settings.transferCondition = kCodeRoomForBlock;
  if (transfer.condition.value == kOutputWithAnyRoom) settings.transferCondition = kCodeAnyRoom;
  // Single point counts as continuous here too, since the test is for anything but finite;
  // hasDataPath below tells the two apart.
  settings.isContinuous = mode != kFinite;
  settings.isNotRetriggered = node->isRetriggered == 0;
  settings.startDelay = startDelay;
  settings.isDataPathBuffered = settings.isBuffered = bufferSize != 0;
  settings.hasDataPath = mode != kSinglePoint;
  settings.isRegenerated = static_cast<u32>(transfer.usesOnboardMemory.value);
  settings.hasNoSerialLines = !node->hasSerialLines;
  settings.segment = segment;
  settings.spansSegments = spansSegments;
  // All three must hold: a sample clock, no buffer and a device on the bus. A buffer of one sample
  // is enough to clear the flag.
  settings.isUnbuffered = timingType.getValue(status) == kSampleClock && bufferSize == 0 && capabilities->isOnBus();
}

void tQRT5CDIOOutputTimingExpert::fillCounts(bool isEndless, tStatus2& status) {
  constexpr tOutputBlocks kBlocks{kAllOnes, kAllOnes};
  constexpr u64 kFewest = 2;
  // Endless generation returns before the range check, so samplesPerChannel may then hold a value
  // that a finite task would be refused.
  if (isEndless) return kBlocks.countEndless(controller.getSettings());

  // The check reads the requested value, so the user's own number is judged and reported with both
  // limits. A request for 1 is refused because the fewest is 2; a request for 2 passes. A refusal
  // leaves the counts in the settings untouched.
  if (const u64 requested = samplesPerChannel.getRequestedValue(); requested < kFewest || requested > kBlocks.getMostSamples())
    return refuse(kErrorUnsupportedValue)
        .attribute(samplesPerChannel, kUsageProperty, kUsageRequestedValue)
        .value(kBlocks.getMostSamples(), kUsageMaximum)
        .value(kFewest, kUsageMinimum)
        .raise(status);
  kBlocks.count(samplesPerChannel.getValue(status), controller.getSettings());
}

void tQRT5CDIOOutputTimingExpert::addRouteOperations(u32 code, tControlList& list) {
  list.addNested(code, startTrigger, pauseTrigger, sampleClockExport);
}
}

KV_REGISTER_CLASS(nKVOVX100::tQRT5CDIOOutputTimingExpert);
