/*
 * Turns the settings of one analog input into a front-end record for its module and a chain of
 * scaling expressions for the host. The sub-experts share one attribute table, and the methods
 * here run them in a fixed order. prepareForCompile settles excitation, range and sample format,
 * buildFrontEndChannelSettings checks the channel against the state of the scan and fills the
 * record, and buildInputExpression links the chain. Range and scaling are worked out again at each
 * request, because they depend on attributes that the steps themselves may change. Attributes that
 * do not apply here are looked up at the parent channel.
 */
#include "tBRXCartridgeAIChannelExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "capabilityLookups.h"
#include "rawFormats.h"
#include "tAIWiringSubExpert.h"
#include "tDefault.h"
#include "tGlobalDriverParameters.h"

namespace nKVOVX100 {
using nKVQYEL200::iInputProviderExpert;

namespace {
// One mode whose code translates to the custom timing mode is enough. A converter without a table
// of modes gives false.
bool hasCustomTimingMode(const tConversionModes* modes) {
  return modes && std::ranges::any_of(modes->modes, [](const tConversionMode& mode) {
           // Each code gets a status of its own, so a code that fails to translate is passed over
           // and its error never reaches the caller.
           tStatus2 unknownCode;
           return codeToADCTimingMode(mode.code, unknownCode) == kCustomADCTimingMode;
         });
}

// One product's thermocouples can be wired the wrong way round; a setting in the registry then turns their readings over.
bool areThermocouplesInverted(const tProductDescriptor& product, tStatus2& status) {
  constexpr u32 kQ614Product = 0x77AB;
  if (product.productNumber != kQ614Product) return false;
  const tWString parameter = u"EnableQ614TCMeasurementInversion";
  parameter.checkAllocation(status);
  // Stays 0, meaning not inverted, if the lookup leaves it untouched.
  u32 isEnabled = 0;
  nKVYOSK100::tGlobalDriverParameters::getInstance().getParameter(parameter, 0, isEnabled, status, true);
  return isEnabled != 0;
}

// Puts an attribute that nobody set back to its default. A value that was set explicitly stays as
// it is.
template <class T>
void forgetCoercion(tAttribute<T>& attribute, tStatus2& status) {
  if (!isSet(attribute)) attribute.setCoercedValue(attribute.getDefaultValue(), status);
}
}

tBRXCartridgeAIChannelExpert::tBRXCartridgeAIChannelExpert() = default;
tBRXCartridgeAIChannelExpert::~tBRXCartridgeAIChannelExpert() = default;

tBRXCartridgeAIChannelExpert::tBRXCartridgeAIChannelExpert(const tCIWString& newName, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                           iChannelExpert* newParent, const tAIModule& newModule, tStatus2& status)
    : tScalingChannelExpert(newName, newModule.task, newParent, status), module(newModule) {
  // Parent and task are dereferenced below, so a missing one ends construction before any
  // sub-expert is initialized, with countsInScan still null.
  if (!parent) status.setCode(kStatusUnexpected, "kvovru");
  if (!task) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;

  const tInputRecord& input = getInput();
  // The table must come first: each sub-expert below is handed it for its own attributes.
  attributes.initialize(task, kBRXCartridgeAIChannelExpertAttributeHash, status);
  terminal.initialize(attributes, getProduct(), place, status);
  coupling.initialize(attributes, input, status);
  resistance.initialize(attributes, *input.frontEnd, status);
  bridge.initialize(attributes, input, status);
  current.initialize(attributes, status);
  filter.initialize(attributes, input, status);
  excitation.initialize(attributes, *input.frontEnd, status);
  interval.initialize(attributes, input, module.identity->isSimulated, status);
  autoZero.initialize(attributes, *input.frontEnd, *task, {&module.identity->name, &name, &getPhysicalName()}, status);
  attributes.add(std::tie(timingMode, timingCodeIndex, coldJunctionChannel, acquisitionKind, sensorCapability, sensorType, input104, delay,
                          delayUnits, input6392, input6168, nativeUnits, frontEndSetting, sensorValue, coefficients, selfCalibrationConstants,
                          sensorClass, conversionTime, usesNominalConstants),
                 status);
  // The attribute belongs to the parent. A value of 0 marks a channel that is measured but hidden
  // from the scan, which is how the ground reference of auto-zero is recognized.
  countsInScan = needAttribute(*parent, kCountsInScan, status);

  const tChannelRecord* record = terminal.findTerminalRecord(status);
  if (!record) return;
  // Every class but kUser counts as internal. Such a channel has its front-end setting coerced to
  // 0 and takes no part in the agreement on that setting.
  isInternal = record->channelClass != tChannelClass::kUser;
  applyDefaults(getProduct(), &tAttributeDefaults::channelAI, attributes, status);
  applyDefaults(*record, attributes, status);
  // Both lists start out empty. updatePolynomial fills the first at each verify, and the second
  // gets its reader in offerSelfCalibrationConstants.
  coefficients.setAllValues({}, status);
  selfCalibrationConstants.setAllValues({}, status);
}

tObject* tBRXCartridgeAIChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool isOwn = isOneOf<iInputProviderExpert, iBRXAIChannelQueries, iAITerminalSubExpertProvider>(wanted);
  return isOwn && !status.isFatal() ? this : tScalingChannelExpert::queryExpertInterface(wanted, status);
}

iAttribute* tBRXCartridgeAIChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  if (status.isFatal() || !parent) return nullptr;
  if (id == kPerChannelScanTime && !getInput().scanDivider) return nullptr;  // the parent has it for every module
  iAttribute* own = nullptr;
  // Wiring attributes live in a sub-expert made on demand, so they are recognized by id before the
  // table is tried. An id that is not offered is not refused here but falls through to the parent.
  if (tAIWiringSubExpert::isWiringAttribute(id))
    own = queryWiringAttribute(id, status);
  else if (offers(id, status))
    own = attributes.getAttributePtr(id, status);
  return own || status.isFatal() ? own : parent->queryChannelAttributePtr(id, status);
}

// Decides from product and current measurement, so the answer for one id can change with the
// channel's usage: kCurrentShuntLocation is offered only while current is measured. An id without
// a case counts as offered.
bool tBRXCartridgeAIChannelExpert::offers(u32 id, tStatus2& status) const {
  const tInputRecord& input = getInput();
  switch (id) {
    case kBridgeConfiguration:
    case kBridge148:
    case kBridgeResistance:
    case kShuntCalSelect:
      return bridge.isInUse(terminal.getMeasurementClass());
    case kStrainGageBridgeType:
      return input.frontEnd->bridge && terminal.getMeasurementTableIndex(status) == tUsage::kStrainGage;
    case kCurrentShuntLocation:
      return terminal.getMeasurementTableIndex(status) == tUsage::kCurrent;
    case kExcitationSource:
    case kExcitationValue:
    case kExcitationVoltageOrCurrent:
    case kExcitationDCorAC:
    case kBridgeUsedForScaling:
    case kExcitationActualValue:
    case kExcitationIdleBehavior:
      return input.frontEnd->excitation != nullptr;
    case kFilterCutoff:
      return filter.hasCutoffs();
    case kResistanceConfiguration:
      return resistance.isInUse(terminal.getMeasurementClass());
    case kADCTimingCodeIndex:
      // Narrower than the timing mode itself: a converter may have modes, yet none of them custom,
      // and then there is no code index to choose.
      return hasCustomTimingMode(input.converter->modes);
    case kADCTimingMode:
      return input.converter->modes != nullptr;
    case kNominalConstants:
      return getProduct().calibration && getProduct().calibration->wordFormat != kHasNoWordFormat;
    case kSelfCalibrationConstants:
      return hasSelfCalibrationConstants();
    case kFrontEndSetting:
      return input.model == kModelWithFrontEndSetting;
    case kInputDelay:
    case kInputDelayUnits:
      return input.timing && input.timing->oversampling;
    default:
      return true;
  }
}

iAttribute* tBRXCartridgeAIChannelExpert::queryWiringAttribute(u32 id, tStatus2& status) {
  if (!wiring) {
    // Kept in a local until initialization has succeeded. After a failure the member is still
    // null, so the next query starts again instead of using a half-made object.
    std::unique_ptr<tAIWiringSubExpert> made(newObject<tAIWiringSubExpert>(status));
    if (made) made->initialize(task, getProduct(), status);
    if (status.isFatal()) return nullptr;
    wiring = std::move(made);
  }
  // The names depend on multiplexer codes, measurement and range, so they are made at the first
  // query that needs them, not together with the sub-expert.
  if (!wiring->areNamesBuilt())
    wiring->createWiringTerminalNames({terminal.getMultiplexerCodes(status), terminal.getMeasurement(status), interval.getRange()}, attributes,
                                      status);
  return wiring->queryAttributePtr(id, status);
}

// Both conditions matter: a ground channel that counts in the scan is an ordinary one. With a
// failed status the answer is false, so the channel is counted.
bool tBRXCartridgeAIChannelExpert::isUncountedGroundReference(tStatus2& status) {
  return !status.isFatal() && getPhysicalName() == kGroundInput && countsInScan->getValue(status) == 0;
}

void tBRXCartridgeAIChannelExpert::setChannelSampleAttribute(f64 time, tStatus2& status) { pushValue(conversionTime, time, status); }

// Range and scaling.

void tBRXCartridgeAIChannelExpert::computeScalingParameters(tStatus2& status) {
  const tMeasurement measurement = terminal.getMeasurement(status);
  // Must run before computeRange, which takes the resulting choice of excitation as one of its
  // inputs.
  excitation.computeExcitation(measurement, status);
  interval.computeRange({.measurement = measurement,
                         .wiring = terminal.getWiring(status),
                         .internalChannel = terminal.internalChannel.getValue(status),
                         .bridge = bridge.getConfiguration(),
                         .completionResistance = bridge.getCompletionResistance(measurement.kind),
                         .excitation = excitation.getChoice()},
                        *this, status);
}

// Recomputes before it answers. The reference leads to a range that the interval sub-expert keeps,
// so a later recomputation can change what the caller sees through it.
const tScaledDecimalRange& tBRXCartridgeAIChannelExpert::getRange(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  computeScalingParameters(status);
  return interval.getRange();
}

tChannelScaling tBRXCartridgeAIChannelExpert::getScaling(tStatus2& status) {
  const tScaledDecimalRange& range = getRange(status);
  // Without a valid range an empty scaling goes back, and the child scaler is left unprepared.
  if (status.isFatal()) return {};
  prepareScalingOnce(status);
  return {&range, childScaler, interval.getLimits().minimum, interval.getLimits().maximum};
}

// Multiplies by the code width and then checks the limits. With a width of 0.001 and limits of -10
// and 10, 12000 becomes 12, which is clamped to 10 if coercion is allowed and is an error
// otherwise.
f64 tBRXCartridgeAIChannelExpert::scaleForward(f64 value, u32, u32 coerce, u32* inverted, tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  computeScalingParameters(status);
  return status.isFatal() ? value : keepInRange(value * interval.getCodeWidth(), coerce != 0, inverted, status);
}

// The limits are in scaled units, so here the check comes before the division. With a width of
// 0.001 and limits of -10 and 10, a coerced 12 becomes 10 and then 10000.
f64 tBRXCartridgeAIChannelExpert::scaleBackward(f64 value, u32, u32 coerce, u32* inverted, tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  computeScalingParameters(status);
  return status.isFatal() ? value : keepInRange(value, coerce != 0, inverted, status) / interval.getCodeWidth();
}

f64 tBRXCartridgeAIChannelExpert::keepInRange(f64 value, bool mayClamp, u32* inverted, tStatus2& status) const {
  // Flips the caller's flag instead of setting it, so two inverting scales in a row cancel out.
  // This happens even if the value then proves to be out of range.
  if (inverted && interval.isInverting()) *inverted = !*inverted;
  const tLimits limits = interval.getLimits();
  if (value >= limits.minimum && value <= limits.maximum) return value;
  if (mayClamp) return value < limits.minimum ? limits.minimum : limits.maximum;
  status.setCode(kErrorUnsupportedValue, "kvovru");
  return value;
}

// Links the chain from the samples outward: polynomial, auto-zero, bridge completion, excitation.
// Each optional step takes the current end as its input and becomes the new end, so the order of
// the blocks is the order of the calculation.
void tBRXCartridgeAIChannelExpert::buildInputExpression(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  auto* samples = queryChainToParent<iInputProviderExpert>(parent, status);
  if (!samples) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  u32 hasChanged = 0;  // of no interest: the chain is new anyway
  polynomial.setInputPtr(samples->getInputExpression(hasChanged, status));
  updatePolynomial(status);
  expression = &polynomial;

  autoZero.wrapInputExpression(expression, status);
  if (const auto ohms = bridge.getCompletionResistance(terminal.getMeasurementClass())) {
    bridgeCompletion.setInputPtr(expression);
    bridgeCompletion.setNominalResistance(*ohms);
    expression = &bridgeCompletion;
  }
  // Comes last, so the factor acts on a value that is already zeroed and completed.
  if (excitation.getChoice().isScaling) {
    excitationScaling.setInputPtr(expression);
    excitationScaling.setScalingValues(excitation.getChoice().actualFactor, 0.0);
    expression = &excitationScaling;
  }
}

void tBRXCartridgeAIChannelExpert::updatePolynomial(tStatus2& status) {
  // Without a retriever the coefficients stay as they were.
  if (status.isFatal() || !module.retriever) return;
  tVector<f64> values;
  module.retriever->getScalingCoefficients(values, *this, status);
  values.checkAllocation(status);
  // Negating every coefficient negates the whole polynomial: 2 + 3x at x = 1 goes from 5 to -5.
  // The values are fetched anew at each call, so the sign cannot flip back at the next verify.
  if (terminal.usageType.getRequestedValue() == kThermocouple && areThermocouplesInverted(getProduct(), status))
    for (f64& value : values) value = -value;
  coefficients.setCoercedValue(values, status);
  polynomial.setScalingValues(values, status);
}

nKVQYEL200::iInputExpression* tBRXCartridgeAIChannelExpert::getInputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // Done when the chain is asked for, not when it is built. The flag is only ever raised below, so
  // a change reported by an earlier step survives.
  autoZero.attachZeroReferenceExpression(changed, status);
  if (expression) changed = 1;  // every verify builds it anew
  return expression;
}

// The front-end record.

void tBRXCartridgeAIChannelExpert::prepareForCompile(tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  // A bridge derives one of these two from the other: what the last verify made of them must not count as a choice.
  forgetCoercion(terminal.internalChannel, status);
  forgetCoercion(coupling.coupling, status);
  // The sign of the lower limit decides the format: a range from -10 to 10 needs signed samples,
  // one from 0 to 20 does not. The parent carries the samples, so the format is set there.
  const bool isSigned = getRange(status).minimum.isNegative();
  if (auto* format = needAttribute(*parent, kInputRawFormat, status))
    pushValue(*format, getRawFormat(getInput().converter->resolution, isSigned), status);
  if (isInternal) frontEndSetting.setCoercedValue(0, status);
}

void tBRXCartridgeAIChannelExpert::buildFrontEndChannelSettings(tAIScanState& state, tAIScan scan, tAIFrontEndChannelRecord& record,
                                                                tStatus2& status) {
  if (status.isFatal()) return;
  const tNamingScope errorsNameTheChannel(name, status);
  const tMeasurement measurement = terminal.getMeasurement(status);
  excitation.computeExcitation(measurement, status);
  // Must precede the lines that fill the record from the state. A hidden channel leaves the state
  // alone and takes over what earlier channels put there, or 0 for a front-end setting nobody has
  // given.
  verifyAgainstScan(state, scan, status);
  terminal.buildChannelSettings(status);
  record.usageRow = static_cast<i32>(measurement.usage);
  record.frontEndSetting = state.frontEndSetting.value.value_or(0);
  record.excitation = {static_cast<i32>(state.excitation->origin), state.excitation->value};

  const bool isBridge = bridge.isInUse(measurement.kind);
  // Just one of two sub-experts decides the coupling: this one, or for a bridge the bridge
  // sub-expert, which is given coupling and internal channel to work on.
  if (!isBridge) coupling.buildChannelSettings(record, *state.excitation, status);
  record.autoZeroCode = autoZero.getAutoZeroCode(status);
  if (isBridge) {
    bridge.buildChannelSettings(record, terminal.internalChannel, coupling.coupling, status);
    bridge.checkExcitation(record, *state.excitation, status);
  }
  if (resistance.isInUse(measurement.kind)) resistance.buildChannelSettings(record, measurement.usage, status);

  // The steps above may have changed terminal configuration and internal channel, on which range and inputs depend.
  const tScaledDecimalRange& range = getRange(status);
  record.minimum = range.minimum;
  record.maximum = range.maximum;
  const tMultiplexerCodes codes = terminal.getMultiplexerCodes(status);
  record.positiveInput = static_cast<i32>(codes.positive);
  record.negativeInput = static_cast<i32>(codes.negative);
  record.multiplexerSelect = codes.select;

  filter.buildChannelSettings(record, timingMode, status);
  addCalibrationWords(record, status);
  record.input104 = input104.getValue(status);
  record.excitationIdleBehavior = excitation.getIdleBehavior(status);
  offerSelfCalibrationConstants(status);
  // Comes last, since the steps above can still change attributes.
  attributes.markAllCompiled(status);
}

void tBRXCartridgeAIChannelExpert::verifyAgainstScan(tAIScanState& state, tAIScan scan, tStatus2& status) {
  if (status.isFatal() || countsInScan->getValue(status) == 0) return;  // a hidden channel goes along with the others
  filter.verify(state.isFirstChannel, state.isFiltered, status);
  autoZero.verify(state.autoZeroMode, status);
  state.timingMode.take(timingMode, timingMode.getRequestedValue(), status);
  state.timingCodeIndex.take(timingCodeIndex, timingCodeIndex.getRequestedValue(), status);
  // The forced setting of an internal channel must not clash with the one the user's channels
  // share.
  if (!isInternal) state.frontEndSetting.take(frontEndSetting, frontEndSetting.getRequestedValue(), status);
  excitation.verify(state.isFirstChannel, state.excitation, status);
  checkColdJunctionInput(scan, status);
  terminal.verify(state.internalChannel, status);
  // Cleared only by a channel that counts, so a hidden one at the front does not use up the role
  // of the first.
  state.isFirstChannel = false;
}

// On one model each input has its own sensor, which can be read only while that input measures a thermocouple.
void tBRXCartridgeAIChannelExpert::checkColdJunctionInput(tAIScan scan, tStatus2& status) const {
  constexpr i32 kErrorSensorNeedsThermocouple = -201187;
  constexpr u32 kUsageMeasurementType = 238;
  if (getInput().model != kModelWithSensorPerInput || terminal.getMeasurementClass() != tMeasurementClass::kColdJunction) return;
  const tChannelRecord* sensor = terminal.findTerminalRecord(status);
  for (const auto& other : scan) {
    const tMeasurement measurement = other->terminal.getMeasurement(status);
    if (status.isFatal()) return;
    // The sensor's code gives its input: kFirstSensorCode + 3 belongs to input 3, so only channels
    // on positive input 3 matter. They pass if they measure a thermocouple.
    if (measurement.channel->positiveInput != sensor->positiveInput - kFirstSensorCode || measurement.usage == tUsage::kThermocouple) continue;
    tError(kErrorSensorNeedsThermocouple)
        .value(other->name, kUsageChannelName)
        .enumeration(kInputUsage, other->terminal.usageType.getRequestedValue(), kUsageMeasurementType)
        .newline()
        .value(name, kUsageSecondChannel)
        .raise(status);
  }
}

void tBRXCartridgeAIChannelExpert::addCalibrationWords(tAIFrontEndChannelRecord& record, tStatus2& status) {
  const tCalibrationRecord* calibration = getProduct().calibration;
  if (status.isFatal() || !calibration || calibration->wordFormat == kHasNoWordFormat || calibration->wordFormat == kTakesNoWords) return;
  auto* retriever = objectCast<iHardwareCalibrationDataRetriever>(module.retriever, status);
  if (!retriever) return;
  tVector<i32> constants;
  retriever->getHardwareCalibrationConstants(constants, *this, status);
  record.calibrationWords.assign(constants.begin(), constants.end());
  checkAllocations(status, constants, record.calibrationWords);
}

bool tBRXCartridgeAIChannelExpert::hasSelfCalibrationConstants() const {
  const tCalibrationRecord* calibration = getProduct().calibration;
  return calibration && calibration->coldJunctionConstantCount != 0 && terminal.getMeasurementClass() == tMeasurementClass::kColdJunction;
}

void tBRXCartridgeAIChannelExpert::offerSelfCalibrationConstants(tStatus2& status) {
  // The reader is made once, because the attribute is given a pointer to it. If the measurement
  // changes later the reader stays, but offers no longer shows the attribute.
  if (selfCalibrationReader || !hasSelfCalibrationConstants()) return;
  const tAttribute<u32>* slotNumber = needAttribute(*parent, kSlotNumber, status);
  if (!slotNumber) return;
  // Slots count from 1 and the reader from 0, so slot 1 is passed as 0.
  selfCalibrationReader.emplace(*task, module.frontEndSettingsID, static_cast<u16>(slotNumber->getRequestedValue() - 1),
                                getProduct().calibration->coldJunctionConstantCount);
  selfCalibrationConstants.setRetrievalStrategy(&*selfCalibrationReader);
}

bool scanUsesAutoZeroOnce(tAIScan scan, tStatus2& status) {
  return std::ranges::any_of(scan, [&](const auto& channel) { return channel->isZeroedOnce(status); });
}

// With auto-zero done once, the hidden ground is left out: four user channels and the ground count
// as 4. In the other modes it is measured in each scan, and the count is 5.
u32 getScanChannelCount(tAIScan scan, tStatus2& status) {
  if (!scanUsesAutoZeroOnce(scan, status)) return static_cast<u32>(scan.size());
  return static_cast<u32>(std::ranges::count_if(scan, [&](const auto& channel) { return !channel->isUncountedGroundReference(status); }));
}
}
KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAIChannelExpert);
