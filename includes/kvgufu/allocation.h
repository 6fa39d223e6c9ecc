#pragma once
#include <new>
#include <stdexcept>
#include <utility>
#include "kvgufu/status.h"

// No exception crosses an interface: lack of memory is -50352. Objects come from `newObject`, strings and lists mark a failed growth for
// `checkAllocation`, and standard containers grow inside `tryAllocating`.
void* _memNewUsingCRT(std::size_t size, u32 flags, i32* status);  // flags are always 0
void _memDelete(void* storage);                                   // null allowed
bool _memMayGrow();  // asked by checked strings and vectors before each growth; false only when a test wants it

// Runs a step that may need memory; false when there is none.
template <class tStep>
bool _memTryGrowing(bool needsMemory, tStep&& step) noexcept {
  try {
    if (needsMemory && !_memMayGrow()) return false;
    step();
    return true;
  } catch (const std::bad_alloc&) {
  } catch (const std::length_error&) {
  }
  return false;
}

// Runs a step that uses plain standard containers (std::map, std::function); -50352 instead of bad_alloc.
template <class tStep>
bool tryAllocating(i32& status, tStep&& step) noexcept {
  if (status < 0) return false;
  if (_memTryGrowing(true, step)) return true;
  mergeStatus(status, kStatusNoMemory);
  return false;
}

// new T(arguments...); null and -50352 when there is no memory, null at once when the status holds an error.
template <class T, class... tArguments>
T* newObject(i32& status, tArguments&&... arguments) noexcept {
  T* object = nullptr;
  tryAllocating(status, [&] { object = new T(std::forward<tArguments>(arguments)...); });
  return object;
}

// -50352 when one of the strings or lists could not grow.
template <class... T>
void checkAllocations(i32& status, const T&... values) noexcept {
  (values.checkAllocation(status), ...);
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
