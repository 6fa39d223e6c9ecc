#include "tWordsToAll.h"

#include <algorithm>
#include "kvviq/iTimingExpert.h"
#include "tTaskChannels.h"

namespace nKVQYAI100 {
using nKVVUX100::tTypedStream;

iAttribute* queryAttribute(iDeviceExpert& device, tAttributeHolder holder, u32 id, tStatus2& status) {
  using nKVVIQ200::iTimingExpert;
  if (holder == kHeldByDevice) return device.queryDeviceAttributePtr(id, status);
  auto* timing = nKVVUX100::objectCast<iTimingExpert>(device.queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), status));
  return timing ? timing->queryTimingAttributePtr(id, status) : nullptr;
}

void tWordsToAll::note(tAttributeHolder holder, const iAttribute& attribute, tStatus2& status) {
  tWord word{holder, attribute.getID(), {}};
  attribute.exportUserDesiredValue(word.value, status);
  word.value.readU32(status);  // the ID
  if (status.isFatal()) return;
  std::erase_if(words, [&](const tWord& earlier) { return earlier.holder == holder && earlier.id == word.id; });
  tryAllocating(status, [&] { words.push_back(std::move(word)); });
}

void tWordsToAll::forgetTakenBack(const std::vector<tTaskDevice>& devices) {
  std::erase_if(words, [&](const tWord& word) {
    return std::ranges::none_of(devices, [&](const tTaskDevice& device) {
      if (device.parent) return false;
      tStatus2 own;
      tTypedStream saved;
      if (const iAttribute* attribute = queryAttribute(*device.expert, word.holder, word.id, own)) attribute->exportUserDesiredValue(saved, own);
      return !saved.isAtEnd() || own == kStatusNoMemory;
    });
  });
}

void tWordsToAll::repeat(iDeviceExpert& joined, tStatus2& status) const {
  for (const tWord& word : words) {
    tStatus2 own;  // an attribute that a device lacks or refuses is no error here
    tTypedStream value = word.value;
    if (iAttribute* attribute = queryAttribute(joined, word.holder, word.id, own)) attribute->importUserDesiredValue(value, own);
    if (own == kStatusNoMemory) status.merge(own);
  }
}
}
