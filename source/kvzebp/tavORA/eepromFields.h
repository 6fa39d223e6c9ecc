#pragma once
#include "names.h"

namespace nKVHARLEK_1_0 {
enum tFieldType : u32 { kF32 = 1, kI16, kI24, kI32, kU16, kU24, kU32 };  // of constants in an EEPROM, as product records name them

u32 getFieldSize(u32 type, tStatus2& status);  // bytes; another type: 0 and -50003

// Fields stand with the most significant byte first. Outside of the image: -200152.
f64 readField(std::span<const u8> image, u32 address, u32 type, tStatus2& status);
u64 readBits(std::span<const u8> image, u32 address, u32 size, tStatus2& status);  // up to 8 bytes

// Checksums begin with all bits set.
u16 updateCRC16(u16 checksum, std::span<const u8> bytes);
u8 updateCRC8(u8 checksum, std::span<const u8> bytes);
}
