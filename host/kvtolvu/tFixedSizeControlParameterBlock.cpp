#include "kvwaj/tFixedSizeControlParameterBlock.h"
#include <algorithm>
#include <bit>
#include <cstring>

namespace nKVWAJ100 {
static_assert(std::endian::native == std::endian::little, "numbers are copied as they lie in memory");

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
}
