#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvwaj/tFixedSizeControlParameterBlock.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVWAJ100 {
enum tControlCode : u32 {
  kControlCommit = 1,
  kControlStart = 2,
  kControlStop = 3,
  kControlUncommit = 4,
  kControlBatchBegin = 490,  // to a batch primitive, around the codes of the primitives of its batch
  kControlBatchEnd = 491,
  kPhaseInitialize = 4096,
  kPhaseConnect = 4097,
  kPhasePrepare = 4098,
  kPhaseReserve = 4099,
  kControlPreStart = 4100,
  kControlPostStop = 4101,
  kPhaseUnreserve = 4102,
  kPhaseUnprepare = 4103,
  kPhaseDisconnect = 4104,
  kPhaseAbort = 4105
};

struct tControlOperation {
  u32 runtimePrimitiveID = kAllOnes;
  u32 code = 0;
  friend bool operator==(const tControlOperation&, const tControlOperation&) = default;
};

class iPrimitiveSupervisor;
class iSupervisorLookup {
 public:
  virtual ~iSupervisorLookup() = default;
  virtual iPrimitiveSupervisor* getPrimitiveSupervisor(u32 runtimePrimitiveID, nKVJOXT100::tStatus2& status) = 0;  // null, without an error: none
};

class iPrimitiveSupervisor : public virtual nKVVUX100::tObject {  // consumes one settings object
 public:
  virtual void initialize(const iPrimitiveSettings& settings, nKVVUX100::tObject* context, nKVJOXT100::tStatus2& status) = 0;  // phase 4096
  virtual void updateSettings(const iPrimitiveSettings& settings, nKVJOXT100::tStatus2& status) = 0;
  virtual void connect(iSupervisorLookup&, nKVJOXT100::tStatus2&) {}  // 4097
  virtual void prepare(nKVJOXT100::tStatus2&) {}                      // 4098
  virtual void reserve(nKVJOXT100::tStatus2&) {}                      // 4099
  virtual void unreserve(nKVJOXT100::tStatus2&) {}                    // 4102
  virtual void unprepare(nKVJOXT100::tStatus2&) {}                    // 4103
  virtual void disconnect(nKVJOXT100::tStatus2&) {}                   // 4104
  virtual void control(u32 code, tFixedSizeControlParameterBlock* request, tFixedSizeControlParameterBlock* reply,
                       nKVJOXT100::tStatus2& status) = 0;  // either block may be null
  virtual void abort(nKVJOXT100::tStatus2&) {}             // 4105
};
}
