#include <functional>
#include "kvwaj/identifiers.h"

namespace nKVWAJ100 {
u64 tGeneralIdentifier::getHashCode() const {
  u64 hash = std::hash<std::string_view>()(kind.value.view());
  for (u32 word = 0; word < 4; ++word) hash = hash * 31 + device.value.getWord(word);
  return hash * 31 + static_cast<u32>(index.value);
}

u32 tGeneralIdentifier::equalTo(const iResourceIdentifier* other) const {
  const auto* same = nKVVUX100::objectCast<const tGeneralIdentifier>(other);
  return same && *same == *this;
}

nKVVUX100::iCloneable* tGeneralIdentifier::clone(i32& status) const { return cloneObject(*this, status); }

void tGeneralIdentifier::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  checkAllocation(status);
  device.value.writeExternal(writer, status);
  writer.writeString(kind.value, status);
  writer.writeI32(index.value, status);
}

void tGeneralIdentifier::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  device.value.readExternal(reader, status);
  nKVVUX100::readInto(kind.value, reader.readString(status), status);
  nKVVUX100::readInto(index.value, reader.readI32(status), status);
  checkAllocation(status);
}
}
