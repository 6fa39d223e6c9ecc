/*
 * Checks a bank's driver client through the interfaces it hands out, against simulated hardware
 * that records requests and can be made to fail them. Tests open the bank with tOpenBank, except
 * one that makes the client itself to see a failed start. tOpenBank keeps one status from opening
 * to closing and its destructor expects 0 there, so an expected error has to be taken out with
 * takeStatus. Tests that need a different product add a changed copy of its descriptor before they
 * open the bank.
 */
#include "tOrvelBankDriverClient.h"
#include <gtest/gtest.h>
#include "askDevice.h"
#include "kvjirpcserver/rpcClient.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using namespace nKVHUV100;
using nKVJOK100::tValue, nKVVUX100::classOf;

namespace {
class tOpenBank {  // opened by the host, which makes initializer and client by their names
 public:
  explicit tOpenBank(u32 chassisProduct = 0x7945, u32 moduleProduct = 0x7944, bool isSimulated = false) : world(chassisProduct, {moduleProduct}) {
    // Stored before openDriver, because the client is made there and has to be simulated from the
    // start.
    if (isSimulated) setStoredValue(bank, nKVZODCF100::kPropertySimulated, i64{1});
    client = objectCast<nKVWAJ120::iDriverClient>(openDriver(bank, status), status);
  }
  ~tOpenBank() {
    // A test may have finalized the client already; closing it again must still give 0.
    closeDriver(bank, status);
    EXPECT_EQ(status, 0);
  }
  template <class T>
  T* query() {
    return objectCast<T>(client->queryInterface(classOf<T>(), status));
  }
  // Hands out the code and leaves a fresh status, so the next call starts from 0 and the
  // destructor sees only errors that no test expected.
  i32 takeStatus() { return std::exchange(status, tStatus2()).getCode(); }

  tStatus2 status;
  tTestWorld world;
  // Read from world, so world has to be declared before it.
  const tGUID bank = world.modules[0];
  nKVWAJ120::iDriverClient* client = nullptr;
};
}

TEST(tOrvelBankDriverClient, offersWhatABankCanDo) {
  tOpenBank open;
  EXPECT_TRUE(open.query<nKVWAJ100::iDriverClientCompatibilityAdapter>());
  EXPECT_TRUE(open.query<nKVJIRPCServer100::iNetworkVersion>());
  EXPECT_TRUE(open.query<nKVWEZ100::iCalibrationManagerBroker>());
  auto* temperature = open.query<nKVWEZ100::iCalibrationTemperature>();
  ASSERT_TRUE(temperature);
  EXPECT_EQ(open.query<nKVWEZ100::iCalibrationTemperature>(), temperature);
  temperature->getTemperature(open.status);
  EXPECT_EQ(open.takeStatus(), -200338);  // no bank has this sensor
  EXPECT_FALSE(open.query<iTEDSCommunicator>());
  EXPECT_FALSE(open.query<nKVWAJ120::iDriverFinalizer>());

  auto* leds = open.query<iLEDController>();
  ASSERT_TRUE(leds);
  leds->setLEDState({{1, 2, 8}}, open.status);
  tVector<tLEDState> states;
  leds->getLEDState(states, open.status);
  ASSERT_EQ(states.size(), 4u);
  // Four entries come back though only channel 2 was set; the other three read 0.
  for (const tLEDState& state : states) EXPECT_EQ(state.state, state.channelIndex == 2 ? 8u : 0u);
}

TEST(tOrvelBankDriverClient, tellsItsBankBeforeAndAfterAReset) {
  tOpenBank open;
  auto* adapter = open.query<nKVWAJ100::iDriverClientCompatibilityAdapter>();
  const tRecorder recorder;
  adapter->preReset(open.status);
  adapter->postReset(open.status);
  ASSERT_EQ(recorder.listRequests(), "device 2, device 3");
  EXPECT_EQ(recorder.getRequests()[0].device, open.bank);
}

// The temporary lives to the end of the full expression, so the bank is still open when the
// pointer is tested.
TEST(tOrvelBankDriverClient, readsSensorDataSheetsOfBridgeBanks) { EXPECT_TRUE(tOpenBank(0x7943, 0x7942).query<iTEDSCommunicator>()); }

TEST(tOrvelBankDriverClient, answersAttributesButTakesNone) {
  tOpenBank open;
  auto* attributes = open.query<iWriteableDeviceAttributes>();
  ASSERT_TRUE(attributes);
  EXPECT_EQ(ask(*open.query<iDeviceAttributes>(), kDeviceInputSingleChannelRate, open.status), 100000.0);
  attributes->setAttribute(kPoweredSensorUnits, u"ai0", tValue<i32>(kAC), open.status);
  EXPECT_EQ(open.takeStatus(), -200197);
  attributes->resetAttribute(kPoweredSensorEnable, u"ai0", open.status);
  EXPECT_EQ(open.takeStatus(), -200197);
}

TEST(tOrvelBankDriverClient, powersSensorsWhereItCan) {
  static constexpr tPoweredSensorEntry kEntries[] = {{.kind = 3}, {.kind = 5}};
  // The classes are given by name; tTestSensorData is registered in
  // tOrvelWritableDeviceAttributes_test.cpp, so both files have to be in one program.
  static constexpr tPoweredSensorRecord kSensors{"nKVOVR100::tTestSensorSupervisor", "nHostTest::tTestSensorData", kEntries};
  i32 code = 0;
  tProductDescriptor product = *findProductDescriptor(0x7944, code);
  product.poweredSensors = &kSensors;
  // Declared before open, so it is destroyed only after the bank has closed.
  const tAddedProduct added(product, {});
  tOpenBank open;
  auto& attributes = *open.query<iDeviceAttributes>();
  open.query<iWriteableDeviceAttributes>()->setAttribute(kPoweredSensorUnits, u"ai0", tValue<i32>(kAC), open.status);
  EXPECT_EQ(ask(attributes, kPoweredSensorUnits, open.status, u"ai0"), kAC);
  EXPECT_EQ(refuse(attributes, kPoweredSensorUnits, u"ai9"), kStatusNotSupportedValue);
  EXPECT_EQ(ask(attributes, kDeviceInputSingleChannelRate, open.status), 100000.0);
}

TEST(tOrvelBankDriverClient, offersNothingWhenItCouldNotStart) {
  tTestWorld world(0x7945, {0x7944});
  tStatus2 status;
  tDriverProxy proxy(world.modules[0], status);
  for (const u32 request : {19u, 11u}) {
    tOrvelBankDriverClient client;
    // Fails one of the two requests that starting needs. The failure is used up by the first try,
    // so the same client can start further down.
    world.hardware.failRequest("device", request, -50999);
    client.initialize(proxy, status);
    EXPECT_EQ(status, -50999);
    EXPECT_FALSE(client.queryInterface(classOf<iLEDController>(), status.clear()));
    EXPECT_FALSE(client.queryInterface(classOf<nKVWEZ100::iCalibrationManagerBroker>(), status));
    // Nothing was started, so finalize has nothing to undo and gives 0, while reset needs a
    // started client and gives kStatusMissing.
    client.finalize(status);
    EXPECT_EQ(status, 0);
    client.reset(status);
    EXPECT_EQ(status, kStatusMissing);
    client.initialize(proxy, status.clear());
    EXPECT_TRUE(client.queryInterface(classOf<iLEDController>(), status));
    EXPECT_EQ(status, 0);
  }
}

TEST(tOrvelBankDriverClient, noticesAnotherModuleInItsSlotWhenItCloses) {
  tOpenBank open;
  tVector<u8>& eeprom = open.world.hardware.getModule(open.bank).eeprom;
  const tVector<u8> other = makeEEPROMImage(0x7942);
  const tVector<u8> own = std::exchange(eeprom, other);
  open.client->finalize(open.status);
  EXPECT_EQ(open.takeStatus(), -200020);
  // The client must not write to a module that is not its own.
  EXPECT_EQ(eeprom, other);
  // Put back, because the destructor closes the bank once more and expects 0.
  eeprom = own;
}

TEST(tOrvelBankDriverClient, closesASimulatedBankWithoutARequest) {
  tOpenBank open(0x7945, 0x7944, true);
  const tRecorder recorder;
  open.client->finalize(open.status);
  EXPECT_EQ(recorder.listRequests(), "");
}

TEST(tOrvelBankDriverClient, hasNoCalibrationManagerWhenItsClassIsWrong) {
  i32 code = 0;
  tCalibrationRecord calibration = *findProductDescriptor(0x7944, code)->calibration;
  // The name of a class that is no calibration manager. The broker is still offered; the error
  // comes only when the manager is to be made.
  calibration.manager = "nKVOVR100::tEmptySettings";
  tProductDescriptor product = *findProductDescriptor(0x7944, code);
  product.calibration = &calibration;
  const tAddedProduct added(product, {});
  tOpenBank open;
  auto* broker = open.query<nKVWEZ100::iCalibrationManagerBroker>();
  EXPECT_FALSE(broker->createCalibrationManager(open.status));
  EXPECT_EQ(open.takeStatus(), kStatusNoInterface);
  // Destroying after a failed creation must leave the status at 0, which the destructor checks.
  broker->destroyCalibrationManager(open.status);
}

TEST(tOrvelBankDriverClient, isResetAfterItsChassisAndGoesDownBeforeIt) {
  i32 code = 0;
  tProcessorRecord processor = *findProductDescriptor(0x7944, code)->processor;
  processor.syncPortCount = 1;
  tProductDescriptor product = *findProductDescriptor(0x7944, code);
  product.processor = &processor;
  const tAddedProduct added(product, {});
  tOpenBank open;
  const tGUID chassis = open.world.chassis;
  setStoredValue(open.bank, nKVZODCF100::kSyncConnections, tVector<tWString>{u"None"});
  openDriver(chassis, open.status);
  // Set before the bank is reset, so that the chassis has a reset of its own due; its seven
  // requests must all come before the bank's two.
  open.world.hardware.getChassis(chassis).isResetNeeded = true;
  // Channels 0 and 2 lit, 1 + 4 = 5, to show that the reset puts them out.
  open.world.hardware.getModule(open.bank).ledMask = 5;
  tRecorder recorder;
  const auto takeRequests = [&] {  // to devices, not to what runs on them
    std::string requests;
    for (const tRecordedRequest& request : recorder.getRequests())
      if (request.supervisorClassName.empty()) requests += (request.device == chassis ? " chassis " : " bank ") + std::to_string(request.code);
    recorder.clear();
    return requests;
  };
  open.client->reset(open.status);
  EXPECT_EQ(takeRequests(), " chassis 19 chassis 32 chassis 11 chassis 59 chassis 58 chassis 72 chassis 1 bank 1 bank 73");
  EXPECT_EQ(open.world.hardware.getModule(open.bank).ledMask, 0u);

  closeDriver(open.bank, open.status);
  closeDriver(chassis, open.status);
  EXPECT_EQ(takeRequests(), " bank 19 bank 11 chassis 58 chassis 59 chassis 16");
}
