#pragma once
#include "kvviq/iTaskFacade.h"

namespace nKVTOQ100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tClass;
using nKVVUX100::tObject;

// A measurement, as its user drives it. It goes up through the states unverified, verified, reserved, committed and running. A step up does the
// earlier ones that are missing, and does nothing where the task stands already; if it fails, the task is back where it was. A step down goes on
// whatever fails, and keeps the first error. All steps belong to one thread; only `abort` may come from another.
class iTask : public virtual tObject {
 public:
  // The three interfaces below, `iWaitForValidTimestamp` and `iAttributeOwner`; null for another. They live as long as the task.
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;
  // Unverified to verified: the experts judge the attributes and compile settings. No device is touched. A change makes it unverified.
  virtual void verify(tStatus2& status) = 0;
  // To reserved: the supervisors get the settings and take the hardware; -299002 when another task has it. Attributes are locked, except those
  // that can change in a run.
  virtual void reserve(tStatus2& status) = 0;
  // To committed: the devices are set up and their routes are made.
  virtual void commit(tStatus2& status) = 0;
  // To running: the devices take samples, or wait for their trigger.
  virtual void start(tStatus2& status) = 0;
  // From running back to the state in which `start` found the task.
  virtual void stop(tStatus2& status) = 0;
  // Down to reserved: routes end and the modules' programs stop.
  virtual void uncommit(tStatus2& status) = 0;
  // Down to verified: the hardware is free for others and the attributes may change again.
  virtual void unreserve(tStatus2& status) = 0;
  virtual void abort(tStatus2& status) = 0;  // from any thread: ends waits and reads without an error; only that for a timestamp gives -200983
};
// A finite acquisition is done when all samples have come, a pulse output when its pulses are out, any other task when it is stopped or aborted.
class iTaskDoneAccessor : public virtual tObject {
 public:
  virtual void waitUntilDone(f64 timeout, tStatus2& status) = 0;  // seconds; -299001 when the time is up
};
// The channels of a task, for strategies and calibrations. Lists are appended to; attributes stay with their experts.
class iChannelManager : public virtual tObject {
 public:
  virtual void getChannelNames(tVector<tCIWString>& names, tStatus2& status) = 0;  // task order, without hidden channels
  // A channel without the attribute: -200452.
  virtual void getChannelAttributes(const tVector<tCIWString>& names, u32 id, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void getChannelsWithAttribute(u32 id, tVector<tCIWString>& names, tStatus2& status) = 0;
  virtual void getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<nKVVIQ200::tPhysicalChannelConfiguration>& configurations,
                                                tStatus2& status) = 0;  // the lowest of each channel
};
// Tells on which host the task's devices are.
class iRemoteTargetAccessor : public virtual tObject {
 public:
  virtual u32 getTargetKind(tStatus2& status) = 0;                   // 0 this host, 1 another: first argument of createTerminalUtilities
  virtual void getTargetName(tWString& name, tStatus2& status) = 0;  // "": this host
};
}
