#include "kvjwr/digitalSettings.h"

#include "kvvux/tClass.h"

using nKVVUX100::iCloneable, nKVVUX100::iObjectReader, nKVVUX100::iObjectWriter;

namespace nKVJWR110 {
iCloneable* tImmedDigSettings::clone(i32& status) const { return cloneObject(*this, status); }
void tImmedDigSettings::writeExternal(iObjectWriter& writer, i32& status) const {
  identifier.writeExternal(writer, status);
  for (const u32 word : {lineMask, reserved[0], reserved[1], accessKind}) writer.writeU32(word, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tImmedDigSettings::readExternal(iObjectReader& reader, i32& status) {
  identifier.readExternal(reader, status);
  for (u32* word : {&lineMask, &reserved[0], &reserved[1], &accessKind}) nKVVUX100::readInto(*word, reader.readU32(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}
}

namespace nKVJWR100 {
iCloneable* tImmedDigStreamSettings::clone(i32& status) const { return newObject<tImmedDigStreamSettings>(status, *this); }
void tImmedDigStreamSettings::writeExternal(iObjectWriter& writer, i32& status) const {
  for (const u32 word : {lineMask, immediatePrimitiveID, width, option}) writer.writeU32(word, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tImmedDigStreamSettings::readExternal(iObjectReader& reader, i32& status) {
  for (u32* word : {&lineMask, &immediatePrimitiveID, &width, &option}) nKVVUX100::readInto(*word, reader.readU32(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}

iCloneable* tDigStreamSettings::clone(i32& status) const { return newObject<tDigStreamSettings>(status, *this); }
void tDigStreamSettings::writeExternal(iObjectWriter& writer, i32& status) const {
  for (const u32 word : {readerPrimitiveID, width, option, secondOption}) writer.writeU32(word, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tDigStreamSettings::readExternal(iObjectReader& reader, i32& status) {
  for (u32* word : {&readerPrimitiveID, &width, &option, &secondOption}) nKVVUX100::readInto(*word, reader.readU32(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}

iCloneable* tSplittingCombiningSettings::clone(i32& status) const { return cloneObject(*this, status); }
void tSplittingCombiningSettings::writeExternal(iObjectWriter& writer, i32& status) const {
  checkAllocation(status);
  writer.writeU32(static_cast<u32>(streams.size()), status);
  for (const tStream& stream : streams) {
    writer.writeU32(stream.primitiveID, status);
    writer.writeU32(stream.byteCount, status);
  }
  writer.writeU32(option, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tSplittingCombiningSettings::readExternal(iObjectReader& reader, i32& status) {
  const auto readOne = [&reader](i32& own) {
    const u32 primitiveID = reader.readU32(own);
    return tStream{primitiveID, reader.readU32(own)};
  };
  nKVVUX100::readList(reader, streams, readOne, status);
  nKVVUX100::readInto(option, reader.readU32(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}
}
KV_REGISTER_CLASS(nKVJWR110::tImmedDigSettings);
KV_REGISTER_CLASS(nKVJWR100::tImmedDigStreamSettings);
KV_REGISTER_CLASS(nKVJWR100::tDigStreamSettings);
KV_REGISTER_CLASS(nKVJWR100::tSplittingCombiningSettings);
