/*
 * Hands out numbered handles for sessions and looks them up under one mutex. A handle is picked
 * and entered during the same hold of that mutex, so two threads can't get the same one. Ending a
 * session takes the mutex first and the session's lock second, in the same order as
 * `acquireSession`.
 */
#include "tSessionManager.h"

namespace nKVOVR100 {
constexpr i32 kErrorNoSuchSession = -229852;

tSessionManager::tSessionManager() {
  i32 dropped = 0;  // without a lock every call fails
  mutex.reset(syncOpen({}, dropped));
}

tSessionManager::~tSessionManager() {
  while (!sessions.empty()) sessions.erase(sessions.begin());
}

u32 tSessionManager::createSession(tStatus2& status) {
  status.setCode(kStatusNotSupported, "kvovru");
  return 0;
}

iSession* tSessionManager::findSession(u32 handle, tStatus2& status) const {
  if (status.isFatal()) return nullptr;  // perhaps for want of the lock
  const auto found = sessions.find(handle);
  if (found != sessions.end()) return found->second.get();
  status.setCode(kErrorNoSuchSession, "kvovru");
  return nullptr;
}

u32 tSessionManager::allocateSessionHandle(tStatus2& status) {  // a handle comes back as late as possible
  const u32 start = nextHandle;
  do {
    const u32 handle = nextHandle;
    // Handles run from 1 to all ones less one and then start over at 1, so 0 stays free to mean
    // none.
    nextHandle = handle == kAllOnes - 1 ? 1 : handle + 1;
    if (!sessions.contains(handle)) return handle;
  } while (nextHandle != start);
  status.setCode(kStatusUnexpected, "kvovru");
  return 0;
}

u32 tSessionManager::addSession(std::unique_ptr<iSession> session, tStatus2& status) {
  const tAutoMutex guard(mutex.get(), status);
  if (status.isFatal()) return 0;
  const u32 handle = allocateSessionHandle(status);
  tryAllocating(status, [&] { sessions[handle] = std::move(session); });
  return status.isFatal() ? 0 : handle;
}

void tSessionManager::destroySession(u32 handle, tStatus2& status) {
  std::unique_ptr<iSession> session;  // ends when the other sessions can be used again
  const tAutoMutex guard(mutex.get(), status);
  iSession* found = findSession(handle, status);
  if (found) found->lock(status);
  if (status.isFatal()) return;
  session = std::move(sessions.extract(handle).mapped());
  // Out of the map, the session can't be found any more, so its lock can be released before its
  // mutex closes with it.
  session->unlock();
}
}
