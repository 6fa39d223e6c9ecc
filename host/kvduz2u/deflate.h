#pragma once
#include "kvgufu/tVector.h"

namespace nKVDUZ230 {
// The two directions of a compressed stream: deflate, with the header and checksum of RFC 1950.
bool inflate(const u8* stream, std::size_t streamSize, std::size_t inflatedSize, tVector<u8>& inflated);  // false: damaged, or another size
void deflate(const tVector<u8>& bytes, tVector<u8>& stream);
}
