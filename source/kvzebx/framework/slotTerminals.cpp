/*
 * Builds and takes apart the names of terminals on chassis whose slots may be divided into
 * segments. Slot indexes and masks are first turned into a segment, counted from 0, and a slot in
 * it, counted from 1. Names are then expanded to their full form, and those with certain keywords
 * get a segment prefix. For signals that both segments need, the name builder makes the two ends
 * of a route from one to the other. Errors go into the status, and the results are then mostly
 * empty.
 */
#include "slotTerminals.h"
#include <algorithm>

namespace nKVHARLEK_1_0 {
namespace {
constexpr i32 kNoSecondSlash = -200040;

std::size_t columnOf(u32 engine, tStatus2& status) {
  // An unknown engine has the last column of the name tables; the known ones use their number as
  // column. Another number gives kAllOnes, which callers must test before they index with it.
  const std::size_t column = engine == kEngineUnknown ? std::size(kTimingEngineNames) - 1 : engine;
  if (column <= kEngineAI || engine == kEngineUnknown) return column;
  status.setCode(kStatusUnexpected, "kvovru");
  return kAllOnes;
}

template <std::size_t n>
bool containsAny(const tCIWString& name, const std::u16string_view (&words)[n]) {
  return std::ranges::any_of(words, [&](std::u16string_view word) { return containsTerminalWord(name, word); });
}
}

tSlot slotOf(u32 slotIndex, const tChassisRecord& chassis, tStatus2& status) {
  if (slotIndex >= chassis.slotCount || chassis.slotsPerSegment == 0) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  // With 4 slots in a segment, index 5 gives segment 1 and slot 2. The return above also keeps a
  // segment size of 0 from becoming a division by zero.
  return {slotIndex / chassis.slotsPerSegment, slotIndex % chassis.slotsPerSegment + 1};
}

tCIWString tTimingEngineTerminalNameMap::getTimingEngineName(u32 engine, tStatus2& status) {
  const std::size_t column = columnOf(engine, status);
  return column == kAllOnes ? tCIWString() : tCIWString(kTimingEngineNames[column]);
}

tCIWString engineTerminal(u32 engine, std::string_view signal, tStatus2& status) {
  const std::size_t column = columnOf(engine, status);
  if (column == kAllOnes) return {};
  // Skips the engine's name and the slash: for "ai" the comparison starts at 3, so
  // "ai/SampleClockTimebase" is found by "SampleClockTimebase".
  const std::size_t start = kTimingEngineNames[column].size() + 1;
  for (const auto& names : kTimingEngineSignalTerminals)
    if (std::ranges::equal(names[column].substr(start), signal)) return names[column];
  status.setCode(kStatusUnexpected, "kvovru");
  return {};
}

u32 getSlotsInSegment(const tChassisRecord& chassis, u32 slotMask, u32 segment) {
  // The shift is worked out before the mask is applied, and the remainder keeps it below the 32
  // bits of the mask. With 4 slots in a segment and firstSegmentSlots 0xF, slot mask 0x21 gives 1
  // for segment 0 and 2 for segment 1.
  return slotMask >> segment * chassis.slotsPerSegment % 32 & chassis.firstSegmentSlots;
}

// Gives the lowest segment in use, and whether the second is used besides it. In the example of 4
// slots, mask 0x21 gives 0 and true, 0x20 gives 1, and 0 gives no segment.
tSegmentUse findSegments(const tChassisRecord& chassis, u32 slotMask) {
  const bool usesSecond = getSlotsInSegment(chassis, slotMask, 1) != 0;
  if (getSlotsInSegment(chassis, slotMask, 0) != 0) return {0, usesSecond};
  return {usesSecond ? std::optional<u32>(1) : std::nullopt};
}

tResolvedTerminal resolveTerminal(iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status) {
  tResolvedTerminal resolved;
  tNString localName;
  terminals.resolveTerminal(terminal, device, resolved.owner, localName, status);
  resolved.localName = toWide(localName);
  resolved.localName.checkAllocation(status);
  return resolved;
}

tCIWString expandTerminal(iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status) {
  tCIWString name;
  // Callers may pass a name they have just put together, so a failed allocation is caught before
  // the name is used.
  terminal.checkAllocation(status);
  if (!status.isFatal()) terminals.expandTerminalName(terminal, device, name, status);
  return name;
}

// The number counts within the segment, and the name doesn't tell which segment that is.
tCIWString slotTerminal(iTerminalUtilities& terminals, const tGUID& chassis, tSlot slot, const char* signal, tStatus2& status) {
  tCIWString name;
  terminals.qualifyTerminal(chassis, formatText("Slot%u/%s", slot.number, signal), name, status);
  return name;
}

tCIWString fullTerminal(iTerminalUtilities& terminals, const tDeviceIdentity& device, u32 segment, const tCIWString& terminal, tStatus2& status) {
  tCIWString name = expandTerminal(terminals, terminal, device.device, status);
  // Modules and chassis with a single segment have no prefixes, so their names are only expanded.
  if (device.product->chassis && device.product->chassis->segmentCount > 1)
    tTerminalNameBuilder(terminals, device.device, device.device).addSegmentPrefix(name, segment, status);
  return name;
}

void addFastSuffix(tCIWString& terminal) {
  constexpr std::u16string_view suffix = nTerminals::kFastSuffix;
  // Where the suffix would begin; the maximum keeps a shorter name from wrapping around. A name
  // that already ends in the suffix isn't changed, so repeated calls do no harm.
  const std::size_t length = std::max(terminal.size(), suffix.size()) - suffix.size();
  if (tCIWString(terminal.substr(length)) != suffix) terminal.append(suffix);
}

const char* filterableTriggerGroup(const tProductDescriptor& chassis, u32 segment, tStatus2& status) {
  if (!chassis.chassis || chassis.chassis->segmentCount == 1) return kFilterableInternalTriggerGroup;
  if (segment < std::size(kSegmentFilterableInternalTriggerGroups)) return kSegmentFilterableInternalTriggerGroups[segment];
  status.setCode(kStatusUnexpected, "kvovru");
  return kNoPassthroughGroup;
}

tCIWString tTerminalNameBuilder::getOwnName(const tCIWString& terminal, tStatus2& status) const {  // on the chassis; another device's: ""
  tGUID owner;
  tNString localName;
  if (!terminal.empty()) terminals.resolveTerminal(terminal, defaultDevice, owner, localName, status);
  tCIWString name = !status.isFatal() && owner == chassis ? toWide(localName) : tWString();
  name.checkAllocation(status);
  return name;
}

void tTerminalNameBuilder::addSegmentPrefix(tCIWString& terminal, u32 segment, tStatus2& status) const {
  const tCIWString name = getOwnName(terminal, status);
  // The test uses the resolved local name, but the prefix goes into the name as given. Terminals
  // of other devices, and names that already have a segment, stay as they are.
  if (containsAny(name, kSegmentedTerminalKeywords) && !containsTerminalWord(name, u"Segment")) insertSegmentPrefix(terminal, segment, status);
}

void tTerminalNameBuilder::insertSegmentPrefix(tCIWString& terminal, u32 segment, tStatus2& status) {
  const bool hasDevice = terminal.starts_with(u"/");
  // The second slash ends the device: "/Dev1/ai/StartTrigger" has it at 5, and inserting at 6
  // gives "/Dev1/Segment1/ai/StartTrigger". A name without a device gets the prefix at its start.
  const std::size_t slash = hasDevice ? terminal.find(u'/', 1) : 0;
  if (slash == tCIWString::npos) status.setCode(kNoSecondSlash, "kvovru");
  if (segment > 1) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  terminal.insert(hasDevice ? slash + 1 : 0, segment == 0 ? u"Segment1/" : u"Segment2/");
  terminal.checkAllocation(status);
}

bool tTerminalNameBuilder::isCrossSegmentSignal(const tCIWString& destination, tStatus2& status) const {
  return containsAny(getOwnName(destination, status), kCrossSegmentSignalKeywords);
}

// A signal goes on from its own segment to the other; a timebase, whose source both have, comes from there once more.
tTerminalNameBuilder::tEnds tTerminalNameBuilder::buildCrossSegmentRouteTerminals(const tCIWString& source, const tCIWString& destination,
                                                                                  u32 segment, tStatus2& status) const {
  const tCIWString signal = destination.substr(destination.rfind(u'/') + 1);
  const bool isTimebase = signal == u"SampleClockTimebase" || signal == u"SampleClockTimebaseHF";
  // An ordinary signal has the destination's name at both ends, and only the segment prefixes will
  // tell them apart.
  tEnds ends{isTimebase ? source : destination, destination, isTimebase};
  const auto isSource = [&](std::u16string_view timebase) { return terminals.isSameTerminal(source, timebase, chassis, status); };
  const bool isShared =
      isTimebase && (isSource(nTerminals::k100kHzTimebase) || isSource(nTerminals::k20MHzTimebase) || isSource(nTerminals::k80MHzTimebase));
  // The three shared timebases need no segment. Another timebase is taken from the segment that
  // the route leads to, while an ordinary signal starts in its own.
  if (!isShared) addSegmentPrefix(ends.source, isTimebase ? 1 - segment : segment, status);
  // For segment 0 this is 1, and the reverse. A larger segment wraps around to a number that
  // insertSegmentPrefix refuses.
  addSegmentPrefix(ends.destination, 1 - segment, status);
  return ends;
}
}
