/*
 * Finds the excitation record that best fits a channel's attributes, together with the factors for
 * scaling its readings. `computeExcitation` drops the records excluded for the measurement,
 * chooses by source and, for an internal source, by quantity and level, and leaves the result in
 * `choice`. `verify` dereferences that choice and compares it with the scan's, so it must come
 * afterwards. When a request cannot be met, the refusal lists the values that the remaining
 * records would allow.
 */
#include "tAIExcitationSubExpert.h"
#include "attributeAccess.h"
#include "codeTable.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
using tOrigin = tExcitationOrigin;
using tRecordSpan = std::span<const tExcitationRecord* const>;

constexpr i32 kErrorBridgeNeedsScaling = -201127, kErrorExcitationsDiffer = -200257;
// Read in both directions: from attribute to record kind when choosing, and back when a refusal
// lists the quantities.
constexpr tCodeRow<i32> kQuantities[] = {{kVoltage, kVoltageQuantity}, {kCurrent, kCurrentQuantity}};

tTolerantF64 about(f64 value) { return {value, kEqualityTolerance}; }

// The key is an input or a usage depending on the kind of exclusion; a kind not listed here
// excludes nothing.
bool isExcluded(const tExcitationExclusion& exclusion, const tMeasurement& measurement) {
  switch (exclusion.kind) {
    case tExcitationExclusion::kPositiveInput:
      return exclusion.key == measurement.channel->positiveInput;
    case tExcitationExclusion::kNegativeInput:
      return exclusion.key == measurement.channel->negativeInput;
    case tExcitationExclusion::kUsage:
      return exclusion.key == static_cast<u32>(measurement.usage);
  }
  return false;
}

// Exclusions are matched by the address of the record, so they must point into the same table. The
// table's order is kept, and it decides which of several equal records the searches below return.
tVector<const tExcitationRecord*> listAllowed(const tExcitationTable& table, const tMeasurement& measurement, tStatus2& status) {
  tVector<const tExcitationRecord*> allowed;
  for (const tExcitationRecord* record : table.excitations) {
    const auto takesIt = [&](const tExcitationExclusion& exclusion) { return exclusion.excitation == record && isExcluded(exclusion, measurement); };
    if (std::ranges::none_of(table.exclusions, takesIt)) allowed.push_back(record);
  }
  allowed.checkAllocation(status);
  return allowed;
}

const tExcitationRecord* findByOrigin(tRecordSpan records, tOrigin origin) {
  const auto found = std::ranges::find(records, origin, &tExcitationRecord::origin);
  return found == records.end() ? nullptr : *found;
}

bool isInternal(const tExcitationRecord& record, u16 quantity) { return record.origin == tOrigin::kInternal && record.value.kind == quantity; }

// A stated limit may lie above the highest level. With a limit of 10 and a highest level of 5, a
// request for 8 is accepted and rounded down to 5; without the limit it would be refused.
f64 getMaximum(const tExcitationTable& table, tRecordSpan allowed, u16 quantity) {
  const tExcitationRecord* limit = quantity == kVoltageQuantity ? table.maximumVoltage : table.maximumCurrent;
  if (limit && limit->origin != tOrigin::kUnset) return limit->value.toF64();
  f64 largest = 0.0;
  for (const tExcitationRecord* record : allowed) largest = std::max(largest, record->value.toF64());
  return largest;
}

enum tSide : i32 { kAtMost = -1, kAtLeast = 1 };
// Multiplying by the side's sign lets one comparison serve both directions. For 6 among 2.5, 5 and
// 10, `kAtMost` compares -2.5, -5 and -10 with -6, keeps the first two and ends at 5; `kAtLeast`
// ends at 10. The tolerance lets a level match despite rounding.
const tExcitationRecord* findNearest(tRecordSpan allowed, u16 quantity, tSide side, f64 wanted) {  // of equal ones the last
  const tExcitationRecord* nearest = nullptr;
  const auto outward = [sign = static_cast<f64>(side)](f64 value) { return sign * value; };
  for (const tExcitationRecord* record : allowed) {
    const f64 value = outward(record->value.toF64());
    if (isInternal(*record, quantity) && value >= about(outward(wanted)) && (!nearest || value <= outward(nearest->value.toF64()))) nearest = record;
  }
  return nearest;
}

// A record without excitation adds both internal and none to the list, since `chooseInternal`
// accepts it for a level of 0.
void refuseSource(i32 requested, tRecordSpan allowed, tStatus2& status) {
  tVector<i32> sources;
  for (const tExcitationRecord* record : allowed) {
    if (record->origin == tOrigin::kUnset) status.setCode(kStatusUnexpected, "kvovru");
    addToSet(sources, record->origin == tOrigin::kExternal ? kExternal : kInternal);  // an internal source of 0 is none
    if (record->origin == tOrigin::kNone) addToSet(sources, kNone);
  }
  refuseValue(kExcitationSource, requested, sources, status);
}

void refuseQuantity(i32 requested, tRecordSpan allowed, tStatus2& status) {
  tVector<i32> quantities;
  for (const tExcitationRecord* record : allowed)
    if (record->origin == tOrigin::kInternal) addToSet(quantities, valueOf(kQuantities, record->value.kind, kStatusUnexpected, status));
  refuseValue(kExcitationVoltageOrCurrent, requested, quantities, status);
}

// Zero is listed only if there is a record without excitation to stand for it.
void refuseLevel(f64 requested, tRecordSpan allowed, u16 quantity, tStatus2& status) {
  tVector<f64> levels;
  for (const tExcitationRecord* record : allowed) {
    if (isInternal(*record, quantity)) addToSet(levels, record->value.toF64());
    if (record->origin == tOrigin::kNone) addToSet(levels, 0.0);
  }
  refuseValue(kExcitationValue, requested, levels, status);
}
}

void tAIExcitationSubExpert::initialize(tZEBAttributeMap& attributes, const tFrontEndRecord& newFrontEnd, tStatus2& status) {
  frontEnd = &newFrontEnd;
  attributes.add(std::tie(actualValue, dcOrAC, source, value, voltageOrCurrent, idleBehavior, isUsedForScaling), status);
}

// A microphone's quantity defaults to current, but one that the user has set is left alone. The
// expert state marks a value pushed from here, so only that one is reset when the channel is no
// longer a microphone's.
void tAIExcitationSubExpert::computeExcitation(const tMeasurement& measurement, tStatus2& status) {
  if (status.isFatal()) return;
  if (measurement.usage == tUsage::kMicrophone) {
    if (voltageOrCurrent.getRequestedValue() == kVoltage && !isSetByUser(voltageOrCurrent)) pushValue(voltageOrCurrent, kCurrent, status);
  } else if (voltageOrCurrent.getState() == nKVVIQ200::kStateExpert) {
    voltageOrCurrent.resetToDefault(status);  // the channel was a microphone's before
  }

  // Current measurements bypass the table even if the module has one. Unless the current is
  // measured as a voltage, the record's scale serves as both factors.
  const tCurrentRecord* current = measurement.kind == tMeasurementClass::kCurrent ? frontEnd->current : nullptr;
  if (frontEnd->excitation && !current) {
    chooseFromTable(measurement, status);
  } else {
    choice = {&kNoExcitation};
    if (current && !current->isMeasuredAsVoltage) choice = {&kNoExcitation, true, current->scale, current->scale};
    value.setCoercedValue(0.0, status);
  }
  checkIdleBehavior(status);
}

void tAIExcitationSubExpert::chooseFromTable(const tMeasurement& measurement, tStatus2& status) {
  const bool isBridge = measurement.kind == tMeasurementClass::kBridge;
  choice = {.isScaling = isBridge || measurement.kind == tMeasurementClass::kResistive, .requestedFactor = value.getRequestedValue()};
  const tRecords allowed = listAllowed(*frontEnd->excitation, measurement, status);
  // If a single record is left and the user has set no value, its level replaces the attribute's
  // default, which might not match it.
  const f64 wanted = allowed.size() == 1 && !isSet(value) ? allowed.front()->value.toF64() : value.getRequestedValue();
  const tExcitationRecord* chosen = chooseBySource(allowed, wanted, status);
  if (status.isFatal()) return;

  choice.record = chosen;
  // An external level is known only from the user, so it is taken as given. An internal one comes
  // from the record: asking for 6 V among 2.5, 5 and 10 V gives an actual factor of 5 and leaves
  // the requested factor at 6.
  choice.actualFactor = chosen->origin == tOrigin::kExternal ? wanted : chosen->origin == tOrigin::kInternal ? chosen->value.toF64() : 0.0;
  value.setCoercedValue(choice.actualFactor, status);
  // Only an explicit refusal of scaling is an error; an attribute that is not set passes.
  if (isBridge && isSet(isUsedForScaling) && !isUsedForScaling.getRequestedValue()) status.setCode(kErrorBridgeNeedsScaling, "kvovru");
  // This comes after the coercion, so a measured value changes both factors while the value
  // attribute still shows the chosen level.
  if (isSet(actualValue)) choice.requestedFactor = choice.actualFactor = actualValue.getValue(status);  // the user has measured it
}

// A source that is unknown or has no matching record leaves `chosen` null and ends in the refusal.
const tExcitationRecord* tAIExcitationSubExpert::chooseBySource(const tRecords& allowed, f64 wanted, tStatus2& status) const {
  const auto quantity = static_cast<u16>(codeOf(kQuantities, voltageOrCurrent.getRequestedValue(), kStatusUnexpected, status));
  if (status.isFatal()) return nullptr;
  const i32 requested = source.getRequestedValue();
  if (requested == kInternal) return chooseInternal(allowed, quantity, wanted, status);
  const tExcitationRecord* chosen = nullptr;
  if (requested == kExternal) chosen = findByOrigin(allowed, tOrigin::kExternal);
  if (requested == kNone) chosen = findByOrigin(allowed, tOrigin::kNone);
  if (!chosen) refuseSource(requested, allowed, status);
  return chosen;
}

const tExcitationRecord* tAIExcitationSubExpert::chooseInternal(const tRecords& allowed, u16 quantity, f64 wanted, tStatus2& status) const {
  const tExcitationTable& table = *frontEnd->excitation;
  const tExcitationRecord* none = findByOrigin(allowed, tOrigin::kNone);
  const bool hasQuantity = std::ranges::any_of(allowed, [&](const tExcitationRecord* record) { return isInternal(*record, quantity); });
  // A missing quantity is tolerated when the record without excitation is the only one left: a
  // request for 0 then succeeds, and any other level is refused further down.
  if (!hasQuantity && !(none && allowed.size() == 1)) {
    refuseQuantity(voltageOrCurrent.getRequestedValue(), allowed, status);
    return nullptr;
  }

  // A sensor gets no more than was asked for; only currents from the module's default on are rounded up.
  const tExcitationRecord* chosen = nullptr;
  if (about(wanted) == 0.0) {
    chosen = none;
  } else if (wanted > 0.0 && about(wanted) <= getMaximum(table, allowed, quantity)) {
    // With currents of 2, 4 and 10 mA and a default of 4 mA, 5 mA becomes 10 mA but 3 mA becomes 2
    // mA. If a stated limit of 12 mA admits 11 mA, nothing lies above it and the next line falls
    // back to 10 mA.
    if (quantity == kCurrentQuantity && table.defaultCurrent && about(wanted) >= table.defaultCurrent->value.toF64())
      chosen = findNearest(allowed, quantity, kAtLeast, wanted);
    if (!chosen) chosen = findNearest(allowed, quantity, kAtMost, wanted);
  }
  if (!chosen) refuseLevel(value.getRequestedValue(), allowed, quantity, status);
  return chosen;
}

// Looks at the whole table, not just the records allowed for this measurement. Switching off needs
// a record without excitation and at least one other; a module without a table is refused as well.
void tAIExcitationSubExpert::checkIdleBehavior(tStatus2& status) const {
  if (idleBehavior.getRequestedValue() != kIdleSwitchedOff) return;
  const tRecordSpan all = frontEnd->excitation ? frontEnd->excitation->excitations : tRecordSpan();
  const bool canSwitchOff = all.size() > 1 && findByOrigin(all, tOrigin::kNone);
  if (!canSwitchOff) refuseValue<i32>(kExcitationIdleBehavior, kIdleSwitchedOff, {kIdleHeld}, status);
}

void tAIExcitationSubExpert::verify(bool isFirstChannel, const tExcitationRecord*& ofScan, tStatus2& status) const {
  if (status.isFatal()) return;
  const tExcitationRecord& own = *choice.record;
  // With excitation per channel, each channel replaces the scan's record by its own, so the
  // comparison below cannot fail.
  if (isFirstChannel || (frontEnd->excitation && frontEnd->excitation->isPerChannel)) ofScan = &own;
  if (ofScan == &own || !frontEnd->excitation) return;

  tError error(kErrorExcitationsDiffer);
  error.header();
  // Having chosen a different record is already the error; these tests only decide which
  // attributes the message names.
  if (own.origin != ofScan->origin || about(own.value.toF64()) != ofScan->value.toF64()) error.newline().attribute(source).newline().attribute(value);
  if (own.value.kind != ofScan->value.kind) error.newline().attribute(voltageOrCurrent);
  error.raise(status);
}
}
