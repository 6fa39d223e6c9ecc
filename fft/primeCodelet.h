#pragma once
#include "convolutions.h"

#include <algorithm>
#include <numbers>
#include <type_traits>

namespace nKVHARLEK_1_0 {
// The sine and cosine of a part of the full turn, as a series: std::sin isn't for compile time.
constexpr long double exactSine(int part, int whole) {
  if (2 * part > whole) return -exactSine(whole - part, whole);
  if (4 * part > whole) return exactSine(whole - 2 * part, 2 * whole);
  const long double x = 2 * std::numbers::pi_v<long double> * part / whole;
  long double sum = 1;
  for (int power = 38; power > 0; power -= 2) sum = 1 - sum * x * x / (power * (power + 1));
  return x * sum;
}
constexpr long double exactCosine(int part, int whole) { return exactSine((whole + 4 * part) % (4 * whole), 4 * whole); }
consteval f64 cosine(int part, int whole) { return static_cast<f64>(exactCosine(part, whole)); }
consteval f64 sine(int part, int whole) { return static_cast<f64>(exactSine(part, whole)); }

// Rader's rule for a prime length: in the order of the powers of a primitive root, the cosine half and the sine half of the transform are
// convolutions of half the length. Every other difference is turned round, so that those of odd length are cyclic.
template <int r>
struct tRader {
  static constexpr int kLength = (r - 1) / 2;
  static constexpr int kRoot = [] {
    for (int root = 2;; ++root) {
      int order = 1;
      for (int power = root; power != 1; power = power * root % r) ++order;
      if (order == r - 1) return root;
    }
  }();
  static constexpr int kOuter = [] {  // the greatest power of the smallest prime factor
    const int prime = smallestFactor(kLength);
    int power = prime;
    while (prime > 1 && kLength % (power * prime) == 0) power *= prime;
    return power;
  }();
  static constexpr int kInner = kLength / kOuter;
  static constexpr bool kIsEven = kLength % 2 == 0;
  using tCosines = tNested<tCyclic<kOuter>, kOuter, tCyclic<kInner>, kInner>;
  using tSines = tNested<std::conditional_t<kIsEven, tNegacyclic<kOuter>, tCyclic<kOuter>>, kOuter, tCyclic<kInner>, kInner>;

  // Sample j and its counterpart r - j go in as a sum and as a difference; what comes out belongs to k and r - k.
  static constexpr tRow<kLength, int> kInputs = [] {
    tRow<kLength, int> indices{};
    for (int i = 0, power = 1; i < kLength; ++i, power = power * kRoot % r) {
      const bool isTurned = (i + (kIsEven ? i / kOuter : 0)) % 2 == 1;
      indices[i] = isTurned ? r - power : power;
    }
    return indices;
  }();
  static constexpr tRow<kLength, int> kOutputs = [] {
    tRow<kLength, int> indices{};
    for (int i = 0; i < kLength; ++i) indices[i] = (r - kInputs[i]) * kRoot % r;
    return indices;
  }();

  template <class tAlgorithm>
  static constexpr auto derive(long double (*wave)(int, int), long double offset) {
    long double kernel[kLength]{}, exact[tAlgorithm::kCount]{};
    for (int i = 0; i < kLength; ++i) kernel[i] = wave(kOutputs[i], r);
    tAlgorithm::derive(kernel, exact);
    exact[0] += offset;
    tRow<tAlgorithm::kCount, f64> constants{};
    for (int i = 0; i < tAlgorithm::kCount; ++i) constants[i] = r < 7 ? static_cast<f64>(exact[i]) : roundTo15Decimals(exact[i]);
    return constants;
  }
  static constexpr f64 roundTo15Decimals(long double value) {  // results to the last bit depend on it
    return static_cast<f64>(static_cast<i64>(value * 1e15L + (value < 0 ? -0.5L : 0.5L))) / 1e15;
  }
  // All outputs build on the first one; the offset takes the other samples out of it again.
  static constexpr auto kCosineConstants = derive<tCosines>(exactCosine, -1);
  static constexpr auto kSineConstants = derive<tSines>(exactSine, 0);
};

template <int r, class V>
tRow<r, V> transformPrime(const tRow<r, V>& x) {
  using tRule = tRader<r>;
  using tCosines = typename tRule::tCosines;
  using tSines = typename tRule::tSines;
  constexpr int n = tRule::kLength;
  constexpr auto &kInputs = tRule::kInputs, &kOutputs = tRule::kOutputs;
  tRow<r, V> spectrum;
  V in[n], out[n], cosines[tCosines::kCount], sines[tSines::kCount];

  for (int i = 0; i < n; ++i) in[i] = x[kInputs[i]] + x[r - kInputs[i]];
  tCosines::expand(in, cosines);
  spectrum[0] = cosines[0] + x[0];
  for (int i = 0; i < tCosines::kCount; ++i) cosines[i] = cosines[i] * tRule::kCosineConstants[i];
  cosines[0] = cosines[0] + spectrum[0];
  tCosines::collect(cosines, out);
  for (int i = 0; i < n; ++i) spectrum[std::min(kOutputs[i], r - kOutputs[i])] = out[i];

  for (int i = 0; i < n; ++i) in[i] = x[kInputs[i]] - x[r - kInputs[i]];
  tSines::expand(in, sines);
  for (int i = 0; i < tSines::kCount; ++i) sines[i] = sines[i] * tRule::kSineConstants[i];
  tSines::collect(sines, out);
  for (int i = 0; i < n; ++i) spectrum[std::max(kOutputs[i], r - kOutputs[i])] = kOutputs[i] > n ? out[i] : -out[i];
  return spectrum;
}

// A real codelet turns samples into their spectrum in halfcomplex order: real parts of 0 to r / 2, then the imaginary parts backwards.
template <int r, class V>
tRow<r, V> realCodelet(const tRow<r, V>& x) {
  return transformPrime(x);
}
template <int r, class V>
requires(r > 18)
    [[gnu::noinline, gnu::flatten]] tRow<r, V> realCodelet(const tRow<r, V>& x) {  // so long that several copies would not fit into the cache
  return transformPrime(x);
}
}
