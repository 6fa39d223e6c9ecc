#pragma once
#include "commonDefaults.h"
#include "testProducts.h"

// What the test products are made of. Each kind of channel has a source with its own channels, records and defaults.
namespace nHostTest {
void addOutputsToChassis(tProductVariant& chassis);
void addOutputsToModule(tProductVariant& module);
void addDeltaSigmaOutputsToModule(tProductVariant& module);
void addCountersToChassis(tProductVariant& chassis);
void addCountersToModule(tProductVariant& module);
void addLinesToChassis(tProductVariant& chassis);
void addLinesToModule(tProductVariant& module);

// Part of every timing table. Unlike on the family's devices, no timestamp is on by default.
inline constexpr tDefault kSynchronizationRows[] = {
    {kTimeSynchronization},
    {kTimestamp<kSampleClockTimestampEnable, kSampleClockTimestamp, kSampleClockTimestampTimescale>},
    {kArmStartTimescale, kHostTimescale, kTimescales},
    {kArmStartTime},
    {kTimestamp<kArmStartTimestampEnable, kArmStartTimestamp, kArmStartTimestampTimescale>},
};
}
