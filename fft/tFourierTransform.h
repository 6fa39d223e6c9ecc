#pragma once
#include "names.h"

#include <span>

namespace nKVHARLEK_1_0 {
// Discrete Fourier transforms of one length. Planned once, it serves many times, one thread at a time. Nothing is scaled: `backward` after
// `forward` gives the data times the length. Input and output must not overlap. Strides count numbers; stride 1 is by far the fastest, and
// length times stride must fit into an i32.
class tFourierTransform {
 public:
  // -200077: the length is below 1, or has a prime factor other than 2, 3, 5, 7, 11, 13, 17, 19, 29, 31, 37, 41 and 43. Such a transform
  // does nothing.
  tFourierTransform(i32 length, tStatus2& status);

  void forward(const f64* inRe, const f64* inIm, f64* outRe, f64* outIm, i32 inStride = 1, i32 outStride = 1);
  void backward(const f64* inRe, const f64* inIm, f64* outRe, f64* outIm, i32 inStride = 1, i32 outStride = 1) {
    forward(inIm, inRe, outIm, outRe, inStride, outStride);
  }

  // The spectrum of real samples in halfcomplex order: real parts of 0 to length / 2, then the imaginary parts backwards, down to 1.
  void forwardReal(const f64* samples, f64* spectrum, i32 inStride = 1, i32 outStride = 1);
  void backwardReal(const f64* spectrum, f64* samples, i32 inStride = 1, i32 outStride = 1);

 private:
  struct tStep {  // a pass of this radix, whose columns are the product of the later radices
    i32 radix, columns;
    tVector<f64> twiddleRe, twiddleIm;
  };
  struct alignas(64) tCacheLine {
    f64 numbers[8];
  };

  void plan(i32 newLength, tStatus2& status);
  void addStep(i32 radix, i32 columns, tStatus2& status);
  template <class tPass, class tTwiddlePass>
  static void run(std::span<const tStep> steps, i64 in, i64 out, i32 inStride, const tPass& pass, const tTwiddlePass& twiddlePass);

  i32 length = 0;
  i32 lanes = 1;  // transforms side by side; the first step joins them
  tVector<tStep> steps;
  tVector<tCacheLine> workRe, workIm;
};
}
