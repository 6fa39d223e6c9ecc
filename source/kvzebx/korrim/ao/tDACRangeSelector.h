#pragma once
#include "f64k.h"
#include "tDACInput.h"

namespace nKVOVX100 {
class tScalingChannelExpert;

// Sets up the converter of one channel so that it reaches the values that the user asks for: polarity, reference and offset.
// What the user has fixed is checked, the rest is chosen. A member of the module's channel expert.
//
// The converter spans [low, high], which is [-reference, reference] or, unipolar, from the module's unipolar low up to the reference.
// The offset shifts all of it. Some modules have a fixed range in place of that span.
class tDACRangeSelector {
 public:
  explicit tDACRangeSelector(const tOutputPlace& place) : reference(kDACReference, place, 0), offset(kDACOffset, place, kGroundCode), place(place) {}

  // `channel` explains limits that the module can't reach. After an error the two ranges are those of the selection before.
  void select(tScalingChannelExpert& channel, tStatus2& status);

  tAttribute<f64> minimum{kOutputMinimum}, maximum{kOutputMaximum};
  tAttribute<f64> low{kDACRangeLow}, high{kDACRangeHigh};
  tDACInput reference, offset;

  bool isBipolar = true;
  tRange<f64k> outputRange, converterRange;  // what may be written, and what the codes span; unknown before the first selection

 private:
  const tOutputRecord& getRecord() const { return place.getRecord(); }
  tLimits getWanted() const { return {minimum.getRequestedValue(), maximum.getRequestedValue()}; }
  tLimits getModuleLimits() const;
  tLimits getSpan(f64 referenceValue, bool isSpanBipolar) const;
  f64 fixedOr(f64 tLimits::*end, f64 otherwise) const;
  bool asksForUnipolar() const;
  bool reaches(const tLimits& span, f64 offsetValue) const;
  std::optional<f64> findReference(const tLimits& values, bool isSpanBipolar, f64 offsetValue) const;
  std::optional<f64> findOffset(const tLimits& span) const;
  tLimits getReach() const;

  bool resolveExplicitRange(tStatus2& status);
  void followReference(tStatus2& status);
  void followLimits(tStatus2& status);
  void chooseReference(f64 offsetValue, tStatus2& status);
  void chooseReferenceAndOffset(tStatus2& status);
  void chooseOffset(tStatus2& status);
  tLimits choosePolarity(f64 offsetValue, tStatus2& status);
  void coerceLimits(const tLimits& reach, tStatus2& status);
  void checkAgainstReference(tStatus2& status) const;
  void refuseExplicitRange(i32 code, tStatus2& status) const;
  void takeRanges(tStatus2& status);

  const tOutputPlace& place;
};
}
