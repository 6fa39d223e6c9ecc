#include "tTimebaseChooser.h"
#include <algorithm>
#include "errorCodes.h"
#include "numbers.h"
#include "slotTerminals.h"
#include "tError.h"

namespace nKVHARLEK_1_0 {
const tTimebase* findTimebase(const tCIWString& localName) {
  const auto found = std::ranges::find_if(kTimebases, [&](const tTimebase& one) { return localName == one.terminal; });
  return found == std::end(kTimebases) ? nullptr : found;
}

bool tellsAnotherRate(const tCIWString& terminal, f64 rate, std::span<const tTimebase> named) {
  return std::ranges::any_of(named,
                             [&](const tTimebase& one) { return containsTerminalWord(terminal, one.terminal) && !isSameRate(one.rate, rate); });
}
bool tellsAnotherRate(const tCIWString& terminal, f64 rate) {
  return tellsAnotherRate(terminal, rate, kTimebases) || tellsAnotherRate(terminal, rate, kFixedClocks);
}

void refuseClockOfAnotherRate(const tCIWString& terminal, f64 sampleRate, tStatus2& status) {
  constexpr i32 kFixedTimebaseOfAnotherRate = -201002;
  tError(kFixedTimebaseOfAnotherRate).value(sampleRate, kUsageActualRate).value(terminal, kUsageSourceTerminal).raise(status);
}

tTimebaseChooser::tTimebaseChooser(const tProductDescriptor& chassis, iTerminalUtilities& terminals, const tGUID& device, const tTimebaseRules& rules)
    : product(&chassis),
      terminals(&terminals),
      device(device),
      rules(rules),
      count(static_cast<u32>(std::min(chassis.timebases->divisors.size(), chassis.timebases->names.size()))) {
  reset();
}

tTimebase tTimebaseChooser::getTimebase(u32 place) const {
  const tTimebaseRecord& timebases = *product->timebases;
  return {timebases.rate / timebases.divisors[place], timebases.names[place]};
}

void tTimebaseChooser::keepDivisible(const f64k& sampleRate, f64 minimumDivisor, f64 maximumDivisor) {
  if (!sampleRate.known) return;
  const tTolerantF64 wanted{sampleRate.value, rules.tolerance};
  const auto isTooFast = [&](u32 place) { return getTimebase(place).rate / maximumDivisor > wanted; };
  const auto isTooSlow = [&](u32 place) { return getTimebase(place).rate / minimumDivisor < wanted; };
  const auto fits = [&](u32 place) { return !isTooFast(place) && !isTooSlow(place); };
  if (isTooFast(end - 1)) {
    first = end - 1;
  } else if (isTooSlow(first)) {
    end = first + 1;
  } else {
    u32 newFirst = first, newEnd = end;
    while (newFirst < end && !fits(newFirst)) ++newFirst;
    if (newFirst == end) return;
    while (!fits(newEnd - 1)) --newEnd;
    first = newFirst;
    end = newEnd;
  }
}

template <class tTest>
std::optional<tTimebase> tTimebaseChooser::findIf(const tTest& test) const {
  for (u32 place = 0; place < count; ++place)
    if (const tTimebase timebase = getTimebase(place); test(timebase)) return timebase;
  return findFixedTimebase(*product->chassis, test);
}
std::optional<tTimebase> tTimebaseChooser::find(const tCIWString& terminal, tStatus2& status) const {
  const tTimebase* fixed = rules.knowsOtherDevices ? findTimebase(resolveTerminal(*terminals, terminal, device, status).localName) : nullptr;
  const tCIWString name = fixed ? tCIWString(fixed->terminal) : terminal;
  return findIf([&](const tTimebase& one) { return terminals->isSameTerminal(name, one.terminal, device, status); });
}
std::optional<tTimebase> tTimebaseChooser::find(f64 rate) const {
  const f64 onboard = getOnboard().rate;
  if (rules.roundsRates) rate = onboard / roundToU32(onboard / rate);
  return findIf([&](const tTimebase& one) { return isSameRate(one.rate, rate); });
}
bool tTimebaseChooser::isOwnOfAnotherRate(const tCIWString& terminal, f64 rate, tStatus2& status) const {
  return tellsAnotherRate(terminal, rate) && resolveTerminal(*terminals, terminal, device, status).owner == device;
}

tTimebaseChoice tTimebaseChooser::choose(const tAttribute<f64>& rate, const tAttribute<tCIWString>& source, tStatus2& status) const {
  const tCIWString& terminal = source.getRequestedValue();
  const bool isRateSet = rate.getState() != nKVVIQ200::kStateDefault;
  const bool isSourceSet = source.getState() != nKVVIQ200::kStateDefault && !namesOnboardClock(terminal);
  std::optional<tTimebase> timebase;
  if (isSourceSet)
    timebase = find(terminal, status);
  else
    timebase = isRateSet ? find(rate.getRequestedValue()) : getHighest();
  if (status.isFatal()) return {};

  if (!timebase && isSourceSet && !(isRateSet && isOwnOfAnotherRate(terminal, rate.getRequestedValue(), status)))
    return {isRateSet ? std::optional(rate.getRequestedValue()) : std::nullopt, terminal};
  if (!timebase || (isSourceSet && isRateSet && !isSameRate(timebase->rate, rate.getRequestedValue()))) {
    if (rules.report == tConflictReport::kConflictingAttributes)
      tError(kErrorTimebaseConflict).conflicting(source).conflicting(rate).raise(status);
    else
      tError(kErrorTimebaseConflict).attribute(source).newline().attribute(rate).raise(status);
    return {};
  }
  return {timebase->rate, isSourceSet ? terminal : tCIWString(timebase->terminal)};
}
}
