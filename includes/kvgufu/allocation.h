#pragma once
#include <new>
#include <utility>
#include "kvgufu/status.h"

void* _memNewUsingCRT(std::size_t size, u32 flags, i32* status);  // flags are always 0
void _memDelete(void* storage);                                   // null allowed
bool _memMayGrow();  // asked by checked strings and vectors before each growth; false only when a test wants it

// new T(arguments...); null and -50352 when there is no memory, null at once when the status holds an error.
template <class T, class... tArguments>
T* newObject(i32& status, tArguments&&... arguments) noexcept {
  if (status < 0) return nullptr;
  try {
    if (_memMayGrow()) return new T(std::forward<tArguments>(arguments)...);
  } catch (const std::bad_alloc&) {
  }
  mergeStatus(status, kStatusNoMemory);
  return nullptr;
}

// A copy of an object that tells by `checkAllocation` whether its strings and lists could grow; null and -50352 when one could not.
template <class T>
T* cloneObject(const T& source, i32& status) noexcept {
  source.checkAllocation(status);
  T* copy = newObject<T>(status, source);
  if (copy) copy->checkAllocation(status);
  if (status >= 0) return copy;
  delete copy;
  return nullptr;
}

// Runs a step that uses plain standard containers (std::map, std::function); -50352 instead of bad_alloc.
template <class tStep>
bool tryAllocating(i32& status, tStep&& step) noexcept {
  if (status < 0) return false;
  try {
    if (_memMayGrow()) {
      step();
      return true;
    }
  } catch (const std::bad_alloc&) {
  }
  mergeStatus(status, kStatusNoMemory);
  return false;
}

namespace nHostTest {
// While it exists, allocations of this thread fail: the first `successes` succeed, the next `failures` fail.
class tFailAllocations {
 public:
  explicit tFailAllocations(u32 successes = 0, u32 failures = kAllOnes);
  ~tFailAllocations();
  tFailAllocations(const tFailAllocations&) = delete;
  tFailAllocations& operator=(const tFailAllocations&) = delete;
  u32 getFailureCount() const;  // how many have failed so far
};
}
