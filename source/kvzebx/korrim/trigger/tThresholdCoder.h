#pragma once
#include "expertInterfaces.h"
#include "f64k.h"

namespace nKVOVX100 {
struct tAnalogTriggerSourceInfo {           // the signal that a comparator watches
  iBRXAIChannelQueries* channel = nullptr;  // null: an internal channel
  tChannelScaling scaling;                  // its limits are unscaled
};

struct tThresholdValue {  // of an attribute, or an entry of a list; in the user's units
  u32 attributeID;
  f64 requested, coerced;
};

struct tThresholdCodes {
  i32 condition = 0;               // as the comparator sees it
  u16 code = 0;                    // of the level, or the upper limit of a window; on a shared comparator
  i16 signedCode = 0;              // of the level on a channel's own comparator
  u16 secondCode = 0;              // where the hysteresis ends, on a channel's own comparator its width; the lower limit of a window
  f64 limit = 0, secondLimit = 0;  // what the codes stand for, in the user's units: level and hysteresis, or top and bottom
};

// Turns what the user asks of an analog trigger into the codes of a module's comparator, and refuses what they can't stand for.
// The module's trigger sub-expert makes one for each source while it compiles.
class tThresholdCoder {
 public:
  tThresholdCoder(iTaskFacade& task, const tInputRecord& input, const tAnalogTriggerSourceInfo& source, tStatus2& status);

  // `condition`: kAboveLevel or kBelowLevel. The module may choose a hysteresis that is not the user's.
  tThresholdCodes computeLevelAndHysteresisCodes(i32 condition, const tThresholdValue& level, const tThresholdValue& hysteresis,
                                                 bool isHysteresisTheUsers, tStatus2& status) const;
  tThresholdCodes computeWindowCodes(i32 condition, const tThresholdValue& top, const tThresholdValue& bottom, tStatus2& status) const;

 private:
  f64 unscale(f64 value, u32* isInverted, tStatus2& status) const;
  f64 scale(f64 value, tStatus2& status) const;
  f64 unscaleLimit(const tThresholdValue& limit, u32* isInverted, tStatus2& status) const;
  f64 computeAutomaticHysteresis(f64 level, bool isAbove) const;
  f64 applyCalibrationToLevel(f64 level, tStatus2& status) const;
  u16 computeSharedCode(f64& level, tStatus2& status) const;
  void computeChannelComparatorCodes(f64& level, f64& threshold, tThresholdCodes& codes, tStatus2& status) const;
  void explainByScaling(const tThresholdValue& value, const struct tScaledLimits& limits, tStatus2& status) const;
  void refuse(const tThresholdValue& value, f64 minimum, f64 maximum, tStatus2& status) const;
  void reportHysteresisOutOfRange(bool isAbove, const tThresholdValue& level, const tThresholdValue& hysteresis, tStatus2& status) const;

  iTaskFacade& task;
  const tInputRecord& input;
  const tAnalogTriggerRecord& caps;
  const tAnalogTriggerSourceInfo& source;
  tRange<f64k> codeRange, mappedRange;  // the codes are spread over the second
  tLimits channelRange, reachable;      // unscaled; the second ends at the last code
};
}
