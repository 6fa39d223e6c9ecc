#include <gtest/gtest.h>
#include <algorithm>
#include <span>
#include "kvvux/hostTest.h"
#include "kvvux/tClass.h"

namespace {
// clang-format off
// The experts by the names that the host, product records and the configuration use; all in nKVOVX100.
constexpr std::string_view kAbstractClasses[] = {
    "iAICalibrationDataRetriever", "iAITerminalSubExpertProvider", "iBRXAIChannelQueries", "iBRXCartridgeAITimingExpert", "iBRXSlowAIDeviceProxy",
    "iBRXCartridgeAnalogTriggerSubExpert", "iBRXChassisInputDeviceExpert", "iBRXChassisInputTimingExpert", "tBRX_DSABaseSyncStrategy",
    "tBRXBaseSyncStrategy", "tBRXMixedBaseSyncStrategy", "tBasePoweredSensorExpertData", "tBaseTVRCalibrationDataRetriever",
    "iCalibrationDataRetriever", "iCapsProvider", "iHardwareCalibrationDataRetriever", "iSyncStrategyTaskInfoProvider",
    "iTimingExpertWithQueryInterface", "tChannelExpertScaler", "tScalingChannelExpert"};
constexpr std::string_view kClasses[] = {
    "tChildAccessoriesPhysicalChannelMapper", "tCJCAccessoryChannelExpert", "tCJCAccessoryDeviceExpert", "tConnectionDeviceExpert",
    "tDummyAICalibrationDataRetriever", "tSoftwareQuarterBridgeCompletionBridgeNullCalibration", "tThermocoupleLeadOffsetNullingCalibration",
    "tBRXCartridgeAIChannelExpert", "tBRXCartridgeAIDeviceExpert", "tBRXCartridgeAITimingExpert", "tBRXChassisAIChannelExpert",
    "tBRXChassisAIDeviceExpert", "tBRXChassisAITimingExpert", "tBRXCartridgeAO_DSATimingExpert", "tBRXCartridgeAO_ZEBTimingExpert",
    "tBRXCartridgeAOChannelExpert", "tBRXCartridgeAODeviceExpert", "tBRXCartridgeAOTimingExpert", "tBRXChassisAOChannelExpert",
    "tBRXChassisAODeviceExpert", "tBRXChassisAOTimingExpert", "tBRXCartridgeCIChannelExpert", "tBRXCartridgeCIDeviceExpert",
    "tBRXCartridgeCITimingExpert", "tBRXCartridgeParallelCtrChannelExpert", "tBRXCartridgeParallelCtrDeviceExpert", "tBRXChassisCIChannelExpert",
    "tBRXChassisCIDeviceExpert", "tBRXChassisCITimingExpert", "tBRXCartridgeDIOChannelExpert", "tBRXCartridgeDIODeviceExpert",
    "tBRXChassisDIOChannelExpert", "tTessikChassisCDIODeviceExpert", "tTessikChassisCDIOInputStreamSettingsBuilder",
    "tTessikChassisCDIOOutputStreamSettingsBuilder", "tTessikChassisDIOChannelExpert", "tTessikChassisDOPrimingSubExpert",
    "tTessikChassisProgIOChangeDetectionStreamSettingsBuilder", "tBRX_AI_DSASyncStrategy", "tBRX_AIMixedSyncStrategy", "tBRX_AISyncStrategy",
    "tBRX_AO_DSASyncStrategy", "tBRX_AOMixedSyncStrategy", "tBRX_AOSyncStrategy", "tBRX_DISyncStrategy", "tBRX_DOSyncStrategy",
    "tBRXShadowedTimingAttributes", "tBRXCartridgeAnalogTriggerSubExpert", "tBRXCartridgePhysicalChannelMapper",
    "tBRXCartridgePhysicalChannelSupplier", "tOVP4410PoweredSensorExpertData", "tBRXChassisWatchdogTimerDeviceExpert",
    "tWatchdogTaskInteractionSubExpert", "tCDIOChannelExpert", "tBaseTVR_AICalibrationDataRetriever",
    "tTVR_AIAnalogRangeHardwareCalibrationDataRetriever", "tTVR_AIHardwareCalibrationDataRetriever", "tTVR_MCalCalibrationDataRetriever",
    "tBaseTVR_AO_DSACalibrationDataRetriever", "tBaseTVR_AOCalibrationDataRetriever", "tQRT5CDIODeviceExpert",
    "tQRT5CDIOInputStreamSettingsBuilder", "tQRT5CDIOInputTimingExpert", "tQRT5CDIOOutputStreamSettingsBuilder", "tQRT5CDIOOutputTimingExpert",
    "tQRT5ProgIOChangeDetectionStreamSettingsBuilder", "tQRT5CounterDeviceExpert", "tQRT5CounterTimingExpert", "tMerrowCounterLEQInitializer",
    "tTessikCounterLEQInitializer", "tQRT5FREQOUT_LEQInitializer", "tZEBPhysicalChannelSupplier", "tPhysicalChannelSupplier", "tTimingExpert",
    "tBRXTimeSyncStrategy", "tBRXMixedTimeSyncStrategy", "tBRX_DSATimeSyncStrategy", "tBRXHybridTimeSyncStrategy",
    "tBRXMixedHybridTimeSyncStrategy", "tBRX_DSAHybridTimeSyncStrategy", "nOVP4420CJTempSensor::tSensorChannelARI"};
// clang-format on

TEST(registry, hasExpertsUnderTheirNames) {
  constexpr std::string_view kNamespace = "nKVOVX100::";
  std::size_t count = 0;
  for (const tNString& name : nHostTest::getClassNames()) {
    if (!name.starts_with(kNamespace)) continue;
    ++count;
    i32 status = 50002;  // a warning is no obstacle
    nKVVUX100::tObject* object = nKVVUX100::tClass::forName(name, status).newInstance(status);
    EXPECT_EQ(status, object ? 50002 : i32{kStatusAbstractClass}) << name.c_str();
    const std::span<const std::string_view> expected =
        object ? std::span<const std::string_view>(kClasses) : std::span<const std::string_view>(kAbstractClasses);
    EXPECT_EQ(std::ranges::count(expected, name.view().substr(kNamespace.size())), 1) << name.c_str();
    nKVVUX100::deleteObject(object, status);
  }
  EXPECT_GT(count, 0u);
}
}
