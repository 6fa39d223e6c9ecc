#pragma once
#include "kvvux/typedStreams.h"
#include "names.h"
#include <algorithm>
#include <bit>

namespace nKVHARLEK_1_0 {
// Numbers most significant byte first; a text is its u32 count, then its units. What is missing at the end reads as 0, with warning 88800.
class tArrayReader : public nKVVUX100::tValueReader<tArrayReader, nKVVUX100::iDataReader> {
 public:
  explicit tArrayReader(std::span<const u8> bytes) : bytes(bytes) {}  // not copied
  template <class T>
  T take(i32& status) {
    if constexpr (std::is_arithmetic_v<T>)
      return readNumber<T>(status);
    else
      return readText<T>(status);
  }

 private:
  template <class T>
  T readNumber(i32& status) {
    if (status < 0) return 0;
    u8 memory[sizeof(T)] = {};
    const std::size_t count = std::min(sizeof(T), bytes.size() - position);
    std::copy_n(bytes.begin() + position, count, std::reverse_iterator(std::end(memory)));
    position += count;
    if (count < sizeof(T)) mergeStatus(status, kStatusDataRanOut);
    return std::bit_cast<T>(memory);
  }
  template <class T>
  T readText(i32& status) {
    T text;
    i32 own = std::min(status, 0);  // an earlier warning must not hide the end of the data
    const u32 count = readNumber<u32>(own);
    if (own == 0) {
      if (count > bytes.size()) own = kStatusNoMemory;  // damaged data must not take all memory
      if (own == 0) text.resize(count);
      text.checkAllocation(own);
      for (auto& unit : text) unit = static_cast<typename T::value_type>(readNumber<std::make_unsigned_t<typename T::value_type>>(own));
    }
    mergeStatus(status, own);
    return text;
  }

  std::span<const u8> bytes;
  std::size_t position = 0;
};
}
