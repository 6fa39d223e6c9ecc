#pragma once
#include "controlOperations.h"
#include "kvpuqdx/dmaExperts.h"
#include "outputSettings.h"
#include "tDeviceIdentity.h"
#include "tError.h"

// What all transfers of samples have in common, in either direction.
namespace nKVOVX100 {
// One way for a task's samples to travel: by DMA, polled, in bulk or at once. A chassis's device expert owns some, chooses one at each
// compile, and from then on passes the host's questions for terminals and control operations on to that one.
class iDataTransferSubExpert : public tControlProvider, public virtual nKVQYEL200::iTerminalProviderExpert {
 public:
  virtual void compile(tStatus2& status) = 0;  // configures it, then hands its settings to the task
  virtual void release(tStatus2& status) = 0;  // of those not chosen: takes the settings back
};
}

namespace nKVHARLEK_1_0 {
// How readers and writers wait for the stream; `seconds` counts with kWaitWithTime. A mode that DMA doesn't know changes nothing.
void setWaitMode(nKVPUQDX100::iDMADataTransferExpert& dma, i32 waitMode, f64 seconds, tStatus2& status);

// What every stream of this family is given as kDMATransferOption1 and kDMATransferOption2.
inline constexpr u32 kFamilyTransferOption1 = 255, kFamilyTransferOption2 = 2;
inline constexpr u32 kLastDataPath = 2;  // a stream is not told of a product's `dataPath` beyond it

enum tNetworkTransfer : u32 { kNetworkInput = 11, kNetworkOutput = 12 };
// Tells the stream where on the network its chassis is. `hostName`: the task's, "" for this host.
void setNetworkEndpoint(nKVPUQDX100::iDMADataTransferExpert& dma, const tDeviceIdentity& chassis, const tWString& hostName, tNetworkTransfer kind,
                        tStatus2& status);

// Of a stream and the primitive that is its end on the device. That one is ready before the stream starts, and stays so until it has stopped.
void addDMAOperations(u32 code, const tPrimitiveRegistration& transfer, nKVPUQDX100::iDMADataTransferExpert& dma, tControlOperationAdder& adder,
                      tStatus2& status);

// Tells the stream in blocks of how many samples it must move; 0: any. A buffer that holds no whole number of them is refused by `refusal`,
// the caller's kErrorBufferNotMultipleOfBlock.
void setTransferBlock(nKVPUQDX100::iDMADataTransferExpert& dma, u32 attributeID, u64 blockSize, u64 bufferSize, tError&& refusal, tStatus2& status);

// The timing engine counts the samples of an output in blocks: one of `firstCount`, and full ones for the rest.
struct tOutputBlocks {
  u32 size, maximumCount;

  u64 getMostSamples() const { return u64{size} * maximumCount - 1; }
  void count(u64 samples, nKVOVR100::tOutputTimingControllerSettings& settings) const;
  void countEndless(nKVOVR100::tOutputTimingControllerSettings& settings) const;  // as many as it can
};
}
