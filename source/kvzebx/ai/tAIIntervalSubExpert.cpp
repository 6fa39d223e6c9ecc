/*
 * Converts a channel's minimum and maximum to the units of the module's ranges, chooses a range
 * for them and converts the outcome back into coerced values. computeRange makes one tSearch per
 * call, which filters the range table by wiring, excitation and measurement and then picks the
 * candidate that covers the request best. If the filter leaves nothing, the search repeats it with
 * conditions dropped, to find the setting that the error should name. The conversion for a
 * completed quarter bridge reverses order, so a converted pair of limits is sorted again before it
 * is used as an interval.
 */
#include "tAIIntervalSubExpert.h"
#include <cmath>
#include "numbers.h"
#include "tAIFrontEndIntervalConstraintAlgorithm.h"
#include "usageTypes.h"

namespace nKVOVX100 {
namespace {
using tCandidates = tVector<const tScaledDecimalRange*>;
constexpr f64 kEpsilon = std::numeric_limits<f64>::epsilon(), kUnbounded = std::numeric_limits<f64>::max();

tLimits ordered(f64 a, f64 b) { return a > b ? tLimits{b, a} : tLimits{a, b}; }
tLimits limitsOf(const tScaledDecimalRange& range) { return {range.minimum.toF64(), range.maximum.toF64()}; }
// Two intervals that do not meet give a minimum above the maximum; nothing here checks for that.
tLimits intersect(const tLimits& a, const tLimits& b) { return {std::max(a.minimum, b.minimum), std::min(a.maximum, b.maximum)}; }

// Between a channel's units and those of the module's ranges. Both ways can turn the order of two limits round.
f64 toRangeUnits(const tAIChannelSetup& setup, f64 value) {
  // Undoes the scaling first and the bridge completion second, the reverse of fromRangeUnits,
  // which completes the bridge before it multiplies.
  if (setup.excitation.isScaling) value /= setup.excitation.requestedFactor;
  if (!setup.completionResistance) return value;
  // With a nominal 120 ohms, a ratio of 0 gives 120 / 0.5 - 120 = 120 ohms and 0.1 gives 120 / 0.6
  // - 120 = 80, so the resistance falls as the ratio rises. At -0.5 the divisor would be zero,
  // hence kUnbounded there and below; above 0.5 the formula would go negative, hence 0.
  const f64 nominal = *setup.completionResistance;
  return value <= -0.5 ? kUnbounded : value <= 0.5 ? nominal / (value + 0.5) - nominal : 0.0;
}
// The factor is a parameter because computeRange needs both: the actual one for what the channel
// measures, the requested one to judge the limits that the user gave.
f64 fromRangeUnits(const tAIChannelSetup& setup, f64 value, f64 factor) {
  if (setup.completionResistance) value = completeQuarterBridge(value, *setup.completionResistance);
  return setup.excitation.isScaling ? value * factor : value;
}
tLimits fromRangeUnits(const tAIChannelSetup& setup, const tLimits& limits, f64 factor) {
  return ordered(fromRangeUnits(setup, limits.minimum, factor), fromRangeUnits(setup, limits.maximum, factor));
}

struct tInput {  // the part of a front end that takes the signal
  tLimits limits;
  u16 quantity;
};
tInput findInput(const tFrontEndRecord& frontEnd, const tAIChannelSetup& setup) {
  using enum tMeasurementClass;
  const tMeasurementClass kind = setup.measurement.kind;
  // Tested before the kind, so that a bridge completed by software is searched in ohms even if the
  // front end has a bridge of its own. The limits stay open until pick() intersects them with the
  // widest candidate.
  if (setup.completionResistance) return {{-kUnbounded, kUnbounded}, kResistanceQuantity};
  if (kind == kBridge && frontEnd.bridge) return {*frontEnd.bridge, kRatioQuantity};
  if (kind == kCurrent && frontEnd.current && !frontEnd.current->isMeasuredAsVoltage) return {*frontEnd.current, kCurrentQuantity};
  if (kind == kResistive && frontEnd.resistance) return {*frontEnd.resistance, kResistanceQuantity};
  // Also serves a current that is measured as a voltage, and a kind for which the front end has no
  // entry.
  return {frontEnd.voltage, kVoltageQuantity};
}

void refuseOrder(const tAttribute<f64>& lower, const tAttribute<f64>& upper, tStatus2& status) {
  tError(kErrorMinimumNotBelowMaximum).attribute(lower, kUsageProperty).attribute(upper, kUsageProperty).raise(status);
}

// The values that the table takes some range from, but not this one. `valueOf` gives none for a constraint about something else.
template <class T, class tValueOf>
tVector<T> listValuesThatKeep(const tScaledDecimalRange* range, const tInputRangeTable& table, const tValueOf& valueOf) {
  // A constraint marked leavesNoOther counts as having no value, both when values are gathered and
  // when they are tested.
  const auto takenFor = [&](const tRangeConstraint& constraint) { return constraint.leavesNoOther ? std::optional<T>() : valueOf(constraint); };
  tVector<T> values;
  for (const tRangeConstraint& constraint : table.constraints) {
    const std::optional<T> value = takenFor(constraint);
    const auto takesIt = [&](const tRangeConstraint& other) { return other.range == range && takenFor(other) == value; };
    // If this range is taken away at 5 and 10, and another at 2.5 and 5, the result is 2.5: the
    // one listed value at which this range survives.
    if (value && std::ranges::none_of(table.constraints, takesIt)) addToSet(values, *value);
  }
  return values;
}
}

// One look for the range that holds a channel's limits, among those that its wiring and excitation allow.
class tAIIntervalSubExpert::tSearch {
 public:
  tSearch(const tAIIntervalSubExpert& expert, const tAIChannelSetup& setup, const tLimits& wanted, const tCIWString& channelName, tStatus2& status)
      : expert(expert),
        setup(setup),
        channelName(channelName),
        status(status),
        input(findInput(*expert.frontEnd, setup)),
        request{wanted.minimum, wanted.maximum, input.quantity} {}

  const tScaledDecimalRange* run() {  // null, maybe without an error: none fits
    // The isFatal() tests that follow have to precede getTable(), which dereferences this pointer.
    if (!expert.frontEnd->ranges) status.setCode(kStatusUnexpected, "kvovru");
    const tCandidates candidates = findCandidates(setup.wiring, getExcitation());
    if (candidates.empty() && !status.isFatal() && !getTable().constraints.empty()) explainEmptyList();
    return pick(candidates);
  }
  const tLimits& getAllowed() const { return input.limits; }  // narrowed to the widest range that the channel may have

 private:
  const tInputRangeTable& getTable() const { return *expert.frontEnd->ranges; }
  // Null means that excitation is no criterion of the search.
  const tExcitationRecord* getExcitation() const { return expert.frontEnd->excitation ? setup.excitation.record : nullptr; }

  tCandidates findCandidates(tWiring wiring, const tExcitationRecord* excitation) {  // bipolar ones first, then from wide to narrow
    if (status.isFatal()) return {};
    nKVOVRLP100::tAIFrontEndIntervalConstraintAlgorithm algorithm(getTable());
    algorithm.bridge = setup.bridge;
    algorithm.positiveInput = setup.measurement.channel->positiveInput;
    algorithm.negativeInput = setup.measurement.channel->negativeInput;
    algorithm.wiring = wiring;
    algorithm.usage = setup.measurement.usage;
    algorithm.excitation = excitation;
    algorithm.internalChannel = setup.internalChannel;
    algorithm.auxiliaryKey = 0;
    algorithm.findMatchingConstraints(status);
    // Ranks the ranges against a tiny request just above zero, so that their order does not depend
    // on the channel's limits. pick() relies on the widest being in front.
    const tRequestedLimits atZero{0.0, kEpsilon, input.quantity};
    std::stable_sort(algorithm.ranges.begin(), algorithm.ranges.end(), [&](auto* a, auto* b) { return lessScaledDecimalRange(atZero, a, b); });
    // The vector is a member of a local object, so without std::move it would be copied.
    return std::move(algorithm.ranges);
  }

  const tScaledDecimalRange* pick(const tCandidates& candidates) {
    if (status.isFatal() || candidates.empty()) return nullptr;
    const auto* best = *std::ranges::max_element(candidates, [&](auto* a, auto* b) { return lessFractionCovered(request, a, b); });
    const tLimits widest = limitsOf(*candidates.front());
    // An input of ±5 with a widest range of ±10 stays at ±5, one of ±11 becomes ±10. computeRange
    // reads this even when no range fits, so it has to precede the returns below.
    input.limits = intersect(input.limits, widest);
    // A best fraction that is zero but for rounding means that no candidate fits.
    if (best->getFractionCovered(request.low, request.high, request.kind, status) > kEpsilon) return best;

    const auto refuse = [&](u32 id, f64 requested, tScaledDecimal tScaledDecimalRange::*end) {
      tVector<f64> ends;
      for (const tScaledDecimalRange* candidate : candidates) ends.push_back((candidate->*end).toF64());
      refuseValue(id, requested, ends, status);
    };
    // Blames just those ends of the range that the user has set. Otherwise null goes back without
    // an error, and computeRange checks minimum and maximum against the allowed limits.
    if (isSetByUser(expert.rangeHigh) && request.high > widest.maximum) refuse(kInputRangeHigh, request.high, &tScaledDecimalRange::maximum);
    if (isSetByUser(expert.rangeLow) && request.low < widest.minimum) refuse(kInputRangeLow, request.low, &tScaledDecimalRange::minimum);
    return nullptr;
  }

  // Leaves out excitation and terminal configuration, then takes one after the other back in, to see which takes the last range away.
  // Limits that no range covers even so are left to the caller.
  void explainEmptyList() {
    const tCandidates relaxed = findCandidates(tWiring::kNone, nullptr);
    if (relaxed.empty()) status.setCode(kStatusUnexpected, "kvovru");
    const tScaledDecimalRange* fitting = pick(relaxed);
    if (!fitting) return;
    // A range fits once both criteria are dropped, so one of them excluded it. If bringing
    // excitation back empties the list, that is the cause; if a range still fits, the wiring is.
    const tCandidates withExcitation = findCandidates(tWiring::kNone, getExcitation());
    if (withExcitation.empty()) return blameExcitation(fitting);
    fitting = pick(withExcitation);
    if (fitting) blameWiring(fitting);
  }

  // Reached only when excitation was a criterion: with a null one, the second lookup would repeat
  // the first, which was not empty.
  void blameExcitation(const tScaledDecimalRange* fitting) {
    const tVector<f64> levels = listValuesThatKeep<f64>(fitting, getTable(), [](const tRangeConstraint& constraint) {
      return constraint.excitation ? std::optional(constraint.excitation->value.toF64()) : std::nullopt;
    });
    refuseUnlessEmpty(kExcitationValue, setup.excitation.record->value.toF64(), levels);
  }

  void blameWiring(const tScaledDecimalRange* fitting) {
    const tVector<i32> configurations = listValuesThatKeep<i32>(fitting, getTable(), [&](const tRangeConstraint& constraint) {
      return constraint.wiring != tWiring::kNone ? std::optional(getTerminalConfiguration(constraint.wiring, status)) : std::nullopt;
    });
    refuseUnlessEmpty(kTerminalConfiguration, getTerminalConfiguration(setup.wiring, status), configurations);
    i32 own = 0;  // without memory the error stays as it is
    if (auto* description = status.getDescription()) nKVHARLEK_1_0::addChannelNameToStatusDescription(*description, channelName, own);
  }

  template <class T>
  void refuseUnlessEmpty(u32 id, T requested, const tVector<T>& allowed) {
    allowed.checkAllocation(status);
    if (allowed.empty()) status.setCode(kStatusUnexpected, "kvovru");
    refuseValue(id, requested, allowed, status);
  }

  const tAIIntervalSubExpert& expert;
  const tAIChannelSetup& setup;
  const tCIWString& channelName;
  tStatus2& status;
  // Has to stay declared before request, whose initializer reads input.quantity: members are
  // initialized in the order of their declaration.
  tInput input;
  const tRequestedLimits request;
};

void tAIIntervalSubExpert::initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, bool hasReducedCodeCount, tStatus2& status) {
  frontEnd = newInput.frontEnd;
  // A resolution of 16 gives 65536 codes, or 65534 with the reduced count. getCodeWidth() divides
  // by this: a span of 20 gives a width of about 0.000305.
  codeCount = std::exp2(newInput.converter->resolution) - (hasReducedCodeCount ? 2 : 0);
  attributes.add(std::tie(minimum, maximum, units, allowedMinimum, allowedMaximum, rangeLow, rangeHigh, resolutionUnits, resolution), status);
}

void tAIIntervalSubExpert::computeRange(const tAIChannelSetup& setup, tScalingChannelExpert& channel, tStatus2& status) {
  if (status.isFatal()) return;

  // An end of the range that has been set counts in place of the channel's limit, and is in the range's units already.
  const tAttribute<f64>&lower = isSet(rangeLow) ? rangeLow : minimum, &upper = isSet(rangeHigh) ? rangeHigh : maximum;
  // Two ends can be compared only in the same units: a lower range end of 200 ohms beside a
  // maximum of 0.1 says nothing about their order. Where the units do agree, equal limits are
  // refused like reversed ones.
  const bool haveOneUnit = isSet(rangeLow) == isSet(rangeHigh) || (!setup.excitation.isScaling && !setup.completionResistance);
  if (haveOneUnit && lower.getRequestedValue() >= upper.getRequestedValue()) return refuseOrder(lower, upper, status);
  // With a completion of 350 ohms, limits of -0.1 and 0.1 become 525 and 233.3 ohms, which are
  // then sorted to 233.3 and 525.
  const tLimits wanted = ordered(isSet(rangeLow) ? lower.getRequestedValue() : toRangeUnits(setup, lower.getRequestedValue()),
                                 isSet(rangeHigh) ? upper.getRequestedValue() : toRangeUnits(setup, upper.getRequestedValue()));
  tSearch search(*this, setup, wanted, channel.name, status);
  const tScaledDecimalRange* found = search.run();
  // kNoRange keeps the pointer valid, so that getRange() can be called after a search that found
  // nothing.
  range = found ? found : &kNoRange;
  if (status.isFatal()) return;

  const f64 actual = setup.excitation.actualFactor, requested = setup.excitation.requestedFactor;
  const auto report = [&](const tLimits& limits, tAttribute<f64>& low, tAttribute<f64>& high) {
    low.setCoercedValue(limits.minimum, status);
    high.setCoercedValue(limits.maximum, status);
  };
  const tLimits& allowed = search.getAllowed();
  report(fromRangeUnits(setup, allowed, actual), allowedMinimum, allowedMaximum);
  // Each end is converted by itself, as the overload for limits would sort them and hide the
  // reversal.
  isInverted = fromRangeUnits(setup, allowed.minimum, actual) > fromRangeUnits(setup, allowed.maximum, actual);

  // The user's limits presume the excitation asked for. Their tolerance is that of the range, where that is the smaller one.
  const tLimits valid = fromRangeUnits(setup, allowed, requested);
  // Moves both ends inward by the tolerance in the range's units, to see how much that is in the
  // channel's. With a factor of 0.001 the margin shrinks to a thousandth of kEqualityTolerance;
  // with 10 it would grow tenfold, so std::min holds it at kEqualityTolerance.
  const tLimits inner = fromRangeUnits(setup, {allowed.minimum + kEqualityTolerance, allowed.maximum - kEqualityTolerance}, requested);
  const tRange<f64k> validRange{valid.minimum, valid.maximum};
  channel.validateMinMax(minimum, validRange, std::min(std::fabs(inner.minimum - valid.minimum), kEqualityTolerance), kInputMaximum, true, status);
  channel.validateMinMax(maximum, validRange, std::min(std::fabs(inner.maximum - valid.maximum), kEqualityTolerance), kInputMinimum, true, status);
  if (!found) return refuseOrder(minimum, maximum, status);

  // getLimits(), and through it getCodeWidth(), reads these coerced values back.
  report(limitsOf(*found), rangeLow, rangeHigh);
  // A range can be wider than what the input takes: ±10 on an input limited to ±5 is reported as
  // ±5 here, while rangeLow and rangeHigh show ±10.
  report(fromRangeUnits(setup, intersect(limitsOf(*found), allowed), actual), minimum, maximum);
}
}
