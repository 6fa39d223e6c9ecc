#include <gtest/gtest.h>
#include "kvvux/typedStreams.h"
#include "kvwaj/hostTest.h"
#include "kvyudk/dmaEndpointBufferSizes.h"
#include "kvyudk/settings.h"

using namespace nKVYUDK100;
using nKVJOXT100::tStatus2;
using nKVVUX100::tTypedValue;

namespace {
tVector<u32> endpointSizes;

class tChassisClient : public nKVWAJ120::iDriverClient, public iDMAEndpointBufferSizeAccessor {
 public:
  void initialize(nKVWAJ120::tDriverProxy&, tStatus2&) override {}
  void finalize(tStatus2&) override {}
  void reset(tStatus2&) override {}
  nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2&) override {
    return wanted == nKVVUX100::classOf<iDMAEndpointBufferSizeAccessor>() ? this : nullptr;
  }
  void getDMAEndpointBufferSizes(tVector<u32>& sizes, tStatus2&) override { sizes = endpointSizes; }
};
class tPlainClient : public tChassisClient {
 public:
  nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
};
}
KV_REGISTER_CLASS(tChassisClient);
KV_REGISTER_CLASS(tPlainClient);

TEST(tDMAEndpointBufferSizeAccessor, AsksTheDevicesClient) {
  const struct {
    const char* client;
    tVector<u32> sizes;
    i32 code;
  } cases[] = {{"tChassisClient", {512, 65536}, 0}, {"tChassisClient", {}, kStatusUnexpected}, {"tPlainClient", {}, kStatusNoInterface}};
  const auto device = nKVVUX100::tGUID::createNew(0);
  for (const auto& one : cases) {
    tStatus2 status;
    tVector<u32> sizes;
    nHostTest::addDriver(device, u"Dev1", {"", one.client, ""});
    endpointSizes = one.sizes;
    tDMAEndpointBufferSizeAccessor::getDMAEndpointBufferSizes(device, "", sizes, status);
    EXPECT_EQ(sizes, one.sizes);
    EXPECT_EQ(status, one.code);
  }
  nHostTest::removeDriver(device);
}

TEST(tBRXChassisWatchdogManagerSettings, CrossAStream) {
  i32 status = 0;
  tBRXChassisWatchdogManagerSettings settings, copy;
  settings.runtimeData.device = tJZGUID{1, 2, 3, {4}};
  settings.primData.interaction = 1;
  settings.setRuntimePrimitiveID(9, status);
  nKVVUX100::tTypedStream stream;
  settings.writeExternal(stream, status);
  EXPECT_EQ(stream.getValues(), (tVector<tTypedValue>{u32{1}, u32{0x30002}, u32{4}, u32{0}, u32{1}, u32{9}}));
  copy.readExternal(stream, status);
  EXPECT_EQ(copy.runtimeData.device, settings.runtimeData.device);
  EXPECT_EQ(copy.primData.interaction, 1u);
  EXPECT_EQ(copy.getRuntimePrimitiveID(status), 9u);
  EXPECT_EQ(status, 0);
}
