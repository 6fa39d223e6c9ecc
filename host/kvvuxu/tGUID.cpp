#include "kvvux/tGUID.h"

#include <atomic>
#include <cstring>

#include "kvgufu/text.h"

namespace nKVVUX100 {
tGUID tGUID::createNew(u32) {
  static std::atomic<u32> count = 0;
  if (!_memMayGrow() && !_memMayGrow()) return tGUID();  // it can tell no cause, so it fails only where memory stays short
  return tJZGUID{++count, 0x4B56, 0x4F52, {0x80, 0, 0, 0, 0, 0, 0, 1}};
}

u32 tGUID::getWord(u32 index) const {
  u32 words[4];
  std::memcpy(words, &value, sizeof words);
  return index < 4 ? words[index] : 0;
}

tNString tGUID::toString() const {
  const u8* last = value.data4;
  return formatText("%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X", value.data1, value.data2, value.data3, last[0], last[1], last[2], last[3],
                    last[4], last[5], last[6], last[7]);
}

void tGUID::writeExternal(iObjectWriter& writer, i32& status) const {
  for (u32 i = 0; i < 4; ++i) writer.writeU32(getWord(i), status);
}
void tGUID::readExternal(iObjectReader& reader, i32& status) {
  u32 words[4];
  for (u32& word : words) word = reader.readU32(status);
  if (status >= 0) std::memcpy(&value, words, sizeof words);
}
}
