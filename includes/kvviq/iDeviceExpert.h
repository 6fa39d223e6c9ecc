#pragma once
#include "kvviq/iItemAdder.h"
#include "kvviq/iTaskFacade.h"
#include "kvzodcf/storageObjects.h"

namespace nKVVIQ200 {
// What others may ask of a device expert. All that it gives stays its own; what it lacks is null, without an error.
class iDeviceExpertAccessor : public virtual tObject {
 public:
  virtual tObject* queryExpertInterface(const tClass& wanted, tStatus2& status) = 0;  // null: not offered
  virtual iAttribute* queryDeviceAttributePtr(tAttributeID id, const tCIWString& name, tStatus2& status) = 0;
  virtual iAttribute* queryDeviceAttributePtr(tAttributeID id, tStatus2& status) = 0;
};
// Owns the share of one chassis, module or accessory in a task. The host creates it by name when a channel first needs it, the outermost device
// first, and deletes it at the task's end, children before their parents. One thread uses it at a time.
class iDeviceExpert : public virtual iDeviceExpertAccessor {
 public:
  // First of all. The task outlives the expert, so a destructor may still give IDs back. After an error the expert is deleted.
  virtual void initialize(iTaskFacade* task, IkojObjectEZPtr device, tStatus2& status) = 0;
  // Next, for an expert that has a parent: this on the child, then `addChildExpert` on the parent. Neither owns the other.
  virtual void setParentExpert(iDeviceExpert* parent, tStatus2& status) = 0;
  virtual void addChildExpert(iDeviceExpert* child, tStatus2& status) = 0;
  // The host calls this on the lowest expert of a channel; each expert calls its parent's with the parent's place. The result stays the expert's.
  // On an error it is null, and the task goes on without the channel. It may come from inside the setting of an attribute.
  virtual iChannelExpert* createChannel(const tCIWString& name, const tPhysicalChannelConfigurationItr& place, tStatus2& status) = 0;
  // Deletes a channel that was created. Take it out of all lists first: its destructor may release hidden channels, and so come back here.
  virtual void disableChannel(const tCIWString& name, tStatus2& status) = 0;
  // Writes what the user has set.
  virtual void exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const = 0;
  // A verify is these three, as often as the user changes something; each starts from what is asked for now, not from the last result. An error
  // leaves the task unverified.
  // First, on every expert, children before their parents: judges the channels, and tells the parent what it needs of them.
  virtual void analyzeChannels(tStatus2& status) = 0;
  // Second, on the outermost experts only, which call their children: chooses clocks and rates.
  virtual void analyzeTiming(tStatus2& status) = 0;
  // Third, on every expert, parents before their children: gives the task settings and routes, and takes back those that are no longer needed.
  virtual void compile(tStatus2& status) = 0;
};

// What queryExpertInterface is asked for, besides iTimingExpert, iDeviceExpert, iDeviceExpertAccessor and the library's own:
// Lists the requests that a step of the task sends to its primitives, in their order. The host asks the outermost experts right before the step.
// After a failed list it performs the opposite one, so supervisors must bear the end of what they never began.
class iControlProviderExpert : public virtual tObject {
 public:
  virtual void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) = 0;
};
// Asked at each verify of a task with several devices.
class iSupportedSyncStrategies : public virtual tObject {
 public:
  virtual void getSupportedSyncStrategies(iItemAdder<tNString>& classNames, tStatus2& status) = 0;  // the preferred one first
};
// Gives the time of an event, such as `kSampleClockEvent`, of a running task. Not one of this kind of task: -200452; not enabled: -209842.
class iWaitForValidTimestamp : public virtual tObject {
 public:
  virtual void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status) = 0;  // seconds; -1: without limit
};
// The two actions of a watchdog, named after their requests. Before the task is reserved they give -200475.
// One restarts the timer, the other clears an expiration. Which is which, the device decides: simulated ones restart it at 470 and clear at 471.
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
