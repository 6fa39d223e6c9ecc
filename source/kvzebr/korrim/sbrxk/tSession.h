#pragma once
#include "kvgufu/sync.h"
#include "tRuntimeHolder.h"
#include "tSettingsManager.h"
#include <map>

namespace nKVOVR100 {
struct tMutexCloser {
  void operator()(iSyncObject* mutex) const { syncClose(mutex); }
};
using tMutex = std::unique_ptr<iSyncObject, tMutexCloser>;

// What a caller keeps open from one exported function to the next. Its `tSessionManager` owns it; work in it only while holding its lock.
class iSession : public virtual tObject {
 public:
  virtual void lock(tStatus2& status) = 0;  // of whoever works in it; waits without limit
  virtual void unlock() = 0;                // after a `lock` that succeeded
  virtual void setState(u32 target, tStatus2& status) = 0;
  virtual u32 getState() const = 0;  // all ones: none yet
  virtual iRuntime* getRuntime() = 0;
  virtual void forwardToRuntime(const tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                                nKVWAJ100::tFixedSizeControlParameterBlock* reply, tStatus2& status) = 0;
  virtual bool eraseListEntries(tVector<tControlOperation>& list, u32 id, tStatus2& status) = 0;  // those of a primitive; false: none
};

// Base of the kinds of session: it has a runtime and a lock of its own, and owns the settings that were put into that runtime.
class tSession : public iSession {
 public:
  explicit tSession(tStatus2& status);
  void lock(tStatus2& status) override;
  void unlock() override { mutex->release(); }
  void setState(u32, tStatus2&) override {}
  u32 getState() const override { return state; }
  iRuntime* getRuntime() override { return runtime.getRuntime(); }
  void forwardToRuntime(const tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                        nKVWAJ100::tFixedSizeControlParameterBlock* reply, tStatus2& status) override;
  bool eraseListEntries(tVector<tControlOperation>& list, u32 id, tStatus2& status) override;

  // Children: settings in the runtime, by an ID. Without one of that ID: -229851.
  void addChild(u32 id, std::unique_ptr<iRuntimeSettingsManager> child, tStatus2& status);  // the first of an ID stays
  void removeChild(u32 id, tStatus2& status);
  u32 getChildOperationID(u32 id, tStatus2& status) const;  // all ones on an error

 protected:
  iRuntimeSettingsManager* findChild(u32 id, tStatus2& status) const;

  tRuntimeHolder runtime;
  std::map<u32, std::unique_ptr<iRuntimeSettingsManager>> children;  // go before the runtime
  u32 state = kAllOnes;

 private:
  tMutex mutex;
};
}
