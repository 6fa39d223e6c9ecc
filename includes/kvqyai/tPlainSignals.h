#pragma once
#include <functional>
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nHostTest {
struct tPlainSignals {  // while this exists, each sample of a plain analog input has a value of its own, in place of that of tPlainSamples
  using tSignal = std::function<f64(const tCIWString& physicalChannel, u64 sample)>;  // samples count from the task's start
  explicit tPlainSignals(tSignal signal);
  ~tPlainSignals();
  tPlainSignals(const tPlainSignals&) = delete;
  tPlainSignals& operator=(const tPlainSignals&) = delete;
};
}
