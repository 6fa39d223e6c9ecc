/*
 * Decides whether the task scans by way of the chassis or lets each module record into its own
 * memory, and how many triggered records that memory then has to hold. selectTransferMode weighs
 * the requested rate and the needs of the triggers, and leaves its result in `isPerChannelMode`,
 * on the channels and on the modules. resolveRetriggering relies on that flag, so it has to come
 * later; it fills `triggerCount` and the two windows. Conflicts are raised on the status, and
 * callers test it rather than the returned values.
 */
#include "tBRXChassisAITimingExpert.h"
#include "capabilityLookups.h"
#include "numbers.h"
#include "tAIScanlist.h"

// The per-channel mode: modules with a memory of their own record faster than the chassis can scan, and once for each trigger.
namespace nKVOVX100 {
namespace {
constexpr i32 kErrorTwoTriggersInMemory = -209827, kErrorTransferModeNotSupported = -209830;

// The returned reference is to the caller's temporary, so it must be used up within the same
// statement.
tError& nameMode(tError&& error, i32 mode) {
  return error.property(kInputTransferCondition, kUsageListedProperty).enumeration(kInputTransferCondition, mode, kUsageConflictingValue);
}
}

// What the triggers ask for that only this mode has.
struct tBRXChassisAITimingExpert::tModeNeeds {
  // Holds pointers, so each test reads the attributes' values of that moment. Entry 0 is the start
  // trigger, entry 1 the reference trigger.
  struct tOfTrigger {
    const tAttribute<i32>* type;
    const tAttribute<u32>*count, *repeats;
    const tAttribute<f64>* window;

    bool hasCount() const { return count->getRequestedValue() > 1; }
    bool isRepeated() const { return repeats->getRequestedValue() != 0; }
    bool isActive() const { return type->getCoercedValue() != kNone; }
    bool isAnalog() const { return type->getCoercedValue() == kAnalogEdge || type->getCoercedValue() == kAnalogMultiEdge; }
    // A window set on a trigger of type kNone doesn't count as a need.
    bool hasWindow() const { return isActive() && window->getCoercedValue() != kNoWindow; }
  } triggers[2];

  bool any(bool (tOfTrigger::*test)() const) const { return std::ranges::any_of(triggers, test); }
  bool isRetriggered() const { return any(&tOfTrigger::hasCount) || any(&tOfTrigger::isRepeated); }
  bool exist() const { return isRetriggered() || any(&tOfTrigger::isAnalog) || any(&tOfTrigger::hasWindow); }

  // Names the first kind of them, behind what the error has already.
  void refuse(tError& error, tStatus2& status) const {
    // The attribute is a pointer to a member of deduced type because count, type and window differ
    // in theirs; that member is itself a pointer, hence the second dereference.
    const auto name = [&](bool (tOfTrigger::*test)() const, auto tOfTrigger::*attribute) {
      for (const tOfTrigger& trigger : triggers)
        if ((trigger.*test)()) error.attribute(*(trigger.*attribute), kUsageHeader);
    };
    // Only one kind is named: with a count of 5 on an analog edge, the error lists the count and
    // leaves out the type.
    if (isRetriggered()) {
      name(&tOfTrigger::hasCount, &tOfTrigger::count);
      name(&tOfTrigger::isRepeated, &tOfTrigger::repeats);
    } else if (any(&tOfTrigger::isAnalog)) {
      name(&tOfTrigger::isAnalog, &tOfTrigger::type);
    } else {
      name(&tOfTrigger::isActive, &tOfTrigger::window);
    }
    error.raise(status);
  }
};

void tBRXChassisAITimingExpert::selectTransferMode(tStatus2& status) {
  const f64 scanRateLimit = findScanRateLimit(status);
  // The first channel with a mode set by the user speaks for the whole task; the result is then
  // written to all channels.
  std::optional<i32> wanted;
  for (const auto& channel : owner->channels.getAll())
    if (!wanted && isSetByUser(channel->transferCondition)) wanted = channel->transferCondition.getRequestedValue();

  tError unsupported(kErrorTransferModeNotSupported);
  // `hasAll` stays true when no module has channels, so it means something only together with
  // `hasAny`.
  bool hasAny = false, hasAll = true;
  for (const auto* module : withChannels(kAnyModule)) {
    const bool hasMemory = module->getCaps()->analogInput->retrigger;
    hasAny |= hasMemory;
    hasAll &= hasMemory;
    if (!hasMemory && wanted) unsupported.value(module->getDevice(), kUsageDevice);
  }
  if (hasAny && !hasAll && wanted.value_or(kScanByScan) != kScanByScan)
    unsupported.allowed<i32>(kInputTransferCondition, *wanted, {kScanByScan}).raise(status);
  const i32 mode = hasAny && hasAll ? chooseTransferMode(wanted, scanRateLimit, status) : kScanByScan;
  // After an error the flag, the channels and the modules keep what they had before.
  if (status.isFatal()) return;

  isPerChannelMode = mode == kPerChannelMode;
  for (const auto& channel : owner->channels.getAll()) channel->transferCondition.setCoercedValue(mode, status);
  // Modules without channels are told too, so none keeps the flag of an earlier analysis.
  for (const tModule& module : groupedModules) module.timing->setChannelModeFlag(isPerChannelMode);
}

// Hz; above it the slowest module can't hand over a scan in each period.
f64 tBRXChassisAITimingExpert::findScanRateLimit(tStatus2& status) {
  // Stays at the maximum if no module with channels has a tick table; then no rate is too fast.
  f64 limit = std::numeric_limits<f64>::max();
  for (const auto& [timing, kind, channelCount] : groupedModules) {
    if (channelCount == 0) continue;
    const tConverterRecord& converter = *timing->getCaps()->analogInput->converter;
    const u32 code = timing->getUserADCTimingCode(status) == kHighResolutionCode ? kHighResolutionCode : kHighSpeedCode;
    const tConversionMode* mode = converter.modes ? findCapsRecordByID(converter.modes->modes, code, status) : nullptr;
    if (converter.scanTicks.empty()) continue;
    // The table's entry n - 1 is for n channels. The break below must come before the lookup, or a
    // larger count would read past its end.
    if (channelCount > converter.scanTicks.size()) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) break;
    const u32 step = mode ? mode->step : 1;
    // Ticks are rounded up to whole steps: 1,001 ticks with a step of 4 become 1,004, which at a
    // timebase of 10.04 MHz allows 10,000 Hz.
    limit = std::min(limit, timing->getCaps()->timebases->rate / (ceilToU32(static_cast<f64>(converter.scanTicks[channelCount - 1]) / step) * step));
  }
  return limit;
}

// Where all modules have a memory.
i32 tBRXChassisAITimingExpert::chooseTransferMode(std::optional<i32> wanted, f64 scanRateLimit, tStatus2& status) {
  const auto own = [&](auto key) { return needAttribute(attributes, key, status); };
  const tModeNeeds needs{{{own(kStartTriggerType), own(kStartTriggerCount), &startRepeats, own(kStartTriggerWindow)},
                          {own(kReferenceTriggerType), own(kReferenceTriggerCount), &referenceRepeats, own(kReferenceTriggerWindow)}}};
  const f64k rate = sampleClock.getRequestedRate(status);
  // The needs hold pointers from needAttribute, which may be null after a failure, so nothing may
  // test them before this return.
  if (status.isFatal()) return kScanByScan;
  // An unknown rate never forces the mode, and one equal to the limit can still be scanned.
  const bool isTooFast = rate.known && rate.value > scanRateLimit, isFinite = sampleMode.getRequestedValue() == kFinite;
  tError tooFast(kErrorRateTooHigh);
  if (isTooFast) tooFast.property(kSampleRate, kUsageListedProperty).value(rate.value, kUsageConflictingValue).value(scanRateLimit, kUsageMaximum);
  const auto nameContinuous = [](tError&& error) -> tError& {
    return error.property(kSampleMode, kUsageListedProperty).enumeration(kSampleMode, kContinuous, kUsageConflictingValue);
  };

  // With no wish from the user, scanning is preferred, and the memory is used only if the rate or
  // a trigger demands it. Such a task must be finite; if it isn't, the error blames the rate first
  // and the triggers only when the rate fits.
  if (!wanted) {
    if (!isTooFast && !needs.exist()) return kScanByScan;
    if (!isFinite && isTooFast) nameContinuous(std::move(tooFast)).raise(status);
    if (!isFinite && !isTooFast) needs.refuse(nameContinuous(tError(kErrorConflictingAttributes)), status);
    return kPerChannelMode;
  }
  if (*wanted == kPerChannelMode) {
    if (!isFinite) nameMode(tError(kErrorConflictingAttributes), kPerChannelMode).attribute(sampleMode, kUsageHeader).raise(status);
  } else if (*wanted != kScanByScan) {
    tError(kErrorTransferModeNotSupported).allowed<i32>(kInputTransferCondition, *wanted, {kScanByScan, kPerChannelMode}).raise(status);
  } else if (needs.exist()) {
    needs.refuse(nameMode(tError(kErrorConflictingAttributes), kScanByScan), status);
  } else if (isTooFast) {
    tooFast.property(kInputTransferCondition, kUsageHeader).enumeration(kInputTransferCondition, kScanByScan).raise(status);
  }
  return *wanted;
}

void tBRXChassisAITimingExpert::resolveRetriggering(tStatus2& status) {
  triggerCount = 0;
  triggerWindow = retriggerWindow = kNoWindow;
  // Beyond this point a module with channels and a memory exists, as the mode is chosen only then;
  // so the lookup below isn't null and the channel count isn't 0.
  if (status.isFatal() || !isPerChannelMode) return;

  // A word holds two samples, and each record takes one word more.
  const tRetriggerRecord& memory = *findFirstWithChannels(kAnyModule)->getCaps()->analogInput->retrigger;
  const f64 mostChannels = std::ranges::max(groupedModules, {}, &tModule::channelCount).channelCount;
  // The fullest module sets the bound. With 1,024 words and 3 channels it is 1,023 * 2 / 3 = 682
  // samples.
  const u64 samples = samplesPerChannel.getRequestedValue(), mostSamples = floorToU32((memory.memorySize - 1.0) * 2 / mostChannels);
  if (samples < memory.minimumSamples || samples > mostSamples)
    return tError(kErrorUnsupportedValue).outside<u64>(kSamplesPerChannel, samples, memory.minimumSamples, mostSamples).raise(status);
  // 100 samples of 3 channels take 150 + 1 = 151 words, so 1,024 words hold 6 records. The range
  // check above ensures that at least one fits.
  const f64 recordSize = std::ceil(static_cast<f64>(samples) * mostChannels / 2) + 1;
  const u32 mostTriggers = std::min(memory.maximumTriggerCount, floorToU32(memory.memorySize / recordSize));

  const i32 startType = triggers.start.getTriggerType(status), referenceType = triggers.reference.getTriggerType(status);
  if (startType != kNone && referenceType != kNone)
    return tError(kErrorTwoTriggersInMemory)
        .header(kUsageHeader)
        .property(kReferenceTriggerType, kUsageListedProperty)
        .value(referenceType)
        .property(kStartTriggerType, kUsageListedProperty)
        .value(startType)
        .raise(status);
  triggerCount = 1;
  if (startType == kNone && referenceType == kNone) return;

  const bool isStart = startType != kNone;
  // The cast gives both arms of the conditional one type, their common base.
  tChassisTriggerHolder& trigger = isStart ? static_cast<tChassisTriggerHolder&>(triggers.start) : triggers.reference;
  triggerWindow = trigger.getTriggerWindow(status);
  retriggerWindow = trigger.getRetriggerWindow(status);
  if (auto* count = needAttribute(attributes, isStart ? kStartTriggerCount : kReferenceTriggerCount, status))
    resolveTriggerCount(mostTriggers, *count, isStart ? startRepeats : referenceRepeats, status);
}

// A count of 0 leaves it to the repeat enable: as many as fit, or one.
void tBRXChassisAITimingExpert::resolveTriggerCount(u32 maximum, tAttribute<u32>& count, tAttribute<u32>& repeats, tStatus2& status) {
  if (count.getRequestedValue() > maximum)
    return tError(kErrorUnsupportedValue).outside<u32>(count.getID(), count.getRequestedValue(), 0, maximum).raise(status);
  const u32 wanted = isSetByUser(count) ? count.getRequestedValue() : 0;
  const bool wantsRepeats = isSetByUser(repeats) && repeats.getRequestedValue() != 0;
  const auto conflict = [&] {
    tError error(kErrorConflictingAttributes);
    error.header(kUsageHeader).newline().property(repeats.getID(), kUsageListedProperty);
    error.enumeration(repeats.getID(), static_cast<i32>(repeats.getRequestedValue())).newline();
    return error;
  };
  // Repeating needs room for two records; the error names the samples per channel because they set
  // a record's length.
  if (wantsRepeats && maximum == 1) return conflict().attribute(samplesPerChannel).raise(status);
  // Only explicit settings clash: repeats on with a count of 1, or repeats off with a count above
  // 1.
  if (isSetByUser(repeats) && (wantsRepeats ? wanted == 1 : wanted > 1))
    return conflict().property(count.getID(), kUsageListedProperty).enumeration(count.getID(), static_cast<i32>(wanted)).raise(status);

  // If 6 records fit, a count of 4 gives 4, repeats without a count give 6, and neither gives 1.
  // The repeat enable then follows the count, so a count of 4 alone turns it on.
  triggerCount = wanted != 0 ? wanted : wantsRepeats ? maximum : 1;
  count.setCoercedValue(triggerCount, status);
  repeats.setCoercedValue(triggerCount > 1, status);
}
}
