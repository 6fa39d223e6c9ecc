/*
 * Answers questions about a device's attributes from the description of its product. `initialize`
 * has to succeed first: it settles which product the device is and which one carries it, and sets
 * up the timing engine if the carrier has one. `getAttribute` then tries the general table and
 * those for the analog input, analog output and digital parts that the product has, and takes the
 * first answer. Counter attributes still open go to the timing engine if `usesTimingEngine` allows
 * it; what is left is refused with an error.
 */
#include "tAttributeReflector.h"
#include "errorCodes.h"
#include "nString.h"
#include <algorithm>

KV_REGISTER_CLASS(nKVOVR100::tAttributeReflector);

namespace nKVOVR100 {
static const tTimeSyncRecord* timeSyncOf(const tProductDescriptor& product) { return product.chassis ? product.chassis->timeSync : nullptr; }

// Divides the rate by the divisor at the same index as the name "MasterTimebase": 80,000,000 with
// a divisor of 4 gives 20,000,000. The shorter of the two lists bounds the search. No record, a
// `masterTimebase` of 0 or no such name means no answer.
static std::optional<f64> findMasterTimebaseRate(const tReflectedDevice& device) {
  const tTimebaseRecord* timebases = device.product->timebases;
  if (!timebases || timebases->masterTimebase == 0) return {};
  const std::size_t count = std::min(timebases->masterNames.size(), timebases->divisors.size());
  for (std::size_t i = 0; i < count; ++i)
    if (std::u16string_view(timebases->masterNames[i]) == u"MasterTimebase") return timebases->rate / timebases->divisors[i];
  return {};
}

// Of counters that the module itself has; those on its lines are the timing engine's.
template <auto tField>
static auto findCounterField(const tReflectedDevice& device) {
  const tCounterRecord* counters = device.product->counters;
  // With a count of 0 the null record yields no value, so `getAttribute` goes on and may ask the
  // timing engine for the same attribute.
  return fieldOf(counters && counters->counterCount > 0 ? counters : nullptr, tField);
}

// An entry that gives an empty value leaves the attribute to the later tables and the timing
// engine, whereas a 0 is an answer and ends the search. `kDeviceHasTimeEngine` looks at the
// carrier, the two counts after it at the product itself.
static constexpr tAttributeAnswer kAnswers[] = {
    {kDeviceTransferValue, [](const tReflectedDevice& device) { return fieldOf(device.product->transfer, &tTransferRecord::deviceValue); }},
    {kDeviceHasAnalogTrigger,
     [](const tReflectedDevice& device) { return device.product->analogInput && device.product->analogInput->analogTrigger; }},
    {kDeviceHasRouting, [](const tReflectedDevice& device) { return device.product->channels && *device.product->channels->routableRegistrar; }},
    {kDeviceMasterTimebase, [](const tReflectedDevice& device) { return fieldOf(device.product->timebases, &tTimebaseRecord::masterTimebase); }},
    {kDeviceMasterTimebaseRate, by<findMasterTimebaseRate>},
    {kDeviceAuxiliaryTimebase,
     [](const tReflectedDevice& device) {
       const tTimebaseRecord* timebases = device.product->timebases;
       // A record with a rate of 0 answers 0; without a record there is no answer.
       return timebases ? std::optional<u32>(timebases->auxiliaryRate != 0) : std::nullopt;
     }},
    {kDeviceAuxiliaryTimebaseRate,
     [](const tReflectedDevice& device) { return nonzero(fieldOf(device.product->timebases, &tTimebaseRecord::auxiliaryRate)); }},
    {kDevice10743, [](const tReflectedDevice&) { return 0; }},
    {kDeviceHasTimeEngine,
     [](const tReflectedDevice& device) { return fieldOf(timeSyncOf(*device.carrier), &tTimeSyncRecord::triggerCount).value_or(0) > 0; }},
    {kDeviceTimeTriggerCount,
     [](const tReflectedDevice& device) { return fieldOf(timeSyncOf(*device.product), &tTimeSyncRecord::triggerCount).value_or(0); }},
    {kDeviceTimestampCount,
     [](const tReflectedDevice& device) { return fieldOf(timeSyncOf(*device.product), &tTimeSyncRecord::timestampCount).value_or(0); }},
    {kDeviceTypicalCounterRate,
     [](const tReflectedDevice& device) { return nonzero(fieldOf(device.product->typicalRates, &tTypicalRates::counter)); }},
    {kDeviceInputTimingTypes,
     [](const tReflectedDevice& device) {
       const tCounterRecord* counters = device.product->counters;
       // `kUnclocked` needs a counter record whose count is 0; a product without such a record
       // doesn't get it.
       return listOffered({{true, kSampleClock}, {true, kOnDemand}, {counters && counters->counterCount == 0, kUnclocked}});
     }},
    {kDeviceCounterTimebaseRate, by<findCounterField<&tCounterRecord::timebaseRate>>},
    {kDeviceCounterTimebaseRateAlias, by<findCounterField<&tCounterRecord::timebaseRate>>},
    {kDeviceCounterResolution, by<findCounterField<&tCounterRecord::resolution>>},
    {kDeviceCounterResolutionAlias, by<findCounterField<&tCounterRecord::resolution>>}};

// Answered by the timing engine, unless a table above has an answer.
static constexpr u32 kCounterOutputIDs[] = {kDeviceCounterOutput9506,       kDeviceCounterOutputTriggers, kDeviceCounterOutput10657,
                                            kDeviceCounterOutput10658,      kDeviceCounterOutput12123,    kDeviceCounterOutput12138,
                                            kDeviceCounterOutputSampleModes};
// The last four are in `kAnswers` too, and get here only when the module has no counters of its
// own.
static constexpr u32 kCounterInputIDs[] = {kDeviceCounterInputTriggers,  kDeviceCounterInput10654,        kDeviceCounterInputSampleModes,
                                           kDeviceCounterTimebaseRate,   kDeviceCounterTimebaseRateAlias, kDeviceCounterResolution,
                                           kDeviceCounterResolutionAlias};

// Only the product's address is kept, so the descriptor has to outlive the reflector's use of it.
void tAttributeReflector::initialize(const tNString& hostName, const tGUID& newDevice, const tProductDescriptor& product, tStatus2& status) {
  tWString wideName;
  convertToWideString(hostName, wideName, status);
  tReflectedDevice found{identifyDevice(newDevice, wideName, status), wideName};
  if (status.isFatal()) return;
  found.product = &product;  // what the device itself has told holds
  if (product.chassis) found.carrier = &product;
  if (found.carrier->timingEngine) timingEngine.initialize(*found.carrier->timingEngine, status);
  // Assigned last, so that a failed first call leaves no product in `device` and `getAttribute`
  // keeps refusing.
  if (!status.isFatal()) device = found;
}

bool tAttributeReflector::usesTimingEngine(bool forOutput) const {
  const tProductDescriptor& product = *device.product;
  if (!device.carrier->timingEngine) return false;
  if (product.chassis) return true;
  const auto slots = device.carrier->chassis->slots;
  if (device.slotIndex >= slots.size() || !slots[device.slotIndex].hasCounters || !product.counters) return false;
  // Without a digital part the count decides: with 0 the engine serves outputs, with more than 0
  // inputs.
  if (!product.digital) return forOutput == (product.counters->counterCount == 0);
  const tPortDirection unusable = forOutput ? tPortDirection::kInput : tPortDirection::kOutput;
  // One port that isn't fixed to the opposite direction is enough: with nothing but input ports,
  // input attributes pass and output ones don't.
  return std::ranges::any_of(product.digital->ports, [&](const tPortRecord& port) { return port.direction != unusable; });
}

void tAttributeReflector::getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) {
  if (!device.product) status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
  if (status.isFatal()) return;
  using tAnswers = std::span<const tAttributeAnswer>;
  for (const tAnswers answers :
       {tAnswers(kAnswers), device.product->analogInput ? kAnalogInputAnswers : tAnswers(),
        device.product->analogOutput ? kAnalogOutputAnswers : tAnswers(), device.product->digital ? kDigitalAnswers : tAnswers()}) {
    const auto found = std::ranges::find(answers, attributeID, &tAttributeAnswer::attributeID);
    if (found != answers.end() && found->give(device, channel, receiver, status)) return;
  }
  const bool isOutput = std::ranges::count(kCounterOutputIDs, attributeID) > 0;
  if (!(isOutput || std::ranges::count(kCounterInputIDs, attributeID) > 0) || !usesTimingEngine(isOutput)) {
    status.setCode(kErrorDeviceAttributeNotAnswered, "kvovru");
    return;
  }
  tStatus2 dropped;  // the attribute counts as answered
  timingEngine.getAttribute(attributeID, channel, receiver, dropped);
  const bool isTriggerList = attributeID == kDeviceCounterInputTriggers || attributeID == kDeviceCounterOutputTriggers;
  // Has to come after the engine's answer, which it replaces with an empty list for a product that
  // works on demand only.
  if (device.product->isOnDemandOnly && isTriggerList) receiver.assign(nKVJOK100::tValue<tVector<i32>>(), status);
}
}
