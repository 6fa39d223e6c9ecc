/*
 * Holds a chassis's share of an input channel and brings its transfer choices into line with the
 * other channels of the scan. After open has registered the attributes, each compile has joinScan
 * merge the channel's wishes into a shared tScanTransfer, takeScanValues write the settled values
 * back, and placeInStream record where the samples lie. getInputExpression then hands out that
 * place and tells once whether it has changed.
 */
#include "tChassisInputChannelExpert.h"

namespace nKVOVX100 {
tChassisInputChannelExpert::tChassisInputChannelExpert(const tInputTransferKeys& keys)
    : rawFormat(keys.rawFormat), transferCondition(keys.condition), mechanism(keys.mechanism), bulkSize(keys.bulkSize), bulkCount(keys.bulkCount) {}

void tChassisInputChannelExpert::open(iTaskFacade* newTask, iChannelExpert* newParent, const tChassisInputChannelExpert* sibling,
                                      const tCIWString& newName, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                      const tProductDescriptor& chassis, tStatus2& status) {
  if (status.isFatal()) return;
  initialize(newName, newTask, newParent, status);
  product = &chassis;
  physicalChannel = place.getPhysicalChannelNameVtrRef().front();
  physicalChannel.checkAllocation(status);

  const bool keepsTime = chassis.chassis->timeSync;
  attributes.initialize(task, getKeys(), status);
  attributes.add(
      std::tie(channel6438, channelType, rawFormat, mechanism, transferCondition, bulkSize, bulkCount, conversionOffset, slotNumber, countsInScan),
      status);
  if (keepsTime) attributes.addAttribute(syncUnlockBehavior, status);
  // setUp applies the defaults, so it has to come before the sibling's values, which it could
  // otherwise overwrite.
  if (!status.isFatal()) setUp(status);

  if (sibling) {
    mechanism.inherit(sibling->mechanism, status);
    transferCondition.setCoercedValue(sibling->transferCondition.getCoercedValue(), status);
    bulkSize.inherit(sibling->bulkSize, status);
    bulkCount.inherit(sibling->bulkCount, status);
  }
  if (keepsTime && task->isRemote(status)) syncUnlockBehavior.setCoercedValue(kIgnoreSync, status);  // only this host can watch the domain
}

bool tChassisInputChannelExpert::hides(u32 id) const {
  return (id == bulkSize.getID() || id == bulkCount.getID()) && product->transfer->connection != tConnection::kBus;
}

// A hidden attribute is looked up in the parent instead, and gives null if there is no parent or
// the status is fatal. Until open has set product, hides must not be called, since it dereferences
// it; the base class answers then.
iAttribute* tChassisInputChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  if (!product || !hides(id)) return tChannelExpert::queryChannelAttributePtr(id, status);
  return parent && !status.isFatal() ? parent->queryChannelAttributePtr(id, status) : nullptr;
}

tObject* tChassisInputChannelExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  return !status.isFatal() && wanted == nKVVUX100::classOf<iInputProviderExpert>() ? this : nullptr;
}

nKVQYEL200::iInputExpression* tChassisInputChannelExpert::getInputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  // The exchange clears the flag as it reads it. changed is raised but never lowered, so a change
  // reported earlier through the same variable is kept.
  if (std::exchange(hasInputDataChanged, false)) changed = 1;
  return &inputData;
}

void tChassisInputChannelExpert::takeBackTransferChoices(const tChassisInputChannels& channels, tStatus2& status) {
  takeBackChoices(channels, &tChassisInputChannelExpert::mechanism, status);
  takeBackChoices(channels, &tChassisInputChannelExpert::bulkSize, status);
  takeBackChoices(channels, &tChassisInputChannelExpert::bulkCount, status);
}

void tChassisInputChannelExpert::joinScan(tScanTransfer& scan, tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // A channel that does not count in the scan adds no wishes to it, so it cannot conflict with the
  // others.
  if (countsInScan.getValue(status) != 0)
    compareWithScan(scan, status);
  else if (product->chassis->timeSync)
    syncUnlockBehavior.setCoercedValue(kIgnoreSync, status);  // a hidden channel must not ask for a monitor that the user has declined
}

void tChassisInputChannelExpert::compareWithScan(tScanTransfer& scan, tStatus2& status) {
  compareMechanism(scan, status);
  compareConditionAndBulk(scan, status);
}

void tChassisInputChannelExpert::compareMechanism(tScanTransfer& scan, tStatus2& status) {
  // The flags gather by OR, so a single channel with a choice of its own is enough to mark the
  // whole scan.
  scan.isMechanismSet |= isSet(mechanism);
  scan.mechanism.take(mechanism, status);
}

void tChassisInputChannelExpert::compareConditionAndBulk(tScanTransfer& scan, tStatus2& status) {
  scan.condition.take(transferCondition, status);
  scan.isBulkSizeSet |= isSetByUser(bulkSize);
  scan.isBulkCountSet |= isSetByUser(bulkCount);
  scan.bulkSize.take(bulkSize, status);
  scan.bulkCount.take(bulkCount, status);
}

void tChassisInputChannelExpert::takeScanValues(const tScanTransfer& scan, tStatus2& status) {
  // A value that the scan leaves empty does not touch the channel's attribute.
  if (scan.mechanism.value) mechanism.setCoercedValue(*scan.mechanism.value, status);
  if (scan.condition.value) transferCondition.setCoercedValue(*scan.condition.value, status);
  if (scan.bulkSize.value) bulkSize.setCoercedValue(*scan.bulkSize.value, status);
  if (scan.bulkCount.value) bulkCount.setCoercedValue(*scan.bulkCount.value, status);
}

void tChassisInputChannelExpert::placeInStream(u32 streamID, u32 byteOffset, tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  const i32 format = rawFormat.getValue(status);
  // A format that could not be read must neither reach inputData nor raise the flag.
  if (status.isFatal()) return;
  // The comparison has to precede the setters, which would hide the difference. The OR keeps a
  // change that has not been fetched yet: if one compile moves the offset from 0 to 4 and the next
  // leaves it at 4, the flag stays up.
  hasInputDataChanged |=
      inputData.getStreamPrimitiveID() != streamID || inputData.getSampleByteOffset() != byteOffset || inputData.getRawSampleFormat() != format;
  inputData.setStreamPrimitiveID(streamID);
  inputData.setSampleByteOffset(byteOffset);
  inputData.setRawSampleFormat(format);
}
}
