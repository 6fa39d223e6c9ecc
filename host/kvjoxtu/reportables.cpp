#include "kvjoxt/reportables.h"

#include "kvjoxt/tIntrinsicTypeReportable.h"

namespace nKVJOXT100 {
void tPropertyIDReportable::toString(iReportableTranslator& translator, tWString& text, i32& status) const {
  translator.getPrefix(text, status);
  translator.beginItem(status);
  translator.formatProperty(propertyID, text, status);
}
bool tPropertyIDReportable::equals(const iReportable& other, i32& status) const {
  const auto* same = nKVVUX100::objectCast<const tPropertyIDReportable>(&other, status);
  return same && same->propertyID == propertyID;
}
nKVVUX100::iCloneable* tPropertyIDReportable::clone(i32& status) const { return newObject<tPropertyIDReportable>(status, *this); }
void tPropertyIDReportable::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const { writer.writeU32(propertyID, status); }
void tPropertyIDReportable::readExternal(nKVVUX100::iObjectReader& reader, i32& status) { propertyID = reader.readU32(status); }

tEnumPropertyReportable::tEnumPropertyReportable(u32 propertyID, i32 value, i32& status)
    : tEnumPropertyReportable(propertyID, tVector<i32>{value}, status) {}
tEnumPropertyReportable::tEnumPropertyReportable(u32 propertyID, const tVector<i32>& values, i32& status) : propertyID(propertyID), values(values) {
  this->values.checkAllocation(status);
}
void tEnumPropertyReportable::toString(iReportableTranslator& translator, tWString& text, i32& status) const {
  const auto format = [&](i32 value) { translator.formatEnumValue(propertyID, value, text, status); };
  describeValues(values, translator, text, status, format);
}
bool tEnumPropertyReportable::equals(const iReportable& other, i32& status) const {
  const auto* same = nKVVUX100::objectCast<const tEnumPropertyReportable>(&other, status);
  return same && same->propertyID == propertyID && same->values == values;
}
nKVVUX100::iCloneable* tEnumPropertyReportable::clone(i32& status) const {
  std::unique_ptr<tEnumPropertyReportable> copy(newObject<tEnumPropertyReportable>(status, propertyID, values, status));
  return status < 0 ? nullptr : copy.release();
}
void tEnumPropertyReportable::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  values.checkAllocation(status);
  writer.writeU32(propertyID, status);
  writer.writeU32(static_cast<u32>(values.size()), status);
  for (const i32 value : values) writer.writeI32(value, status);
}
void tEnumPropertyReportable::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  propertyID = reader.readU32(status);
  nKVVUX100::readList(
      reader, values, [&reader](i32& own) { return reader.readI32(own); }, status);
}

void tGUIDReportable::toString(iReportableTranslator& translator, tWString& text, i32& status) const {
  translator.getPrefix(text, status);
  translator.beginItem(status);
  translator.format(guid, text, status);
}
bool tGUIDReportable::equals(const iReportable& other, i32& status) const {
  const auto* same = nKVVUX100::objectCast<const tGUIDReportable>(&other, status);
  return same && same->guid == guid;
}
nKVVUX100::iCloneable* tGUIDReportable::clone(i32& status) const { return newObject<tGUIDReportable>(status, *this); }
void tGUIDReportable::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const { guid.writeExternal(writer, status); }
void tGUIDReportable::readExternal(nKVVUX100::iObjectReader& reader, i32& status) { guid.readExternal(reader, status); }
}
KV_REGISTER_CLASS(nKVJOXT100::tPropertyIDReportable);
KV_REGISTER_CLASS(nKVJOXT100::tEnumPropertyReportable);
KV_REGISTER_CLASS(nKVJOXT100::tGUIDReportable);
KV_REGISTER_CLASS(nKVJOXT100::tIntrinsicTypeReportable<f64>);
KV_REGISTER_CLASS(nKVJOXT100::tIntrinsicTypeReportable<i32>);
KV_REGISTER_CLASS(nKVJOXT100::tIntrinsicTypeReportable<u32>);
KV_REGISTER_CLASS(nKVJOXT100::tIntrinsicTypeReportable<u64>);
KV_REGISTER_CLASS(nKVJOXT100::tIntrinsicTypeReportable<tWString>);
