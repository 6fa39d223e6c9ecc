/*
 * Decides which sources a module accepts for an analog trigger and lists them for the user. A
 * source is either one of the task's channels on the module or one of the module's internal
 * channels. Behind a multiplexer a rule, found by the ID of the source attribute, narrows the
 * channels further. The check and the listing go through the same filter, so that they give the
 * same answer. Lists of sources for multi-edge triggers take a path of their own, without these
 * rules.
 */
#include "kvqyai/utilities.h"
#include "tBRXCartridgeAnalogTriggerSubExpert.h"
#include "triggerErrors.h"
#include <algorithm>

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorPauseSourceNotOnlyChannel = -201103, kErrorReferenceSourceNotOnlyChannel = -201123;
constexpr i32 kErrorSourcesOfSeveralDevices = -209828, kErrorChannelNamedTwice = -200489;

// Behind a multiplexer the comparator sees the first channel until the task starts, and any one only if it is alone.
struct tPlacementRule {
  u32 sourceAttributeID;
  bool mustBeAlone;  // else first
  // Raised when the channel is on the module but in the wrong place, which differs from a channel
  // that is not there at all.
  i32 error;
};
constexpr tPlacementRule kPlacementRules[] = {{kStartAnalogSource, false, kErrorSourceNotFirstChannel},
                                              {kStartWindowSource, false, kErrorSourceNotFirstChannel},
                                              {kReferenceAnalogSource, true, kErrorReferenceSourceNotOnlyChannel},
                                              {kReferenceWindowSource, true, kErrorReferenceSourceNotOnlyChannel},
                                              {kPauseAnalogSource, true, kErrorPauseSourceNotOnlyChannel},
                                              {kPauseWindowSource, true, kErrorPauseSourceNotOnlyChannel}};

// Null means that the attribute has no rule. The multi-edge lists have none, so callers must
// expect it.
const tPlacementRule* findRule(u32 sourceAttributeID) {
  const auto* rule = std::ranges::find(kPlacementRules, sourceAttributeID, &tPlacementRule::sourceAttributeID);
  return rule == std::end(kPlacementRules) ? nullptr : rule;
}

// Those of the task's channels on a module that may be the source.
std::span<iBRXAIChannelQueries* const> keepUsable(const tVector<iBRXAIChannelQueries*>& all, const tInputRecord& input, const tPlacementRule* rule) {
  // Without a multiplexer the rule plays no part. With one and three channels, a start source gets
  // the first channel and a pause source gets none; with a single channel both get it. The result
  // points into `all`, which must outlive it.
  if (!input.frontEnd || !input.frontEnd->isMultiplexed) return {all.data(), all.size()};
  const bool isFirstUsable = rule && !all.empty() && (!rule->mustBeAlone || all.size() == 1);
  return {all.data(), isFirstUsable ? 1u : 0u};
}
}

tVector<iBRXAIChannelQueries*> tBRXCartridgeAnalogTriggerSubExpert::getChannels(tStatus2& status) const {
  if (status.isFatal()) return {};
  tVector<iBRXAIChannelQueries*> all = channels->getChannels();
  all.checkAllocation(status);
  return all;
}

// Null also comes back when the status has already failed, so null alone does not prove that the
// name is foreign.
iBRXAIChannelQueries* tBRXCartridgeAnalogTriggerSubExpert::findChannel(const tCIWString& name, tStatus2& status) const {
  for (iBRXAIChannelQueries* channel : getChannels(status))
    if (!status.isFatal() && channel->getName() == name) return channel;
  return nullptr;
}

bool tBRXCartridgeAnalogTriggerSubExpert::isTriggerSourceOnCartridge(const tAttribute<tCIWString>& source, tStatus2& status) {
  if (source.getID() == kStartMultiEdgeSources || source.getID() == kReferenceMultiEdgeSources)
    return isMultiEdgeSourceListOnCartridge(source, status);
  const tPlacementRule* rule = findRule(source.getID());
  if (!rule) status.setCode(kStatusNotSupported, "kvovru");
  const iBRXAIChannelQueries* channel = findChannel(source.getRequestedValue(), status);
  // Internal channels are not subject to the placement rules. A name that is neither gives false
  // without an error, so it may still belong to another module.
  if (!channel) return isInternalChannel(source.getRequestedValue(), status);

  const auto all = getChannels(status);
  if (status.isFatal()) return false;
  // A channel of this module that fails here is an error rather than a plain false, since no other
  // module could accept it.
  if (std::ranges::count(keepUsable(all, *input, rule), channel)) return true;
  tError error(rule->error);
  error.value(device, kUsageDevice).newline().attribute(source).newline();
  if (rule->mustBeAlone)
    error.value(static_cast<u32>(all.size()), kUsageCount);
  else
    error.value(tVector<tWString>(), kUsageValidSources);  // the chassis fills it in, for all its modules
  error.raise(status);
  return false;
}

// By its full name, also without the leading slash as channels are written, or by its own name alone.
bool tBRXCartridgeAnalogTriggerSubExpert::isInternalChannel(const tCIWString& name, tStatus2& status) const {
  return std::ranges::any_of(getRecord().internalChannels, [&](const char* suffix) {
    tCIWString fullName;
    terminals->qualifyTerminal(device, suffix, fullName, status);
    // The status is tested first, so that a name that could not be built is not compared.
    // substr(1) drops the leading slash.
    return !status.isFatal() && (name == fullName.view().substr(1) || terminals->isSameTerminal(name, fullName, device, status));
  });
}

bool tBRXCartridgeAnalogTriggerSubExpert::isMultiEdgeSourceListOnCartridge(const tAttribute<tCIWString>& source, tStatus2& status) const {
  if (status.isFatal() || !getRecord().supportsSourceLists) return false;
  tVector<tCIWString> names, seen;
  nKVQYAI100::parseColonSyntaxStringToVectorW(source.getRequestedValue(), names, status);

  std::optional<tCIWString> commonDevice;
  for (const tCIWString& name : names) {
    tCIWString deviceName, channelName;
    nKVQYAI100::parseNameToComponentsW(name, deviceName, channelName, status);
    if (commonDevice && *commonDevice != deviceName)
      tError(kErrorSourcesOfSeveralDevices).attribute(source, kUsageListedProperty, kUsageConflictingValue).raise(status);
    // The bare channel name is enough to find duplicates, because names from different devices end
    // the loop with an error.
    if (std::ranges::count(seen, channelName)) tError(kErrorChannelNamedTwice).value(name, kUsageChannelName).raise(status);
    commonDevice = std::move(deviceName);
    seen.push_back(std::move(channelName));
    seen.checkAllocation(status);
    if (status.isFatal()) return false;
  }
  // all_of is true for an empty list, hence the separate test. Internal channels are not accepted
  // in a list.
  return !names.empty() && std::ranges::all_of(names, [&](const tCIWString& name) { return findChannel(name, status); });
}

void tBRXCartridgeAnalogTriggerSubExpert::getValidTriggerSources(u32 sourceAttributeID, tVector<tCIWString>& sources, tStatus2& status) {
  if (status.isFatal()) return;
  sources.clear();
  const auto all = getChannels(status);
  // An attribute without a rule gets all channels on a module without a multiplexer and none
  // behind one; the internal channels follow in both cases.
  for (const iBRXAIChannelQueries* channel : keepUsable(all, *input, findRule(sourceAttributeID))) sources.push_back(channel->getName());
  for (const char* suffix : getRecord().internalChannels) {
    tCIWString fullName;
    terminals->qualifyTerminal(device, suffix, fullName, status);
    if (!status.isFatal()) sources.push_back(std::move(fullName));
  }
  sources.checkAllocation(status);
}
}
