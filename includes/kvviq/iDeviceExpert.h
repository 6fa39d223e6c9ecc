#pragma once
#include "kvviq/iItemAdder.h"
#include "kvviq/iTaskFacade.h"
#include "kvzodcf/storageObjects.h"

namespace nKVVIQ200 {
class iDeviceExpertAccessor : public virtual tObject {
 public:
  virtual tObject* queryExpertInterface(const tClass& wanted, tStatus2& status) = 0;  // null: not offered
  virtual iAttribute* queryDeviceAttributePtr(tAttributeID id, const tCIWString& name, tStatus2& status) = 0;
  virtual iAttribute* queryDeviceAttributePtr(tAttributeID id, tStatus2& status) = 0;
};
class iDeviceExpert : public virtual iDeviceExpertAccessor {  // one for each device and module of a task
 public:
  virtual void initialize(iTaskFacade* task, IkojObjectEZPtr device, tStatus2& status) = 0;
  virtual void setParentExpert(iDeviceExpert* parent, tStatus2& status) = 0;
  virtual void addChildExpert(iDeviceExpert* child, tStatus2& status) = 0;
  virtual iChannelExpert* createChannel(const tCIWString& name, const tPhysicalChannelConfigurationItr& place, tStatus2& status) = 0;
  virtual void disableChannel(const tCIWString& name, tStatus2& status) = 0;
  virtual void exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const = 0;
  virtual void analyzeChannels(tStatus2& status) = 0;
  virtual void analyzeTiming(tStatus2& status) = 0;
  virtual void compile(tStatus2& status) = 0;
};

// What queryExpertInterface is asked for, besides iTimingExpert, iDeviceExpert, iDeviceExpertAccessor and the library's own:
class iControlProviderExpert : public virtual tObject {
 public:
  virtual void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
};
class iSupportedSyncStrategies : public virtual tObject {
 public:
  virtual void getSupportedSyncStrategies(iItemAdder<tNString>& classNames, tStatus2& status) = 0;  // the preferred one first
};
class iWaitForValidTimestamp : public virtual tObject {
 public:
  virtual void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) = 0;  // seconds; -1: without limit
};
class iWatchdogExpert : public virtual tObject {
 public:
  virtual void watchdogControl470(tStatus2& status) = 0;
  virtual void watchdogControl471(tStatus2& status) = 0;
};
class iDeviceExpertMultiAttributeAccessor : public virtual tObject {  // watchdog expert
 public:
  virtual void getChannelAttributePtrs(tAttributeID id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void getAllChannelAttributePtrs(tAttributeID id, tVector<iAttribute*>& attributes, tStatus2& status) = 0;                 // always -200099
  virtual void expandChannelContext(tAttributeID id, const tCIWString& channel, tVector<tCIWString>& names, tStatus2& status) = 0;  // nothing
  virtual void expandEmptyChannelContext(tAttributeID id, tVector<tCIWString>& names, tStatus2& status) = 0;                        // nothing
};
}
