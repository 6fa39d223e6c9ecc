#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvwaj/tFixedSizeControlParameterBlock.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVWAJ100 {
// Commit, pre-start and start take a primitive from reserved to running; stop, post-stop and uncommit take it back.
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

// A request without data to one primitive.
struct tControlOperation {
  u32 runtimePrimitiveID = kAllOnes;
  u32 code = 0;
  friend bool operator==(const tControlOperation&, const tControlOperation&) = default;
};

class iPrimitiveSupervisor;
// Finds the other primitives of a runtime. They stay the runtime's; keep a pointer from `connect` to `disconnect` at most.
class iSupervisorLookup {
 public:
  virtual ~iSupervisorLookup() = default;
  virtual iPrimitiveSupervisor* getPrimitiveSupervisor(u32 runtimePrimitiveID, nKVJOXT100::tStatus2& status) = 0;  // null, without an error: none
};

// Carries out one settings object. The runtime creates it by name when the settings arrive, and deletes it when they are removed. At a reserve all
// supervisors get `connect`, then all `prepare`, then all `reserve`, those of the kernel side first; an unreserve goes the same way back, and so
// does a reserve that fails. The runtime holds no lock meanwhile: a supervisor may run whole tasks of its own.
class iPrimitiveSupervisor : public virtual nKVVUX100::tObject {
 public:
  // Copy what is needed: the settings may go after the call. Settings of another class: -89000. The context is always null.
  virtual void initialize(const iPrimitiveSettings& settings, nKVVUX100::tObject* context, nKVJOXT100::tStatus2& status) = 0;  // phase 4096
  // The same for changed settings, only while the runtime isn't reserved.
  virtual void updateSettings(const iPrimitiveSettings& settings, nKVJOXT100::tStatus2& status) = 0;
  virtual void connect(iSupervisorLookup&, nKVJOXT100::tStatus2&) {}  // 4097
  virtual void prepare(nKVJOXT100::tStatus2&) {}                      // 4098
  virtual void reserve(nKVJOXT100::tStatus2&) {}                      // 4099
  virtual void unreserve(nKVJOXT100::tStatus2&) {}                    // 4102
  virtual void unprepare(nKVJOXT100::tStatus2&) {}                    // 4103
  virtual void disconnect(nKVJOXT100::tStatus2&) {}                   // 4104
  // May come in any state, from the task or from another supervisor. An unknown code: -50256.
  virtual void control(u32 code, tFixedSizeControlParameterBlock* request, tFixedSizeControlParameterBlock* reply,
                       nKVJOXT100::tStatus2& status) = 0;  // either block may be null
  // From any thread: ends what waits.
  virtual void abort(nKVJOXT100::tStatus2&) {}  // 4105
};
}
