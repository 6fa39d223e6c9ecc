#pragma once
#include "kvqrt5x/expressions.h"
#include "tBRXCounterBaseMeasurementExpert.h"

namespace nKVOVX100 {
// Measures how long a pulse lasts. A sample is a number of ticks.
class tBRXPulseWidthMeasurementExpert : public tBRXCounterBaseMeasurementExpert {
 public:
  using tBRXCounterBaseMeasurementExpert::tBRXCounterBaseMeasurementExpert;
  void initialize(tStatus2& status) override;
  iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) override;

 private:
  void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming& timing, tStatus2& status) override;

  tCounterInput input{kPulseWidthInput};
  tAttributeEnum<tEdge> edge{kPulseWidthEdge};
  tAttributeEnum<tTimeUnits> units{kPulseWidthUnits};
  nKVQYEL200::tInputLinearScaleExpression toUnits;
};

// Measures which share of a period its first phase takes. A sample is the ticks of both phases.
class tBRXDutyCycleMeasurementExpert : public tBRXCounterBaseMeasurementExpert {
 public:
  using tBRXCounterBaseMeasurementExpert::tBRXCounterBaseMeasurementExpert;
  void initialize(tStatus2& status) override;
  iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) override;

 private:
  void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming& timing, tStatus2& status) override;

  tCounterInput input{kDutyCycleInput};
  tAttributeEnum<tEdge> edge{kDutyCycleEdge};
  nKVQYEL200::tInputCounterAddExpression wholePeriod;
  nKVQRT5X100::tSampleClockedPeriodScaleExpression share;
};
}
