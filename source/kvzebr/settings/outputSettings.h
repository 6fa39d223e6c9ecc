#pragma once
#include "settingsRecords.h"

namespace nKVOVR100 {
// A channel in a scan list: the module's slot, from 0, above five bits for its channel.
constexpr u32 outputChannelAddress(u32 slotIndex, u32 channel) { return slotIndex << 5 | (channel & 31); }

struct tAODACChannelRecord {
  static auto fields(auto& r) { return tieFields(r.address, r.timingMode, r.isBipolar, r.isFlagged, r.referenceCode, r.offsetCode, r.identifier); }
  u32 address = 0;
  i32 timingMode = 0;  // kOutputTimingMode
  i32 isBipolar = 1, isFlagged = 0, referenceCode = 0, offsetCode = 7;
  tGeneralIdentifier identifier;
};

// Sets up the converters of an output module, a record for each channel. The module's device expert fills it.
struct tAORefactorDACSettings : tSettings<tAORefactorDACSettings> {
  static auto fields(auto& s) { return tieFields(s.channels, s.module); }
  tVector<tAODACChannelRecord> channels;
  tModulePrimitivesRecord module;
};

// The output channels of all modules, in the order of the task. The chassis's device expert fills it.
struct tMultiAO_DACSettings : tSettings<tMultiAO_DACSettings> {
  static auto fields(auto& s) { return tieFields(s.addresses, s.values); }
  tVector<u32> addresses, values;
};

// The order in which the channels of one output module get their samples. The module's device expert fills it.
struct tBRXCartridgeAOScanlistSettings : tSettings<tBRXCartridgeAOScanlistSettings> {
  static auto fields(auto& s) { return tieFields(s.addresses, s.identifier, s.busID); }
  tVector<u32> addresses;
  tGeneralIdentifier identifier;
  u32 busID = 0;
};

// Clock, calibration words and idle codes of a delta-sigma output module. `tBRXCartridgeAO_DSATimingExpert` fills it.
struct tBRXCartridgeDSA_AOTimingControllerSettings : tSettings<tBRXCartridgeDSA_AOTimingControllerSettings> {
  static auto fields(auto& s) {
    return tieFields(s.divisor, s.timebaseCode, s.calibrationWords, s.idleOutputCodes, s.channels, s.ticksPerTimebasePeriod, s.delayCount,
                     s.identifier, s.miscID);
  }
  u32 divisor = 0;
  u32 timebaseCode = 3;  // 1 the module's own, 0 from the chassis
  tVector<i32> calibrationWords;
  tVector<u32> idleOutputCodes, channels;
  u32 ticksPerTimebasePeriod = 0, delayCount = 0;
  tGeneralIdentifier identifier;
  u32 miscID = kAllOnes;
};

// For analog samples that go out one by one; the supervisor offers the stream that takes them. Filled in `outputTransfers.cpp`.
struct tAOImmedTransferSettings : tSettings<tAOImmedTransferSettings> {
  static auto fields(auto& s) {
    return tieFields(s.transferKind, s.isHardwareTimed, s.reserved, s.converterID, s.timingID, s.factoryName, s.isFactoryUsed);
  }
  u32 transferKind = 0, isHardwareTimed = 0, reserved = 0;
  u32 converterID = kAllOnes, timingID = kAllOnes;
  tNString factoryName;  // class that makes the primitive
  u32 isFactoryUsed = 0;
};

// Clock, counts and start trigger of an analog or digital output. Their timing experts fill it; the supervisor takes a new divisor while it runs.
struct tOutputTimingControllerSettings : tSettings<tOutputTimingControllerSettings> {
  static auto fields(auto& s) {
    return tieFields(s.divisor, s.firstCount, s.reloadCount, s.iterations, s.isContinuous, s.startTriggerCodes, s.isNotRetriggered,
                     s.startTriggerMode, s.startDelay, s.reserved0, s.isBuffered, s.hasDataPath, s.transferCondition, s.isRegenerated, s.channelKeys,
                     s.isDataPathBuffered, s.reserved1, s.isOnDemand, s.hasNoSerialLines, s.segment, s.spansSegments, s.identifier, s.reserved2,
                     s.busID, s.transferID, s.isSimulated, s.isUnbuffered);
  }
  u32 divisor = 0;      // of the sample timebase
  u32 firstCount = 0;   // size of the last block
  u32 reloadCount = 0;  // size of the others
  u32 iterations = 0;   // number of blocks
  i32 isContinuous = 0;
  std::array<i32, 3> startTriggerCodes{1, 1, 0};
  i32 isNotRetriggered = 1, startTriggerMode = 0;
  u32 startDelay = 2;  // ticks
  std::array<i32, 2> reserved0{};
  i32 isBuffered = 0;
  u32 hasDataPath = 1;
  i32 transferCondition = 0;
  u32 isRegenerated = 0;  // on board
  tVector<u32> channelKeys;
  u32 isDataPathBuffered = 1;
  i32 reserved1 = 0;
  u32 isOnDemand = 0;  // kHardwareTimedOnDemand, not the timing type
  u32 hasNoSerialLines = 0, segment = 0, spansSegments = 0;
  tGeneralIdentifier identifier;
  u32 reserved2 = kAllOnes;
  u32 busID = 0;  // only where outputs are set without a task
  u32 transferID = kAllOnes;
  u32 isSimulated = 0, isUnbuffered = 0;
};

// Ties the DMA stream of an output to its timing, and tells whether samples are regenerated. Filled by the transfers of analog outputs and the
// stream builder of digital ones.
struct tOutputDMATransferSettings : tSettings<tOutputDMATransferSettings> {
  static auto fields(auto& s) {
    return tieFields(s.isContinuous, s.isRegenerated, s.isNotRetriggered, s.allowsRegeneration, s.hasNoSerialLines, s.secondTransferID, s.transferID,
                     s.timingID, s.identifier, s.sampleWidth, s.hasWatchdog);
  }
  i32 isContinuous = 0;
  u32 isRegenerated = 0;  // on board
  i32 isNotRetriggered = 1;
  u32 allowsRegeneration = 0, hasNoSerialLines = 0;  // of digital output
  u32 secondTransferID = kAllOnes, transferID = kAllOnes, timingID = kAllOnes;
  tGeneralIdentifier identifier;
  u32 sampleWidth = kAllOnes;  // bytes
  u32 hasWatchdog = 0;
};

// Sets up the adaptor between a DMA stream and the modules of one segment. Filled by the helpers in `dmaAdaptors.h`.
struct tBRX_DMAAdaptorSettings : tSettings<tBRX_DMAAdaptorSettings> {
  static auto fields(auto& s) { return tieFields(s.adaptor, s.identifier, s.transferID); }
  tDMAAdaptorRecord adaptor;
  tGeneralIdentifier identifier;
  u32 transferID = kAllOnes;
};

// The words one after the other, most significant byte first. On an error the destination is empty.
void packWordsBigEndian(const tVector<u32>& words, tVector<u8>& bytes, i32& status);
}
