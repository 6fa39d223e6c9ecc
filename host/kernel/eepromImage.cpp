#include <algorithm>
#include <span>

#include "kernel/tSimulatedHardware.h"

namespace nHostTest {
namespace {
struct tCalibrationData {
  u32 productNumber, pairCount, constantSize, size;
};
constexpr tCalibrationData kCalibrationData[] = {{0x7940, 10, 3, 66}, {0x7942, 48, 4, 384}, {0x7944, 4, 4, 32}};

u16 addToCRC16(u16 checksum, std::span<const u8> bytes) {
  for (const u8 byte : bytes)
    for (const u8 part : {byte, u8{0}}) {
      checksum = static_cast<u16>(checksum ^ part << 8);
      for (int bit = 0; bit < 8; ++bit) checksum = static_cast<u16>(checksum << 1 ^ (checksum & 0x8000 ? 0x8005 : 0));
    }
  return checksum;
}

u8 getCRC8(std::span<const u8> bytes) {
  u8 checksum = 0xFF;
  for (const u8 byte : bytes) {
    checksum ^= byte;
    for (int bit = 0; bit < 8; ++bit) checksum = static_cast<u8>(checksum << 1 ^ (checksum & 0x80 ? 0x07 : 0));
  }
  return checksum;
}
}

tVector<u8> makeEEPROMImage(u32 productNumber) {
  tVector<u8> image(1024);
  const auto data = std::ranges::find(kCalibrationData, productNumber, &tCalibrationData::productNumber);
  if (data == std::end(kCalibrationData)) return image;
  const auto put = [&](u32 address, u32 value, u32 width = 2) {
    for (u32 i = 0; i < width; ++i) image[address + i] = static_cast<u8>(value >> 8 * (width - 1 - i));
  };
  const auto area = [&](u32 from, u32 size) { return std::span<const u8>(image.data() + from, size); };
  const u32 directory = 120 + 2 * data->size, checksums = directory + 12;
  put(2, 0x3A29);
  put(6, productNumber);
  put(20, 0x0101);
  put(22, directory);
  put(48, 0x0102);
  put(84, data->size);
  put(86, addToCRC16(0xFFFF, area(48, 38)));
  constexpr u32 kCalibrationTime = 3824784000, kCalibrationTemperature = 23;  // 2025-03-14 08:00 UTC, in seconds since 1904
  for (const u32 calibration : {88u, 104 + data->size}) {                     // external, then self-calibration
    put(calibration + 4, kCalibrationTime, 4);
    put(calibration + 8, kCalibrationTemperature, 1);
    put(calibration + 13, addToCRC16(0xFFFF, area(calibration, 13)));
    const u32 constants = calibration + 15;
    for (u32 i = 0; i < data->pairCount; ++i) {
      const u32 offset = constants + 2 * i * data->constantSize, gain = offset + data->constantSize;
      put(offset, 8388608, data->constantSize);
      put(gain, 5592405, data->constantSize);
    }
    image[constants + data->size] = getCRC8(area(constants, data->size));
  }
  put(directory, 12);
  put(directory + 6, checksums);
  put(checksums, addToCRC16(addToCRC16(0xFFFF, area(2, 46)), area(directory, 12)));
  put(checksums + 2, 0xC5D7);
  return image;
}
}
