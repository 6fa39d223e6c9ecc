// Compiled into every program, not into the host's library: only there it comes before the sanitizer's own operators.
#include "kvgufu/allocation.h"

void* operator new(std::size_t size) {
  if (void* storage = _memNewUsingCRT(size, 0, nullptr)) return storage;
  throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }
void* operator new(std::size_t size, const std::nothrow_t&) noexcept { return _memNewUsingCRT(size, 0, nullptr); }
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept { return _memNewUsingCRT(size, 0, nullptr); }
void operator delete(void* storage) noexcept { _memDelete(storage); }
void operator delete[](void* storage) noexcept { _memDelete(storage); }
void operator delete(void* storage, std::size_t) noexcept { _memDelete(storage); }
void operator delete[](void* storage, std::size_t) noexcept { _memDelete(storage); }
void operator delete(void* storage, const std::nothrow_t&) noexcept { _memDelete(storage); }
void operator delete[](void* storage, const std::nothrow_t&) noexcept { _memDelete(storage); }

// Memory that is not there must be reported to the caller, also under a sanitizer.
#ifdef __SANITIZE_ADDRESS__
extern "C" const char* __asan_default_options() { return "allocator_may_return_null=1"; }
#elif defined(__SANITIZE_THREAD__)
extern "C" const char* __tsan_default_options() { return "allocator_may_return_null=1"; }
#endif
