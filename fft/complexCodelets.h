/*
 * Transforms r complex values held in local rows. The general template sends the real and the
 * imaginary parts through a real codelet each, twice an odd number is split into two odd halves,
 * and 32 into two rows of 16 joined by twiddles. Overload resolution picks the way from r alone.
 */
#pragma once
#include "realCodelets.h"

namespace nKVHARLEK_1_0 {
template <int r, class V>
tRow<r, tComplex<V>> complexCodelet(const tRow<r, tComplex<V>>& x) {  // the real parts and the imaginary parts, each as real samples
  tRow<r, V> a, b;
  for (int j = 0; j < r; ++j) {
    a[j] = x[j].re;
    b[j] = x[j].im;
  }
  a = realCodelet(a);
  b = realCodelet(b);
  tRow<r, tComplex<V>> spectrum;
  spectrum[0] = {a[0], b[0]};
  if constexpr (r % 2 == 0) spectrum[r / 2] = {a[r / 2], b[r / 2]};
  for (int k = 1; 2 * k < r; ++k) {
    // The real codelet leaves the real part of value k at k and the imaginary part at r - k. Value
    // r - k follows from the conjugates of both.
    spectrum[k] = {a[k] - b[r - k], b[k] + a[r - k]};
    spectrum[r - k] = {a[k] + b[r - k], b[k] - a[r - k]};
  }
  return spectrum;
}

template <int r, class V>
requires(r % 4 == 2 && r > 2) tRow<r, tComplex<V>> complexCodelet(const tRow<r, tComplex<V>>& x) {  // by Good and Thomas, too
  constexpr int n = r / 2;
  tRow<n, tComplex<V>> even, odd;
  for (int i = 0; i < n; ++i) {
    even[i] = x[2 * i];
    // With r = 6 the rows take 0, 2, 4 and 3, 5, 1; sums land at 0, 4, 2 and differences at 3, 1,
    // 5. This order needs no twiddles, because n is odd.
    odd[i] = x[(n + 2 * i) % r];
  }
  even = complexCodelet(even);
  odd = complexCodelet(odd);
  tRow<r, tComplex<V>> spectrum;
  for (int i = 0; i < n; ++i) {
    spectrum[(n + 1) * i % r] = even[i] + odd[i];
    spectrum[(n + (n + 1) * i) % r] = even[i] - odd[i];
  }
  return spectrum;
}

inline constexpr tRow<16, f64> kNegSin32 = []() consteval {
  tRow<16, f64> values{};
  for (int k = 0; k < 16; ++k) values[k] = -sine(k, 32);
  return values;
}
();

template <class V>
tRow<32, tComplex<V>> complexCodelet(const tRow<32, tComplex<V>>& x) {
  tRow<16, tComplex<V>> even, odd;
  for (int i = 0; i < 16; ++i) {
    even[i] = x[2 * i];
    odd[i] = x[2 * i + 1];
  }
  even = complexCodelet(even);
  odd = complexCodelet(odd);
  tRow<32, tComplex<V>> spectrum;
  for (int k = 0; k < 16; ++k) {
    const tComplex<V> turned = k == 0 ? odd[0] : odd[k] * tComplex<f64>{kCos32[k], kNegSin32[k]};
    spectrum[k] = even[k] + turned;
    spectrum[k + 16] = even[k] - turned;
  }
  return spectrum;
}
}
