/*
 * Routes the signals that pace an analog output module through its chassis. The base class leads
 * the sample clock to the module's slot, where it tells the program of each sample; the derived
 * class adds the two routes that make the converters update. initialize must come first, since it
 * stores the pointers that all later calls use. compile sets the routes up for a clock source,
 * addControlOperations passes them on to the control steps, and release takes them back.
 */
#include "tBRXCartridgeAOTimingExpert.h"
#include "attributeHashes.h"
#include "controlOperations.h"
#include "lists.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAOTimingExpert);
KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAO_ZEBTimingExpert);

namespace nKVOVX100 {

void tBRXCartridgeAOTimingExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals,
                                             const tModuleOutputs& newChannels, tStatus2& status) {
  // After a failed start `channels` stays null, so hasChannels is false and tOutputModuleList
  // passes the expert over.
  if (status.isFatal()) return;
  task = newTask;
  module = &newModule;
  terminals = &newTerminals;
  channels = &newChannels;
  actionBitRoute.initialize(task, *module, status);
  attributes.initialize(task, kBRXCartridgeAOTimingExpertAttributeHash, status);
  attributes.add(std::tie(maximumRate, sampleRate, syncRole), status);
}

tCIWString tBRXCartridgeAOTimingExpert::getSlotTerminal(const char* signal, tStatus2& status) const {
  return slotTerminal(*terminals, module->parent, slotOf(module->slotIndex, *module->carrier->chassis, status), signal, status);
}

void tBRXCartridgeAOTimingExpert::compile(tClockSource source, tStatus2& status) {
  if (status.isFatal()) return;
  // Software timing has no sample clock to pass on; releasing the route also removes one left by
  // an earlier hardware-timed compile.
  if (source == tClockSource::kSoftware) return actionBitRoute.release(0, status);
  actionBitRoute.compile(0, {.source = nTerminals::kAOSampleClock, .destinations = {getSlotTerminal("ActionBitZero", status)}, .mustDiffer = true},
                         status);
}

void tBRXCartridgeAOTimingExpert::release(tStatus2& status) { actionBitRoute.release(0, status); }

void tBRXCartridgeAOTimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  tControlList(adder, status).add(actionBitRoute, code);
}

void tBRXCartridgeAO_ZEBTimingExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals,
                                                 const tModuleOutputs& newChannels, tStatus2& status) {
  // The base sets `module` and fills the attribute map, both of which the defaults need.
  tBRXCartridgeAOTimingExpert::initialize(newTask, newModule, newTerminals, newChannels, status);
  if (status.isFatal()) return;
  applyDefaults(*module->product, &tAttributeDefaults::timingAO, attributes, status);
  routes.initialize(task, *module, status);
}

void tBRXCartridgeAO_ZEBTimingExpert::compile(tClockSource source, tStatus2& status) {
  tBRXCartridgeAOTimingExpert::compile(source, status);
  if (status.isFatal()) return;
  // Unlike the action bit, the convert routes stay in use with software timing; only their source
  // changes.
  const tCIWString clock = source == tClockSource::kSoftware ? nTerminals::kSoftware : nTerminals::kAOSampleClock;
  const tCIWString pulse = getSlotTerminal("ConvertPulse", status);
  // The clock takes two hops: inverted to ConvertPulse, then from there to Convert. The second
  // route starts at the terminal where the first one ends.
  routes.compile(kConvertPulse, {.source = clock, .destinations = {pulse}, .modifiers = kInvertSignal, .mustDiffer = true}, status);
  routes.compile(kConvert, {.source = pulse, .destinations = {getSlotTerminal("Convert", status)}, .mustDiffer = true}, status);
}

void tBRXCartridgeAO_ZEBTimingExpert::release(tStatus2& status) {
  tBRXCartridgeAOTimingExpert::release(status);
  for (const tRoute route : {kConvertPulse, kConvert}) routes.release(route, status);
}

// Replaces the base version without calling it, so it has to add actionBitRoute itself.
void tBRXCartridgeAO_ZEBTimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  tControlList(adder, status).add(actionBitRoute, code).add(routes, code);
}

void tOutputModuleList::add(tObject* timingExpert, tStatus2& status) {
  auto* module = objectCast<tBRXCartridgeAOTimingExpert>(timingExpert, status);
  // An object of another class is reported by the cast and not added.
  if (!module) return;
  append(modules, module, status);
}
}
