#pragma once
#include "kvgufu/types.h"

#include <array>

namespace nKVHARLEK_1_0 {
// Passes of a mixed-radix Fourier transform, decimated in time: forward, unscaled. Strides count elements; a null entry: no such radix.
// A pass of radix r over m columns takes the twiddle e^(-2 pi i j k / (r m)) at (k - 1) (r - 1) + j - 1, for j from 1 to r - 1.
using tComplexTwiddlePass = void(f64* re, f64* im, const f64* twiddleRe, const f64* twiddleIm, i32 stride, i32 m);
using tComplexPass = void(const f64* inRe, const f64* inIm, f64* outRe, f64* outIm, i32 inStride, i32 outStride, i32 count);
using tHalfcomplexTwiddlePass = void(f64* data, const f64* twiddleRe, const f64* twiddleIm, i32 stride, i32 m);
using tRealPass = void(const f64* in, f64* out, i32 inStride, i32 outStride, i32 count);

template <class tPass>
using tPassTable = std::array<tPass*, 44>;
// The passes that one instruction set has, by radix; a plan takes its steps from here.
struct tPassTables {
  tPassTable<tComplexTwiddlePass> complexTwiddle;
  tPassTable<tComplexPass> complex;
  tPassTable<tHalfcomplexTwiddlePass> halfcomplexTwiddle;
  tPassTable<tRealPass> real;

  // Of transforms side by side only: the pass that makes them one, over all columns but the first.
  void (*joinComplex)(const f64* re, const f64* im, const f64* twiddleRe, const f64* twiddleIm, f64* outRe, f64* outIm, i32 m);
  void (*joinReal)(const f64* data, const f64* twiddleRe, const f64* twiddleIm, f64* out, i32 m);
};
extern const tPassTables kSinglePasses;
extern const tPassTables kPairPasses, kQuadPasses;  // two or four transforms side by side: an element has a number of each; four need AVX2

inline constexpr const auto& kComplexTwiddlePassTable = kSinglePasses.complexTwiddle;
inline constexpr const auto& kComplexPassTable = kSinglePasses.complex;
inline constexpr const auto& kHalfcomplexTwiddlePassTable = kSinglePasses.halfcomplexTwiddle;
inline constexpr const auto& kRealPassTable = kSinglePasses.real;
inline constexpr i32 kFactorList[] = {10, 43, 41, 37, 32, 31, 29, 19, 18, 17, 16, 14, 13, 11, 9, 8, 7, 5, 4, 3, 2, -1};
}
