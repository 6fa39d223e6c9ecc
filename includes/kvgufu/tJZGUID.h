#pragma once
#include <compare>
#include "kvgufu/types.h"

struct tJZGUID {  // 16 bytes; all zero: none
  u32 data1 = 0;
  u16 data2 = 0;
  u16 data3 = 0;
  u8 data4[8] = {};
  friend constexpr bool operator==(const tJZGUID&, const tJZGUID&) = default;
  friend constexpr auto operator<=>(const tJZGUID&, const tJZGUID&) = default;
};
static_assert(sizeof(tJZGUID) == 16);
