#include "kvjirpcserver/rpcClient.h"

#include <map>
#include <mutex>

namespace {
constexpr i32 kNoConnection = -50405;

using tAddress = std::pair<std::string, std::string>;  // host and service
struct tServices {
  std::mutex mutex;
  std::map<tAddress, nHostTest::iRPCService*> handlers;

  nHostTest::iRPCService* find(const tAddress& address, i32& status) {
    const std::lock_guard lock(mutex);
    const auto found = handlers.find(address);
    if (found != handlers.end()) return found->second;
    mergeStatus(status, kNoConnection);
    return nullptr;
  }
};
tServices& getServices() {
  static tServices& services = *new tServices;
  return services;
}

// Calls, within the process, the services that were registered for its host's name.
class tClient : public nKVJIRPCServer100::iRPCClient {
 public:
  explicit tClient(std::string_view hostName) : hostName(hostName) {}
  u32 openSession(const tNString& service, u32, u32, i32& status) override {
    if (status < 0) return 0;
    const tAddress address(hostName, service.view());
    if (!getServices().find(address, status)) return 0;
    sessions[++lastSession] = address;
    return lastSession;
  }
  void closeSession(u32 session, i32& status) override {
    if (status >= 0 && sessions.erase(session) == 0) mergeStatus(status, kNoConnection);
  }
  void call(u32 session, const void* request, u32 requestLength, void*, u32, u32* outputExtra, u32 operationCode, u32, void* reply, u32 replyCapacity,
            i32* code) override {
    if (outputExtra) *outputExtra = 0;
    if (*code < 0) return;
    const auto found = sessions.find(session);
    auto* service = getServices().find(found == sessions.end() ? tAddress() : found->second, *code);
    if (service) *code = service->serve(operationCode, request, requestLength, reply, replyCapacity);
  }

 private:
  std::string hostName;
  std::map<u32, tAddress> sessions;
  u32 lastSession = 0;
};
}

namespace nKVJIRPCServer100 {
iRPCClient* tRPCClientFactory::createRPCClient(const tNString& hostName, i32& status, u32) { return newObject<tClient>(status, hostName.view()); }
void tRPCClientFactory::destroyRPCClient(iRPCClient* client, i32& status) {
  if (status >= 0) delete client;
}
}

namespace nHostTest {
void setRPCService(const tNString& hostName, const tNString& service, iRPCService* handler) {
  tServices& services = getServices();
  const std::lock_guard lock(services.mutex);
  const tAddress address(hostName.view(), service.view());
  if (handler)
    services.handlers[address] = handler;
  else
    services.handlers.erase(address);
}
}
