/*
 * Provides the memory functions on top of malloc and free, and lets tests make allocations fail.
 * The plan and the counter belong to a thread, so tFailAllocations affects the thread that creates
 * it, and just those requests that pass a status.
 */
#include "kvgufu/allocation.h"
#include "kvgufu/hostTest.h"

#include <cstdlib>

namespace {
struct tPlan {
  u32 successes = 0, failures = 0;
  u32 failed = 0;
};
thread_local tPlan plan;
thread_local u64 allocationCount = 0;
}

// With 2 successes and 1 failure planned, two calls pass, the third fails and later ones pass
// again. kAllOnes failures are not counted down and so do not end.
bool _memMayGrow() {
  if (plan.failures == 0) return true;
  if (plan.successes > 0) {
    --plan.successes;
    return true;
  }
  if (plan.failures != kAllOnes) --plan.failures;
  ++plan.failed;
  return false;
}

void* _memNewUsingCRT(std::size_t size, u32, i32* status) {
  if (status && *status < 0) return nullptr;
  ++allocationCount;
  // malloc(0) may return null, which would look like a failure, so one byte is requested instead.
  void* storage = !status || _memMayGrow() ? std::malloc(size > 0 ? size : 1) : nullptr;
  if (!storage && status) mergeStatus(*status, kStatusNoMemory);
  return storage;
}

void _memDelete(void* storage) { std::free(storage); }

namespace nHostTest {
tFailAllocations::tFailAllocations(u32 successes, u32 failures) { plan = {successes, failures}; }
tFailAllocations::~tFailAllocations() { plan = {}; }
u32 tFailAllocations::getFailureCount() const { return plan.failed; }
u64 getAllocationCount() { return allocationCount; }
}
