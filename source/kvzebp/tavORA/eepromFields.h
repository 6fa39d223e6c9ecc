#pragma once
#include "moduleRecords.h"
#include "names.h"

namespace nKVHARLEK_1_0 {
u32 getFieldSize(u32 type, tStatus2& status);  // bytes; another type: 0 and -50003

// Fields stand with the most significant byte first. Outside of the image: -200152.
f64 readField(std::span<const u8> image, u32 address, u32 type, tStatus2& status);
u64 readBits(std::span<const u8> image, u32 address, u32 size, tStatus2& status);  // up to 8 bytes

// A checksum begins with these.
inline constexpr u16 kFirstCRC16 = 0xFFFF;
inline constexpr u8 kFirstCRC8 = 0xFF;
u16 updateCRC16(u16 checksum, std::span<const u8> bytes);
u8 updateCRC8(u8 checksum, std::span<const u8> bytes);
}
