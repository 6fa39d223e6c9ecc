#pragma once
#include "tUserTask.h"

// Is a task that its user has changed like a new one that gets the final settings at once?
namespace nHostTest {
tFacts observeRun(tUserTask& task);                                    // lets it run for a few samples, and leaves it verified
tFacts compare(const tTaskKind& kind, tFacts facts, tFacts expected);  // differences between two runs, without those that may be
}
