#include "tInputTransferChoice.h"
#include "attributeAccess.h"
#include "errorCodes.h"
#include "terminalNames.h"

namespace nKVOVX100 {
namespace {
enum : i32 {
  kErrorConditionValueWithBuffer = -200215,
  kErrorConditionValueWithClock = -200260,
  kErrorBulkSizeWithoutBuffer = -200455,
  kErrorWaitModeWithoutBuffer = -200924
};
enum tTransferKind : i32 { kPolledKind = 0, kDMAKind = 5 };

u32 conditionValueOf(const tScanTransfer& scan) { return scan.isConditionValueSet ? scan.conditionValue.value.value_or(0) : 0; }

// Reports name attributes of the timing and of the channels, of which only the values are at hand.
struct tConflict : tError {
  explicit tConflict(i32 code, std::source_location where = std::source_location::current()) : tError(code, where) {}
  template <class T>
  tConflict& with(u32 id, const T& itsValue) {
    property(id);
    if constexpr (std::is_same_v<T, i32>)
      enumeration(id, itsValue, kUsageConflictingValue);
    else
      value(itsValue, kUsageConflictingValue);
    return *this;
  }
  template <class T>
  tConflict& with(const tAttribute<T>& own) {
    return with(own.getID(), own.getCoercedValue());
  }
};
}

void tInputTransferChoice::initialize(iTaskFacade* task, u32 subsystemID, tZEBAttributeMap& attributes, tStatus2& status) {
  attributes.add(std::tie(bufferSize, onboardBufferSize, overwriteMode, waitMode, waitTime), status);
  dma.initialize(task, attributes, status);
  polled.initialize(subsystemID);
}

void tInputTransferChoice::choose(tScanTransfer& scan, i32 timingType, u64 spareSamples, tStatus2& status) {
  if (status.isFatal()) return;
  usesDMA = timingType != kOnDemand;
  if (!scan.isMechanismSet) scan.mechanism.value = usesDMA ? kNetworkDMA : kPolled;
  scan.conditionValue.value = conditionValueOf(scan);
  refuseBulkSettings(scan, status);
  if (usesDMA)
    checkClocked(scan, timingType, status);
  else
    checkOnDemand(scan, timingType, status);
  settleOpenAttributes(spareSamples, status);
  checkWaitMode(*scan.mechanism.value, timingType, status);
}

void tInputTransferChoice::refuseBulkSettings(const tScanTransfer& scan, tStatus2& status) const {
  if (chassis.product->transfer->connection == tConnection::kBus) return;
  if (scan.isBulkSizeSet) tError(kErrorBulkSettingNotOnBus).property(kInputBulkTransferSize).raise(status);
  if (scan.isBulkCountSet) tError(kErrorBulkSettingNotOnBus).property(kInputBulkTransferCount).raise(status);
}

void tInputTransferChoice::checkClocked(const tScanTransfer& scan, i32 timingType, tStatus2& status) const {
  const i32 mechanism = *scan.mechanism.value;
  const u32 conditionValue = conditionValueOf(scan);
  if (isSet(bufferSize) && bufferSize.getCoercedValue() == 0)
    tConflict(kErrorClockWithoutBuffer).with(kSampleTimingType, timingType).with(bufferSize).raise(status);
  else if (mechanism == kPolled)
    tConflict(kErrorClockWithPolling).with(kSampleTimingType, timingType).with(kInputTransferMechanism, mechanism).raise(status);
  else if (conditionValue != 0 && isSet(bufferSize))
    tConflict(kErrorConditionValueWithBuffer).with(bufferSize).with(kInputTransferConditionValue, conditionValue).raise(status);
  else if (conditionValue != 0)
    tConflict(kErrorConditionValueWithClock)
        .with(kInputTransferConditionValue, conditionValue)
        .with(kInputTransferMechanism, mechanism)
        .with(kSampleTimingType, timingType)
        .with(kInputBufferSize, nTerminals::kUnknown)
        .raise(status);
}

void tInputTransferChoice::checkOnDemand(const tScanTransfer& scan, i32 timingType, tStatus2& status) const {
  const i32 mechanism = *scan.mechanism.value;
  const u32 conditionValue = conditionValueOf(scan);
  const bool wantsBuffer = isSet(bufferSize) && bufferSize.getCoercedValue() != 0;
  if (wantsBuffer && conditionValue != 0)
    tConflict(kErrorConditionValueWithBuffer).with(bufferSize).with(kInputTransferConditionValue, conditionValue).raise(status);
  else if (wantsBuffer)
    tConflict(kErrorBufferWithoutClock).with(bufferSize).with(kSampleTimingType, timingType).raise(status);
  else if (mechanism != kPolled)
    tConflict(kErrorMechanismAgainstTiming).with(kSampleTimingType, timingType).with(kInputTransferMechanism, mechanism).raise(status);
  else if (scan.isBulkSizeSet)
    tError(kErrorBulkSizeWithoutBuffer).property(kInputBulkTransferSize).raise(status);
}

// What the user has left open. Without DMA that is the default, whatever an earlier compile chose.
void tInputTransferChoice::settleOpenAttributes(u64 spareSamples, tStatus2& status) {
  constexpr u64 kBufferSizeAtUnknownRate = 10000;
  u64 size = std::max(stream.samplesPerChannel, rules.minimumBufferSize);
  if (stream.isContinuous)
    size = std::max(size, stream.rate.known ? nKVQYEL200::getDefaultContinuousBufferSize(stream.rate.value) : kBufferSizeAtUnknownRate);
  const bool goesRound = stream.isContinuous || stream.pretriggerSamples != 0;

  const auto settle = [&](auto& attribute, const auto& forDMA) {
    if (!isSet(attribute)) attribute.setCoercedValue(usesDMA ? forDMA : attribute.getDefaultValue(), status);
  };
  settle(bufferSize, size + spareSamples);
  settle(overwriteMode, goesRound ? kOverwrite : kDoNotOverwrite);
  settle(waitMode, kWaitWithTime);
}

void tInputTransferChoice::checkWaitMode(i32 mechanism, i32 timingType, tStatus2& status) const {
  if (!isSet(waitMode) || status.isFatal()) return;
  const i32 mode = waitMode.getCoercedValue();
  if (usesDMA && mode == kWaitForInterrupt)
    tConflict(kErrorWaitModeWithBuffer)
        .with(waitMode)
        .with(kSampleTimingType, timingType)
        .with(rules.mechanismID, mechanism)
        .with(bufferSize)
        .raise(status);
  if (usesDMA || mode != kWaitWithTime) return;

  nKVHARLEK_1_0::tGenericStatusDescription report;
  i32 itemStatus = 0;  // an item without memory is left out
  const tVector<i32> validModes{kWaitForInterrupt, kWaitByPolling, kWaitByYielding};
  report.addEnumPropertyReportItem(kUsageRequestedValue, kInputWaitMode, mode);
  report.addReportItem(kUsageValidValues, nKVJOXT100::tEnumPropertyReportable(kInputWaitMode, validModes, itemStatus), itemStatus);
  for (const auto& [id, value] : {std::pair(kSampleTimingType.id, timingType), {rules.mechanismID, mechanism}}) {
    report.addPropertyReportItem(kUsageProperty, id);
    report.addEnumPropertyReportItem(kUsageValue, id, value);
  }
  report.addPropertyReportItem(kUsageProperty, kInputBufferSize);
  nKVHARLEK_1_0::addValueReportItem(kUsageValue, bufferSize.getCoercedValue(), report, itemStatus);
  status.setCode(kErrorWaitModeWithoutBuffer, "kvovru", &report);
}

u32 tInputTransferChoice::compile(tScanTransfer& scan, f64 maximumRate, tStatus2& status) {
  if (status.isFatal()) return kAllOnes;
  if (!stream.rate.known) stream.rate = maximumRate;  // an outside clock may be as fast as that
  stream.bulkSize = scan.bulkSize.value.value_or(0);
  stream.bulkCount = scan.bulkCount.value.value_or(0);
  stream.transfer8972 = scan.transfer8972.value.value_or(0);

  tChassisInputTransfer *wanted = &dma, *other = &polled;
  if (!usesDMA) std::swap(wanted, other);
  other->release(status);
  chosen = wanted;
  fields.transferKind = usesDMA ? kDMAKind : kPolledKind;
  fields.segment = stream.segment;
  chosen->compile(status);

  if (scan.bulkCount.value) scan.bulkCount.value = stream.bulkCount;
  if (scan.transfer8972.value) scan.transfer8972.value = stream.transfer8972;
  return chosen->getStreamID(status);
}
}
