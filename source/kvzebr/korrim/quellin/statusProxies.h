#pragma once
#include "kvgufu/libraryLink.h"
#include "kvjirpcserver/rpcClient.h"
#include "names.h"

// They pass a request to a service outside the process, and bring its whole status back.
namespace nKVHARLEK_1_0 {
// Carries the requests of module detection to the kernel-side driver of this host.
class tStatus2KernelProxyWrapper {
 public:
  explicit tStatus2KernelProxyWrapper(iKernelEntry* entry) : entry(entry) {}  // not owned
  void call(std::span<const u8> request, u32 operationCode, tStatus2& status);

 private:
  iKernelEntry* entry;
};

// Carries the requests of module detection to the service of another host, in a session that lasts as long as the proxy.
class tStatus2NetworkProxy {
 public:
  tStatus2NetworkProxy(const tNString& hostName, const tNString& service, tStatus2& status);
  ~tStatus2NetworkProxy();
  tStatus2NetworkProxy(const tStatus2NetworkProxy&) = delete;
  tStatus2NetworkProxy& operator=(const tStatus2NetworkProxy&) = delete;
  void call(std::span<const u8> request, u32 operationCode, tStatus2& status);

 private:
  nKVJIRPCServer100::iRPCClient* client;
  u32 session = 0;  // 0: none
};
}
