/*
 * Turns a frequency or period channel into a counter record, and its samples into the user's
 * units. The attributes of both measurements are registered, but the default terminal, the record
 * and the scaling use the active set, which the channel's usage picks. Scaling is a chain of
 * member expressions, so the returned pointer is valid only as long as the expert.
 */
#include "tBRXFrequencyMeasurementExpert.h"
#include "attributeHashes.h"
#include "tDefault.h"

namespace nKVOVX100 {
auto tBRXFrequencyMeasurementExpert::makeSet(const tCounterInputKeys& input, tAttributeKey<tEdge> edge, tAttributeKey<i32> units,
                                             tAttributeKey<tCounterFrequencyMethod> method, tAttributeKey<u32> divisor, tAttributeKey<f64> time)
    -> tAttributeSet {
  // These go in by position and must follow the order of the fields in tAttributeSet.
  return {tCounterInput(input), tAttributeEnum<tEdge>(edge), tAttribute<i32>(units), tAttributeEnum<tCounterFrequencyMethod>(method),
          tInterval(divisor, time)};
}

void tBRXFrequencyMeasurementExpert::initialize(tStatus2& status) {
  attributes.initialize(context.task, kBRXFrequencyMeasurementExpertAttributeHash, status);
  for (tAttributeSet* set : {&frequency, &period}) {
    set->input.addTo(attributes, status);
    attributes.add(std::tie(set->edge, set->units, set->method, set->interval.divisor, set->interval.time), status);
  }
  applyDefaults(*context.module.product, &tAttributeDefaults::frequency, attributes, status);
  setDefaultTerminal(active.input, kFirstInputs, status);
}

void tBRXFrequencyMeasurementExpert::buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder,
                                                              const tCounterTiming& timing, tStatus2& status) {
  record.mode = context.usage == kFrequency ? kModeFrequency : kModePeriod;
  builder.setInput(record.first, active.input, status);
  record.first.isInverted = active.edge.getValue(status) == kFalling;
  const i32 units = active.units.getValue(status);
  setInterval(record, active.interval, units, timing, status);
  setTimeout(record, &active.interval, units, timing, status);
}

iInputExpression* tBRXFrequencyMeasurementExpert::createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) {
  // Word 1 holds the periods and word 0 the ticks: 2000 ticks for 4 periods make 500 ticks per
  // period.
  ticksPerPeriod.setFirstInterleavedInputPtr(selectWord(1, kUnsignedWord, sample));
  ticksPerPeriod.setSecondInterleavedInputPtr(selectWord(0, kUnsignedWord, sample));
  const i32 units = active.units.getValue(status);
  if (context.usage == kFrequency && units == kHertz) {
    periodsPerTick.setInputPtr(&ticksPerPeriod);
    toUnits.setInputPtr(&periodsPerTick);
    // At a timebase of 1000000 Hz, 500 ticks per period become 1 / 500 * 1000000 = 2000 Hz.
    toUnits.setScalingValues(getTimebaseRate(), 0);
  } else {
    toUnits.setInputPtr(&ticksPerPeriod);
    // The same 500 ticks become 0.0005 s; in ticks the factor is 1 and they stay 500.
    toUnits.setScalingValues(units == kSeconds ? 1 / getTimebaseRate() : 1, 0);
  }
  return &toUnits;
}
}
