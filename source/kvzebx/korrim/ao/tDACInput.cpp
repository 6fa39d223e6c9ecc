/*
 * Turns the reference or the offset of an output converter into the code that the converter is
 * told, and refuses what the module can't provide. `resolveTerminal` comes first and handles an
 * external source completely, code included. For an internal source the voltage must be coerced
 * before `takeInternalCode` looks it up, either by `validateValue` from the user's value or by the
 * range selector. `tDACInputKind` tells by member pointers which lists of the output record and
 * which attributes apply, so the same code serves both inputs.
 */
#include "tDACInput.h"
#include "attributeStates.h"
#include "channelNames.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tError.h"
#include <algorithm>

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorExternalValueNotSet = -200540;

constexpr tCodeRow<f64> kReferenceCodes[] = {{10.0, 0}, {5.0, 1}, {4.24264068712, 13}, {2.0, 5}, {1.0, 6}};
// An offset of 0 V is the ground code, not a voltage of its own.
constexpr tCodeRow<f64> kOffsetCodes[] = {{5.0, 1}, {0.0, kGroundCode}};

constexpr i32 kFirstOutputCode = 8;  // the module's own channels follow it
constexpr tCodeRow<std::string_view> kTerminalCodes[] = {{"EXTREF", 2},
                                                         {"APFI0", 3},
                                                         {"APFI1", 4},
                                                         {"ao0", kFirstOutputCode},
                                                         {"ao1", kFirstOutputCode + 1},
                                                         {"ao2", kFirstOutputCode + 2},
                                                         {"ao3", kFirstOutputCode + 3},
                                                         {"AOGND", kGroundCode}};

// Ignores the case of ASCII letters only, so "apfi0" matches "APFI0"; other characters must be
// identical.
bool isSameName(const tCIWString& name, std::string_view listed) {
  const auto lower = [](char16_t letter) { return letter >= u'A' && letter <= u'Z' ? letter - u'A' + u'a' : letter; };
  return std::ranges::equal(name, listed, {}, lower, lower);
}
}

const tDACInputKind kDACReference{kDACReferenceTerminal,    kDACReferenceSource,
                                  kDACReferenceValue,       &tOutputRecord::references,
                                  &tOutputRecord::external, &tOutputRecord::referenceTerminals,
                                  kReferenceCodes};
const tDACInputKind kDACOffset{
    kDACOffsetTerminal, kDACOffsetSource, kDACOffsetValue, &tOutputRecord::offsets, &tOutputRecord::externalOffset, &tOutputRecord::offsetTerminals,
    kOffsetCodes};

// An external value is only checked against the record's limits. An internal one is also snapped
// to the listed voltage: 9.99999995 is within 1e-7 of 10.0 and is coerced to 10.0. After a refusal
// the result is 0.0, which can also be a valid offset, so callers have to look at the status.
f64 tDACInput::validateValue(tStatus2& status) {
  const tTolerantF64 wanted{value.getRequestedValue(), kVoltageTolerance};
  if (isExternal()) {
    const tLimits& limits = place.getRecord().*kind.externalLimits;
    if (!(wanted >= limits.minimum && wanted <= limits.maximum))
      tError(kErrorUnsupportedValue).outside(value.getID(), wanted.value, limits.minimum, limits.maximum).raise(status);
    return wanted.value;
  }
  for (const f64 internal : getInternalValues())
    if (wanted == internal) {
      value.setCoercedValue(internal, status);
      return internal;
    }
  refuseAsNotInternal(status);
  return 0.0;
}

void tDACInput::refuseAsNotInternal(tStatus2& status) const {
  tError(kErrorUnsupportedValue)
      .property(value.getID())
      .value(value.getRequestedValue(), kUsageRequestedValue)
      .value(getInternalValues(), kUsageAllowedValues)
      .raise(status);
}

// Looks up the coerced value, so it has to run again whenever that value changes. An external
// source keeps the code that `resolveTerminal` took from its terminal.
void tDACInput::takeInternalCode(tStatus2& status) {
  if (status.isFatal() || isExternal()) return;
  const tTolerantF64 voltage{value.getCoercedValue(), kVoltageTolerance};
  const auto row = std::ranges::find_if(kind.codes, [&](const tCodeRow<f64>& one) { return voltage == one.value; });
  // Each internal voltage of a record needs a row in the code table. The next line relies on this
  // making the status fatal, or it would read the row past the end.
  if (row == kind.codes.end()) status.setCode(kStatusUnexpected, "kvovru");
  code = status.isFatal() ? kGroundCode : row->code;
}

// A channel can't feed its own converter: for index 1 that is code 9, "ao1". Codes below 8 are
// compared first, as the unsigned cast would turn a negative difference into a huge index.
bool tDACInput::isOwnOutput(i32 terminalCode) const {
  return terminalCode >= kFirstOutputCode && static_cast<u32>(terminalCode - kFirstOutputCode) == place.index;
}

// Outputs are named like channels ("ao1", "Dev1Bank1/ao1"), all else like terminals. None: it is not on this module.
std::optional<tDACInput::tNames> tDACInput::findOnModule(const tCIWString& name, tStatus2& status) const {
  const tGUID& device = place.module->device;
  const tChannelName parts = splitNameAtFirstSlash(name);
  parts.channel.checkAllocation(status);
  if (parts.device) parts.device->checkAllocation(status);

  tStatus2 lookUp;  // a name that stands for nothing is refused like any other
  std::optional<tNames> found;
  // Channel names need a path of their own, because they may come without a device. "ao1" alone is
  // taken as this module's and completed with its name; any other name is resolved as a terminal,
  // and its owner decides.
  if (!isProductChannelName(parts, *place.module->product, lookUp)) {
    tGUID owner;
    tNString localName;
    place.terminals->resolveTerminal(name, device, owner, localName, lookUp);
    if (owner == device) place.terminals->qualifyTerminal(device, localName, found.emplace(toWide(localName)).full, lookUp);
  } else if (nameResolvesToDevice(parts, device, *place.terminals, lookUp)) {
    found.emplace(parts.channel, parts.device ? name : buildNameOnDevice(parts, device, *place.terminals, lookUp));
  }
  // Only lack of memory reaches the caller; other failed lookups end as an empty result, which
  // `resolveTerminal` refuses together with the list of allowed terminals.
  if (lookUp == kStatusNoMemory) status.merge(lookUp);
  if (found) checkAllocations(status, found->local, found->full);
  return lookUp.isFatal() ? std::nullopt : std::move(found);
}

void tDACInput::refuseTerminal(tStatus2& status) const {
  tVector<tCIWString> allowed;
  for (const char* listed : place.getRecord().*kind.terminals) {
    // The user must not be offered what `resolveTerminal` would refuse next.
    if (isOwnOutput(codeOf(kTerminalCodes, listed, kStatusUnexpected, status))) continue;
    tCIWString name;
    place.terminals->qualifyTerminal(place.module->device, listed, name, status);
    const bool isChannel = isProductChannelName(splitNameAtFirstSlash(toWide(listed)), *place.module->product, status);
    // A qualified terminal begins with a slash and a channel name doesn't: "/Dev1/ao1" is listed
    // as "Dev1/ao1".
    allowed.push_back(isChannel && !name.empty() ? tCIWString(name.substr(1)) : name);
  }
  allowed.checkAllocation(status);
  tError(kErrorUnsupportedValue)
      .property(terminal.getID())
      .value(terminal.getRequestedValue(), kUsageRequestedValue)
      .value(allowed, kUsageAllowedValues)
      .raise(status);
}

// Leaves terminal and code alone for an internal source. On refusal the code keeps its earlier
// value, since it is written last.
void tDACInput::resolveTerminal(tStatus2& status) {
  if (source.getValue(status) != kExternal || status.isFatal()) return;
  if (!isSetByUser(value))  // nobody else can know what is connected
    return tError(kErrorExternalValueNotSet).conflicting(source, kUsageValue).raise(status);

  const std::optional<tNames> names = findOnModule(terminal.getRequestedValue(), status);
  if (status.isFatal()) return;
  const auto isNamed = [&](std::string_view listed) { return isSameName(names->local, listed); };
  // `isNamed` dereferences `names`, so the test for an empty result must come first. A terminal
  // also has to be in this module's own list, as the code table covers terminals that a given
  // module may lack.
  if (!names || std::ranges::none_of(place.getRecord().*kind.terminals, isNamed)) return refuseTerminal(status);

  const auto* row = std::ranges::find_if(kTerminalCodes, isNamed, &tCodeRow<std::string_view>::value);
  // A terminal that the record lists but the table doesn't is a mismatch of the two, not a mistake
  // of the user.
  if (row == std::end(kTerminalCodes)) return void(status.setCode(kStatusUnexpected, "kvovru"));
  if (isOwnOutput(row->code)) return refuseTerminal(status);
  terminal.setCoercedValue(names->full, status);
  if (!status.isFatal()) code = row->code;
}
}
