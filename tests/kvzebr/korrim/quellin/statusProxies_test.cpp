#include "statusProxies.h"
#include <gtest/gtest.h>
#include "kvvux/typedStreams.h"
#include <cstring>

using namespace nKVHARLEK_1_0;

namespace {
constexpr u8 kRequest[] = {1, 2, 3};

// Answers in both ways: with a bare code, and with a whole status or the bytes that a test wants in its place.
class tService : public iKernelEntry, public nHostTest::iRPCService {
 public:
  void call(const void* block, u32, u32, u32, u32, u32 operationCode, u32, i32& status) override {
    struct tArguments {
      const void* request;
      u32 length, reserved;
      void* reply;
      u32 capacity, reserved2;
      i32* code;
    } arguments;
    std::memcpy(&arguments, block, sizeof arguments);
    *arguments.code = serve(operationCode, arguments.request, arguments.length, arguments.reply, arguments.capacity);
    mergeStatus(status, transportCode);
  }
  i32 serve(u32 operationCode, const void* request, u32 length, void* reply, u32 capacity) override {
    EXPECT_EQ(std::tuple(operationCode, length, capacity), std::tuple(7u, 3u, 3072u));
    EXPECT_EQ(std::memcmp(request, kRequest, length), 0);
    if (answer.empty()) return code;
    static_cast<u8*>(reply)[0] = 1;
    std::copy(answer.begin(), answer.end(), static_cast<u8*>(reply) + 4);
    return code;
  }
  void answerWith(i32 answered) {
    tStatus2 status;
    status.setCode(answered, "kvovrk", "source/kvovrk/detection", 12);
    nKVVUX100::tArrayWriter writer;
    i32 own = 0;
    status.writeExternal(writer, own);
    answer = writer.getBytes();
    code = answered;
  }
  i32 code = 0, transportCode = 0;
  tVector<u8> answer;
};

tStatus2 callBoth(tService& service, i32 before = 0) {  // both proxies must tell the same
  tStatus2 status, remote;
  status.setCode(before, "test");
  remote.setCode(before, "test");
  tStatus2KernelProxyWrapper(&service).call(kRequest, 7, status);
  nHostTest::setRPCService("far", "nTest::tService", &service);
  tStatus2NetworkProxy("far", "nTest::tService", remote).call(kRequest, 7, remote);
  nHostTest::setRPCService("far", "nTest::tService", nullptr);
  EXPECT_EQ(status.getCode(), remote.getCode());
  EXPECT_STREQ(status.getComponent(), remote.getComponent());
  return status;
}

void leaveNumbersOnTheStack() {  // which would also pass for short texts
  volatile u8 left[1 << 16];
  for (u32 i = 0; i < sizeof left; ++i) left[i] = i % 4 == 3;
}
}

TEST(aStatusProxy, bringsTheWholeStatusBack) {
  tService service;
  EXPECT_EQ(callBoth(service), 0);

  service.answerWith(-50999);
  const tStatus2 status = callBoth(service);
  EXPECT_EQ(status, -50999);
  EXPECT_STREQ(status.getComponent(), "kvovrk");
  EXPECT_EQ(status.getLine(), 12);

  service.answerWith(100);
  EXPECT_EQ(callBoth(service), 100);
  EXPECT_EQ(callBoth(service, 200000), 200000);
}

TEST(aStatusProxy, reportsAFailureWhateverIsLeftOfTheReply) {
  tService service;
  service.code = -50999;
  service.answer = tVector<u8>(3068, 0);  // tells of success
  EXPECT_EQ(callBoth(service), -50999);
  service.answer = tVector<u8>(3068, 0xFF);  // code -1, and texts that never end
  EXPECT_EQ(callBoth(service), -1);
}

TEST(aStatusProxy, takesNoPlaceThatTheServiceDidNotTell) {
  tService service;
  service.answerWith(-50999);
  service.answer.resize(sizeof(i32));  // the code alone
  leaveNumbersOnTheStack();
  const tStatus2 status = callBoth(service);
  EXPECT_EQ(status, -50999);
  EXPECT_STREQ(status.getComponent(), "");
  EXPECT_STREQ(status.getSourceFile(), "");
  EXPECT_EQ(status.getLine(), 0);
}

TEST(aStatusProxy, passesABareCodeOn) {
  tService service;
  service.code = -50999;
  const tStatus2 status = callBoth(service);
  EXPECT_EQ(status, -50999);
  EXPECT_STREQ(status.getComponent(), "kvvemku proxy");
  EXPECT_EQ(callBoth(service, 200000), -50999);
}

TEST(aStatusProxy, reportsWhatStopsTheCall) {
  tStatus2 status;
  tStatus2KernelProxyWrapper(nullptr).call(kRequest, 7, status);
  EXPECT_EQ(status, kStatusNullReference);

  tService service;
  service.transportCode = -50400;
  tStatus2KernelProxyWrapper(&service).call(kRequest, 7, status.clear());
  EXPECT_EQ(status, -50400);

  tStatus2NetworkProxy proxy("nowhere", "nTest::tService", status.clear());
  EXPECT_EQ(status, -50405);
  EXPECT_STREQ(status.getComponent(), "kvvemku");
  proxy.call(kRequest, 7, status.clear());  // without a session
  EXPECT_EQ(status, -50405);
}
