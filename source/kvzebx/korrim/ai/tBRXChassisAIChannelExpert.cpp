/*
 * Gives one channel its part in a scan that the whole chassis shares. Once setUp has found the
 * channel's record in the product's table, compareWithScan puts the channel's requests into the
 * common tScanTransfer, and takeScanValues brings the agreed values back as coerced ones.
 * buildRecord describes the channel to the front end, and getScanKey and getRawWidth supply what
 * ordering and frame layout need. Errors go into the status, so a returned value counts only while
 * the status is good.
 */
#include "tBRXChassisAIChannelExpert.h"
#include "attributeHashes.h"
#include "capabilityLookups.h"
#include "rawFormats.h"
#include "tBRXCartridgeAIChannelExpert.h"
#include "tDefault.h"

namespace nKVOVX100 {
const iAttributeHash& tBRXChassisAIChannelExpert::getKeys() const { return kBRXChassisAIChannelExpertAttributeHash; }

void tBRXChassisAIChannelExpert::setUp(tStatus2& status) {
  attributes.add(std::tie(scanTime, transfer8972, conditionValue, justification, sampleWidth), status);
  // getScanKey and buildRecord read through this pointer without a test, so a channel that the
  // table lacks must end as an error here.
  record = findChannelDescriptorByName(*product, physicalChannel, status);
  if (!record) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  applyDefaults(*product, &tAttributeDefaults::channelAI, attributes, status);
  applyDefaults(*record, attributes, status);
}

void tBRXChassisAIChannelExpert::inheritConditionValue(const tBRXChassisAIChannelExpert& sibling, tStatus2& status) {
  conditionValue.setCoercedValue(sibling.conditionValue.getCoercedValue(), status);
}

bool tBRXChassisAIChannelExpert::hides(u32 id) const {
  return id == kInputTransfer8972 ? !product->analogInput->transfer->hasTransfer8972 : tChassisInputChannelExpert::hides(id);
}

bool tBRXChassisAIChannelExpert::isHiddenGroundReference(tStatus2& status) {
  auto* ofModule = objectCast<tBRXCartridgeAIChannelExpert>(child);
  if (!ofModule) status.setCode(kStatusUnexpected, "kvovru");
  return ofModule && ofModule->isUncountedGroundReference(status);
}

std::pair<u32, u32> tBRXChassisAIChannelExpert::getScanKey(tStatus2& status) {
  const auto* ofModule = objectCast<iBRXAIChannelQueries>(child, status);
  // The input counts only where the module lacks the first channel capability: input 5 in slot 2
  // gives {2, 5} there, and {2, 0} elsewhere.
  return {slotNumber.getValue(status), ofModule && ofModule->lacksFirstChannelCapability() ? record->positiveInput : 0};
}

u32 tBRXChassisAIChannelExpert::getRawWidth(tStatus2& status) {
  const i32 format = rawFormat.getValue(status);
  // An unknown format still returns a width, 2 below the range and 4 above it, so callers must
  // look at the status.
  if (format < kRawU16 || format > kRawI32) status.setCode(kStatusUnexpected, "kvovru");
  return format < kRawU32 ? sizeof(u16) : sizeof(u32);
}

void tBRXChassisAIChannelExpert::compareWithScan(tScanTransfer& scan, tStatus2& status) {
  // Of `scanTime` and `transfer8972` the requested values count: a compile changes the coerced ones, which a later channel would lack.
  compareMechanism(scan, status);
  if (!scan.scanTime.value || scan.condition.value == kPerChannelMode) scan.scanTime.take(scanTime, scanTime.getRequestedValue(), status);
  scan.isConditionValueSet |= isSetByUser(conditionValue);
  scan.conditionValue.take(conditionValue, status);
  compareConditionAndBulk(scan, status);
  if (hides(kInputTransfer8972)) return;

  const u32 wanted = transfer8972.getRequestedValue();
  const tInputBufferRecord& buffer = *product->analogInput->buffer;
  // The limit is in whole buffer entries: a size of 4096 with entries of 4 allows 1024, and 1025
  // is refused. Once the scan has a value, the test is skipped.
  if (!scan.transfer8972.value && wanted > buffer.size / buffer.entrySize)
    tError(kErrorUnsupportedValue)
        .value(name, kUsageChannelName)
        .newline()
        .attribute(transfer8972, kUsageProperty, kUsageRequestedValue)
        .value(buffer.size / buffer.entrySize, kUsageMaximum)
        .raise(status);
  scan.transfer8972.take(transfer8972, wanted, status);
}

// The chassis sees codes only: its range tells whether they have a sign.
nKVOVR100::tAIFrontEndChannelRecord tBRXChassisAIChannelExpert::buildRecord(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // Called for its format check alone; the width is dropped.
  getRawWidth(status);
  const bool isSigned = rawFormat.getCoercedValue() == kRawI16 || rawFormat.getCoercedValue() == kRawI32;
  nKVOVR100::tAIFrontEndChannelRecord result;
  result.minimum = tScaledDecimal{.mantissa = isSigned ? -1 : 0, .kind = 0};
  result.maximum = tScaledDecimal{.mantissa = 1, .kind = 0};
  result.negativeInput = static_cast<i32>(record->negativeInput);
  result.positiveInput = static_cast<i32>(record->positiveInput);
  result.slotIndex = slotNumber.getValue(status) - 1;
  result.usageRow = static_cast<i32>(tUsage::kNone);
  result.isOfChassis = 1;
  return result;
}

void tBRXChassisAIChannelExpert::takeScanValues(const tScanTransfer& scan, tStatus2& status) {
  // A value that the scan lacks leaves the coerced one as it was. The scan time of -1 that stands
  // for a scan outside per-channel mode is a value too, and is written.
  tChassisInputChannelExpert::takeScanValues(scan, status);
  if (scan.scanTime.value) scanTime.setCoercedValue(*scan.scanTime.value, status);
  if (scan.conditionValue.value) conditionValue.setCoercedValue(*scan.conditionValue.value, status);
  if (scan.transfer8972.value) transfer8972.setCoercedValue(*scan.transfer8972.value, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisAIChannelExpert);
