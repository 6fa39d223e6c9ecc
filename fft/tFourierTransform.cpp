#include "tFourierTransform.h"
#include "errorCodes.h"
#include "passes.h"
#include "tError.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace nKVHARLEK_1_0 {
namespace {
// Twiddles are worked out with the 64 bits that a long double has on x86. Where it has 113 it is rounded, so that results are the same
// to the last bit.
constexpr long double roundTo64Bits(long double value) {
  if (std::numeric_limits<long double>::digits != 113) return value;
  const long double shifted = value * (0x1p49L + 1);
  return shifted - (shifted - value);
}
constexpr long double kFullTurn = roundTo64Bits(2 * std::numbers::pi_v<long double>);

f64 sineOfTurn(long double turn) { return static_cast<f64>(roundTo64Bits(std::sin(roundTo64Bits(kFullTurn * roundTo64Bits(turn))))); }

bool canUseQuads() {
#ifdef __x86_64__
  return __builtin_cpu_supports("avx2");
#else
  return true;  // as two pairs each
#endif
}
const tPassTables& passesFor(i32 lanes) { return lanes == 4 ? kQuadPasses : lanes == 2 ? kPairPasses : kSinglePasses; }

// From halfcomplex order to the difference of both parts, at k and -k, or back. That is the Hartley transform of the data, its own inverse.
void mixParts(const f64* in, i64 inStride, f64* out, i64 outStride, i64 length) {
  out[0] = in[0];
  for (i64 k = 1; 2 * k <= length; ++k) {
    const f64 re = in[k * inStride], im = 2 * k < length ? in[(length - k) * inStride] : 0.0;
    out[k * outStride] = re - im;
    out[(length - k) * outStride] = re + im;
  }
}
}

tFourierTransform::tFourierTransform(i32 length, tStatus2& status) {
  plan(length, status);
  if (!status.isFatal()) this->length = length;
}

void tFourierTransform::plan(i32 newLength, tStatus2& status) {
  if (status.isFatal()) return;
  const auto canSplit = [&](i32 count) { return newLength % count == 0 && newLength > 2 * count * count; };  // enough columns to join
  lanes = canSplit(4) && canUseQuads() ? 4 : canSplit(2) ? 2 : 1;

  // Some radices are slower than their factors, and 8 * 2 is slower than 4 * 4.
  const auto isSlow = [](i32 radix, i32 rest) { return radix == 16 || radix == 18 || radix == 32 || (radix == 8 && rest % 32 == 16); };
  tVector<i32> radices;
  i32 rest = std::max(newLength, 0) / lanes;
  for (const i32* radix = kFactorList; rest > 1 && *radix > 0; ++radix)
    for (; rest % *radix == 0 && !isSlow(*radix, rest); rest /= *radix) radices.push_back(*radix);
  if (rest != 1) return tError(kErrorUnsupportedValue).value(newLength).raise(status);
  std::sort(radices.begin(), radices.end());
  if (lanes > 1) radices.insert(radices.begin(), lanes);

  radices.checkAllocation(status);
  workRe.resize(newLength / 8 + 1);
  workIm.resize(newLength / 8 + 1);
  workRe.checkAllocation(status);
  workIm.checkAllocation(status);
  i32 columns = newLength;
  for (const i32 radix : radices) addStep(radix, columns /= radix, status);
}

void tFourierTransform::addStep(i32 radix, i32 columns, tStatus2& status) {
  if (status.isFatal()) return;
  const i64 count = static_cast<i64>(radix - 1) * (columns - 1);
  tStep step{radix, columns, tVector<f64>(count), tVector<f64>(count)};
  step.twiddleRe.checkAllocation(status);
  step.twiddleIm.checkAllocation(status);
  if (status.isFatal()) return;
  for (i64 k = 1, place = 0; k < columns; ++k)
    for (i64 j = 1; j < radix; ++j, ++place) {
      const long double turn = roundTo64Bits(static_cast<long double>(j * k) / (static_cast<i64>(radix) * columns));
      step.twiddleRe[place] = sineOfTurn(0.25L - turn);  // exactly 0 after a quarter
      step.twiddleIm[place] = -sineOfTurn(turn);
    }
  steps.push_back(std::move(step));
  steps.checkAllocation(status);
}

template <class tPass, class tTwiddlePass>
void tFourierTransform::run(std::span<const tStep> steps, i64 in, i64 out, i32 inStride, const tPass& pass, const tTwiddlePass& twiddlePass) {
  const tStep& step = steps[0];
  if (steps.size() == 1) return pass(step.radix, in, out, inStride, 1);
  if (steps.size() == 2)
    pass(steps[1].radix, in, out, inStride, step.radix);
  else
    for (i64 j = 0; j < step.radix; ++j) run(steps.subspan(1), in + j * inStride, out + j * step.columns, inStride * step.radix, pass, twiddlePass);
  twiddlePass(step, out);
}

void tFourierTransform::forward(const f64* inRe, const f64* inIm, f64* outRe, f64* outIm, i32 inStride, i32 outStride) {
  if (length < 2) {
    std::copy_n(inRe, length, outRe);
    std::copy_n(inIm, length, outIm);
    return;
  }
  const std::span<const tStep> all(steps.data(), steps.size());
  const bool isSplit = lanes > 1 && inStride == 1 && outStride == 1;
  const i64 width = isSplit ? lanes : 1, outWidth = width * outStride;
  const tPassTables& passes = passesFor(width);
  f64 *const re = isSplit ? workRe[0].numbers : outRe, *const im = isSplit ? workIm[0].numbers : outIm;
  run(
      all.subspan(isSplit), 0, 0, inStride,
      [&](i32 radix, i64 in, i64 out, i32 stride, i32 count) {
        passes.complex[radix](inRe + in * width, inIm + in * width, re + out * outWidth, im + out * outWidth, stride, outStride, count);
      },
      [&](const tStep& step, i64 out) {
        passes.complexTwiddle[step.radix](re + out * outWidth, im + out * outWidth, step.twiddleRe.data(), step.twiddleIm.data(), outStride,
                                          step.columns);
      });
  if (!isSplit) return;
  const tStep& last = steps[0];
  kComplexPassTable[lanes](re, im, outRe, outIm, 1, last.columns, 1);
  passes.joinComplex(re, im, last.twiddleRe.data(), last.twiddleIm.data(), outRe, outIm, last.columns);
}

void tFourierTransform::forwardReal(const f64* samples, f64* spectrum, i32 inStride, i32 outStride) {
  if (length < 2) {
    std::copy_n(samples, length, spectrum);
    return;
  }
  const std::span<const tStep> all(steps.data(), steps.size());
  const bool isSplit = lanes > 1 && inStride == 1 && outStride == 1;
  const i64 width = isSplit ? lanes : 1, outWidth = width * outStride;
  const tPassTables& passes = passesFor(width);
  f64* const data = isSplit ? workRe[0].numbers : spectrum;
  run(
      all.subspan(isSplit), 0, 0, inStride,
      [&](i32 radix, i64 in, i64 out, i32 stride, i32 count) {
        passes.real[radix](samples + in * width, data + out * outWidth, stride, outStride, count);
      },
      [&](const tStep& step, i64 out) {
        passes.halfcomplexTwiddle[step.radix](data + out * outWidth, step.twiddleRe.data(), step.twiddleIm.data(), outStride, step.columns);
      });
  if (!isSplit) return;
  const tStep& last = steps[0];
  kRealPassTable[lanes](data, spectrum, 1, last.columns, 1);
  passes.joinReal(data, last.twiddleRe.data(), last.twiddleIm.data(), spectrum, last.columns);
}

void tFourierTransform::backwardReal(const f64* spectrum, f64* samples, i32 inStride, i32 outStride) {
  if (length == 0) return;
  f64* const mixed = workIm[0].numbers;
  mixParts(spectrum, inStride, mixed, 1, length);
  forwardReal(mixed, samples, 1, outStride);
  mixParts(samples, outStride, samples, outStride, length);
}
}
