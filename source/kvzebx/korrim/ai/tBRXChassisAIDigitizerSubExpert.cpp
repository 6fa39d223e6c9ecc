/*
 * Makes the channels of a chassis scan, orders them and lays out their samples. The list belongs
 * to the device expert, and its order decides both the sequence of the front end's records and the
 * offsets in the frame. Layout and placing share one walk over that list, so they agree as long as
 * neither order nor width changes between them.
 */
#include "tBRXChassisAIDigitizerSubExpert.h"
#include "inputTransfers.h"

namespace nKVOVX100 {
iChannelExpert* tBRXChassisAIDigitizerSubExpert::createChannel(iTaskFacade* task, const tCIWString& name,
                                                               const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                                                               tStatus2& status) {
  std::unique_ptr<tBRXChassisAIChannelExpert> channel(newObject<tBRXChassisAIChannelExpert>(status));
  if (!channel) return nullptr;
  tChassisInputChannelExpert* first = channels.getAll().empty() ? nullptr : channels.getAll().front().get();
  channel->open(task, parentChannel, first, name, place, *chassis.product, status);
  // Later channels start with the coerced condition value of the first, which must be open before
  // it can be copied.
  if (first) channel->inheritConditionValue(asAnalog(*first), status);
  return channels.add(std::move(channel), name, status);
}

void tBRXChassisAIDigitizerSubExpert::analyzeChannels(tStatus2& status) {
  bool hasGround = false;
  for (const auto& channel : channels.getAll()) hasGround |= asAnalog(*channel).isHiddenGroundReference(status);
  // The key is false for a hidden ground reference, and false sorts before true.
  if (hasGround) channels.sort([&](tChassisInputChannelExpert& channel) { return !asAnalog(channel).isHiddenGroundReference(status); });
}

tScanTransfer tBRXChassisAIDigitizerSubExpert::computeScanState(tVector<nKVOVR100::tAIFrontEndChannelRecord>& records, tStatus2& status) {
  tScanTransfer scan;
  if (status.isFatal()) return scan;
  records.clear();
  // A failure noted in an earlier compile would otherwise make checkAllocation fail this one.
  records.clearAllocationFailed();
  for (const auto& channel : channels.getAll()) {
    channel->joinScan(scan, status);
    records.push_back(asAnalog(*channel).buildRecord(status));
  }
  records.checkAllocation(status);
  if (!records.empty()) records.back().isLast = 1;
  return scan;
}

// Each segment has a DMA adaptor of its own, which moves whole words.
template <class tVisit>
u32 tBRXChassisAIDigitizerSubExpert::walkFrame(u32 sampleWidth, const tVisit& visit, tStatus2& status) {
  const tChassisRecord& layout = *chassis.product->chassis;
  u32 offset = 0, previousSegment = 0;
  for (const auto& channel : channels.getAll()) {
    const u32 segment = layout.segmentCount > 1 ? (channel->slotNumber.getValue(status) - 1) / layout.slotsPerSegment : 0;
    // With 4 slots per segment, samples of 2 bytes and channels in slots 1, 1, 1 and 5, the
    // offsets are 0, 2 and 4, then 6 padded to a whole word. Channels of a segment must stand
    // together, or each change pads again.
    if (std::exchange(previousSegment, segment) != segment) offset = padToWord(offset);
    visit(asAnalog(*channel), offset);
    offset += sampleWidth;
  }
  return offset;
}

tBRXChassisAIDigitizerSubExpert::tLayout tBRXChassisAIDigitizerSubExpert::computeSampleLayout(tStatus2& status) {
  u32 width = 0;
  for (const auto& channel : channels.getAll()) width = std::max(width, asAnalog(*channel).getRawWidth(status));
  const auto tellWidth = [&](tBRXChassisAIChannelExpert& channel, u32) { channel.sampleWidth.setCoercedValue(width * 8, status); };
  return {width, walkFrame(width, tellWidth, status)};
}

void tBRXChassisAIDigitizerSubExpert::placeChannels(u32 streamID, u32 sampleWidth, tStatus2& status) {
  walkFrame(
      sampleWidth, [&](tBRXChassisAIChannelExpert& channel, u32 offset) { channel.placeInStream(streamID, offset, status); }, status);
}
}
