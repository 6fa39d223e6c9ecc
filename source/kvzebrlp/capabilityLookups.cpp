/*
 * Searches product tables for conversion modes, timing codes, channels, wirings, sample rates and
 * calibration ranges. The searches go through a table from front to back, and among equal
 * candidates the first one stays. What they return points into the caller's tables and lives as
 * long as these do. A null result doesn't always come with an error, so callers have to test the
 * pointer as well as the status.
 */
#include "capabilityLookups.h"
#include <cmath>
#include "codeTable.h"
#include "errorCodes.h"
#include "numbers.h"

namespace nKVHARLEK_1_0 {
namespace {
constexpr tCodeRow<i32> kADCTimingModes[] = {{kAutomaticADCTimingMode, 1}, {kReject50Hz, 2}, {kReject60Hz, 3}, {kHighSpeed, 4}, {kHighResolution, 5}};

// Rounds the count up to a whole number of steps and compares that with the limit. A count of 10
// with step 4 becomes 12, which fits a limit of 12 but not 11. Step 0 never fits, which also
// avoids a division by zero, and 64 bits keep the rounding from overflowing.
bool fits(const tConversionMode& mode, u32 limit, u32 count) { return mode.step && (u64{count} + mode.step - 1) / mode.step * mode.step <= limit; }

// The predicate gets null for the best mode until one has been accepted, so it must allow for
// that. Finding nothing is an error.
template <class tIsBetter>
const tConversionMode* findBest(std::span<const tConversionMode> modes, tStatus2& status, const tIsBetter& isBetter) {
  if (status.isFatal()) return nullptr;
  const tConversionMode* best = nullptr;
  for (const tConversionMode& mode : modes)
    if (isBetter(mode, best)) best = &mode;
  if (!best) status.setCode(kErrorFirmwareNotInTable, "kvovru");
  return best;
}
}

const tConversionMode* findCapsRecordByID(std::span<const tConversionMode> modes, u32 code, tStatus2& status) {
  return findBest(modes, status, [&](const tConversionMode& mode, const tConversionMode* best) { return !best && mode.code == code; });
}
// With a limit of 12, a count of 10 and steps 2, 4 and 8, the result is step 4: step 8 would round
// the count up to 16.
const tConversionMode* findLargestStepWithinLimit(std::span<const tConversionMode> modes, u32 limit, u32 count, tStatus2& status) {
  return findBest(modes, status, [&](const tConversionMode& mode, const tConversionMode* best) {
    return fits(mode, limit, count) && (!best || mode.step > best->step);
  });
}
const tConversionMode* findSmallestStepRecord(std::span<const tConversionMode> modes, tStatus2& status) {
  return findBest(modes, status, [](const tConversionMode& mode, const tConversionMode* best) { return !best || mode.step < best->step; });
}
// Gives the first mode that is at least as fast as asked and fits, so the order of the table
// decides, not the closest rate. For a rate of 1000 and modes of 500, 1000 and 2000 that all fit,
// it is the second.
const tConversionMode* findFirstRecordForRate(std::span<const tConversionMode> modes, u32 limit, u32 count, f64 rate, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  for (const tConversionMode& mode : modes) {
    // A rate of 0 ends the search with null but without an error, unlike reaching the end of the
    // table.
    if (mode.rate == 0) return nullptr;
    if (rate - mode.rate < kEqualityTolerance && fits(mode, limit, count)) return &mode;
  }
  status.setCode(kErrorFirmwareNotInTable, "kvovru");
  return nullptr;
}

u32 adcTimingModeToCode(i32 mode, tStatus2& status) { return codeOf(kADCTimingModes, mode, kErrorCodeOutOfRange, status); }
i32 codeToADCTimingMode(u32 code, tStatus2& status) {
  // Both codes become the custom mode, so the way back isn't possible: adcTimingModeToCode() has
  // no row for that mode and reports an error.
  constexpr u32 kFirstCustomCode = 6, kSecondCustomCode = 7;
  if (!status.isFatal() && (code == kFirstCustomCode || code == kSecondCustomCode)) return kCustomADCTimingMode;
  return valueOf(kADCTimingModes, static_cast<i32>(code), kErrorCodeOutOfRange, status);
}

const tChannelRecord* findNamedRecord(std::span<const tChannelRecord> channels, std::u16string_view name, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  const auto found =
      std::ranges::find_if(channels, [&](const tChannelRecord& channel) { return isSameValue<std::u16string_view>(channel.name, name); });
  return found != channels.end() ? &*found : nullptr;
}
// The lists are searched in this order and the first hit counts. An unknown name gives null
// without an error.
const tChannelRecord* findChannelDescriptorByName(const tProductDescriptor& product, std::u16string_view name, tStatus2& status) {
  if (!product.channels) return nullptr;
  for (const auto list : {&tChannelTable::analogInputs, &tChannelTable::moreAnalogInputs, &tChannelTable::coldJunctions})
    if (const tChannelRecord* channel = findNamedRecord(product.channels->*list, name, status)) return channel;
  return nullptr;
}

// Bit n of a mask stands for wiring n: a mask of 20 has bits 2 and 4, so wiring 2 gives true and
// wiring 3 false. The limit of 4 also keeps the shift within the mask.
bool testCapsMaskBit(const tResistanceRecord& resistance, u32 wiring, tUsage usage, tStatus2& status) {
  constexpr u32 kMostWires = 4;
  if (status.isFatal()) return false;
  if (wiring <= kMostWires && usage == tUsage::kResistance) return resistance.resistanceWirings >> wiring & 1;
  if (wiring <= kMostWires && usage == tUsage::kRTD) return resistance.rtdWirings >> wiring & 1;
  status.setCode(kStatusNotSupportedValue, "kvovru");
  return false;
}
}

namespace nKVOVRLP100 {
// Adds what the range, the id and the pair contribute; an id that isn't listed adds nothing. A
// base of 10 with increments of 1.5 for the id, 2 for the pair and 0.5 for the flag gives 14. A
// range that isn't in the table gives the same error as a missing table.
f64 tDiscreteSampleRateCaps::lookupRate(const tDiscreteSampleRateCaps* caps, const tScaledDecimalRange& range, i32 id, u32 pairID, bool flag,
                                        tStatus2& status) {
  if (status.isFatal()) return 0.0;
  if (caps)
    for (const tEntry& entry : caps->entries) {
      if (!tScaledDecimalRange::areEqual(*entry.range, range, status)) continue;
      f64 rate = entry.base;
      if (const auto found = std::ranges::find(entry.increments, id, &tIncrement::id); found != entry.increments.end()) rate += found->increment;
      if (const auto found = std::ranges::find(entry.pairIncrements, pairID, &tPairIncrement::id); found != entry.pairIncrements.end())
        rate += found->increment + (flag ? found->flaggedIncrement : 0.0);
      return rate;
    }
  status.setCode(kStatusNullReference, "kvovru");
  return 0.0;
}

// A range that isn't in the table gives null without an error, which leaves the caller free to try
// selectRange() next.
const tCalRanges::tEntry<tCalRanges::tFormat>* tCalRanges::findRange(const tCalRanges* table, const tScaledDecimalRange& range, tStatus2& status) {
  if (!table) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return nullptr;
  for (const auto& entry : table->formats)
    if (tScaledDecimalRange::areEqual(*entry.range, range, status)) return &entry;
  return nullptr;
}
const tCalRanges::tEntry<tCalRanges::tFormat>* tCalRanges::selectRange(const tCalRanges* table, f64 low, f64 high, u16 kind, tStatus2& status) {
  if (!table) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return nullptr;
  const tEntry<tFormat>* best = nullptr;
  f64 bestFraction = 0.0;
  for (const auto& entry : table->formats) {
    const f64 fraction = entry.range->getFractionCovered(low, high, kind, status);
    // An entry must cover more than the best so far by at least the tolerance. Fractions of 0.5, 1
    // and 1 therefore give the second entry, and one that covers nothing is never chosen.
    if (fraction - bestFraction <= kEqualityTolerance) continue;
    best = &entry;
    bestFraction = fraction;
  }
  return best;
}
}
