#pragma once
#include <span>
#include "kvviq/iDeviceExpert.h"
#include "names.h"

// What the timing experts of a chassis offer for synchronization, whatever the kind of task.
namespace nKVOVX100 {
bool needsCommonTime(u32 attributeID);  // of a trigger or pulse by time, or of a timestamp: only a chassis that keeps time has it

// By this a strategy has a device analyze its timing once more, after it has given it the master's rate: delays depend on the rate.
class iRateFollower : public virtual tObject {
 public:
  virtual void analyzeAgain(tStatus2& status) = 0;
};

enum class tModuleMix : u8 { kAny, kNoDeltaSigma, kOnlyDeltaSigma };
constexpr tModuleMix mixOf(bool hasDeltaSigma, bool hasOthers) {
  return !hasDeltaSigma ? tModuleMix::kNoDeltaSigma : hasOthers ? tModuleMix::kAny : tModuleMix::kOnlyDeltaSigma;
}

struct tStrategyOffer {
  const char* className;
  tModuleMix modules = tModuleMix::kAny;  // that it can serve
  bool needsTime = false;
};
// Those of the offers that fit the task, in their order.
void offerStrategies(std::span<const tStrategyOffer> offers, tModuleMix modules, bool keepsTime, nKVVIQ200::iItemAdder<tNString>& classNames,
                     tStatus2& status);
}
