#include "tFourierTransform.h"
#include "directTransform.h"
#include "kvgufu/allocation.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

namespace {
// Odd and even ones, also multiples of four, take different ways; short ones, too.
constexpr i32 kLengths[] = {1,   2,   3,   4,   6,   7,   10,  12,  18,   20,   34,   36,   43,   44,   64,   86,
                            100, 105, 120, 209, 256, 725, 882, 962, 1000, 1189, 3698, 4096, 5040, 7215, 9945, 10000};

void transformThereAndBack(i32 length, bool isReal) {
  tStatus2 status;
  tFourierTransform transform(length, status);
  ASSERT_EQ(status, 0);
  const auto data = randomData(length, isReal);
  const tDirectTransform direct(data);
  const f64 tolerance = 3e-13 * direct.norm();
  std::vector<std::complex<f64>> dense, spectrum(length);
  for (const auto& [inStride, outStride] : {std::pair(1, 1), std::pair(2, 3), std::pair(3, 1)}) {
    std::vector<f64> re(length * inStride), im = re, outRe(length * outStride), outIm = outRe;
    for (i32 i = 0; i < length; ++i) {
      re[i * inStride] = data[i].real();
      im[i * inStride] = data[i].imag();
    }
    if (isReal)
      transform.forwardReal(re.data(), outRe.data(), inStride, outStride);
    else
      transform.forward(re.data(), im.data(), outRe.data(), outIm.data(), inStride, outStride);
    for (i32 k = 0; k < length; ++k)
      spectrum[k] = isReal ? fromHalfcomplex(outRe.data(), outStride, length, k) : std::complex(outRe[k * outStride], outIm[k * outStride]);
    if (dense.empty()) dense = spectrum;
    ASSERT_EQ(spectrum, dense);  // to the last bit, however many columns are done at a time
    for (i32 k = 0; k < length; k += 1 + length / 20) ASSERT_LE(std::abs(spectrum[k] - direct.at(k)), tolerance) << k;

    if (isReal)
      transform.backwardReal(outRe.data(), re.data(), outStride, inStride);
    else
      transform.backward(outRe.data(), outIm.data(), re.data(), im.data(), outStride, inStride);
    for (i32 i = 0; i < length; ++i) ASSERT_LE(std::abs(std::complex(re[i * inStride], im[i * inStride]) / f64(length) - data[i]), tolerance) << i;
  }
}
}

TEST(tFourierTransform, transformsThereAndBack) {
  for (const i32 length : kLengths)
    for (const bool isReal : {false, true}) {
      SCOPED_TRACE(testing::Message() << length << (isReal ? " real" : " complex") << " numbers");
      transformThereAndBack(length, isReal);
    }
}

TEST(tFourierTransform, givesTheSameBitsEverywhere) {
  u64 hash = 0;
  for (const i32 length : {882, 3698, 9945}) {  // no multiples of four: processors without AVX2 have other steps for those
    tStatus2 status;
    tFourierTransform transform(length, status);
    hash = hash * 31 + hashTransform(length, [&](auto... parts) { transform.forward(parts...); });
  }
  EXPECT_EQ(hash, 4510061490055419539u);
}

TEST(tFourierTransform, refusesWhatItCannotTransform) {
  f64 in[94] = {1.0}, out[94] = {};
  for (const i32 length : {-4, 0, 23, 47, 94}) {
    tStatus2 status;
    tFourierTransform transform(length, status);
    EXPECT_EQ(status, -200077) << length;
    transform.forward(in, in, out, out);
    transform.backwardReal(in, out);
    EXPECT_EQ(out[0], 0.0) << length;
  }
  for (u32 successes = 0; successes < 8; ++successes) {
    const nHostTest::tFailAllocations noMemory(successes);
    tStatus2 status;
    tFourierTransform transform(64, status);
    EXPECT_EQ(status, -50352) << successes;
    transform.forwardReal(in, out);
    EXPECT_EQ(out[0], 0.0);
  }
}
