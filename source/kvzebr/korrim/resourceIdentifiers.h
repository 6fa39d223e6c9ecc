#pragma once
#include "kvwaj/identifiers.h"
#include "names.h"

// Names of resources that supervisors of the kernel side reserve: each is a small number.
namespace nKVOVR100 {
// Base of these names: two are equal when class and number are. T is the class that derives from it.
template <class T, class tNumber>
class tNumberedResource : public nKVWAJ100::iResourceIdentifier {
 public:
  u64 getHashCode() const override { return 0; }
  u32 equalTo(const iResourceIdentifier* other) const override {
    const T* same = objectCast<const T>(other);
    return same && same->number == number;
  }
  nKVVUX100::iCloneable* clone(i32& status) const override {
    T* copy = newObject<T>(status);
    if (copy) copy->number = number;
    return copy;
  }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override { writer.writeU32(number, status); }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override { number = reader.readU32(status); }

  tNumber number = 0;
};

// The names under which a runtime reserves the line filter of a module and the change detection of a chassis.
class tBRXCartridgeLineFilterIdentifier : public tNumberedResource<tBRXCartridgeLineFilterIdentifier, u32> {};
class tChangeDetectionResourceIdentifier : public tNumberedResource<tChangeDetectionResourceIdentifier, u32> {};
// The name of a resource that has readers and a writer. Only one byte of its number is stored.
class tReaderWriterResourceIdentifier : public tNumberedResource<tReaderWriterResourceIdentifier, i32> {
 public:
  u64 getHashCode() const override { return static_cast<u64>(i64{number}); }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override { writer.writeU8(static_cast<u8>(number), status); }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override { number = reader.readU8(status); }
};
}
