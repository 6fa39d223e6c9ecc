/*
 * Works out how many bytes a stream may have under way and manages the adaptors between a DMA
 * transfer and its modules. build() makes the adaptors and fills in their settings, commit() hands
 * these over, and withdraw() takes them back, so commit() has to follow each build().
 */
#include "dmaAdaptors.h"

#include "kvyudk/dmaEndpointBufferSizes.h"
#include "runtimeNames.h"

namespace nKVHARLEK_1_0 {
u32 getEndpointBufferSize(iSettingsHost& task, const tGUID& chassis, u32 deviceBytes, tStatus2& status) {
  tWString hostName;
  if (task.isRemote(status)) task.getHostName(hostName);
  const tNString narrowName = toNarrow(hostName);
  narrowName.checkAllocation(status);
  tVector<u32> sizes;
  nKVYUDK100::tDMAEndpointBufferSizeAccessor::getDMAEndpointBufferSizes(chassis, narrowName, sizes, status);
  if (status.isFatal()) return 0;

  // The sum is formed in 64 bits so that an overflow shows. Endpoints of 4096 and 8192 bytes with
  // 1024 on the device give 5120. If no endpoint reports a size, kAllOnes takes its place, and any
  // device bytes then cause the overflow error.
  const u64 total = u64{sizes.empty() ? kAllOnes : std::ranges::min(sizes)} + deviceBytes;
  if (total > kAllOnes) status.setCode(kStatusOverflow, "kvovru");
  return status.isFatal() ? 0 : static_cast<u32>(total);
}

void tDMAAdaptorList::build(iSettingsHost* task, const tDeviceIdentity& chassis, u32 slotMask, u32 transferID, tDirection direction,
                            tStatus2& status) {
  // The old settings are taken back while their adaptors still exist; the next line destroys them.
  withdraw(status);
  adaptors = tVector<std::unique_ptr<tAdaptor>>();
  const tChassisRecord& record = *chassis.product->chassis;
  for (u32 segment = 0; segment < record.segmentCount; ++segment) {
    const u32 slots = getSlotsInSegment(record, slotMask, segment);
    // Segments without modules get no adaptor, so a place in the list is not a segment number.
    if (slots == 0) continue;
    std::unique_ptr<tAdaptor> adaptor(newObject<tAdaptor>(status));
    if (!adaptor) return;
    adaptor->initialize(task, chassis.device, {record.adaptorSupervisor, kDMAAdaptorKind, static_cast<i32>(segment)}, status);
    adaptor->getSettings().adaptor = {.slotMask = slots, .reserved = 0, .transferCode = nKVOVR100::kDMAAdaptor, .isInput = direction};
    adaptor->getSettings().transferID = transferID;
    // An adaptor whose setup failed is not kept and ends with this pass.
    if (!status.isFatal()) adaptors.push_back(std::move(adaptor));
    adaptors.checkAllocation(status);
  }
}

void tDMAAdaptorList::commit(tStatus2& status) {
  for (const auto& adaptor : adaptors) adaptor->commit(status, kUpdateFlagSet);
}

void tDMAAdaptorList::withdraw(tStatus2& status) {
  for (const auto& adaptor : adaptors) {
    // Each adaptor gets a status of its own, so that an earlier error doesn't keep the others from
    // being withdrawn.
    tLocalStatus own(status);
    adaptor->uncommit(own);
  }
}

void tDMAAdaptorList::addOwnOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  using namespace nKVWAJ100;
  // Start and stop are replaced by the steps just outside them, pre-start and post-stop; other
  // codes pass unchanged.
  const u32 ownCode = code == kControlStart ? kControlPreStart : code == kControlStop ? kControlPostStop : code;
  for (const auto& adaptor : adaptors) tControlList(adder, status).add(adaptor, ownCode);
}
}
