/*
 * Keeps the settings of a route until a real route specifier can take them. An unrealized proxy
 * stores each setting, and compile or release only marks it and hands it to the collector;
 * createRouteSpecifier replays the settings, and from then on setters, compile and release go
 * straight through. A supervisor instead resolves placeholders, calls materializeAndCompile, and
 * later restores them for the next round, dropping the specifier before its manager goes.
 */
#include "tRouteSpecifierProxy.h"
#include <algorithm>
#include "settingsForm.h"

namespace nKVOVR100 {
using nKVDUZ220::tRouteSpecifier;

template <class T>
void tTrackedValue<T>::writeExternal(iObjectWriter& writer, i32& status) const {
  // Only the current value travels; after reading, initial equals it, so a placeholder already
  // resolved is gone on the other side.
  writeMember(writer, current, status);
  writer.writeU8(isSet, status);
}

template <class T>
void tTrackedValue<T>::readExternal(iObjectReader& reader, i32& status) {
  // Reading into a local keeps the old value if the stream fails.
  T value{};
  readMember(reader, value, status);
  const u8 wasSet = reader.readU8(status);
  if (status < 0) return;
  assign(value);
  // assign has set the flag to 1, so the one from the stream must come after it.
  isSet = wasSet;
}

// A is deduced from the setter alone, as newValue is a non-deduced parameter; T may differ from
// it, as with a u32 flag kept as u8.
template <class T, class A>
void tRouteSpecifierProxy::set(tTrackedValue<T>& value, std::type_identity_t<A> newValue, void (tRouteSpecifier::*apply)(A, tStatus2&),
                               tStatus2& status) {
  if (status.isFatal()) return;
  if (isRealized()) return (route.get()->*apply)(newValue, status);
  value.assign(static_cast<T>(newValue));
  if (hasFailedToGrow(value)) mergeStatus(status, kStatusNoMemory);  // not of the others: the next try may be about to set them anew
}

void tRouteSpecifierProxy::setDefaultDevice(const tGUID& device, tStatus2& status) {
  set(defaultDevice, device, &tRouteSpecifier::setDefaultDevice, status);
}
void tRouteSpecifierProxy::setSource(const tCIWString& terminal, tStatus2& status) { set(source, terminal, &tRouteSpecifier::setSource, status); }
void tRouteSpecifierProxy::setDestination(const tCIWString& terminal, tStatus2& status) { setDestinations({terminal}, status); }

void tRouteSpecifierProxy::setDestinations(const tVector<tCIWString>& terminals, tStatus2& status) {
  if (status.isFatal()) return;
  if (isRealized()) return route->setDestinations(terminals, status);
  // The new list replaces the old one. An empty one leaves no destinations, and the replay then
  // sets none.
  destinations = {};
  for (const tCIWString& terminal : terminals) destinations.push_back({terminal, terminal, 1});
  destinations.checkAllocation(status);
}

void tRouteSpecifierProxy::setSignalModifiers(u32 modifiers, tStatus2& status) {
  set(signalModifiers, modifiers, &tRouteSpecifier::setSignalModifiers, status);
}
void tRouteSpecifierProxy::setPassthroughTerminalGroupName(const tNString& name, tStatus2& status) {
  set(passthroughTerminalGroupName, name, &tRouteSpecifier::setPassthroughTerminalGroupName, status);
}
void tRouteSpecifierProxy::setErrorOnIdenticalTerminals(u32 flag, tStatus2& status) {
  set(errorOnIdenticalTerminals, flag, &tRouteSpecifier::setErrorOnIdenticalTerminals, status);
}
void tRouteSpecifierProxy::attachAttributeToPolarity(i32 attributeID, tStatus2& status) {
  set(polarityAttribute, attributeID, &tRouteSpecifier::attachAttributeToPolarity, status);
}
void tRouteSpecifierProxy::attachAttributeToSource(i32 attributeID, tStatus2& status) {
  set(sourceAttribute, attributeID, &tRouteSpecifier::attachAttributeToSource, status);
}
void tRouteSpecifierProxy::attachAttributeToDestination(i32 attributeID, tStatus2& status) {
  set(destinationAttribute, attributeID, &tRouteSpecifier::attachAttributeToDestination, status);
}
// This stores -1 as a set value, so the replay passes the detachment on rather than leaving it
// out.
void tRouteSpecifierProxy::detachAttributeFromPolarity(tStatus2& status) { attachAttributeToPolarity(-1, status); }
void tRouteSpecifierProxy::detachAttributeFromSource(tStatus2& status) { attachAttributeToSource(-1, status); }

void tRouteSpecifierProxy::compile(tStatus2& status) {
  if (isRealized()) return route->compile(status);
  collect(true, status);
}
void tRouteSpecifierProxy::release(tStatus2& status) {
  if (isRealized()) return route->release(status);
  collect(false, status);
}
void tRouteSpecifierProxy::collect(bool isCompiled, tStatus2& status) {
  // Only a compile is held back by values that lost memory; a release does not look for them.
  if (isCompiled) checkStatus(status);
  if (status.isFatal()) return;
  // Exactly one flag is true afterwards, so the last of several compile and release calls decides.
  isPending = isCompiled;
  isReleased = !isCompiled;
  if (collector)
    collector->addRouteSpecifier(weak_from_this().lock(), status);
  else
    status.setCode(kStatusNullReference, "kvovru");
}

void tRouteSpecifierProxy::createRouteSpecifier(tStatus2& status) {
  if (status.isFatal()) return;
  makeRouteSpecifier(manager, status);
  applyTrackedSettings(status);
  // A failed replay leaves the proxy unrealized even though a specifier may exist, so setters go
  // on storing.
  realized = !status.isFatal();
}

tRouteOperations tRouteSpecifierProxy::materializeAndCompile(iSettingsHost* newManager, tStatus2& status) {
  // A specifier from an earlier round is used again and newManager is then ignored, hence
  // dropRouteSpecifier before that manager goes. The realized flag stays untouched, so later
  // settings are still stored.
  if (!route) makeRouteSpecifier(newManager, status);
  if (!route || status.isFatal()) return {};
  applyTrackedSettings(status);
  route->compile(status);
  isPending = status.isFatal();
  tRouteOperations operations;
  if (route->expectsCommitControlOperation(status)) operations.commit = route->getCommitControlOperation(status);
  if (route->expectsUncommitControlOperation(status)) operations.uncommit = route->getUncommitControlOperation(status);
  return operations;
}

void tRouteSpecifierProxy::makeRouteSpecifier(iSettingsHost* newManager, tStatus2& status) {
  route.reset(newObject<tRouteSpecifier>(status, status));
  // An object whose construction failed is discarded; a failure of initialize below leaves it in
  // place.
  if (status.isFatal()) route.reset();
  if (route) route->initialize(newManager, status);
}

void tRouteSpecifierProxy::dropRouteSpecifier() {
  route.reset();
  isPending = true;
}

void tRouteSpecifierProxy::applyTrackedSettings(tStatus2& status) {
  const auto apply = [&](const auto& value, auto setter) {
    if (value.isSet && !status.isFatal()) (route.get()->*setter)(value.current, status);
  };
  if (status.isFatal()) return;
  apply(defaultDevice, &tRouteSpecifier::setDefaultDevice);
  apply(source, static_cast<void (tRouteSpecifier::*)(const tCIWString&, tStatus2&)>(&tRouteSpecifier::setSource));
  tVector<tCIWString> terminals;
  // The specifier takes all destinations in one call, so the current texts are gathered first.
  for (const auto& destination : destinations) terminals.push_back(destination.current);
  terminals.checkAllocation(status);
  if (!terminals.empty()) route->setDestinations(terminals, status);
  apply(signalModifiers, &tRouteSpecifier::setSignalModifiers);
  apply(preferredTriggerGroupName, &tRouteSpecifier::setPreferredTriggerGroupName);
  apply(polarityAttribute, &tRouteSpecifier::attachAttributeToPolarity);
  apply(sourceAttribute, &tRouteSpecifier::attachAttributeToSource);
  apply(destinationAttribute, &tRouteSpecifier::attachAttributeToDestination);
  apply(bouncesOffPreferredTriggerGroup, &tRouteSpecifier::bounceOffPreferredTriggerGroup);
  apply(errorOnIdenticalTerminals, &tRouteSpecifier::setErrorOnIdenticalTerminals);
  apply(passthroughTerminalGroupName, &tRouteSpecifier::setPassthroughTerminalGroupName);
}

void tRouteSpecifierProxy::resolvePlaceholders(const tWString& sourceText, const tWString& destinationText, tStatus2& status) {
  if (status.isFatal()) return;
  // Only current changes: with the text PFI0, "/Dev1/?" becomes "/Dev1/PFI0", while initial keeps
  // the "?" for restorePlaceholders.
  const auto resolve = [](tTrackedValue<tCIWString>& terminal, const tWString& text) {
    const std::size_t place = terminal.current.find(kPlaceholder);
    if (place == tCIWString::npos) return;
    terminal.current.replace(place, 1, text);
    terminal.isSet = 1;
  };
  if (source.isSet) resolve(source, sourceText);
  for (auto& destination : destinations) resolve(destination, destinationText);
  checkStatus(status);
}

void tRouteSpecifierProxy::restorePlaceholders(tStatus2& status) {
  if (status.isFatal()) return;
  const auto restore = [](tTrackedValue<tCIWString>& terminal) {
    if (terminal.isSet && containsPlaceholder(terminal.initial)) terminal.current = terminal.initial;
  };
  restore(source);
  for (auto& destination : destinations) restore(destination);
  // The resolved terminals are gone, so an unrealized route has to be compiled again.
  isPending = !isRealized();
  checkStatus(status);
}

bool tRouteSpecifierProxy::isDestinationOpen() const {
  // Looks at initial, so a destination still counts as open after its placeholder was resolved.
  return std::ranges::any_of(destinations, containsPlaceholder, &tTrackedValue<tCIWString>::initial);
}

void tRouteSpecifierProxy::checkStatus(i32& status) const {
  if (hasFailedToGrow(*this)) mergeStatus(status, kStatusNoMemory);
}
void tRouteSpecifierProxy::writeExternal(iObjectWriter& writer, i32& status) const {
  // The check precedes writing, whereas reading can itself run out of memory and is checked
  // afterwards.
  checkStatus(status);
  writeMember(writer, *this, status);
}
void tRouteSpecifierProxy::readExternal(iObjectReader& reader, i32& status) {
  readMember(reader, *this, status);
  checkStatus(status);
}
}

KV_REGISTER_CLASS(nKVOVR100::tRouteSpecifierProxy);
