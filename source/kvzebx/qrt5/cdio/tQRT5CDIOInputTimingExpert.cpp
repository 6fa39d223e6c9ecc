#include "tQRT5CDIOInputTimingExpert.h"

#include "attributeHashes.h"
#include "errorCodes.h"
#include "runtimeNames.h"
#include "tControlTarget.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorSourceWithChangeDetection = -201122;
enum tSegmentRoute : u32 { kBetweenSegments, kWithinOtherSegment };  // in the order of their commit

constexpr tTimingTerminal kTerminalAttributes[] = {{kSampleClockTerminal, nTerminals::kDISampleClock},
                                                   {kSampleTimebaseTerminal, nTerminals::kDISampleClockTimebase},
                                                   {kStartTriggerTerminal, nTerminals::kDIStartTrigger},
                                                   {kReferenceTriggerTerminal, nTerminals::kDIReferenceTrigger},
                                                   {kPauseTriggerTerminal, nTerminals::kDIPauseTrigger}};
constexpr tTimestampRow kTimestamps[] = {kSampleClockTimestampRow, kReferenceTimestampRow.from(nTerminals::kDIReferenceTrigger.data()),
                                         kStartTimestampRow.from(nTerminals::kDIStartTrigger.data())};
const tCDIOTimingTraits kTraits{.sourceFile = "source/kvzebx/qrt5/cdio/tQRT5CDIOInputTimingExpert",
                                .keys = kQRT5CDIOInputTimingExpertAttributeHash,
                                .defaults = &tAttributeDefaults::inputTimingCDIO,
                                .sampleClock = nTerminals::kDISampleClock,
                                .timebase = nTerminals::kDISampleClockTimebase,
                                .startTrigger = nTerminals::kDIStartTrigger,
                                .pauseTrigger = nTerminals::kDIPauseTrigger,
                                .terminalAttributes = kTerminalAttributes,
                                .timestamps = kTimestamps,
                                .blockSize = kInputTransferBlockSize,
                                .maximumRate = &tDigitalRecord::maximumInputRate,
                                .rateRequest = tUpdateRateCommittalStrategy::kInputRate,
                                .controller = {"nKVOVR100::tQRT5InputTimingControllerSupervisor", kDigitalInputTimingKind},
                                .syncStrategy = "nKVZEP100::tBRX_DISyncStrategy"};
}

tQRT5CDIOInputTimingExpert::tQRT5CDIOInputTimingExpert() : tCDIOTimingExpert(kTraits) {}

void tQRT5CDIOInputTimingExpert::setUp(tStatus2& status) {
  attributes.add(std::tie(firstLines, secondLines, readsBack, hasOverflowed, signalID, signalKind, signalTime), status);
  hasOverflowed.setRetrievalStrategy(this);
  changeDetectionExport.initialize(task, identity, *terminals, attributes, status);
  referenceTrigger.initialize(task, identity, *terminals, attributes, status);
  segmentRoutes.initialize(task, identity, status);
}

void tQRT5CDIOInputTimingExpert::reserveFilterLines(tStatus2& status) {
  tCDIOTimingExpert::reserveFilterLines(status);
  referenceTrigger.reserveFilterLine(filterLines, status);
}

void tQRT5CDIOInputTimingExpert::setSegment(u32 newSegment, tStatus2& status) {
  tCDIOTimingExpert::setSegment(newSegment, status);
  if (status.isFatal()) return;
  changeDetectionExport.setSegment(newSegment);
  segmentRoutes.setSegment(newSegment);
  referenceTrigger.setSegment(newSegment);
}

void tQRT5CDIOInputTimingExpert::setSpansSegments(bool isSpanning, tStatus2& status) {
  tCDIOTimingExpert::setSpansSegments(isSpanning, status);
  if (status.isFatal()) return;
  changeDetectionExport.setSpansSegments(isSpanning);
  referenceTrigger.setSpansSegments(isSpanning && referenceTrigger.type.getValue(status) != kNone);
}

void tQRT5CDIOInputTimingExpert::chooseTiming(tStatus2& status) {
  tAttribute<tCIWString>& source = sampleClockRoute.source;
  if (timingType.getValue(status) != kChangeDetection) {
    for (const u32 route : {kBetweenSegments, kWithinOtherSegment}) segmentRoutes.release(route, status);
    return tCDIOTimingExpert::chooseTiming(status);
  }
  if (source.getState() == nKVVIQ200::kStateUser) refuse(kErrorSourceWithChangeDetection).conflicting(timingType).conflicting(source).raise(status);
  if (status.isFatal()) return;
  source.setCoercedValue(nTerminals::kChangeDetectionEvent, status);
  routeChangesFromOtherSegment(status);
  isHardwareTimed = node->transfers[kInput].mechanism.value != kPolled;
}

// The other segment's event comes over the oversample terminals of both last slots. The task's segment watches that line too.
void tQRT5CDIOInputTimingExpert::routeChangesFromOtherSegment(tStatus2& status) {
  const tChassisRecord* chassis = identity.product->chassis;
  if (!chassis || chassis->segmentCount < 2) return;
  const u32 other = 1 - segment;
  const auto inSegment = [&](u32 which, const tCIWString& terminal) { return fullTerminal(*terminals, identity, which, terminal, status); };
  const tCIWString oversample = formatWide("Slot%u/Oversample", u32{chassis->slotsPerSegment});
  segmentRoutes.compile(kWithinOtherSegment,
                        {.source = inSegment(other, nTerminals::kChangeDetectionEvent), .destinations = {inSegment(other, oversample)}}, status);
  segmentRoutes.compile(kBetweenSegments, {.source = inSegment(other, oversample), .destinations = {inSegment(segment, oversample)}}, status);
}

void tQRT5CDIOInputTimingExpert::compileReferenceTrigger(tStatus2& status) {
  if (isHardwareTimed) {
    referenceTrigger.compile(timingType, sampleMode, status);
  } else {
    releaseTrigger(referenceTrigger, status);
    checkRetriggering(status);
  }
  referenceTrigger.configureFilterLine(filterLines, status);
}

void tQRT5CDIOInputTimingExpert::compileOwnSignals(tStatus2& status) {
  if (timingType.getValue(status) == kChangeDetection)
    changeDetectionExport.compileExportedSignal(nTerminals::kChangeDetectionEvent, 0, status);
  else
    changeDetectionExport.release(status);
  if (status.isFatal()) return;

  node->timestamp = {};
  if (!commonTime.timestamps.find(kSampleClockEvent)->isEnabled()) return;
  const tControlOperation target = commonTime.timestamps.getReadOperation(kSampleClockEvent, status);
  node->timestamp = {true, target.runtimePrimitiveID, target.code};
}

void tQRT5CDIOInputTimingExpert::fillSettings(u64, tStatus2& status) {
  constexpr u32 kLeastSamplesAfterTrigger = 2, kBusTransfersWithPretrigger = 16;
  const u32 pretriggerSamples = getPretriggerSamples(status);
  const u64 total = node->samplesPerChannel;
  const bool isFinite = node->sampleMode == kFinite;
  if (isFinite && total < u64{pretriggerSamples} + kLeastSamplesAfterTrigger)
    refuse(kErrorTooFewSamplesAfterTrigger)
        .property(kPretriggerSamples)
        .value(u64{pretriggerSamples})
        .conflicting(samplesPerChannel, kUsageValue)
        .value(u64{kLeastSamplesAfterTrigger}, kUsageMinimumSamples)
        .raise(status);
  if (isFinite && total - pretriggerSamples > kAllOnes) refuse(kStatusOverflow).raise(status);
  if (status.isFatal()) return;
  node->pretriggerSamples = pretriggerSamples;
  node->referenceMode = referenceTrigger.type.getValue(status) == kNone ? kNoReferenceTrigger : kReferenceTrigger;

  nKVOVR100::tQRT5InputTimingControllerSettings& settings = controller.getSettings();
  tAgreedTransfer& transfer = node->transfers[kInput];
  settings.transferCount = capabilities->isOnBus() && pretriggerSamples != 0 ? kBusTransfersWithPretrigger : 0;
  if (settings.transferCount != 0) transfer.bulkCount.value = settings.transferCount;
  if (transfer.condition.value == kInputWithBlock) settings.transferCondition = 1;
  if (transfer.condition.value == kScanByScan) settings.transferCondition = 0;

  settings.reserved2 = settings.reserved3 = 0;
  settings.isPausable = pauseTrigger.type.getValue(status) != kNone;
  settings.acquisitionMode = getAcquisitionCode(node->sampleMode);
  settings.pretriggerSamples = pretriggerSamples;
  settings.posttriggerSamples = isFinite ? static_cast<u32>(total - pretriggerSamples) : 0;
  settings.isRetriggered = node->isRetriggered;
  settings.startDelay = startDelay;
  settings.divisor = timebaseDivisor.getValue(status);
  settings.segment = segment;
  settings.spansSegments = spansSegments;
  settings.hasSignal = signalKind.getState() == nKVVIQ200::kStateUser && signalKind.getValue(status) == kSampleClockSignal;
  settings.signalID = settings.hasSignal ? signalID.getValue(status) : kAllOnes;
}

void tQRT5CDIOInputTimingExpert::addRouteOperations(u32 code, tControlList& list) {
  const auto addTriggers = [&] { list.add(startTrigger, code).add(pauseTrigger, code).add(referenceTrigger, code); };
  if (code == nKVWAJ100::kControlCommit) {
    addTriggers();
    list.add(sampleClockExport, code).add(changeDetectionExport, code).add(segmentRoutes, code);
  } else {
    list.add(segmentRoutes, code);
    addTriggers();
    list.add(changeDetectionExport, code).add(sampleClockExport, code);
  }
}

// Only changes that come one by one can be lost without an error of the stream.
void tQRT5CDIOInputTimingExpert::retrieve(iAttribute& attribute, tStatus2& status) {
  constexpr u32 kOverflowRequest = 256;
  if (!task->canPerformControlOperations(status)) refuse(kErrorReadWhileNotReserved).raise(status);
  tAttribute<u32>* flag = nKVVIQ200::castToAttribute<u32>(&attribute, status);
  if (!flag) return;
  const bool isPolled = node->accessMode == tAccessMode::kPolledChanges;
  flag->setCoercedValue(isPolled && tControlTarget(task, node->multiChangeDetectionID).ask<u32>(kOverflowRequest, std::tuple(), status) != 0, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tQRT5CDIOInputTimingExpert);
