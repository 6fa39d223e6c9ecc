/*
 * Sets up DMA streams and splits output samples into blocks for the timing engine. The functions
 * hold no state: they write to the stream or settings they are given and report through `status`,
 * so a transfer can call those it needs while it compiles. addDMAOperations() alone belongs to the
 * running task, where it orders the requests of stream and device.
 */
#include "dataTransfers.h"
#include "kvyif/networkChassis.h"
#include "numbers.h"

namespace nKVHARLEK_1_0 {
using namespace nKVPUQDR100;

void setWaitMode(nKVPUQDX100::iDMADataTransferExpert& dma, i32 waitMode, f64 seconds, tStatus2& status) {
  enum tDMAWaitMode : u32 { kYield = 2, kSleep = 3, kPoll = 4 };
  if (waitMode == kWaitByPolling) dma.set(kDMAWaitMode, kPoll, status);
  if (waitMode == kWaitByYielding) dma.set(kDMAWaitMode, kYield, status);
  if (waitMode != kWaitWithTime) return;
  dma.set(kDMAWaitMode, kSleep, status);
  // Fractions of a millisecond are cut off: 0.0125 s becomes 12, and less than 1 ms becomes 0.
  dma.set(kDMAWaitTime, truncateTo<u32>(seconds * kMillisecondsPerSecond), status);
}

void setNetworkEndpoint(nKVPUQDX100::iDMADataTransferExpert& dma, const tDeviceIdentity& chassis, const tWString& hostName, tNetworkTransfer kind,
                        tStatus2& status) {
  using nKVYIF100::tChassisIPAddressRetriever;
  hostName.checkAllocation(status);
  // A host name that couldn't be copied for lack of memory must not be used to look up the
  // address.
  if (status.isFatal()) return;
  dma.set(kDMANetworkAddress, tChassisIPAddressRetriever::getChassisIPAddress(hostName, chassis.device, status, 1), status);
  dma.set(kDMANetworkPort, tChassisIPAddressRetriever::getChassisTCPPort(status), status);
  dma.set(kDMATransferType, kind, status);
  dma.set(kDMANetworkOption1, 2, status);
  dma.set(kDMANetworkOption2, 1, status);
}

void addDMAOperations(u32 code, const tPrimitiveRegistration& transfer, nKVPUQDX100::iDMADataTransferExpert& dma, tControlOperationAdder& adder,
                      tStatus2& status) {
  using namespace nKVWAJ100;
  tControlList list(adder, status);
  if (code == kControlStart)
    list.add(transfer, kControlPreStart).add(dma, code).add(transfer, code);
  else if (code == kControlStop)
    list.add(transfer, code).add(dma, code).add(transfer, kControlPostStop);
  else
    list.addNested(code, transfer, dma);
}

void setTransferBlock(nKVPUQDX100::iDMADataTransferExpert& dma, u32 attributeID, u64 blockSize, u64 bufferSize, tError&& refusal, tStatus2& status) {
  // The test for 0 comes first and prevents a division by zero. A buffer of 1000 samples with
  // blocks of 256 leaves 232 over and is refused; 1024 passes.
  if (blockSize != 0 && bufferSize % blockSize != 0)
    refusal.property(attributeID, kUsageListedProperty).value(blockSize, kUsageRequestedValue).value(bufferSize, kUsageSecondValue).raise(status);
  if (blockSize > kAllOnes) status.setCode(kStatusOverflow, "kvovru");
  dma.set(kDMATransferMultiple, static_cast<i64>(blockSize), status);
  dma.set(kDMATransferMultipleEnabled, blockSize != 0, status);
}

void tOutputBlocks::count(u64 samples, nKVOVR100::tOutputTimingControllerSettings& settings) const {
  // Subtracting 1 keeps the first block from being empty when the samples fill whole blocks. With
  // a size of 100, 250 samples give a first block of 50 and two full ones, so 3 iterations; 200
  // give a first block of 100 and one more. Up to 100 samples fit into the first block alone, and
  // `reloadCount` is 0.
  const u64 fullBlocks = samples > size ? (samples - 1) / size : 0;
  settings.firstCount = static_cast<u32>(samples - fullBlocks * size);
  settings.reloadCount = fullBlocks > 0 ? size : 0;
  settings.iterations = static_cast<u32>(fullBlocks + 1);
}

void tOutputBlocks::countEndless(nKVOVR100::tOutputTimingControllerSettings& settings) const {
  settings.firstCount = settings.reloadCount = size - 1;
  settings.iterations = maximumCount - 1;
}
}
