#pragma once
#include "kvgufu/types.h"

#include <bit>
#include <cmath>
#include <complex>
#include <numbers>
#include <random>
#include <vector>

// What the transforms are checked against: random numbers, and single values of their transform as the sum that defines it.
inline std::vector<std::complex<f64>> randomData(i32 length, bool isReal) {
  std::mt19937 generator(static_cast<u32>(length));
  std::uniform_real_distribution<f64> number(-1.0, 1.0);
  std::vector<std::complex<f64>> data(length);
  for (auto& value : data) value = {number(generator), isReal ? 0.0 : number(generator)};
  return data;
}

class tDirectTransform {
 public:
  explicit tDirectTransform(const std::vector<std::complex<f64>>& data) : data(data), turns(data.size()) {
    for (std::size_t i = 0; i < turns.size(); ++i) turns[i] = std::polar(1.0L, -2 * std::numbers::pi_v<long double> * i / turns.size());
  }
  std::complex<f64> at(u64 k) const {
    std::complex<long double> sum;
    for (std::size_t i = 0; i < data.size(); ++i) sum += std::complex<long double>(data[i]) * turns[i * k % data.size()];
    return {static_cast<f64>(sum.real()), static_cast<f64>(sum.imag())};
  }
  f64 norm() const {  // of the whole transform
    f64 sum = 0.0;
    for (const auto& value : data) sum += std::norm(value);
    return std::sqrt(sum * data.size());
  }

 private:
  const std::vector<std::complex<f64>>& data;
  std::vector<std::complex<long double>> turns;
};

inline std::complex<f64> fromHalfcomplex(const f64* spectrum, i32 stride, i32 length, i32 k) {
  const i32 positive = std::min(k, length - k);
  const f64 im = positive == 0 || 2 * positive == length ? 0.0 : spectrum[(length - positive) * stride];
  return {spectrum[positive * stride], k == positive ? im : -im};
}

// The bits of a transform of simple numbers. `transform` takes the real and the imaginary parts, and gives both.
template <class tTransform>
u64 hashTransform(i32 length, const tTransform& transform) {
  std::vector<f64> re(length), im(length), outRe(length), outIm(length);
  for (i32 i = 0; i < length; ++i) {
    re[i] = i % 17 * (i % 23) / 16.0;
    im[i] = i % 19 / 32.0;
  }
  transform(re.data(), im.data(), outRe.data(), outIm.data());
  u64 hash = 0;
  for (const auto& part : {outRe, outIm})
    for (const f64 value : part) hash = hash * 31 + std::bit_cast<u64>(value);
  return hash;
}
