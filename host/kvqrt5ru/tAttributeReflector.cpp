#include "kvqrt5r/timingEngine.h"
#include "kvrvta/tAttributeID.h"

namespace nKVQRT5R100 {
using namespace nKVRVTA100;
using nKVJOXT100::tStatus2;

void tAttributeReflector::initialize(const tTimingEngineCapabilities& timingEngine, tStatus2& status) {
  if (!status.isFatal()) capabilities = &timingEngine;
}

void tAttributeReflector::getAttribute(u32 attributeID, const tCIWString&, nKVJOK100::iValue& receiver, tStatus2& status) {
  constexpr i32 kNotAnswered = -200197;
  constexpr u32 kCounterResolution = 32;  // bits
  const auto answer = [&]<class T>(const T& value) { receiver.assign(nKVJOK100::tValue<T>(value), status); };
  if (!capabilities) status.setCode(kNotAnswered, "kvqrt5ru");
  if (status.isFatal()) return;
  switch (attributeID) {
    case kDeviceCounterInputTriggers:
    case kDeviceCounterOutputTriggers:
      return answer(tVector<i32>(1, kStartTriggerEvent));
    case kDeviceCounterInputSampleModes:
    case kDeviceCounterOutputSampleModes: {
      constexpr i32 kModes[] = {kFinite, kContinuous};
      return answer(tVector<i32>(std::begin(kModes), std::end(kModes)));
    }
    case kDeviceCounterOutput12138:
      return answer(tVector<u32>(1, 0));
    case kDeviceCounterTimebaseRate:
    case kDeviceCounterTimebaseRateAlias:
      return answer(capabilities->counterTimebaseRate);
    case kDeviceCounterResolution:
    case kDeviceCounterResolutionAlias:
      return answer(kCounterResolution);
    case kDeviceCounterOutput9506:
    case kDeviceCounterInput10654:
    case kDeviceCounterOutput10657:
    case kDeviceCounterOutput10658:
    case kDeviceCounterOutput12123:
      return answer(capabilities->counterCount);
  }
  status.setCode(kNotAnswered, "kvqrt5ru");
}
}
