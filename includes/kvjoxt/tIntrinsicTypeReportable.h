#pragma once
#include <memory>
#include "kvjoxt/iReportable.h"

namespace nKVJOXT100 {
inline void writeReportedValue(nKVVUX100::iObjectWriter& writer, f64 value, i32& status) { writer.writeF64(value, status); }
inline void writeReportedValue(nKVVUX100::iObjectWriter& writer, i32 value, i32& status) { writer.writeI32(value, status); }
inline void writeReportedValue(nKVVUX100::iObjectWriter& writer, u32 value, i32& status) { writer.writeU32(value, status); }
inline void writeReportedValue(nKVVUX100::iObjectWriter& writer, u64 value, i32& status) { writer.writeU64(value, status); }
inline void writeReportedValue(nKVVUX100::iObjectWriter& writer, const tWString& value, i32& status) { writer.writeWideString(value, status); }
inline void readReportedValue(nKVVUX100::iObjectReader& reader, f64& value, i32& status) { value = reader.readF64(status); }
inline void readReportedValue(nKVVUX100::iObjectReader& reader, i32& value, i32& status) { value = reader.readI32(status); }
inline void readReportedValue(nKVVUX100::iObjectReader& reader, u32& value, i32& status) { value = reader.readU32(status); }
inline void readReportedValue(nKVVUX100::iObjectReader& reader, u64& value, i32& status) { value = reader.readU64(status); }
inline void readReportedValue(nKVVUX100::iObjectReader& reader, tWString& value, i32& status) { value = reader.readWideString(status); }

template <class T>
class tIntrinsicTypeReportable : public iReportable {  // one value or a list; T: f64, i32, u32, u64, tWString
 public:
  tIntrinsicTypeReportable() = default;
  tIntrinsicTypeReportable(const T& value, i32& status) { append(value, status); }
  tIntrinsicTypeReportable(const tVector<T>& list, i32& status) : values(list) { values.checkAllocation(status); }
  const tVector<T>& getValues() const { return values; }
  void append(const T& value, i32& status) {
    values.push_back(value);
    values.checkAllocation(status);
  }

  void toString(iReportableTranslator& translator, tWString& text, i32& status) const override {
    describeValues(values, translator, text, status, [&](const T& value) { translator.format(value, text, status); });
  }
  bool equals(const iReportable& other, i32& status) const override {  // a NaN equals nothing
    const auto* same = nKVVUX100::objectCast<const tIntrinsicTypeReportable>(&other, status);
    return same && values == same->values;
  }
  nKVVUX100::iCloneable* clone(i32& status) const override {
    std::unique_ptr<tIntrinsicTypeReportable> copy(newObject<tIntrinsicTypeReportable>(status, values, status));
    return status < 0 ? nullptr : copy.release();
  }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override {
    values.checkAllocation(status);
    writer.writeU32(static_cast<u32>(values.size()), status);
    for (const T& value : values) writeReportedValue(writer, value, status);
  }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override {
    const auto readOne = [&reader](i32& own) {
      T value{};
      readReportedValue(reader, value, own);
      return value;
    };
    nKVVUX100::readList(reader, values, readOne, status);
  }

 private:
  tVector<T> values;
};
}
