#pragma once
#include "f64k.h"
#include "numbers.h"
#include "slotTerminals.h"

namespace nKVHARLEK_1_0 {
struct tTimebase {
  f64 rate;  // Hz
  std::u16string_view terminal;
};
// Clocks of modules whose converters oversample; a chassis may have some, too.
inline constexpr tTimebase kTimebases[] = {{10e6, nTerminals::k10MHzTimebase},
                                           {10.24e6, nTerminals::k10_24MHzTimebase},
                                           {12.8e6, nTerminals::k12_8MHzTimebase},
                                           {12.288e6, nTerminals::k12_288MHzTimebase},
                                           {13.1072e6, nTerminals::k13_1072MHzTimebase}};
const tTimebase* findTimebase(const tCIWString& localName);  // of these; null: another terminal

// Other signals whose names tell their rate.
inline constexpr tTimebase kFixedClocks[] = {{100e3, nTerminals::k100kHzTimebase},
                                             {10e6, nTerminals::k10MHzRefClock},
                                             {20e6, nTerminals::k20MHzTimebase},
                                             {80e6, nTerminals::k80MHzTimebase},
                                             {100e6, nTerminals::k100MHzTimebase}};

inline constexpr f64 kRateTolerance = 1e-7;  // Hz; rates nearer to each other are equal
inline bool isSameRate(f64 first, f64 second) { return tTolerantF64(first, kRateTolerance) == second; }

// The names of all these tell their rate, on whatever device.
bool tellsAnotherRate(const tCIWString& terminal, f64 rate, std::span<const tTimebase> named);
bool tellsAnotherRate(const tCIWString& terminal, f64 rate);                                  // of both lists
void refuseClockOfAnotherRate(const tCIWString& terminal, f64 sampleRate, tStatus2& status);  // a sample clock from outside: -201002

template <class tTest>
std::optional<tTimebase> findFixedTimebase(const tChassisRecord& chassis, const tTest& test) {
  for (std::size_t i = 0; i < chassis.fixedTimebaseRates.size(); ++i)
    if (const tTimebase timebase{chassis.fixedTimebaseRates[i], chassis.fixedTimebaseNames[i]}; test(timebase)) return timebase;
  return {};
}
template <class tTest>
std::optional<tTimebase> findSharedTimebase(const tChassisRecord& chassis, const tTest& test) {  // only one that keeps time shares them with modules
  return chassis.timeSync ? findFixedTimebase(chassis, test) : std::nullopt;
}

struct tTimebaseChoice {
  std::optional<f64> rate;  // none: a signal from outside
  tCIWString terminal;
};

enum class tConflictReport {  // how -200308 names source and rate
  kListedValues,              // what was asked for, as items 166 and 83, each pair on a line
  kConflictingAttributes      // the coerced values, as items 43 and 25
};

struct tTimebaseRules {            // where the users of a chooser differ
  bool roundsRates = false;        // a rate that the user sets means the nearest divisor, not just its exact rate
  f64 tolerance = 0;               // Hz, by which a rate may lie outside what a timebase can be divided to
  bool knowsOtherDevices = false;  // by the names of their fixed timebases, which tell the rate
  tConflictReport report = tConflictReport::kListedValues;
};

// The timebases that a chassis divides down from its own clock, narrowed step by step. It also knows the rates of its fixed ones,
// which are only taken when the user names them.
class tTimebaseChooser {
 public:
  tTimebaseChooser() = default;
  tTimebaseChooser(const tProductDescriptor& chassis, iTerminalUtilities& terminals, const tGUID& device, const tTimebaseRules& rules = {});
  void reset() { first = 0, end = count; }
  void keepDivisible(const f64k& sampleRate, f64 minimumDivisor, f64 maximumDivisor);  // none: the nearest stays; an unknown rate: all stay
  tTimebase getHighest() const { return getTimebase(first); }                          // of those that are left
  tTimebase getOnboard() const { return getTimebase(0); }                              // undivided
  std::optional<tTimebase> find(const tCIWString& terminal, tStatus2& status) const;   // of all, also a fixed one
  std::optional<tTimebase> find(f64 rate) const;
  bool isOwnOfAnotherRate(const tCIWString& terminal, f64 rate, tStatus2& status) const;  // a clock of the device, by its name
  // What the user set, else the highest. Rate and source disagree, or nothing has the rate: -200308.
  tTimebaseChoice choose(const tAttribute<f64>& rate, const tAttribute<tCIWString>& source, tStatus2& status) const;

 private:
  tTimebase getTimebase(u32 place) const;
  template <class tTest>
  std::optional<tTimebase> findIf(const tTest& test) const;

  const tProductDescriptor* product = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tGUID device;
  tTimebaseRules rules;
  u32 count = 0, first = 0, end = 0;  // places in the list of divisors, the fastest first
};
}
