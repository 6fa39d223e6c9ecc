/*
 * Gives the source of a trigger that needs no comparator: the idle terminal, or the terminal that
 * the user named, inverted where the kind asks for it.
 */
#include "digitalTriggerKinds.h"

#include "slotTerminals.h"

namespace nKVOVX100 {
void tBRXChassisNoneTriggerSubExpert::compile(tRouteEnds& route, tStatus2& status) {
  if (!status.isFatal()) route.source = toWide(idleTerminal);
}

void tBRXChassisDigitalTriggerSubExpert::initialize(const tChassisTriggerContext& newContext, tStatus2& status) {
  // Points to the holder's own copy, which lives as long as the kinds.
  context = &newContext;
  context->attributes->add(std::tie(polarity, source), status);
  filter.initialize(*context->attributes, status);
}

void tBRXChassisDigitalTriggerSubExpert::prepare(tStatus2& status) {
  // Must run before `compile`, which routes from the full name coerced here.
  source.setCoercedValue(expandTerminal(*context->terminals, source.getValue(status), context->chassis->device, status), status);
}

void tBRXChassisDigitalTriggerSubExpert::compile(tRouteEnds& route, tStatus2& status) {
  if (status.isFatal()) return;
  route.modifiers = isInverted(polarity.getValue(status)) ? kInvertSignal : kKeepSignal;
  route.polarityAttribute = static_cast<i32>(polarity.getID());
  route.sourceAttribute = static_cast<i32>(source.getID());
  route.source = source.getValue(status);
}
}
