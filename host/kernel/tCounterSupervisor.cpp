/*
 * Simulates counters that send pulses to a terminal or count those that arrive there. At its start
 * a counter without a stream sends its pulses, while one with a stream notes how many its terminal
 * has had. A read then writes the pulses since that start into the frames, for each counter whose
 * settings name the stream being read.
 */
#include "tCounterSupervisor.h"

#include <cstring>

#include "kvqyai/cables.h"

namespace nHostTest {
using nKVQRT5R100::tCounterSettings;

void tCounterSupervisor::answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) {
  tKernelSupervisor::answer(code, request, reply, status);
  const auto* settings = getSettings<tCounterSettings>();
  if (code != nKVWAJ100::kControlStart || !settings) return;
  const tCIWString terminal = settings->terminal;
  terminal.checkAllocation(status);
  if (settings->streamID == kAllOnes)
    sendPulses(terminal, settings->pulseCount);
  else
    pulsesAtStart = countPulses(terminal);
}

u64 tCounterSupervisor::read(void* frames, u32 frameSize, u64 frameCount, f64, tStatus2& status) {
  checkTask(status);
  const std::lock_guard lock(host->mutex);
  if (status.isFatal() || !isRunning()) return 0;
  for (const tKernelSupervisor* other : host->supervisors) {
    const auto* counter = dynamic_cast<const tCounterSupervisor*>(other);
    const auto* settings = counter ? counter->getSettings<tCounterSettings>() : nullptr;
    if (!settings || settings->streamID != getID() || settings->frameOffset + sizeof(u32) > frameSize) continue;
    const tCIWString terminal = settings->terminal;
    terminal.checkAllocation(status);
    const u64 pulses = countPulses(terminal);
    const auto counted = static_cast<u32>(pulses - std::min(pulses, counter->pulsesAtStart));  // a cable may have been pulled
    // Counting down from 100, with 30 pulses at the start and 37 now, gives 93. Below 0 or beyond
    // 32 bits the unsigned count wraps around.
    const u32 count = settings->countsDown ? settings->initialCount - counted : settings->initialCount + counted;
    for (u64 i = 0; i < frameCount; ++i) std::memcpy(static_cast<u8*>(frames) + i * frameSize + settings->frameOffset, &count, sizeof count);
  }
  return status.isFatal() ? 0 : frameCount;
}
}
