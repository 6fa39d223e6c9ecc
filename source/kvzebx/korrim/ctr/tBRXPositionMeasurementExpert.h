/*
 * Declares the encoder position expert, in which one class serves angles and lengths: the usage
 * picks the units, pulse size and initial position, while inputs, decoding and index settings are
 * common to both.
 */
#pragma once
#include "kvqrt5x/expressions.h"
#include "tBRXCounterBaseMeasurementExpert.h"

namespace nKVOVX100 {
// Follows an angular or a linear encoder with its signals A and B; the index Z may reload the count. A sample is the count.
class tBRXPositionMeasurementExpert : public tBRXCounterBaseMeasurementExpert {
 public:
  using tBRXCounterBaseMeasurementExpert::tBRXCounterBaseMeasurementExpert;
  void initialize(tStatus2& status) override;
  iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) override;

 private:
  void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming&, tStatus2& status) override;
  bool isAngular() const { return context.usage == kAngularPosition; }
  bool isInTicks(tStatus2& status) { return (isAngular() ? angleUnits.getValue(status) : lengthUnits.getValue(status)) == kTicks; }
  f64 getPulseSize(tStatus2& status);  // in the user's units
  // Returns pulses, which the caller still multiplies by the counts per pulse, and sets the
  // position's coerced value on the way.
  u32 toPulses(tAttribute<f64>& position, f64 pulseSize, tStatus2& status);

  tCounterInput inputA{kEncoderAInput}, inputB{kEncoderBInput}, inputZ{kEncoderZInput};
  tAttributeEnum<tEncoderType> encoderType{kEncoderType};
  tAttribute<u32> indexEnable{kZIndexEnable};
  // In the same units as the initial position, as both are divided by the same pulse size.
  tAttribute<f64> indexValue{kZIndexValue};
  tAttributeEnum<tEncoderZIndexPhase> indexPhase{kZIndexPhase};
  tAttributeEnum<tAngleUnits> angleUnits{kAngleUnits};
  tAttribute<u32> pulsesPerRevolution{kPulsesPerRevolution};
  tAttribute<f64> initialAngle{kInitialAngle};
  tAttributeEnum<tLengthUnits> lengthUnits{kLengthUnits};
  tAttribute<f64> distancePerPulse{kDistancePerPulse}, initialPosition{kInitialPosition};

  // buildMeasurementSettings sets its increment and createScaleExpression its input; scaling needs
  // both.
  nKVQRT5X100::tPositionEncoderScaleExpression toUnits;
};
}
