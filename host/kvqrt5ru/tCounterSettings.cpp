#include "kvqrt5r/tCounterSettings.h"
#include "kvvux/tClass.h"

namespace nKVQRT5R100 {
nKVVUX100::iCloneable* tCounterSettings::clone(i32& status) const { return cloneObject(*this, status); }

void tCounterSettings::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  identifier.writeExternal(writer, status);
  writer.writeWideString(terminal, status);
  for (const u32 word : {pulseCount, streamID, frameOffset, initialCount, countsDown}) writer.writeU32(word, status);
  tPrimitiveSettings::writeExternal(writer, status);
}

void tCounterSettings::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  identifier.readExternal(reader, status);
  terminal = reader.readWideString(status);
  terminal.checkAllocation(status);
  for (u32* word : {&pulseCount, &streamID, &frameOffset, &initialCount, &countsDown}) nKVVUX100::readInto(*word, reader.readU32(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}
}
KV_REGISTER_CLASS(nKVQRT5R100::tCounterSettings);
