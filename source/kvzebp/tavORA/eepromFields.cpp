#include "eepromFields.h"
#include <array>
#include <bit>
#include "errorCodes.h"

namespace nKVHARLEK_1_0 {
u32 getFieldSize(u32 type, tStatus2& status) {
  if (status.isFatal()) return 0;
  switch (type) {
    case kF32:
    case kI32:
    case kU32:
      return 4;
    case kI16:
    case kU16:
      return 2;
    case kI24:
    case kU24:
      return 3;
  }
  status.setCode(kStatusNotSupportedValue, "kvovru");
  return 0;
}

u64 readBits(std::span<const u8> image, u32 address, u32 size, tStatus2& status) {
  if (address > image.size() || size > image.size() - address) status.setCode(kErrorDeviceNotFound, "kvovru");
  if (status.isFatal()) return 0;
  u64 bits = 0;
  for (const u8 byte : image.subspan(address, size)) bits = bits << 8 | byte;
  return bits;
}

f64 readField(std::span<const u8> image, u32 address, u32 type, tStatus2& status) {
  const u32 bits = static_cast<u32>(readBits(image, address, getFieldSize(type, status), status));
  switch (type) {
    case kF32:
      return std::bit_cast<f32>(bits);
    case kI16:
      return static_cast<i16>(bits);
    case kI24:
      return static_cast<i32>(bits << 8) >> 8;
    case kI32:
      return static_cast<i32>(bits);
    default:
      return bits;
  }
}

constexpr u16 kCRC16Polynomial = 0x8005;
constexpr u8 kCRC8Polynomial = 0x07;
template <class T, T polynomial>
constexpr auto kCRCTable = [] {
  std::array<T, 256> table{};
  constexpr u32 kTop = 8 * sizeof(T) - 1;
  for (u32 i = 0; i < table.size(); ++i) {
    u32 value = i << (kTop - 7);
    for (int bit = 0; bit < 8; ++bit) value = value << 1 ^ (value >> kTop & 1 ? polynomial : 0);
    table[i] = static_cast<T>(value);
  }
  return table;
}();

u16 updateCRC16(u16 checksum, std::span<const u8> bytes) {
  constexpr auto& kTable = kCRCTable<u16, kCRC16Polynomial>;
  for (const u8 byte : bytes)
    for (const u8 part : {byte, u8{0}}) checksum = static_cast<u16>(kTable[checksum >> 8 ^ part] ^ checksum << 8);  // modules add a zero to each
  return checksum;
}

u8 updateCRC8(u8 checksum, std::span<const u8> bytes) {
  for (const u8 byte : bytes) checksum = kCRCTable<u8, kCRC8Polynomial>[checksum ^ byte];
  return checksum;
}
}
