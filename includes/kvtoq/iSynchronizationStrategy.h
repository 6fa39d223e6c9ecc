#pragma once
#include "kvqy/storageSessions.h"
#include "kvtoq/iTask.h"
#include "kvviq/iDeviceExpert.h"
#include "kvviq/iTimingExpert.h"

namespace nKVTOQ100 {
// The task's way to its runtime, lent to an operation for the time of `perform`. On the way up the first error ends a list.
class iControlOperationExecutor {
 public:
  virtual ~iControlOperationExecutor() = default;
  virtual u32 performControlOperations(const tVector<nKVWAJ100::tControlOperation>& operations, tStatus2& status) = 0;  // 1: all performed
};
// One entry of a strategy's lists, which the task performs once and then deletes.
class iControlOperation : public virtual tObject {
 public:
  virtual u32 perform(iControlOperationExecutor& executor, tStatus2& status) = 0;
};
class tWAJControlOperation : public iControlOperation, public nKVVIQ200::iItemAdder<nKVWAJ100::tControlOperation> {  // pairs, in order
 public:
  explicit tWAJControlOperation(tStatus2& status) {
    operations.reserve(100);
    check(37, status);
  }
  void add(const nKVWAJ100::tControlOperation& operation, tStatus2& status) override {
    if (status.isFatal()) return;
    check(52, status);
    operations.push_back(operation);
    check(55, status);
  }
  u32 perform(iControlOperationExecutor& executor, tStatus2& status) override {
    check(61, status);
    return executor.performControlOperations(operations, status);
  }

 private:
  void check(i32 line, tStatus2& status) const {
    if (operations.allocationFailed()) status.setCode(kStatusNoMemory, "kvovru", "includes/kvtoq/tWAJControlOperation", line);
  }
  tVector<nKVWAJ100::tControlOperation> operations;
};

// The task, as its strategy sees it; it outlives the strategy. Its lists run in step, one entry for each outermost device.
class iSyncStrategyTaskFacade : public virtual tObject {
 public:
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;  // iRemoteTargetAccessor, iChannelManager
  virtual nKVQY100::iStorageSession* getStorageSession(tStatus2& status) = 0;   // stays the task's
  virtual const tVector<nKVVUX100::tGUID>& getDevices(tStatus2& status) = 0;
  virtual void getDeviceExperts(tVector<nKVVIQ200::iDeviceExpertAccessor*>& experts, tStatus2& status) = 0;
  virtual void getTimingExperts(tVector<nKVVIQ200::iTimingExpert*>& experts, tStatus2& status) = 0;
};
using tControlOperationList = nKVVIQ200::iItemAdder<iControlOperation*>;  // owns what it has taken without an error
// Makes the devices of one task measure as one. At each verify the host goes through the names that the first device lists, and takes the first
// that all devices list and that accepts. It creates strategies by name and owns them. A strategy may be analyzed and compiled many times.
class iSynchronizationStrategy : public virtual tObject {
 public:
  // Once, before all else.
  virtual void initialize(iSyncStrategyTaskFacade* task, tStatus2& status) = 0;
  // Takes back what the strategy has written into the devices' attributes, so that another can take over.
  virtual void reset(tStatus2& status) = 0;
  virtual u32 accepts(tStatus2& status) = 0;  // 1: can join the devices of this task
  // After the devices' `analyzeChannels`, before their `analyzeTiming`: gives them their roles, clocks and triggers.
  virtual void analyzeTiming(tStatus2& status) = 0;
  // After the devices' `analyzeTiming`, before their `compile`: aligns the rates and delays that they have found.
  virtual void compile(tStatus2& status) = 0;
  // Asked before each step. The start list is performed before the devices' operations, the other three behind theirs.
  virtual void enumerateControlOperations(tControlOperationList& commit, tControlOperationList& start, tControlOperationList& stop,
                                          tControlOperationList& uncommit, tStatus2& status) = 0;
  virtual u32 getEventGeneratingStreamID(tStatus2& status) = 0;
  virtual void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) = 0;
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;
  virtual tObject* queryExpertInterface(const tClass& wanted, tStatus2& status) = 0;  // for the task as a whole: iWaitForValidTimestamp
};

// Attributes of a task over several devices, offered by a strategy's shadowed timing attributes. Lists are appended to.
class iBufferAttributeAccessor : public virtual tObject {
 public:
  virtual nKVVIQ200::iAttribute* queryBufferAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) = 0;
};
// The task asks its strategy by this and the next two for an attribute of several devices at once. The attributes stay their experts'.
class iMultiDeviceBufferAttributeAccessor : public virtual tObject {
 public:
  virtual void queryBufferAttributePtr(u32 id, const tCIWString& channel, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual nKVVIQ200::iAttribute* queryClockMasterBufferAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) = 0;
};
class iMultiDeviceDeviceAttributeAccessor : public virtual tObject {
 public:
  virtual void queryDeviceAttributePtr(u32 id, const tCIWString& channel, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void queryDeviceAttributePtr(u32 id, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void queryDeviceAttributePtrErrorOnNoDeviceSupport(u32 id, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
};
class iMultiDeviceTimingExpert : public virtual tObject {
 public:
  virtual void queryTimingAttributePtr(u32 id, const tCIWString& channel, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void queryTimingAttributePtr(u32 id, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual nKVVIQ200::iAttribute* queryClockMasterTimingAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) = 0;
  virtual nKVVIQ200::iAttribute* queryClockMasterTimingAttributePtr(u32 id, tStatus2& status) = 0;
  virtual nKVVIQ200::iAttribute* queryTriggerMasterTimingAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) = 0;
  virtual nKVVIQ200::iAttribute* queryTriggerMasterTimingAttributePtr(u32 id, tStatus2& status) = 0;
};
}
