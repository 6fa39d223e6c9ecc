#pragma once
#include "tZEBAttributeMap.h"

namespace nKVHARLEK_1_0 {
// The attributes that each expert may have, in the order in which the host gets them.
extern const iAttributeHash &kAIWiringSubExpertAttributeHash, &kBRXCartridgeAIChannelExpertAttributeHash, &kBRXCartridgeAIDeviceExpertAttributeHash,
    &kBRXCartridgeAITimingExpertAttributeHash, &kBRXChassisAIChannelExpertAttributeHash, &kBRXChassisAIDeviceExpertAttributeHash,
    &kBRXChassisAITimingExpertAttributeHash, &kBRXCartridgeAOChannelExpertAttributeHash, &kBRXCartridgeAODeviceExpertAttributeHash,
    &kBRXCartridgeAOTimingExpertAttributeHash, &kBRXChassisAOChannelExpertAttributeHash, &kBRXChassisAODeviceExpertAttributeHash,
    &kBRXChassisAOTimingExpertAttributeHash, &kBRXCartridgeCIChannelExpertAttributeHash, &kBRXCartridgeCIDeviceExpertAttributeHash,
    &kBRXCartridgeCITimingExpertAttributeHash, &kBRXChassisCIChannelExpertAttributeHash, &kBRXChassisCIDeviceExpertAttributeHash,
    &kBRXChassisCITimingExpertAttributeHash, &kBRXDutyCycleMeasurementExpertAttributeHash, &kBRXEventCountingExpertAttributeHash,
    &kBRXFrequencyMeasurementExpertAttributeHash, &kBRXPositionMeasurementExpertAttributeHash, &kBRXPulseWidthMeasurementExpertAttributeHash,
    &kBRXVelocityMeasurementExpertAttributeHash, &kQRT5CDIODeviceExpertAttributeHash, &kQRT5CDIOInputTimingExpertAttributeHash,
    &kQRT5CDIOOutputTimingExpertAttributeHash, &kQRT5CounterChannelExpertAttributeHash, &kQRT5CounterDeviceExpertAttributeHash,
    &kQRT5CounterTimingExpertAttributeHash;
}
