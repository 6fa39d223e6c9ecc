/*
 * Turns expression trees into scalers that convert samples between the caller's values and the raw
 * codes in frames. Each createScaler builds the scalers of its inputs and wraps them, and the
 * outer scaler owns the inner ones. On input, the wrapped scaler fills the values first and the
 * formula then reworks them; on output, the formula runs first and its results are handed on
 * towards the frames. Sample formats are resolved to C++ types outside the sample loops. Errors
 * travel in the status, and a null input is reported while the chain is built.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <memory>
#include "kvqyel/expressions.h"

namespace nKVQYRL100 {
namespace {
constexpr char kComponent[] = "kvrvtfu";
constexpr i32 kOutsideLimits = -200077;
constexpr i32 kCodesTooWide = -299004;  // a code of this host alone
// The buffers sit on the stack, 2 KiB for 8-byte values, so their size has to stay modest.
constexpr u64 kChunk = 256;             // samples that scalers with values of their own hold at a time

// A view without ownership. A const column can still write its samples, since only the pointer and
// stride are const. With offset 4 and stride 12, index 2 lies at byte 28 of the base.
struct tColumn {  // one channel's samples: values or codes
  u8* first;
  u64 stride;
  tColumn(void* base, u64 stride, u64 offset = 0) : first(static_cast<u8*>(base) + offset), stride(stride) {}
  u8* at(u64 index) const { return first + index * stride; }
  template <class T>
  T get(u64 index) const {  // frames are not aligned
    T value;
    std::memcpy(&value, at(index), sizeof(T));
    return value;
  }
  template <class T>
  void set(u64 index, T value) const {
    std::memcpy(at(index), &value, sizeof(T));
  }
};

template <class tTo, class tFrom>
tTo convert(tFrom value) {
  if constexpr (std::is_floating_point_v<tFrom> && std::is_integral_v<tTo>) {  // to the nearest code of the format; a NaN to 0
    // For u64 the highest value is not exact in f64 and becomes 2^64, one too many. Hence the >=
    // below, which catches it before a cast that would be undefined.
    constexpr tFrom lowest = std::numeric_limits<tTo>::min(), highest = static_cast<tFrom>(std::numeric_limits<tTo>::max());
    // Rounds by the current mode, by default to the even neighbour on a tie: 2.5 gives 2 and 3.5
    // gives 4. For i16, 40000 then ends at 32767.
    const tFrom nearest = std::nearbyint(value);
    if (std::isnan(nearest)) return 0;
    if (nearest <= lowest) return std::numeric_limits<tTo>::min();
    if (nearest >= highest) return std::numeric_limits<tTo>::max();
    return static_cast<tTo>(nearest);
  } else {
    // Integers are not limited here: a u16 of 40000 becomes -25536 as i16. Callers that must not
    // wrap have to check first.
    return static_cast<tTo>(value);
  }
}

// Both run `step` with a value of the format's type.
template <class tStep>
void withCodeType(i32 rawSampleFormat, tStatus2& status, const tStep& step) {
  // The value handed over only carries its type. The step is compiled once per type, so the loop
  // inside it needs no switch per sample.
  switch (rawSampleFormat) {
    case 1:
      return step(u8());
    case 2:
      return step(i8());
    case 3:
      return step(u16());
    case 4:
      return step(i16());
    case 5:
    case 7:
      return step(u32());
    case 6:
      return step(i32());
    case 8:
      return step(u64());
    default:
      status.setCode(kStatusNotSupportedValue, kComponent);
  }
}
// The same idea for the caller's side. Line states and raw u32 share a type, so a step that treats
// them differently must look at the format itself.
template <class tStep>
void withValueType(iScaler::tScaledDataFormat format, tStatus2& status, const tStep& step) {
  switch (format) {
    case iScaler::kScaledF64:
      return step(f64());
    case iScaler::kRawI16:
      return step(i16());
    case iScaler::kRawI32:
      return step(i32());
    case iScaler::kLineStatesU32:
    case iScaler::kRawU32:
      return step(u32());
    case iScaler::kRawU64:
      return step(u64());
    default:
      status.setCode(kStatusNotSupportedValue, kComponent);
  }
}

template <class tStep>
void inChunks(u64 sampleCount, tStatus2& status, const tStep& step) {
  // 600 samples run as (0, 256), (256, 256) and (512, 88); no samples run no step. After a fatal
  // status no further chunk starts, but the earlier ones stay written.
  for (u64 first = 0; first < sampleCount && !status.isFatal(); first += kChunk) step(first, std::min(sampleCount - first, kChunk));
}

struct tCodePlace {  // of a channel in the frames
  u32 byteOffset;
  i32 rawSampleFormat;

  // Runs `step` with the column of the channel's codes and a value of their type.
  template <class tStep>
  void withCodes(void* frames, u32 frameSize, tStatus2& status, const tStep& step) const {
    // A chain that has already failed leaves frames and values untouched from here on.
    if (status.isFatal()) return;
    withCodeType(rawSampleFormat, status, [&](auto codeType) {
      // One check covers each frame, as they have the same size. The sum is made in 64 bits so
      // that a large offset cannot wrap: a 4-byte code at offset 6 needs frames of at least 10
      // bytes.
      if (u64{byteOffset} + sizeof codeType > frameSize)
        status.setCode(kStatusOverflow, kComponent);
      else
        step(tColumn(frames, frameSize, byteOffset), codeType);
    });
  }
};

class tDataScaler : public iScaler {  // the channel's codes in the frames
 public:
  tDataScaler(tCodePlace place, bool isOutput) : place(place), isOutput(isOutput) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32, u64 sampleCount, tScaledDataFormat format, tStatus2& status) override {
    place.withCodes(frames, frameSize, status, [&]<class tCode>(const tColumn codes, tCode) {
      // `convert` would wrap a wider code into i16 silently, so this combination is refused before
      // a value is written. Writing i16 values into wider codes goes through.
      if (!isOutput && format == kRawI16 && sizeof(tCode) > sizeof(i16)) return void(status.setCode(kCodesTooWide, kComponent));
      withValueType(format, status, [&]<class tValue>(tValue) {
        const tColumn scaled(values, valueStride);
        // The direction is fixed outside the loops, which leaves one conversion per sample inside.
        if (isOutput)
          for (u64 i = 0; i < sampleCount; ++i) codes.set(i, convert<tCode>(scaled.get<tValue>(i)));
        else
          for (u64 i = 0; i < sampleCount; ++i) scaled.set(i, convert<tValue>(codes.get<tCode>(i)));
      });
    });
  }

 protected:
  tCodePlace place;

 private:
  bool isOutput;
};

// A straight line over the codes of an input, in one pass: nearly every analog sample goes this way.
class tCalibratedCodeScaler : public tDataScaler {
 public:
  struct tLine {
    f64 offset, gain;
  };
  tCalibratedCodeScaler(tCodePlace place, tLine line) : tDataScaler(place, false), line(line) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    // Raw formats want the codes without the line, which is what the base class delivers.
    if (format != kScaledF64) return tDataScaler::scale(values, valueStride, frames, frameSize, zero, sampleCount, format, status);
    place.withCodes(frames, frameSize, status,
                    [&]<class tCode>(tColumn codes, tCode) { apply<tCode>(line, codes, tColumn(values, valueStride), sampleCount); });
  }

 private:
  // All by value: what the loop reached through a pointer, it would have to load again after each store.
  template <class tCode>
  static void apply(tLine line, tColumn codes, tColumn scaled, u64 sampleCount) {
#pragma GCC unroll 4
    // With gain 0.5 and offset 1, code 10 becomes 6. Integer codes are widened to f64 before the
    // multiplication, so it cannot overflow in the code's type.
    for (u64 i = 0; i < sampleCount; ++i) scaled.set(i, line.gain * static_cast<f64>(codes.get<tCode>(i)) + line.offset);
  }
  tLine line;
};

template <class tFormula>
class tInputScaler : public iScaler {  // formula(value)
 public:
  tInputScaler(std::unique_ptr<iScaler> input, tFormula formula) : input(std::move(input)), formula(std::move(formula)) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    // The input writes straight into the caller's values, which then serve as the formula's
    // arguments; no buffer is needed.
    input->scale(values, valueStride, frames, frameSize, zero, sampleCount, format, status);
    // The formula holds for scaled values only. In the raw formats the input's codes pass
    // unchanged.
    if (status.isFatal() || format != kScaledF64) return;
    const tColumn scaled(values, valueStride);
    for (u64 i = 0; i < sampleCount; ++i) scaled.set(i, f64{formula(scaled.get<f64>(i))});
  }

 private:
  std::unique_ptr<iScaler> input;
  tFormula formula;
};

template <bool takesCodes, class tFormula>
class tPairScaler : public iScaler {  // formula(left, right); codes: those of the left input, unless the formula takes them
 public:
  tPairScaler(std::unique_ptr<iScaler> left, std::unique_ptr<iScaler> right, tFormula formula)
      : left(std::move(left)), right(std::move(right)), formula(std::move(formula)) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    // The left input fills the whole of the caller's values, while the right one goes chunk by
    // chunk into `others`.
    left->scale(values, valueStride, frames, frameSize, zero, sampleCount, format, status);
    // Without takesCodes the right input is not even asked for a raw format, and the left codes
    // are the result.
    if (status.isFatal() || (!takesCodes && format != kScaledF64)) return;
    const tColumn scaled(values, valueStride), raw(frames, frameSize);
    withValueType(format, status, [&](auto valueType) {
      using tValue = decltype(valueType);
      f64 others[kChunk];
      inChunks(sampleCount, status, [&](u64 first, u64 count) {
        // raw.at(first) moves the frames along with the chunk, so both arguments come from the
        // same sample. The right side is f64 whatever the caller's format is.
        right->scale(others, sizeof(f64), raw.at(first), frameSize, zero, count, kScaledF64, status);
        if (status.isFatal()) return;
        // The left value keeps the caller's type, so a formula that takes codes can work on whole
        // integers; the result is cast back to that type.
        for (u64 i = 0; i < count; ++i) scaled.set(first + i, static_cast<tValue>(formula(scaled.get<tValue>(first + i), others[i])));
      });
    });
  }

 private:
  std::unique_ptr<iScaler> left, right;
  tFormula formula;
};

// Takes one counter's part out of the status word of its module.
class tCounterStatusScaler : public iScaler {
 public:
  tCounterStatusScaler(std::unique_ptr<iScaler> input, u64 selector) : input(std::move(input)), selector(selector) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    const tColumn scaled(values, valueStride), raw(frames, frameSize);
    withValueType(format, status, [&](auto valueType) {
      u64 words[kChunk];
      inChunks(sampleCount, status, [&](u64 first, u64 count) {
        // The words are fetched as raw u64 whatever the caller asked for, because the selector is
        // tested against the unscaled bits.
        input->scale(words, sizeof(u64), raw.at(first), frameSize, zero, count, kRawU64, status);
        if (status.isFatal()) return;
        // Every selected bit has to be set: with selector 6, word 7 gives 1 and word 4 gives 0.
        // The result is 1 or 0 in the caller's type, which suits the test for 1.0 in the masking
        // scaler.
        for (u64 i = 0; i < count; ++i) scaled.set(first + i, static_cast<decltype(valueType)>((words[i] & selector) == selector));
      });
    });
  }

 private:
  std::unique_ptr<iScaler> input;
  u64 selector;
};

template <class T, class tFormula>
class tOutputScaler : public iScaler {  // hands formula(value, status) on; T: f64, or u32 for line states, which become a port's image. Codes pass
 public:
  tOutputScaler(std::unique_ptr<iScaler> next, tFormula formula) : next(std::move(next)), formula(std::move(formula)) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    // A format that the formula is not made for goes on with the caller's values as they are.
    if (format != (std::is_same_v<T, f64> ? kScaledF64 : kLineStatesU32)) {
      next->scale(values, valueStride, frames, frameSize, zero, sampleCount, format, status);
      return;
    }
    const tColumn scaled(values, valueStride), raw(frames, frameSize);
    inChunks(sampleCount, status, [&](u64 first, u64 count) {
      T results[kChunk];  // the caller's values stay
      // The formula may set the status. If that is fatal, the data and line scalers further on
      // write nothing for this chunk.
      for (u64 i = 0; i < count; ++i) results[i] = formula(scaled.get<T>(first + i), status);
      // After the formula the bits stand as in a port, so line states are handed on as kRawU32;
      // under the old format the next scaler would order them by line again.
      next->scale(results, sizeof(T), raw.at(first), frameSize, zero, count, format == kLineStatesU32 ? kRawU32 : format, status);
    });
  }

 private:
  std::unique_ptr<iScaler> next;
  tFormula formula;
};

// These take over the inputs: null and -50004 when one is missing. Formulas are moved, so that their lists need no memory again.
std::unique_ptr<iScaler> own(iScaler* input, tStatus2& status) {
  if (!input) status.setCode(kStatusNullReference, kComponent);
  return std::unique_ptr<iScaler>(input);
}
template <class tFormula>
iScaler* scaleInput(iScaler* input, tStatus2& status, tFormula formula) {
  // Ownership is taken before anything is allocated, so the input is freed even if no scaler comes
  // about.
  auto owned = own(input, status);
  return newObject<tInputScaler<tFormula>>(status, std::move(owned), std::move(formula));
}
template <bool takesCodes = false, class tFormula>
iScaler* scalePair(iScaler* left, iScaler* right, tStatus2& status, tFormula formula) {
  // Both are taken over before the new object is made: if one is null, the other is still
  // released.
  auto ownedLeft = own(left, status), ownedRight = own(right, status);
  return newObject<tPairScaler<takesCodes, tFormula>>(status, std::move(ownedLeft), std::move(ownedRight), std::move(formula));
}
template <class T, class tFormula>
iScaler* scaleOutput(iScaler* next, tStatus2& status, tFormula formula) {
  auto owned = own(next, status);
  return newObject<tOutputScaler<T, tFormula>>(status, std::move(owned), std::move(formula));
}

// One line's place on both sides: its bit in the image of the ports and its bit in the channel's
// value.
struct tBitMove {
  u32 portBit, valueBit;
};
using tBitMoves = tVector<tBitMove>;

// Where the lines of the ports stand in the channel's value, port by port, from a port's lowest line on.
tBitMoves placeLines(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets, const tVector<u8>& shifts,
                     tStatus2& status) {
  tBitMoves moves;
  // One mask per port is required, and shifts are either absent or one per port.
  bool fits = masks.size() == ports.size() && (shifts.empty() || shifts.size() == ports.size());
  for (std::size_t port = 0; fits && port < ports.size(); ++port)
    for (u32 line = 0; line < 8; ++line) {
      if (!(masks[port] >> line & 1)) continue;
      const u64 portBit = u64{ports[port]} * 8 + line + (shifts.empty() ? 0 : shifts[port]);
      // Both bits must be below 32, since they become shift counts on a u32. Each line also needs
      // an entry in lineOffsets; surplus entries are ignored.
      fits = fits && portBit < 32 && moves.size() < lineOffsets.size() && lineOffsets[moves.size()] < 32;
      // moves.size() is the number of lines placed so far, so it picks the offset that belongs to
      // this line.
      if (fits) moves.push_back({static_cast<u32>(portBit), lineOffsets[moves.size()]});
    }
  if (!fits) status.setCode(kStatusOverflow, kComponent);
  moves.checkAllocation(status);
  return moves;
}

// Moves the bits of a channel's lines to their places in the value of a port.
class tPortInputScaler : public iScaler {
 public:
  tPortInputScaler(std::unique_ptr<iScaler> input, tBitMoves moves) : input(std::move(input)), moves(std::move(moves)) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    // The input is asked for the port image, because the moves count in port bits and not in the
    // order of lines.
    input->scale(values, valueStride, frames, frameSize, zero, sampleCount, format == kLineStatesU32 ? kRawU32 : format, status);
    if (status.isFatal() || format != kLineStatesU32) return;
    const tColumn scaled(values, valueStride);
    for (u64 i = 0; i < sampleCount; ++i) {
      const u32 ports = scaled.get<u32>(i);
      u32 value = 0;
      // The value is built up from 0, so port bits without a move drop out. With a move from 10 to
      // 1, a set port bit 10 shows as value 2.
      for (const tBitMove& move : moves) value |= (ports >> move.portBit & 1) << move.valueBit;
      scaled.set(i, value);
    }
  }

 private:
  std::unique_ptr<iScaler> input;
  tBitMoves moves;
};

class tLineScaler : public iScaler {  // each line's bit in the frame; all others stay
 public:
  tLineScaler(tVector<u32> bitOffsets, u32 portStart, bool isOutput) : bitOffsets(std::move(bitOffsets)), portStart(portStart), isOutput(isOutput) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32, u64 sampleCount, tScaledDataFormat format, tStatus2& status) override {
    if (status.isFatal()) return;
    // Checked once before the loop, so gather and scatter can index the frame without a test per
    // sample.
    if (std::any_of(bitOffsets.begin(), bitOffsets.end(), [=](u32 bit) { return bit / 8 >= frameSize; })) {
      status.setCode(kStatusOverflow, kComponent);
      return;
    }
    const tColumn scaled(values, valueStride), raw(frames, frameSize);
    withValueType(format, status, [&](auto valueType) {
      using tValue = decltype(valueType);
      for (u64 i = 0; i < sampleCount; ++i)
        if (isOutput)
          scatter(convert<u32>(scaled.get<tValue>(i)), raw.at(i), format);
        else
          scaled.set(i, convert<tValue>(gather(raw.at(i), format)));
    });
  }

 private:
  u32 maskInValue(std::size_t line, tScaledDataFormat format) const {  // 0: beyond the first port's image
    // In the raw format a line keeps its place relative to the first port: bit offset 19 with
    // portStart 16 is bit 3, mask 8. Otherwise line n takes bit n. A line below portStart wraps to
    // a large number and so gets mask 0 too.
    const std::size_t bit = format == kRawU32 ? bitOffsets[line] - portStart : line;
    return bit < 32 ? 1u << bit : 0;
  }
  u32 gather(const u8* frame, tScaledDataFormat format) const {
    u32 value = 0;
    // Bit offset 19 is bit 3 of byte 2. Lines that are low add nothing, as the value starts from
    // 0.
    for (std::size_t line = 0; line < bitOffsets.size(); ++line)
      if (frame[bitOffsets[line] / 8] >> bitOffsets[line] % 8 & 1) value |= maskInValue(line, format);
    return value;
  }
  void scatter(u32 value, u8* frame, tScaledDataFormat format) const {
    for (std::size_t line = 0; line < bitOffsets.size(); ++line) {
      const u32 mask = 1u << bitOffsets[line] % 8;
      u8& byte = frame[bitOffsets[line] / 8];
      // Changes this one bit and keeps the rest of the byte, which may hold lines of other
      // channels.
      byte = static_cast<u8>(value & maskInValue(line, format) ? byte | mask : byte & ~mask);
    }
  }

  tVector<u32> bitOffsets;
  u32 portStart;  // bit offset of the first port's line 0
  bool isOutput;
};

iScaler* splitOutput(tBitMoves moves, iScaler* output, tStatus2& status) {
  // The reverse of tPortInputScaler: value bits go to port bits. Port bits without a move go out
  // as 0.
  return scaleOutput<u32>(output, status, [moves = std::move(moves)](u32 value, tStatus2&) {
    u32 ports = 0;
    for (const tBitMove& move : moves) ports |= (value >> move.valueBit & 1) << move.portBit;
    return ports;
  });
}
}

iScaler* tScalerFactory::createSoftwareQuarterBridgeCompletionScaler(f64 nominalResistance, iScaler* input, tStatus2& status) {
  // With 350 ohms nominal, x = 350 gives 0 and x = 1050 gives -0.25. A negative x is given the
  // result for x = 0, which is 0.5.
  return scaleInput(input, status, [=](f64 x) { return x < 0.0 ? 0.5 : nominalResistance / (nominalResistance + x) - 0.5; });
}
iScaler* tScalerFactory::createCounterStatusScaler(u64 statusSelector, iScaler* counterStatus, tStatus2& status) {
  auto owned = own(counterStatus, status);
  return newObject<tCounterStatusScaler>(status, std::move(owned), statusSelector);
}
iScaler* tScalerFactory::createInputMaskingScaler(i32 maskWidth, iScaler* data, iScaler* counterStatus, tStatus2& status) {
  // A negative width counts as 0. The second input must be exactly 1.0 for a sample to count as
  // valid.
  return scalePair<true>(data, counterStatus, status, [width = std::max(maskWidth, 0)](auto value, f64 isValid) {
    using tValue = decltype(value);
    // With width 4, 21.5 becomes 5.5, where `fmod` does for scaled values what the bit mask does
    // for codes: 21 & 15 is 5. An invalid sample is NaN here but 0 as a code, since integers have
    // no NaN. Widths from 64 on skip the mask, because a shift by 64 is undefined.
    if constexpr (std::is_same_v<tValue, f64>)  // scaled values keep their fraction
      return isValid == 1.0 ? std::fmod(value, std::ldexp(1.0, width)) : std::numeric_limits<f64>::quiet_NaN();
    else
      return isValid != 1.0 ? 0 : width >= 64 ? u64(value) : u64(value) & ((u64{1} << width) - 1);
  });
}
iScaler* tScalerFactory::createPortSplittingDIScaler(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets,
                                                     iScaler* input, tStatus2& status) {
  auto owned = own(input, status);
  // The empty list stands for no shifts, so each line stays at its natural bit in the port.
  return newObject<tPortInputScaler>(status, std::move(owned), placeLines(ports, masks, lineOffsets, {}, status));
}
iScaler* tScalerFactory::createPortSplittingDOScaler(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets,
                                                     iScaler* output, tStatus2& status) {
  return splitOutput(placeLines(ports, masks, lineOffsets, {}, status), output, status);
}
iScaler* tScalerFactory::createPortSplittingShiftingDOScaler(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets,
                                                             const tVector<u8>& shifts, iScaler* output, tStatus2& status) {
  // Each shift moves the lines of its port upwards in the image, and placeLines checks that they
  // still end below bit 32.
  return splitOutput(placeLines(ports, masks, lineOffsets, shifts, status), output, status);
}
}

namespace nKVQYEL200 {
using namespace nKVQYRL100;

namespace {
template <class tExpression>
iScaler* scalerOf(tExpression* expression, void* context, tStatus2& status) {
  // A missing expression is reported here and yields null. After an earlier failure no child is
  // built either, so the recursion ends early.
  if (!expression) status.setCode(kStatusNullReference, kComponent);
  return status.isFatal() ? nullptr : expression->createScaler(context, status);
}
template <class T>
tVector<T> copy(const tVector<T>& list, tStatus2& status) {
  tVector<T> result = list;
  // A copy that ran out of memory shows it only when asked, so the check comes before the list is
  // used.
  result.checkAllocation(status);
  return result;
}
template <class tBase>
tCodePlace placeOf(const tDataSpecification<tBase>& data) {
  return {data.getSampleByteOffset(), data.getRawSampleFormat()};
}
bool isStraightLine(const tVector<f64>& coefficients) {
  // The size is tested first, since begin() + 2 needs two elements. {1, 0.5, 0} is a line, {1} is
  // not.
  return coefficients.size() >= 2 && std::all_of(coefficients.begin() + 2, coefficients.end(), [](f64 one) { return one == 0.0; });
}
template <class T>
void assign(tVector<T>& list, const tVector<T>& source, tStatus2& status) {
  // The copy is made first and moved in only on success, so a failed allocation leaves the old
  // list in place.
  tVector<T> result = copy(source, status);
  if (!status.isFatal()) list = std::move(result);
}
}

iScaler* tInputDataSpecification::createScaler(void*, tStatus2& status) { return newObject<tDataScaler>(status, placeOf(*this), false); }
iScaler* tOutputDataSpecification::createScaler(void*, tStatus2& status) { return newObject<tDataScaler>(status, placeOf(*this), true); }

void tDigitalDataSpecification::setPortByteOffsetVtr(const tVector<u32>& list, tStatus2& status) { assign(portByteOffsets, list, status); }
void tDigitalDataSpecification::setLineBitOffsetVtr(const tVector<u32>& list, tStatus2& status) { assign(lineBitOffsets, list, status); }
iScaler* tDigitalDataSpecification::createLineScaler(bool isOutput, tStatus2& status) const {
  // Line values travel in a u32, so a channel can have 32 lines at most.
  if (lineBitOffsets.size() > 32) status.setCode(kStatusOverflow, kComponent);
  // Port offsets count bytes and the scaler wants bits: a first port at byte 2 starts at bit 16.
  return newObject<tLineScaler>(status, copy(lineBitOffsets, status), portByteOffsets.empty() ? 0 : portByteOffsets[0] * 8, isOutput);
}

void tInputPolynomialScaleExpression::setScalingValues(const tVector<f64>& values, tStatus2& status) { assign(coefficients, values, status); }
iScaler* tInputPolynomialScaleExpression::createScaler(void* context, tStatus2& status) {
  // The short way works only directly on codes; over another expression, that expression's scaler
  // has to run first. The cast gives null for a null input as well, which then takes the general
  // way and is reported there.
  if (const auto* codes = dynamic_cast<const tInputDataSpecification*>(input); codes && isStraightLine(coefficients))
    return newObject<tCalibratedCodeScaler>(status, placeOf(*codes), tCalibratedCodeScaler::tLine{coefficients[0], coefficients[1]});
  // The formula holds its own copy of the coefficients, so setting new ones later does not change
  // a scaler already made.
  return scaleInput(scalerOf(input, context, status), status, [c = copy(coefficients, status)](f64 x) {
    f64 result = 0.0;
    // Horner's rule from the highest coefficient down: {1, 2, 3} at x = 2 runs 3, 8, 17. An empty
    // list gives 0. The test comes before the decrement, so the unsigned index ends cleanly at 0.
    for (std::size_t i = c.size(); i-- > 0;) result = result * x + c[i];
    return result;
  });
}
iScaler* tInputLinearScaleExpression::createScaler(void* context, tStatus2& status) {
  return scaleInput(scalerOf(input, context, status), status, [m = slope, b = offset](f64 x) { return m * x + b; });
}
iScaler* tInputReciprocalScaleExpression::createScaler(void* context, tStatus2& status) {
  // An x of 0 gives an infinity and sets no status.
  return scaleInput(scalerOf(input, context, status), status, [](f64 x) { return 1.0 / x; });
}
iScaler* tInputSubtractExpression::createScaler(void* context, tStatus2& status) {
  // The order matters: left minus right. C++ leaves open which of the two scalers is made first,
  // but once one has failed fatally, the other is not built.
  return scalePair(scalerOf(left, context, status), scalerOf(right, context, status), status, std::minus<f64>());
}
iScaler* tInputCounterAddExpression::createScaler(void* context, tStatus2& status) {
  return scalePair(scalerOf(left, context, status), scalerOf(right, context, status), status, std::plus<f64>());
}
iScaler* tInputDividingExpression::createScaler(void* context, tStatus2& status) {
  return scalePair(scalerOf(left, context, status), scalerOf(right, context, status), status, std::divides<f64>());
}

iScaler* tOutputLinearScaleExpression::createScaler(void* context, tStatus2& status) {
  // This line is applied before `next`, so the outermost output expression is the first to see the
  // caller's value.
  return scaleOutput<f64>(scalerOf(next, context, status), status, [m = slope, b = offset](f64 x, tStatus2&) { return m * x + b; });
}
iScaler* tOutputLimitVerifyingExpression::createScaler(void* context, tStatus2& status) {
  // The limits are copied with the whole expression, so the scaler does not depend on its
  // lifetime.
  return scaleOutput<f64>(scalerOf(next, context, status), status, [limits = *this](f64 x, tStatus2& own) {
    // Written as a negated test so that a NaN, which fails both comparisons, counts as outside
    // too.
    if (!(x >= limits.scaledMinimum && x <= limits.scaledMaximum)) own.setCode(kOutsideLimits, kComponent);
    // Checking and limiting use separate bounds. With scaled limits of ±10 and coerced ones of
    // ±10.5, 10.2 sets the code but stays 10.2, and 12 sets it and becomes 10.5.
    return std::min(std::max(x, limits.coercedMinimum), limits.coercedMaximum);
  });
}
}
