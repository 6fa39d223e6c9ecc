#pragma once
#include "kvqrt5x/expressions.h"
#include "tBRXCounterBaseMeasurementExpert.h"

namespace nKVOVX100 {
// Measures frequency or period. A sample is a number of ticks, then the number of whole periods that took them.
class tBRXFrequencyMeasurementExpert : public tBRXCounterBaseMeasurementExpert {
 public:
  using tBRXCounterBaseMeasurementExpert::tBRXCounterBaseMeasurementExpert;
  void initialize(tStatus2& status) override;
  iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) override;

 private:
  struct tAttributeSet {
    tCounterInput input;
    tAttributeEnum<tEdge> edge;
    tAttribute<i32> units;
    tAttributeEnum<tCounterFrequencyMethod> method;  // a module has only one way to measure
    tInterval interval;
  };
  static tAttributeSet makeSet(const tCounterInputKeys& input, tAttributeKey<tEdge> edge, tAttributeKey<i32> units,
                               tAttributeKey<tCounterFrequencyMethod> method, tAttributeKey<u32> divisor, tAttributeKey<f64> time);
  void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming& timing, tStatus2& status) override;

  // A channel has the attributes of both measurements.
  tAttributeSet frequency = makeSet(kFrequencyInput, kFrequencyEdge, kFrequencyUnits, kFrequencyMethod, kFrequencyDivisor, kFrequencyMeasurementTime);
  tAttributeSet period = makeSet(kPeriodInput, kPeriodEdge, kPeriodUnits, kPeriodMethod, kPeriodDivisor, kPeriodMeasurementTime);
  tAttributeSet& active = context.usage == kFrequency ? frequency : period;

  nKVQRT5X100::tSampleClockedPeriodScaleExpression ticksPerPeriod;
  nKVQYEL200::tInputReciprocalScaleExpression periodsPerTick;
  nKVQYEL200::tInputLinearScaleExpression toUnits;
};
}
