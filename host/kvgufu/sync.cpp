#include "kvgufu/sync.h"

#include <chrono>
#include <mutex>
#include <thread>

#include "kvgufu/allocation.h"

namespace {
class tMutex : public iSyncObject {
 public:
  void acquire(u32 timeoutMilliseconds, i32& status) override {
    if (status < 0) return;
    if (timeoutMilliseconds == kAllOnes)
      mutex.lock();
    else if (!mutex.try_lock_for(std::chrono::milliseconds(timeoutMilliseconds))) {
      mergeStatus(status, kStatusUnexpected);
      return;
    }
    holder = std::this_thread::get_id();
    ++holds;
  }
  void release() override {
    if (holder != std::this_thread::get_id()) return;
    if (--holds == 0) holder = std::thread::id();
    mutex.unlock();
  }

 private:
  std::recursive_timed_mutex mutex;
  std::atomic<std::thread::id> holder;
  u32 holds = 0;
};
}

iSyncObject* syncOpen(const tSyncParameters& parameters, i32& status) {
  if (parameters.kind != 1) mergeStatus(status, kStatusNotSupportedValue);
  return newObject<tMutex>(status);
}
void syncClose(iSyncObject* object) { delete object; }
