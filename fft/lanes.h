#pragma once
#include "kvgufu/types.h"

#include <cstring>

namespace nKVHARLEK_1_0 {
// One source serves one transform (V is f64) and several side by side. Places and strides count elements of V.
// The compiler writes out all loops over a radix: CMake's options for this folder see to it.
using tPair [[gnu::vector_size(16)]] = f64;
using tQuad [[gnu::vector_size(32)]] = f64;
template <class V>
inline constexpr i64 kLanes = sizeof(V) / sizeof(f64);

template <class V>
V load(const f64* array, i64 place) {
  V value;
  std::memcpy(&value, array + place * kLanes<V>, sizeof value);
  return value;
}
template <class V>
void store(f64* array, i64 place, V value) {
  std::memcpy(array + place * kLanes<V>, &value, sizeof value);
}

template <class V>
struct tComplex {
  V re, im;
  friend tComplex operator+(const tComplex& a, const tComplex& b) { return {a.re + b.re, a.im + b.im}; }
  friend tComplex operator-(const tComplex& a, const tComplex& b) { return {a.re - b.re, a.im - b.im}; }
  template <class W>
  friend tComplex operator*(const tComplex& a, const tComplex<W>& b) {
    return {a.re * b.re - a.im * b.im, a.im * b.re + a.re * b.im};
  }
};

// The values that a codelet takes or gives, passed by value so that they can stay in registers.
template <int n, class T>
struct tRow {
  T values[n];
  constexpr T& operator[](int i) { return values[i]; }
  constexpr const T& operator[](int i) const { return values[i]; }
  friend constexpr tRow operator+(const tRow& a, const tRow& b) {
    tRow sum{};
    for (int i = 0; i < n; ++i) sum[i] = a[i] + b[i];
    return sum;
  }
  friend constexpr tRow operator-(const tRow& a, const tRow& b) {
    tRow difference{};
    for (int i = 0; i < n; ++i) difference[i] = a[i] - b[i];
    return difference;
  }
  friend constexpr tRow operator*(const tRow& a, long double factor) {
    tRow product{};
    for (int i = 0; i < n; ++i) product[i] = a[i] * factor;
    return product;
  }
};
}
