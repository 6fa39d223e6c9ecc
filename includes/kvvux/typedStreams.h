#pragma once
#include <variant>
#include "kvvux/streams.h"

namespace nKVVUX100 {
using tTypedValue = std::variant<tNString, tWString, u8, i8, u16, i16, u32, i32, u64, i64, f32, f64>;

class tValueWriter : public iObjectWriter {  // for writers that treat all types alike: override one operation
 public:
  virtual void writeValue(const tTypedValue& value, i32& status) = 0;  // called with a clean status only
  void writeString(const tNString& value, i32& status) final;
  void writeWideString(const tWString& value, i32& status) final;
  void writeU8(u8 value, i32& status) final;
  void writeI8(i8 value, i32& status) final;
  void writeU16(u16 value, i32& status) final;
  void writeI16(i16 value, i32& status) final;
  void writeU32(u32 value, i32& status) final;
  void writeI32(i32 value, i32& status) final;
  void writeU64(u64 value, i32& status) final;
  void writeI64(i64 value, i32& status) final;
  void writeF32(f32 value, i32& status) final;
  void writeF64(f64 value, i32& status) final;
};

template <class S, class tReader = iObjectReader>
class tValueReader : public tReader {  // base of readers S whose `take<T>(status)` gives the next value, of any type
 public:
  tNString readString(i32& status) override { return next<tNString>(status); }
  tWString readWideString(i32& status) override { return next<tWString>(status); }
  u8 readU8(i32& status) override { return next<u8>(status); }
  i8 readI8(i32& status) override { return next<i8>(status); }
  u16 readU16(i32& status) override { return next<u16>(status); }
  i16 readI16(i32& status) override { return next<i16>(status); }
  u32 readU32(i32& status) override { return next<u32>(status); }
  i32 readI32(i32& status) override { return next<i32>(status); }
  u64 readU64(i32& status) override { return next<u64>(status); }
  i64 readI64(i32& status) override { return next<i64>(status); }
  f32 readF32(i32& status) override { return next<f32>(status); }
  f64 readF64(i32& status) override { return next<f64>(status); }

 private:
  template <class T>
  T next(i32& status) {
    return static_cast<S*>(this)->template take<T>(status);
  }
};

// Keeps what is written, value by value with its type, and reads it back in the same order.
class tTypedStream : public tValueWriter, public tValueReader<tTypedStream> {
 public:
  tTypedStream() = default;
  explicit tTypedStream(tVector<tTypedValue> values) : values(std::move(values)) {}
  const tVector<tTypedValue>& getValues() const { return values; }
  bool isAtEnd() const { return position == values.size(); }
  void rewind() { position = 0; }

  void writeValue(const tTypedValue& value, i32& status) override;
  template <class T>
  T take(i32& status) {
    if (status < 0) return T();
    const T* value = position < values.size() ? std::get_if<T>(&values[position]) : nullptr;
    if (!value) {
      mergeStatus(status, kStatusUnexpected);
      return T();
    }
    ++position;
    return *value;
  }

 private:
  tVector<tTypedValue> values;
  std::size_t position = 0;
};

// Numbers most significant byte first; a string is its u32 count, then its units.
class tArrayWriter : public tValueWriter {
 public:
  const tVector<u8>& getBytes() const { return bytes; }
  void writeValue(const tTypedValue& value, i32& status) override;

 private:
  tVector<u8> bytes;
};

class tObjectReader : public iObjectReader {  // reads objects from any data reader, which must outlive it
 public:
  explicit tObjectReader(iDataReader& data) : data(data) {}
  tNString readString(i32& status) override { return read(&iDataReader::readString, status); }
  tWString readWideString(i32& status) override { return read(&iDataReader::readWideString, status); }
  u8 readU8(i32& status) override { return read(&iDataReader::readU8, status); }
  i8 readI8(i32& status) override { return read(&iDataReader::readI8, status); }
  u16 readU16(i32& status) override { return read(&iDataReader::readU16, status); }
  i16 readI16(i32& status) override { return read(&iDataReader::readI16, status); }
  u32 readU32(i32& status) override { return read(&iDataReader::readU32, status); }
  i32 readI32(i32& status) override { return read(&iDataReader::readI32, status); }
  u64 readU64(i32& status) override { return read(&iDataReader::readU64, status); }
  i64 readI64(i32& status) override { return read(&iDataReader::readI64, status); }
  f32 readF32(i32& status) override { return read(&iDataReader::readF32, status); }
  f64 readF64(i32& status) override { return read(&iDataReader::readF64, status); }

 protected:
  virtual i32 judge(i32 code) const { return code; }  // of each value, before it is merged

 private:
  template <class T>
  T read(T (iDataReader::*operation)(i32&), i32& status) {
    if (status < 0) return T();
    i32 own = 0;  // an earlier warning must not hide the end of the data
    T value = (data.*operation)(own);
    mergeStatus(status, judge(own));
    return value;
  }
  iDataReader& data;
};

class tSafeObjectReader : public tObjectReader {  // for data of other hosts: missing bytes are an error, -50150
 public:
  using tObjectReader::tObjectReader;

 protected:
  i32 judge(i32 code) const override { return code == kStatusDataRanOut ? kStatusUnexpected : code; }
};
}
extern template class tVector<nKVVUX100::tTypedValue>;
