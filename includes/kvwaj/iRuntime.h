#pragma once
#include "kvwaj/iPrimitiveSupervisor.h"
#include "kvwaj/identifiers.h"

namespace nKVWAJ100 {
// Changes to a runtime's primitives, in order. It keeps clones of the settings, also after it was applied: clearing is the caller's step.
class iRuntimeSpecificationChangeList {
 public:
  virtual ~iRuntimeSpecificationChangeList() = default;
  virtual void addPrimitiveSettings(const iPrimitiveSettings& settings, const tNString& supervisorClassName, const tEnvironmentID& environment,
                                    nKVJOXT100::tStatus2& status) = 0;
  virtual void removePrimitiveSettings(u32 runtimePrimitiveID, const tEnvironmentID& environment, nKVJOXT100::tStatus2& status) = 0;
  virtual void updatePrimitiveSettings(const iPrimitiveSettings& settings, const tEnvironmentID& environment, u32 updateFlag,
                                       nKVJOXT100::tStatus2& status) = 0;
  virtual void clear(nKVJOXT100::tStatus2& status) = 0;
};
// The caller gives a list back here, whatever the status holds; null is allowed.
class tRuntimeSpecificationChangeListFactory {
 public:
  static iRuntimeSpecificationChangeList* createChangeList(nKVJOXT100::tStatus2& status);
  static void destroyChangeList(iRuntimeSpecificationChangeList* list, nKVJOXT100::tStatus2& status);
};
}

namespace nKVWAJ110 {
inline constexpr u32 kRuntimeNew = 1;  // results of getState; kAllOnes: the runtime is lost
inline constexpr u32 kRuntimeReserved = 2;
inline constexpr u32 kRuntimeCommitted = 4;

// A set of primitives with their supervisors: a task has one, and so has each piece of the library that reaches a device without a task. A step up
// that fails leaves the state as it was; a step down from a state below does nothing.
class iRuntime : public nKVWAJ100::iSupervisorLookup {
 public:
  virtual u32 createRuntimePrimitiveID(nKVJOXT100::tStatus2& status) = 0;  // all ones when it fails
  virtual void releaseRuntimePrimitiveID(u32 id, nKVJOXT100::tStatus2& status) = 0;
  // Only while the runtime is new, else -50150. Stops at the first failure, and deletes the supervisors that it has added until then.
  virtual void applyChangeList(nKVWAJ100::iRuntimeSpecificationChangeList* list, nKVJOXT100::tStatus2& status) = 0;
  virtual void reserve(nKVJOXT100::tStatus2& status) = 0;    // 1 to 2
  virtual void commit(nKVJOXT100::tStatus2& status) = 0;     // 2 to 4
  virtual void uncommit(nKVJOXT100::tStatus2& status) = 0;   // 4 to 2
  virtual void unreserve(nKVJOXT100::tStatus2& status) = 0;  // 2 to 1
  virtual u32 getState(nKVJOXT100::tStatus2& status) = 0;
  // In any state. An ID without a primitive: -50150. Either block may be null. A list stops at its first failure.
  virtual void performControlOperation(const nKVWAJ100::tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                                       nKVWAJ100::tFixedSizeControlParameterBlock* reply, nKVJOXT100::tStatus2& status) = 0;
  virtual void performControlOperations(const tVector<nKVWAJ100::tControlOperation>& operations, nKVJOXT100::tStatus2& status) = 0;
  virtual void discardControlOperations(nKVJOXT100::tStatus2& status) = 0;  // after a failed list
  virtual void abort(nKVJOXT100::tStatus2& status) = 0;                     // every supervisor's `abort`
};
// The caller gives a runtime back here, from any state and whatever the status holds; null is allowed.
class tRuntimeFactory {
 public:
  static iRuntime* createRuntime(const tNString& hostName, nKVJOXT100::tStatus2& status);  // "": this host
  static void destroyRuntime(iRuntime* runtime, nKVJOXT100::tStatus2& status);
};
}
