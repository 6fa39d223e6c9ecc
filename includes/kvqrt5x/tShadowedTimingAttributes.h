#pragma once
#include <map>
#include "kvtoq/iSynchronizationStrategy.h"
#include "kvviq/tAttribute.h"

namespace nKVQRT5X100 {
using nKVJOXT100::tStatus2;
using nKVVIQ200::iAttribute;
using tDevices = tVector<nKVVUX100::tGUID>;                 // the outermost devices of a task, in task order
using tTimingExperts = tVector<nKVVIQ200::iTimingExpert*>;  // one for each of them

class tSignalMasterInfo {  // which devices lead: indexes into both lists
 public:
  u32 getClockMasterDeviceIndex(tStatus2&) const { return clockMaster; }
  u32 getStartTriggerMasterDeviceIndex(tStatus2&) const { return startTriggerMaster; }
  u32 getReferenceTriggerMasterDeviceIndex(tStatus2&) const { return referenceTriggerMaster; }
  void setClockMasterDeviceIndex(u32 index, tStatus2& status) {
    if (!status.isFatal()) clockMaster = index;
  }
  void setStartTriggerMasterDeviceIndex(u32 index, tStatus2& status) {
    if (!status.isFatal()) startTriggerMaster = index;
  }
  void setReferenceTriggerMasterDeviceIndex(u32 index, tStatus2& status) {
    if (!status.isFatal()) referenceTriggerMaster = index;
  }

 private:
  u32 clockMaster = 0;
  u32 startTriggerMaster = 0;
  u32 referenceTriggerMaster = 0;
};

// The attributes of a task over several devices, as its user sees them. The strategy owns the object, and the host asks it in place of the
// devices.
class iShadowedTimingAttributes : public virtual nKVVIQ200::iAttributeProvider,
                                  public virtual nKVTOQ100::iBufferAttributeAccessor,
                                  public virtual nKVTOQ100::iMultiDeviceBufferAttributeAccessor,
                                  public virtual nKVTOQ100::iMultiDeviceDeviceAttributeAccessor,
                                  public virtual nKVTOQ100::iMultiDeviceTimingExpert {
 public:
  using iBufferAttributeAccessor::queryBufferAttributePtr;
  using iMultiDeviceBufferAttributeAccessor::queryBufferAttributePtr;
  virtual void initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tSignalMasterInfo& masters, const tTimingExperts& experts, tStatus2& status) = 0;
  virtual void clear(tStatus2& status) = 0;
  virtual void exportAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) = 0;
  virtual u32 attributesVerified(tStatus2& status) = 0;  // 1: all of the task's own are verified
};

// Some timing attributes for the task as a whole. The library adds the queries over all devices.
class tShadowedTimingAttributes : public virtual iShadowedTimingAttributes {
 public:
  using iMultiDeviceDeviceAttributeAccessor::queryDeviceAttributePtr;
  using iMultiDeviceTimingExpert::queryTimingAttributePtr;
  void initialize(nKVTOQ100::iSyncStrategyTaskFacade* task, tSignalMasterInfo& masters, const tTimingExperts& experts, tStatus2& status) override;
  void clear(tStatus2& status) override;
  void exportAttributes(nKVVUX100::iObjectWriter&, tStatus2&) override {}  // every device is saved with what the user has said to it
  u32 attributesVerified(tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* queryBufferAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) override;
  void queryBufferAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) override;
  iAttribute* queryClockMasterBufferAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) override;
  void queryDeviceAttributePtrErrorOnNoDeviceSupport(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override;
  iAttribute* queryClockMasterTimingAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) override;
  iAttribute* queryClockMasterTimingAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* queryTriggerMasterTimingAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) override;
  iAttribute* queryTriggerMasterTimingAttributePtr(u32 id, tStatus2& status) override;

 protected:
  // Of the expert at this index; null when it lacks the attribute.
  iAttribute* _queryTimingAttributePtr(u32 id, const tTimingExperts& experts, u64 deviceIndex, tStatus2& status);
  iAttribute* _queryTimingAttributePtr(u32 id, const tCIWString& channel, const tTimingExperts& experts, u64 deviceIndex, tStatus2& status);
  nKVTOQ100::iSyncStrategyTaskFacade* taskFacade = nullptr;

 private:
  tSignalMasterInfo* signalMasters = nullptr;
  std::map<u32, std::unique_ptr<nKVVIQ200::tAttributeBase>> taskWide;
};
}
