/*
 * Declares the edge-counting expert, which keeps the base class's constructors and overrides its
 * steps for attributes, record and scaling.
 */
#pragma once
#include "tBRXCounterBaseMeasurementExpert.h"

namespace nKVOVX100 {
// Counts the edges of one input. Three more may tell the direction, reset the count and hold it.
class tBRXEventCountingExpert : public tBRXCounterBaseMeasurementExpert {
 public:
  using tBRXCounterBaseMeasurementExpert::tBRXCounterBaseMeasurementExpert;
  void initialize(tStatus2& status) override;
  // The count is the first word, unsigned and unscaled: 32 set bits read as 4294967295, not as -1.
  iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2&) override { return selectWord(0, kUnsignedWord, sample); }

 private:
  void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming&, tStatus2& status) override;

  tCounterInput counted{kCountInput}, directionInput{kCountDirectionInput}, reset{kCountResetInput}, gate{kCountGateInput};
  tAttributeEnum<tEdge> edge{kCountEdge}, resetEdge{kCountResetEdge};
  tAttributeEnum<tCountDirection> direction{kCountDirection};
  tAttributeEnum<tLevel> gateLevel{kCountGateLevel};
  // resetEnable and gateEnable act as switches; while one is off, its input's terminal isn't
  // looked up.
  tAttribute<u32> initialCount{kCountInitialValue}, resetEnable{kCountResetEnable}, resetValue{kCountResetValue}, gateEnable{kCountGateEnable};
};
}
