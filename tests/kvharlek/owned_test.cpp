/*
 * Ownership comes first: tHandle and tNamedInstance must give each object back once and at the
 * right moment. The list released and the counter livingLamps record this, so a release that is
 * missing or done twice shows up. The code table is then searched in both directions, and
 * tControlTarget packs fields into a request for tEcho, which keeps the bytes and answers with
 * them reversed.
 */
#include "owned.h"
#include "codeTable.h"
#include "tControlTarget.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

// Filled in the order of release; it outlives a test, so it is cleared before use.
static tVector<int> released;
static void releaseNumber(int* number, tStatus2& status) {
  released.push_back(*number);
  // A negative number makes its own release fail, which shows that close passes the error on.
  if (*number < 0) status.setCode(*number, "test");
}
using tNumberHandle = tHandle<&releaseNumber>;

TEST(tHandle, givesEachObjectBackOnce) {
  released.clear();
  int one = 1, two = 2, bad = -3;
  {
    tNumberHandle first(&one), second(&two), empty;
    // The move gives back one, which first held until now, and leaves second empty. Thus two is
    // given back a single time, when the block ends.
    first = std::move(second);
    EXPECT_EQ(released, tVector<int>{1});
    EXPECT_EQ(first.get(), &two);
    EXPECT_FALSE(second);
  }
  EXPECT_EQ(released, (tVector<int>{1, 2}));
  tStatus2 status;
  status.setCode(5, "test");
  tNumberHandle handle(&bad);
  handle.close(status);
  // Nothing is left to release, so the list stays at three entries. The error -3 has taken the
  // place of the warning 5.
  handle.close(status);
  EXPECT_EQ(status, -3);
  EXPECT_EQ(released.size(), 3u);
}

namespace nKVHARLEK_1_0 {
static int livingLamps = 0;
class tLamp : public virtual tObject {
 public:
  tLamp() { ++livingLamps; }
  ~tLamp() override { --livingLamps; }
  int starts = 0;
};
class tRedLamp : public tLamp {};
// Registered but no tLamp, so select can make one by name and must then refuse it.
class tPlainObject : public virtual tObject {};
}
KV_REGISTER_CLASS(nKVHARLEK_1_0::tLamp);
KV_REGISTER_CLASS(nKVHARLEK_1_0::tRedLamp);
KV_REGISTER_CLASS(nKVHARLEK_1_0::tPlainObject);

TEST(tNamedInstance, keepsTheObjectWhileItsNameStays) {
  tStatus2 status;
  {
    tNamedInstance<tLamp> lamp;
    const auto start = [](tLamp& started, tStatus2&) { ++started.starts; };
    tLamp* first = lamp.select("nKVHARLEK_1_0::tLamp", start, status);
    ASSERT_TRUE(first);
    // Names match without regard to case, so the lamp stays and start isn't run again.
    EXPECT_EQ(lamp.select("nkvharlek_1_0::tlamp", start, status), first);
    EXPECT_EQ(first->starts, 1);
    EXPECT_TRUE(objectCast<tRedLamp>(lamp.select("nKVHARLEK_1_0::tRedLamp", start, status)));
    EXPECT_EQ(livingLamps, 1);
    // The refused object costs the old one too: the red lamp is gone afterwards, and livingLamps
    // is 0.
    EXPECT_EQ(lamp.select("nKVHARLEK_1_0::tPlainObject", start, status), nullptr);
    EXPECT_EQ(status, kStatusNoInterface);
    EXPECT_EQ(livingLamps, 0);

    status.clear();
    const auto fail = [](tLamp&, tStatus2& inner) { inner.setCode(-7, "test"); };
    // A lamp whose start fails isn't kept, and the error of the callback arrives in the status.
    EXPECT_EQ(lamp.select("nKVHARLEK_1_0::tLamp", fail, status), nullptr);
    EXPECT_EQ(lamp.get(), nullptr);
    EXPECT_EQ(status, -7);
    EXPECT_TRUE(lamp.select("nKVHARLEK_1_0::tLamp", start, status.clear()));
  }
  EXPECT_EQ(livingLamps, 0);
}

TEST(codeTable, findsBothWays) {
  static constexpr tCodeRow<const char16_t*> kTerminals[] = {{u"PFI0", 10}, {u"PFI1", 11}};
  tStatus2 status;
  EXPECT_EQ(codeOf(kTerminals, u"pfi1", -200077, status), 11);
  EXPECT_EQ(tWString(valueOf(kTerminals, 10, -200077, status)), u"PFI0");
  EXPECT_EQ(status, 0);
  EXPECT_EQ(codeOf(kTerminals, u"PFI2", -200077, status), 0);
  EXPECT_EQ(status, -200077);
  // The error names the file of the caller, so a missing row can be traced to the place that
  // asked.
  EXPECT_TRUE(tNString(status.getSourceFile()).ends_with("owned_test"));
  EXPECT_EQ(valueOf(kTerminals, 10, -1, status), nullptr);  // nothing on an error
}

namespace {
class tEcho : public nKVWAJ100::iPrimitiveSupervisor {  // replies with the request, backwards
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings&, tObject*, tStatus2&) override {}
  void updateSettings(const nKVWAJ100::iPrimitiveSettings&, tStatus2&) override {}
  void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock* request, nKVWAJ100::tFixedSizeControlParameterBlock* reply,
               tStatus2& status) override {
    lastCode = code;
    // Cleared first, so that a call without a request leaves no bytes from the one before.
    lastRequest.clear();
    if (request) lastRequest.assign(request->getBufferPtr(), request->getBufferPtr() + request->getSize());
    // As many bytes are taken as the reply holds, so the request must be at least as long: ask
    // below sends 5 bytes for a reply of 2.
    if (reply) reply->writeBytes(tVector<u8>(lastRequest.rbegin(), lastRequest.rend()).data(), reply->getSize(), status);
  }
  u32 lastCode = 0;
  std::vector<u8> lastRequest;
};
}

TEST(tControlTarget, packsFieldsAndReadsTheAnswer) {
  tEcho supervisor;
  tControlTarget target(&supervisor);
  tStatus2 status;
  // Fields are packed without gaps and low byte first: 1, then 0x0302 as 2, 3 and 0x0504 as 4, 5.
  // The reply begins with 5, 4, which reads as 0x0405.
  EXPECT_EQ(target.ask<u16>(265, std::tuple(u8{1}, tVector<u16>{0x0302, 0x0504}), status), 0x0405);
  EXPECT_EQ(supervisor.lastRequest, (std::vector<u8>{1, 2, 3, 4, 5}));
  EXPECT_EQ(supervisor.lastCode, 265u);
  target.send(11, std::tuple(tGUID(tJZGUID{0x04030201})), status);
  EXPECT_EQ(supervisor.lastRequest.size(), 16u);
  EXPECT_EQ(supervisor.lastRequest[0], 1);
  target.send(12, std::tuple(), status);
  EXPECT_TRUE(supervisor.lastRequest.empty());
  EXPECT_EQ(status, 0);
  // The cast picks the constructor for a driver proxy; with a null one, send can only report an
  // error.
  tControlTarget(static_cast<tDriverProxy*>(nullptr)).send(11, std::tuple(), status);
  EXPECT_EQ(status, kStatusUnexpected);
  // The error is still in the status, so 13 isn't sent and the last code stays 12.
  target.send(13, std::tuple(), status);
  EXPECT_EQ(supervisor.lastCode, 12u);
}
