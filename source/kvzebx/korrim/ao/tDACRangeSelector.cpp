/*
 * Finds the reference, offset and polarity with which an output converter reaches the limits that
 * the user wants, honouring whatever the user has fixed, and coerces the limits to what is then
 * reached. `select` runs the steps in a fixed order: external terminals, the user's own values,
 * the open ones, the codes, and last the limits and the two resulting ranges. The steps pass their
 * results on through `isBipolar` and the coerced values of `reference`, `offset`, `low` and
 * `high`. `low` and `high` are the converter's range without the offset, `minimum` and `maximum`
 * the output with it.
 */
#include "tDACRangeSelector.h"
#include "attributeAccess.h"
#include "attributeStates.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tError.h"
#include "tScalingChannelExpert.h"

namespace nKVOVX100 {
namespace {
// The wanted limits don't go with what the user has fixed. Some codes tell modules apart that offer a way out by a terminal.
constexpr i32 kErrorBeyondReferenceAndOffset = -200866, kErrorBeyondRangeAndOffset = -200871;
constexpr i32 kErrorReferenceNeedsOffset = -200867, kErrorBeyondReference = -200868;
constexpr i32 kErrorOffsetNeedsReference = -200869, kErrorBeyondOffset = -200870;
constexpr i32 kErrorRangeNeedsOffset = -200872, kErrorBeyondRange = -200873;

tTolerantF64 about(f64 value) { return {value, kVoltageTolerance}; }
// Each end may miss by the voltage tolerance: 10.00000005 still lies within -10 to 10. Only like
// ends are compared, so an inner minimum above the outer maximum goes unnoticed.
bool contains(const tLimits& outer, const tLimits& inner) { return about(inner.minimum) >= outer.minimum && about(inner.maximum) <= outer.maximum; }
tLimits shift(const tLimits& span, f64 offset) { return {offset + span.minimum, offset + span.maximum}; }

// The first match wins, so the order of a record's list is the order of preference.
template <class tTest>
std::optional<f64> findFirst(std::span<const f64> values, const tTest& fits) {
  const auto found = std::ranges::find_if(values, fits);
  return found == values.end() ? std::nullopt : std::optional(*found);
}

// Gives back a reference to the caller's temporary; it has to be raised within the same statement.
template <class... A>
tError& nameRequested(tError&& error, const A&... attributes) {
  (error.attribute(attributes, kUsageProperty, kUsageConflictingValue), ...);
  return error;
}

void refuseAllBut(f64 allowed, const tAttribute<f64>& attribute, tStatus2& status) {
  tError(kErrorUnsupportedValue)
      .property(attribute.getID())
      .value(attribute.getRequestedValue(), kUsageRequestedValue)
      .value(std::span(&allowed, 1), kUsageAllowedValues)
      .raise(status);
}
}

// An external source on either input outranks the fixed range, which in turn outranks the internal
// limits.
tLimits tDACRangeSelector::getModuleLimits() const {
  if (reference.isExternal() || offset.isExternal()) return getRecord().external;
  return getRecord().fixedRange ? *getRecord().fixedRange : getRecord().internal;
}

// A reference of 10 gives -10 to 10 if bipolar; if unipolar, with a unipolar minimum of 0, it
// gives 0 to 10.
tLimits tDACRangeSelector::getSpan(f64 referenceValue, bool isSpanBipolar) const {
  return {isSpanBipolar ? -referenceValue : getRecord().unipolar.minimum, referenceValue};
}

f64 tDACRangeSelector::fixedOr(f64 tLimits::*end, f64 otherwise) const { return getRecord().fixedRange ? getRecord().fixedRange->*end : otherwise; }

// A low end at the unipolar minimum states a polarity and no size, so by itself it doesn't fix the
// reference.
bool tDACRangeSelector::asksForUnipolar() const {
  return isSetByUser(low) && getRecord().isUnipolar && about(low.getRequestedValue()) == getRecord().unipolar.minimum;
}

bool tDACRangeSelector::reaches(const tLimits& span, f64 offsetValue) const { return contains(shift(span, offsetValue), getWanted()); }

std::optional<f64> tDACRangeSelector::findReference(const tLimits& values, bool isSpanBipolar, f64 offsetValue) const {
  return findFirst(getRecord().references, [&](f64 one) { return contains(shift(getSpan(one, isSpanBipolar), offsetValue), values); });
}

std::optional<f64> tDACRangeSelector::findOffset(const tLimits& span) const {
  return findFirst(getRecord().offsets, [&](f64 one) { return reaches(span, one); });
}

tLimits tDACRangeSelector::getReach() const { return shift({low.getCoercedValue(), high.getCoercedValue()}, offset.value.getCoercedValue()); }

// The sources must be resolved before `getModuleLimits` asks whether they are external, and the
// user's offset validated before a reference is sought around it. Each step that may fail leaves
// its error in the status; the later ones run on or return by themselves.
void tDACRangeSelector::select(tScalingChannelExpert& channel, tStatus2& status) {
  if (getRecord().references.empty() || getRecord().offsets.empty()) status.setCode(kStatusUnexpected, "kvovru");
  reference.resolveTerminal(status);
  offset.resolveTerminal(status);
  if (status.isFatal()) return;

  // Nothing depends on the selection before.
  isBipolar = true;
  restoreRequestedValues(status, reference.value, offset.value, low, high);

  // Each of the user's values by itself
  const bool isRangeExplicit = resolveExplicitRange(status), isOffsetExplicit = isSetByUser(offset.value);
  const f64 offsetValue = isOffsetExplicit ? offset.validateValue(status) : 0.0;
  if (isOffsetExplicit) offset.takeInternalCode(status);
  const tLimits limits = getModuleLimits();
  channel.validateMinMax(maximum, {limits.minimum, limits.maximum}, kVoltageTolerance, kOutputMinimum, false, status);
  channel.validateMinMax(minimum, {limits.minimum, limits.maximum}, kVoltageTolerance, kOutputMaximum, false, status);
  if (status.isFatal()) return;

  // What the user has left open
  tLimits reach;
  if (isRangeExplicit && isOffsetExplicit) {
    // The reach comes from the reference directly; the other branches derive it from the coerced
    // low, high and offset that they have just set.
    reach = choosePolarity(offsetValue, status);
  } else {
    if (isRangeExplicit)
      chooseOffset(status);
    else if (isOffsetExplicit)
      chooseReference(offsetValue, status);
    else
      chooseReferenceAndOffset(status);
    reach = getReach();
  }
  // Only now are both voltages final, so codes taken earlier would not match a value chosen above.
  offset.takeInternalCode(status);
  reference.takeInternalCode(status);

  coerceLimits(reach, status);
  checkAgainstReference(status);
  takeRanges(status);
}

// True: the user has fixed the reference, by its value or by an end of the converter's range.
bool tDACRangeSelector::resolveExplicitRange(tStatus2& status) {
  if (isSetByUser(reference.value)) {
    followReference(status);
    return true;
  }
  // With a unipolar minimum of 0, a low end of 0 alone makes the range unipolar and leaves the
  // reference open, while -5 alone is bipolar and goes on to `followLimits`.
  if (!isSetByUser(high) && (!isSetByUser(low) || asksForUnipolar())) {
    isBipolar = !asksForUnipolar();
    return false;
  }
  followLimits(status);
  return true;
}

// The reference gives the ends of the range; those that the user has set must lie within it.
void tDACRangeSelector::followReference(tStatus2& status) {
  const f64 value = reference.validateValue(status);
  if (status.isFatal()) return;
  // With a reference of 5 and no fixed range the ends are 5 and -5. A high end of 6 is refused,
  // and one of 4 is raised to 5, as the converter can't stop short of its reference.
  const f64 top = fixedOr(&tLimits::maximum, value), bottom = fixedOr(&tLimits::minimum, -value);
  if (isSetByUser(high) && about(top) < high.getRequestedValue()) {
    if (getRecord().fixedRange) return refuseAllBut(top, high, status);
    return nameRequested(tError(kErrorUnsupportedValue), high, reference.value).raise(status);
  }
  if (!isSetByUser(high) || getRecord().fixedRange || about(top) > high.getRequestedValue()) high.setCoercedValue(top, status);

  // An open low end is settled later, by `chooseOffset` or `choosePolarity`, because the polarity
  // depends on the wanted limits.
  if (!isSetByUser(low)) return;
  if (asksForUnipolar())
    isBipolar = false;
  else if (!(about(bottom) <= low.getRequestedValue()))
    nameRequested(tError(kErrorUnsupportedValue), low, reference.value).raise(status);
  else if (about(-value) < low.getRequestedValue())
    low.setCoercedValue(bottom, status);
}

// The ends of the range that the user has set give the reference.
void tDACRangeSelector::followLimits(tStatus2& status) {
  const tOutputRecord& record = getRecord();
  const bool isLowBipolar = isSetByUser(low) && !asksForUnipolar();
  const f64 bottom = isSetByUser(low) ? low.getRequestedValue() : record.unipolar.minimum;
  // A missing high end mirrors the low one: -3 alone asks for -3 to 3. With references 5 and 10 in
  // that order, this gives 5, and the range becomes -5 to 5.
  const tLimits ends{bottom, isSetByUser(high) ? high.getRequestedValue() : -bottom};

  // A module with a fixed range has no choice of reference here: the first one is taken, the high
  // end goes to the fixed maximum, and only the unipolar low end is accepted.
  if (record.fixedRange && isSetByUser(high)) {
    if (isLowBipolar) return refuseAllBut(record.unipolar.minimum, low, status);
    if (!contains(*record.fixedRange, ends)) return refuseAllBut(record.fixedRange->maximum, high, status);
    reference.value.setCoercedValue(record.references.front(), status);
    high.setCoercedValue(record.fixedRange->maximum, status);
    isBipolar = false;
    return;
  }

  // The bipolar span serves unipolar ranges too, as it has the same upper end. The offset is 0
  // because these ends are given without it.
  const std::optional<f64> value = findReference(ends, true, 0.0);
  if (!value) return reference.refuseAsNotInternal(status);
  reference.value.setCoercedValue(*value, status);
  high.setCoercedValue(*value, status);
  if (isLowBipolar) low.setCoercedValue(-*value, status);
  isBipolar = !asksForUnipolar();
}

// Around the user's offset: the first reference that reaches the limits, unipolar if possible; else the last one.
void tDACRangeSelector::chooseReference(f64 offsetValue, tStatus2& status) {
  const tOutputRecord& record = getRecord();
  const tLimits allowed{isBipolar ? record.bipolar.minimum : record.unipolar.minimum, fixedOr(&tLimits::maximum, record.bipolar.maximum)};
  // Seen from the offset: limits of 0 to 10 around an offset of 5 need -5 to 5 from the converter.
  const tLimits wanted = getWanted(), relative = shift(wanted, -offset.value.getRequestedValue());
  // Each limit is passed as both ends of a range, so that it is held against both bounds; passed
  // together, a minimum above the allowed maximum could slip through.
  if (!contains(allowed, {relative.minimum, relative.minimum}) || !contains(allowed, {relative.maximum, relative.maximum}))
    return nameRequested(tError(record.hasExternalReference ? kErrorOffsetNeedsReference : kErrorBeyondOffset), minimum, maximum, offset.value)
        .raise(status);

  std::optional<f64> found = record.isUnipolar ? findReference(wanted, false, offsetValue) : std::nullopt;
  if (found) isBipolar = false;
  // Skipped if a unipolar reference was found or the user's low end asks for unipolar. With offset
  // 5, references 5 and 10 and a unipolar minimum of 0, limits of 6 to 9 fit the unipolar 5 to 10,
  // but 0 to 10 needs the bipolar span of reference 5.
  if (isBipolar) found = findReference(wanted, true, offsetValue);

  // The last reference need not reach the limits; `coerceLimits` then cuts them to what it does
  // reach.
  const tLimits span = getSpan(found.value_or(record.references.back()), isBipolar);
  reference.value.setCoercedValue(span.maximum, status);
  high.setCoercedValue(fixedOr(&tLimits::maximum, span.maximum), status);
  low.setCoercedValue(isBipolar && !found ? fixedOr(&tLimits::minimum, span.minimum) : span.minimum, status);
}

// With the module's first offset: the first unipolar span that reaches the limits, unless a bipolar one is narrower by whole volts.
// When none reaches them the reference becomes 0, which has no code.
void tDACRangeSelector::chooseReferenceAndOffset(tStatus2& status) {
  const tOutputRecord& record = getRecord();
  const f64 offsetValue = record.offsets.front();
  f64 found = record.isUnipolar ? findReference(getWanted(), false, offsetValue).value_or(0.0) : 0.0;
  // A low end set by the user is the unipolar one here, since `resolveExplicitRange` sends any
  // other to `followLimits`. So bipolar candidates are skipped below, and a unipolar span must be
  // taken even if it falls short.
  if (isSetByUser(low) && found == 0.0) found = record.references.back();  // it holds the unipolar low
  isBipolar = found == 0.0;

  u32 narrowest = isBipolar ? kAllOnes : saturateTo<u32>(found - record.unipolar.minimum);
  for (const f64 candidate : record.references) {
    // Equal widths don't displace the earlier find: a unipolar 0 to 10 stays ahead of -5 to 5. For
    // limits of -3 to 3 at offset 0, references 5 and 10 give 5 in either order, as 10 volts are
    // narrower than 20.
    if (isSetByUser(low) || !reaches(getSpan(candidate, true), offsetValue) || !(about(2 * candidate) < narrowest)) continue;
    found = candidate;
    isBipolar = true;
    narrowest = saturateTo<u32>(2 * candidate);
  }

  const tLimits span = getSpan(found, isBipolar);
  reference.value.setCoercedValue(span.maximum, status);
  high.setCoercedValue(fixedOr(&tLimits::maximum, span.maximum), status);
  low.setCoercedValue(fixedOr(&tLimits::minimum, span.minimum), status);
  offset.value.setCoercedValue(found == 0.0 ? 0.0 : offsetValue, status);
}

// For the user's range. An offset other than 0 is never taken unasked: the user hears that it would be needed.
void tDACRangeSelector::chooseOffset(tStatus2& status) {
  const tOutputRecord& record = getRecord();
  const f64 top = high.getCoercedValue();
  std::optional<f64> found;
  // Unipolar is tried if the user's low end asks for it, or if that end is open and the module can
  // do it. A bipolar low end of the user skips both branches and stays as it is.
  if (isSetByUser(low) ? !isBipolar : record.isUnipolar) {
    found = findOffset(getSpan(top, false));
    if (found) isBipolar = false;
    if (found || (isBipolar && !isSetByUser(low))) low.setCoercedValue(fixedOr(&tLimits::minimum, getSpan(top, isBipolar).minimum), status);
  } else if (!isSetByUser(low)) {
    isBipolar = true;
    low.setCoercedValue(fixedOr(&tLimits::minimum, -reference.value.getCoercedValue()), status);
  }
  // With reference 5, a unipolar minimum of 0 and offsets 0 and 5, limits of 2 to 8 fit no
  // unipolar span, nor -5 to 5, but do fit 0 to 10. The offset found is 5, which leads to the
  // error below.
  if (isBipolar) found = findOffset({low.getCoercedValue(), top});

  offset.value.setCoercedValue(found.value_or(record.offsets.front()), status);
  // If no offset helps, the first one stays and the limits are left to `coerceLimits` and
  // `checkAgainstReference`.
  if (!found || about(*found) == 0.0) return;
  if (isSetByUser(reference.value))
    nameRequested(tError(kErrorReferenceNeedsOffset), minimum, maximum, reference.value).raise(status);
  else
    refuseExplicitRange(kErrorRangeNeedsOffset, status);
}

// For the user's range and offset. Gives the values that the converter then reaches.
tLimits tDACRangeSelector::choosePolarity(f64 offsetValue, tStatus2& status) {
  const f64 value = reference.value.getCoercedValue();
  // An open low end lets the limits decide: reference and offset of 5 give 5 to 10 for limits of 6
  // to 9, but 0 to 10 for limits of 3 to 9. A low end of the user has already settled the
  // polarity.
  if (!isSetByUser(low)) {
    isBipolar = !(getRecord().isUnipolar && reaches(getSpan(value, false), offsetValue));
    low.setCoercedValue(getSpan(value, isBipolar).minimum, status);
  }
  return shift(getSpan(value, isBipolar), offsetValue);
}

// The limits end where the converter does; where that goes beyond the module, at the module's.
void tDACRangeSelector::coerceLimits(const tLimits& reach, tStatus2& status) {
  const tLimits limits = getModuleLimits();
  tLimits values = getWanted();
  if (about(reach.minimum) < limits.minimum)
    values.minimum = limits.minimum;
  else if (about(reach.minimum) > values.minimum)
    values.minimum = reach.minimum;
  // A reach of -5 to 5 cuts limits of -10 to 10 to just that, where the module itself allows them;
  // limits of 1 to 4 stay unchanged.
  if (about(reach.maximum) > limits.maximum)
    values.maximum = limits.maximum;
  else if (about(reach.maximum) < values.maximum)
    values.maximum = reach.maximum;
  minimum.setCoercedValue(values.minimum, status);
  maximum.setCoercedValue(values.maximum, status);
}

// Coercion helps only while some of the wanted values lie within what the user has fixed.
void tDACRangeSelector::checkAgainstReference(tStatus2& status) const {
  if (status.isFatal()) return;
  const bool hasOffset = isSetByUser(offset.value), canTakeOffset = !getRecord().offsetTerminals.empty();
  // Measured by the requested limits and the widest span, the bipolar one, so neither earlier
  // coercion nor the chosen polarity affects the answer. An offset that the user didn't set counts
  // as 0.
  const tLimits span = shift(getSpan(reference.value.getCoercedValue(), true), hasOffset ? offset.value.getCoercedValue() : 0.0);
  const bool isAbove = about(minimum.getRequestedValue()) >= span.maximum;
  const bool isOutside = isAbove || about(maximum.getRequestedValue()) <= span.minimum;

  if (isSetByUser(reference.value) && hasOffset && isAbove)
    return nameRequested(tError(kErrorBeyondReferenceAndOffset), minimum, maximum)
        .conflicting(reference.value)
        .conflicting(offset.value)
        .raise(status);
  // With a reference of 5, limits of 3 to 8 overlap the span and are merely cut to 5, while 6 to 9
  // lie outside and are refused. Touching the edge, as 5 to 8 does, counts as outside.
  if (!isOutside) return;
  if (isSetByUser(reference.value) && !hasOffset) {
    // Modules with offset terminals get the code that tells of a needed offset, as the user can
    // supply one there.
    if (canTakeOffset) return nameRequested(tError(kErrorReferenceNeedsOffset), minimum, maximum, reference.value).raise(status);
    return nameRequested(tError(kErrorBeyondReference), minimum, maximum).conflicting(reference.value).raise(status);
  }
  // Without a reference or range of the user there is nothing that the limits could conflict with.
  if (!isSetByUser(high) && !isSetByUser(low)) return;
  if (!hasOffset) return refuseExplicitRange(canTakeOffset ? kErrorRangeNeedsOffset : kErrorBeyondRange, status);
  nameRequested(tError(kErrorBeyondRangeAndOffset), minimum, maximum).conflicting(low).conflicting(high).conflicting(offset.value).raise(status);
}

// Both limits are named in any case, an end of the range only if the user has set it.
void tDACRangeSelector::refuseExplicitRange(i32 code, tStatus2& status) const {
  tError error(code);
  for (const tAttribute<f64>* attribute : {&minimum, &maximum, &high, &low})
    if (attribute == &minimum || attribute == &maximum || isSetByUser(*attribute))
      error.attribute(*attribute, kUsageProperty, kUsageConflictingValue);
  error.raise(status);
}

void tDACRangeSelector::takeRanges(tStatus2& status) {
  if (status.isFatal()) return;
  // Coercion can cross the limits: 6 to 8 against a reach of -5 to 5 leaves a minimum of 6 above a
  // maximum of 5. Equal limits pass.
  if (!(minimum.getCoercedValue() <= maximum.getCoercedValue()))
    return nameRequested(tError(kErrorMinimumNotBelowMaximum), maximum, minimum, offset.value).raise(status);
  // The codes span the converter's whole reach, offset included, or the fixed range where there is
  // one; the output range is the part within the coerced limits. After an error both keep their
  // earlier values.
  const tLimits codes = getRecord().fixedRange ? *getRecord().fixedRange : getReach();
  converterRange = {codes.minimum, codes.maximum};
  outputRange = {minimum.getCoercedValue(), maximum.getCoercedValue()};
}
}
