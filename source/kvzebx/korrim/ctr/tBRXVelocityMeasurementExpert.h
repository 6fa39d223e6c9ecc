#pragma once
#include "tBRXCounterBaseMeasurementExpert.h"

namespace nKVOVX100 {
// Measures how fast an angular or a linear encoder moves. A sample is a number of ticks, then the counts that came in them.
class tBRXVelocityMeasurementExpert : public tBRXCounterBaseMeasurementExpert {
 public:
  using tBRXCounterBaseMeasurementExpert::tBRXCounterBaseMeasurementExpert;
  void initialize(tStatus2& status) override;
  iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) override;

 private:
  void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming& timing, tStatus2& status) override;
  tFrequencyRange getExpectedFrequencyRange(i32 units, tStatus2& status) override;  // of the encoder's pulses
  bool isAngular() const { return context.usage == kAngularVelocity; }

  tCounterInput inputA{kVelocityAInput}, inputB{kVelocityBInput};
  tAttributeEnum<tEncoderType> encoderType{kVelocityEncoderType};
  tAttributeEnum<tAngularVelocityUnits> angularUnits{kAngularVelocityUnits};
  tAttribute<u32> pulsesPerRevolution{kVelocityPulsesPerRevolution};
  tAttributeEnum<tVelocityUnits> linearUnits{kVelocityUnits};
  tAttribute<f64> distancePerPulse{kVelocityDistancePerPulse};
  tInterval interval{kVelocityDivisor, kVelocityMeasurementTime};

  nKVQYEL200::tInputDividingExpression countsPerTick;
  nKVQYEL200::tInputLinearScaleExpression toUnits;
};
}
