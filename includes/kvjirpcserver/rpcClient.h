#pragma once
#include "kvvux/tClass.h"

namespace nKVJIRPCServer100 {
// Calls a service on another host. An unknown host or service, or a call without a session: -50405.
class iRPCClient {
 public:
  virtual ~iRPCClient() = default;
  virtual u32 openSession(const tNString& service, u32 a, u32 b, i32& status) = 0;  // 0: none
  virtual void closeSession(u32 session, i32& status) = 0;
  // `code` comes in as the caller's present code and goes out as the service's.
  virtual void call(u32 session, const void* request, u32 requestLength, void* output, u32 outputLength, u32* outputExtra, u32 operationCode,
                    u32 flags, void* reply, u32 replyCapacity, i32* code) = 0;
};
// The caller gives a client back here.
class tRPCClientFactory {
 public:
  static iRPCClient* createRPCClient(const tNString& hostName, i32& status, u32 flags);  // flags 0
  static void destroyRPCClient(iRPCClient* client, i32& status);
};
class iNetworkVersion : public virtual nKVVUX100::tObject {  // driver clients offer it through queryInterface
 public:
  virtual void getProtocolVersion(u32* version, i32& status) = 0;
  virtual void getMinimumProtocolVersion(u32* version, i32& status) = 0;
  virtual void getProductName(tNString& name, i32& status) = 0;
};
}
namespace nHostTest {
class iRPCService {  // the far end
 public:
  virtual ~iRPCService() = default;
  virtual i32 serve(u32 operationCode, const void* request, u32 requestLength, void* reply, u32 replyCapacity) = 0;  // gives the code
};
void setRPCService(const tNString& hostName, const tNString& service, iRPCService* handler);  // null takes it away; not owned
}
