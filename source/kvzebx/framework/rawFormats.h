#pragma once
#include "names.h"

// How a converter's code is stored. A module's channel tells the chassis's through kInputRawFormat, kOutputRawFormat or kCounterRawSize.
namespace nKVOVX100 {
enum tRawFormat : i32 { kRawU8 = 1, kRawI8, kRawU16, kRawI16, kRawU32, kRawI32, kRawOtherU32, kRawU64 };  // the host reads 7 like 5

constexpr u32 getRawWidth(i32 format) {  // bytes; 0: no such format
  constexpr u32 kWidths[] = {0, 1, 1, 2, 2, 4, 4, 4, 8};
  return format >= kRawU8 && format <= kRawU64 ? kWidths[format] : 0;
}

constexpr i32 getRawFormat(u32 resolution, bool isSigned) {  // `resolution` in bits
  if (resolution <= 16) return isSigned ? kRawI16 : kRawU16;
  return isSigned ? kRawI32 : kRawU32;
}
}
