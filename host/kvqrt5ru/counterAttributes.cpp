/*
 * Builds the attribute sets behind a counter device, its timing and its channels. Constant tables
 * list the keys of each kind, and every key carries an ID and a function that makes an attribute
 * of the right value type. create walks the tables of one kind, gives each attribute its owner and
 * sorts the set by ID, on which the binary search in find relies. An attribute missing from its
 * table does not exist for the experts: find gives null for it, and get must not be called with
 * its key.
 */
#include "counterAttributes.h"
#include <algorithm>
#include <span>

namespace nKVQRT5X100 {
using namespace nKVRVTA100;
using nKVVIQ200::tAttributeBase;

namespace {
// Has the same signature for every value type, so that one table can hold pointers to all its
// instances.
template <class T>
std::unique_ptr<tAttributeBase> makeAttribute(u32 id) {
  return std::make_unique<nKVVIQ200::tAttribute<T>>(id);
}

struct tKey {
  // Implicit, so that the tables can list plain keys of different value types. The type lives on
  // in the function pointer: kSampleClockSource, a key of tCIWString, gets
  // makeAttribute<tCIWString>. The cast in get relies on this, since it derives the type from the
  // same key.
  template <class K>
  constexpr tKey(tAttributeKey<K> key) : id(key), make(&makeAttribute<typename tAttributeKey<K>::tValue>) {}
  u32 id;
  std::unique_ptr<tAttributeBase> (*make)(u32 id);
};

// clang-format off
constexpr tKey kDeviceKeys[] = {
    kInputBufferSize, kInputOnboardBufferSize, kOutputBufferSize, kOutputOnboardBufferSize, kOverwriteMode, kInputWaitMode, kInputWaitTime,
    kRegenerationMode, kOutputWaitMode, kOutputWaitTime, kDevice8985};

constexpr tKey kTimingKeys[] = {
    kSampleTimingType, kSampleMode, kSamplesPerChannel, kSampleRate, kSampleClockSource, kSampleClockEdge, kSampleClockExports,
    kSampleTimebaseRate, kSampleTimebaseSource, kSampleTimebaseEdge, kReferenceTimebaseRate, kReferenceTimebaseSource, kSignalID, kSignalKind,
    kInputTransferBlockSize, kOutputTransferBlockSize, kWatchdogInteraction,
    kStartTriggerType, kStartTriggerSource, kStartTriggerEdge, kRetriggerable, kPauseTriggerType, kPauseTriggerSource, kPauseTriggerLevel,
    kArmStartType, kArmStartSource, kArmStartEdge, kSampleClockTerminal, kStartTriggerTerminal, kArmStartTerminal,
    kTiming5911, kTiming5912, kTiming5967, kTiming6250, kTiming8814, kTiming8941, kTiming8942, kTiming8943, kTiming8986, kTiming9554, kTiming9555,
    kTiming10593, kTiming12028, kTiming12029, kTiming12160};
// A filter stands for five attributes, so these four add twenty to the set.
constexpr tFilterKeys kTimingFilters[] = {kSampleClockFilter, kStartTriggerFilter, kPauseTriggerFilter, kArmStartFilter};

// A channel gets the attributes of all inputs and outputs at once, since its use is not yet known
// when the set is made.
constexpr tKey kChannelKeys[] = {
    kChannelType, kCounterUsage, kCounterOutputUsage, kPhysicalChannel, kChannel6438, kDevice11976,
    // all inputs
    kCounterMaximum, kCounterMinimum, kCounterTransferMechanism, kCounterTransferCondition, kCounterBulkTransferCount, kCounterBulkTransferSize,
    kCounterTimebaseSource, kCounterTimebaseEdge, kCounterTimebaseRate, kCounter328, kCounter329, kCounter336, kCounter8620, kCounter8761,
    kCounter11984, kCounter11985, kCounter11986,
    // their measurements
    kCountInput.terminal, kCountDirectionInput.terminal, kCountResetInput.terminal, kCountDirection, kCountInitialValue, kCountEdge,
    kCountResetEnable, kCountResetValue, kCountResetEdge,
    kPeriodInput.terminal, kPeriodUnits, kPeriodEdge, kPeriodMethod, kPeriodMeasurementTime, kPeriodDivisor,
    kFrequencyInput.terminal, kFrequencyUnits, kFrequencyEdge, kFrequencyMethod, kFrequencyMeasurementTime, kFrequencyDivisor,
    kPulseWidthInput.terminal, kPulseWidthUnits, kPulseWidthEdge, kSemiPeriodTerminal, kSemiPeriodUnits, kSemiPeriodEdge,
    kTwoEdgeAuxiliaryTerminal, kTwoEdgeGateTerminal, kTwoEdgeUnits, kTwoEdgeFirstEdge, kTwoEdgeSecondEdge,
    kEncoderAInput.terminal, kEncoderBInput.terminal, kEncoderZInput.terminal, kEncoderType, kZIndexEnable, kZIndexValue, kZIndexPhase,
    kLengthUnits, kInitialPosition, kDistancePerPulse, kAngleUnits, kInitialAngle, kPulsesPerRevolution,
    kPulseTicksTerminal, kPulseTicksEdge, kPulseTimeTerminal, kPulseTimeUnits, kPulseTimeEdge,
    kPulseFrequencyTerminal, kPulseFrequencyUnits, kPulseFrequencyEdge,
    // all outputs
    kCounterOutputTimebaseSource, kCounterOutputTimebaseEdge, kCounterOutputTimebaseRate, kCounterOutputTransferMechanism,
    kCounterOutputTransferCondition, kCounterOutputBulkTransferCount, kCounterOutputBulkTransferSize, kCounterOutput659, kCounterOutput660,
    kCounterOutput661, kCounterOutput6414, kCounterOutput8813, kCounterOutput8959, kCounterOutput11977, kCounterOutput11979, kCounterOutput11987,
    // their pulses
    kPulseOutputTerminal, kPulseIdleLevel, kPulseFirstTicks, kPulseSecondTicks, kPulseInitialDelayTicks,
    kPulseOutputTimeUnits, kPulseFirstTime, kPulseSecondTime, kPulseTimeInitialDelay,
    kPulseOutputFrequencyUnits, kPulseFrequency, kPulseDutyCycle, kPulseInitialDelay};
constexpr tFilterKeys kChannelFilters[] = {
    kCounterTimebaseFilter, kCounterOutputTimebaseFilter, kCountInput.filter, kCountDirectionInput.filter, kCountResetInput.filter,
    kPeriodInput.filter, kFrequencyInput.filter, kPulseWidthInput.filter, kSemiPeriodFilter, kTwoEdgeFirstFilter, kTwoEdgeSecondFilter,
    kEncoderAInput.filter, kEncoderBInput.filter, kEncoderZInput.filter, kPulseTicksFilter, kPulseTimeFilter, kPulseFrequencyFilter};
// clang-format on

struct tKeysOfKind {
  std::span<const tKey> keys;
  std::span<const tFilterKeys> filters = {};
};
// Indexed by tKind, so the order must stay device, timing, channel. The device has no filters.
constexpr tKeysOfKind kKinds[] = {{kDeviceKeys}, {kTimingKeys, kTimingFilters}, {kChannelKeys, kChannelFilters}};

u32 idOf(const std::unique_ptr<tAttributeBase>& attribute) { return attribute->getID(); }
}

std::unique_ptr<tCounterAttributes> tCounterAttributes::create(tKind kind, nKVVIQ200::iAttributeOwner* owner, tStatus2& status) {
  std::unique_ptr<tCounterAttributes> made;
  tryAllocating(status, [&] {
    made = std::make_unique<tCounterAttributes>();
    // The owner is set as soon as the attribute is made, before anyone else can see it.
    const auto add = [&](const tKey& key) { made->all.emplace_back(key.make(key.id))->setOwner(owner); };
    for (const tKey& key : kKinds[kind].keys) add(key);
    for (const tFilterKeys& filter : kKinds[kind].filters)
      for (const tKey& key :
           std::initializer_list<tKey>{filter.enable, filter.minimumPulseWidth, filter.timebaseSource, filter.timebaseRate, filter.secondEnable})
        add(key);
    // IDs must be unique within a kind, tables and filters taken together: of two attributes with
    // one ID, find would reach just one.
    std::ranges::sort(made->all, {}, &idOf);
  });
  // If memory ran out halfway, the partly filled set is thrown away, so callers get a complete set
  // or null. An error already in status gives null as well.
  return status.isFatal() ? nullptr : std::move(made);
}

tAttributeBase* tCounterAttributes::find(u32 id) const {
  // The search stops at the first ID that is not smaller, which can be a different one. With the
  // IDs 3, 7 and 9, a search for 5 stops at 7 and the comparison turns that into null.
  const auto found = std::ranges::lower_bound(all, id, {}, &idOf);
  return found != all.end() && idOf(*found) == id ? found->get() : nullptr;
}

void tCounterAttributes::exportAll(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  // Writes by rising ID and stops writing at the first fatal error.
  for (const auto& attribute : all)
    if (!status.isFatal()) attribute->exportUserDesiredValue(writer, status);
}
}
