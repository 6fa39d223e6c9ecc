#pragma once
#include "kvgufu/status.h"

struct tLibLoadParameters {
  u32 version = 1;
  const char* uri = nullptr;  // scheme gufktp, loopback host, path "/kvovrk"
  u32 flags = 0;
};
// A function of the kernel-side driver that belongs to no device. The form of its block is that function's own.
class iKernelEntry {
 public:
  virtual ~iKernelEntry() = default;
  virtual void call(const void* block, u32 blockSize, u32 a, u32 b, u32 c, u32 operationCode, u32 d, i32& status) = 0;
};
// The loaded kernel-side driver. Release each entry that was looked up, then unload the link. An unknown path or name: null and -50202.
class iLibraryLink {
 public:
  virtual ~iLibraryLink() = default;
  virtual iKernelEntry* lookup(const char* entryName, u32 a, u32 b, i32& status) = 0;
  virtual void release(iKernelEntry* entry, i32& status) = 0;
};
iLibraryLink* libLoad(const tLibLoadParameters& parameters, i32& status);
void libUnload(iLibraryLink* link, i32& status);

namespace nHostTest {
void setKernelEntry(const char* path, const char* entryName, iKernelEntry* entry);  // null takes it away; not owned
}
