/*
 * Carries a request to a service in the kernel or on another host and turns its reply into a
 * status. Both proxies offer the service a block of fixed size, into which it may write a full
 * status; takeAnswer merges that first and then adds the bare code. They differ in transport, in
 * the reader for the status, and in that the network proxy owns a client and a session.
 */
#include "statusProxies.h"
#include "kvvux/typedStreams.h"
#include "tArrayReader.h"

namespace nKVHARLEK_1_0 {
namespace {
struct tServiceReply {
  u32 hasStatus = 0;
  u8 status[3068] = {};  // a service may tell no more than the code
};
static_assert(sizeof(tServiceReply) == 3072);

// What the service tells: its status where it wrote one, else the bare code. `origin` stands in place of a source file.
template <class tReader>
void takeAnswer(const tServiceReply& reply, i32 code, const char* origin, tStatus2& status) {
  if (reply.hasStatus) {
    tArrayReader data(reply.status);
    tReader reader(data);
    tStatus2 answered;
    i32 reading = 0;
    answered.readExternal(reader, reading);
    status.merge(answered);
    status.setCode(reading, "kvvemku");
  }
  status.setCode(code, "kvvemku proxy", origin, 0);
}
}

void tStatus2KernelProxyWrapper::call(std::span<const u8> request, u32 operationCode, tStatus2& status) {
  if (!entry) status.setCode(kStatusNullReference, "kvvemku");
  if (status.isFatal()) return;
  tServiceReply reply;
  u32 code = 0;
  // The kernel side reads this block by position, so order and padding matter. With 8-byte
  // pointers it is 8 + 4 + 4 + 8 + 4 + 4 + 8 = 40 bytes, which the assertion below holds fast.
  const struct {
    const u8* request;
    u32 requestLength, reserved1 = 0;
    tServiceReply* reply;
    u32 replyCapacity = sizeof(tServiceReply), reserved2 = 0;
    u32* code;
  } arguments{.request = request.data(), .requestLength = static_cast<u32>(request.size()), .reply = &reply, .code = &code};
  static_assert(sizeof arguments == 40);
  entry->call(&arguments, sizeof arguments, 0, 0, 0, operationCode, 0, status);
  // After a failed call there is no answer to read.
  if (!status.isFatal())
    takeAnswer<nKVVUX100::tObjectReader>(reply, static_cast<i32>(code),
                                         "This is NOT an error in kvvemku. See kvvemk/tStatus2KernelProxyWrapper for information", status);
}

tStatus2NetworkProxy::tStatus2NetworkProxy(const tNString& hostName, const tNString& service, tStatus2& status)
    : client(nKVJIRPCServer100::tRPCClientFactory::createRPCClient(hostName, status, 0)) {
  if (status.isFatal()) return;
  i32 own = 0;
  session = client->openSession(service, 0, 0, own);
  status.setCode(own, "kvvemku");
}

tStatus2NetworkProxy::~tStatus2NetworkProxy() {
  i32 closing = 0, destroying = 0;  // nobody is left to hear of them
  // The session goes before the client it was opened on; 0 means that opening failed or was never
  // tried.
  if (session != 0) client->closeSession(session, closing);
  nKVJIRPCServer100::tRPCClientFactory::destroyRPCClient(client, destroying);
}

void tStatus2NetworkProxy::call(std::span<const u8> request, u32 operationCode, tStatus2& status) {
  if (status.isFatal()) return;
  tServiceReply reply;
  u32 output = 0, outputExtra = 0;
  // Starts from the caller's status, which can be at most a warning here.
  i32 code = status;
  client->call(session, request.data(), static_cast<u32>(request.size()), &output, 0, &outputExtra, operationCode, 0, &reply, sizeof reply, &code);
  // With code 0 the reply is not looked at, and the status stays as it was.
  if (code != 0)
    takeAnswer<nKVVUX100::tSafeObjectReader>(reply, code, "This is NOT an error in kvvemku. See kvvemk/tStatus2NetworkProxy for information", status);
}
}
