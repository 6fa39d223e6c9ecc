/*
 * Treats the converter's timing mode as one setting of the module, although each channel has its
 * own attributes for it. Queries read it from one representative channel, and writes go to all
 * channels, which keeps that shortcut valid. A custom mode also needs an index into the module's
 * table, counted from 1 in both directions.
 */
#include "tAIScanlist.h"
#include "attributeAccess.h"
#include "capabilityLookups.h"
#include "errorCodes.h"

namespace nKVOVX100 {
namespace {
template <class T>
T getValueOf(tAttribute<T>& attribute, tAIScanlist::tValueKind kind, tStatus2& status) {
  return kind == tAIScanlist::kCoerced ? attribute.getValue(status) : attribute.getRequestedValue();
}
}

tBRXCartridgeAIChannelExpert* tAIScanlist::getFirstChannel(tStatus2& status) const {
  if (isEmpty()) status.setCode(kErrorNoChannels, "kvovru");
  // Runs even if the status is already fatal. For an empty list it does nothing, and the error set
  // above keeps `front()` from being reached.
  for (const auto& channel : getAll())
    if (readValue(*channel, kCountsInScan, status)) return channel.get();
  return status.isFatal() ? nullptr : getAll().front().get();
}

template <class K>
tAttribute<tValueOf<K>>* tAIScanlist::findCommonAttribute(tAttributeKey<K> key, tStatus2& status) const {
  // Tests for an empty list first, so that queries get null instead of the error of
  // `getFirstChannel`.
  tBRXCartridgeAIChannelExpert* first = isEmpty() ? nullptr : getFirstChannel(status);
  return first ? attributeOf(*first, key, status) : nullptr;
}

u32 tAIScanlist::getADCTimingCode(const tConversionModes* table, tValueKind kind, tStatus2& status) const {
  tAttribute<i32>* attribute = findCommonAttribute(kADCTimingMode, status);
  if (!attribute || !table) return kNoTimingCode;
  const i32 mode = getValueOf(*attribute, kind, status);
  // Other modes translate directly; only the custom one needs the index.
  if (mode != kCustomADCTimingMode) return adcTimingModeToCode(mode, status);

  const u32 index = getCustomADCTimingIndex(kind, status);
  // Testing for 0 also keeps `index - 1` from wrapping. With three modes, index 3 reads `modes[2]`
  // and index 4 is an error.
  if (index == 0 || index > table->modes.size()) status.setCode(kErrorFirmwareNotInTable, "kvovru");
  return status.isFatal() ? kNoTimingCode : table->modes[index - 1].code;
}

u32 tAIScanlist::getCustomADCTimingIndex(tValueKind kind, tStatus2& status) const {
  tAttribute<u32>* index = findCommonAttribute(kADCTimingCodeIndex, status);
  // The 0 for a missing attribute is no valid index, so `getADCTimingCode` rejects it.
  return index ? getValueOf(*index, kind, status) : 0;
}

bool tAIScanlist::isADCTimingModeSet(tStatus2& status) const {
  const tAttribute<i32>* mode = findCommonAttribute(kADCTimingMode, status);
  return mode && mode->getState() == nKVVIQ200::kStateUser;
}

bool tAIScanlist::isADCTimingModeNonDefault(tStatus2& status) const {
  const tAttribute<i32>* mode = findCommonAttribute(kADCTimingMode, status);
  return mode && mode->getState() != nKVVIQ200::kStateDefault;
}

void tAIScanlist::setADCTimingMode(u32 code, u32 index, tStatus2& status) {
  // Returns before the code is translated, so an empty list reports no error even for an unknown
  // code.
  if (isEmpty()) return;
  const i32 mode = codeToADCTimingMode(code, status);
  for (const auto& channel : getAll()) {
    if (auto* attribute = attributeOf(*channel, kADCTimingMode, status)) attribute->setCoercedValue(mode, status);
    if (auto* attribute = attributeOf(*channel, kADCTimingCodeIndex, status)) attribute->setCoercedValue(index, status);
  }
}

void tAIScanlist::setADCTimingMode(const tConversionModes& table, const tConversionMode& mode, tStatus2& status) {
  // The index comes from the address, so `mode` must be a reference into `table.modes`, not a
  // copy: the third record gives 2 + 1 = 3.
  setADCTimingMode(mode.code, static_cast<u32>(&mode - table.modes.data()) + 1, status);
}
}
