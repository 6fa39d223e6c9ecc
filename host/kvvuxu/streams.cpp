#include "kvvux/streams.h"

#include <bit>
#include <type_traits>

#include "kvvux/typedStreams.h"

namespace nKVVUX100 {
void writeObject(iObjectWriter& writer, const iExternalizable* object, i32& status) {
  if (status < 0) return;
  const tNString name = object ? object->getClass(status).getName() : tNString();
  if (object && name.empty()) mergeStatus(status, kStatusNoInterface);  // nobody could read it back
  writer.writeString(name, status);
  if (object) object->writeExternal(writer, status);
}

tObject* readObject(iObjectReader& reader, i32& status) {
  const tNString name = reader.readString(status);
  if (status < 0 || name.empty()) return nullptr;
  auto* object = newInstanceAs<iExternalizable>(name, status);
  if (!object) return nullptr;
  object->readExternal(reader, status);
  if (status >= 0) return object;
  deleteObject(object, status);
  return nullptr;
}

namespace {
template <class T>
void write(tValueWriter& writer, const T& value, i32& status) {
  if (status >= 0) writer.writeValue(tTypedValue(std::in_place_type<T>, value), status);
}
}
void tValueWriter::writeString(const tNString& value, i32& status) { write(*this, value, status); }
void tValueWriter::writeWideString(const tWString& value, i32& status) { write(*this, value, status); }
void tValueWriter::writeU8(u8 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeI8(i8 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeU16(u16 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeI16(i16 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeU32(u32 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeI32(i32 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeU64(u64 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeI64(i64 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeF32(f32 value, i32& status) { write(*this, value, status); }
void tValueWriter::writeF64(f64 value, i32& status) { write(*this, value, status); }

void tTypedStream::writeValue(const tTypedValue& value, i32& status) {
  values.push_back(value);
  values.checkAllocation(status);
  if (status < 0) return;
  std::visit(
      [&]<class T>(const T& kept) {
        if constexpr (tHasAllocationFlag<T>) kept.checkAllocation(status);
      },
      values[values.size() - 1]);
}

void tArrayWriter::writeValue(const tTypedValue& value, i32& status) {
  const auto put = [this](auto number) {
    u8 digits[sizeof number];
    for (std::size_t i = 0; i < sizeof number; ++i) digits[i] = static_cast<u8>(number >> 8 * (sizeof number - 1 - i));
    bytes.insert(bytes.end(), digits, digits + sizeof number);
  };
  std::visit(
      [&]<class T>(const T& item) {
        if constexpr (std::is_same_v<T, f32>) {
          put(std::bit_cast<u32>(item));
        } else if constexpr (std::is_same_v<T, f64>) {
          put(std::bit_cast<u64>(item));
        } else if constexpr (std::is_integral_v<T>) {
          put(static_cast<std::make_unsigned_t<T>>(item));
        } else {
          item.checkAllocation(status);
          put(static_cast<u32>(item.size()));
          for (const auto unit : item) put(static_cast<std::make_unsigned_t<typename T::value_type>>(unit));
        }
      },
      value);
  bytes.checkAllocation(status);
}
}
template class tVector<nKVVUX100::tTypedValue>;
