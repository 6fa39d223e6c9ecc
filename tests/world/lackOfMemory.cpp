/*
 * Finds out whether work copes with a failed allocation by repeating it with a later allocation
 * failing in each run. An undisturbed run first gives the expected text. Then each run gets a
 * fresh fixture, one failure and a verdict, until a run meets no failure, because the count has
 * passed the last allocation, or the list of faults is full.
 */
#include "lackOfMemory.h"
#include <cstdio>
#include <cstdlib>
#include "tTestWorld.h"

namespace nHostTest {
using nKVJOXT100::tStatus2;

namespace {
constexpr u32 kMostFaultsTold = 8;

std::string describe(const tStatus2& status) {
  return std::to_string(status.getCode()) + " (" + status.getSourceFile() + ":" + std::to_string(status.getLine()) + ")";
}

std::string compare(const std::string& result, const std::string& expected) {  // shows where two long texts part
  if (result == expected) return "";
  constexpr std::size_t kBefore = 60, kShown = 160;
  // The search ends with the shorter text, so `start` lies within both and substr can't throw.
  // With 200 equal characters the excerpts begin at 140.
  const auto same = static_cast<std::size_t>(std::ranges::mismatch(result, expected).in1 - result.begin());
  const std::size_t start = same - std::min(same, kBefore);
  return "\"" + result.substr(start, kShown) + "\" in place of \"" + expected.substr(start, kShown) + "\"";
}

// What is wrong with a run that has ended with this status.
std::string judge(const tAllocationSweep& sweep, const tStatus2& status, const std::string& expected) {
  if (!status.isFatal()) {
    const std::string difference = compare(sweep.observe(), expected);
    return difference.empty() ? "" : "success, but " + difference;
  }
  if (status != kStatusNoMemory) return "error " + describe(status);
  sweep.recover();
  tStatus2 again;
  sweep.work(again);
  if (again.isFatal()) return "after " + describe(status) + " the next try gives " + describe(again);
  const std::string difference = compare(sweep.observe(), expected);
  return difference.empty() ? "" : "after " + describe(status) + " the next try gives " + difference;
}
}

u32 getSweepStride(u32 quickStride) {
  const char* wanted = std::getenv("KV_FULL_SWEEPS");  // 7: every seventh
  // Text that isn't a number counts as 0 and so becomes 1; a step of 0 would try the same
  // allocation again and again.
  return wanted ? static_cast<u32>(std::max(std::atoi(wanted), 1)) : quickStride;
}

std::string sweepAllocations(const tAllocationSweep& sweep) {
  sweep.prepare();
  tStatus2 undisturbed;
  sweep.work(undisturbed);
  const std::string expected = sweep.observe();
  sweep.cleanUp();
  if (undisturbed.isFatal()) return "the undisturbed run gives " + describe(undisturbed);

  std::string faults;
  u32 faultCount = 0, runCount = 0;
  for (u32 successes = 0; faultCount < kMostFaultsTold; successes += getSweepStride(sweep.stride), ++runCount) {
    // Made before the fixture and gone after cleanUp, so it spans all that a run lends.
    const tLentObjects lent;
    sweep.prepare();
    tStatus2 status;
    bool hasFailed = false;
    {
      // Ends with this block, so that observing and the next try have memory again.
      const tFailAllocations failing(successes, 1);
      sweep.work(status);
      hasFailed = failing.getFailureCount() > 0;
    }
    const std::string fault = judge(sweep, status, expected);
    sweep.cleanUp();
    if (!fault.empty()) {
      faults += "allocation " + std::to_string(successes) + ": " + fault + "\n";
      ++faultCount;
    }
    if (!hasFailed) break;
  }
  if (std::getenv("KV_FULL_SWEEPS")) std::printf("%u allocations tried\n", runCount);
  // The run without a failure leaves the loop before it is counted, so 0 means that even the first
  // run had nothing to fail.
  return runCount == 0 && faults.empty() ? "the work allocates nothing" : faults;
}
}
