#pragma once
#include "tSession.h"

namespace nKVOVR100 {
// Owns sessions, and finds them by the handles that callers of the exported functions know them by. Any thread may call it.
class tSessionManager {
 public:
  tSessionManager();
  tSessionManager(const tSessionManager&) = delete;
  tSessionManager& operator=(const tSessionManager&) = delete;
  virtual ~tSessionManager();  // ends those that are still open

  virtual u32 createSession(tStatus2& status);        // 0: none; this class has no kind of session
  void destroySession(u32 handle, tStatus2& status);  // once nobody works in it

  // The session, locked for the caller, who unlocks it; null on an error. Of another kind than T: -89000.
  template <class T>
  T* acquireSession(u32 handle, tStatus2& status) {
    const tAutoMutex guard(mutex.get(), status);
    T* session = objectCast<T>(findSession(handle, status), status);
    if (session) session->lock(status);
    return status.isFatal() ? nullptr : session;
  }

 protected:
  u32 addSession(std::unique_ptr<iSession> session, tStatus2& status);  // its handle

  u32 nextHandle = 1;

 private:
  iSession* findSession(u32 handle, tStatus2& status) const;
  u32 allocateSessionHandle(tStatus2& status);

  tMutex mutex;  // held for a moment only; a session's own lock comes after it
  std::map<u32, std::unique_ptr<iSession>> sessions;
};
}
