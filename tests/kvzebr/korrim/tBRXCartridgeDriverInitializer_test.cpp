/*
 * Runs the initializer on a module of a test world and looks at the traces it leaves: the stored
 * EEPROM image, the LED mask, the recorded requests, the connected accessory, the compiled routes
 * and the calls to an output manager. tBringUp prepares the module so that untouched state is easy
 * to tell from initialized state. Its status carries over from run to run, so a test has to clear
 * it after an expected failure.
 */
#include "tBRXCartridgeDriverInitializer.h"
#include <gmock/gmock.h>
#include "digitalSettings.h"
#include "iAORuntimeManager.h"
#include "kvduz/tRouteSpecifier.h"
#include "moduleSettings.h"
#include "tDeviceIdentity.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using namespace nKVZODCF100;

namespace nTest100 {
// Shared by all instances, because the driver creates the manager from its class name and the test
// never holds the object. initialize assigns where the others append, so the list starts anew with
// each bring-up.
static std::string calls;
class tOutputs : public iAORuntimeManager {  // tells what it is asked for
 public:
  void initialize(const tNString&, const tGUID&, const tProductDescriptor&, tStatus2&) override { calls = "initialize"; }
  void loadValues(u32 address, const tVector<u8>& image, tStatus2&) override {
    calls += ", load " + std::to_string(address) + " of " + std::to_string(image.size());
  }
  void start(tStatus2&) override { calls += ", start"; }
  void writeOutputs(tStatus2&) override { calls += ", write"; }
  void stop(tStatus2&) override { calls += ", stop"; }
};
}
// The registered name must match the runtimeManager string in the last test, which is how the
// manager gets chosen.
KV_REGISTER_CLASS(nTest100::tOutputs);

namespace {
class tBringUp {
 public:
  tBringUp(u32 chassisProduct, u32 moduleProduct) : world(chassisProduct, {moduleProduct}) {
    // The stored image starts empty while the hardware has a full one, and the LED mask starts at
    // 5. A copied image and a mask of 0 therefore prove that the initializer did its work.
    setStoredValue(module, kPropertyEEPROMImage, tVector<u8>());
    world.hardware.getModule(module).eeprom = makeEEPROMImage(0x7944);
    world.hardware.getModule(module).ledMask = 5;
  }
  // Takes a new proxy and a new initializer each time, so what lasts from one run to the next is
  // in the world, the object table and the status.
  void run() {
    tDriverProxy proxy(module, status);
    tBRXCartridgeDriverInitializer().initialize(proxy, status);
  }
  tVector<u8> getStoredImage() const { return std::get<tVector<u8>>(*tObjectTable::getInstance().findValue(module, kPropertyEEPROMImage)); }

  tStatus2 status;
  tTestWorld world;
  const tGUID module = world.modules[0];
};
}

TEST(tBRXCartridgeDriverInitializer, keepsTheCalibrationOfABankAndResetsItsLEDs) {
  tBringUp bank(0x7945, 0x7944);
  // Created after the bring-up object, so that it records the requests of the run and not those of
  // the setup.
  const tRecorder recorder;
  bank.run();
  EXPECT_EQ(bank.status, 0);
  EXPECT_EQ(bank.getStoredImage(), makeEEPROMImage(0x7944));
  EXPECT_EQ(bank.world.hardware.getModule(bank.module).ledMask, 0u);
  EXPECT_THAT(recorder.listRequests().c_str(), testing::StartsWith("device 19, device 11"));
}

TEST(tBRXCartridgeDriverInitializer, leavesTheEEPROMOfASimulatedBankAlone) {
  tBringUp bank(0x7945, 0x7944);
  setStoredValue(bank.module, kPropertySimulated, i64{1});
  const tRecorder recorder;
  bank.run();
  EXPECT_EQ(bank.status, 0);
  EXPECT_TRUE(bank.getStoredImage().empty());
  // Simulation spares only the EEPROM; the LEDs are reset as on a real bank.
  EXPECT_EQ(bank.world.hardware.getModule(bank.module).ledMask, 0u);
  EXPECT_THAT(recorder.listRequests().c_str(), testing::Not(testing::HasSubstr("EEPROM")));
}

TEST(tBRXCartridgeDriverInitializer, tellsWhatFailsAndLeavesNothingBehind) {
  constexpr char kEEPROM[] = "nKVOVR100::tBRXCartridgeEEPROMSupervisor";
  const struct {
    const char* target;
    u32 request;
  } cases[] = {{"device", 19}, {"device", 11}, {kEEPROM, 267}, {kEEPROM, 263}, {"nKVOVR100::tOrvelChannelLEDControllerSupervisor", 1502}};
  tBringUp bank(0x7945, 0x7944);
  // Lets each request fail once with -50999. The run after it must succeed without any repair,
  // which shows that the broken attempt left nothing in its way.
  for (const auto& [target, request] : cases) {
    bank.world.hardware.failRequest(target, request, -50999);
    bank.run();
    EXPECT_EQ(bank.status, -50999) << request;
    bank.status.clear();
    bank.run();
    EXPECT_EQ(bank.status, 0) << request;
  }
  // The device now gives 0x7946 as its answer to request 11 though the module is a 0x7944, and
  // this mismatch ends the run with -223747.
  bank.world.hardware.setReply("device", 11, 0x7946);
  bank.run();
  EXPECT_EQ(bank.status, -223747);
}

TEST(tBRXCartridgeDriverInitializer, connectsTheAccessoryThatEveryModuleHas) {
  using namespace nKVQY100::nStorageSessionAccessory;
  tBringUp bank(0x7945, 0x7944);
  i32 code = 0;
  // The descriptor points to the table, so both are changed as local copies, declared before the
  // added product in order to outlive it.
  tChannelTable channels = *findProductDescriptor(0x7944, code)->channels;
  channels.defaultAccessory = "test block";
  tProductDescriptor product = *findProductDescriptor(0x7944, code);
  product.channels = &channels;
  const tAddedProduct added(product, {});
  bank.run();
  EXPECT_EQ(bank.status, kStatusUnexpected);  // its connector takes none

  const tGUID other = getDeviceClass(0x1234), block = getDeviceClass(0x1235);
  setStoredValue(other, kClassAccessoryName, tWString(u"Other Block"));
  setStoredValue(block, kClassAccessoryName, tWString(u"Test Block"));
  // The wanted class is second in the list and its name differs from "test block" in case, so it
  // must be found by a comparison of names that ignores case, not by its place.
  setStoredValue(getDeviceClass(0x7944), kClassAccessories, tVector<tGUID>{other, block});
  bank.status.clear();
  bank.run();
  const tStorageReader reader(u"", bank.status);
  const tGUID accessory = getConnectedAccessory(*reader, bank.module, 0, bank.status);
  EXPECT_EQ(reader->getClassIDForObject(accessory, bank.status), block);
  // A second run must keep the accessory it finds connected, not put a new one in its place.
  bank.run();
  EXPECT_EQ(getConnectedAccessory(*reader, bank.module, 0, bank.status), accessory);
  EXPECT_EQ(bank.status, 0);
}

TEST(tBRXCartridgeDriverInitializer, setsUpOutputsAndLinesOfAModuleThatHasThem) {
  tOutputRecord outputs = *tTestProducts::getModule().analogOutput;
  outputs.runtimeManager = "nTest100::tOutputs";
  tProductDescriptor product = tTestProducts::getModule();
  product.analogOutput = &outputs;
  tBringUp module(tTestProducts::kChassis, tTestProducts::kModule);
  const tAddedProduct added(product, {});
  // Drops the routes compiled so far, so that the list at the end holds only those of this run.
  takeCompiledRoutes();
  const tRecorder recorder;
  module.run();
  EXPECT_EQ(module.status, 0);
  // The outputs are loaded before the start and written before the stop; 103 is the address and
  // 1024 the size of the image.
  EXPECT_EQ(nTest100::calls, "initialize, load 103 of 1024, start, write, stop");

  const auto* lines = recorder.findSettings<tBRXCartridgeDIODirectionSettings>("nKVOVR100::tBRXCartridgeDIODirectionSupervisor");
  ASSERT_TRUE(lines);
  // 15 has bits 0 to 3 set: the four lines are all inputs and none is an output.
  EXPECT_EQ(std::pair(lines->inputMask, lines->outputMask), std::pair(15u, 0u));
  EXPECT_THAT(recorder.listRequests().c_str(), testing::HasSubstr("tBRXCartridgeDIODirectionSupervisor 1, tImmedDigPrim 1, tImmedDigPrim 463, "
                                                                  "tImmedDigPrim 4, tBRXCartridgeDIODirectionSupervisor 4"));
  std::vector<std::u16string> routes;
  for (const nKVDUZ220::tRoute& route : takeCompiledRoutes())
    routes.push_back(std::u16string(route.source.view()) + u" " + std::u16string(route.destinations[0].view()));
  EXPECT_THAT(routes, testing::ElementsAre(u"Software /Dev1/Slot1/ConvertPulse", u"/Dev1/Slot1/ConvertPulse /Dev1/dio/SampleClock",
                                           u"/Dev1/Slot1/PicoBlaze /Dev1/Slot1/Timer"));
}
