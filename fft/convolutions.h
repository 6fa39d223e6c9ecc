#pragma once
#include "lanes.h"

namespace nKVHARLEK_1_0 {
// Short algorithms for sums y[n] = x[0] * h[n] + x[1] * h[n + 1] + ... with a fixed h. Each has three steps: `expand` adds up inputs,
// every sum is multiplied by one constant, and `collect`, the transpose of `expand`, adds up the products. `derive` gives the constants.

template <int n>
struct tProduct {  // with h[0] to h[2n - 2]; halves by three products in place of four
  using tHalf = tProduct<n / 2>;
  static constexpr int kHalf = n / 2, kCount = 3 * tHalf::kCount;
  template <class T>
  static constexpr void expand(const T* x, T* sums) {
    T both[kHalf];
    for (int i = 0; i < kHalf; ++i) both[i] = x[i] + x[i + kHalf];
    tHalf::expand(x, sums);
    tHalf::expand(x + kHalf, sums + tHalf::kCount);
    tHalf::expand(both, sums + 2 * tHalf::kCount);
  }
  template <class T>
  static constexpr void collect(const T* products, T* y) {
    T both[kHalf];
    tHalf::collect(products, y);
    tHalf::collect(products + tHalf::kCount, y + kHalf);
    tHalf::collect(products + 2 * tHalf::kCount, both);
    for (int i = 0; i < n; ++i) y[i] = y[i] + both[i % kHalf];
  }
  template <class T>
  static constexpr void derive(const T* h, T* constants) {
    T first[n - 1]{}, last[n - 1]{};
    for (int i = 0; i < n - 1; ++i) {
      first[i] = h[i] - h[i + kHalf];
      last[i] = h[i + n] - h[i + kHalf];
    }
    tHalf::derive(first, constants);
    tHalf::derive(last, constants + tHalf::kCount);
    tHalf::derive(h + kHalf, constants + 2 * tHalf::kCount);
  }
};
template <>
struct tProduct<1> {
  static constexpr int kCount = 1;
  template <class T>
  static constexpr void expand(const T* x, T* sums) {
    sums[0] = x[0];
  }
  template <class T>
  static constexpr void collect(const T* products, T* y) {
    y[0] = products[0];
  }
  template <class T>
  static constexpr void derive(const T* h, T* constants) {
    constants[0] = h[0];
  }
};
template <>
struct tProduct<3> {  // the values of a polynomial at 0, 1, -1, 2 and infinity
  static constexpr int kCount = 5;
  template <class T>
  static constexpr void expand(const T* x, T* sums) {
    const T even = x[0] + x[2], slope = x[2] + x[2] + x[1];
    sums[0] = x[0];
    sums[1] = even + x[1];
    sums[2] = even - x[1];
    sums[3] = slope + slope + x[0];
    sums[4] = x[2];
  }
  template <class T>
  static constexpr void collect(const T* products, T* y) {
    const T even = products[1] + products[2], twice = products[3] + products[3];
    y[0] = products[0] + even + products[3];
    y[1] = products[1] - products[2] + twice;
    y[2] = even + (twice + twice) + products[4];
  }
  template <class T>
  static constexpr void derive(const T* h, T* constants) {
    constants[3] = (h[3] - h[1]) * (1 / 6.0L);
    constants[2] = (h[2] - h[1]) * 0.5L - constants[3];
    constants[1] = h[2] - constants[2] - constants[3] * 4;
    constants[0] = h[0] - constants[1] - constants[2] - constants[3];
    constants[4] = h[4] - constants[1] - constants[2] - constants[3] * 16;
  }
};

constexpr int smallestFactor(int n) {
  for (int factor = 2; factor < n; ++factor)
    if (n % factor == 0) return factor;
  return n;
}

template <int n>
struct tCyclic {  // h has the period n, a power of a prime: what has the period n / prime is split off
  static constexpr int kPeriod = n / smallestFactor(n), kRest = n - kPeriod;
  using tShort = tCyclic<kPeriod>;
  using tLong = tProduct<kRest>;
  static constexpr int kCount = tShort::kCount + tLong::kCount;
  template <class T>
  static constexpr void expand(const T* x, T* sums) {
    T folded[kPeriod], rest[kRest];
    for (int i = 0; i < kPeriod; ++i) folded[i] = x[i];
    for (int i = 0; i < kRest; ++i) {
      folded[i % kPeriod] = folded[i % kPeriod] + x[i + kPeriod];
      rest[i] = x[i] - x[kRest + i % kPeriod];
    }
    tShort::expand(folded, sums);
    tLong::expand(rest, sums + tShort::kCount);
  }
  template <class T>
  static constexpr void collect(const T* products, T* y) {
    T folded[kPeriod];
    tShort::collect(products, folded);
    tLong::collect(products + tShort::kCount, y);
    for (int i = 0; i < kPeriod; ++i) y[kRest + i] = folded[i];
    for (int i = 0; i < kRest; ++i) {
      y[kRest + i % kPeriod] = y[kRest + i % kPeriod] - y[i];
      y[i] = folded[i % kPeriod] + y[i];
    }
  }
  template <class T>
  static constexpr void derive(const T* h, T* constants) {
    T mean[kPeriod]{}, rest[2 * kRest]{};
    for (int i = 0; i < n; ++i) mean[i % kPeriod] = mean[i % kPeriod] + h[i] * (static_cast<long double>(kPeriod) / n);
    for (int i = 0; i < 2 * kRest - 1; ++i) rest[i] = h[i % n] - mean[i % kPeriod];
    tShort::derive(mean, constants);
    tLong::derive(rest, constants + tShort::kCount);
  }
};
template <>
struct tCyclic<1> : tProduct<1> {};

// The sum for an h that changes its sign after n places: h[i + n] is -h[i]. The codelets of prime radices build on it.
template <int n>
struct tNegacyclic : tProduct<n> {
  template <class T>
  static constexpr void derive(const T* h, T* constants) {
    T extended[2 * n]{};
    for (int i = 0; i < n; ++i) {
      extended[i] = h[i];
      extended[i + n] = h[i] * -1;
    }
    tProduct<n>::derive(extended, constants);
  }
};

template <class tOuter, int outer, class tInner, int inner>
struct tNested {  // for coprime lengths: x[i] stands in row i % outer, column i % inner
  static constexpr int kLength = outer * inner, kCount = tOuter::kCount * tInner::kCount;
  template <class T>
  static constexpr void expand(const T* x, T* sums) {
    tRow<inner, T> rows[outer], outerSums[tOuter::kCount];
    for (int i = 0; i < kLength; ++i) rows[i % outer][i % inner] = x[i];
    tOuter::expand(rows, outerSums);
    for (int i = 0; i < tOuter::kCount; ++i) tInner::expand(outerSums[i].values, sums + i * tInner::kCount);
  }
  template <class T>
  static constexpr void collect(const T* products, T* y) {
    tRow<inner, T> rows[outer], outerProducts[tOuter::kCount];
    for (int i = 0; i < tOuter::kCount; ++i) tInner::collect(products + i * tInner::kCount, outerProducts[i].values);
    tOuter::collect(outerProducts, rows);
    for (int i = 0; i < kLength; ++i) y[i] = rows[i % outer][i % inner];
  }
  template <class T>
  static constexpr void derive(const T* h, T* constants) {
    tRow<inner, T> rows[outer]{}, outerConstants[tOuter::kCount]{};
    for (int i = 0; i < kLength; ++i) rows[i % outer][i % inner] = h[i];
    tOuter::derive(rows, outerConstants);
    for (int i = 0; i < tOuter::kCount; ++i) tInner::derive(outerConstants[i].values, constants + i * tInner::kCount);
  }
};
}
