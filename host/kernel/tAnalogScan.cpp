/*
 * Turns simulated input signals into the raw codes of an analog input frame. `collect` lays out
 * one converter for each channel and reads its range, resolution and correction words from the
 * settings; `findSteps` then gives the volts of one code, `takeInputs` the signals, and `convert`
 * writes the codes into a frame. The first two have to run in this order before `convert`, since a
 * converter without a step gives 0.
 */
#include "tAnalogScan.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include "kernel/simulatedProducts.h"

namespace nHostTest {
namespace {
const tKernelSupervisor* findSupervisor(const tSimulatedHost& host, u64 id) {
  const auto found = std::ranges::find(host.supervisors, id, &tKernelSupervisor::getID);
  return found == host.supervisors.end() ? nullptr : *found;
}

// Of a front end: the primitive that knows its slot and its converter.
const tKernelSupervisor* findMisc(const tSimulatedHost& host, const tKernelSupervisor& frontEnd) {
  return findSupervisor(host, frontEnd.getMarked("misc", kAllOnes));
}

const tKernelSupervisor* findFrontEnd(const tSimulatedHost& host, const tKernelSupervisor& subsystem, u64 slot) {
  for (const u64 id : subsystem.getAllMarked("frontEnd")) {
    const tKernelSupervisor* frontEnd = findSupervisor(host, id);
    const tKernelSupervisor* misc = frontEnd ? findMisc(host, *frontEnd) : nullptr;
    if (misc && misc->getIndex() == slot) return frontEnd;
  }
  return nullptr;
}

// The places of a slot's records, by their input codes. The chassis numbers the inputs in its own way, but in the same order.
// Where a bank measures an input against itself, that record stands first in both lists.
std::vector<std::size_t> rankRecords(const tKernelSupervisor& owner, u64 slot, std::size_t leadingCount) {
  const std::span codes = owner.getAllMarked("positive"), slots = owner.getAllMarked("slot");
  std::vector<std::size_t> places;
  for (std::size_t place = 0; place < codes.size(); ++place)
    if (slots[place] == slot) places.push_back(place);
  // Codes 5, 1, 3 at places 0, 1, 2 give the order 1, 2, 0; with a leading count of 1, place 0
  // stays first. The same rank in two lists then means the same input.
  std::ranges::stable_sort(std::span(places).subspan(std::min(leadingCount, places.size())), {}, [&](std::size_t place) { return codes[place]; });
  return places;
}
}

void tAnalogScan::collect(const tSimulatedHost& host, const tKernelSupervisor& subsystem) {
  const std::span slots = subsystem.getAllMarked("slot"), adaptors = subsystem.getAllMarked("adaptorSlots");
  if (slots.empty() || adaptors.size() != 2) return;
  sampleWidth = static_cast<u32>(subsystem.getMarked("sampleWidth"));
  const u64 firstSegmentSlots = adaptors[subsystem.getMarked("segment") == 0 ? 0 : 1];

  u32 offset = 0;
  bool wasInFirstSegment = true;
  for (std::size_t place = 0; place < slots.size(); ++place, offset += sampleWidth) {
    const bool isInFirstSegment = firstSegmentSlots >> slots[place] % 32 & 1;
    // A change of segment starts at a multiple of 4 bytes: three samples of 3 bytes end at 9, so
    // the next begins at 12.
    if (std::exchange(wasInFirstSegment, isInFirstSegment) != isInFirstSegment) offset = (offset + 3) & ~3u;

    tConverter converter;
    if (const tKernelSupervisor* frontEnd = findFrontEnd(host, subsystem, slots[place])) {
      const std::size_t leadingCount = frontEnd->getMarked("positive") == frontEnd->getMarked("negative");
      const auto ofChassis = rankRecords(subsystem, slots[place], leadingCount), ofBank = rankRecords(*frontEnd, 0, leadingCount);
      const std::size_t rank = std::ranges::find(ofChassis, place) - ofChassis.begin();
      // A channel without a match keeps its default converter, so that it still takes up its bytes
      // and later channels stay in place.
      if (rank < ofBank.size()) converter = describe(host, *frontEnd, ofBank[rank]);
    }
    converter.offset = offset;
    converters.push_back(std::move(converter));
  }
}

tAnalogScan::tConverter tAnalogScan::describe(const tSimulatedHost& host, const tKernelSupervisor& frontEnd, std::size_t record) {
  enum tDecimal : std::size_t { kMinimum, kMaximum, kExcitation, kDecimalCount };
  const auto read = [&](tDecimal which) {
    // Three decimals stand in a row for each record: the maximum of record 2 is at place 7. The
    // casts bring back the signs; mantissa 25 with exponent -1 gives 2.5.
    const std::size_t place = record * kDecimalCount + which;
    return static_cast<i32>(frontEnd.getAllMarked("mantissa")[place]) * std::pow(10.0, static_cast<i16>(frontEnd.getAllMarked("exponent")[place]));
  };
  tConverter converter{.bank = frontEnd.getDevice(), .range = read(kMaximum) - read(kMinimum), .excitation = read(kExcitation)};
  if (const u64 bits = findMisc(host, frontEnd)->getMarked("resolution"); bits > 0 && bits < converter.bits) converter.bits = static_cast<u32>(bits);
  converter.inputCode = static_cast<u32>(frontEnd.getAllMarked("positive")[record]);

  const std::span counts = frontEnd.getAllMarked("wordCount");
  if (counts[record] >= 2) {
    // Records may have different numbers of words, so the start is the sum of the counts before:
    // with 2, 0, 2 record 2 starts at word 2.
    const std::span words = frontEnd.getAllMarked("word").subspan(std::accumulate(counts.begin(), counts.begin() + record, std::size_t{0}));
    converter.offsetWord = static_cast<u32>(words[0]);
    converter.gainWord = static_cast<u32>(words[1]);
  }
  return converter;
}

void tAnalogScan::findSteps() {
  for (tConverter& converter : converters) {
    const tSimulatedProduct* product = findSimulatedProduct(&tSimulatedProduct::bankNumber, tSimulatedHost::findProductNumber(converter.bank));
    f64 span = product && product->codeSpan != 0 ? product->codeSpan : converter.range;
    if (product && product->hasRatioRanges) span *= converter.excitation;
    // The codes have one step less between them than their number: 20 V at 16 bits give 20 /
    // 65535, about 0.000305 V.
    converter.step = span / ((1u << converter.bits) - 1);
  }
}

void tAnalogScan::takeInputs(tSimulatedHost& host) {
  for (tConverter& converter : converters) {
    if (converter.bank.isNull()) continue;
    const auto& inputs = host.modules[converter.bank].inputs;
    const auto found = inputs.find(converter.inputCode);
    // An input with no entry any more goes back to the default, so that a removed signal does not
    // live on.
    converter.input = found != inputs.end() ? found->second : tSimulatedInput();
  }
}

i32 tAnalogScan::tConverter::getCode(f64 seconds) const {
  constexpr f64 kNominalOffset = 8388608, kOffsetWeight = 11184810 / kNominalOffset, kNominalGain = 5592405;
  if (step == 0) return 0;
  f64 code = (input.slope * (input.signal ? input.signal(seconds) : 0) + input.intercept) / step;
  if (offsetWord != 0 || gainWord != 0) code = (code - (offsetWord - kNominalOffset) * kOffsetWeight) * gainWord / kNominalGain;
  const f64 limit = 1u << (bits - 1);
  // With a span of 20 V and 16 bits, 10 V gives 32767.5, which rounds to 32768 and is cut to
  // 32767. NaN has to be caught first, as its cast to an integer is undefined.
  return std::isnan(code) ? 0 : static_cast<i32>(std::clamp(std::round(code), -limit, limit - 1));
}

void tAnalogScan::convert(f64 seconds, std::span<u8> frame) const {
  std::ranges::fill(frame, 0);
  for (const tConverter& converter : converters) {
    const i64 code = converter.getCode(seconds);
    // Lowest byte first, with the sign carried on: -2 in 3 bytes is FE FF FF. The limit of 8 keeps
    // the shift below 64 bits.
    for (u32 i = 0; i < std::min(sampleWidth, 8u) && converter.offset + i < frame.size(); ++i)
      frame[converter.offset + i] = static_cast<u8>(code >> 8 * i);
  }
}
}
