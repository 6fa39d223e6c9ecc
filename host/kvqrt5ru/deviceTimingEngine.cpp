#include "kvqrt5r/timingEngine.h"

namespace nKVQRT5R100 {
namespace {
constexpr const char* kGates[] = {"_Ctr0Z", "_Ctr1Z", "_Ctr2Z", "_Ctr3Z", "_Ctr4Z", "_Ctr5Z", "_Ctr6Z", "_Ctr7Z"};
constexpr const char* kSources[] = {"_Ctr0A", "_Ctr1A", "_Ctr2A", "_Ctr3A", "_Ctr4A", "_Ctr5A", "_Ctr6A", "_Ctr7A"};
constexpr const char* kOutputs[] = {"_Ctr0Out", "_Ctr1Out", "_Ctr2Out", "_Ctr3Out", "_Ctr4Out", "_Ctr5Out", "_Ctr6Out", "_Ctr7Out"};
constexpr const char* kAuxiliaries[] = {"_Ctr0B", "_Ctr1B", "_Ctr2B", "_Ctr3B", "_Ctr4B", "_Ctr5B", "_Ctr6B", "_Ctr7B"};
}
const tTimingEngineCapabilities kDeviceTimingEngine{4, 80e6, {nullptr, nullptr, kGates, kSources, kOutputs, kAuxiliaries}};
}
