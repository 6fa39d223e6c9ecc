#pragma once
#include "f64k.h"
#include "numbers.h"

namespace nKVHARLEK_1_0 {
struct tDividedClock {  // the attributes of a sample clock that is divided from a timebase
  tAttribute<f64>&timebaseRate, &sampleRate;
  tAttribute<u32>& divisor;
};
struct tDivision {  // rates in Hz
  f64k timebase;
  f64 wantedRate;
  u32 minimum, maximum;  // divisor
  f64 highestRate;       // what the user is told when the wanted one is too high
  u32 (*round)(f64) = &roundToU32;
};

// Finds the divisor for the wanted rate, unless it has been set, and coerces the sample rate to what it gives: 0 for an unknown timebase.
// No timebase rate to go by: -200132. Below the minimum: -200332. Above the maximum: limited to it, with the warning 200017.
void divideTimebase(const tDividedClock& clock, const tDivision& division, tStatus2& status);
}
