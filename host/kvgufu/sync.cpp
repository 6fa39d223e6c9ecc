#include "kvgufu/sync.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "kvgufu/allocation.h"

namespace {
// May be taken again by the thread that holds it, and waited for with a limit.
class tMutex : public iSyncObject {
 public:
  void acquire(u32 timeoutMilliseconds, i32& status) override {
    if (status < 0) return;
    std::unique_lock lock(mutex);
    const auto isFree = [this] { return holds == 0 || holder == std::this_thread::get_id(); };
    if (timeoutMilliseconds == kAllOnes) {
      freed.wait(lock, isFree);
    } else if (!freed.wait_for(lock, std::chrono::milliseconds(timeoutMilliseconds), isFree)) {
      mergeStatus(status, kStatusUnexpected);
      return;
    }
    holder = std::this_thread::get_id();
    ++holds;
  }
  void release() override {
    const std::lock_guard lock(mutex);
    if (holds == 0 || holder != std::this_thread::get_id()) return;
    if (--holds == 0) freed.notify_one();
  }

 private:
  std::mutex mutex;
  std::condition_variable freed;
  std::thread::id holder;
  u32 holds = 0;
};
}

iSyncObject* syncOpen(const tSyncParameters& parameters, i32& status) {
  if (parameters.kind != 1) mergeStatus(status, kStatusNotSupportedValue);
  return newObject<tMutex>(status);
}
void syncClose(iSyncObject* object) { delete object; }
