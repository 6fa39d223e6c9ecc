#pragma once
#include "tDefault.h"

namespace nKVHARLEK_1_0 {  // what tables of several kinds of experts share
inline constexpr const auto& kEdges = kOneOf<kRising, kFalling>;
inline constexpr const auto& kWaitTimes = kBetween<0.0, 4294967.295>;  // s; whole milliseconds fit into 32 bits
inline constexpr const auto& kTimescales = kOneOf<kDeviceTimescale, kHostTimescale>;
template <tAttributeKey<u32> tEnable, tAttributeKey<tJZTimeAbsolute> tTime, tAttributeKey<i32> tTimescale, u32 isEnabled = 0>
inline constexpr tDefault kTimestamp[] = {{tEnable, isEnabled, kOneOf<0u, 1>}, {tTime}, {tTimescale, kHostTimescale, kTimescales}};

// Start trigger and sync pulse by time, the triggers' timestamps, and the sync domain. All ones: no coordinator holds the time.
inline constexpr tDefault kTimeSynchronization[] = {
    {kStartTriggerTimescale, kHostTimescale, kTimescales},
    {kStartTriggerTime},
    {kSyncPulseTimescale, kHostTimescale, kTimescales},
    {kSyncPulseTime},
    {kTimestamp<kStartTriggerTimestampEnable, kStartTriggerTimestamp, kStartTriggerTimestampTimescale>},
    {kTimestamp<kReferenceTriggerTimestampEnable, kReferenceTriggerTimestamp, kReferenceTriggerTimestampTimescale>},
    {kResetCorrelator},
    {kNoSyncDomain},
    {kSyncDomainStarted},
    {kSyncDomainURI},
    {kDeviceTimescaleURI},
    {kSystemTimescaleURI},
    {kSyncPulseCoordinatorID, kAllOnes},
    {kStartTriggerCoordinatorID, kAllOnes},
};
}
