/*
 * Calls the exported chassis functions with plain records, as an outside caller does, and checks
 * their answers and status codes. Small registered clients stand in for the driver, so that each
 * way of asking and resetting can be told from the calls noted; other cases run on a simulated
 * network device. The remaining tests cover device names, lack of memory, and how a status, a null
 * pointer or a short record from the caller is treated.
 */
#include <gtest/gtest.h>
#include "kvyif/iEthernetBRXStateController.h"
#include "kvovru.h"
#include "names.h"
#include "lackOfMemory.h"
#include "tTestWorld.h"

using namespace ::nKVHARLEK_1_0;
using namespace nHostTest;

namespace {
// Shared by all clients, because the functions under test create them by name and the test never
// holds one.
std::string calls;  // of the client
i32 answerStatus = 0;

// Offers no further interface, so a reset can only go through reset itself and there is nobody to
// ask whether one is needed.
class tPlainClient : public nKVWAJ120::iDriverClient {
 public:
  void initialize(tDriverProxy&, tStatus2&) override {}
  void finalize(tStatus2&) override {}
  void reset(tStatus2& status) override {
    calls += "reset ";
    status.setCode(answerStatus, "test");
  }
  tObject* queryInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
};
class tNetworkClient : public tPlainClient, public nKVYIF100::iEthernetBRXStateController {
 public:
  // The cast selects the interface base before the conversion to tObject; any other class gets
  // null.
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2&) override {
    return wanted == nKVVUX100::classOf<iEthernetBRXStateController>() ? static_cast<iEthernetBRXStateController*>(this) : nullptr;
  }
  void reconnect(tStatus2&) override {}
  void prepareForDisconnect(tStatus2&) override {}
  void getReservationInfo(nKVYIF100::tReservationInfo&, tStatus2&) override {}
  void resetIfNeeded(tStatus2&) override {}
  // Writes an answer even when it fails, so that a caller passing the 5 on in spite of the error
  // would be noticed.
  void isResetNeeded(u32* answer, tStatus2& status, u32) override {
    *answer = 5;
    status.setCode(answerStatus, "test");
  }
  u32 isConnected(tStatus2&) override { return 1; }
  void resetAndRedetect(tStatus2& status) override {
    calls += "redetect ";
    status.setCode(answerStatus, "test");
  }
};
// Can be created, but is no driver client; both functions must report kStatusNoInterface.
class tNoClient : public tObject {};
}
KV_REGISTER_CLASS(tPlainClient);
KV_REGISTER_CLASS(tNetworkClient);
KV_REGISTER_CLASS(tNoClient);

TEST(chassisUtilities, askAndResetADeviceThroughItsClient) {
  // With -7 from the client, the question still ends with status 0 and the answer 0, whereas the
  // reset passes the -7 on. A network client is reset through resetAndRedetect, a plain one
  // through reset.
  constexpr struct {
    const char* client;
    i32 answerStatus, askStatus;
    u32 isNeeded;
    i32 resetStatus;
    const char* calls;
  } kCases[] = {{"tNetworkClient", 0, 0, 5, 0, "redetect "},
                {"tNetworkClient", -7, 0, 0, -7, "redetect "},
                {"tPlainClient", 0, 0, 0, 0, "reset "},
                {"tPlainClient", -7, 0, 0, -7, "reset "},
                {"tNoClient", 0, kStatusNoInterface, 0, kStatusNoInterface, ""}};
  const tTestWorld world(0x7941, {0x7940});
  const tJZGUID device = world.chassis.getValue();
  for (const auto& one : kCases) {
    addDriver(device, u"Dev1", {"", one.client, ""});
    answerStatus = one.answerStatus;
    calls.clear();
    tStatusRecord asked, reset;
    // Starts at 9, a value that no case expects, so an answer left unwritten shows up.
    u32 isNeeded = 9;
    doesDeviceNeedReset(&device, &isNeeded, &asked);
    deviceReset(&device, &reset);
    EXPECT_EQ(asked.code, one.askStatus) << one.client;
    EXPECT_EQ(isNeeded, one.isNeeded) << one.client;
    EXPECT_EQ(reset.code, one.resetStatus) << one.client;
    EXPECT_EQ(calls, one.calls);
  }
}

TEST(chassisUtilities, resetANetworkDevice) {
  tTestWorld world(0x7941, {0x7940});
  const tJZGUID device = world.chassis.getValue();
  world.hardware.open(world.status);
  tStatusRecord status;
  // The second round leaves the device wanting a reset, which deviceReset below has to satisfy.
  for (const u32 isNeeded : {0, 1}) {
    world.hardware.getChassis(device).isResetNeeded = isNeeded;
    u32 answer = 9;
    doesDeviceNeedReset(&device, &answer, &status);
    EXPECT_EQ(answer, isNeeded);
  }
  deviceReset(&device, &status);
  EXPECT_FALSE(world.hardware.getChassis(device).isResetNeeded);
  EXPECT_EQ(status.code, 0);
  EXPECT_EQ(world.status, 0);
}

TEST(chassisUtilities, tellNamesInTheRoomThatThereIs) {
  tSimulatedHardware hardware;
  const tJZGUID device = hardware.addDevice(u"Br\u00FCckendeck", 0x7941).device.getValue();
  tStatusRecord status;
  u32 size = 0;
  getDeviceNameSize(&device, &size, &status);
  // Counts characters without a terminating zero: the name has 11.
  EXPECT_EQ(size, 11u);
  // What counts is the capacity of the string, not its length. Too little of it gives an error and
  // keeps the old text; after reserve the same call succeeds although the string still holds three
  // characters.
  tWString name = u"old";
  getDeviceNameByGUID(&device, &name, &status);
  EXPECT_EQ(status.code, -229862);
  EXPECT_STREQ(status.component, "kvovru");
  EXPECT_EQ(name, u"old");
  // Needed because an error left in the record would stop the next call.
  status = {};
  name.reserve(size);
  getDeviceNameByGUID(&device, &name, &status);
  EXPECT_EQ(name, u"Br\u00FCckendeck");
  EXPECT_EQ(status.code, 0);
}

TEST(chassisUtilities, tellTheTrueSizeOfANameOrLackOfMemory) {
  tSimulatedHardware hardware;
  const tJZGUID device = hardware.addDevice(u"A name too long to do without memory", 0x7941).device.getValue();
  u32 size = 0;
  // Copies the code from the plain record into the status that the sweep looks at.
  const auto work = [&](nKVJOXT100::tStatus2& status) {
    tStatusRecord record;
    getDeviceNameSize(&device, &size, &record);
    status.setCode(record.code, "test");
  };
  // The size is set back to 0 before each run, so that a right answer from an earlier run cannot
  // cover up a failed one.
  EXPECT_EQ(sweepAllocations({.prepare = [&] { size = 0; }, .work = work, .observe = [&] { return std::to_string(size); }}), "");
}

TEST(chassisUtilities, keepToTheCallersStatus) {
  const tTestWorld world(0x7941, {0x7940});
  const tJZGUID device = world.chassis.getValue(), unknown{1, 2, 3, {}};
  tStatusRecord status;
  u32 answer = 9;
  // An earlier error is kept and stops the name query before it writes, yet the question about a
  // reset still sets its answer to 0.
  status.code = -5;
  getDeviceNameSize(&device, &answer, &status);
  EXPECT_EQ(answer, 9u);
  doesDeviceNeedReset(&device, &answer, &status);
  EXPECT_EQ(answer, 0u);
  EXPECT_EQ(status.code, -5);
  // A positive code is only a warning: the work is done, "Dev1" gives 4, and the 5 stays.
  status.code = 5;
  getDeviceNameSize(&device, &answer, &status);
  EXPECT_EQ(answer, 4u);
  EXPECT_EQ(status.code, 5);

  // A caller's record that declares a size of 8 ends after its code. The member behind lies at
  // offset 8 and must survive when the error for the unknown device is filled in.
  struct {
    u32 size = 8;
    i32 code = 5;
    u64 behind = 0x1234;
  } small;
  getDeviceNameSize(&unknown, &answer, reinterpret_cast<tStatusRecord*>(&small));
  EXPECT_LT(small.code, 0);
  EXPECT_EQ(small.behind, 0x1234u);

  // Null arguments give kStatusNullReference in each function. Without a record there is nowhere
  // to report, and the call just has to return.
  for (const auto& call : std::initializer_list<void (*)(tStatusRecord*)>{
           [](tStatusRecord* record) { doesDeviceNeedReset(nullptr, nullptr, record); }, [](tStatusRecord* record) { deviceReset(nullptr, record); },
           [](tStatusRecord* record) { getDeviceNameSize(nullptr, nullptr, record); },
           [](tStatusRecord* record) { getDeviceNameByGUID(nullptr, nullptr, record); }}) {
    status = {};
    call(&status);
    EXPECT_EQ(status.code, kStatusNullReference);
    call(nullptr);
  }
}
