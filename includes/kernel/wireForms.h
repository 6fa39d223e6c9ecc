#pragma once
#include <map>
#include "kvvux/typedStreams.h"
#include "kvwaj/identifiers.h"

namespace nHostTest {
// A form lists the typed values that `writeExternal` writes: u8 to f64, text, wide; a number in front repeats, [...] is a list (its u32
// count, then its elements), (...) a group, a word in capitals another form, `name:` marks values for the kernel side, of a list its count.
struct tWireForm {
  const char* name;
  const char* form;
};
inline constexpr tWireForm kWireRecords[] = {
    {"GUID", "4u32"},
    {"ID", "GUID text i32"},
    {"BASE", "u32"},  // runtime primitive ID
    {"RANGE", "mantissa:i32 exponent:i16 i16"},
    {"AICHANNEL", "3u32 2RANGE negative:i32 positive:i32 i32 3u32 slot:u32 i32 3u32 i32 RANGE 3i32 2u32 i32 u32 wordCount:[word:u32]"},
    {"AILIST", "[AICHANNEL] i32 4u32"},
    {"TIMING", "u64 [3u32 2i32] 2u32 2i32 10u32 2(i32 4u32) u32 u16 u8 2u32 2i64 u32 i64 u32 24i32"},
    {"DMA", "adaptorSlots:u32 5u8"},
    {"CONTROL", "sampleWidth:u32 4u32 segment:u8 u32 i32"},
    {"COUNTER", "4u32 2i32 3(4i32 u32 i32) i32 2u32 4i32 u32 i32 4u32 2i32 3u32"},
    {"CILIST", "[COUNTER] 3u32 i32 u32"},
    {"BANK", "2ID u32 3ID stream:2u32 2u32 [u32] [frontEnd:u32] [u32] 3u32"},
};
inline constexpr tWireForm kWireForms[] = {
    // settings classes of nKVOVR100
    {"tAI_ADCSettings", "ID u32 BASE"},
    {"tAIScanningFrontEndSettings", "AILIST ID 3u32 misc:u32 3u32 BASE"},
    {"tAIPoweredSensorSettings", "ID i32 u32 BASE"},
    {"tAISubsystemSettings", "i32 2u32 2ID u32 BASE"},
    {"tInputTimingControllerSettings", "TIMING ID 5u32 BASE"},
    {"tKorrimAISubsystemSettings", "i32 2u32 CONTROL AILIST TIMING u32 2DMA 3u32 BANK BASE"},
    {"tAORefactorDACSettings", "[u32 5i32 ID] 3u32 BASE"},
    {"tMultiAO_DACSettings", "2[u32] BASE"},
    {"tBRXCartridgeAOScanlistSettings", "[u32] ID u32 BASE"},
    {"tBRXCartridgeDSA_AOTimingControllerSettings", "2u32 [i32] 2[u32] 2u32 ID u32 BASE"},
    {"tAOImmedTransferSettings", "5u32 text u32 BASE"},
    {"tBRXCartridgeCICounterSettings", "CILIST ID 5u32 BASE"},
    {"tCISubsystemSettings", "i32 u32 2ID u32 BASE"},
    {"tKorrimCISubsystemSettings", "i32 u32 CONTROL CILIST TIMING u32 DMA u32 u64 4u32 i32 3u32 DMA 2u32 BANK BASE"},
    {"tAnalogTriggerSettings", "2i32 2u32 i32 4u32 ID BASE"},
    {"tPYLoKSettings", "ID 2u32 BASE"},
    {"tOutputTimingControllerSettings", "4u32 6i32 u32 3i32 u32 i32 u32 [u32] u32 i32 4u32 ID 5u32 BASE"},
    {"tOutputDMATransferSettings", "i32 u32 i32 5u32 ID 2u32 BASE"},
    {"tBRX_DMAAdaptorSettings", "DMA ID u32 BASE"},
    {"tBRXCartridgeProcessorSettings", "[u32] 4u32 ID 2u32 BASE"},
    {"tBRXCartridgeMiscSettings", "u32 3i32 resolution:u32 i32 ID u32 BASE"},
    {"tBRXCartridgeFIFOSettings", "2i32 u16 u8 u32 ID u32 BASE"},
    {"tBRXCartridgeHSISettings", "3u32 2i32 3u32 4i32 2u32 i32 6u32 ID i32 wide u32 BASE"},
    {"tBRXCartridgeSPISettings", "i32 u32 i32 u32 i32 3u32 ID u32 i32 wide 2u32 BASE"},
    {"tBRXCartridgeTimerSettings", "ID u32 BASE"},
    {"tBrindleBatchSettings", "u32 BASE"},
    {"tBRXCartridgeActionBitSettings", "ID 2u32 BASE"},
    {"tBRXCartridgeDataMemorySettings", "ID 2u32 BASE"},
    {"tEEPROMSettings", "ID u32 BASE"},
    {"tBRXCartridgeRemovalSettings", "ID BASE"},
    {"tBRXCartridgeDetectionSettings", "ID BASE"},
    {"tBufferCoordinatorSettings", "4u32 BASE"},
    {"tBRXCartridgeBaseEEPROMSettings", "4u32 BASE"},
    {"tBRXChassisWatchdogSettings", "timeout:u32 u32 [u8] ID BASE"},
    {"tBRXChassisWatchdogTaskCreationSettings", "2([wide] [f64]) 2[wide] [u32] u32 BASE"},
    {"tBRXCartridgeAO_DSAWatchdogSettings", "[i32] [u32] 2ID 4u32 BASE"},
    {"tBrindleMessagePersistenceSettings", "device:4u32 BASE"},
    {"tOrvelChannelLEDSettings", "ID u32 i32 BASE"},
    {"tTEDSSettings", "4u32 ID BASE"},
    {"tBRXChassisSyncMonitorSettings", "u32 wide u32 BASE"},
    {"tBRXChassisSyncPulseGeneratorSettings", "2u32 ID 2u32 BASE"},
    {"tBRXCartridgeSyncPulseSettings", "2u32 ID BASE"},
    {"tBrindleBRXCartridgeSyncPulseChangeDetectionSettings", "u32 ID u32 BASE"},
    {"tBRXSyncConnectionSettings", "[GUID] 2[u32] BASE"},
    {"tEmptySettings", "BASE"},
    {"tChassisCorratTimeTriggerSettings", "ticks:u64 ID GUID coordinator:u32 BASE"},
    {"tChassisCorratTimestampSettings", "u64 ID period:u32 BASE"},
    {"tTimestampCorrelationSettings", "u32 2wide 2u32 BASE"},
    {"tUserModeTimeTriggerCoordinatorSettings", "u32 wide u64 2u32 BASE"},
    {"tUserModeTimeSyncPulseCoordinatorSettings", "u32 wide u64 3u32 BASE"},
    {"tBRXDeferredFilterRouteSettings", "2u32 [wide] [u32] GUID BASE"},
    {"tSyncPulseAndTriggerRoutingSettings", "GUID 3u32 3wide u32 BASE"},
    {"tBRXCartridgeDIODirectionSettings", "3u32 ID 5u32 i32 wide u32 GUID u32 BASE"},
    {"tBRXCartridgeLineFilterSettings", "u32 ID BASE"},
    {"tBRXMultiCartridgeChangeDetectionSettings", "u32 width:u32 u32 u64 hasSegments:u32 u32 ID u32 [lanes:u32] reader:u32 u32 BASE"},
    {"tTessikChassisDOPrimingSettings", "6u32 [u32] ID BASE"},
    {"tBRXChassisImmedDigSettings", "ID 4u32 BASE [2u32] wide i32 2u32 [u32] u32 ID 5u32"},
    {"tQRT5ChangeDetectionSettings", "u32 i32 u32 rising:u32 falling:u32 2u16 2u32 u64 ID 3u32 BASE"},
    {"tQRT5InputDMATransferSettings", "i32 u32 stream:u32 u32 ID 2u32 BASE"},
    {"tQRT5InputTimingControllerSettings", "2i32 4u32 i32 u32 i32 5u32 i32 3u32 i32 6u32 u64 3u32 ID 8u32 BASE"},
};
struct tWireFields {
  tVector<nKVWAJ100::tGeneralIdentifier> identifiers;  // all of the form, in order
  std::map<std::string, tVector<u64>> marked;          // the values behind `name:`
  bool isIncomplete = false;                           // for lack of memory
};
bool matchWireForm(const char* form, const tVector<nKVVUX100::tTypedValue>& values, tWireFields* fields = nullptr);
}
