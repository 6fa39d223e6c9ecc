/*
 * Brings a simulated chassis up, opens a client on it, resets it and takes it down, and compares
 * the requests that reach the device and the detection dispatcher with the expected list. The
 * fixture's proxy and status are shared by the initializer, the client and the finalizer, so an
 * error stays in the status until a test clears it. The lists fix the order of the steps; injected
 * failures show which state each step leaves behind.
 */
#include "tBRXChassisDriverClient.h"
#include <gmock/gmock.h>
#include "kvjirpcserver/rpcClient.h"
#include "kvvux/tKernelClassLoader.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using nKVVUX100::classOf;
using testing::ElementsAre;

namespace nTest100 {
// Stands in for the driver client of a bank. The code under test creates it by its registered
// name, so the test can reach it only through the static members, which also outlive each
// instance.
class tBankClient : public nKVWAJ100::iDriverClient {
 public:
  void reset(nKVJOXT100::tStatus2& status) override {
    ++resets;
    // The exchange uses the failure up: only the first bank reset after it was set fails, the next
    // one succeeds.
    status.setCode(std::exchange(failure, 0), "test");
  }
  static inline u32 resets = 0;
  static inline i32 failure = 0;
};
}
KV_REGISTER_CLASS(nTest100::tBankClient);

namespace {
constexpr char kDispatcher[] = "nKVOVR100::tBRXCartridgeDetectionThreadBrokerDispatcher";

class aChassis : public testing::Test {
 protected:
  // Must run before open, bringUp and takeDown, since they dereference the proxy that is filled in
  // here.
  void configure(bool isSimulated) {
    configured = hardware.addDevice(u"Dev1", 0x7945, isSimulated);
    for (const tGUID& bank : configured.banks) addDriver(bank, u"Bank", {"", "nTest100::tBankClient", ""});
    proxy.emplace(configured.device, status);
  }
  // Returns the client even when initialize failed; the outcome is in the fixture's status.
  std::unique_ptr<tBRXChassisDriverClient> open() {
    std::unique_ptr<tBRXChassisDriverClient> client(nKVVUX100::newInstanceAs<tBRXChassisDriverClient>("nKVOVR100::tBRXChassisDriverClient", status));
    client->initialize(*proxy, status);
    return client;
  }
  // Creates the object by its registered name, runs one step and destroys it on return, so nothing
  // can pass from bringUp to takeDown inside the object itself.
  template <class T>
  void run(const char* className, void (T::*step)(tDriverProxy&, tStatus2&)) {
    const std::unique_ptr<T> object(nKVVUX100::newInstanceAs<T>(className, status));
    (*object.*step)(*proxy, status);
  }
  void bringUp() { run("nKVOVR100::tBRXChassisDriverInitializer", &nKVWAJ100::iDriverInitializer::initialize); }
  void takeDown() { run("nKVOVR100::tBRXChassisDriverFinalizer", &nKVWAJ120::iDriverFinalizer::finalize); }
  template <class tStep>
  tNString record(const tStep& step) {
    // The recorder lives only for this call, so requests sent before or after the step are not in
    // the list.
    const tRecorder recorder;
    step();
    return recorder.listRequests();
  }

  const tLentObjects lent;
  tSimulatedHardware hardware;
  tConfiguredDevice configured;
  std::optional<tDriverProxy> proxy;
  tStatus2 status;
};
}

// A reset encloses device request 1 between requests 3 and 4 to the dispatcher. preReset and
// postReset share that work out: the first sends dispatcher 3 before device 2, the second sends
// device 3 before dispatcher 4.
TEST_F(aChassis, comesUpIsResetAndGoesDown) {
  configure(false);
  EXPECT_EQ(record([&] { bringUp(); }), "device 19, device 8, device 32, tBRXCartridgeDetectionThreadBrokerDispatcher 1");
  const auto client = open();
  EXPECT_EQ(record([&] { client->reset(status); }),
            "device 72, tBRXCartridgeDetectionThreadBrokerDispatcher 3, device 1, tBRXCartridgeDetectionThreadBrokerDispatcher 4");
  EXPECT_EQ(record([&] { client->preReset(status); }), "tBRXCartridgeDetectionThreadBrokerDispatcher 3, device 2");
  EXPECT_EQ(record([&] { client->postReset(status); }), "device 3, tBRXCartridgeDetectionThreadBrokerDispatcher 4");
  EXPECT_EQ(record([&] { client->finalize(status); }), "device 16");
  EXPECT_EQ(record([&] { takeDown(); }), "tBRXCartridgeDetectionThreadBrokerDispatcher 2");
  EXPECT_EQ(status, 0);
}

TEST_F(aChassis, isLeftAloneWhereNobodyLooksForModules) {
  configure(false);
  // Without module detection every dispatcher request drops out, while device request 32 is still
  // sent.
  hardware.getChassis(configured.device).hasModuleDetection = false;
  EXPECT_EQ(record([&] { bringUp(); }), "device 19, device 8, device 32");
  const auto client = open();
  EXPECT_EQ(record([&] { client->reset(status); }), "device 72, device 1");
  EXPECT_EQ(status, 0);
}

// A simulated chassis sends neither request 32 nor any dispatcher request. Instead the client
// resets the clients of its two banks itself, which makes 2 resets for each pass.
TEST_F(aChassis, resetsTheClientsOfItsBanksWhenItIsSimulated) {
  configure(true);
  nTest100::tBankClient::resets = 0;
  EXPECT_EQ(record([&] { bringUp(); }), "device 19, device 8");
  const auto client = open();
  EXPECT_EQ(record([&] { client->reset(status); }), "device 72, device 1");
  EXPECT_EQ(nTest100::tBankClient::resets, 2u);
  EXPECT_EQ(status, 0);

  // The first bank takes the failure and the second succeeds, so the count goes from 2 to 4 and
  // the error must outlast the later success.
  nTest100::tBankClient::failure = -50999;  // the other bank is reset even so
  client->postReset(status);
  EXPECT_EQ(nTest100::tBankClient::resets, 4u);
  EXPECT_EQ(status, -50999);

  // The mark takes this bank out of the reset, so only the other one adds to the count: 4 + 1 = 5.
  setStoredValue(configured.banks[0], nKVZODCF100::kBankNotReset, i64{1});
  client->reset(status.clear());
  EXPECT_EQ(nTest100::tBankClient::resets, 5u);
  EXPECT_EQ(record([&] { client->finalize(status); }), "");
  EXPECT_EQ(status, 0);
}

TEST_F(aChassis, comesUpAgainAfterAFailureOfAnyStep) {
  configure(false);
  // Each failure is used up by one bringUp. The next round reaches its own request only if the
  // failed one left nothing in the way.
  for (const u32 code : {19u, 8u, 32u}) {
    hardware.failRequest("device", code, -50999);
    bringUp();
    EXPECT_EQ(status, -50999) << code;
    status.clear();
  }
  hardware.failRequest(kDispatcher, 1, -50999);
  bringUp();
  EXPECT_EQ(status, -50999);
  // A failed registration with the dispatcher must not leave the kernel class loaded; the
  // successful bringUp below then accounts for exactly one load.
  EXPECT_EQ(getKernelClassLoads("nKVOVR100::tBRXCartridgeDetectionThread"), 0u);
  status.clear();
  bringUp();
  EXPECT_EQ(getKernelClassLoads("nKVOVR100::tBRXCartridgeDetectionThread"), 1u);

  // These are requests that opening a client depends on. A client whose initialize failed refuses
  // a reset with kStatusUnexpected, even with a cleared status.
  for (const u32 code : {19u, 32u, 11u}) {
    hardware.failRequest("device", code, -50999);
    const auto client = open();
    EXPECT_EQ(status, -50999) << code;
    client->reset(status.clear());
    EXPECT_EQ(status, kStatusUnexpected);
    status.clear();
  }
  for (const u32 product : {0x7946u, 0x7944u}) {  // none at all, and a module
    hardware.setReply("device", 11, product);
    open();
    EXPECT_EQ(status, -223747);
    status.clear();
  }
  hardware.setReply("device", 11, 0x7945);
  // A failure during a reset, unlike one during initialize, leaves the client usable: the same
  // object succeeds at the next try.
  for (const u32 code : {72u, 1u}) {
    const auto client = open();
    hardware.failRequest("device", code, -50999);
    client->reset(status);
    EXPECT_EQ(status, -50999);
    client->reset(status.clear());
    EXPECT_EQ(status, 0);
  }
  // Undoes the one bringUp above that succeeded.
  takeDown();
}

TEST_F(aChassis, tellsTheBufferSizesOfItsEndpoints) {
  configure(false);
  const auto client = open();
  tVector<u32> sizes;
  // A failed query must not be kept as the answer, since the same client is asked again below.
  hardware.failRequest("device", 68, -50999);
  client->getDMAEndpointBufferSizes(sizes, status);
  EXPECT_EQ(status, -50999);
  status.clear();

  auto& answered = hardware.getChassis(configured.device).endpointBufferSizes;
  // The reply block grows until 100 sizes fit: 4 + 32 * 4 = 132 bytes, then 4 + 64 * 4 = 260, then
  // 4 + 128 * 4 = 516. The client is asked twice but only three blocks are recorded, so the second
  // answer comes from what it kept.
  answered = tVector<u32>(100, 4096);
  const tRecorder recorder;
  client->getDMAEndpointBufferSizes(sizes, status);
  EXPECT_EQ(sizes, answered);
  client->getDMAEndpointBufferSizes(sizes, status);
  tVector<std::size_t> blocks;
  for (const tRecordedRequest& request : recorder.getRequests()) blocks.push_back(request.reply.size());
  EXPECT_THAT(blocks, ElementsAre(132, 260, 516));
  EXPECT_EQ(status, 0);

  answered.clear();
  // The first block holds 32 sizes, so a count of 33 contradicts it. A new client is opened
  // because the old one would answer without a request.
  hardware.setReply("device", 68, 33);  // more than there is room for
  open()->getDMAEndpointBufferSizes(sizes, status);
  EXPECT_EQ(status, kStatusUnexpected);
  // The code comes back for every request, so the growing has to end by itself, with
  // kStatusUnexpected.
  hardware.failRequest("device", 68, 50650, kAllOnes);  // never enough
  status.clear();
  open()->getDMAEndpointBufferSizes(sizes, status);
  EXPECT_EQ(status, kStatusUnexpected);
}

TEST_F(aChassis, offersItsInterfaces) {
  configure(true);
  const auto client = open();
  tVector<u32> sizes;
  auto* accessor = objectCast<nKVYUDK100::iDMAEndpointBufferSizeAccessor>(
      client->queryInterface(classOf<nKVYUDK100::iDMAEndpointBufferSizeAccessor>(), status), status);
  accessor->getDMAEndpointBufferSizes(sizes, status);
  EXPECT_THAT(sizes, ElementsAre(512));
  EXPECT_TRUE(objectCast<nKVJIRPCServer100::iNetworkVersion>(client->queryInterface(classOf<nKVJIRPCServer100::iNetworkVersion>(), status)));
  EXPECT_TRUE(objectCast<nKVHUV100::iDeviceAttributes>(client->queryInterface(classOf<nKVHUV100::iDeviceAttributes>(), status)));
  EXPECT_TRUE(client->queryInterface(classOf<nKVWAJ100::iDriverClientCompatibilityAdapter>(), status));
  // An interface the client does not offer gives null and no error, as the status check below
  // confirms.
  EXPECT_FALSE(client->queryInterface(classOf<nKVWAJ100::iDriverInitializer>(), status));
  EXPECT_EQ(status, 0);
}
