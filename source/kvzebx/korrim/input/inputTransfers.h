#pragma once
#include "controlOperations.h"
#include "dataTransfers.h"
#include "expertInterfaces.h"
#include "f64k.h"
#include "inputTimingSettings.h"
#include "owned.h"
#include "tZEBAttributeMap.h"

// The two ways in which the samples of a chassis's analog or counter inputs reach the host.
namespace nKVOVX100 {
inline constexpr i32 kErrorModuleMemoryOverflow = -209829;  // a stream's error in kPerChannelMode, in place of kErrorSamplesLost
constexpr u32 padToWord(u32 bytes) { return (bytes + 3) & ~3u; }

struct tInputSubsystemFields {  // what the settings of a chassis's analog and counter input have in common
  i32& transferKind;
  u32& segment;
  nKVOVR100::tSubsystemControlRecord& control;
  nKVOVR100::tTimingControllerRecord& timing;
  u32& transferSize;
  nKVOVR100::tDMAAdaptorRecord &taskSegmentAdaptor, &otherSegmentAdaptor;
  u32 &hasEndpointBuffer, &endpointBufferSize;
  nKVOVR100::tKorrimSubsystemResourceRecord& bank;

  // `header` is the record that has the transfer kind and the segment.
  template <class S, class H>
  static tInputSubsystemFields of(S& settings, H& header) {
    auto& own = settings.subsystem;
    return {
        header.transferKind,   header.segment,         own.control,  own.timing, own.transferSize, own.taskSegmentAdaptor, own.otherSegmentAdaptor,
        own.hasEndpointBuffer, own.endpointBufferSize, settings.bank};
  }
};

struct tInputStream {                     // the samples of a task, as a transfer must know them
  u32 bytesPerScan = 0, sampleWidth = 0;  // the width: bytes of the widest sample
  u32 slotMask = 0, segment = 0;          // of the channels' modules, bit 0 for slot 1; of the task
  f64k rate = {};                         // Hz
  u64 samplesPerChannel = 0, pretriggerSamples = 0;
  u64 blockSize = 0;  // samples; 0: any
  bool isContinuous = false, isPerChannelMode = false;
  i32 referenceMode = kReferenceTriggerUnknown;
  std::optional<tControlOperation> timestampRead = {};  // gives the time of the first sample
  u32 bulkSize = 0, bulkCount = 0, transfer8972 = 0;    // of the channels; DMA may change the last two
};

// What both transfers do. The device expert fills `stream` before each compile, and owns all that it hands in.
class tChassisInputTransfer : public virtual iDataTransferSubExpert {
 public:
  tChassisInputTransfer(const tDeviceIdentity& chassis, const tInputSubsystemFields& fields, tInputStream& stream)
      : chassis(chassis), fields(fields), stream(stream) {}
  virtual u32 getStreamID(tStatus2& status) = 0;  // the primitive that the channels' samples come from

 protected:
  void fillAdaptors(nKVOVR100::tAdaptorTransfer code, tStatus2& status);  // one for each segment with channels

  const tDeviceIdentity& chassis;
  const tInputSubsystemFields fields;
  tInputStream& stream;
};

// Sets up a stream of the host's DMA library, which then has the terminal and the control operations.
class tBRXChassisInputDMADataTransferSubExpert : public tChassisInputTransfer {
 public:
  using tChassisInputTransfer::tChassisInputTransfer;
  void initialize(iTaskFacade* newTask, iAttributeProvider& deviceAttributes, tStatus2& status);  // buffer size, overwrite and wait mode
  void compile(tStatus2& status) override;
  void release(tStatus2& status) override;
  u32 getStreamID(tStatus2& status) override { return dma->getStreamID(status); }
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override { tControlList(adder, status).add(dma, code); }

 private:
  void describeAcquisition(tStatus2& status);
  void describeBuffer(tStatus2& status);
  void describeConnection(tStatus2& status);
  void fillSettings(tStatus2& status);

  iTaskFacade* task = nullptr;
  iAttributeProvider* attributes = nullptr;
  tHandle<&nKVPUQDX100::tDMAExpertFactory::destroyInputExpert> dma;
};

// Base of transfers without DMA: it has the terminal through which the host polls samples, and nothing to commit or start.
class tAINonDMADataTransferSubExpert : public virtual iDataTransferSubExpert {
 public:
  void release(tStatus2&) override {}
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;
  void addControlOperations(u32, tControlOperationAdder&, tStatus2&) override {}

 protected:
  // Makes the stream's flavors on the first call, where their failure can be told.
  void configureTerminal(const nKVWAJ100::tEnvironmentID& environment, u32 rawDataWidth, u32 primitiveID, tStatus2& status);

 private:
  void createFlavors(tStatus2& status);

  using tFlavor = tHandle<&nKVQYEL200::tStreamFlavorFactory::destroyStreamFlavor>;
  tFlavor inputFlavor, bufferFlavor;
  nKVQYEL200::tTerminal terminal;
};

// Lets the host read one scan at a time from the chassis's subsystem.
class tBRXChassisInputPolledDataTransferSubExpert : public tChassisInputTransfer, public tAINonDMADataTransferSubExpert {
 public:
  using tChassisInputTransfer::tChassisInputTransfer;
  void initialize(u32 newSubsystemID) { subsystemID = newSubsystemID; }
  void compile(tStatus2& status) override;
  u32 getStreamID(tStatus2&) override { return subsystemID; }

 private:
  u32 subsystemID = kAllOnes;
};
}
