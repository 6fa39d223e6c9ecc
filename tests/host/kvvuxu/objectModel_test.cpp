#include <gtest/gtest.h>

#include "kvvux/tClass.h"
#include "kvvux/tKernelClassLoader.h"
#include "kvvux/typedStreams.h"
#include "kvvux/tGUID.h"
#include "kvjirpcserver/rpcClient.h"

namespace nExample100 {
class iLamp : public virtual nKVVUX100::tObject {
 public:
  virtual void switchOn(i32& status) = 0;
  virtual bool isOn() const = 0;
};
class iDimmer : public virtual nKVVUX100::tObject {
 public:
  virtual void setLevel(f64 level, i32& status) = 0;
};
class tDeskLamp : public iLamp, public iDimmer, public nKVVUX100::iExternalizable {
 public:
  void switchOn(i32& status) override { setLevel(1.0, status); }
  bool isOn() const override { return level > 0.0; }
  void setLevel(f64 newLevel, i32& status) override {
    if (status < 0) return;
    if (newLevel < 0.0 || newLevel > 1.0)
      mergeStatus(status, kStatusNotSupportedValue);
    else
      level = newLevel;
  }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override { writer.writeF64(level, status); }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override { setLevel(reader.readF64(status), status); }

 private:
  f64 level = 0.0;
};
class tCandle : public iLamp {
 public:
  void switchOn(i32&) override {}
  bool isOn() const override { return true; }
};
}
KV_REGISTER_ABSTRACT_CLASS(nExample100::iLamp);
KV_REGISTER_CLASS(nExample100::tDeskLamp);

using namespace nExample100;
using namespace nKVVUX100;

namespace {
TEST(objectModel, createsByNameCastsAndDeletes) {
  i32 status = 0;
  auto* lamp = newInstanceAs<iLamp>("nExample100::tDeskLamp", status);
  auto* dimmer = objectCast<iDimmer>(lamp, status);  // the same object by its other face
  ASSERT_EQ(status, 0);
  dimmer->setLevel(0.5, status);
  EXPECT_TRUE(lamp->isOn());
  EXPECT_EQ(lamp->getClass(status), classOf<tDeskLamp>());
  EXPECT_EQ(lamp->getClass(status).getName(), "nExample100::tDeskLamp");
  deleteObject(lamp, status);
  EXPECT_EQ(status, 0);
}

TEST(objectModel, tellsWhyAClassGivesNothing) {
  i32 status = 0;
  EXPECT_EQ(newInstanceAs<iLamp>("nExample100::iLamp", status), nullptr);
  EXPECT_EQ(status, kStatusAbstractClass);
  EXPECT_EQ(newInstanceAs<iLamp>("nExample100::tCandle", status = 0), nullptr);
  EXPECT_EQ(status, kStatusNoInterface);
  EXPECT_EQ(newInstanceAs<iCloneable>("nExample100::tDeskLamp", status = 0), nullptr);  // deleted again
  EXPECT_EQ(status, kStatusNoInterface);
  EXPECT_FALSE(tClass() == tClass());
  EXPECT_FALSE(classOf<tCandle>() == classOf<iLamp>());
}

TEST(objectModel, lastRegistrationOfANameHolds) {
  i32 status = 0;
  tClass candle;
  {
    const tClassImplementation replaced("nExample100::tDeskLamp", &createInstance<tCandle>, &destroyInstance, typeTokenOf<tCandle>());
    candle = tClass::forName("nExample100::tDeskLamp", status);
    auto* lamp = newInstanceAs<tCandle>(candle, status);
    EXPECT_NE(lamp, nullptr);
    deleteObject(lamp, status);
  }
  EXPECT_EQ(tClass::forName("nExample100::tDeskLamp", status), classOf<tDeskLamp>());
  EXPECT_EQ(status, 0);
  EXPECT_EQ(candle.newInstance(status), nullptr);
  EXPECT_EQ(status, kStatusNoInterface);
}

TEST(streams, carryObjectsOfAnyClass) {
  i32 status = 0;
  tTypedStream stream;
  tDeskLamp lamp;
  lamp.setLevel(0.25, status);
  writeObject(stream, &lamp, status);
  writeObject(stream, nullptr, status);
  EXPECT_TRUE((stream.getValues() == tVector<tTypedValue>{tNString("nExample100::tDeskLamp"), 0.25, tNString()}));
  tObject* copy = readObject(stream, status);
  EXPECT_TRUE(objectCast<iLamp>(copy, status)->isOn());
  deleteObject(copy, status);
  EXPECT_EQ(readObject(stream, status), nullptr);
  EXPECT_TRUE(stream.isAtEnd());
  EXPECT_EQ(status, 0);
  EXPECT_EQ(stream.readU8(status), 0);
  EXPECT_EQ(status, kStatusUnexpected);

  tTypedStream damaged({tNString("nExample100::tDeskLamp"), 7.0});
  EXPECT_EQ(readObject(damaged, status = 0), nullptr);
  EXPECT_EQ(status, kStatusNotSupportedValue);
}

TEST(streams, tellOfTextsThatLackMemory) {
  i32 status = 0;
  tTypedStream stream;
  const tNString text("text");
  const nHostTest::tFailAllocations failing;
  stream.writeString(text, status);
  EXPECT_EQ(status, kStatusNoMemory);
}

TEST(streams, writeBytesMostSignificantFirst) {
  i32 status = 0;
  tArrayWriter writer;
  writer.writeI16(-2, status);
  writer.writeF32(1.0f, status);
  writer.writeWideString(u"aé", status);
  EXPECT_EQ(writer.getBytes(), (tVector<u8>{0xFF, 0xFE, 0x3F, 0x80, 0, 0, 0, 0, 0, 2, 0, 'a', 0, 0xE9}));
}

TEST(guid, keepsItsFormsAndIsNew) {
  i32 status = 0;
  const tGUID guid = tJZGUID{0xD516205E, 0x2FE4, 0x3803, {0x11, 0x5B, 0x8B, 0xEF, 0x28, 0x87, 0x5D, 0x96}};
  EXPECT_EQ(guid.toString(), "D516205E-2FE4-3803-115B-8BEF28875D96");
  EXPECT_EQ(guid.getWord(1), 0x38032FE4u);
  tTypedStream stream;
  guid.writeExternal(stream, status);
  tGUID read;
  read.readExternal(stream, status);
  EXPECT_EQ(read, guid);
  EXPECT_NE(tGUID::createNew(0), tGUID::createNew(0));
  const nHostTest::tFailAllocations failing;
  EXPECT_TRUE(tGUID::createNew(0).isNull());
}

TEST(kernelClasses, countTheirLoads) {
  i32 status = 0;
  tLibrary* library = tKernelClassLoader::load("nTest::tThread", status);
  EXPECT_EQ(nHostTest::getKernelClassLoads("nTest::tThread"), 1u);
  tKernelClassLoader::unLoad(library, status);
  EXPECT_EQ(nHostTest::getKernelClassLoads("nTest::tThread"), 0u);
}

TEST(rpcClient, reachesServicesOfItsHost) {
  struct tEcho : nHostTest::iRPCService {
    i32 serve(u32 operationCode, const void* request, u32 requestLength, void* reply, u32) override {
      memcpy(reply, request, requestLength);
      return static_cast<i32>(operationCode);
    }
  } echo;
  nHostTest::setRPCService("bank", "echo", &echo);
  i32 status = 0;
  auto* client = nKVJIRPCServer100::tRPCClientFactory::createRPCClient("bank", status, 0);
  const u32 session = client->openSession("echo", 0, 0, status);
  u32 extra = 9;
  i32 code = 0;
  char reply[2] = "";
  client->call(session, "x", 2, nullptr, 0, &extra, 7, 0, reply, 2, &code);
  EXPECT_EQ(code, 7);
  EXPECT_EQ(extra, 0u);
  EXPECT_STREQ(reply, "x");
  client->closeSession(session, status);
  EXPECT_EQ(status, 0);
  client->call(session, "x", 2, nullptr, 0, nullptr, 7, 0, reply, 2, &code);
  EXPECT_EQ(code, -50405);
  EXPECT_EQ(client->openSession("other", 0, 0, status), 0u);
  EXPECT_EQ(status, -50405);
  nKVJIRPCServer100::tRPCClientFactory::destroyRPCClient(client, status = 0);
  nHostTest::setRPCService("bank", "echo", nullptr);
}
}
