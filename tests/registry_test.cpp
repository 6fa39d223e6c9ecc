/*
 * Checks the class registry against a table of names, in both directions. The test collects the
 * registered names of the tested scopes, strikes out each table name that it finds among them, and
 * creates an object of that class by name. Table names that find no partner are reported by group,
 * and registered names left over at the end are reported too. So a class that is added, renamed or
 * removed needs the same change in the table, and one that turns abstract or concrete has to move
 * to a group of the other kind.
 */
#include <gmock/gmock.h>
#include <algorithm>
#include <set>
#include <sstream>
#include "kvvux/hostTest.h"
#include "kvvux/tClass.h"

namespace {
// The kind decides what the creation has to answer: for kConcrete the status stays as it was
// passed in, for kAbstract it becomes kStatusAbstractClass.
enum tKind { kConcrete, kAbstract };
struct tClassGroup {  // classes that the host, product records and the configuration name
  // It is put before each name without a separator, so it has to end in "::" itself. It is empty
  // where the names bring their own namespace, as nOrvel_AI::tTopography does.
  const char* scope;
  tKind kind;
  std::string_view names;
};
// Whitespace alone separates the names, so line breaks and indentation in the raw strings don't
// matter, but a comma would become part of a name. A name may stand in one group only: its second
// occurrence finds nothing left to strike out and counts as missing. How names are spread over
// groups of the same scope and kind only changes which of them share a failure message.
constexpr tClassGroup kGroups[] = {
    // Settings and routes
    {"nKVOVR100::", kConcrete, R"(
      tAIPoweredSensorSettings tAIScanningFrontEndSettings tAISubsystemSettings tAI_ADCSettings tAORefactorDACSettings tMultiAO_DACSettings
      tBRXCartridgeAOScanlistSettings tBRXCartridgeDSA_AOTimingControllerSettings tAOImmedTransferSettings tBRXCartridgeCICounterSettings
      tCISubsystemSettings tKorrimCISubsystemSettings tPYLoKSettings tAnalogTriggerSettings tInputTimingControllerSettings
      tKorrimAISubsystemSettings tOutputTimingControllerSettings tOutputDMATransferSettings tBRX_DMAAdaptorSettings tBRXCartridgeFIFOSettings
      tBRXCartridgeHSISettings tBRXCartridgeMiscSettings tBRXCartridgeProcessorSettings tBRXCartridgeSPISettings tBRXCartridgeTimerSettings
      tBrindleBatchSettings tBRXCartridgeActionBitSettings tBRXCartridgeDataMemorySettings tBRXCartridgeDetectionSettings
      tBufferCoordinatorSettings tEEPROMSettings tBRXCartridgeBaseEEPROMSettings tBRXCartridgeRemovalSettings tBRXChassisWatchdogSettings
      tBRXCartridgeAO_DSAWatchdogSettings tBRXChassisWatchdogTaskCreationSettings tBrindleMessagePersistenceSettings tOrvelChannelLEDSettings
      tTEDSSettings tBRXChassisSyncMonitorSettings tBRXChassisSyncPulseGeneratorSettings tBRXCartridgeSyncPulseSettings
      tBrindleBRXCartridgeSyncPulseChangeDetectionSettings tBRXSyncConnectionSettings tEmptySettings tChassisCorratTimeTriggerSettings
      tChassisCorratTimestampSettings tTimestampCorrelationSettings tUserModeTimeSyncPulseCoordinatorSettings
      tUserModeTimeTriggerCoordinatorSettings tBRXDeferredFilterRouteSettings tSyncPulseAndTriggerRoutingSettings
      tBRXCartridgeDIODirectionSettings tBRXCartridgeLineFilterSettings tBRXMultiCartridgeChangeDetectionSettings
      tTessikChassisDOPrimingSettings tBRXChassisImmedDigSettings tQRT5ChangeDetectionSettings tQRT5InputDMATransferSettings
      tQRT5InputTimingControllerSettings tDeferredRoutingSettings tRouteSpecifierProxy)"},
    {"", kConcrete, "nOrvel_AI::tTopography nOvq_DSA_AI::tTopography nOvq_SZEB_AI::tTopography"},

    // Drivers
    {"nKVOVR100::", kConcrete, R"(
      tBRXChassisDriverInitializer tBRXChassisDriverClient tBRXChassisDriverFinalizer tPardoxDriverInitializer tPardoxDriverClient
      tMerrowDriverClient tBRXCartridgeDriverInitializer tBRXCartridgeDriverClient tOrvelBankDriverClient tOrvelChannelLEDController
      tTEDSRuntimeManager tBRXCartridgeTEDSRuntimeManager tAttributeReflector tNetworkVersion tBRXCartridgeDetectionThreadLoader
      tBRXSyncDeviceClient tBRXSyncDAVQClientUpdateResourceProvider tPardoxDAVQClientUpdateResourceProvider tQRT5CapsResolver
      tBRXCartridgeLineFilterIdentifier tChangeDetectionResourceIdentifier tReaderWriterResourceIdentifier)"},
    {"nKVOVR100::", kAbstract, "iBRXCartridgeDetectionThread"},

    // Calibration
    {"nKVOVR100::", kConcrete, R"(
      tZEBEEPROMRuntimeManager tTVRCartridgeEEPROMRuntimeManager tBRXCartridgeEEPROMRuntimeManager tLM50CalibrationTemperature)"},
    {"nKVOVR100::", kConcrete, R"(
      tBRXCartridgeCalibrationManager tP4420CalibrationManager tSimulatedCalibrationManager tBRXCartridgeBaseAORuntimeManager
      tBRXCartridgeAORuntimeManager tBRXCartridgeDSA_AORuntimeManager tQ628Calibrator tQ658Calibrator tP4420Calibrator tVerifyOnlyCalibrator)"},
    {"nKVOVR100::", kAbstract, R"(
      tBaseBRXCartridgeCalibrator tBaseZEBCalibrationManager tDefaultConstantBRXCartridgeCalibrationManager iMCalBoardCalibrator)"},
    {"nKVWEZPR4TUH100::", kConcrete, R"(
      tCalibrationManager tDataCollector tBaseScalingStorageStrategy tPassThroughFormattingStorageStrategy tAITaskFacade tAOTaskFacade
      tCalibrationTaskFacade)"},
    {"nKVWEZPR4TUH100::", kAbstract, "tBaseDataSupplier"},
    {"nKVOVX100::", kAbstract, "tBaseTVRCalibrationDataRetriever iCalibrationDataRetriever iHardwareCalibrationDataRetriever"},
    {"nKVOVX100::", kAbstract, "iAICalibrationDataRetriever"},
    {"nKVOVX100::", kConcrete, R"(
      tDummyAICalibrationDataRetriever tBaseTVR_AICalibrationDataRetriever tTVR_AIAnalogRangeHardwareCalibrationDataRetriever
      tTVR_AIHardwareCalibrationDataRetriever tTVR_MCalCalibrationDataRetriever tBaseTVR_AO_DSACalibrationDataRetriever
      tBaseTVR_AOCalibrationDataRetriever tSoftwareQuarterBridgeCompletionBridgeNullCalibration tThermocoupleLeadOffsetNullingCalibration)"},

    // Supervisors that run in this process
    {"nKVOVR100::", kConcrete, R"(
      tBRXDeferredFilterRouteSupervisor tSyncPulseAndTriggerRoutingSupervisor tUnknownSyncPulseDeferredRoutingSupervisor
      tUnknownTimestampDeferredRoutingSupervisor tUnknownTimeSyncPulseDeferredRoutingSupervisor tUnknownTimeTriggerDeferredRoutingSupervisor
      tUnknownTimingEngineDeferredRoutingSupervisor)"},
    {"nKVOVR100::", kAbstract, "tDeferredRoutingSupervisor"},
    {"nKVOVR100::", kConcrete, R"(
      tTimestampCorrelationSupervisor tUserModeTimeTriggerCoordinatorSupervisor tUserModeTimeSyncPulseCoordinatorSupervisor
      tBRXChassisSyncMonitorSupervisor)"},
    {"nKVOVR100::", kConcrete, "tBRXChassisWatchdogTaskCreationSupervisor"},

    // What experts share
    {"nKVOVX100::", kConcrete, "tPhysicalChannelSupplier tZEBPhysicalChannelSupplier tTimingExpert nOVP4420CJTempSensor::tSensorChannelARI"},
    {"nKVOVX100::", kAbstract, R"(
      iBRXAIChannelQueries iBRXCartridgeAITimingExpert iBRXChassisInputDeviceExpert iBRXChassisInputTimingExpert iCapsProvider
      iSyncStrategyTaskInfoProvider iTimingExpertWithQueryInterface tChannelExpertScaler tScalingChannelExpert)"},

    // Experts by what they are for: synchronization, analog input and its accessories, analog output, counters, digital lines, watchdogs
    {"nKVOVX100::", kAbstract, "tBRX_DSABaseSyncStrategy tBRXBaseSyncStrategy tBRXMixedBaseSyncStrategy"},
    {"nKVOVX100::", kConcrete, R"(
      tBRX_AI_DSASyncStrategy tBRX_AIMixedSyncStrategy tBRX_AISyncStrategy tBRX_AO_DSASyncStrategy tBRX_AOMixedSyncStrategy tBRX_AOSyncStrategy
      tBRX_DISyncStrategy tBRX_DOSyncStrategy tBRXTimeSyncStrategy tBRXMixedTimeSyncStrategy tBRX_DSATimeSyncStrategy
      tBRXHybridTimeSyncStrategy tBRXMixedHybridTimeSyncStrategy tBRX_DSAHybridTimeSyncStrategy tBRXShadowedTimingAttributes)"},
    {"nKVOVX100::", kAbstract, R"(
      iAITerminalSubExpertProvider iBRXSlowAIDeviceProxy iBRXCartridgeAnalogTriggerSubExpert tBasePoweredSensorExpertData)"},
    {"nKVOVX100::", kConcrete, R"(
      tBRXCartridgeAIChannelExpert tBRXCartridgeAIDeviceExpert tBRXCartridgeAITimingExpert tBRXCartridgeAnalogTriggerSubExpert
      tOVP4410PoweredSensorExpertData tBRXCartridgePhysicalChannelMapper tBRXCartridgePhysicalChannelSupplier)"},
    {"nKVOVX100::", kConcrete, "tBRXChassisAIChannelExpert tBRXChassisAIDeviceExpert tBRXChassisAITimingExpert"},
    {"nKVOVX100::", kConcrete, R"(
      tChildAccessoriesPhysicalChannelMapper tCJCAccessoryChannelExpert tCJCAccessoryDeviceExpert tConnectionDeviceExpert)"},
    {"nKVOVX100::", kConcrete, R"(
      tBRXCartridgeAO_DSATimingExpert tBRXCartridgeAO_ZEBTimingExpert tBRXCartridgeAOChannelExpert tBRXCartridgeAODeviceExpert
      tBRXCartridgeAOTimingExpert tBRXChassisAOChannelExpert tBRXChassisAODeviceExpert tBRXChassisAOTimingExpert)"},
    {"nKVOVX100::", kConcrete, R"(
      tBRXCartridgeCIChannelExpert tBRXCartridgeCIDeviceExpert tBRXCartridgeCITimingExpert tBRXCartridgeParallelCtrChannelExpert
      tBRXCartridgeParallelCtrDeviceExpert tBRXChassisCIChannelExpert tBRXChassisCIDeviceExpert tBRXChassisCITimingExpert
      tQRT5CounterDeviceExpert tQRT5CounterTimingExpert tMerrowCounterLEQInitializer tTessikCounterLEQInitializer tQRT5FREQOUT_LEQInitializer)"},
    {"nKVOVX100::", kConcrete, R"(
      tBRXCartridgeDIOChannelExpert tBRXCartridgeDIODeviceExpert tBRXChassisDIOChannelExpert tTessikChassisCDIODeviceExpert
      tTessikChassisCDIOInputStreamSettingsBuilder tTessikChassisCDIOOutputStreamSettingsBuilder tTessikChassisDIOChannelExpert
      tTessikChassisDOPrimingSubExpert tTessikChassisProgIOChangeDetectionStreamSettingsBuilder tCDIOChannelExpert tQRT5CDIODeviceExpert
      tQRT5CDIOInputStreamSettingsBuilder tQRT5CDIOInputTimingExpert tQRT5CDIOOutputStreamSettingsBuilder tQRT5CDIOOutputTimingExpert
      tQRT5ProgIOChangeDetectionStreamSettingsBuilder)"},
    {"nKVOVX100::", kConcrete, "tBRXChassisWatchdogTimerDeviceExpert tWatchdogTaskInteractionSubExpert"}};

// Returns a set, so that the test can erase by name and is left with what the table lacks. A name
// that getClassNames() gave twice would count once.
std::set<std::string> listRegistered() {  // without the host's
  // These are beginnings of names, not whole namespaces: nKVOV covers both nKVOVR100:: and
  // nKVOVX100::, and nOvq_ covers nOvq_DSA_AI:: and nOvq_SZEB_AI::. Names in the table that match
  // none of them would be reported as missing even if registered, so a new scope there needs a
  // beginning here as well.
  constexpr const char* kScopes[] = {"nKVOV", "nKVWEZPR", "nOrvel_", "nOvq_"};
  std::set<std::string> names;
  // Without this filter, the last check of the test would demand the host's classes in the table
  // too.
  for (const tNString& name : nHostTest::getClassNames())
    if (std::ranges::any_of(kScopes, [&](const char* scope) { return name.starts_with(scope); })) names.insert(name.c_str());
  return names;
}
}

// The checks are EXPECT, not ASSERT, so that one run shows the failures of all groups together
// with the leftovers.
TEST(registry, hasEveryClassUnderItsName) {
  // Shrinks with each name found. What remains after the last group is registered but not in the
  // table.
  std::set<std::string> unlisted = listRegistered();
  for (const tClassGroup& group : kGroups) {
    std::istringstream names{std::string(group.names)};
    // Gathered over the group, so that its missing names make one failure instead of one each.
    std::string missing;
    for (std::string name; names >> name;) {
      // With the scope nKVOVX100::, nOVP4420CJTempSensor::tSensorChannelARI becomes
      // nKVOVX100::nOVP4420CJTempSensor::tSensorChannelARI, so a class in a nested namespace can
      // share a group with others.
      name.insert(0, group.scope);
      // For a set, erase() returns 0 or 1, so this both looks the name up and ticks it off.
      if (unlisted.erase(name) == 0) {
        missing += name + " ";
        continue;
      }
      // Starting from a warning instead of 0 makes the check stricter. For a concrete class the
      // warning has to survive both calls, and for an abstract one the error has to replace it,
      // which takes calls that go ahead in spite of the warning.
      i32 status = 50002;  // a warning is no obstacle
      // Both calls share one status, so an error from the lookup reaches the check below as well
      // as one from the creation.
      nKVVUX100::tObject* object = nKVVUX100::tClass::forName(name.c_str(), status).newInstance(status);
      EXPECT_EQ(status, group.kind == kAbstract ? i32{kStatusAbstractClass} : 50002) << name;
      // Deleting comes after the comparison, so the status judged above is that of lookup and
      // creation alone.
      nKVVUX100::deleteObject(object, status);
    }
    EXPECT_EQ(missing, "");
  }
  // The matcher prints the names left over, which a comparison of the size with 0 would not.
  EXPECT_THAT(unlisted, testing::IsEmpty());
}
