#pragma once
#include "kvvux/typedStreams.h"

namespace nKVWAJ100 {
// Request or reply of a numbered control request: typed values one after the other, least significant byte first.
// Writing and reading each have their own position. Beyond the size: -50175. Bytes that nobody wrote read as 0, with warning 88800. The runtime
// rewinds a request and clears a reply before it hands them on, so both can be sent again.
class tFixedSizeControlParameterBlock : public nKVVUX100::tValueWriter, public nKVVUX100::tValueReader<tFixedSizeControlParameterBlock> {
 public:
  tFixedSizeControlParameterBlock(u32 size, i32& status);   // its own bytes, all zero; size 0 is allowed
  tFixedSizeControlParameterBlock(void* buffer, u32 size);  // over the caller's bytes, which stay as they are and can be read
  tFixedSizeControlParameterBlock(const tFixedSizeControlParameterBlock&) = delete;
  tFixedSizeControlParameterBlock& operator=(const tFixedSizeControlParameterBlock&) = delete;

  u8* getBufferPtr() { return bytes; }
  const u8* getBufferPtr() const { return bytes; }
  u32 getSize() const { return size; }
  u32 getWrittenSize() const { return filledSize; }  // of a caller's bytes: all, until it is cleared
  void rewind() { readPosition = 0; }                // reading starts again
  void clear();                                      // the same, and all bytes are zero and unwritten

  void writeBytes(const void* data, u32 count, i32& status);
  void readBytes(void* data, u32 count, i32& status);
  void writeValue(const nKVVUX100::tTypedValue& value, i32& status) override;
  template <class T>
  T take(i32& status) {
    T value{};
    if constexpr (std::is_arithmetic_v<T>)
      readBytes(&value, sizeof value, status);
    else
      mergeStatus(status, kStatusNotSupported);
    return value;
  }

 private:
  tVector<u8> storage;
  u8* bytes = nullptr;
  u32 size = 0;
  u32 filledSize = 0;  // what can be read
  u32 writePosition = 0;
  u32 readPosition = 0;
};
}
