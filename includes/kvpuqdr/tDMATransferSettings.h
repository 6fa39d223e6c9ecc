#pragma once
#include <map>
#include "kvjoxt/tStatus2.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVPUQDR100 {
using tDMAU32Attr = u32;
class tDMAConfigParamBlock {  // u32 attributes: 0 bytes of a sample, 2 width of a value, 3 always 4, 0x10004 always 0x1000F
 public:
  void set(tDMAU32Attr attribute, u32 value, nKVJOXT100::tStatus2& status) {
    tryAllocating(status, [&] { values[attribute] = value; });
  }
  const std::map<tDMAU32Attr, u32>& getValues() const { return values; }

 private:
  std::map<tDMAU32Attr, u32> values;
};

// The numbers are those of the DMA expert's operations; options mean something only to that library, and always get the values noted here.
// A sample is one value of every channel, as it comes in the stream.
enum tDMAParameter : u32 {
  kDMASampleSize = 10,  // bytes
  kDMAContinuous = 12,  // 1: until stopped
  kDMASamplesPerChannel = 14,
  kDMABufferSize = 17,        // samples per channel
  kDMATransferMultiple = 22,  // samples; the buffer size is a multiple of it
  kDMATransferMultipleEnabled = 28,
  kDMAOption38 = 38,   // input 1
  kDMAOverwrite = 48,  // 1: unread samples may be overwritten
  kDMAPretriggerSamples = 50,
  kDMAReferenceMode = 52,     // kNoReferenceTrigger, kReferenceTrigger, kReferenceTriggerUnknown
  kDMAOption53 = 53,          // input 3
  kDMAWaitMode = 54,          // 2, 3 with a time, 4
  kDMAWaitTime = 55,          // ms
  kDMARequestCondition = 57,  // of inputs kScanByScan
  kDMATransferOption1 = 58,   // 255
  kDMATransferOption2 = 59,   // 2
  kDMARequestSize = 60,
  kDMATransferCount = 61,
  kDMAEndpointWidth = 62,  // bytes of a value
  kDMALocalSubKind = 63,   // 0, 1, 2
  kDMATransferType = 64,   // 7 local input, 8 local output, 11 network input, 12 network output
  kDMAPretriggerEnabled = 65,
  kDMANetworkAddress = 66,  // 10.1.2.3: 0x0302010A
  kDMANetworkPort = 67,
  kDMANetworkOption1 = 68,        // 2
  kDMANetworkOption2 = 70,        // 1
  kDMAOverflowStatus = 73,        // the error that the stream gives when samples were lost
  kDMATimestampPrimitiveID = 74,  // all ones: none
  kDMATimestampControlCode = 76,  // 1002
  // of outputs only
  kDMARegeneration = 101,          // 1: the buffer may be sent again
  kDMAOnboardRegeneration = 102,   // not 0: the device repeats it by itself
  kDMATimingControllerID = 103,    // runtime primitive
  kDMATimingControllerCode = 104,  // 258
  kDMAEndpointBufferSize = 105,    // bytes
  kDMAEndpointBlockSize = 106,     // bytes
  kDMAOutputOption1 = 107,         // 0
  kDMAOutputOption2 = 108,         // 0
  kDMAOutputOption3 = 109          // 1
};

// All that a DMA expert was told, as it goes to the supervisor of the stream on the kernel side.
class tDMATransferSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  i64 get(tDMAParameter parameter) const {  // 0 when it was not told
    const auto found = values.find(parameter);
    return found == values.end() ? 0 : found->second;
  }
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  nKVVUX100::tGUID device;
  f64 sampleRate = 0.0;  // Hz; 0: unknown
  std::map<u32, i64> values;
  tDMAConfigParamBlock configuration;
};
}
