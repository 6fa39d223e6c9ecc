#pragma once
#include "kvvux/typedStreams.h"

namespace nKVWAJ100 {
// Request or reply of a numbered control request: typed values one after the other, least significant byte first.
class tFixedSizeControlParameterBlock : public nKVVUX100::tValueWriter, public nKVVUX100::iObjectReader {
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
  tNString readString(i32& status) override;      // not supported
  tWString readWideString(i32& status) override;  // not supported
  u8 readU8(i32& status) override;
  i8 readI8(i32& status) override;
  u16 readU16(i32& status) override;
  i16 readI16(i32& status) override;
  u32 readU32(i32& status) override;
  i32 readI32(i32& status) override;
  u64 readU64(i32& status) override;
  i64 readI64(i32& status) override;
  f32 readF32(i32& status) override;
  f64 readF64(i32& status) override;

 private:
  tVector<u8> storage;
  u8* bytes = nullptr;
  u32 size = 0;
  u32 filledSize = 0;  // what can be read
  u32 writePosition = 0;
  u32 readPosition = 0;
};
}
