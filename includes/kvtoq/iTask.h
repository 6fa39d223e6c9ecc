#pragma once
#include "kvviq/iTaskFacade.h"

namespace nKVTOQ100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tClass;
using nKVVUX100::tObject;

class iTask : public virtual tObject {
 public:
  virtual tObject* queryInterface(const tClass& wanted, tStatus2& status) = 0;  // the three interfaces below; null: another
  virtual void verify(tStatus2& status) = 0;
  virtual void reserve(tStatus2& status) = 0;
  virtual void commit(tStatus2& status) = 0;
  virtual void start(tStatus2& status) = 0;
  virtual void stop(tStatus2& status) = 0;
  virtual void uncommit(tStatus2& status) = 0;
  virtual void unreserve(tStatus2& status) = 0;
  virtual void abort(tStatus2& status) = 0;  // from any thread: ends waits and reads without an error
};
class iTaskDoneAccessor : public virtual tObject {
 public:
  virtual void waitUntilDone(f64 timeout, tStatus2& status) = 0;  // seconds; -50150 when the time is up
};
class iChannelManager : public virtual tObject {  // lists are appended to
 public:
  virtual void getChannelNames(tVector<tCIWString>& names, tStatus2& status) = 0;  // task order, without hidden channels
  // A channel without the attribute: -200452.
  virtual void getChannelAttributes(const tVector<tCIWString>& names, u32 id, tVector<nKVVIQ200::iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void getChannelsWithAttribute(u32 id, tVector<tCIWString>& names, tStatus2& status) = 0;
  virtual void getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<nKVVIQ200::tPhysicalChannelConfiguration>& configurations,
                                                tStatus2& status) = 0;  // the lowest of each channel
};
class iRemoteTargetAccessor : public virtual tObject {
 public:
  virtual u32 getTargetKind(tStatus2& status) = 0;                   // 0 this host, 1 another: first argument of createTerminalUtilities
  virtual void getTargetName(tWString& name, tStatus2& status) = 0;  // "": this host
};
}
