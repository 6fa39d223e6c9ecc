#pragma once
#include "kvjwx/tDigChannelExpert.h"
#include "settingsRecords.h"
#include "tZEBDigDeviceCapabilities.h"

// The digital framework's model of a task's lines, with what lines on a timing engine need beyond it. The device expert makes all of it,
// writes the device node together with its timing expert, and the settings builders read it.
namespace nKVOVX100 {
using nKVJWX100::tDirection, nKVJWX100::kInput, nKVJWX100::kOutput, nKVJWX100::tSubdeviceNode;

// What the lines of a device can do, from its product record. Channel experts and settings builders ask it.
class tCDIODeviceCapabilities : public tZEBDigDeviceCapabilities {
 public:
  void initialize(IkojObjectEZPtr device, tStatus2& status) override;
  std::optional<tConnection> getConnection() const;  // none: the product doesn't tell
  bool isOnBus() const { return getConnection() == tConnection::kBus; }

  const tDigitalRecord* digitalExtension = nullptr;  // null: the product has no lines
  u32 moduleSlotMask = 0;                            // of a chassis: the slots with channels of the task; bit 0 is slot 1
};

struct tLineAttributes {  // a channel has these for each of its lines
  auto all() { return std::tie(filterEnable, filterInterval, line11990, line11988, line11989, line12030); }

  tAttribute<u32> filterEnable{kLineFilterEnable};
  tAttribute<f64> filterInterval{kLineFilterInterval};
  tAttribute<u32> line11990{kLine11990};
  tAttribute<tCIWString> line11988{kLine11988};
  tAttribute<f64> line11989{kLine11989};
  tAttribute<u32> line12030{kLine12030};
};

// One line of the task, with what change detection and its channel have chosen for it.
class tCDIOLineNode : public nKVJWX100::tLineNode {
 public:
  using tLineNode::tLineNode;

  bool firstSetSelected = false, secondSetSelected = false;  // by the two lists of change detection
  tLineAttributes* lineAttributes = nullptr;                 // of the channel that was compiled last
};
inline tCDIOLineNode* castToCDIOLineNode(nKVJWX100::tLineNode* line, tStatus2& status) { return objectCast<tCDIOLineNode>(line, status); }

enum class tAccessMode : u32 {  // how the task's samples travel
  kOnDemand,
  kBuffered,         // by a sample clock, through DMA
  kBufferedChanges,  // change detection through DMA
  kPolledChanges     // change detection without a buffer
};

constexpr i32 getAcquisitionCode(i32 sampleMode) { return sampleMode == kFinite ? nKVOVR100::kCountedAcquisition : nKVOVR100::kEndlessAcquisition; }

struct tAgreedValue {  // of an attribute that is the same on all channels
  i64 value = 0;
  bool isSetByUser = false;  // on at least one of them

  void setUnlessChosen(i64 preferred) { value = isSetByUser ? value : preferred; }
};
struct tAgreedTransfer {
  bool isBuffered() const { return mechanism.value == kDMA || mechanism.value == kNetworkDMA; }

  tAgreedValue mechanism{kDMA}, condition, bulkCount = {}, bulkSize = {};
  tAgreedValue usesOnboardMemory = {};  // of outputs, kDigitalRegenerateOnboard: the device repeats the samples by itself
};

struct tStreamTimestamp {  // where a reader of the stream finds the time of its first sample
  bool isEnabled = false;
  u32 primitiveID = kAllOnes, controlCode = 0;
};

// What holds for all lines of the task on one device: access mode, transfer, buffer and timing.
class tCDIODeviceNode : public nKVJWX100::tDeviceNode {
 public:
  explicit tCDIODeviceNode(tStatus2& status);
  bool isSerialThroughAdaptors() const { return hasSerialLines && transfers[kOutput].usesOnboardMemory.value == 0; }  // of an output

  bool isSimulated = false;
  tAccessMode accessMode = tAccessMode::kOnDemand;
  tAgreedTransfer transfers[2] = {{.condition = {kScanByScan}}, {.condition = {kOutputWithAnyRoom}}};  // by direction

  // Buffer and timing; counts are samples per channel.
  u64 bufferSize = 0, transferBlockSize = 0;
  i32 sampleMode = kFinite;
  u64 samplesPerChannel = 0;
  f64 sampleRate = 0;
  i32 waitMode;
  u32 waitTime = 0;  // ms
  u32 isRetriggered = 0;

  // Inputs.
  u32 pretriggerSamples = 0;
  i32 referenceMode = kNoReferenceTrigger;
  bool overwrites = false;
  tStreamTimestamp timestamp;

  // Outputs.
  bool regenerates = false, isOutputFinite = false;
  u64 outputSamplesPerChannel = 0;

  // Change detection.
  tVector<u32> firstSetMasks, secondSetMasks;  // by port: lines that are watched and belong to no channel
  bool readsBack = true;                       // such lines are reserved as inputs
  u32 signalID = kAllOnes;
  u32 multiChangeDetectionID = kAllOnes;
  bool isMultiChangeDetectionCommitted = false;

  // Of a chassis with modules.
  bool hasSerialLines = false;
  u32 largestLineCount = 0;  // of the task's ports
};

// The framework's tree of ports and lines, made to grow `tCDIOLineNode`s.
class tCDIOLineTree : public nKVJWX100::tLineTree {
 protected:
  nKVJWX100::tDeviceNode* _createDeviceNode(tStatus2& status) override { return newObject<tCDIODeviceNode>(status, status); }
  nKVJWX100::tLineNode* _createLineNode(u32 lineNumber, tSubdeviceNode* subdevice, tStatus2& status) override {
    return newObject<tCDIOLineNode>(status, lineNumber, subdevice, status);
  }
};
inline tCDIODeviceNode* getCDIODeviceNode(nKVJWX100::tLineTree& lineTree, tStatus2& status) {  // of another tree: -89000
  return objectCast<tCDIODeviceNode>(lineTree.getDeviceNodeRef(status), status);
}
}
