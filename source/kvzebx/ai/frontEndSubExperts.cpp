/*
 * Turns the user's attributes for coupling, bridge, resistance and filter into the fields of a
 * front end's channel record. Each sub-expert registers its attributes in initialize and keeps a
 * pointer to the capability record, so that call has to come first and the record has to outlive
 * the sub-expert. The buildChannelSettings methods then check the requests against the
 * capabilities, coerce attributes that depend on one another and write the codes. Values that
 * don't fit end in an error in status, often one that lists what is allowed.
 */
#include "frontEndSubExperts.h"
#include "capabilityLookups.h"
#include "codeTable.h"
#include "tTVRQ632Enums.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorCouplingContradictsInput = -201125, kErrorDCWithCurrentExcitation = -201172, kErrorCouplingNotSupported = -201498;
}

void tAICouplingSubExpert::initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, tStatus2& status) {
  input = &newInput;
  attributes.addAttribute(coupling, status);
}

void tAICouplingSubExpert::buildChannelSettings(tAIFrontEndChannelRecord& record, const tExcitationRecord& excitation, tStatus2& status) {
  static constexpr tCodeRow<i32> kIsACCoupled[] = {{kDC, 0}, {kAC, 1}};
  // Just these two couplings have a code here; another value ends in kStatusUnexpected.
  record.isACCoupled = codeOf(kIsACCoupled, coupling.getValue(status), kStatusUnexpected, status);
  // What follows concerns DC coupling alone, so an AC-coupled channel is finished.
  if (status.isFatal() || record.isACCoupled) return;

  static constexpr i32 kModelsThatNeedAC[] = {kModelThatNeedsAC, kModelWithStatus10761, kModelLimitedByAlternativeRate, kOtherModelThatNeedsAC};
  // External excitation and an internal voltage pass. The conflict needs an internal current on
  // one of the listed models.
  const bool feedsCurrent = excitation.origin == tExcitationOrigin::kInternal && excitation.value.kind == kCurrentQuantity;
  if (!feedsCurrent || std::ranges::count(kModelsThatNeedAC, input->model) == 0) return;
  tError error(kErrorDCWithCurrentExcitation);
  error.header();
  error.newline().property(kExcitationSource, kUsageListedProperty).enumeration(kExcitationSource, kInternal);
  error.newline().property(kExcitationValue, kUsageListedProperty).value(excitation.value.toF64());
  error.newline().attribute(coupling).raise(status);
}

void tAIBridgeSubExpert::initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, tStatus2& status) {
  input = &newInput;
  attributes.add(std::tie(gageType, configuration, bridge148, shuntSelect, nominalResistance), status);
}

tBridge tAIBridgeSubExpert::getConfiguration() const {
  // A value outside the four gives kNone, which is kept apart from kNoBridge, a configuration that
  // can be requested.
  switch (configuration.getRequestedValue()) {
    case kFullBridge:
      return tBridge::kFull;
    case kHalfBridge:
      return tBridge::kHalf;
    case kQuarterBridge:
      return tBridge::kQuarter;
    case kNoBridge:
      return tBridge::kNoBridge;
    default:
      return tBridge::kNone;
  }
}

std::optional<f64> tAIBridgeSubExpert::getCompletionResistance(tMeasurementClass kind) const {
  // The result is empty unless the option is in use, the front end measures the resistance and a
  // quarter bridge is requested. The access through bridge comes after isInUse.
  if (!isInUse(kind) || !input->frontEnd->bridge->measuresQuarterBridgeResistance || getConfiguration() != tBridge::kQuarter) return {};
  return nominalResistance.getRequestedValue();
}

void tAIBridgeSubExpert::buildChannelSettings(tAIFrontEndChannelRecord& record, tAttribute<tCIWString>& internalChannel, tAttribute<i32>& coupling,
                                              tStatus2& status) {
  // 120 ohms gives code 1 and 350 ohms code 2; other resistances end in kStatusNotSupportedValue.
  // No code may be 0, because checkExcitation reads 0 as no completion resistor.
  static constexpr tCodeRow<f64> kCompletionResistors[] = {{120.0, 1}, {350.0, 2}};
  record.bridge148 = bridge148.getValue(status);
  record.bridgeConfiguration = static_cast<i32>(getConfiguration());
  if (getConfiguration() == tBridge::kQuarter)
    record.quarterBridgeCompletion = codeOf(kCompletionResistors, nominalResistance.getRequestedValue(), kStatusNotSupportedValue, status);
  // Has to come before the next line, which reads the coupling that this call may have coerced.
  tieCoupling(internalChannel, coupling, status);
  record.isGroundCoupled = coupling.getCoercedValue() == kGround;
}

// Keeps the internal channel and the coupling in step. When both are set they are compared; when
// one is set the other follows it; when neither is set the channel measures the user's terminals.
void tAIBridgeSubExpert::tieCoupling(tAttribute<tCIWString>& internalChannel, tAttribute<i32>& coupling, tStatus2& status) const {
  static constexpr tCodeRow<std::u16string_view> kCouplings[] = {{kGroundInput, kGround}, {kOwnInput, kDC}};
  const i32 wanted = coupling.getValue(status);
  const tCIWString& selected = internalChannel.getValue(status);
  if (status.isFatal()) return;
  if (isSet(coupling) && isSet(internalChannel)) {
    // Ground coupling together with "_external_channel" is refused, for instance, because its row
    // asks for "_aignd_vs_aignd".
    for (const auto& pair : kCouplings)
      if (wanted == pair.code && selected != pair.value) status.setCode(kErrorCouplingContradictsInput, "kvovru");
  } else if (isSet(coupling)) {
    // Ground is the one coupling that moves the input; the others leave it at the user's
    // terminals.
    internalChannel.setCoercedValue(wanted == kGround ? kGroundInput : kOwnInput, status);
    if (wanted == kAC && input->model == kP4450Model) tError(kErrorCouplingNotSupported).allowed<i32>(kCoupling, kAC, {kDC}).raise(status);
  } else {
    if (!isSet(internalChannel)) internalChannel.setCoercedValue(kOwnInput, status);
    // The coupling follows the input: "_external_channel" gives kDC and "_aignd_vs_aignd" gives
    // kGround. An input without a row ends in kStatusNotSupportedValue.
    coupling.setCoercedValue(codeOf(kCouplings, selected.view(), kStatusNotSupportedValue, status), status);
  }
}

// The completion resistors of the OV-P4450 don't take its highest excitation.
void tAIBridgeSubExpert::checkExcitation(const tAIFrontEndChannelRecord& record, const tExcitationRecord& excitation, tStatus2& status) const {
  constexpr tScaledDecimal kTooHigh{10};
  // Depends on buildChannelSettings having run, since the resistor's code is taken from the
  // record.
  if (status.isFatal() || input->model != kP4450Model || record.quarterBridgeCompletion == 0) return;
  // The test is for equality with 10, and for internal excitation only.
  if (excitation.origin == tExcitationOrigin::kInternal && equalScaledDecimal(excitation.value, kTooHigh, status))
    tError(kErrorConflictingAttributes).attribute(nominalResistance).property(kExcitationValue, kUsageHeader).value(kTooHigh.toF64()).raise(status);
}

void tAIResistanceSubExpert::initialize(tZEBAttributeMap& attributes, const tFrontEndRecord& frontEnd, tStatus2& status) {
  // buildChannelSettings dereferences this pointer without a test, so it may be called only for a
  // front end that has a resistance record.
  resistance = frontEnd.resistance;
  attributes.addAttribute(wireCount, status);
}

void tAIResistanceSubExpert::buildChannelSettings(tAIFrontEndChannelRecord& record, tUsage usage, tStatus2& status) const {
  tVector<i32> supported;
  for (const i32 wires : {2, 3, 4})
    if (testCapsMaskBit(*resistance, wires, usage, status)) supported.push_back(wires);
  if (std::ranges::count(supported, wireCount.getRequestedValue()) != 0)
    record.resistanceCode = wireCount.getRequestedValue();
  else
    refuseValue(kResistanceConfiguration, wireCount.getRequestedValue(), supported, status);
}

void tAIFilterSubExpert::initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, tStatus2& status) {
  input = &newInput;
  attributes.add(std::tie(enable, cutoff), status);
}

bool tAIFilterSubExpert::hasCutoffs() const {
  const tConversionModes* modes = input->converter->modes;
  // Cutoffs come from two sources, the front end's own list or the modes of the converter, and one
  // of them is enough.
  return !input->frontEnd->filterCutoffs.empty() || (modes && modes->filterCount != 0);
}

void tAIFilterSubExpert::verify(bool isFirstChannel, u32& isScanFiltered, tStatus2& status) {
  // Front ends without a common filter let the channels differ, so there is nothing to compare.
  if (status.isFatal() || !input->frontEnd->hasCommonFilter) return;
  const u32 own = enable.getValue(status);
  // The first channel sets the value for the scan, so the caller has to begin with it and pass the
  // same variable for the others. If the first has 1 and the second 0, the second raises
  // kErrorValuesDiffer.
  if (isFirstChannel) isScanFiltered = own;
  if (own != isScanFiltered) tError(kErrorValuesDiffer).property(kFilterEnable).enumeration(kFilterEnable, static_cast<i32>(own)).raise(status);
}

void tAIFilterSubExpert::buildChannelSettings(tAIFrontEndChannelRecord& record, tAttribute<i32>& timingMode, tStatus2& status) {
  record.isFiltered = enable.getValue(status);
  if (status.isFatal() || !hasCutoffs()) return;
  // Comes before the list is checked, because it may coerce the cutoff that the check then reads.
  if (input->converter->modes) followTimingMode(record, timingMode.getValue(status), status);

  const std::span<const f64> listed = input->frontEnd->filterCutoffs;
  if (listed.empty() || !record.isFiltered) return;
  // The comparison is exact: a cutoff close to a listed one is refused, not rounded to it.
  if (std::ranges::count(listed, cutoff.getValue(status)) != 0)
    record.filterCode = getFilterCode(status);
  else
    refuseValue<f64>(kFilterCutoff, cutoff.getRequestedValue(), {listed.begin(), listed.end()}, status);
}

// A mode of the converter may have a cutoff of its own. The clock has chosen one by now: "automatic" is none.
void tAIFilterSubExpert::followTimingMode(tAIFrontEndChannelRecord& record, i32 timingMode, tStatus2& status) {
  const u32 code = adcTimingModeToCode(timingMode, status);
  // Automatic and the codes below it name no particular mode, so they are refused before the
  // search.
  if (code <= kAutomaticCode) status.setCode(kStatusUnexpected, "kvovru");
  const tConversionMode* mode = findCapsRecordByID(input->converter->modes->modes, code, status);
  if (!mode) return;
  const bool hasCutoff = record.isFiltered && mode->rate != 0;
  const bool isUsersChoice = record.isFiltered && !input->frontEnd->filterCutoffs.empty();  // among those of the front end
  // With the filter on, a mode with rate 50 gives a cutoff of 50. With rate 0 the requested cutoff
  // stays if the front end lists cutoffs, and is 0 otherwise; with the filter off it is 0 too.
  cutoff.setCoercedValue(hasCutoff ? mode->rate : isUsersChoice ? cutoff.getRequestedValue() : 0.0, status);
  // getFilterCode reads the cutoff back from the attribute, so the coercion above has to come
  // first.
  if (hasCutoff) record.filterCode = getFilterCode(status);
}

u32 tAIFilterSubExpert::getFilterCode(tStatus2& status) {
  // Conversion codes are worked out for these two models only; for others the status turns fatal
  // and the result is 0.
  if (input->model != kP4410Model && input->model != kP4450Model) status.setCode(kStatusNotSupported, "kvovru");
  const f64 frequency = cutoff.getValue(status);
  return status.isFatal() ? 0 : nKVOVP100::tTVRQ632Enums::getConversionRateCode(frequency);
}
}
