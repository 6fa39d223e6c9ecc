#pragma once
#include "kvgufu/tString.h"

namespace nHostTest {
tVector<tNString> getClassNames();  // of all classes that are registered now, in alphabetical order
}
