#pragma once
#include "tProductDescriptor.h"

// The watchdog knows its outputs only by their names, in the task's expert as well as in the runtime.
namespace nKVOVR100 {
tCIWString getDeviceOfChannel(std::u16string_view channel, tStatus2& status);             // "Dev1Bank1" of "Dev1Bank1/ao0"
const tProductDescriptor* findOutputProduct(const tCIWString& device, tStatus2& status);  // unknown or without analog outputs: null and -223747
}
