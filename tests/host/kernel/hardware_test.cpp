/*
 * Checks the simulated hardware at driver level: device requests, module detection and EEPROM
 * images. A test adds a device to tSimulatedHardware, sends it numbered requests through the
 * driver broker or proxy, and compares reply words and status. Changes to the chassis state, such
 * as an emptied slot, show in the next request. The status object is shared by successive calls,
 * so an expected failure has to be cleared before a later check for zero.
 */
#include <gmock/gmock.h>

#include "kernel/tSimulatedHardware.h"
#include "kvgufu/clock.h"
#include "kvgufu/libraryLink.h"
#include "kvjoxt/tStatus2.h"

using namespace nHostTest;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using tBlock = nKVWAJ100::tFixedSizeControlParameterBlock;

namespace {
u32 ask(const tGUID& device, u32 code, tStatus2& status) {
  tBlock reply(4, status);
  nKVWAJ120::tDriverBroker::controlDriver(device, code, nullptr, &reply, status);
  return reply.readU32(status);
}

TEST(simulatedHardware, answersAsItsProduct) {
  tStatus2 status;
  tSimulatedHardware hardware;
  const tConfiguredDevice dev = hardware.addDevice(u"Dev1", 0x7941);
  tRecorder recorder;
  nKVWAJ120::tDriverProxy proxy(dev.device, status);
  tBlock reply(4, status);
  proxy.control(11, nullptr, &reply, status);
  EXPECT_EQ(reply.readU32(status), 0x7941u);
  EXPECT_EQ(recorder.listRequests(), "device 11");
  EXPECT_EQ(ask(dev.banks[0], 11, status), 0x7940u);
  EXPECT_EQ(status, 0);
}

TEST(simulatedHardware, isOfflineOrWithoutModule) {
  tStatus2 status;
  tSimulatedHardware hardware;
  const tConfiguredDevice dev = hardware.addDevice(u"Dev1", 0x7943);
  // An emptied slot affects its own bank alone: bank 0 still answers 0x7942, while bank 1 fails
  // with -200324.
  getNetworkChassis(dev.device).slots[1] = 0;
  EXPECT_EQ(ask(dev.banks[0], 11, status), 0x7942u);
  EXPECT_EQ(status, 0);
  ask(dev.banks[1], 11, status);
  EXPECT_EQ(status, -200324);

  status.clear();
  hardware.getChassis(dev.device).isConnected = true;
  EXPECT_EQ(ask(dev.device, 58, status), 1u);
  // Going offline is an ordinary answer to request 58 (1 becomes 0, status 0), but an error for
  // request 59.
  getNetworkChassis(dev.device).isOnline = false;
  EXPECT_EQ(ask(dev.device, 58, status), 0u);
  EXPECT_EQ(status, 0);
  ask(dev.device, 59, status);
  EXPECT_EQ(status, -201190);
}

TEST(simulatedHardware, takesPlannedFailuresAndReplies) {
  tStatus2 status;
  tSimulatedHardware hardware;
  const tConfiguredDevice dev = hardware.addDevice(u"Dev1", 0x7941);
  hardware.failRequest("device", 32, -201190);
  ask(dev.device, 32, status);
  EXPECT_EQ(status, -201190);
  // A planned reply takes the place of the failure planned for the same request, so code 32 now
  // succeeds.
  hardware.setReply("device", 32, 7u);
  EXPECT_EQ(ask(dev.device, 32, status.clear()), 7u);

  // The full answer is a count and three sizes, 4 * 4 = 16 bytes. The block of 8 is too short and
  // yields the positive code 50650.
  tBlock small(8, status), large(16, status);
  hardware.getChassis(dev.device).endpointBufferSizes = {1, 2, 3};
  nKVWAJ120::tDriverBroker::controlDriver(dev.device, 68, nullptr, &small, status);
  EXPECT_EQ(status, 50650);
  nKVWAJ120::tDriverBroker::controlDriver(dev.device, 68, nullptr, &large, status.clear());
  EXPECT_EQ(large.readU32(status), 3u);
  EXPECT_EQ(large.readU32(status), 1u);
  EXPECT_EQ(status, 0);
}

TEST(moduleDetection, marksModulesThatStandInTheirSlots) {
  tStatus2 status;
  tSimulatedHardware hardware;
  const tConfiguredDevice dev = hardware.addDevice(u"Dev1", 0x7943);
  getNetworkChassis(dev.device).slots[1] = 0;
  // Storing 0 for both banks makes the 1 found later a result of the detection, and gives
  // isPresent a value to dereference.
  for (const tGUID& bank : dev.banks) setStoredValue(bank, nKVZODCF100::kPropertyPresent, i64{0});

  // Handed over by address and sizeof, so member order and widths are part of the call. The length
  // 16 covers the four words of the GUID.
  struct {
    const void* request;
    u32 length, reserved1 = 0;
    void* reply;
    u32 capacity = 3072, reserved2 = 0;
    u32* code;
  } arguments{&dev.device.getValue(), 16, 0, nullptr, 3072, 0, nullptr};
  tVector<u8> reply(3072);
  arguments.reply = reply.data();
  iLibraryLink* link = libLoad({.uri = "gufktp://127.0.0.1/kvovrk"}, status);
  iKernelEntry* entry = link->lookup("nKVOVR100::tBRXCartridgeDetectionThreadBrokerDispatcher", 0, 0, status);
  entry->call(&arguments, sizeof arguments, 0, 0, 0, 4, 0, status);
  EXPECT_EQ(hardware.isDetectionOn(dev.device), 1u);
  const auto isPresent = [](const tGUID& bank) { return *nKVZODCF100::tObjectTable::getInstance().findValue(bank, nKVZODCF100::kPropertyPresent); };
  EXPECT_EQ(std::get<i64>(isPresent(dev.banks[0])), 1);
  EXPECT_EQ(std::get<i64>(isPresent(dev.banks[1])), 0);
  EXPECT_EQ(status, 0);

  entry->call(&arguments, sizeof arguments, 0, 0, 0, 99, 0, status);
  EXPECT_EQ(reply[0], 1);
  // The code stands in bytes 4 to 7, most significant byte first: -50256 is 0xFFFF3BB0.
  EXPECT_THAT(tVector<u8>(reply.begin() + 4, reply.begin() + 8), testing::ElementsAre(0xFF, 0xFF, 0x3B, 0xB0));  // -50256
  libUnload(link, status);
}

TEST(eepromImage, hasTheChecksumsOfItsProduct) {
  const struct {
    u32 product, dataSize;
    u8 dataChecksum;
    u16 headerChecksum, checksum;
  } cases[] = {{0x7940, 66, 0x6C, 0x0186, 0x84FD}, {0x7942, 384, 0xA5, 0x1989, 0x24CF}, {0x7944, 32, 0x81, 0x4D80, 0xB773}};
  for (const auto& [product, dataSize, dataChecksum, headerChecksum, checksum] : cases) {
    const tVector<u8> image = makeEEPROMImage(product);
    const auto wordAt = [&](u32 address) { return image[address] << 8 | image[address + 1]; };
    EXPECT_EQ(wordAt(86), headerChecksum);
    EXPECT_EQ(wordAt(101), 0x6F83);
    // Later positions move with the data size: for 66 bytes the data checksum is at 103 + 66 = 169
    // and the last one at 132 + 2 * 66 = 264.
    EXPECT_EQ(image[103 + dataSize], dataChecksum);
    EXPECT_EQ(wordAt(132 + 2 * dataSize), checksum);
  }
}
}
