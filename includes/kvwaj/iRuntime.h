#pragma once
#include "kvwaj/iPrimitiveSupervisor.h"
#include "kvwaj/identifiers.h"

namespace nKVWAJ100 {
class iRuntimeSpecificationChangeList {  // changes to a runtime's primitives, in order
 public:
  virtual ~iRuntimeSpecificationChangeList() = default;
  virtual void addPrimitiveSettings(const iPrimitiveSettings& settings, const tNString& supervisorClassName, const tEnvironmentID& environment,
                                    nKVJOXT100::tStatus2& status) = 0;
  virtual void removePrimitiveSettings(u32 runtimePrimitiveID, const tEnvironmentID& environment, nKVJOXT100::tStatus2& status) = 0;
  virtual void updatePrimitiveSettings(const iPrimitiveSettings& settings, const tEnvironmentID& environment, u32 updateFlag,
                                       nKVJOXT100::tStatus2& status) = 0;
  virtual void clear(nKVJOXT100::tStatus2& status) = 0;
};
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

class iRuntime : public nKVWAJ100::iSupervisorLookup {  // a set of primitives with their supervisors
 public:
  virtual u32 createRuntimePrimitiveID(nKVJOXT100::tStatus2& status) = 0;  // all ones when it fails
  virtual void releaseRuntimePrimitiveID(u32 id, nKVJOXT100::tStatus2& status) = 0;
  virtual void applyChangeList(nKVWAJ100::iRuntimeSpecificationChangeList* list, nKVJOXT100::tStatus2& status) = 0;
  virtual void reserve(nKVJOXT100::tStatus2& status) = 0;    // 1 to 2
  virtual void commit(nKVJOXT100::tStatus2& status) = 0;     // 2 to 4
  virtual void uncommit(nKVJOXT100::tStatus2& status) = 0;   // 4 to 2
  virtual void unreserve(nKVJOXT100::tStatus2& status) = 0;  // 2 to 1
  virtual u32 getState(nKVJOXT100::tStatus2& status) = 0;
  virtual void performControlOperation(const nKVWAJ100::tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                                       nKVWAJ100::tFixedSizeControlParameterBlock* reply, nKVJOXT100::tStatus2& status) = 0;
  virtual void performControlOperations(const tVector<nKVWAJ100::tControlOperation>& operations, nKVJOXT100::tStatus2& status) = 0;
  virtual void discardControlOperations(nKVJOXT100::tStatus2& status) = 0;  // after a failed list
  virtual void abort(nKVJOXT100::tStatus2& status) = 0;                     // every supervisor's `abort`
};
class tRuntimeFactory {
 public:
  static iRuntime* createRuntime(const tNString& hostName, nKVJOXT100::tStatus2& status);  // "": this host
  static void destroyRuntime(iRuntime* runtime, nKVJOXT100::tStatus2& status);
};
}
