#include "passes.h"
#include "directTransform.h"
#include <gmock/gmock.h>

using namespace ::nKVHARLEK_1_0;

namespace {
constexpr f64 kGap = 1e300;  // between strided elements: nobody touches it

struct tTwiddles {
  tTwiddles(i32 radix, i32 columns) {
    for (i32 k = 1; k < columns; ++k)
      for (i32 j = 1; j < radix; ++j) {
        const f64 angle = 2 * std::numbers::pi * j * k / (radix * columns);
        re.push_back(std::cos(angle));
        im.push_back(-std::sin(angle));
      }
  }
  std::vector<f64> re, im;
};

std::vector<f64> real(i32 radix, const std::vector<f64>& in) {
  std::vector<f64> out(in.size());
  kRealPassTable[radix](in.data(), out.data(), 1, 1, static_cast<i32>(in.size()) / radix);
  return out;
}
std::vector<f64> halfcomplex(i32 radix, std::vector<f64> data) {
  const i32 columns = static_cast<i32>(data.size()) / radix;
  const tTwiddles twiddles(radix, columns);
  kHalfcomplexTwiddlePassTable[radix](data.data(), twiddles.re.data(), twiddles.im.data(), 1, columns);
  return data;
}
}

TEST(passes, existForTheRadicesOfTheList) {
  std::vector<i32> radices;
  for (i32 radix = 43; radix >= 0; --radix) {
    const bool exists = kRealPassTable[radix];
    EXPECT_EQ(exists, kComplexPassTable[radix] && kComplexTwiddlePassTable[radix] && kHalfcomplexTwiddlePassTable[radix]) << radix;
    if (exists) radices.push_back(radix);
  }
  EXPECT_THAT(radices, testing::ElementsAre(43, 41, 37, 32, 31, 29, 19, 18, 17, 16, 14, 13, 11, 10, 9, 8, 7, 5, 4, 3, 2));
}

TEST(passes, giveKnownSpectraToTheLastBit) {
  constexpr f64 kRootHalf = 0.7071067811865476;
  EXPECT_THAT(real(2, {5, 3}), testing::ElementsAre(8, 2));
  EXPECT_THAT(real(3, {1, 2, 4}), testing::ElementsAre(7, -2, 1.7320508075688772));
  EXPECT_THAT(real(4, {0, 1, 2, 3}), testing::ElementsAre(6, -2, -2, 2));
  EXPECT_THAT(real(5, {0, 1, 2, 3, 4}), testing::ElementsAre(10, -2.5, -2.5, 0.8122992405822658, 3.440954801177934));
  EXPECT_THAT(real(7, {0, 1, 2, 3, 4, 5, 6}), testing::ElementsAre(21, -3.500000000000007, -3.500000000000007, -3.500000000000007, 0.7988521603655281,
                                                                   2.7911568610884117, 7.267824888003173));
  EXPECT_THAT(real(8, {0, 1, 0, 0, 0, 0, 0, 0}), testing::ElementsAre(1, kRootHalf, 0, -kRootHalf, -1, -kRootHalf, -1, -kRootHalf));
  EXPECT_THAT(halfcomplex(3, {1, 2, 3}), testing::ElementsAre(6, -1.5, 0.8660254037844386));
  EXPECT_THAT(halfcomplex(2, {4, -2, 6, -2}), testing::ElementsAre(10, -2, -2, 2));
}

// The constants of the codelets are worked out at compile time: with every compiler they are the same.
TEST(passes, giveTheSameBitsEverywhere) {
  u64 hash = 0;
  for (const i32* radix = kFactorList; *radix > 0; ++radix)
    hash = hash * 31 +
           hashTransform(*radix, [&](f64* re, f64* im, f64* outRe, f64* outIm) { kComplexPassTable[*radix](re, im, outRe, outIm, 1, 1, 1); });
  EXPECT_EQ(hash, 536811948961616220u);
}

// Each radix alone, three transforms at once, with gaps between all numbers.
TEST(passes, transformEveryRadix) {
  for (const i32* radix = kFactorList; *radix > 0; ++radix) {
    const i32 r = *radix, kCount = 3, kIn = 2, kOut = 3;
    const auto data = randomData(r * kCount, false);
    std::vector<f64> in[2], out[3];
    for (auto& part : in) part.assign(r * kCount * kIn, kGap);
    for (auto& part : out) part.assign(r * kCount * kOut, kGap);
    for (i32 i = 0; i < r * kCount; ++i) {
      in[0][i * kIn] = data[i].real();
      in[1][i * kIn] = data[i].imag();
    }
    kComplexPassTable[r](in[0].data(), in[1].data(), out[0].data(), out[1].data(), kIn, kOut, kCount);
    kRealPassTable[r](in[0].data(), out[2].data(), kIn, kOut, kCount);
    for (i32 i = 0; i < kCount; ++i) {
      std::vector<std::complex<f64>> own, ownReal;
      for (i32 j = 0; j < r; ++j) {
        own.push_back(data[i + j * kCount]);
        ownReal.push_back(own.back().real());
      }
      const tDirectTransform direct(own), directReal(ownReal);
      for (i32 q = 0; q < r; ++q) {
        const i32 place = (i * r + q) * kOut;
        EXPECT_LE(std::abs(std::complex(out[0][place], out[1][place]) - direct.at(q)), 3e-13 * direct.norm()) << r << " at " << q;
        EXPECT_LE(std::abs(fromHalfcomplex(&out[2][i * r * kOut], kOut, r, q) - directReal.at(q)), 3e-13 * directReal.norm()) << r << " at " << q;
      }
    }
    for (const auto& part : out)
      for (i32 i = 0; i < r * kCount * kOut; ++i) EXPECT_EQ(part[i] == kGap, i % kOut != 0) << r;

    // In place it gives the same bits.
    std::vector<f64> re(r), im(r), same = re;
    kComplexPassTable[r](in[0].data(), in[1].data(), re.data(), im.data(), kIn, 1, 1);
    kRealPassTable[r](in[0].data(), same.data(), kIn, 1, 1);
    std::vector<f64> samples = in[0];
    kHalfcomplexTwiddlePassTable[r](samples.data(), nullptr, nullptr, kIn, 1);
    kComplexTwiddlePassTable[r](in[0].data(), in[1].data(), nullptr, nullptr, kIn, 1);
    for (i32 q = 0; q < r; ++q) {
      EXPECT_EQ(samples[q * kIn], same[q]) << r;
      EXPECT_EQ(std::complex(in[0][q * kIn], in[1][q * kIn]), std::complex(re[q], im[q])) << r;
    }
  }
}

// Transforms of every radix-th number become the transform of all, for each kind of column that there can be.
TEST(passes, combineColumns) {
  for (const i32* radix = kFactorList; *radix > 0; ++radix)
    for (const i32 columns : {2, 3, 4, 5, 9, 10}) {
      const i32 r = *radix, length = r * columns, kStride = 3;
      const tTwiddles twiddles(r, columns);
      for (const bool isReal : {false, true}) {
        const auto data = randomData(length, isReal);
        std::vector<f64> re(length * kStride, kGap), im = re;
        for (i32 j = 0; j < r; ++j) {
          std::vector<std::complex<f64>> own;
          for (i32 i = 0; i < columns; ++i) own.push_back(data[j + i * r]);
          const tDirectTransform direct(own);
          for (i32 k = 0; k < columns; ++k) {
            const std::complex<f64> value = direct.at(k);
            re[(j * columns + k) * kStride] = isReal && 2 * k > columns ? -value.imag() : value.real();
            im[(j * columns + k) * kStride] = value.imag();
          }
        }
        if (isReal)
          kHalfcomplexTwiddlePassTable[r](re.data(), twiddles.re.data(), twiddles.im.data(), kStride, columns);
        else
          kComplexTwiddlePassTable[r](re.data(), im.data(), twiddles.re.data(), twiddles.im.data(), kStride, columns);
        const tDirectTransform direct(data);
        const f64 tolerance = 3e-13 * direct.norm();
        for (i32 k = 0; k < length; ++k) {
          const auto value = isReal ? fromHalfcomplex(re.data(), kStride, length, k) : std::complex(re[k * kStride], im[k * kStride]);
          ASSERT_LE(std::abs(value - direct.at(k)), tolerance) << r << " x " << columns << " at " << k << ", real: " << isReal;
        }
      }
    }
}
