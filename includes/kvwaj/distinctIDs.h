#pragma once
#include "kvgufu/types.h"

namespace nHostTest {
// Runtime primitive IDs go on above this number, unless they are there already: a test can then tell them from other values.
void skipRuntimePrimitiveIDs(u32 last);
}
