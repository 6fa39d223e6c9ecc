#pragma once
#include "kvqyrl/streams.h"
#include "tKernelSupervisor.h"

namespace nHostTest {
// The stream over a reader of lines. It gives their states as they are now, and sets those of the readers' masks when it is written.
class tDigitalStreamSupervisor : public tKernelSupervisor,
                                 public nKVQYRL100::iInputStreamPrimitiveSupervisor,
                                 public nKVQYRL100::iOutputStreamPrimitiveSupervisor,
                                 private nKVQYRL100::iInputStream,
                                 private nKVQYRL100::iOutputStream {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  nKVQYRL100::iInputStream* getInputStream(tStatus2& status) override { return status.isFatal() ? nullptr : this; }
  nKVQYRL100::iOutputStream* getOutputStream(tStatus2& status) override { return status.isFatal() ? nullptr : this; }

 private:
  u64 read(void* frames, u32 frameSize, u64 frameCount, f64 timeout, tStatus2& status) override;
  void write(u32 frameCount, u32, const tVector<u16>& codes, u32, tStatus2& status) override;
};

// Change detection over the modules of a chassis. Without DMA it is the task's stream, with one sample for each change since its start.
class tChangeDetectionSupervisor : public tKernelSupervisor, public nKVQYRL100::iInputStreamPrimitiveSupervisor, private nKVQYRL100::iInputStream {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  nKVQYRL100::iInputStream* getInputStream(tStatus2& status) override { return status.isFatal() ? nullptr : this; }
  void noteChange(i32 port, u32 linesBefore, u32 lines);  // of its chassis, once the port has them; with the host locked

 private:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override;
  u64 read(void* frames, u32 frameSize, u64 frameCount, f64 timeout, tStatus2& status) override;

  tVector<u8> samples;  // not read yet
};
}
