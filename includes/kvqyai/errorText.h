#pragma once
#include "kvjoxt/tStatus2.h"

namespace nKVQYAI100 {
// An error for those who look at a screen: its text and code, then a line for each item of its report. Items, attributes and values have their
// names, as far as the host knows them, and devices the name that the user gave them.
tNString explainError(const nKVJOXT100::tStatus2& status);
}
