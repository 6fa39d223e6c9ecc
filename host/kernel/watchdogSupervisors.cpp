/*
 * Simulates a chassis watchdog and the persistence task that feeds it values for its expiration.
 * Requests reset the silence that passTime adds up; once it reaches the marked timeout, expire
 * puts the kept line states and codes into the host. While persistence is keeping, findKeeper
 * leads a writer of the same runtime to the watchdog of the matching device, whose keepLines and
 * keepCodes then store the values.
 */
#include "watchdogSupervisors.h"

#include <algorithm>
#include <cmath>

namespace nHostTest {
namespace {
enum tRequest : u32 { kFeed = 470, kClearExpiration, kHasExpired, kBeginKeeping, kEndKeeping, kBeginStates };
constexpr f64 kTimebaseRate = 40e6;  // Hz
}

void tWatchdogSupervisor::answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) {
  // Taken before hasExpired is reset below, because the silence depends on the old value: a
  // clearing without an expiration doesn't count as a feeding.
  const bool endsExpiration = code == kClearExpiration && hasExpired;
  if (code == nKVWAJ100::kControlStart || endsExpiration) hasExpired = false;
  if (code == nKVWAJ100::kControlStart || endsExpiration || code == kFeed) silence = 0;
  if (code == kHasExpired) reply.writeU32(hasExpired, status);
  if (code == kBeginStates) {  // the states of an earlier reservation are void
    lines.clear();
    codes.clear();
  }
  tKernelSupervisor::answer(code, request, reply, status);
}

void tWatchdogSupervisor::keepLines(i32 port, u32 mask, u32 states, tStatus2& status) {
  lines.push_back({port, mask, states});
  lines.checkAllocation(status);
  lines.clearAllocationFailed();  // the next write may have memory
}

void tWatchdogSupervisor::keepCodes(const tVector<u16>& written, tStatus2& status) {
  codes.insert(codes.end(), written.begin(), written.end());
  codes.checkAllocation(status);
  codes.clearAllocationFailed();
}

void tWatchdogSupervisor::passTime(f64 seconds) {
  const u64 timeout = getMarked("timeout");  // 0: none
  if (!isRunning() || hasExpired || timeout == 0) return;
  silence += seconds;
  // Ten times 0.1 s add up to slightly less than 1 s; rounding to whole ticks still gives 40000000
  // and meets a timeout of that size.
  if (std::round(silence * kTimebaseRate) >= static_cast<f64>(timeout)) expire();  // a sum of short times is rarely exact
}

void tWatchdogSupervisor::expire() {
  hasExpired = true;
  for (const auto& [port, mask, states] : lines) {
    u32& all = host->chassis[getDevice()].lines[port];
    // Lines outside the mask stay: 1100 with mask 0110 and states 0010 becomes 1010. Where masks
    // overlap, the entry kept last wins.
    all = (all & ~mask) | (states & mask);
  }
  host->writtenCodes.insert(host->writtenCodes.end(), codes.begin(), codes.end());
}

void tMessagePersistenceSupervisor::answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) {
  if (code == kBeginKeeping || code == kEndKeeping) isKeeping = code == kBeginKeeping;
  tKernelSupervisor::answer(code, request, reply, status);
}

bool tMessagePersistenceSupervisor::keepsFor(const tWatchdogSupervisor& watchdog) const {
  u32 place = 0;
  const bool isReserved = watchdog.getRuntime() != nullptr;  // another task may have one of the same chassis
  // place advances with each marked word, so the words must be marked in the order of getWord.
  return isKeeping && isReserved &&
         std::ranges::all_of(getAllMarked("device"), [&](u64 word) { return word == watchdog.getDevice().getWord(place++); });
}

tWatchdogSupervisor* findKeeper(const tSimulatedHost& host, const tKernelSupervisor& writer) {
  for (const tKernelSupervisor* one : host.supervisors) {
    const auto* persistence = dynamic_cast<const tMessagePersistenceSupervisor*>(one);
    if (!persistence || persistence->getRuntime() != writer.getRuntime()) continue;
    for (tKernelSupervisor* other : host.supervisors)
      if (auto* watchdog = dynamic_cast<tWatchdogSupervisor*>(other); watchdog && persistence->keepsFor(*watchdog)) return watchdog;
  }
  return nullptr;
}
}
