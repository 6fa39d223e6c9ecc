#pragma once
#include "kvwaj/hostTest.h"

namespace nHostTest {
iKernelDriver* getKernelDriver(nKVJOXT100::tStatus2& status);  // null and -200324: none
void recordSettings(const tRecordedSettings& settings);
}
