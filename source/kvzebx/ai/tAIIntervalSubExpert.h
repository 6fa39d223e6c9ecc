#pragma once
#include "tAIExcitationSubExpert.h"
#include "tScalingChannelExpert.h"

namespace nKVOVX100 {
struct tAIChannelSetup {  // what the other sub-experts have settled when the range is chosen
  tMeasurement measurement;
  tWiring wiring = tWiring::kNone;
  std::u16string_view internalChannel = kOwnInput;
  tBridge bridge = tBridge::kNone;
  std::optional<f64> completionResistance = {};  // software completes the bridge: the module's ranges are in ohms
  tExcitationChoice excitation = {};
};

// Chooses the narrowest of a module's ranges that covers a channel's minimum and maximum, and tells in the coerced values what the channel
// can then really measure. When no range fits, the error names the setting that is to blame.
class tAIIntervalSubExpert {
 public:
  // `hasReducedCodeCount`: the two outermost codes are not part of the range.
  void initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, bool hasReducedCodeCount, tStatus2& status);
  void computeRange(const tAIChannelSetup& setup, tScalingChannelExpert& channel, tStatus2& status);

  // Of the latest computation, in the units of the range.
  const tScaledDecimalRange& getRange() const { return *range; }  // [0, 0]: none
  tLimits getLimits() const { return {rangeLow.getCoercedValue(), rangeHigh.getCoercedValue()}; }
  f64 getCodeWidth() const { return (getLimits().maximum - getLimits().minimum) / codeCount; }
  bool isInverting() const { return isInverted; }  // the channel's values fall as the codes rise

 private:
  class tSearch;
  static constexpr tScaledDecimalRange kNoRange{};

  const tFrontEndRecord* frontEnd = nullptr;
  f64 codeCount = 1.0;
  const tScaledDecimalRange* range = &kNoRange;
  bool isInverted = false;
  tAttribute<f64> minimum{kInputMinimum}, maximum{kInputMaximum}, allowedMinimum{kInputRangeLimitLow}, allowedMaximum{kInputRangeLimitHigh};
  tAttribute<f64> rangeLow{kInputRangeLow}, rangeHigh{kInputRangeHigh}, resolution{kInputResolution};
  tAttribute<i32> units{kInputVoltageUnits}, resolutionUnits{kInputResolutionUnits};
};
}
