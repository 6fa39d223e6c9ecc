#pragma once
#include "kvjoxt/tStatus2.h"

namespace nKVJOXT100 {
// Sets a code whose report names what it is about: the usage tells whether that is a device, a channel or a terminal.
bool setNamedCode(tStatus2& status, i32 code, const char* component, u32 usage, const tWString& name,
                  std::source_location where = std::source_location::current());
}
