#include <gmock/gmock.h>
#include "kvvux/tClass.h"
#include "kvwaj/hostTest.h"

using namespace nKVWAJ120;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using nKVWAJ100::tFixedSizeControlParameterBlock;
using testing::ElementsAre;

namespace {
std::vector<std::string_view> steps;
i32 clientCode = 0;

class tInitializer : public nKVWAJ100::iDriverInitializer {
 public:
  void initialize(tDriverProxy&, tStatus2&) override { steps.push_back("initializer"); }
};
class tClient : public iDriverClient {
 public:
  ~tClient() override { steps.push_back("client deleted"); }
  void initialize(tDriverProxy& proxy, tStatus2& status) override {
    steps.push_back("client");
    status.setCode(clientCode, "test");
    kept.reset(proxy.clone(status));
  }
  void finalize(tStatus2&) override { steps.push_back("client finalized"); }
  void reset(tStatus2&) override {}
  nKVVUX100::tObject* queryInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  std::unique_ptr<tDriverProxy> kept;
};
class tFinalizer : public iDriverFinalizer {
 public:
  void finalize(tDriverProxy&, tStatus2&) override { steps.push_back("finalizer"); }
};

class tInitializerWithALongName : public tInitializer {};  // whose copy needs memory
class tFinalizerWithALongName : public tFinalizer {};

// Doubles the request.
class tKernel : public nHostTest::iKernelDriver {
 public:
  tKernel() { nHostTest::setKernelDriver(this); }
  ~tKernel() override { nHostTest::setKernelDriver(nullptr); }
  nKVWAJ100::iPrimitiveSupervisor* createSupervisor(const tNString&, tStatus2&) override { return nullptr; }
  void controlDevice(const tGUID&, u32, tFixedSizeControlParameterBlock* request, tFixedSizeControlParameterBlock* reply, tStatus2& status) override {
    if (request && reply) reply->writeU16(static_cast<u16>(2 * request->readU16(status)), status);
  }
};

struct tDriverTest : testing::Test {
  tDriverTest() {
    steps.clear();
    clientCode = 0;
    nHostTest::addDriver(device, u"Dev1", {"tInitializer", "tClient", "tFinalizer"});
  }
  ~tDriverTest() override { nHostTest::removeDriver(device); }
  const tGUID device = tGUID::createNew(0);
  tStatus2 status;
};
}
KV_REGISTER_CLASS(tInitializer);
KV_REGISTER_CLASS(tClient);
KV_REGISTER_CLASS(tFinalizer);
KV_REGISTER_CLASS(tInitializerWithALongName);
KV_REGISTER_CLASS(tFinalizerWithALongName);

TEST_F(tDriverTest, BringsADeviceUpAndDownInOrder) {
  nKVVUX100::tObject* client = nHostTest::openDriver(device, status);
  ASSERT_NE(client, nullptr);
  EXPECT_EQ(nHostTest::openDriver(device, status), client);
  EXPECT_EQ(status, 0);
  status.setCode(-1, "test");
  nHostTest::closeDriver(device, status);
  nHostTest::closeDriver(device, status);
  EXPECT_THAT(steps, ElementsAre("initializer", "client", "client finalized", "client deleted", "finalizer"));
}

TEST_F(tDriverTest, SkipsNoStepInSilenceForLackOfMemory) {
  nHostTest::removeDriver(device);
  nHostTest::addDriver(device, u"Dev1", {"tInitializerWithALongName", "tClient", "tFinalizerWithALongName"});
  steps.reserve(16);
  for (u32 successes = 0, failureCount = 1; failureCount > 0; ++successes) {
    steps.clear();
    {
      const nHostTest::tFailAllocations failing(successes, 1);
      nHostTest::openDriver(device, status.clear());
      nHostTest::closeDriver(device, status);
      failureCount = failing.getFailureCount();
    }
    EXPECT_EQ(status, steps.size() == 5 && !status.isFatal() ? 0 : kStatusNoMemory) << successes;
    nHostTest::closeDriver(device, status.clear());
  }
}

TEST_F(tDriverTest, TakesADeviceDownWhoseClientFails) {
  clientCode = -50405;
  EXPECT_EQ(nHostTest::openDriver(device, status), nullptr);
  EXPECT_EQ(status, -50405);
  EXPECT_THAT(steps, ElementsAre("initializer", "client", "client deleted", "finalizer"));
}

TEST_F(tDriverTest, GivesEachCallerAClientOfItsOwn) {
  auto* first = tDriverBroker::createDriverClient(device, "10.0.0.7", status);
  auto* second = tDriverBroker::createDriverClient(device, status);
  EXPECT_NE(first, second);
  EXPECT_EQ(nKVVUX100::objectCast<tClient>(first)->kept->getHostname(status), "10.0.0.7");
  tDriverBroker::destroyDriverClient(first, status);
  tDriverBroker::destroyDriverClient(second, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(tDriverBroker::createDriverClient(tGUID::createNew(0), status), nullptr);
  EXPECT_EQ(status, -200220);
}

TEST_F(tDriverTest, SendsRequestsThatTheRecorderSees) {
  tFixedSizeControlParameterBlock request(2, status);
  tFixedSizeControlParameterBlock reply(2, status);
  request.writeU16(21, status);
  nHostTest::tRecorder recorder;
  tDriverProxy proxy(device, status);
  {
    const tKernel kernel;
    for (int i = 0; i < 2; ++i) {  // blocks can be sent again
      proxy.control(11, &request, &reply, status);
      EXPECT_EQ(reply.readU16(status), 42);
    }
    EXPECT_EQ(status, 0);
  }
  proxy.control(12, nullptr, &reply, status);
  EXPECT_EQ(status, -200324);
  EXPECT_EQ(reply.readU16(status), 0);
  EXPECT_EQ(recorder.listRequests(), "device 11, device 11, device 12");
  EXPECT_THAT(recorder.getRequests()[0].reply, ElementsAre(42, 0));
  EXPECT_EQ(recorder.getRequests()[2].result, -200324);
}

TEST_F(tDriverTest, TellsTheNameOfADevice) {
  tDeviceIdentifier identifier;
  identifier.setDeviceGUID(device, status);
  tDeviceIdentifierManager::queryDeviceIdentifierByDeviceGUID(identifier, status);
  EXPECT_EQ(identifier.getDeviceName(status), u"Dev1");
  identifier.setDeviceGUID(tGUID(), status);
  tDeviceIdentifierManager::queryDeviceIdentifierByDeviceGUID(identifier, status);
  EXPECT_EQ(status, -200220);
}
