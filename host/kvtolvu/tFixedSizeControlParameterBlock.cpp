#include "kvwaj/tFixedSizeControlParameterBlock.h"
#include <algorithm>
#include <bit>
#include <cstring>

namespace nKVWAJ100 {
static_assert(std::endian::native == std::endian::little, "numbers are copied as they lie in memory");

namespace {
template <class T>
T readNumber(tFixedSizeControlParameterBlock& block, i32& status) {
  T value = 0;
  block.readBytes(&value, sizeof value, status);
  return value;
}

template <class S>
S refuseString(i32& status) {
  mergeStatus(status, kStatusNotSupported);
  return S();
}
}

tFixedSizeControlParameterBlock::tFixedSizeControlParameterBlock(u32 size, i32& status) {
  if (status >= 0) storage.resize(size);
  storage.checkAllocation(status);
  bytes = storage.data();
  this->size = static_cast<u32>(storage.size());
}

tFixedSizeControlParameterBlock::tFixedSizeControlParameterBlock(void* buffer, u32 size)
    : bytes(static_cast<u8*>(buffer)), size(buffer ? size : 0), filledSize(this->size) {}

void tFixedSizeControlParameterBlock::clear() {
  if (size > 0) std::memset(bytes, 0, size);
  filledSize = writePosition = readPosition = 0;
}

void tFixedSizeControlParameterBlock::writeBytes(const void* data, u32 count, i32& status) {
  if (status < 0 || count == 0) return;
  if (count > size - writePosition) {
    mergeStatus(status, kStatusOverflow);
    return;
  }
  std::memcpy(bytes + writePosition, data, count);
  writePosition += count;
  filledSize = std::max(filledSize, writePosition);
}

void tFixedSizeControlParameterBlock::readBytes(void* data, u32 count, i32& status) {
  if (status < 0 || count == 0) return;
  if (count > size - readPosition) {
    mergeStatus(status, kStatusOverflow);
    return;
  }
  std::memcpy(data, bytes + readPosition, count);  // what nobody wrote is zero
  readPosition += count;
  if (readPosition > filledSize) mergeStatus(status, kStatusDataRanOut);
}

void tFixedSizeControlParameterBlock::writeValue(const nKVVUX100::tTypedValue& value, i32& status) {
  std::visit(
      [&]<class T>(const T& content) {
        if constexpr (std::is_arithmetic_v<T>) {
          writeBytes(&content, sizeof content, status);
        } else if (constexpr u32 unit = sizeof(typename T::value_type); content.size() > (size - writePosition) / unit) {
          mergeStatus(status, kStatusOverflow);
        } else {
          writeBytes(content.data(), static_cast<u32>(content.size()) * unit, status);
        }
      },
      value);
}

tNString tFixedSizeControlParameterBlock::readString(i32& status) { return refuseString<tNString>(status); }
tWString tFixedSizeControlParameterBlock::readWideString(i32& status) { return refuseString<tWString>(status); }
u8 tFixedSizeControlParameterBlock::readU8(i32& status) { return readNumber<u8>(*this, status); }
i8 tFixedSizeControlParameterBlock::readI8(i32& status) { return readNumber<i8>(*this, status); }
u16 tFixedSizeControlParameterBlock::readU16(i32& status) { return readNumber<u16>(*this, status); }
i16 tFixedSizeControlParameterBlock::readI16(i32& status) { return readNumber<i16>(*this, status); }
u32 tFixedSizeControlParameterBlock::readU32(i32& status) { return readNumber<u32>(*this, status); }
i32 tFixedSizeControlParameterBlock::readI32(i32& status) { return readNumber<i32>(*this, status); }
u64 tFixedSizeControlParameterBlock::readU64(i32& status) { return readNumber<u64>(*this, status); }
i64 tFixedSizeControlParameterBlock::readI64(i32& status) { return readNumber<i64>(*this, status); }
f32 tFixedSizeControlParameterBlock::readF32(i32& status) { return readNumber<f32>(*this, status); }
f64 tFixedSizeControlParameterBlock::readF64(i32& status) { return readNumber<f64>(*this, status); }
}
