#include "tTVR_EEPROMDataRetriever.h"
#include <gtest/gtest.h>
#include <random>
#include "eepromFields.h"
#include "errorCodes.h"
#include "kernel/tSimulatedHardware.h"
#include "tTVRQ632Enums.h"

using namespace nKVOVP100;

namespace {
const tGUID kModule = tJZGUID{7};

void put(tVector<u8>& image, u32 address, u16 value) {
  image[address] = static_cast<u8>(value >> 8);
  image[address + 1] = static_cast<u8>(value);
}
void seal(tVector<u8>& image, u32 deviceAreaSize) {  // checksum of the header
  const u32 device = image[22] << 8 | image[23], checksum = image[device + 6] << 8 | image[device + 7];
  const std::span<const u8> bytes(image);
  put(image, checksum, updateCRC16(updateCRC16(0xFFFF, bytes.subspan(2, 46)), bytes.subspan(device, deviceAreaSize)));
}

struct tReader {
  explicit tReader(const tVector<u8>& image, bool isSimulated = false) : data(image, status), layout(&data, isSimulated, kModule, status) {
    layout.parseLayout(status);
  }
  tStatus2 status;
  tTVRVectorEEPROMData data;
  tTVR_EEPROMDataRetriever layout;
};
}

TEST(eepromFields, areReadByTheirType) {
  const u8 image[] = {0x80, 0x00, 0x01, 0xC0, 0x20, 0x00, 0x00};
  const struct {
    u32 type, address;
    f64 value;
  } cases[] = {{kF32, 3, -2.5},   {kI16, 0, -32768},   {kI24, 0, -8388607},  {kI32, 0, -2147483200.0},
               {kU16, 0, 0x8000}, {kU24, 0, 0x800001}, {kU32, 0, 0x800001C0}};
  tStatus2 status;
  for (const auto& [type, address, value] : cases) EXPECT_EQ(readField(image, address, type, status), value) << type;
  EXPECT_EQ(status, 0);
  for (const u32 address : {5u, 7u, 8u, kAllOnes}) {
    EXPECT_EQ(readField(image, address, kU24, status.clear()), 0);
    EXPECT_EQ(status, kErrorDeviceNotFound);
  }
  readField(image, 0, 8, status.clear());
  EXPECT_EQ(status, kStatusNotSupportedValue);

  const std::span<const u8> digits(reinterpret_cast<const u8*>("123456789"), 9);
  EXPECT_EQ(updateCRC16(0xFFFF, digits), 0x52AC);
  EXPECT_EQ(updateCRC8(0xFF, digits), 0xFB);
}

TEST(tTVR_EEPROMDataRetriever, findsWhatAnImageHas) {
  tReader reader(nHostTest::makeEEPROMImage(0x7940));
  ASSERT_EQ(reader.status, 0);
  EXPECT_EQ(reader.layout.getProductNumber(), 0x7940u);
  EXPECT_EQ(reader.layout.getFieldValue(kDataSize, reader.status), 66);
  EXPECT_EQ(reader.layout.getFieldAddress(kTable2Checksum, reader.status), 170u + 13);
  EXPECT_EQ(reader.layout.getTable(1, reader.status).value, 97u);
  EXPECT_EQ(reader.layout.getFieldLocation(kUserText, reader.status).address, 70u);
  EXPECT_EQ(reader.status, 0);
  for (const u32 missing : {u32{kTable3Checksum}, 20u}) {
    EXPECT_EQ(reader.layout.getFieldAddress(missing, reader.status), 0u);
    EXPECT_EQ(reader.status, kErrorDeviceNotFound);
    ASSERT_TRUE(reader.status.getDescription());
    EXPECT_TRUE(reader.status.getDescription()->hasReportItem(kUsageDevice));
    reader.status.clear();
  }
}

TEST(tTVR_EEPROMDataRetriever, knowsThreeVersionsOfTheCalibrationArea) {
  const struct {
    u16 version;
    u32 starts[3], value;  // all ones: none
  } cases[] = {{0x101, {88, 88 + 11 + 66 + 1, kAllOnes}, kAllOnes},
               {0x102, {88, 88 + 15 + 66 + 1, kAllOnes}, 97},
               {0x103, {88, 88 + 15 + 66 + 1, 170 + 15 + 66 + 1}, 97},
               {0x104, {kAllOnes, kAllOnes, kAllOnes}, kAllOnes}};
  for (const auto& [version, starts, value] : cases) {
    tVector<u8> image = nHostTest::makeEEPROMImage(0x7940);
    put(image, 48, version);
    tReader reader(image);
    EXPECT_EQ(reader.status, 0) << "the checksum of the header does not cover the area";
    EXPECT_EQ(reader.layout.getProductNumber(), 0x7940u);
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(reader.layout.getTable(i + 1, reader.status.clear()).start, starts[i]) << version << ' ' << i;
    EXPECT_EQ(reader.layout.getTable(1, reader.status.clear()).value, value);
  }
}

TEST(tTVR_EEPROMDataRetriever, refusesDamagedHeaders) {
  for (const u32 damaged : {2u, 6u, 20u, 30u, 252u, 264u, 266u}) {  // signature, product, layout, rest, device area, its checksum, signature
    tVector<u8> image = nHostTest::makeEEPROMImage(0x7940);
    image[damaged] ^= 1;
    tReader reader(image);
    EXPECT_EQ(reader.status, kErrorDeviceNotFound) << damaged;
    EXPECT_EQ(reader.layout.getProductNumber(), 0u);
  }
  tReader simulated(tVector<u8>(4), true);
  EXPECT_EQ(simulated.status, 0);
  simulated.layout.getFieldAddress(kProductWord, simulated.status);
  EXPECT_EQ(simulated.status, kErrorDeviceNotFound);
}

TEST(tTVR_EEPROMDataRetriever, readsTheDescriptorOfEarlyProducts) {
  tVector<u8> image = nHostTest::makeEEPROMImage(0x7940);
  put(image, 6, 0x70A4);
  put(image, 252 + 8, 0x0500);
  seal(image, 11);
  tReader reader(image);
  ASSERT_EQ(reader.status, 0);
  const auto [address, size] = reader.layout.getFieldLocation(kDescriptorText, reader.status);
  EXPECT_EQ(address, 252u + 9);
  EXPECT_EQ(size, 5u);
}

TEST(tTVRQ632Enums, tellsModes) {
  const struct {
    i32 usage;
    f64 low, high;
    i32 wires, bridge, code;
  } cases[] = {{kVoltage, -0.125, 0.125, 0, 0, 4},
               {kResistance, 0, 1050, 2, 0, 9},
               {kThermocouple, -0.125, 0.125, 0, 0, 10},
               {kRTD, 0, 505, 3, 0, 14},
               {kStrainGage, -0.0625, 0.0625, 0, kFullBridge, 19},
               {kTorqueBridge, 0, 150, 4, kQuarterBridge, 16},
               {kRTD, 0, 505, 2, 0, -1}};
  tStatus2 status;
  for (const auto& [usage, low, high, wires, bridge, code] : cases)
    EXPECT_EQ(tTVRQ632Enums::getModeCode(usage, low, high, wires, bridge, status), code);
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_EQ(tTVRQ632Enums::getConversionRateCode(60), 8);
  EXPECT_EQ(tTVRQ632Enums::getConversionRateCode(61), 0);
}
