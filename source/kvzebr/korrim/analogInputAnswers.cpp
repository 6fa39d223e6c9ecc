/*
 * Answers attribute queries about analog input from the constant records of a device's product and
 * its carrier. The table at the end pairs attributes with functions; a function that returns no
 * value leaves its attribute unanswered, while one that returns a plain value, even zero or an
 * empty list, answers it. Rates are worked out from timebases and tick counts, ranges by a query
 * of the front end's table for each channel. No state is kept between calls. The product must have
 * an analog input record, since the functions reach it through a reference.
 */
#include "attributeAnswers.h"
#include "numbers.h"
#include "slotTerminals.h"
#include "tAIFrontEndIntervalConstraintAlgorithm.h"
#include <algorithm>
#include <cmath>

namespace nKVHARLEK_1_0 {
namespace {
using tDevice = tReflectedDevice;
const tInputRecord& inputOf(const tDevice& device) { return *device.product->analogInput; }
// May be null, unlike the input record itself, so callers test it before they reach for ranges,
// excitation or internal channels.
const tFrontEndRecord* frontEndOf(const tDevice& device) { return inputOf(device).frontEnd; }

// Rates, in Hz
const tOversamplingTable* findOversampling(const tDevice& device) {
  // A table is returned only when the timebases exist too. Callers rely on this and use
  // `timebases->rate` without a test of their own once they have a table.
  const tInputTimingRecord* timing = inputOf(device).timing;
  return timing && device.product->timebases ? timing->oversampling : nullptr;
}
// The fastest rate takes the least divisor and the first record's factor, so the records must not
// be empty and must begin with the factor of the fastest rate. With a timebase of 12.8 MHz, no
// listed divisors and a factor of 256, that is 12,800,000 / (1 * 256) = 50,000 Hz.
std::optional<f64> findOversampledRate(const tDevice& device) {
  const tOversamplingTable* oversampling = findOversampling(device);
  if (!oversampling) return {};
  const u32 leastDivisor = oversampling->divisors.empty() ? 1 : oversampling->divisors.front();
  const u32 ticksPerSample = leastDivisor * oversampling->records.front().factor;
  return device.product->timebases->rate / ticksPerSample;
}
// The member pointer selects which tick count of the converter is used. A missing input record, a
// missing converter and a count of zero all become 0 ticks, which gives no value instead of a
// division by zero.
std::optional<f64> findConversionRate(const tProductDescriptor& product, u32 tConverterRecord::*ticksPerConversion) {
  const u32 ticks = product.analogInput ? fieldOf(product.analogInput->converter, ticksPerConversion).value_or(0) : 0;
  return product.timebases && ticks ? std::optional(product.timebases->rate / ticks) : std::nullopt;
}
// Falls back from oversampling to the single channel conversion rate and then to 0.0, so this
// attribute is answered even when no rate is known.
f64 getBasicRate(const tDevice& device) {
  const auto rate = findOversampledRate(device);
  return rate ? *rate : findConversionRate(*device.product, &tConverterRecord::singleChannelTicks).value_or(0.0);
}

// A scan begins with the chassis's offset, ends with the next tick behind the module's conversions, and takes the chassis some time more.
// No module is faster than its chassis.
std::optional<f64> findScanRate(const tDevice& device, u32 channelCount) {
  // Without a converter or timebases there is no value, and the carrier's chassis is not touched.
  // Past this test the carrier must have a chassis record.
  const tConverterRecord* converter = inputOf(device).converter;
  if (!converter || !device.product->timebases) return {};
  // Entry n - 1 holds the ticks for n channels. With three entries, 3 channels use entry 2, and 4
  // channels fall back to `singleChannelTicks`. A count of 0 wraps round to the largest unsigned
  // value and takes the fallback as well.
  const u32 ticks = channelCount - 1 < converter->scanTicks.size() ? converter->scanTicks[channelCount - 1] : converter->singleChannelTicks;
  const f64 timebase = device.product->timebases->rate;
  const tChassisRecord& chassis = *device.carrier->chassis;
  const f64 conversionTime = ticks / timebase;
  // The tolerance keeps a rounding error just above a whole tick from costing another tick. For
  // example, at 1 MHz an offset of 2.5 us and 10 ticks of conversion end at 12.5 ticks, which
  // rounds up to 13. With 1.5 us of extra time the scan then takes 13 - 2.5 + 1.5 = 12 us, or
  // about 83.3 kHz.
  const f64 lastTick = std::ceil((chassis.convertOffset + conversionTime) * timebase - kEqualityTolerance);
  const f64 scanTime = lastTick / timebase - chassis.convertOffset + chassis.extraScanTime;
  const f64 rate = 1 / scanTime;
  // A carrier without a multichannel rate sets no bound, because `rate` is then compared with
  // itself.
  return std::min(rate, findConversionRate(*device.carrier, &tConverterRecord::multiChannelTicks).value_or(rate));
}

// The order of the tests decides: an oversampled rate holds for one channel and for several, the
// slow channel limit counts for one channel alone, and a product with a processor is timed as a
// whole scan. What is left uses the converter's plain tick counts.
template <bool hasOneChannel>
std::optional<f64> findMaximumRate(const tDevice& device) {
  constexpr f64 kSlowChannelRate = 100;
  const tInputRecord& input = inputOf(device);
  // A value from `findOversampledRate` proves that both the timing record and the timebases exist,
  // so the alternative rate can use them untested.
  if (const auto rate = findOversampledRate(device))
    return input.model == kModelLimitedByAlternativeRate ? device.product->timebases->rate / input.timing->sampleClockDivisor.minimum : rate;
  if (hasOneChannel && hasSlowChannels(input.model)) return kSlowChannelRate;
  if (device.product->processor) return findScanRate(device, hasOneChannel ? 1 : input.channelCount);
  return findConversionRate(*device.product, hasOneChannel ? &tConverterRecord::singleChannelTicks : &tConverterRecord::multiChannelTicks);
}

// The mirror of the maximum: largest divisor and last factor. An empty divisor list stands for the
// whole numbers from 1 to `divisorCount`, so 12.8 MHz with a count of 31 and a last factor of 256
// gives 12,800,000 / 7,936, about 1,613 Hz.
std::optional<f64> findMinimumRate(const tDevice& device) {
  if (const tOversamplingTable* oversampling = findOversampling(device)) {
    const u32 largestDivisor = oversampling->divisors.empty() ? oversampling->divisorCount : oversampling->divisors.back();
    const u32 ticksPerSample = largestDivisor * oversampling->records.back().factor;
    return device.product->timebases->rate / ticksPerSample;
  }
  // The sample clock is the chassis's; a module can have its slowest timebase.
  const tProductDescriptor& carrier = *device.carrier;
  const tInputTimingRecord *own = inputOf(device).timing, *clock = carrier.analogInput ? carrier.analogInput->timing : nullptr;
  if (!own || !clock || !carrier.timebases) return {};
  f64 timebase = carrier.timebases->rate;
  // Divides by the largest divisor to reach the slowest timebase: 80 MHz with divisors 1, 4 and
  // 800 gives 100 kHz. The test for an empty list must stay, as `std::ranges::max` needs at least
  // one element.
  if (!device.product->chassis && !carrier.timebases->divisors.empty()) timebase /= std::ranges::max(carrier.timebases->divisors);
  const f64 rate = timebase / clock->sampleClockDivisor.maximum;
  // With several channels the convert clock has a slowest rate of its own, and the higher of the
  // two bounds is the one that both clocks can meet.
  return inputOf(device).channelCount > 1 ? std::max(rate, timebase / own->convertDivisor.maximum) : rate;
}

// Ranges
const tChannelRecord* needInput(const tDevice& device, const tCIWString& channel, tStatus2& status) {
  // The lists are searched in this order and the first match wins. A name in none of them gives
  // null and an error in the status.
  return needChannel(device, {&tChannelTable::analogInputs, &tChannelTable::coldJunctions, &tChannelTable::moreAnalogInputs}, channel, status);
}

using tRanges = tVector<const tScaledDecimalRange*>;
// The result is moved out because a member of a local object would otherwise be copied on return.
tRanges findRanges(const tInputRangeTable& table, const tChannelRecord& channel, tUsage usage, tStatus2& status) {
  nKVOVRLP100::tAIFrontEndIntervalConstraintAlgorithm query(table);
  query.positiveInput = channel.positiveInput;
  query.negativeInput = channel.negativeInput;
  query.usage = usage;
  query.findMatchingConstraints(status);
  return std::move(query.ranges);
}

// Serves both the highs and the lows. Both run the same query and neither sorts nor removes
// duplicates, so entries at the same index belong to the same range. An unknown channel, or a
// front end without ranges, gives an empty list.
template <tScaledDecimal tScaledDecimalRange::*tLimit>
tVector<f64> listLimits(const tDevice& device, const tCIWString& name, tStatus2& status) {
  tVector<f64> limits;
  const tChannelRecord* channel = needInput(device, name, status);
  if (channel && frontEndOf(device) && frontEndOf(device)->ranges)
    for (const tScaledDecimalRange* range : findRanges(*frontEndOf(device)->ranges, *channel, tUsage::kNone, status))
      limits.push_back((range->*tLimit).toF64());
  return limits;
}

// Quantities without a limit of their own, ratios among them, get infinite limits, which leave a
// range unchanged when it is clipped.
tLimits getLimits(const tFrontEndRecord& frontEnd, tQuantity quantity) {
  constexpr tLimits kNoLimits{-INFINITY, INFINITY};
  if (quantity == kVoltageQuantity) return frontEnd.voltage;
  if (quantity == kCurrentQuantity && frontEnd.current) return *frontEnd.current;
  return quantity == kResistanceQuantity && frontEnd.resistance ? *frontEnd.resistance : kNoLimits;
}

// Minimum and maximum of each range that some channel can have; ranges from zero on first, then the others, each from the narrowest on.
template <tUsage tWanted, tQuantity tOf>
std::optional<tVector<f64>> listRanges(const tDevice& device, const tCIWString&, tStatus2& status) {
  // A product whose channels have the usage but whose front end has no ranges is an error, not an
  // unanswered attribute. The fatal status also ends the function before the front end is
  // dereferenced.
  constexpr i32 kNoTable = -50002;
  const tChannelRecords channels = listChannels(device, &tChannelTable::analogInputs);
  const tFrontEndRecord* frontEnd = frontEndOf(device);
  if (!hasUsage(channels, tWanted) || (tOf == kResistanceQuantity && !(frontEnd && frontEnd->resistance))) return {};
  if (!frontEnd || !frontEnd->ranges || frontEnd->ranges->ranges.empty()) status.setCode(kNoTable, "kvovru");
  tVector<f64> pairs;
  if (status.isFatal()) return pairs;

  // Channels often share ranges, so each record is taken once. The comparison is by address: two
  // records with equal limits both stay.
  tRanges ranges;
  for (const tChannelRecord& channel : channels)
    for (const tScaledDecimalRange* range : findRanges(*frontEnd->ranges, channel, tWanted, status))
      if (range->maximum.kind == tOf && std::ranges::count(ranges, range) == 0) ranges.push_back(range);
  ranges.checkAllocation(status);
  // Limits just above zero fill the narrowest range most. The predicate puts that last, so it is asked the other way round.
  constexpr tRequestedLimits kJustAboveZero{0.0, 1e-15, tOf};
  std::ranges::sort(ranges, [&](const auto* a, const auto* b) { return lessScaledDecimalRange(kJustAboveZero, b, a); });
  const tLimits limits = getLimits(*frontEnd, tOf);
  // Clipping comes after sorting, so the order follows the limits in the records. A range of -10.5
  // to 10.5 with front end limits of -10 and 10 is listed as -10, 10.
  for (const tScaledDecimalRange* range : ranges) {
    pairs.push_back(std::max(range->minimum.toF64(), limits.minimum));
    pairs.push_back(std::min(range->maximum.toF64(), limits.maximum));
  }
  return pairs;
}

template <const tExcitationRecord* tExcitationTable::*tTypical, tQuantity tOf>
std::optional<tVector<f64>> listExcitations(const tDevice& device) {
  const tExcitationTable* table = frontEndOf(device) ? frontEndOf(device)->excitation : nullptr;
  // A typical excitation that is present but unset leaves the attribute unanswered; a null one
  // does not.
  if (!table || (table->*tTypical && (table->*tTypical)->origin == tExcitationOrigin::kUnset)) return {};
  tVector<f64> values;
  // No excitation counts as 0.0 for voltage and current alike, and internal sources count when
  // their quantity matches. Other origins are left out. None, internal 10 V and internal 2.5 V
  // give 0, 2.5, 10.
  for (const tExcitationRecord* excitation : table->excitations)
    if (excitation->origin == tExcitationOrigin::kNone)
      values.push_back(0.0);
    else if (excitation->origin == tExcitationOrigin::kInternal && excitation->value.kind == tOf)
      values.push_back(excitation->value.toF64());
  std::ranges::sort(values);
  return values;
}

std::optional<tVector<tCIWString>> listInternalChannels(const tDevice& device) {
  if (!frontEndOf(device) || frontEndOf(device)->internalChannels.empty()) return {};
  tVector<tCIWString> names;
  for (const tInternalChannel& channel : frontEndOf(device)->internalChannels) names.push_back(channel.name);
  return names;
}

tVector<i32> listInputWirings(const tDevice& device, const tCIWString& channel, tStatus2& status) {
  return listTerminalConfigurations(needInput(device, channel, status));
}

// Of modules only
std::optional<u32> hasSeveralInputs(const tDevice& device) {
  return device.product->chassis ? std::nullopt : std::optional<u32>(inputOf(device).channelCount > 1);
}
std::optional<tVector<i32>> listCouplings(const tDevice& device) {
  if (device.product->chassis) return {};
  // A coupling is offered as soon as one analog input has it. The member pointer itself serves as
  // the predicate.
  const auto has = [&](bool tChannelRecord::*coupling) { return std::ranges::any_of(listChannels(device, &tChannelTable::analogInputs), coupling); };
  return listOffered(
      {{has(&tChannelRecord::couplesAC), kAC}, {has(&tChannelRecord::couplesDC), kDC}, {has(&tChannelRecord::couplesGround), kGround}});
}

// Transfer and timing
std::optional<u32> getBufferSize(const tDevice& device) {
  // The size comes from the carrier's record, which may be missing even though the product has
  // one.
  const tInputRecord* input = device.carrier->analogInput;
  return input ? fieldOf(input->buffer, &tInputBufferRecord::size) : std::nullopt;
}
tVector<i32> listTransferMechanisms(const tDevice& device) {
  // A missing transfer record is replaced by a default one, so the attribute is still answered.
  const tInputTransferRecord transfer = inputOf(device).transfer ? *inputOf(device).transfer : tInputTransferRecord();
  return listOffered({{transfer.hasDMA, getDMAMechanism(device)}, {transfer.hasInterrupts, kInterrupts}, {transfer.hasPolling, kPolled}});
}
tVector<u32> listTimingEngines(const tDevice& device) {
  const tInputEngines engines = device.carrier->chassis->inputEngines;
  if (engines == tInputEngines::kNone) return {};
  return engines == tInputEngines::kAll ? tVector<u32>{kEngine0, kEngine1, kEngineAI} : tVector<u32>{kEngineAI};
}
std::optional<tVector<i32>> listInputSampleModes(const tDevice& device) {
  return inputOf(device).timing ? std::optional(listSampleModes(inputOf(device).supportsSinglePoint)) : std::nullopt;
}

// `run` creates each row's function object anew from its type, so a lambda here must not capture
// anything.
constexpr tAttributeAnswer kAnswers[] = {
    {kDeviceTypicalInputClockRates,
     [](const tDevice& device) { return listUnlessEmpty(fieldOf(device.product->typicalRates, &tTypicalRates::inputClock)); }},
    {kDeviceInputBufferSize, by<getBufferSize>},
    {kDeviceIsOnDemandOnly, [](const tDevice& device) { return device.product->isOnDemandOnly; }},
    {kDevice9019, [](const tDevice&) { return tVector<tCIWString>(); }},
    {kDeviceInputBasicRate, by<getBasicRate>},
    {kDeviceInputRangeHighs, by<listLimits<&tScaledDecimalRange::maximum>>},
    {kDeviceInputRangeLows, by<listLimits<&tScaledDecimalRange::minimum>>},
    {kDeviceInputResolution, [](const tDevice& device) { return fieldOf(inputOf(device).converter, &tConverterRecord::resolution).value_or(0); }},
    {kDeviceInputTerminalConfigurations, by<listInputWirings>},
    {kDeviceTypicalInputRate, [](const tDevice& device) { return nonzero(fieldOf(device.product->typicalRates, &tTypicalRates::input)); }},
    {kDeviceInputTransferMechanisms, by<listTransferMechanisms>},
    {kDeviceScanListSize, [](const tDevice& device) { return fieldOf(frontEndOf(device), &tFrontEndRecord::scanListSize).value_or(0); }},
    {kDeviceInputTriggers, [](const tDevice& device) { return listTriggers(inputOf(device).triggers); }},
    {kDeviceInputSingleChannelRate, by<findMaximumRate<true>>},
    {kDeviceInputMultiChannelRate, by<findMaximumRate<false>>},
    {kDeviceInputMinimumRate, by<findMinimumRate>},
    {kDeviceHasSeveralInputs, by<hasSeveralInputs>},
    {kDeviceInputCouplings, by<listCouplings>},
    {kDeviceFilterCutoffs, [](const tDevice& device) { return listUnlessEmpty(fieldOf(frontEndOf(device), &tFrontEndRecord::filterCutoffs)); }},
    {kDeviceVoltageRanges, by<listRanges<tUsage::kVoltage, kVoltageQuantity>>},
    {kDeviceCurrentRanges, by<listRanges<tUsage::kCurrent, kCurrentQuantity>>},
    {kDeviceResistanceRanges, by<listRanges<tUsage::kResistance, kResistanceQuantity>>},
    {kDeviceExcitedVoltageRanges, by<listRanges<tUsage::kVoltageWithExcitation, kRatioQuantity>>},
    {kDeviceBridgeRanges, by<listRanges<tUsage::kBridge, kRatioQuantity>>},
    {kDeviceExcitationVoltages, by<listExcitations<&tExcitationTable::voltage, kVoltageQuantity>>},
    {kDeviceExcitationCurrents, by<listExcitations<&tExcitationTable::current, kCurrentQuantity>>},
    {kDeviceInputTimingEngines, by<listTimingEngines>},
    {kDeviceInternalChannels, by<listInternalChannels>},
    {kDeviceInputSampleModes, by<listInputSampleModes>}};
}

// Stands outside the unnamed namespace so that other sources can link to it, while `kAnswers`
// stays private to this one. Constant initialization makes it usable before any dynamic
// initializer runs.
constinit const std::span<const tAttributeAnswer> kAnalogInputAnswers{kAnswers};
}
