/*
 * Translates an encoder's settings into a counter record, and raw counts into a position. The
 * pulse size serves both ways: it turns the initial and index positions into pulses for the
 * record, and divided by the counts per pulse it becomes the increment that scales samples. The
 * positions are coerced to what the counter can hold. Samples in ticks bypass the scaling.
 */
#include "tBRXPositionMeasurementExpert.h"
#include "attributeHashes.h"
#include "tDefault.h"

namespace nKVOVX100 {
namespace {
constexpr f64 kDegreesPerRevolution = 360;
// The range joins both readings of 32 bits, since samples are read signed for scaled units and
// unsigned for ticks.
constexpr f64 kLowestCount = std::numeric_limits<i32>::min(), kHighestCount = std::numeric_limits<u32>::max();  // signed or not

// A is bit 1 and B is bit 0, so A high with B low gives 2; a phase not named here gives 0.
i32 indexPhaseCode(i32 phase) { return phase == kAHighBHigh ? 3 : phase == kAHighBLow ? 2 : phase == kALowBHigh ? 1 : 0; }
}

void tBRXPositionMeasurementExpert::initialize(tStatus2& status) {
  attributes.initialize(context.task, kBRXPositionMeasurementExpertAttributeHash, status);
  for (tCounterInput* input : {&inputA, &inputB, &inputZ}) input->addTo(attributes, status);
  attributes.add(std::tie(encoderType, indexEnable, indexValue, indexPhase), status);
  attributes.add(std::tie(angleUnits, pulsesPerRevolution, initialAngle, lengthUnits, distancePerPulse, initialPosition), status);
  applyDefaults(*context.module.product, &tAttributeDefaults::position, attributes, status);
  setDefaultTerminal(inputA, kFirstInputs, status);
  setDefaultTerminal(inputB, kSecondInputs, status);
  setDefaultTerminal(inputZ, kThirdInputs, status);
}

void tBRXPositionMeasurementExpert::buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming&,
                                                             tStatus2& status) {
  record.mode = encoderType.getValue(status) == kDecodeTwoPulse ? kModeTwoPulsePosition : kModePosition;
  const u32 countsPerPulse = setDecoding(record, encoderType.getValue(status));

  builder.setInput(record.first, inputA, status);
  // B goes to the third terminal and Z to the second, although their default terminals come from
  // kSecondInputs and kThirdInputs.
  builder.setInput(record.third, inputB, status);
  record.isIndexEnabled = indexEnable.getValue(status);
  if (record.isIndexEnabled) builder.setInput(record.second, inputZ, status);
  if (record.third.line == record.first.line) refuseSharedLine(inputA, inputB, status);
  if (record.isIndexEnabled && record.second.line == record.first.line) refuseSharedLine(inputA, inputZ, status);
  if (record.isIndexEnabled && record.second.line == record.third.line) refuseSharedLine(inputB, inputZ, status);
  record.indexPhase = indexPhaseCode(indexPhase.getValue(status));

  const f64 pulseSize = getPulseSize(status);
  record.initialCount = countsPerPulse * toPulses(isAngular() ? initialAngle : initialPosition, pulseSize, status);
  record.resetValue = countsPerPulse * toPulses(indexValue, pulseSize, status);
  // With 0.36 degrees a pulse and 4 counts a pulse, each count is worth 0.09 degrees.
  toUnits.setPositionIncrement(pulseSize / countsPerPulse);
}

f64 tBRXPositionMeasurementExpert::getPulseSize(tStatus2& status) {
  if (isInTicks(status)) return 1;
  return isAngular() ? kDegreesPerRevolution / needNonzero(pulsesPerRevolution, status) : needNonzero(distancePerPulse, status);
}

// The position then reads what the counter really gets. It starts from the request, which no earlier pulse size has rounded.
u32 tBRXPositionMeasurementExpert::toPulses(tAttribute<f64>& position, f64 pulseSize, tStatus2& status) {
  if (status.isFatal()) return 0;
  const f64 requested = position.getRequestedValue();
  // At 0.36 degrees a pulse, a request of 90.1 is about 250.28 pulses, which rounds to 250 and is
  // coerced to 90 degrees. A request in ticks is truncated below instead, so 2.7 becomes 2.
  const f64 pulses = isInTicks(status) ? requested : std::round(requested / pulseSize);
  // NaN and infinity fail this test as well and end in the error below.
  if (pulses >= kLowestCount && pulses <= kHighestCount) {
    position.setCoercedValue(std::trunc(pulses) * pulseSize, status);
    return truncateTo<u32>(pulses);
  }
  tError error(kErrorUnsupportedValue);
  // In ticks the pulse size is 1 whatever the attributes say, so none of them is named as
  // conflicting.
  if (!isInTicks(status)) isAngular() ? error.conflicting(pulsesPerRevolution, kUsageValue) : error.conflicting(distancePerPulse, kUsageValue);
  error.attribute(position, kUsageProperty).raise(status);
  return 0;
}

iInputExpression* tBRXPositionMeasurementExpert::createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) {
  if (isInTicks(status)) return selectWord(0, kUnsignedWord, sample);
  toUnits.setInputPtr(selectWord(0, kSignedWord, sample));
  return &toUnits;
}
}
