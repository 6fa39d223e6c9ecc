#pragma once
#include "names.h"
#include <algorithm>
#include <bit>

namespace nKVHARLEK_1_0 {
// Finds the place of an attribute among the keys of an expert, whatever their number. The tables are constants; `tZEBAttributeMap` asks it.
class iAttributeHash {
 public:
  iAttributeHash(const iAttributeHash&) = delete;
  iAttributeHash& operator=(const iAttributeHash&) = delete;
  u32 lookup(u32 id) const {  // place among the keys; all ones: no key
    const u32 place = places[id * multiplier >> shift];
    return keys[place] == id ? place : kAllOnes;
  }
  std::span<const u32> getKeys() const { return {keys, count}; }

 protected:
  constexpr iAttributeHash(const u32* keys, u32 count, const u8* places, u32 shift) : keys(keys), places(places), count(count), shift(shift) {}

  const u32* keys;
  const u8* places;
  u32 count, shift, multiplier = 1;
};

// The keys of one expert in export order. The hash is made while compiling, which a key given twice stops.
template <std::size_t n>
class tAttributeHash : public iAttributeHash {
  static_assert(n <= 256, "a place has eight bits");

 public:
  constexpr tAttributeHash(const u32 (&ids)[n]) : iAttributeHash(list, n, table, 32 - std::countr_zero(std::size(table))) {
    std::copy(ids, ids + n, list);
    while (!fillTable()) multiplier += 0x9E3779B2;  // stays odd
  }

 private:
  constexpr bool fillTable() {  // false: two keys meet, and the table is empty again
    for (u32 place = n; place-- > 0;) {
      u8& entry = table[list[place] * multiplier >> shift];
      if (entry != 0) {
        while (++place < n) table[list[place] * multiplier >> shift] = 0;
        return false;
      }
      entry = static_cast<u8>(place);
    }
    return true;
  }

  u32 list[n] = {};
  u8 table[std::bit_ceil(8 * n)] = {};  // with so much room a multiplier is soon found
};

// Finds the attributes of an expert by their IDs, for the host and other experts. The expert owns them, and adds each once.
class tZEBAttributeMap final : public iAttributeProvider {
 public:
  void initialize(nKVVIQ200::iAttributeOwner* newOwner, const iAttributeHash& newKeys, tStatus2& status);
  void clear() { std::fill(attributes.begin(), attributes.end(), nullptr); }
  template <class... A>
  void add(const std::tuple<A&...>& newAttributes, tStatus2& status) {  // in their order
    std::apply([&](A&... attribute) { (addAttribute(attribute, status), ...); }, newAttributes);
  }
  template <class T>
  void addAttribute(tAttribute<T>& attribute, tStatus2& status) {  // no key of the expert, or one that is taken: -50150
    attribute.checkAllocation(status);
    place(attribute, status);
  }
  void exportAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const;  // in the order of the keys
  void markAllCompiled(tStatus2& status);                                           // verified until their next change

  iAttribute* getAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return getAttributePtr(id, status); }
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override {  // in line: experts look up all the time
    const u32 place = status.isFatal() || !keys ? kAllOnes : keys->lookup(id);
    return place == kAllOnes ? nullptr : attributes[place];
  }

 private:
  void place(nKVVIQ200::tAttributeBase& attribute, tStatus2& status);

  const iAttributeHash* keys = nullptr;  // null until `initialize`
  nKVVIQ200::iAttributeOwner* owner = nullptr;
  tVector<nKVVIQ200::tAttributeBase*> attributes;  // by the places of their keys; null: the expert lacks it
};
}
