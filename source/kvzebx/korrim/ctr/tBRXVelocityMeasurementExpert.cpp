/*
 * Measures an encoder's speed by dividing counts by the timebase ticks they took.
 * buildMeasurementSettings fills the counter record and also sets the scaling factor, so
 * createScaleExpression only has to link the sample's two words to it. The channel's limits are
 * converted separately, from the user's units to pulses per second.
 */
#include "tBRXVelocityMeasurementExpert.h"
#include <numbers>
#include "attributeHashes.h"
#include "tDefault.h"

namespace nKVOVX100 {
namespace {
constexpr f64 kSecondsPerMinute = 60, kFullTurn = 360;  // s, degrees

// Tells what one revolution per second amounts to in these units, such as 60 in revolutions per
// minute; units not named here give 1.
f64 oneRevolutionPerSecondIn(i32 units) {
  return units == kRevolutionsPerMinute ? kSecondsPerMinute
         : units == kRadiansPerSecond   ? 2 * std::numbers::pi
         : units == kDegreesPerSecond   ? kFullTurn
                                        : 1;
}
}

void tBRXVelocityMeasurementExpert::initialize(tStatus2& status) {
  attributes.initialize(context.task, kBRXVelocityMeasurementExpertAttributeHash, status);
  inputA.addTo(attributes, status);
  inputB.addTo(attributes, status);
  attributes.add(std::tie(encoderType, angularUnits, pulsesPerRevolution, linearUnits, distancePerPulse, interval.divisor, interval.time), status);
  applyDefaults(*context.module.product, &tAttributeDefaults::velocity, attributes, status);
  setDefaultTerminal(inputA, kFirstInputs, status);
  setDefaultTerminal(inputB, kSecondInputs, status);
  // Only the ID used in errors changes; the attributes themselves keep their velocity IDs.
  inputA.reportedID = kEncoderAInput.terminal;  // errors name the inputs as those of a position
  inputB.reportedID = kEncoderBInput.terminal;
}

auto tBRXVelocityMeasurementExpert::getExpectedFrequencyRange(i32 units, tStatus2& status) -> tFrequencyRange {
  const auto toHertz = [&](f64 velocity) {
    // With 1000 pulses per revolution, 600 revolutions per minute are 600 * 1000 / 60 = 10000
    // pulses per second.
    if (isAngular()) return velocity * pulsesPerRevolution.getRequestedValue() / oneRevolutionPerSecondIn(units);
    // Meters and inches per second are divided by the distance per pulse; a value in other units
    // is passed on unchanged.
    return units == kMetersPerSecond || units == kInchesPerSecond ? velocity / distancePerPulse.getRequestedValue() : velocity;
  };
  return {toHertz(context.channel.minimum.getValue(status)), toHertz(context.channel.maximum.getValue(status))};
}

void tBRXVelocityMeasurementExpert::buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming& timing,
                                                             tStatus2& status) {
  record.mode = encoderType.getValue(status) == kDecodeTwoPulse ? kModeTwoPulseVelocity : kModeVelocity;
  const u32 countsPerPulse = setDecoding(record, encoderType.getValue(status));

  builder.setInput(record.first, inputA, status);
  builder.setInput(record.third, inputB, status);
  if (record.third.line == record.first.line) refuseSharedLine(inputA, inputB, status);

  // Angular values are revolutions per minute: the units tell only how the expected range is meant. So a product whose
  // values shall be in the user's units allows only kRevolutionsPerMinute.
  const f64 pulseSize = isAngular() ? kSecondsPerMinute / needNonzero(pulsesPerRevolution, status) : needNonzero(distancePerPulse, status);
  // At a timebase of 1000000 Hz, 1000 pulses per revolution and 4 counts per pulse, the factor is
  // 1000000 * 0.06 / 4 = 15000, so 400 counts in 10000 ticks give 0.04 * 15000 = 600 revolutions
  // per minute.
  toUnits.setScalingValues(getTimebaseRate() * (pulseSize / countsPerPulse), 0);

  const i32 units = isAngular() ? angularUnits.getValue(status) : linearUnits.getValue(status);
  setInterval(record, interval, units, timing, status);
  setTimeout(record, &interval, units, timing, status);
}

iInputExpression* tBRXVelocityMeasurementExpert::createScaleExpression(const tInputDataSpecification& sample, tStatus2&) {
  // The counts are read signed so that a negative speed keeps its sign; the ticks are unsigned.
  countsPerTick.setLeftInputPtr(selectWord(1, kSignedWord, sample));
  countsPerTick.setRightInputPtr(selectWord(0, kUnsignedWord, sample));
  toUnits.setInputPtr(&countsPerTick);
  return &toUnits;
}
}
