#include <algorithm>
#include <optional>
#include <span>

#include "kernel/simulatedProducts.h"
#include "kernel/tSimulatedHardware.h"

namespace nHostTest {
namespace {
constexpr u32 kImageSize = 1024;
struct tNominalData {
  u32 productNumber;
  tSimulatedConstants constants;
  u32 pairCount, constantSize, coefficientSize = 0;
  u32 spareSize = 0;  // zeros behind all that
};
constexpr tSimulatedConstants kNominalInput{8388608, 5592405};
constexpr tNominalData kOutputModules[] = {{0x7F02, {0, 305176}, 4, 4, 2},  // of the tests; nV a code: 20 V in 16 bits
                                           {0x7F04, {0, 1192}, 4, 4, 3}};   // and in 24

std::optional<tNominalData> findNominalData(u32 productNumber) {
  if (const tSimulatedProduct* product = findSimulatedProduct(&tSimulatedProduct::bankNumber, productNumber))
    return tNominalData{productNumber, kNominalInput, product->pairCount, product->constantSize, 0, product->spareSize};
  const auto* row = std::ranges::find(kOutputModules, productNumber, &tNominalData::productNumber);
  return row == std::end(kOutputModules) ? std::nullopt : std::optional(*row);
}

void putField(u8* field, u32 value, u32 width) {  // most significant byte first
  for (u32 i = 0; i < width; ++i) field[i] = static_cast<u8>(value >> 8 * (width - 1 - i));
}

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

tVector<u8> makeCalibrationData(const tVector<tSimulatedConstants>& constants, u32 constantSize, u32 coefficientSize) {
  tVector<u8> data(constants.size() * (2 * constantSize + coefficientSize));
  u8* next = data.data();
  const auto append = [&](u32 value, u32 width) { putField(std::exchange(next, next + width), value, width); };
  for (const tSimulatedConstants& one : constants) {
    append(static_cast<u32>(one.offset), constantSize);
    append(one.gain, constantSize);
  }
  for (const tSimulatedConstants& one : constants) append(static_cast<u32>(one.coefficient), coefficientSize);
  return data;
}

tVector<u8> makeEEPROMImage(u32 productNumber) {
  const std::optional<tNominalData> row = findNominalData(productNumber);
  if (!row) return tVector<u8>(kImageSize);
  tVector<u8> data = makeCalibrationData(tVector<tSimulatedConstants>(row->pairCount, row->constants), row->constantSize, row->coefficientSize);
  data.resize(data.size() + row->spareSize);
  return makeEEPROMImage(productNumber, data, data);
}

tVector<u8> makeEEPROMImage(u32 productNumber, const tVector<u8>& externalData, const tVector<u8>& selfCalibrationData) {
  tVector<u8> image(kImageSize);
  const u32 size = static_cast<u32>(externalData.size()), directory = 120 + 2 * size, checksums = directory + 12;
  if (selfCalibrationData.size() != size || checksums + 4 > kImageSize) return image;  // no reader takes it
  const auto put = [&](u32 address, u32 value, u32 width = 2) { putField(&image[address], value, width); };
  const auto area = [&](u32 from, u32 length) { return std::span<const u8>(image.data() + from, length); };
  put(2, 0x3A29);
  put(6, productNumber);
  put(20, 0x0101);
  put(22, directory);
  put(48, 0x0102);
  put(84, size);
  put(86, addToCRC16(0xFFFF, area(48, 38)));
  constexpr u32 kCalibrationTime = 3824784000, kCalibrationTemperature = 23;  // 2025-03-14 08:00 UTC, in seconds since 1904
  for (const auto& [table, data] : {std::pair(88u, &externalData), std::pair(104 + size, &selfCalibrationData)}) {
    put(table + 4, kCalibrationTime, 4);
    put(table + 8, kCalibrationTemperature, 1);
    put(table + 13, addToCRC16(0xFFFF, area(table, 13)));
    const u32 constants = table + 15;
    std::ranges::copy(*data, image.begin() + constants);
    image[constants + size] = getCRC8(area(constants, size));
  }
  put(directory, 12);
  put(directory + 6, checksums);
  put(checksums, addToCRC16(addToCRC16(0xFFFF, area(2, 46)), area(directory, 12)));
  put(checksums + 2, 0xC5D7);
  return image;
}
}
