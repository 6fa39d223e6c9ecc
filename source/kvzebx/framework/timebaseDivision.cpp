/*
 * Turns a wanted sample rate into a whole divisor and writes back the rate that this divisor
 * really gives. A divisor set by the user skips the search and the limits, and only the rate is
 * computed.
 */
#include "timebaseDivision.h"
#include "errorCodes.h"
#include "tError.h"
#include "terminalNames.h"

namespace nKVHARLEK_1_0 {
constexpr i32 kWarningDivisorLimited = 200017;

void divideTimebase(const tDividedClock& clock, const tDivision& division, tStatus2& status) {
  if (clock.divisor.getState() == nKVVIQ200::kStateDefault) {
    if (!division.timebase.known)
      tError(kErrorTimebaseRateUnknown)
          .conflicting(clock.timebaseRate)
          .conflicting(clock.sampleRate)
          .property(clock.divisor.getID())
          .value(nTerminals::kUnknown, kUsageConflictingValue)
          .raise(status);
    if (status.isFatal()) return;
    const f64 needed = division.timebase.value / division.wantedRate;
    const u32 divisor = division.round(needed);
    if (divisor < division.minimum)
      tError(kErrorRateTooHigh).attribute(clock.sampleRate, kUsageProperty).value(division.highestRate, kUsageMaximum).raise(status);
    // The second test compares in f64, because with a maximum of 4294967295 no u32 can exceed it,
    // though a need of 5e9 does.
    const bool isLimited = divisor > division.maximum || needed >= f64{1} + division.maximum;  // also where u32 ends
    if (isLimited) status.setCode(kWarningDivisorLimited, "kvovru");
    clock.divisor.setCoercedValue(std::min(divisor, division.maximum), status);
  }
  // 100 MHz for a wanted 3 MHz needs 33.3; divisor 33 gives about 3.03 MHz.
  clock.sampleRate.setCoercedValue(division.timebase.value / clock.divisor.getValue(status), status);
}
}
