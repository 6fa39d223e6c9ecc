/*
 * Translates the attributes of counter inputs into record codes. A terminal is resolved to its
 * owner and local name; the owner must be this module, and the name is searched for known words.
 * Plain inputs accept PFI lines, the reset input also the sample clock and terminal counts.
 * Configuration, logic level and filter follow, unless the terminal was refused.
 */
#include "tCounterSettingsBuilder.h"
#include "attributeAccess.h"
#include "errorCodes.h"
#include "tError.h"
#include "terminalNames.h"

namespace nKVOVX100 {
namespace {
// A word's position in these two tables becomes its code, so their order matters.
constexpr std::u16string_view kLines[] = {u"PFI0", u"PFI1", u"PFI2", u"PFI3", u"PFI4", u"PFI5", u"PFI6", u"PFI7"};
constexpr std::u16string_view kTerminalCounts[] = {u"Ctr0TerminalCount", u"Ctr1TerminalCount", u"Ctr2TerminalCount", u"Ctr3TerminalCount",
                                                   u"Ctr4TerminalCount", u"Ctr5TerminalCount", u"Ctr6TerminalCount", u"Ctr7TerminalCount"};

bool mentions(std::u16string_view name, std::u16string_view word) {  // in any letter case; "PFI12" doesn't mention "PFI1"
  // A hit followed by a digit is passed over and the search goes on one character later: in
  // "PFI12/PFI1", the word PFI1 is found at its second place.
  for (i64 at = -1; (at = findCaseInsensitiveW(name.data(), name.size(), at + 1, word.data(), word.size())) >= 0;) {
    const std::size_t end = at + word.size();
    if (end == name.size() || name[end] < u'0' || name[end] > u'9') return true;
  }
  return false;
}

std::optional<i32> findMentioned(std::u16string_view name, std::span<const std::u16string_view> words) {
  const auto found = std::ranges::find_if(words, [&](std::u16string_view word) { return mentions(name, word); });
  return found == words.end() ? std::nullopt : std::optional(static_cast<i32>(found - words.begin()));
}

std::optional<i32> findLine(std::u16string_view name) { return findMentioned(name, kLines); }

std::optional<i32> findResetSelect(std::u16string_view name) {
  // PFI3 gives kResetByFirstLine + 3, while Ctr2TerminalCount gives plain 2.
  if (const std::optional<i32> line = findLine(name)) return kResetByFirstLine + *line;
  if (mentions(name, u"SampleClock")) return kResetBySampleClock;
  return findMentioned(name, kTerminalCounts);
}
}

tCounterInput::tCounterInput(const tCounterInputKeys& keys)
    : terminal(keys.terminal),
      configuration(keys.configuration),
      logicLevel(keys.logicLevel),
      filterEnable(keys.filter.enable),
      filterWidth(keys.filter.minimumPulseWidth),
      reportedID(keys.terminal) {}

void tCounterSettingsBuilder::fill(tCounterTerminalRecord& words, tCounterInput& input, tFindCode findCode, tStatus2& status) {
  const tCIWString& terminal = input.terminal.getValue(status);
  tGUID owner;
  tNString narrowName;
  terminals.resolveTerminal(terminal, module, owner, narrowName, status);
  const tWString localName = toWide(narrowName);
  localName.checkAllocation(status);
  if (status.isFatal()) return;
  const std::optional<i32> code = owner == module ? findCode(localName) : std::nullopt;
  if (!code) return tError(kErrorUnsupportedValue).property(input.reportedID).value(terminal).raise(status);
  words.line = *code;

  const i32 configuration = input.configuration.getValue(status);
  // Or-ed, so that one single-ended input keeps the flag set whatever inputs follow.
  isAnySingleEnded |= configuration == kReferenced;
  words.terminalConfiguration = configuration == kReferenced ? kCodeSingleEnded : configuration == kDifferential ? kCodeDifferential : 0;
  words.logicLevel = input.logicLevel.getValue(status) == kPulledUp ? kCodePulledUp : kCodeFloating;

  words.filter = input.filterEnable.getValue(status) ? kCodeFilterOn : kCodeFilterOff;
  // Goes back to the request, so that a width coerced by an earlier compile isn't rounded again.
  // It stands before the return because a filter that is now off needs it too.
  restoreRequestedValues(status, input.filterWidth);
  if (words.filter == kCodeFilterOff) return;
  // At 1000000 Hz a step is 8 us: a width of 17 us makes 2.125 steps, is rounded to 2 and coerced
  // to 16 us.
  words.filterCount = toFilterCount(input.filterWidth.getValue(status), timebaseRate);
  input.filterWidth.setCoercedValue(toFilterWidth(words.filterCount, timebaseRate), status);
}

void tCounterSettingsBuilder::setInput(tCounterTerminalRecord& words, tCounterInput& input, tStatus2& status) {
  fill(words, input, &findLine, status);
}

void tCounterSettingsBuilder::setResetInput(tCICounterRecord& record, tCounterInput& input, tStatus2& status) {
  // The record keeps the reset's codes in separate fields, so a temporary takes them first; its
  // line holds a reset select here.
  tCounterTerminalRecord words;
  fill(words, input, &findResetSelect, status);
  record.resetTerminalConfiguration = words.terminalConfiguration;
  record.resetLogicLevel = words.logicLevel;
  record.resetSelect = words.line;
  record.resetFilter = words.filter;
  record.resetFilterCount = words.filterCount;
}

// The error is raised with the caller's place in the source, and it names both terminals with
// their coerced values.
void refuseSharedLine(const tCounterInput& first, const tCounterInput& second, tStatus2& status, std::source_location where) {
  tError error(kErrorConflictingAttributes, where);
  for (const tCounterInput* input : {&first, &second})
    error.property(input->reportedID).value(input->terminal.getCoercedValue(), kUsageConflictingValue);
  error.raise(status);
}
}
