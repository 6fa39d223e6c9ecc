/*
 * Sets up pulse width and duty cycle measurements on a counter and builds the expressions that
 * scale their raw words. For each, initialize() prepares the attributes,
 * buildMeasurementSettings() writes them to the counter's record, and createScaleExpression()
 * wires up an expression for the samples.
 */
#include "pulseMeasurementExperts.h"
#include "attributeHashes.h"
#include "tDefault.h"

namespace nKVOVX100 {
void tBRXPulseWidthMeasurementExpert::initialize(tStatus2& status) {
  attributes.initialize(context.task, kBRXPulseWidthMeasurementExpertAttributeHash, status);
  input.addTo(attributes, status);
  attributes.add(std::tie(edge, units), status);
  // The defaults can be applied only to attributes that are in the map, so this follows the
  // adding.
  applyDefaults(*context.module.product, &tAttributeDefaults::pulseWidth, attributes, status);
  setDefaultTerminal(input, kFirstInputs, status);
}

void tBRXPulseWidthMeasurementExpert::buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder,
                                                               const tCounterTiming& timing, tStatus2& status) {
  record.mode = kModePulseWidth;
  builder.setInput(record.first, input, status);
  // Inverting the input lets the same mode measure the low time: a pulse that starts with a
  // falling edge then looks like a high one.
  record.first.isInverted = edge.getValue(status) == kFalling;
  setTimeout(record, nullptr, units.getValue(status), timing, status);
}

iInputExpression* tBRXPulseWidthMeasurementExpert::createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) {
  toUnits.setInputPtr(selectWord(0, kUnsignedWord, sample));
  // The raw value counts timebase ticks. At a rate of 100 MHz, 250 ticks times 1/100000000 give
  // 2.5 microseconds; in other units the count stays as it is.
  toUnits.setScalingValues(units.getValue(status) == kSeconds ? 1 / getTimebaseRate() : 1, 0);
  return &toUnits;
}

void tBRXDutyCycleMeasurementExpert::initialize(tStatus2& status) {
  attributes.initialize(context.task, kBRXDutyCycleMeasurementExpertAttributeHash, status);
  input.addTo(attributes, status);
  attributes.addAttribute(edge, status);
  applyDefaults(*context.module.product, &tAttributeDefaults::dutyCycle, attributes, status);
  setDefaultTerminal(input, kFirstInputs, status);
}

void tBRXDutyCycleMeasurementExpert::buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder,
                                                              const tCounterTiming& timing, tStatus2& status) {
  record.mode = kModeDutyCycle;
  builder.setInput(record.first, input, status);
  record.first.isInverted = edge.getValue(status) == kFalling;
  setTimeout(record, nullptr, kHertz, timing, status);  // the expected range is that of the signal's frequency
}

iInputExpression* tBRXDutyCycleMeasurementExpert::createScaleExpression(const tInputDataSpecification& sample, tStatus2&) {
  // Word 0 serves twice, as the left input of wholePeriod and as the second input of share, so it
  // is selected once and kept.
  iInputExpression* firstPhase = selectWord(0, kUnsignedWord, sample);
  wholePeriod.setLeftInputPtr(firstPhase);
  wholePeriod.setRightInputPtr(selectWord(1, kUnsignedWord, sample));
  share.setFirstInterleavedInputPtr(&wholePeriod);
  share.setSecondInterleavedInputPtr(firstPhase);
  return &share;
}
}
