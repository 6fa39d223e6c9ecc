#include "attributeAccess.h"
#include "attributeHashes.h"
#include "channels.h"
#include "expertInterfaces.h"
#include "triggerTraits.h"

#include <gtest/gtest.h>

using namespace nKVHARLEK_1_0;

TEST(tAttributeHash, findsEachKeyAtItsPlaceAndNothingElse) {
  const struct {
    const iAttributeHash& keys;
    std::size_t count;
  } kExperts[] = {{kAIWiringSubExpertAttributeHash, 12},
                  {kBRXCartridgeAIChannelExpertAttributeHash, 58},
                  {kBRXCartridgeAIDeviceExpertAttributeHash, 9},
                  {kBRXCartridgeAITimingExpertAttributeHash, 33},
                  {kBRXChassisAIChannelExpertAttributeHash, 16},
                  {kBRXChassisAIDeviceExpertAttributeHash, 22},
                  {kBRXChassisAITimingExpertAttributeHash, 150},
                  {kBRXCartridgeAOChannelExpertAttributeHash, 24},
                  {kBRXCartridgeAODeviceExpertAttributeHash, 4},
                  {kBRXCartridgeAOTimingExpertAttributeHash, 12},
                  {kBRXChassisAOChannelExpertAttributeHash, 14},
                  {kBRXChassisAODeviceExpertAttributeHash, 15},
                  {kBRXChassisAOTimingExpertAttributeHash, 77},
                  {kBRXCartridgeCIChannelExpertAttributeHash, 10},
                  {kBRXCartridgeCIDeviceExpertAttributeHash, 1},
                  {kBRXCartridgeCITimingExpertAttributeHash, 12},
                  {kBRXChassisCIChannelExpertAttributeHash, 12},
                  {kBRXChassisCIDeviceExpertAttributeHash, 7},
                  {kBRXChassisCITimingExpertAttributeHash, 96},
                  {kBRXDutyCycleMeasurementExpertAttributeHash, 6},
                  {kBRXEventCountingExpertAttributeHash, 28},
                  {kBRXFrequencyMeasurementExpertAttributeHash, 20},
                  {kBRXPositionMeasurementExpertAttributeHash, 25},
                  {kBRXPulseWidthMeasurementExpertAttributeHash, 7},
                  {kBRXVelocityMeasurementExpertAttributeHash, 17},
                  {kQRT5CDIODeviceExpertAttributeHash, 23},
                  {kQRT5CDIOInputTimingExpertAttributeHash, 91},
                  {kQRT5CDIOOutputTimingExpertAttributeHash, 72},
                  {kQRT5CounterChannelExpertAttributeHash, 1},
                  {kQRT5CounterDeviceExpertAttributeHash, 4},
                  {kQRT5CounterTimingExpertAttributeHash, 18}};
  for (const auto& expert : kExperts) {
    const auto keys = expert.keys.getKeys();
    ASSERT_EQ(keys.size(), expert.count);
    for (u32 id = 0; id < 0x4000; ++id) {
      const auto found = std::find(keys.begin(), keys.end(), id);
      ASSERT_EQ(expert.keys.lookup(id), found == keys.end() ? kAllOnes : found - keys.begin()) << id;
    }
    EXPECT_EQ(expert.keys.lookup(kAllOnes), kAllOnes);
  }
}
