#pragma once
#include <algorithm>
#include "tProductDescriptor.h"

namespace nKVHARLEK_1_0 {
// Conversion modes. None that fits: null and -223749.
const tConversionMode* findCapsRecordByID(std::span<const tConversionMode> modes, u32 code, tStatus2& status);
// A count fits a limit when it does so after rounding up to a multiple of the mode's step.
const tConversionMode* findLargestStepWithinLimit(std::span<const tConversionMode> modes, u32 limit, u32 count, tStatus2& status);
// The first that is fast enough; null without an error when one without a rate comes before it.
const tConversionMode* findFirstRecordForRate(std::span<const tConversionMode> modes, u32 limit, u32 count, f64 rate, tStatus2& status);
const tConversionMode* findSmallestStepRecord(std::span<const tConversionMode> modes, tStatus2& status);

u32 adcTimingModeToCode(i32 mode, tStatus2& status);  // unknown: 0 and -223744
i32 codeToADCTimingMode(u32 code, tStatus2& status);

// Channels by name, in any letter case. None: null without an error.
const tChannelRecord* findNamedRecord(std::span<const tChannelRecord> channels, std::u16string_view name, tStatus2& status);
const tChannelRecord* findChannelDescriptorByName(const tProductDescriptor& product, std::u16string_view name, tStatus2& status);  // analog inputs

template <class T>
const T* findSortedRecord(std::span<const T> records, decltype(T::key) key) {  // by ascending `key`; null: none
  const auto found = std::ranges::lower_bound(records, key, {}, &T::key);
  return found != records.end() && found->key == key ? &*found : nullptr;
}

// Whether resistance or RTD channels can have kResistanceConfiguration `wiring`.
bool testCapsMaskBit(const tResistanceRecord& resistance, u32 wiring, tUsage usage, tStatus2& status);
}
