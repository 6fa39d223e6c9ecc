#pragma once
#include "kvgufu/tJZGUID.h"
#include "kvvux/streams.h"

namespace nKVVUX100 {
class tGUID {  // the object model's GUID: a plain 16-byte value; all zero: none
 public:
  constexpr tGUID() = default;
  constexpr tGUID(const tJZGUID& platform) : value(platform) {}
  static tGUID createNew(u32 flags);  // flags 0; all zero when it fails
  void assign(const tGUID& source, i32& status) {
    if (status >= 0) value = source.value;
  }
  const tJZGUID& getValue() const { return value; }
  bool isNull() const { return value == tJZGUID(); }
  u32 getWord(u32 index) const;                                  // 0 to 3, as four u32 in memory
  tNString toString() const;                                     // "D516205E-2FE4-3803-115B-8BEF28875D96", without braces
  void writeExternal(iObjectWriter& writer, i32& status) const;  // the four words
  void readExternal(iObjectReader& reader, i32& status);
  friend constexpr bool operator==(const tGUID&, const tGUID&) = default;
  friend constexpr auto operator<=>(const tGUID&, const tGUID&) = default;

 private:
  tJZGUID value;
};
}
