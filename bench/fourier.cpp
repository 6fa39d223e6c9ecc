// packages: libkissfft-dev libgsl-dev
// libraries: gsl gslcblas
#include "comparison.h"
#include "tFourierTransform.h"

#include <gsl/gsl_fft_complex.h>
#include <kissfft/kissfft.hh>
#include <deque>

namespace {
using namespace nKVHARLEK_1_0;

// Must stay at its address, because the registered steps keep this and run long after the
// constructor. The order of the members counts too: status comes before ours and re before im,
// which are built from them.
struct tSubject {  // one length
  explicit tSubject(i32 length)
      : ours(length, status),
        re(length, 0.5),
        im(re),
        outRe(length),
        outIm(length),
        kiss(length, false),
        in(length),
        out(length),
        table(gsl_fft_complex_wavetable_alloc(length)),
        space(gsl_fft_complex_workspace_alloc(length)),
        inPlace(2 * length) {
    // The comparisons below are temporaries: their constructor registers the steps, and nothing of
    // them is needed later.
    const std::string name = "Fourier transform of " + std::to_string(length);
    const auto complex = [this] {
      ours.forward(re.data(), im.data(), outRe.data(), outIm.data());
      return outRe[1];
    };
    tComparison(name + " numbers, KissFFT", complex, [this] {
      kiss.transform(in.data(), out.data());
      return out[1].real();
    });
    tComparison(name + " numbers, GSL", complex, [this] {
      gsl_fft_complex_forward(inPlace.data(), 1, re.size(), table, space);
      // GSL stores real and imaginary parts in turn, hence 2 * length values; element 1 is the
      // imaginary part of the first number.
      return inPlace[1];
    });
    const auto real = [this] {
      ours.forwardReal(re.data(), outRe.data());
      return outRe[1];
    };
    // Both sides are our own transform here; the complex one stands in the peer's column.
    tComparison(name + ", real against complex", real, complex);
  }

  tStatus2 status;
  tFourierTransform ours;
  std::vector<f64> re, im, outRe, outIm;
  kissfft<f64> kiss;
  std::vector<std::complex<f64>> in, out;
  gsl_fft_complex_wavetable* table;
  gsl_fft_complex_workspace* space;
  std::vector<f64> inPlace;  // zeros, which stay so
};

const std::deque<tSubject> subjects = [] {
  std::deque<tSubject> all;
  // A deque builds its elements in place and doesn't move them as it grows, so the captured
  // pointers stay valid.
  for (const i32 length : {64, 120, 1000, 1024, 4096, 5040, 10000, 86 * 43}) all.emplace_back(length);
  return all;
}();
}
