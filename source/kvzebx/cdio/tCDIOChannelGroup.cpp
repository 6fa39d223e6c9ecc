/*
 * Brings the channels of one direction to a common transfer. Each compile starts from the table's
 * values, compares the wishes of the channels one by one, and stores the result in the device
 * node, from where the channels later take it as their coerced values.
 */
#include "tCDIOChannelGroup.h"

#include "digitalErrors.h"

namespace nKVOVX100 {
void tCDIOChannelGroup::initialize(nKVJWX100::tDigDeviceCapabilities* newCapabilities, tVector<nKVJWX100::tDigChannelExpert*>* newChannels,
                                   nKVJWX100::tLineTree* newLineTree, tStatus2& status) {
  tChannelGroup::initialize(newCapabilities, newChannels, newLineTree, status);
  const auto* device = objectCast<tZEBDigDeviceCapabilities>(newCapabilities, status);
  const tProductDescriptor* product = device ? device->getProductDescriptor(status) : nullptr;
  // Off the bus, or without a transfer record, the count stays 0.
  if (product && product->transfer && product->transfer->connection == tConnection::kBus) defaultTransferCount = product->transfer->bulkTransferCount;
}

void tCDIOChannelGroup::compile(tStatus2& status) {
  tChannelGroup::compile(status);
  // With no channels in the group, these values reach the node unchanged.
  tAgreedTransfer transfer = getTransferWithoutChannels();
  for (nKVJWX100::tDigChannelExpert* channel : *channels)
    if (auto* own = objectCast<tCDIOChannelExpert>(channel, status)) join(*own, channel == channels->front(), transfer, status);
  if (tCDIODeviceNode* node = getCDIODeviceNode(*lineTree, status)) node->transfers[direction] = transfer;
}

tAgreedTransfer tCDIOChannelGroup::getTransferWithoutChannels() const {
  tAgreedTransfer transfer;
  for (const tTransferAttributeRow& row : kTransferAttributes)
    if (row.direction == direction) (transfer.*row.agreed).value = row.withoutChannel;
  transfer.bulkCount.value = defaultTransferCount;
  return transfer;
}

void tCDIOChannelGroup::join(tCDIOChannelExpert& channel, bool isFirst, tAgreedTransfer& transfer, tStatus2& status) const {
  std::optional<tError> mismatch;  // names every attribute that differs
  for (tTransferAttribute& attribute : channel.transferAttributes) {
    const tTransferAttributeRow& row = attribute.getRow();
    if (row.direction != direction) continue;
    const tAgreedValue wish = attribute.getWish();
    tAgreedValue& agreed = transfer.*row.agreed;
    // The first channel's wish replaces the table's value, so only later channels can differ. With
    // wishes of 4, 4 and 8 the third channel is the one reported.
    if (isFirst) agreed.value = wish.value;
    // One channel is enough to mark the value as the user's, even if it equals the default;
    // setUnlessChosen then leaves it alone.
    agreed.isSetByUser |= wish.isSetByUser;
    if (agreed.value == wish.value) continue;
    if (!mismatch) mismatch = tError(kErrorValuesDiffer);
    mismatch->property(row.id);
  }
  if (mismatch) mismatch->value(capabilities->getDeviceGUID(), kUsageDevice).value(channel.getChannelName(), kUsageChannelName).raise(status);
}
}
