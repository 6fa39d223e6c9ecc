/*
 * Ties an analog trigger of a chassis to the comparator in the module that has its source channel.
 * `prepare` completes the attributes, finds the module's sub-expert and registers the trigger
 * there; `compile` then fills in the route, and `release` ends the registration. The comparator
 * found is kept between these calls, so `compile` fails without an earlier `prepare`. The
 * single-channel and multi-edge kinds supply their own attributes and registration.
 */
#include "analogTriggerKinds.h"
#include "attributeAccess.h"
#include "kvqyai/utilities.h"
#include "triggerErrors.h"
#include "triggerSources.h"

namespace nKVOVX100 {
void tBRXChassisAnalogTriggerSubExpert::initialize(const tChassisTriggerContext& newContext, tAttribute<i32>& holderType, tStatus2& status) {
  context = &newContext;
  type = &holderType;
  context->attributes->addAttribute(source, status);
  addAttributes(*context->attributes, status);
}

void tBRXChassisAnalogTriggerSubExpert::prepare(tStatus2& status) {
  if (status.isFatal()) return;
  completeAttributes(status);
  iBRXCartridgeAnalogTriggerSubExpert* found = findCartridgeAnalogTriggerSubExpert(*context->modules, source, status);
  if (found != comparator) {  // the module before must not keep a trigger on a channel that it doesn't have
    // `release` does nothing on a fatal status, which a failed search may have left, so it gets a
    // status of its own.
    tLocalStatus own(status);
    release(own);
  }
  comparator = found;
  // Happens on each call, also if the module is still the same.
  if (comparator) registerWith(*comparator, status);
}

void tBRXChassisAnalogTriggerSubExpert::compile(tRouteEnds& route, tStatus2& status) {
  if (!comparator) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  route.modifiers = getSignalModifiers(*comparator, status);
  route.polarityAttribute = static_cast<i32>(polarityID);
  route.sourceAttribute = static_cast<i32>(source.getID());
  // Only a trigger that follows the master, on a device in the slave role, is routed from the
  // source as the user requested it. Otherwise the route starts at the module's comparison event.
  const bool isSlave = followsMaster() && readValue(*context->attributes, kSyncRole, status) == kClockSlave;
  route.source = isSlave ? source.getRequestedValue() : comparator->getComparisonEventTerminal();
}

void tBRXChassisAnalogTriggerSubExpert::release(tStatus2& status) {
  // The pointer is cleared along with the call, so a second release does nothing. On a fatal
  // status both pointer and registration stay.
  if (comparator && !status.isFatal()) std::exchange(comparator, nullptr)->unregisterTrigger(this, status);
}

tSingleChannelAnalogTrigger::tSingleChannelAnalogTrigger(const tAnalogKeys& keys, tRegister registerTrigger, bool pauses)
    : tBRXChassisAnalogTriggerSubExpert(keys.source, keys.when),
      registerTrigger(registerTrigger),
      pauses(pauses),
      limit(keys.limit),
      secondLimit(keys.secondLimit),
      when(keys.when),
      coupling(keys.coupling) {}

void tSingleChannelAnalogTrigger::addAttributes(tZEBAttributeMap& attributes, tStatus2& status) {
  attributes.add(std::tie(limit, secondLimit, when, coupling), status);
}

void tSingleChannelAnalogTrigger::registerWith(iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) {
  (module.*registerTrigger)({this, type, &source, &limit, &secondLimit, &when, &coupling}, status);
}

u32 tSingleChannelAnalogTrigger::getSignalModifiers(const iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) const {
  if (module.hasChannelComparators()) return module.getSignalModifiers();
  // Inversion and pausing cancel out: an inverted output is inverted again for a trigger that
  // doesn't pause, but kept for one that does.
  return module.isComparatorOutputInverted(status) != pauses ? kInvertSignal : kKeepSignal;
}

tBRXChassisAnalogMultiEdgeTriggerSubExpert::tBRXChassisAnalogMultiEdgeTriggerSubExpert(const tMultiEdgeKeys& keys)
    : tBRXChassisAnalogTriggerSubExpert(keys.sources, keys.slopes),
      levels(keys.levels),
      hystereses(keys.hystereses),
      slopes(keys.slopes),
      couplings(keys.couplings) {}

void tBRXChassisAnalogMultiEdgeTriggerSubExpert::addAttributes(tZEBAttributeMap& attributes, tStatus2& status) {
  const auto lists = std::tie(hystereses, levels, couplings, slopes);
  attributes.add(lists, status);
  // The lists start out empty, since their length isn't known until `completeAttributes` has
  // counted the sources.
  std::apply([&](auto&... list) { (list.setAllValues({}, status), ...); }, lists);
}

// A list that the user left alone gets its default for each source; the others must have an entry for each.
void tBRXChassisAnalogMultiEdgeTriggerSubExpert::completeAttributes(tStatus2& status) {
  constexpr i32 kErrorListSizesDiffer = -209826;
  tVector<tCIWString> channels;
  nKVQYAI100::parseColonSyntaxStringToVectorW(source.getValue(status), channels, status);
  const std::size_t count = channels.size();

  tError error(kErrorListSizesDiffer);
  bool differs = false;
  const auto complete = [&]<class T>(tAttribute<tVector<T>>& list, T entry) {
    // With 3 sources, untouched levels become three times 0.0, while a user's list of 2 levels
    // stays as it is and counts as an error.
    if (list.getState() != nKVVIQ200::kStateUser) {
      const tVector<T> defaults(count, entry);
      defaults.checkAllocation(status);
      pushValue(list, defaults, status);
    }
    const std::size_t size = list.getValue(status).size();
    if (status.isFatal() || size == count) return;
    // The source and its count go in once, ahead of the first list that differs.
    if (!std::exchange(differs, true)) error.property(source.getID(), kUsageListedProperty).value(static_cast<u32>(count), kUsageCount);
    error.property(list.getID(), kUsageListedProperty).value(static_cast<u32>(size), kUsageCount);
  };
  complete(couplings, 0);
  complete(hystereses, 0.0);
  complete(levels, 0.0);
  complete(slopes, kRising);
  // Raised after the last list, so that one error can name several.
  if (differs) error.raise(status);
}

void tBRXChassisAnalogMultiEdgeTriggerSubExpert::registerWith(iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) {
  module.registerAnalogMultiEdgeTrigger({this, type, &source, &levels, &hystereses, &slopes, &couplings}, status);
}
}
