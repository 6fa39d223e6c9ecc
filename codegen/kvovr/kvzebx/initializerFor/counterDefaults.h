#pragma once
#include "kvqrt5x/counterInitializers.h"
#include "tDefault.h"

namespace nKVHARLEK_1_0 {
// Defaults of the timing engine's counters. The two kinds of chassis differ in how they synchronize.
struct tCounterDefaults {
  std::span<const tDefault> device, timing, channel;
};
extern const tCounterDefaults kTessikCounters, kMerrowCounters;

// What a counter gets for one kind of measurement or pulse.
struct tCounterTerminal {
  tAttributeKey<tCIWString> key;
  u32 names;  // which table of names has the terminal
};
struct tCounterMode {
  std::span<const tCounterTerminal> terminals;
  std::span<const tDefault> defaults;
};
struct tCounterMeasurement {
  std::span<const tDefault> common;  // set even when counter or mode is wrong
  std::span<const tCounterMode> modes;
};
extern const tCounterMeasurement kCountEdgesDefaults, kPeriodDefaults, kFrequencyDefaults, kPulseWidthDefaults, kSemiPeriodDefaults,
    kTwoEdgeSeparationDefaults, kLinearEncoderDefaults, kAngularEncoderDefaults;
extern const tCounterMeasurement kInputPulseDefaults, kOutputPulseDefaults;  // modes: 1 ticks, 2 time, 3 frequency

struct tCounterChoice {
  u32 counter = 0, mode = 1;
};
// A counter above 7 or an unknown mode: -50150.
void applyDefaults(const tCounterMeasurement& measurement, tCounterChoice choice, const nKVQRT5X100::tCounterNames& names,
                   iAttributeProvider& channel, tStatus2& status);

// The frequency output. Without its terminal's name, or its timing record: -50004.
void applyFrequencyOutputChannelDefaults(const nKVQRT5X100::tFrequencyOutput* output, iAttributeProvider& channel, tStatus2& status);
void applyFrequencyOutputTimingDefaults(const nKVQRT5X100::tFrequencyOutput* output, iAttributeProvider& timing, tStatus2& status);
}
