#pragma once
#include <atomic>
#include "kvgufu/status.h"

struct tSyncParameters {
  u32 kind = 1;  // 1: mutex
  u32 reserved[3] = {};
};
// A lock that its holder may take again. `acquire` takes nothing when the status holds an error or the time is up (-50150), so lock through
// `tAutoMutex`.
class iSyncObject {
 public:
  virtual ~iSyncObject() = default;
  virtual void acquire(u32 timeoutMilliseconds, i32& status) = 0;  // all ones: waits without limit
  virtual void release() = 0;
};
// The caller closes it. Works in static initializers, too.
iSyncObject* syncOpen(const tSyncParameters& parameters, i32& status);
void syncClose(iSyncObject* object);  // null allowed

class tAutoMutex {  // scoped lock
 public:
  tAutoMutex(iSyncObject* wanted, i32& status) {
    if (!wanted)
      mergeStatus(status, kStatusNullReference);
    else if (status >= 0)
      wanted->acquire(kAllOnes, status);
    if (status >= 0) object = wanted;
  }
  ~tAutoMutex() {
    if (object) object->release();
  }
  tAutoMutex(const tAutoMutex&) = delete;
  tAutoMutex& operator=(const tAutoMutex&) = delete;
  bool isLocked() const { return object != nullptr; }

 private:
  iSyncObject* object = nullptr;
};

// A counter or flag that several threads use without a lock.
class tSyncAtomicU32 {
 public:
  tSyncAtomicU32(u32 value = 0) : value(value) {}
  tSyncAtomicU32& operator=(u32 newValue) {
    value = newValue;
    return *this;
  }
  operator u32() const { return value; }
  u32 operator++() { return ++value; }
  u32 operator--() { return --value; }

 private:
  std::atomic<u32> value;
};
