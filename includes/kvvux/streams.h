#pragma once
#include "kvvux/tClass.h"

namespace nKVVUX100 {
// Streams carry typed values, and only their sequence is fixed. After an error nothing is written and reads give 0, so a whole sequence needs no
// tests in between.
class iDataWriter {
 public:
  virtual ~iDataWriter() = default;
  virtual void writeString(const tNString& value, i32& status) = 0;
  virtual void writeWideString(const tWString& value, i32& status) = 0;
  virtual void writeU8(u8 value, i32& status) = 0;  // also every flag
  virtual void writeI8(i8 value, i32& status) = 0;
  virtual void writeU16(u16 value, i32& status) = 0;
  virtual void writeI16(i16 value, i32& status) = 0;
  virtual void writeU32(u32 value, i32& status) = 0;  // also every list count
  virtual void writeI32(i32 value, i32& status) = 0;
  virtual void writeU64(u64 value, i32& status) = 0;
  virtual void writeI64(i64 value, i32& status) = 0;
  virtual void writeF32(f32 value, i32& status) = 0;
  virtual void writeF64(f64 value, i32& status) = 0;
};
// What `writeExternal` is given.
class iObjectWriter : public iDataWriter {};

// Gives values back in the order and with the types in which they were written.
class iDataReader {
 public:
  virtual ~iDataReader() = default;
  virtual tNString readString(i32& status) = 0;
  virtual tWString readWideString(i32& status) = 0;
  virtual u8 readU8(i32& status) = 0;
  virtual i8 readI8(i32& status) = 0;
  virtual u16 readU16(i32& status) = 0;
  virtual i16 readI16(i32& status) = 0;
  virtual u32 readU32(i32& status) = 0;
  virtual i32 readI32(i32& status) = 0;
  virtual u64 readU64(i32& status) = 0;
  virtual i64 readI64(i32& status) = 0;
  virtual f32 readF32(i32& status) = 0;
  virtual f64 readF64(i32& status) = 0;
};
// What `readExternal` is given.
class iObjectReader : public iDataReader {};

// An object that can cross a stream: it reads the values in the order in which it wrote them.
class iExternalizable : public virtual tObject {
 public:
  virtual void writeExternal(iObjectWriter& writer, i32& status) const = 0;
  virtual void readExternal(iObjectReader& reader, i32& status) = 0;
};
// For what the host keeps a copy of without knowing its class.
class iCloneable : public virtual tObject {
 public:
  virtual iCloneable* clone(i32& status) const = 0;  // a new object that the caller owns; null on an error
};
// What can be both kept and sent: settings, identifiers, descriptions of errors.
class iCloneableExternalizable : public virtual iCloneable, public virtual iExternalizable {};

// `readInto(member, reader.readU32(status), status)`: the member keeps its value when the read has failed.
template <class T, class tValue>
void readInto(T& member, tValue&& value, const i32& status) {
  if (status >= 0) member = std::forward<tValue>(value);
}

// A list: its count, then the elements as `readOne(status)` gives them. Ends before an error and where the data run out, whatever the count.
template <class T, class tReadOne>
void readList(iObjectReader& reader, tVector<T>& list, const tReadOne& readOne, i32& status) {
  if (status < 0) return;
  const auto goesOn = [&status](i32 own) {
    mergeStatus(status, own);
    return own >= 0 && own != kStatusDataRanOut;
  };
  i32 own = 0;  // of each step: an earlier warning must not hide the end of the data
  u32 count = reader.readU32(own);
  if (own >= 0) list.clear();
  for (; goesOn(own) && count > 0; --count) {
    own = 0;
    T element = readOne(own);
    if (goesOn(own)) list.push_back(std::move(element));
  }
  list.checkAllocation(status);
}

// An object of any registered class: its class name, then its own form. Null: an empty name.
void writeObject(iObjectWriter& writer, const iExternalizable* object, i32& status);
tObject* readObject(iObjectReader& reader, i32& status);  // the caller owns it
}
