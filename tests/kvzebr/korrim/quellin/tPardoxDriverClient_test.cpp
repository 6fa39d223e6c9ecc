/*
 * Drives an opened network chassis through lost connections, reservations by other hosts, resets
 * and module detection. Tests change the simulated device behind the client's back, through its
 * network state, injected failures and stored values, then check the requests sent, the status
 * code and the values stored for device and banks. Time comes from a manual clock, so waits are
 * measured without really waiting. An expected error has to be taken out of the shared status
 * before the next step, and the fixture ends with a check that none is left.
 */
#include "tPardoxDriverClient.h"
#include <gmock/gmock.h>
#include "kvgufu/windows.h"
#include "kvnuhsapi/hostTest.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using namespace nKVZODCF100;
using nKVJOK100::tValue;

namespace {
constexpr char kDetect[] = "tBRXCartridgeDetectionThreadBrokerDispatcher";

// A chassis "Dev1" with two banks, open as the host opens it.
class anOpenNetworkChassis : public testing::Test {
 protected:
  // Opening already talks to the sync service; taking those calls here leaves a test with only the
  // ones it causes itself.
  void open(bool isSimulated = false) {
    configured = hardware.addDevice(u"Dev1", 0x7945, isSimulated);
    device = configured.device;
    network = &getNetworkChassis(device);
    client = objectCast<tPardoxDriverClient>(openDriver(device, status), status);
    takeSyncServiceCalls();
  }
  // Every test ends with this check, so an error that it expects must be fetched with takeCode.
  // The service is reset last because closing the driver may still use it.
  ~anOpenNetworkChassis() override {
    EXPECT_EQ(status, 0);
    closeDriver(device, status);
    resetSyncService();
  }
  template <class tStep>
  tNString record(const tStep& step) {
    const tRecorder recorder;
    step();
    tNString requests = recorder.listRequests();
    // Shortens the dispatcher's name to keep the expected lists readable. The loop ends because
    // the replacement does not contain the name it replaces; the - 1 leaves out the terminating
    // zero.
    for (std::size_t at; (at = requests.find(kDetect)) != requests.npos;) requests.replace(at, sizeof kDetect - 1, "detection");
    return requests;
  }
  // Returns the code and clears the status, so that the next call starts without an error.
  i32 takeCode() {
    const i32 code = status;
    status.clear();
    return code;
  }
  // The value must exist and be an i64: a missing one is dereferenced unchecked, and another type
  // makes std::get throw.
  i64 stored(const tGUID& object, u32 id) const { return std::get<i64>(*tObjectTable::getInstance().findValue(object, id)); }
  u64 getTime() const {  // ms
    // A status of its own lets the clock be read while the fixture's status holds an error.
    i32 own = 0;
    return tTimerTimebaseEfficient(own).read(own);
  }

  // Declared first, so it is built before the other members and destroyed after them.
  const tLentObjects lent;
  tManualClock clock;
  tSimulatedHardware hardware;
  tConfiguredDevice configured;
  tGUID device;
  tNetworkChassis* network = nullptr;
  tPardoxDriverClient* client = nullptr;
  tStatus2 status;
};
}

TEST_F(anOpenNetworkChassis, answersItsAttributes) {
  open();
  auto* attributes = objectCast<nKVHUV100::iDeviceAttributes>(client->queryInterface(nKVVUX100::classOf<nKVHUV100::iDeviceAttributes>(), status));
  tValue<u32> engines;
  attributes->getAttribute(kDeviceTimeTriggerCount, u"", engines, status);
  EXPECT_EQ(engines.get(), 5u);
  tValue<f64> rate;
  attributes->getAttribute(kDeviceTypicalCounterRate, u"", rate, status);
  EXPECT_EQ(rate.get(), 900.0);
  tValue<tCIWString> version;
  attributes->getAttribute(kDeviceFirmwareVersion, u"", version, status);
  EXPECT_EQ(version.get(), toWide(tJZVersion(0x11100000).toString()));
  for (const auto& wanted : {nKVVUX100::classOf<nKVYIF100::iEthernetBRXStateController>(), nKVVUX100::classOf<nKVHUV100::iDeviceFirmwareManager2>(),
                             nKVVUX100::classOf<nKVYUDK100::iDMAEndpointBufferSizeAccessor>()})
    EXPECT_TRUE(client->queryInterface(wanted, status));
}

TEST_F(anOpenNetworkChassis, tellsWhoReservesIt) {
  open();
  nKVYIF100::tReservationInfo info;
  client->getReservationInfo(info, status);
  // The versions are texts of eight hexadecimal digits. 0x1160C000 is 291553280, the number that
  // tNetworkVersion reports, and 0x11100000 is the firmware version among the attributes.
  EXPECT_EQ(std::tuple(info.version1, info.version2, info.version3, info.version4),
            std::tuple(tNString("0x1160C000"), tNString("0x00000000"), tNString("0x11100000"), tNString("0x1160C000")));
  EXPECT_EQ(std::tuple(info.file1, info.file2, info.slotCount),
            std::tuple(tWString(), tWString(u"C:\\Rivolt\\fpgaFiles\\zebnetwork\\orvel\\kvorvel.cfg"), 4u));
}

TEST_F(anOpenNetworkChassis, comesBackAfterTheCableWasPulled) {
  open();
  // A connected chassis is asked once with request 58 and then goes through the reset sequence
  // alone.
  EXPECT_EQ(record([&] { client->reset(status); }), "device 58, device 72, detection 3, device 1, detection 4");
  network->isOnline = false;
  EXPECT_EQ(client->isReachable(0, status), 0u);
  EXPECT_EQ(client->isConnected(status), 0u);
  client->reset(status);
  EXPECT_EQ(takeCode(), -201423);
  client->resetAndRedetect(status);
  EXPECT_EQ(takeCode(), -201423);
  // The answer comes from the stored flag even though the network is gone; the error beside it
  // tells that the device could not confirm it.
  EXPECT_EQ(client->getReservationStatus(100, status), nKVHUV100::kReservedByThisHost) << "as stored";
  EXPECT_EQ(takeCode(), -201250);
  client->reserve(0, 100, status);
  EXPECT_EQ(takeCode(), -201250);

  network->isOnline = true;
  client->reserve(0, 100, status);
  EXPECT_EQ(client->isConnected(status), 1u);
  // The connection is asked about while the cable is out. Once it is back, request 58 finds no
  // connection, so the reset first connects again (3, 32, detection 4) and only then runs its
  // usual sequence.
  network->isOnline = false;
  client->isConnected(status);
  network->isOnline = true;
  EXPECT_EQ(record([&] { client->reset(status); }), "device 58, device 3, device 32, detection 4, device 72, detection 3, device 1, detection 4");
  for (const tGUID& bank : configured.banks) EXPECT_EQ(stored(bank, kPropertyPresent), 1);
}

TEST_F(anOpenNetworkChassis, tellsThatTheNetworkHasInterruptedAReset) {
  open();
  // All of these codes reach the caller as -201423, while any other, like -50999 below, is passed
  // on unchanged.
  for (const i32 code : {-201250, -50405, -50400, -50802, -50803, -50401}) {
    hardware.failRequest("device", 1, code);
    client->reset(status);
    EXPECT_EQ(takeCode(), -201423);
    // Recovers from the interrupted reset. It has to succeed, because its status goes on into the
    // next round.
    client->reset(status);
  }
  hardware.failRequest("device", 1, -50999);
  client->reset(status);
  EXPECT_EQ(takeCode(), -50999);
}

TEST_F(anOpenNetworkChassis, isLeftToTheHostThatHoldsIt) {
  open();
  client->unreserve(100, status);
  // A reservation lives in two places, the holder in the device and the flag stored on this host;
  // the tests compare both to see that they agree.
  EXPECT_EQ(std::tuple(network->holder, stored(device, kReservedFlag)), std::tuple(kHeldByNobody, i64{0}));
  network->holder = kHeldByAnotherHost;
  client->reset(status);
  EXPECT_EQ(takeCode(), -201388);
  EXPECT_EQ(client->getReservationStatus(100, status), nKVHUV100::kNotReservedByThisHost);
  // A refused reservation must leave the flag at 0 and the other host in possession.
  client->reserve(0, 100, status);
  EXPECT_EQ(takeCode(), -201401);
  EXPECT_EQ(std::tuple(network->holder, stored(device, kReservedFlag)), std::tuple(kHeldByAnotherHost, i64{0}));

  network->holder = kHeldByNobody;
  // Reserving a free chassis also connects it. When it is repeated, request 58 finds the
  // connection and nothing else is sent.
  EXPECT_EQ(record([&] { client->reserve(0, 100, status); }), "device 58, device 3, device 32, detection 4");
  EXPECT_EQ(std::tuple(network->holder, stored(device, kReservedFlag)), std::tuple(kHeldByThisHost, i64{1}));
  EXPECT_EQ(record([&] { client->reserve(0, 100, status); }), "device 58") << "is connected";
}

TEST_F(anOpenNetworkChassis, isReleasedAgainWhenItsReservationFailsHalfWay) {
  open();
  // Requests 3 and 32 come after the reservation has been made in the device. When one fails, the
  // reservation is given back in both places, so that no other host is locked out and a second try
  // can succeed.
  for (const u32 code : {3u, 32u}) {
    client->unreserve(100, status);
    hardware.failRequest("device", code, -50999);
    client->reserve(0, 100, status);
    EXPECT_EQ(takeCode(), -50999);
    EXPECT_EQ(std::tuple(network->holder, stored(device, kReservedFlag)), std::tuple(kHeldByNobody, i64{0}));
    client->reserve(0, 100, status);
    EXPECT_EQ(std::tuple(network->holder, stored(device, kReservedFlag)), std::tuple(kHeldByThisHost, i64{1}));
  }
  // Here only the question about the connection fails. The reservation is kept, since giving it up
  // could cut off a working connection.
  hardware.failRequest("device", 58, -50999);  // it may well be connected
  client->reserve(0, 100, status);
  EXPECT_EQ(takeCode(), -50999);
  EXPECT_EQ(network->holder, kHeldByThisHost);
}

TEST_F(anOpenNetworkChassis, sendsARequestAgainOnce) {
  open();
  u32 isNeeded = 7;
  // One failure is hidden by the repeated request and the answer 0 replaces the 7. Two in a row
  // use up the only repetition and surface as -200961.
  hardware.failRequest("device", 59, -201190);
  client->isResetNeeded(&isNeeded, status, 0);
  EXPECT_EQ(isNeeded, 0u);
  hardware.failRequest("device", 59, -201190, 2);
  client->isResetNeeded(&isNeeded, status, 0);
  EXPECT_EQ(takeCode(), -200961);
  // This code leads to a repetition as well; the check at the end of the fixture shows that no
  // error was left.
  hardware.failRequest("device", 3, -201389);
  client->reconnect(status);
}

TEST_F(anOpenNetworkChassis, isResetWhenItAsksForIt) {
  open();
  EXPECT_EQ(record([&] { client->resetIfNeeded(status); }), "device 59");
  hardware.getChassis(device).isResetNeeded = true;
  EXPECT_EQ(record([&] { client->resetIfNeeded(status); }), "device 59, device 58, device 72, detection 3, device 1, detection 4");

  // The device asks for the reset in its reply to request 3, so the whole reset sequence runs
  // between connecting and request 32.
  hardware.getChassis(device).isResetNeeded = true;
  EXPECT_EQ(record([&] { client->reconnect(status); }), "device 3, device 72, detection 3, device 1, detection 4, device 32, detection 4");

  // A reset connects and connecting may ask for a reset, so these two replies together could go
  // round without end. The call has to return, and without an error.
  hardware.setReply("device", 3, 1);  // always wants another reset, and is never connected
  hardware.setReply("device", 58, 0);
  client->reset(status);
  EXPECT_EQ(status, 0);
}

TEST_F(anOpenNetworkChassis, waitsForItsModulesOnly) {
  open();
  const u64 start = getTime();
  // An empty slot is no reason to wait: the bank is marked as absent at once and the clock stands
  // still.
  network->slots[0] = 0;  // a module is pulled out
  client->resetAndRedetect(status);
  EXPECT_EQ(stored(configured.banks[0], kPropertyPresent), 0);
  network->slots[0] = 0x7944;
  client->reconnect(status);
  EXPECT_EQ(stored(configured.banks[0], kPropertyPresent), 1);
  network->slots[0] = 0;
  client->reconnect(status);
  EXPECT_EQ(stored(configured.banks[0], kPropertyPresent), 0);
  network->slots[0] = 0x7944;
  // A bank whose object no longer exists is passed over, without waiting and without an error.
  failStorage(configured.banks[1], 0, kResultNoObject);
  client->resetAndRedetect(status);
  EXPECT_EQ(stored(configured.banks[0], kPropertyPresent), 1);
  client->reconnect(status);
  EXPECT_EQ(getTime(), start);

  // Any other storage failure is reported instead of being taken for a missing bank.
  failStorage(configured.banks[1], 0, kResultStorageGone);
  client->resetAndRedetect(status);
  EXPECT_EQ(takeCode(), kStatusStorageGone);
  failStorage(configured.banks[1], 0, 0);

  // No slot has the number 0, so this bank is waited for until the time is up, which is not an
  // error. With a limit of 1000 in the registry the wait lasts 1050 ms; 15050 ms without one fits
  // a limit of 15000. The value takes effect without opening the client again.
  setStoredValue(configured.banks[1], nKVZODCF100::kSlotNumber, i64{0});  // never found again
  client->resetAndRedetect(status);
  EXPECT_EQ(getTime() - start, 15050u);
  setRegistryDword(u"SYSTEM\\CurrentControlSet\\Services\\kvovrk\\Parameters", u"CartridgeDetectionAfterReconnectionTimeout", 1000);
  client->resetAndRedetect(status);
  EXPECT_EQ(getTime() - start, 15050u + 1050u);
}

TEST_F(anOpenNetworkChassis, neverAsksTheNetworkWhenItIsSimulated) {
  open(true);
  // Keeps the reset from being passed on to the clients of the banks.
  for (const tGUID& bank : configured.banks) setStoredValue(bank, kBankNotReset, i64{1});
  // Would make a real chassis refuse the reset with -201388; a simulated one does not look at the
  // holder.
  network->holder = kHeldByAnotherHost;
  EXPECT_EQ(record([&] { client->reset(status); }), "device 72, device 1");
  EXPECT_EQ(record([&] { client->reconnect(status); }), "device 3, device 32");
  EXPECT_EQ(record([&] {
              client->resetAndRedetect(status);
              client->resetIfNeeded(status);
              client->reserve(0, 100, status);
              client->unreserve(100, status);
              client->refreshConnectionInfo(status);
              client->operation5(status);
              client->finalize(status);
            }),
            "");
  EXPECT_EQ(record([&] { client->prepareForDisconnect(status); }), "device 2");
  EXPECT_EQ(std::tuple(client->isConnected(status), client->isReachable(0, status)), std::tuple(1u, 1u));
  EXPECT_EQ(client->getReservationStatus(100, status), nKVHUV100::kReservedByThisHost);
  EXPECT_EQ(stored(configured.banks[0], kPropertyPresent), 1);
  EXPECT_TRUE(takeSyncServiceCalls().empty());
}

TEST_F(anOpenNetworkChassis, leavesItsSyncDomainWithTheConnection) {
  open();
  client->prepareForDisconnect(status);
  const tVector<tSyncServiceCall> calls = takeSyncServiceCalls();
  // The first of the ten calls hands the service the network parameters of the device as JSON
  // text.
  ASSERT_EQ(calls.size(), 10u);
  EXPECT_THAT(calls[0].arguments, testing::ElementsAre("networkDeviceParams", "{ \"remoteHost\" : \"10.0.0.1\" } "));

  u64 start = getTime();
  // With -52031 at each unloading the client still makes all ten calls and lets 5000 ms pass.
  // Another code, like -50150 below, ends the work at the first call and is reported.
  failSyncService("unloadResources", -52031, kAllOnes);
  client->prepareForDisconnect(status);
  EXPECT_EQ(std::tuple(takeSyncServiceCalls().size(), getTime() - start), std::tuple(10u, 5000u));
  failSyncService("unloadResources", -50150, kAllOnes);
  client->prepareForDisconnect(status);
  EXPECT_EQ(std::tuple(takeSyncServiceCalls().size(), takeCode()), std::tuple(1u, -50150));
  failSyncService("unloadResources", 0, 0);
  // Must succeed once the service works again, since the fixture then expects a clear status and
  // closes the device.
  client->reconnect(status);
}

TEST_F(anOpenNetworkChassis, refusesWhatItLacks) {
  open();
  client->operation2(0, 0, status);
  EXPECT_EQ(takeCode(), -50256);
  // On a simulated chassis the same call passes without an error.
  client->operation5(status);
  EXPECT_EQ(takeCode(), -50256);
}
