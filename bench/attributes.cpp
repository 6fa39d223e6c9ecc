/*
 * Times the lookup of attributes by ID in a tZEBAttributeMap against std::unordered_map. Both hold
 * the same attribute objects and are asked for the same keys in the same order through findAll, so
 * the two sides differ in the lookup alone.
 */
#include "comparison.h"
#include "attributeHashes.h"

#include <memory>
#include <unordered_map>

namespace {
using namespace nKVHARLEK_1_0;

struct tLargestExpert {  // the timing expert of a chassis with analog inputs: 150 attributes
  tLargestExpert() {
    tStatus2 status;
    map.initialize(nullptr, keys, status);
    for (const u32 id : keys.getKeys()) {
      attributes.push_back(std::make_unique<tAttribute<u32>>(id));
      // Both maps refer to the object itself; the unique_ptr keeps its address steady while the
      // vector grows.
      map.addAttribute(*attributes.back(), status);
      peer.emplace(id, attributes.back().get());
    }
  }
  const iAttributeHash& keys = kBRXChassisAITimingExpertAttributeHash;
  std::vector<std::unique_ptr<tAttribute<u32>>> attributes;
  tZEBAttributeMap map;
  std::unordered_map<u32, iAttribute*> peer;
};
tLargestExpert& getExpert() {
  static tLargestExpert expert;
  return expert;
}

template <class tFind>
std::size_t findAll(const tFind& find) {  // in the order in which a task is saved
  // The addresses are summed and returned, so that the compiler can't drop a lookup as unused.
  std::size_t sum = 0;
  for (const u32 id : getExpert().keys.getKeys()) sum += reinterpret_cast<std::size_t>(find(id));
  return sum;
}

const tComparison findAttributes(
    "Find all 150 attributes of the largest expert by ID",
    [] {
      tZEBAttributeMap& map = getExpert().map;
      tStatus2 status;
      return findAll([&](u32 id) { return map.getAttributePtr(id, status); });
    },
    [] { return findAll([](u32 id) { return getExpert().peer.find(id)->second; }); });
}
