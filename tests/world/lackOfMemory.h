#pragma once
#include <functional>
#include <string>
#include "kvjoxt/tStatus2.h"

namespace nHostTest {
// A piece of work that is to be tried without memory. Only `work` runs short of it.
struct tAllocationSweep {
  std::function<void()> prepare = [] {};                     // makes the fixture anew, before each run
  std::function<void(nKVJOXT100::tStatus2&)> work;           // after an error it is called once more on the same fixture
  std::function<std::string()> observe = [] { return ""; };  // all that the work brought about, as a text that is the same in each run
  std::function<void()> recover = [] {};                     // what a user does between an error and the next try
  std::function<void()> cleanUp = [] {};                     // ends the fixture
  u32 stride = 1;                                            // tries every n-th allocation; all of them with KV_FULL_SWEEPS=1 in the environment
};

u32 getSweepStride(u32 quickStride);  // 1 when the environment asks for full sweeps

// Runs the work once for each of its allocations, with that one failing. Demands -50352 or exactly the result of an undisturbed run,
// that a next try gives that result, and that nothing lent is left (`tLentObjects`). Gives the first faults, a line each; "": none.
[[nodiscard]] std::string sweepAllocations(const tAllocationSweep& sweep);
}
