#pragma once
#include "kvrvts/tCaseInsensitiveBasicString.h"

// The cables that `connectLines` has laid, as counters use them: plain ones and those of the kernel side.
namespace nHostTest {
void sendPulses(const tCIWString& outputTerminal, u64 count);
u64 countPulses(const tCIWString& inputTerminal);  // all that have come so far
}
