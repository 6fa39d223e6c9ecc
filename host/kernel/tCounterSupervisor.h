#pragma once
#include "kvqrt5r/tCounterSettings.h"
#include "kvqyrl/streams.h"
#include "tKernelSupervisor.h"

namespace nHostTest {
// A counter of a timing engine. An output sends all its pulses at its start; an input counts those that have come since its own.
class tCounterSupervisor : public tKernelSupervisor, public nKVQYRL100::iInputStreamPrimitiveSupervisor, public nKVQYRL100::iInputStream {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  nKVQYRL100::iInputStream* getInputStream(tStatus2& status) override { return status.isFatal() ? nullptr : this; }
  u64 read(void* frames, u32 frameSize, u64 frameCount, f64 timeout, tStatus2& status) override;  // of all counters that name this stream

 protected:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override;

 private:
  u64 pulsesAtStart = 0;
};
}
