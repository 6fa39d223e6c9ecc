/*
 * Turns the analog triggers registered on a module into comparator codes and writes the limits
 * that those codes stand for back to the user's attributes. The triggers in use are gathered
 * first, then one of two routes is taken: a comparator that the triggers share, or edges watched
 * by the channels' own comparators. The shared route settles the form, the source, the codes, the
 * coupling and the watched edge in that order, because later steps read what earlier ones stored.
 * Conflicts are raised into the status, which is tested before codes or coupling are stored.
 */
#include "attributeAccess.h"
#include "errorCodes.h"
#include "kvqyai/utilities.h"
#include "tBRXCartridgeAnalogTriggerSubExpert.h"
#include <algorithm>

namespace nKVOVX100 {
using nKVVIQ200::kStateDefault, nKVVIQ200::kStateUser;

namespace {
constexpr i32 kErrorAnalogTriggersDiffer = -201104;

// Codes are computed from the requested value; the coerced one is passed along for the errors that
// refuse a threshold.
tThresholdValue readThreshold(tAttribute<f64>& attribute, tStatus2& status) {
  const f64 coerced = attribute.getValue(status);
  return {attribute.getID(), attribute.getRequestedValue(), coerced};
}

// After this the user reads back the limits as rounded to the codes, not the numbers asked for.
void writeBack(const tAnalogTriggerRegistration& trigger, const tThresholdCodes& codes, tStatus2& status) {
  trigger.limit->setCoercedValue(codes.limit, status);
  trigger.secondLimit->setCoercedValue(codes.secondLimit, status);
}

// A trigger can stay registered while its type is kNone, so being registered does not make it
// count.
bool isInUse(const auto& registration) { return registration.type->getRequestedValue() != kNone; }
}

tError tBRXCartridgeAnalogTriggerSubExpert::startConflict(i32 code, std::source_location where) const {
  return tError(code, where).value(device, kUsageDevice).newline().header(kUsageHeader).newline();
}

template <class T>
void tBRXCartridgeAnalogTriggerSubExpert::refuseDifference(const tAttribute<T>& first, const tAttribute<T>& other, tStatus2& status) const {
  startConflict(kErrorAnalogTriggersDiffer).attribute(first).newline().attribute(other).raise(status);
}

// All triggers on a module share its comparator. `differs(first, other)` compares an attribute of theirs.
template <class T>
void tBRXCartridgeAnalogTriggerSubExpert::requireAgreement(tTriggers active, tAttribute<T>* tAnalogTriggerRegistration::*attribute,
                                                           const auto& differs, tStatus2& status) const {
  // The front is taken without a test, so `active` must hold at least one trigger. The first one
  // is the yardstick: with sources a, a, b the error names those of the first and the third.
  const tAttribute<T>& first = *(active.front()->*attribute);
  for (const tTrigger* other : active.subspan(1))
    if (differs(first, *(other->*attribute))) refuseDifference(first, *(other->*attribute), status);
}

void tBRXCartridgeAnalogTriggerSubExpert::compile(tStatus2& status) {
  checkACCouplingSupport(status);
  tVector<const tTrigger*> active;
  for (const tTrigger& trigger : triggers)
    if (isInUse(trigger)) active.push_back(&trigger);
  active.checkAllocation(status);
  if (status.isFatal()) return;

  // Starts afresh, or a compile without an edge would still carry the channels of the one before.
  watched = tVector<tWatchedChannel>();
  // The channels' own comparators serve edges. A level or window trigger by itself takes the
  // shared route even on a module that has them.
  if (hasChannelComparators() && ((edge && isInUse(*edge)) || (multiEdge && isInUse(*multiEdge))))
    compileChannelComparators({active.data(), active.size()}, status);
  else
    compileSharedComparator({active.data(), active.size()}, status);
}

void tBRXCartridgeAnalogTriggerSubExpert::checkACCouplingSupport(tStatus2& status) const {
  if (status.isFatal() || getRecord().supportsACCoupling) return;
  const auto refuse = [&](u32 attributeID) {
    tError error(kErrorAttributeNotSupported);
    error.value(device, kUsageDevice).newline().property(attributeID, kUsageListedProperty).enumeration(attributeID, kAC).raise(status);
  };
  if (edge && edge->coupling->getValue(status) == kAC) refuse(edge->coupling->getID());
  // A single edge goes before a multi-edge here. One kAC among the entries of the list is enough
  // to refuse it.
  if (!edge && multiEdge && std::ranges::count(multiEdge->couplings->getValue(status), kAC)) refuse(multiEdge->couplings->getID());
}

void tBRXCartridgeAnalogTriggerSubExpert::checkFiniteAcquisition(const tAttribute<i32>& type, tStatus2& status) const {
  // Edges on channel comparators need a finite acquisition; without it the trigger type is
  // reported as in conflict with continuous sampling.
  if (isFinite) return;
  tError error = startConflict(kErrorConflictingAttributes);
  error.attribute(type).newline().property(kSampleMode, kUsageListedProperty).enumeration(kSampleMode, kContinuous).raise(status);
}

tBRXCartridgeAnalogTriggerSubExpert::tForm tBRXCartridgeAnalogTriggerSubExpert::determineTriggerKind(tStatus2& status) const {
  tForm found = tForm::kNone;
  const tTrigger* decisive = nullptr;
  for (const tTrigger& trigger : triggers) {
    const i32 type = trigger.type->getRequestedValue();
    // An edge and a level both compare with one level and its hysteresis, so they share a form and
    // can stand together. A window has two limits and conflicts with either.
    const tForm its = type == kAnalogEdge || type == kAnalogLevel ? tForm::kLevel : type == kAnalogWindow ? tForm::kWindow : tForm::kNone;
    if (its == tForm::kNone && type != kNone) status.setCode(kStatusUnexpected, "kvovru");
    if (found == tForm::kNone) {
      found = its;
      decisive = &trigger;
    } else if (its != found)
      refuseDifference(*decisive->type, *trigger.type, status);
  }
  return found;
}

tAnalogTriggerSourceInfo tBRXCartridgeAnalogTriggerSubExpert::getTriggerSourceInfo(const tCIWString& name, tStatus2& status) const {
  if (iBRXAIChannelQueries* channel = findChannel(name, status)) return {channel, channel->getScaling(status)};
  // A name that matches no channel is taken as a source inside the module: the channel is null, no
  // scaler is given, and the range comes from the module's record.
  return {nullptr, {.minimum = getRecord().internalRange.minimum, .maximum = getRecord().internalRange.maximum}};
}

tAnalogTriggerSourceInfo tBRXCartridgeAnalogTriggerSubExpert::checkCommonTriggerSource(tTriggers active, tStatus2& status) const {
  const auto differs = [](const auto& first, const auto& other) { return first.getRequestedValue() != other.getRequestedValue(); };
  // Once the requested names agree, the source of the first trigger stands for all of them.
  requireAgreement(active, &tTrigger::source, differs, status);
  return getTriggerSourceInfo(active.front()->source->getRequestedValue(), status);
}

tThresholdCodes tBRXCartridgeAnalogTriggerSubExpert::computeCodes(const tTrigger& trigger, const tAnalogTriggerSourceInfo& source,
                                                                  tStatus2& status) const {
  const tThresholdValue limit = readThreshold(*trigger.limit, status), secondLimit = readThreshold(*trigger.secondLimit, status);
  const tThresholdCoder coder(*task, *input, source, status);
  if (status.isFatal()) return {};
  // `form` must be settled before this call, as it decides what secondLimit means: the bottom of a
  // window, or the hysteresis of a level. For a level the coder must also know whether the user
  // set the hysteresis, since otherwise it may choose one itself.
  if (form == tForm::kWindow) return coder.computeWindowCodes(trigger.condition, limit, secondLimit, status);
  return coder.computeLevelAndHysteresisCodes(trigger.condition, limit, secondLimit, trigger.secondLimit->getState() == kStateUser, status);
}

// Triggers agree when they come to the same codes, whatever values the user gave.
void tBRXCartridgeAnalogTriggerSubExpert::computeTriggerCodes(tTriggers active, const tAnalogTriggerSourceInfo& source, tStatus2& status) {
  const tTrigger& first = *active.front();
  const tThresholdCodes common = computeCodes(first, source, status);
  for (const tTrigger* other : active.subspan(1)) {
    // Comparing codes lets small differences pass. With a range of -10 to 10, 16 bits and no
    // calibration constants, levels of 1.0 and 1.0001 both come to code 36045 and agree.
    const tThresholdCodes its = computeCodes(*other, source, status);
    if (its.condition != common.condition) refuseDifference(*first.when, *other->when, status);
    if (its.code != common.code) refuseDifference(*first.limit, *other->limit, status);
    if (its.secondCode != common.secondCode) refuseDifference(*first.secondLimit, *other->secondLimit, status);
  }
  // On a conflict the earlier codes stay and no limit is written back.
  if (status.isFatal()) return;
  codes = common;
  for (const tTrigger* trigger : active) writeBack(*trigger, codes, status);
}

void tBRXCartridgeAnalogTriggerSubExpert::checkTriggerCoupling(tTriggers active, const tAnalogTriggerSourceInfo& source, tStatus2& status) {
  if (source.channel) needAttribute(*source.channel, kCoupling, status);
  const auto differs = [](const auto& first, const auto& other) {
    // A later trigger that leaves its coupling at the default follows the first one: a first
    // trigger at kAC and an untouched second give kAC without an error.
    return other.getState() != kStateDefault && first.getRequestedValue() != other.getRequestedValue();
  };
  requireAgreement(active, &tTrigger::coupling, differs, status);
  if (!status.isFatal()) coupling = active.front()->coupling->getRequestedValue();
}

void tBRXCartridgeAnalogTriggerSubExpert::watchEdge(tStatus2& status) {
  if (!edge || status.isFatal()) return;
  // Copies `codes`, so it must run after they are stored for this compile.
  tWatchedChannel channel{edge->source->getRequestedValue(), codes, edge->when->getValue(status)};
  channel.name.checkAllocation(status);
  watched.push_back(std::move(channel));
  watched.checkAllocation(status);
}

void tBRXCartridgeAnalogTriggerSubExpert::compileSharedComparator(tTriggers active, tStatus2& status) {
  const tForm found = determineTriggerKind(status);
  if (status.isFatal()) return;
  form = found;
  // A form other than kNone also proves that `active` is not empty, which the steps below need
  // when they take its front.
  if (form == tForm::kNone) return;
  const tAnalogTriggerSourceInfo source = checkCommonTriggerSource(active, status);
  computeTriggerCodes(active, source, status);
  checkTriggerCoupling(active, source, status);
  watchEdge(status);
}

void tBRXCartridgeAnalogTriggerSubExpert::compileChannelComparators(tTriggers active, tStatus2& status) {
  // Must come before computeCodes, which would treat the limits as a window's if an earlier
  // compile had left that form.
  form = tForm::kLevel;
  if (edge && edge->type->getRequestedValue() == kAnalogEdge) {
    checkFiniteAcquisition(*edge->type, status);
    // The triggers in use must agree on the source, but the codes come from the edge alone.
    const tThresholdCodes its = computeCodes(*edge, checkCommonTriggerSource(active, status), status);
    if (status.isFatal()) return;
    codes = its;
    writeBack(*edge, codes, status);
    watchEdge(status);
  } else if (multiEdge && multiEdge->type->getRequestedValue() == kAnalogMultiEdge) {
    checkFiniteAcquisition(*multiEdge->type, status);
    compileMultiEdge(status);
  }
}

void tBRXCartridgeAnalogTriggerSubExpert::compileMultiEdge(tStatus2& status) {
  auto &levels = *multiEdge->levels, &hystereses = *multiEdge->hystereses;
  const tVector<i32>& slopes = multiEdge->slopes->getValue(status);
  tVector<tCIWString> names;
  nKVQYAI100::parseColonSyntaxStringToVectorW(multiEdge->sources->getRequestedValue(), names, status);
  // Entry i of each list belongs to name i, and the loop indexes the lists without another test.
  // Longer lists pass, but three names with two slopes set the status ahead of the loop.
  const std::size_t shortest = std::min({levels.getValue(status).size(), levels.getRequestedValue().size(), hystereses.getRequestedValue().size(),
                                         slopes.size(), multiEdge->couplings->getValue(status).size()});
  if (shortest < names.size()) status.setCode(kStatusUnexpected, "kvovru");

  // Collected apart and written after the loop, because the loop still reads the coerced levels of
  // the attribute by index.
  tVector<f64> coercedLevels, coercedHystereses;
  for (std::size_t i = 0; i < names.size() && !status.isFatal(); ++i) {
    const tAnalogTriggerSourceInfo source = getTriggerSourceInfo(names[i], status);
    const tThresholdValue level{levels.getID(), levels.getRequestedValue()[i], levels.getCoercedValue()[i]};
    const tThresholdValue hysteresis{hystereses.getID(), hystereses.getRequestedValue()[i], hystereses.getRequestedValue()[i]};
    const i32 condition = slopes[i] == kRising ? kAboveLevel : kBelowLevel;
    const tThresholdCoder coder(*task, *input, source, status);
    const tThresholdCodes its = coder.computeLevelAndHysteresisCodes(condition, level, hysteresis, hystereses.getState() == kStateUser, status);
    // The name is moved away here, so names[i] must not be read after this. The codes of a
    // multi-edge go into `watched`, not into the member `codes`.
    watched.push_back({std::move(names[i]), its, slopes[i]});
    coercedLevels.push_back(its.limit);
    coercedHystereses.push_back(its.secondLimit);
  }
  checkAllocations(status, watched, coercedLevels, coercedHystereses);
  hystereses.setCoercedValue(coercedHystereses, status);
  levels.setCoercedValue(coercedLevels, status);
}
}
