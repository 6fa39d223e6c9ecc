/*
 * Answers attribute queries about analog output, mostly from the product's output record and in a
 * few cases from its carrier's. The table at the end ties attributes to functions, and a function
 * without a value leaves its attribute unanswered. `isClocked` is the shared test behind the clock
 * rate, the timing types and the sample modes. The product must have an analog output record,
 * since `outputOf` dereferences it.
 */
#include "attributeAnswers.h"

namespace nKVHARLEK_1_0 {
namespace {
using tDevice = tReflectedDevice;
const tOutputRecord& outputOf(const tDevice& device) { return *device.product->analogOutput; }

// Rates, in Hz
bool isClocked(const tDevice& device) { return device.product->timebases && outputOf(device).clockDivisor != 0; }
// `isClocked` rules out both missing timebases and a zero divisor before the division. Zero here
// means no clock and is itself an answer.
f64 getClockRate(const tDevice& device) { return isClocked(device) ? device.product->timebases->rate / outputOf(device).clockDivisor : 0.0; }
// The smallest divisor gives the highest rate: 100 MHz / 50 = 2 MHz. Without one the plain clock
// rate is used, and `nonzero` turns its 0.0 into no answer.
std::optional<f64> findMaximumRate(const tDevice& device) {
  const u32 divisor = outputOf(device).sampleClockDivisor.minimum;
  return nonzero(device.product->timebases && divisor ? device.product->timebases->rate / divisor : getClockRate(device));
}
// A minimum in the record takes precedence. Otherwise the carrier's timebase and largest divisor
// decide, not the product's own, and a divisor of zero gives no value.
std::optional<f64> findMinimumRate(const tDevice& device) {
  if (outputOf(device).minimumRate) return *outputOf(device).minimumRate;
  const tProductDescriptor& carrier = *device.carrier;
  const u32 divisor = carrier.analogOutput ? carrier.analogOutput->sampleClockDivisor.maximum : 0;
  return carrier.timebases && divisor ? std::optional(carrier.timebases->rate / divisor) : std::nullopt;
}

// Ranges
template <f64 tLimits::*tLimit>
f64 getRangeLimit(const tDevice& device) {
  const tOutputRecord& output = outputOf(device);
  // Bipolar limits win when the output has both kinds. An output with neither answers 0.
  return output.isBipolar ? output.bipolar.*tLimit : output.isUnipolar ? output.unipolar.*tLimit : 0.0;
}
std::optional<tVector<f64>> listVoltageRanges(const tDevice& device) {  // minimum and maximum of each
  const tOutputRecord& output = outputOf(device);
  if (!hasUsage(listChannels(device, &tChannelTable::analogOutputs), tUsage::kOutputVoltage) || output.references.empty()) return {};
  tVector<f64> pairs;
  // The minimum is a factor of the reference, 0 or -1. References of 5 and 10 on an output with
  // both polarities give 0, 5, 0, 10, then -5, 5, -10, 10.
  const auto add = [&](f64 minimum) {
    for (const f64 reference : output.references) {
      pairs.push_back(minimum * reference);
      pairs.push_back(reference);
    }
  };
  if (output.isUnipolar) add(0);
  if (output.isBipolar) add(-1);
  return pairs;
}
// Needs both a channel that can put out current and a range in the record; the result is a single
// pair.
std::optional<tVector<f64>> listCurrentRanges(const tDevice& device) {
  const tLimits* range = outputOf(device).currentRange;
  if (!hasUsage(listChannels(device, &tChannelTable::analogOutputs), tUsage::kOutputCurrent) || !range) return {};
  return tVector<f64>{range->minimum, range->maximum};
}
// An empty list stays an answer here, unlike with `listUnlessEmpty`.
tVector<f64> listAll(std::span<const f64> values) { return {values.begin(), values.end()}; }

tVector<i32> listOutputWirings(const tDevice& device, const tCIWString& channel, tStatus2& status) {
  return listTerminalConfigurations(needChannel(device, {&tChannelTable::analogOutputs}, channel, status));
}
tVector<i32> listTransferMechanisms(const tDevice& device) {
  // DMA needs channels of its own unless the mechanism is network DMA. With `hasDMA` set and no
  // DMA channels, a product on `kBus` offers polling, interrupts and network DMA, and another one
  // just polling and interrupts.
  const bool hasDMA = outputOf(device).hasDMA, hasDMAChannels = fieldOf(device.product->transfer, &tTransferRecord::dmaChannelCount).value_or(0) != 0;
  const i32 mechanism = getDMAMechanism(device);
  return listOffered({{true, kPolled}, {hasDMA, kInterrupts}, {hasDMA && (hasDMAChannels || mechanism == kNetworkDMA), mechanism}});
}
std::optional<tVector<i32>> listOutputSampleModes(const tDevice& device) {
  // Without a clock the attribute is unanswered; it does not give an empty list.
  return isClocked(device) ? std::optional(listSampleModes(outputOf(device).supportsSinglePoint)) : std::nullopt;
}

// The rows' lambdas must stay free of captures, because they are created from their type alone.
// The output count is read from the carrier, which may lack an output record and then gives no
// answer.
constexpr tAttributeAnswer kAnswers[] = {
    {kDeviceOutputCount, [](const tDevice& device) { return fieldOf(device.carrier->analogOutput, &tOutputRecord::channelCount); }},
    {kDeviceOutputTimingTypes,
     [](const tDevice& device) {
       return listOffered({{true, kOnDemand}, {isClocked(device), kSampleClock}});
     }},
    {kDeviceOutputRate, by<getClockRate>},
    {kDeviceOutputResolution, [](const tDevice& device) { return outputOf(device).resolution; }},
    {kDeviceOutputOffsets, [](const tDevice& device) { return listAll(outputOf(device).offsets); }},
    {kDeviceOutputRangeMagnitudes, [](const tDevice& device) { return listAll(outputOf(device).references); }},
    {kDeviceTypicalOutputRate, [](const tDevice& device) { return nonzero(fieldOf(device.product->typicalRates, &tTypicalRates::output)); }},
    {kDeviceOutputTransferMechanisms, by<listTransferMechanisms>},
    {kDeviceOutputMinimum, by<getRangeLimit<&tLimits::minimum>>},
    {kDeviceOutputMaximum, by<getRangeLimit<&tLimits::maximum>>},
    {kDeviceOutputTriggers,
     [](const tDevice& device) {
       // Built here and not with `listTriggers`, which would put pause first and take a reference
       // trigger into account.
       return listOffered({{outputOf(device).triggers.start, kStartTriggerEvent}, {outputOf(device).triggers.pause, kPauseTrigger}});
     }},
    {kDeviceHasOutputClock, by<isClocked>},
    {kDeviceOutputMaximumRate, by<findMaximumRate>},
    {kDeviceOutputMinimumRate, by<findMinimumRate>},
    {kDeviceOutputVoltageRanges, by<listVoltageRanges>},
    {kDeviceOutputCurrentRanges, by<listCurrentRanges>},
    {kDeviceOutputTerminalConfigurations, by<listOutputWirings>},
    {kDeviceOutputSampleModes, by<listOutputSampleModes>}};
}

constinit const std::span<const tAttributeAnswer> kAnalogOutputAnswers{kAnswers};
}
