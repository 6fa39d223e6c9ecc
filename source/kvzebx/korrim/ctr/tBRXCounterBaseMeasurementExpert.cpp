/*
 * Fills in what the kinds of counter measurement have in common and leaves the rest to derived
 * classes. Building starts from a record with unused inputs zeroed, which the derived class
 * completes through a settings builder. Helpers turn the expected range into Hz and derive from it
 * the default divisor, measurement time and timeout. Times are rounded up to whole timebase ticks
 * and written back as coerced values, so that the attributes show what the counter really uses.
 * For reading, raw words are selected from the sample and can be masked by the module's status.
 */
#include "tBRXCounterBaseMeasurementExpert.h"
#include <bit>
#include "attributeStates.h"

namespace nKVOVX100 {
namespace {
constexpr f64 kTimeoutMargin = 1.5;        // times what the slowest expected signal needs
constexpr f64 kShortestOpenTimeout = 5.0;  // s; where the signal may be as slow as it likes
constexpr f64 kOpenTimeoutPeriods = 10.0;  // of the fastest signal, in the same case
constexpr f64 kOnDemandRate = 1000.0;      // Hz; stands in for the sample rate
constexpr f64 kAveragedShare = 0.1;        // of a sample period, that the divided fastest signal takes
constexpr u32 kLargestDefaultDivisor = 65535;

tCICounterRecord makeBlankRecord() {  // a module takes 0 for all that a measurement doesn't use
  tCICounterRecord record;
  record.first = record.second = record.third = {.logicLevel = 0, .filter = 0};
  record.resetLogicLevel = record.resetSelect = record.resetFilter = record.decoding = record.indexPhase = 0;
  return record;
}

u64 statusBitOf(u32 counter) {
  constexpr u32 kFirstValidBit = 12, kBitsPerCounter = 7;
  constexpr u32 kHalf = 32;  // the two halves of the status arrive exchanged
  // Counter 0 has bit 12, which the exchange moves to 44. Counter 3 has bit 33, and 33 + 32 = 65
  // wraps around to bit 1, which is why this rotates instead of shifting.
  return std::rotl(u64{1}, static_cast<int>(kFirstValidBit + kBitsPerCounter * counter + kHalf));
}
}

tCICounterRecord tBRXCounterBaseMeasurementExpert::buildCounterSettings(const tCounterTiming& timing, tStatus2& status) {
  tCICounterRecord record = makeBlankRecord();
  if (status.isFatal()) return record;
  // Here the field holds the counter's number on its module, whereas the chassis's records hold a
  // slot in it.
  record.slotIndex = context.counter;
  tCounterSettingsBuilder builder(context.module.device, context.terminals, getTimebaseRate());
  buildMeasurementSettings(record, builder, timing, status);
  hasSingleEndedInput = builder.hasSingleEndedInput();

  tMeasurementChannelAttributes& channel = context.channel;
  if (channel.minimum.getValue(status) > channel.maximum.getValue(status))
    tError(kErrorMinimumNotBelowMaximum).conflicting(channel.minimum, kUsageValue).conflicting(channel.maximum, kUsageValue).raise(status);
  return record;
}

iInputExpression* tBRXCounterBaseMeasurementExpert::getInputMaskingExpression(iInputExpression* data, iInputExpression* statusChannel,
                                                                              tStatus2& status) {
  if (context.channel.readingMode.getValue(status) != kReadWithStatus || status.isFatal()) return nullptr;
  counterStatus.selector = statusBitOf(context.counter);
  counterStatus.input = statusChannel;
  // A width beyond the range of `i32` is limited to its maximum, as it would otherwise turn
  // negative.
  masking.maskWidth = saturateTo<i32>(context.channel.maskWidth.getValue(status));
  masking.data = data;
  // Both expressions are members, so a further call rewires the ones that were returned before.
  masking.counterStatus = &counterStatus;
  return &masking;
}

auto tBRXCounterBaseMeasurementExpert::getExpectedFrequencyRange(i32 units, tStatus2& status) -> tFrequencyRange {
  const f64 minimum = context.channel.minimum.getValue(status), maximum = context.channel.maximum.getValue(status);
  // Limits swap places, as the longest period is the lowest frequency: 0.001 to 0.1 s become 10 to
  // 1000 Hz. Ticks work alike: at 1 MHz, 100 to 1000 ticks become 1000 to 10000 Hz.
  if (units == kSeconds) return {1 / maximum, 1 / minimum};
  if (units == kTicks) return {getTimebaseRate() / maximum, getTimebaseRate() / minimum};
  return {minimum, maximum};
}

void tBRXCounterBaseMeasurementExpert::setDefaultTerminal(tCounterInput& input, tTerminalList list, tStatus2& status) {
  const std::span<const char* const> names = context.module.product->counters->terminals[list];
  tCIWString terminal;
  if (context.counter < names.size()) context.terminals.qualifyTerminal(context.module.device, names[context.counter], terminal, status);
  input.terminal.setAllValues(terminal, status);
}

u32 tBRXCounterBaseMeasurementExpert::quantize(tAttribute<f64>& attribute, f64 seconds, tStatus2& status) const {
  // Rounding up keeps a time from getting shorter than asked: 2.5 µs at 1 MHz become 3 ticks, and
  // the attribute then reads 3 µs.
  const u32 ticks = ceilToU32(getTimebaseRate() * seconds);
  attribute.setCoercedValue(ticks / getTimebaseRate(), status);
  return ticks;
}

// A rate or an expected minimum of 0 gives infinite times here and below, and 0 / 0 no number: `fmax` and the conversions take both.
void tBRXCounterBaseMeasurementExpert::setInterval(tCICounterRecord& record, tInterval& interval, i32 units, const tCounterTiming& timing,
                                                   tStatus2& status) {
  const tFrequencyRange expected = getExpectedFrequencyRange(units, status);
  // The periods of the fastest signal in a tenth of a sample period: 1 MHz sampled at 1 kHz gives
  // 100, the default divisor. Slow signals get at least 1.
  const f64 periods = expected.maximum * kAveragedShare / (timing.isOnDemand ? kOnDemandRate : timing.sampleRate);
  if (!isSetByUser(interval.divisor)) interval.divisor.setCoercedValue(std::min(roundToU32(std::fmax(periods, 1.0)), kLargestDefaultDivisor), status);
  record.divisor = interval.divisor.getValue(status);

  // On demand, one period of the slowest signal; otherwise two thirds of a sample period, about
  // 667 µs at 1 kHz, so that the measurement ends before the next sample.
  const f64 defaultTime = timing.isOnDemand ? 1 / expected.minimum : 2 / (3 * timing.sampleRate);
  record.measurementTime = quantize(interval.time, isSetByUser(interval.time) ? interval.time.getRequestedValue() : defaultTime, status);
}

void tBRXCounterBaseMeasurementExpert::setTimeout(tCICounterRecord& record, const tInterval* interval, i32 units, const tCounterTiming& timing,
                                                  tStatus2& status) {
  f64 timeout = context.channel.timeout.getRequestedValue();
  if (!isSetByUser(context.channel.timeout)) {
    const tFrequencyRange expected = getExpectedFrequencyRange(units, status);
    const f64 longestPeriod = kTimeoutMargin / expected.minimum;
    // A minimum of 10 Hz gives 0.15 s, or a sample period if that is longer. With a minimum of 0
    // there is no longest period: a fastest signal of 1 Hz then gives 10 s, and faster ones no
    // less than 5 s.
    timeout = expected.minimum > 0 ? std::fmax(longestPeriod, 1 / timing.sampleRate)
                                   : std::fmax(kShortestOpenTimeout, kOpenTimeoutPeriods / expected.maximum);
    // A divisor set by the user makes the counter wait for that many periods: 10 Hz and 4 need 4 *
    // 0.15 = 0.6 s. Defaults don't lengthen the timeout.
    if (interval && isSetByUser(interval->divisor)) timeout = std::fmax(timeout, longestPeriod * interval->divisor.getRequestedValue());
    if (interval && isSetByUser(interval->time)) timeout = std::fmax(timeout, kTimeoutMargin * interval->time.getRequestedValue());
  }
  record.timeout = quantize(context.channel.timeout, timeout, status);
  record.isDataMasked = context.channel.readingMode.getValue(status) == kReadWithStatus;
}

u32 tBRXCounterBaseMeasurementExpert::setDecoding(tCICounterRecord& record, i32 encoderType) {
  // An encoder type other than X4 and X2 counts as X1. The code doubles as the exponent of the
  // counts in one pulse, so the shift depends on the codes' values.
  record.decoding = encoderType == kDecodeX4 ? kCodeX4 : encoderType == kDecodeX2 ? kCodeX2 : kCodeX1;
  return 1u << record.decoding;
}

iInputExpression* tBRXCounterBaseMeasurementExpert::selectWord(u32 index, tWordFormat format, const tInputDataSpecification& sample) {
  tInputDataSpecification& word = words[index];
  word.setStreamPrimitiveID(sample.getStreamPrimitiveID());
  // Word 1 lies 4 bytes behind word 0. Each index has its own specification, so an expression can
  // use both words at once.
  word.setSampleByteOffset(sample.getSampleByteOffset() + index * sizeof(u32));
  word.setRawSampleFormat(format);
  return &word;
}
}
