#pragma once
#include "primeCodelet.h"

namespace nKVHARLEK_1_0 {
template <class V>
tRow<2, V> realCodelet(const tRow<2, V>& x) {
  return {x[0] + x[1], x[0] - x[1]};
}

template <class V>
tRow<4, V> realCodelet(const tRow<4, V>& x) {
  const V even = x[0] + x[2], odd = x[1] + x[3];
  return {odd + even, x[0] - x[2], even - odd, x[3] - x[1]};
}

template <class V>
tRow<8, V> realCodelet(const tRow<8, V>& x) {
  const tRow<4, V> even = realCodelet(tRow<4, V>{x[0] + x[4], x[1] + x[5], x[2] + x[6], x[3] + x[7]});
  const V re = x[0] - x[4], im = x[6] - x[2], first = x[1] - x[5], last = x[3] - x[7];
  const V difference = (first - last) * cosine(1, 8), sum = (last + first) * cosine(1, 8);
  return {even[0], re + difference, even[1], re - difference, even[2], -(im + sum), even[3], im - sum};
}

template <class V>
tRow<16, V> realCodelet(const tRow<16, V>& x) {
  tRow<8, V> sums, z;
  for (int i = 0; i < 8; ++i) {
    sums[i] = x[i] + x[i + 8];
    z[i] = x[i] - x[i + 8];
  }
  const tRow<8, V> even = realCodelet(sums);
  constexpr long double kCos = exactCosine(1, 16), kSin = exactSine(1, 16);
  constexpr f64 kSum = kCos + kSin, kDifference = kCos - kSin;

  const V u1 = z[1] - z[7], u2 = (z[2] - z[6]) * cosine(1, 8), u3 = z[3] - z[5], u = (u1 - u3) * sine(1, 16);
  const V re1 = z[0] + u2, re3 = z[0] - u2, cos1 = u1 * kSum - u, cos3 = u - u3 * kDifference;

  const V v1 = z[1] + z[7], v2 = (z[2] + z[6]) * cosine(1, 8), v3 = z[3] + z[5], v = (v1 + v3) * cosine(1, 16);
  const V im1 = v2 + z[4], im3 = v2 - z[4], sin1 = v - v1 * kDifference, sin3 = v - v3 * kSum;

  return {even[0], re1 + cos1, even[1], re3 + cos3, even[2], re3 - cos3,    even[3], re1 - cos1,
          even[4], im1 - sin1, even[5], im3 - sin3, even[6], -(im3 + sin3), even[7], -(im1 + sin1)};
}

template <class V>
tRow<9, V> realCodelet(const tRow<9, V>& x) {
  const V u1 = x[1] + x[8], u2 = x[2] + x[7], u3 = x[3] + x[6], u4 = x[4] + x[5];
  const V v1 = x[1] - x[8], v2 = x[2] - x[7], v3 = x[3] - x[6], v4 = x[4] - x[5];
  const V thirds = x[0] + u3, others = u1 + u2 + u4, re = thirds - u3 * 1.5, im = v3 * sine(1, 6);
  const V a = (u1 - u2) * cosine(1, 9), b = (u2 - u4) * cosine(1, 18), c = (u4 - u1) * -sine(1, 36);
  const V d = (v2 + v4) * sine(1, 18), e = (v1 + v2) * sine(1, 9), f = (v1 - v4) * cosine(1, 36);
  return {thirds + others, re + (a + b),   re + (c - b), thirds + others * -0.5, re - (a + c), e - f - im, (v2 - v1 - v4) * sine(1, 6),
          im - (f + d),    -(im + (d + e))};
}

template <int r, class V>
requires(r % 4 == 2 && r > 2) tRow<r, V> realCodelet(const tRow<r, V>& x) {  // twice an odd length: two halves without twiddles (Good and Thomas)
  constexpr int n = r / 2;
  tRow<n, V> even, odd;
  for (int i = 0; i < n; ++i) {
    even[i] = x[2 * i];
    odd[i] = x[(n + 2 * i) % r];
  }
  even = realCodelet(even);
  odd = realCodelet(odd);
  const tRow<n, V> sum = even + odd, difference = even - odd;
  tRow<r, V> spectrum;
  spectrum[0] = sum[0];
  spectrum[n] = difference[0];
  for (int k = 1; k < n; ++k) {
    const tRow<n, V>& half = k % 2 ? difference : sum;
    spectrum[k] = half[std::min(k, n - k)];
    spectrum[r - k] = 2 * k < n ? half[n - k] : -half[k];
  }
  return spectrum;
}

inline constexpr tRow<16, f64> kCos32 = []() consteval {
  tRow<16, f64> values{};
  for (int k = 0; k < 16; ++k) values[k] = cosine(k, 32);
  return values;
}
();

template <class V>
tRow<32, V> realCodelet(const tRow<32, V>& x) {
  tRow<16, V> even, odd;
  for (int i = 0; i < 16; ++i) {
    even[i] = x[2 * i];
    odd[i] = x[2 * i + 1];
  }
  even = realCodelet(even);
  odd = realCodelet(odd);
  tRow<32, V> spectrum;
  spectrum[0] = even[0] + odd[0];
  spectrum[8] = even[8];
  spectrum[16] = even[0] - odd[0];
  spectrum[24] = -odd[8];
  for (int k = 1; k < 8; ++k) {
    const V re = odd[k], im = odd[16 - k];
    const V turnedRe = k == 4 ? (im + re) * kCos32[4] : re * kCos32[k] + im * kCos32[8 - k];
    const V turnedIm = k == 4 ? (im - re) * kCos32[4] : im * kCos32[k] - re * kCos32[8 - k];
    spectrum[k] = even[k] + turnedRe;
    spectrum[16 - k] = even[k] - turnedRe;
    spectrum[32 - k] = even[16 - k] + turnedIm;
    spectrum[16 + k] = turnedIm - even[16 - k];
  }
  return spectrum;
}
}
