/*
 * Runs the codelets over whole arrays and enters the passes in tables by radix. Plain passes take
 * each codelet's inputs from places far apart and write its results as one block. Twiddle passes
 * join r transforms of length m in place; the join functions do so from interleaved transforms
 * into another array, one column per lane. Twiddles lie in groups of r - 1 per column, from column
 * 1 on.
 */
#pragma once
#include "complexCodelets.h"
#include "passes.h"

#include <utility>

namespace nKVHARLEK_1_0 {
template <int r, class V>
[[gnu::flatten]] void complexPass(const f64* inRe, const f64* inIm, f64* outRe, f64* outIm, i32 inStride, i32 outStride, i32 count) {
  // With r = 4, count = 3 and strides of 1, transform 1 reads places 1, 4, 7, 10 and writes 4 to
  // 7.
  const i64 distance = inStride * count, block = r * outStride;
  for (i64 i = 0; i < count; ++i) {
    tRow<r, tComplex<V>> x;
    for (int j = 0; j < r; ++j) x[j] = {load<V>(inRe, i * inStride + j * distance), load<V>(inIm, i * inStride + j * distance)};
    x = complexCodelet(x);
    for (int q = 0; q < r; ++q) {
      store(outRe, i * block + q * outStride, x[q].re);
      store(outIm, i * block + q * outStride, x[q].im);
    }
  }
}

template <int r, class V>
[[gnu::flatten]] void complexTwiddlePass(f64* re, f64* im, const f64* twiddleRe, const f64* twiddleIm, i32 stride, i32 m) {
  const i64 block = stride * m;
  // Column 0 needs no twiddles. With a count of 1 the pass reads and writes the same r places, and
  // it loads them all before it stores, so it can work in place.
  complexPass<r, V>(re, im, re, im, stride * m, stride * m, 1);
  for (i64 k = 1; k < m; ++k, twiddleRe += r - 1, twiddleIm += r - 1) {
    tRow<r, tComplex<V>> x;
    x[0] = {load<V>(re, k * stride), load<V>(im, k * stride)};
    for (int j = 1; j < r; ++j) {
      const tComplex<V> value{load<V>(re, k * stride + j * block), load<V>(im, k * stride + j * block)};
      x[j] = value * tComplex<f64>{twiddleRe[j - 1], twiddleIm[j - 1]};
    }
    x = complexCodelet(x);
    for (int q = 0; q < r; ++q) {
      store(re, k * stride + q * block, x[q].re);
      store(im, k * stride + q * block, x[q].im);
    }
  }
}

template <int r, class V>
[[gnu::flatten]] void realPass(const f64* in, f64* out, i32 inStride, i32 outStride, i32 count) {
  const i64 distance = inStride * count, block = r * outStride;
  for (i64 i = 0; i < count; ++i) {
    tRow<r, V> x;
    for (int j = 0; j < r; ++j) x[j] = load<V>(in, i * inStride + j * distance);
    x = realCodelet(x);
    for (int q = 0; q < r; ++q) store(out, i * block + q * outStride, x[q]);
  }
}

// Columns k and m - k hold the two parts of a value. Of the results, the later half is stored as conjugates.
template <int r, class V>
void halfcomplexPairButterfly(f64* front, f64* back, const f64* twiddleRe, const f64* twiddleIm, i64 block) {
  tRow<r, tComplex<V>> z;
  z[0] = {load<V>(front, 0), load<V>(back, 0)};
  for (int j = 1; j < r; ++j) {
    const tComplex<V> value{load<V>(front, j * block), load<V>(back, j * block)};
    z[j] = value * tComplex<f64>{twiddleRe[j - 1], twiddleIm[j - 1]};
  }
  z = complexCodelet(z);
  for (int q = 0; q < r; ++q) {
    // Result q has the frequency k + q * m; past the middle its mirror image is kept. With r = 4,
    // m = 8, k = 1 and q = 2, frequency 17 becomes 15: real part at 15, imaginary part at 17.
    const bool isFirstHalf = 2 * q < r;
    store(front, q * block, isFirstHalf ? z[q].re : -z[q].im);
    store(back, (r - 1 - q) * block, isFirstHalf ? z[q].im : z[q].re);
  }
}

template <int r, class V>
void halfcomplexMiddleButterfly(f64* middle, const f64* twiddleRe, const f64* twiddleIm, i64 block) {  // column m / 2: real values
  tRow<r, tComplex<V>> z;
  z[0] = {load<V>(middle, 0), V{}};
  for (int j = 1; j < r; ++j) {
    const V value = load<V>(middle, j * block);
    z[j] = {value * twiddleRe[j - 1], value * twiddleIm[j - 1]};
  }
  z = complexCodelet(z);
  // Result r - 1 - q is the conjugate of result q, so half of them are enough. The real part must
  // be stored last, to stay where both share a place.
  for (int q = 0; 2 * q < r; ++q) {
    store(middle, (r - 1 - q) * block, z[q].im);
    store(middle, q * block, z[q].re);  // of an odd radix the last result is real, and both places are one
  }
}

template <int r, class V>
[[gnu::flatten]] void halfcomplexTwiddlePass(f64* data, const f64* twiddleRe, const f64* twiddleIm, i32 stride, i32 m) {
  // `block` counts elements of V, as load and store do; `step` moves f64 pointers and so includes
  // the lanes.
  const i64 block = stride * m, step = stride * kLanes<V>;
  realPass<r, V>(data, data, stride * m, stride * m, 1);
  f64 *front = data + step, *back = data + (m - 1) * step;
  for (; front < back; front += step, back -= step, twiddleRe += r - 1, twiddleIm += r - 1)
    halfcomplexPairButterfly<r, V>(front, back, twiddleRe, twiddleIm, block);
  // With m = 5 the pairs are (1, 4) and (2, 3), then front has passed back. With m = 4 both stop
  // at 2, and the twiddle pointers have reached that column.
  if (front != back) return;
  if constexpr (r == 2)
    store(front, block, -load<V>(front, block));  // its twiddle is -i
  else
    halfcomplexMiddleButterfly<r, V>(front, twiddleRe, twiddleIm, block);
}

template <class V>
V gather(const f64* from, i64 step) {
  V values;
  for (i64 i = 0; i < kLanes<V>; ++i) values[i] = from[i * step];
  return values;
}
template <class V>
void scatter(f64* to, i64 step, V values) {
  for (i64 i = 0; i < kLanes<V>; ++i) to[i * step] = values[i];
}

// Joins as many transforms as V has lanes, which now hold neighbouring columns. Where the last group is short, some columns are done twice.
template <class V, int r = kLanes<V>>
void turn(tRow<r, tComplex<V>>& x, const f64* twiddleRe, const f64* twiddleIm) {
  // Lane i holds column k + i, whose twiddles start i * (r - 1) further on.
  for (int j = 1; j < r; ++j) x[j] = x[j] * tComplex<V>{gather<V>(twiddleRe + j - 1, r - 1), gather<V>(twiddleIm + j - 1, r - 1)};
  x = complexCodelet(x);
}

template <class V, int r = kLanes<V>>
[[gnu::flatten]] void joinComplex(const f64* re, const f64* im, const f64* twiddleRe, const f64* twiddleIm, f64* outRe, f64* outIm, i32 m) {
  for (i64 next = 1; next < m; next += r) {
    // With r = 4 and m = 8 the groups start at 1 and 4, so column 4 is read again: the output must
    // not overlap the input. m must exceed r, or k falls below 1. Column 0 isn't written here.
    const i64 k = std::min<i64>(next, m - r), twiddle = (k - 1) * (r - 1);
    tRow<r, tComplex<V>> x;
    for (int j = 0; j < r; ++j) x[j] = {gather<V>(re + k * r + j, r), gather<V>(im + k * r + j, r)};
    turn<V>(x, twiddleRe + twiddle, twiddleIm + twiddle);
    for (int q = 0; q < r; ++q) {
      scatter(outRe + k + q * m, 1, x[q].re);
      scatter(outIm + k + q * m, 1, x[q].im);
    }
  }
}

template <class V, int r = kLanes<V>>
[[gnu::flatten]] void joinReal(const f64* data, const f64* twiddleRe, const f64* twiddleIm, f64* out, i32 m) {
  for (i64 next = 1; next <= m / 2; next += r) {
    // Column m - k is done along with k. m / 2 must be at least r; with r = 4 and m = 12 the
    // groups start at 1 and 3.
    const i64 k = std::min<i64>(next, m / 2 - r + 1), twiddle = (k - 1) * (r - 1);
    tRow<r, tComplex<V>> z;
    for (int j = 0; j < r; ++j) z[j] = {gather<V>(data + k * r + j, r), gather<V>(data + (m - k) * r + j, -r)};
    if (2 * (k + r - 1) == m)  // the middle column is real
      for (int j = 0; j < r; ++j) z[j].im[r - 1] = 0.0;
    turn<V>(z, twiddleRe + twiddle, twiddleIm + twiddle);
    for (int q = r - 1; q >= 0; --q) {  // backwards, since the first half has the last word on the middle column
      const bool isFirstHalf = 2 * q < r;
      scatter(out + q * m + k, 1, isFirstHalf ? z[q].re : -z[q].im);
      scatter(out + (r - q) * m - k, -1, isFirstHalf ? z[q].im : z[q].re);
    }
  }
}

template <class V>
constexpr tPassTables makePassTables() {
  tPassTables tables{};
  const auto add = [&]<int r>() {
    tables.complexTwiddle[r] = complexTwiddlePass<r, V>;
    tables.complex[r] = complexPass<r, V>;
    tables.halfcomplexTwiddle[r] = halfcomplexTwiddlePass<r, V>;
    tables.real[r] = realPass<r, V>;
  };
  // The last entry of kFactorList gets no passes.
  [&]<std::size_t... i>(std::index_sequence<i...>) { (add.template operator()<kFactorList[i]>(), ...); }
  (std::make_index_sequence<std::size(kFactorList) - 1>());
  // A plain f64 has no lanes to index, so its tables keep both join entries empty.
  if constexpr (sizeof(V) > sizeof(f64)) {
    tables.joinComplex = joinComplex<V>;
    tables.joinReal = joinReal<V>;
  }
  return tables;
}
}
