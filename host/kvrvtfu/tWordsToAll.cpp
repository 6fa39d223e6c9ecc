#include "tWordsToAll.h"

#include <algorithm>
#include "kvviq/iTimingExpert.h"
#include "kvviq/tAttribute.h"
#include "tTaskChannels.h"

namespace nKVQYAI100 {
using nKVVIQ200::iTimingExpert;
using nKVVUX100::tTypedStream, nKVVUX100::tTypedValue;

namespace {
iTimingExpert* getTiming(iDeviceExpert& device, tStatus2& status) {
  return nKVVUX100::objectCast<iTimingExpert>(device.queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), status));
}

iAttribute* queryAttribute(iDeviceExpert& device, tAttributeHolder holder, u32 id, tStatus2& status) {  // null: it has none
  if (holder == kHeldByDevice) return device.queryDeviceAttributePtr(id, status);
  iTimingExpert* timing = getTiming(device, status);
  return timing ? timing->queryTimingAttributePtr(id, status) : nullptr;
}

using tSavedAttribute = tVector<tTypedValue>;

// Each begins with its ID, its state and a u16. No value holds a u16.
tVector<tSavedAttribute> saveAttributes(iDeviceExpert& device, tAttributeHolder holder, tStatus2& status) {
  constexpr std::ptrdiff_t kMark = 2;
  tTypedStream stream;
  iTimingExpert* timing = getTiming(device, status);
  if (holder == kHeldByDevice)
    device.exportDeviceAttributes(stream, status);
  else if (timing)
    timing->exportTimingAttributes(stream, status);
  stream.getValues().checkAllocation(status);

  tVector<tSavedAttribute> attributes;
  const tSavedAttribute& values = stream.getValues();
  const auto isMark = [](const tTypedValue& value) { return std::holds_alternative<u16>(value); };
  for (auto start = values.begin(); !status.isFatal() && values.end() - start > kMark;) {
    const auto next = std::find_if(start + kMark + 1, values.end(), isMark);
    const auto end = next == values.end() ? next : next - kMark;
    attributes.push_back(tSavedAttribute(start, end));
    start = end;
  }
  attributes.checkAllocation(status);
  return attributes;
}
}

bool tWordsToAll::isNoted(tAttributeHolder holder, u32 id) const {
  return std::ranges::any_of(words, [&](const tWord& word) { return word.holder == holder && word.id == id; });
}

void tWordsToAll::note(tAttributeHolder holder, const iAttribute& attribute, bool isForAll, tStatus2& status) {
  tWord word{holder, attribute.getID(), {}};
  if (status.isFatal() || (!isForAll && isNoted(holder, word.id))) return;
  if (isForAll) {
    attribute.exportUserDesiredValue(word.value, status);
    word.value.readU32(status);
  }
  if (status.isFatal()) return;
  std::erase_if(words, [&](const tWord& earlier) { return earlier.holder == holder && earlier.id == word.id; });
  tryAllocating(status, [&] { words.push_back(std::move(word)); });
}

void tWordsToAll::forgetTakenBack(std::span<const tTaskDevice> devices) {
  std::erase_if(words, [&](const tWord& word) {
    return std::ranges::none_of(devices, [&](const tTaskDevice& device) {
      tStatus2 lacking;
      iAttribute* found = device.parent ? nullptr : queryAttribute(*device.expert, word.holder, word.id, lacking);
      const auto* attribute = nKVVUX100::objectCast<nKVVIQ200::tAttributeBase>(found);
      return attribute && attribute->getState() != nKVVIQ200::kStateDefault;  // its expert may have put another value in the user's place
    });
  });
}

void tWordsToAll::noteLoaded(std::span<const tTaskDevice> devices, tStatus2& status) {
  const auto first = std::ranges::find(devices, nullptr, &tTaskDevice::parent);
  if (first == devices.end()) return;
  for (const tAttributeHolder holder : {kHeldByDevice, kHeldByTiming})
    for (const tSavedAttribute& saved : saveAttributes(*first->expert, holder, status)) {
      const u32* id = std::get_if<u32>(&saved.front());
      const auto hasSame = [&](const tTaskDevice& device) {
        tStatus2 lacking;
        iAttribute* attribute = device.parent ? nullptr : queryAttribute(*device.expert, holder, *id, lacking);
        tTypedStream own;
        if (attribute) attribute->exportUserDesiredValue(own, lacking);
        return !attribute || own.getValues() == saved;
      };
      if (!id || isNoted(holder, *id) || !std::ranges::all_of(devices, hasSame)) continue;
      tWord word{holder, *id, tTypedStream(saved)};
      word.value.readU32(status);
      tryAllocating(status, [&] { words.push_back(std::move(word)); });
    }
}

void tWordsToAll::repeat(iDeviceExpert& joined, tStatus2& status) const {
  for (const tWord& word : words) {
    tStatus2 own;  // an attribute that a device lacks or refuses is no error here
    tTypedStream value = word.value;
    iAttribute* attribute = value.isAtEnd() ? nullptr : queryAttribute(joined, word.holder, word.id, own);
    if (attribute) attribute->importUserDesiredValue(value, own);
    if (own == kStatusNoMemory) status.merge(own);
  }
}
}
