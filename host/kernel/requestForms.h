/*
 * Checks by its length whether a request matches a form that one of the given tables has for its
 * code.
 */
#pragma once
#include <cstring>
#include <span>

#include "kvjoxt/tStatus2.h"
#include "kvwaj/tFixedSizeControlParameterBlock.h"

namespace nHostTest {
using tBlock = nKVWAJ100::tFixedSizeControlParameterBlock;

struct tRequestForm {  // how long a request is
  u32 code;
  u32 size = 0;         // without elements
  i32 countAt = -1;     // where their number stands; -1: as many as there are
  u32 elementSize = 0;  // 0: none
  u32 countWidth = 4;

  bool fits(const tBlock* request) const {
    const u32 length = request ? request->getSize() : 0;
    if (length < size) return false;
    if (elementSize == 0) return length == size;
    if (countAt < 0) return (length - size) % elementSize == 0;
    u32 count = 0;
    // The number must lie within the first `size` bytes, so the test for a short request comes
    // first. With size 8, countAt 4 and elementSize 1, a count of 5 needs 13 bytes.
    std::memcpy(&count, request->getBufferPtr() + countAt, countWidth);
    return length - size == u64{count} * elementSize;
  }
};

// An unknown code: -50256; none of the code's forms: -50150.
inline void checkRequest(std::initializer_list<std::span<const tRequestForm>> tables, u32 code, const tBlock* request, nKVJOXT100::tStatus2& status) {
  for (const auto& table : tables) {
    bool isKnown = false;
    for (const tRequestForm& form : table) {
      if (form.code != code) continue;
      if (form.fits(request)) return;
      isKnown = true;
    }
    // The first table that knows the code decides, so later ones can't add forms to it.
    if (isKnown) {
      status.setCode(kStatusUnexpected, "kvovrk");
      return;
    }
  }
  status.setCode(kStatusNotSupported, "kvovrk");
}
}
